/*
 * Builds the catalogue of example pages from one static table of groups, and turns an entry's name
 * into its page. The list reads the table by section and row number, while a tap passes on just
 * the name, which makePage looks up again. The matching fill function travels into the new page
 * and runs when that page loads its view.
 */
#include "ui/demo/demo.h"

#include "ui/demo/examples.h"
#include "ui/kit/navigationcontroller.h"
#include "ui/kit/tableview.h"

namespace demo {
namespace {

struct Section {
    // Serves as row text, page title and lookup key at once, so it must be unique across all
    // groups: with a duplicate, makePage would find the first one only.
    const char* name;
    const char* detail;
    Examples::Fill fill;
};

struct Group {
    const char* name;
    std::vector<Section> sections;
};

// Built on the first call and constant afterwards, so references into it stay valid. The order
// here is the order on screen.
const std::vector<Group>& groups()
{
    static const std::vector<Group> all = {
        {"显示",
         {{"文字", "字号、换行、缩小、着色", texts},
          {"图片", "拉伸、适应、填充、九宫格", pictures},
          {"图标", "图片目录里的一部分", icons},
          {"图表", "曲线与进度环", charts}}},
        {"控件",
         {{"按钮", "各种状态", buttons},
          {"开关与滑块", "以及页码点和活动指示", controls},
          {"输入", "单行、密码、多行", fields},
          {"滚轮", "选择器与倒计时", wheels}}},
        {"列表",
         {{"表格", "分组、选中、删除", rows},
          {"侧滑", "左滑露出按钮", swipes},
          {"刷新", "下拉刷新、加载更多", refreshing},
          {"网格", "按行、按页、编辑", grids}}},
        {"互动",
         {{"提示", "警告、操作表、轻提示", notices},
          {"动画", "移动、旋转、淡入", movement},
          {"手势", "点按、拖动、滑动、长按", touches},
          {"页面", "压入、弹出、模态、标签", paging}}},
        {"应用部件",
         {{"询问", "确认、通知、密码", questions},
          {"等待", "加载、计时、进度", waits},
          {"选择", "单选、多选、主机", choices},
          {"顶栏与表单", "三种顶栏、输入框、按钮", bars},
          {"空列表与菜单", "占位提示、小菜单", tips},
          {"下拉框", "收起、展开", dropdowns},
          {"时间与日期", "一个时间、一段时间、日期", times},
          {"勾选与标签", "勾选、标签、菜单按钮", marks},
          {"列表行", "订单、开关、预约、选择", cells},
          {"图形", "形状、圆角、波纹、抽屉", shapes}}},
    };
    return all;
}

class List : public PlainPage, public ui::TableDataSource, public ui::TableDelegate {
public:
    List() : PlainPage(QStringLiteral("控件一览")) {}

    void viewDidLoad() override
    {
        PlainPage::viewDidLoad();
        table_ = content().add<ui::TableView>(content().bounds());
        table_->setGrowsWithParent(true);
        table_->setDataSource(this);
        table_->setDelegate(this);
    }

    int numberOfSections(ui::TableView&) override { return int(groups().size()); }
    int numberOfRowsInSection(ui::TableView&, int section) override
    {
        return int(groups()[section].sections.size());
    }
    QString titleForHeader(ui::TableView&, int section) override { return groups()[section].name; }
    double heightForRow(ui::TableView&, const ui::IndexPath&) override { return 50; }

    // A reused cell may still show another row, so both texts and the accessory are set on every
    // call.
    std::shared_ptr<ui::TableViewCell> cellForRow(ui::TableView& table, const ui::IndexPath& path) override
    {
        const auto& section = groups()[path.section].sections[path.row];
        auto cell = table.reusableCell("section", ui::TableViewCell::Style::Subtitle);
        cell->textLabel().setText(section.name);
        cell->detailTextLabel().setText(section.detail);
        cell->setAccessoryType(ui::TableViewCell::Accessory::Disclosure);
        return cell;
    }

    void didSelectRow(ui::TableView& table, const ui::IndexPath& path) override
    {
        table.deselectRow(path);
        // Without a navigation controller the tap only clears the selection.
        if (auto* stack = navigationController())
            stack->push(makePage(groups()[path.section].sections[path.row].name));
    }

private:
    std::shared_ptr<ui::TableView> table_;
};

}  // namespace

std::shared_ptr<ui::Controller> makeList()
{
    return std::make_shared<List>();
}

// Flattens the groups in display order; each name is accepted by makePage.
QStringList names()
{
    QStringList all;
    for (const auto& group : groups()) {
        for (const auto& section : group.sections)
            all += section.name;
    }
    return all;
}

// Compares exactly and never returns null: "图表" gives an Examples page filled by charts, an
// unknown name a plain page with that title.
std::shared_ptr<ui::Controller> makePage(const QString& name)
{
    for (const auto& group : groups()) {
        for (const auto& section : group.sections) {
            if (name == section.name)
                return std::make_shared<Examples>(name, section.fill);
        }
    }
    return std::make_shared<PlainPage>(name);
}

}  // namespace demo
