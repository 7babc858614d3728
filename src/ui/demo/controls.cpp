// What a finger sets: buttons, switches, sliders, fields, wheels.
#include "ui/demo/examples.h"
#include "ui/kit/activity.h"
#include "ui/kit/colors.h"
#include "ui/kit/countdownpicker.h"
#include "ui/kit/font.h"
#include "ui/kit/look.h"
#include "ui/kit/pagedots.h"
#include "ui/kit/slider.h"
#include "ui/kit/switch.h"
#include "ui/kit/textfield.h"
#include "ui/kit/textview.h"

namespace demo {

void buttons(Examples& page)
{
    const auto make = [](const QString& title) {
        auto button = std::make_shared<ui::Button>(QRectF(0, 0, 110, 36));
        button->setTitle(title);
        button->setTitle("已选中", ui::State::Selected);
        button->setTitleColor(ui::look::blue);
        button->setTitleColor(ui::look::orange, ui::State::Selected);
        button->setTitleColor(Qt::lightGray, ui::State::Disabled);
        button->titleLabel().setFont(ui::font(15));
        button->setBorder(1, ui::look::line);
        button->setCornerRadius(5);
        return button;
    };
    page.heading("状态");
    auto normal = page.line("点按切换选中", make("普通"));
    normal->on(ui::Event::UpInside, &page,
               [](ui::Control& button) { button.setSelected(!button.isSelected()); });
    page.line("选中", make("普通"))->setSelected(true);
    page.line("按下", make("普通"))->setHighlighted(true);
    page.line("停用", make("普通"))->setEnabled(false);

    page.heading("事件");
    auto log = page.note("还没有触摸");
    auto events = page.line("按住后移开试试", make("触摸"));
    const std::pair<ui::Event, const char*> names[] = {{ui::Event::Down, "按下"},
                                                       {ui::Event::UpInside, "在里面抬起"},
                                                       {ui::Event::UpOutside, "在外面抬起"},
                                                       {ui::Event::Cancel, "取消"}};
    for (const auto& [event, name] : names)
        events->on(event, &page, [log = log.get(), name = QString(name)] { log->setText(name); });
}

void controls(Examples& page)
{
    page.heading("开关");
    page.line("打开", std::make_shared<ui::Switch>())->setOn(true);
    page.line("关闭", std::make_shared<ui::Switch>());
    auto off = page.line("停用", std::make_shared<ui::Switch>());
    off->setOn(true);
    off->setEnabled(false);

    page.heading("滑块");
    auto value = page.note("40");
    auto slider = page.block(std::make_shared<ui::Slider>(QRectF(0, 0, 0, 34)));
    slider->setMaximumValue(100);
    slider->setValue(40);
    slider->on(ui::Event::ValueChanged, &page, [value = value.get(), slider = slider.get()] {
        value->setText(QString::number(int(slider->value())));
    });

    page.heading("页码点与活动指示");
    auto dots = page.line("点两侧翻页", std::make_shared<ui::PageDots>(QRectF(0, 0, 120, 30)));
    dots->setNumberOfPages(5);
    dots->setCurrentPage(2);
    page.line("正在载入", std::make_shared<ui::ActivitySign>())->startAnimating();
}

void fields(Examples& page)
{
    const auto make = [&](const QString& hint) {
        auto field = page.block(std::make_shared<ui::TextField>(QRectF(0, 0, 0, 38)));
        field->setPlaceholder(hint);
        field->setFont(ui::font(15));
        field->setBorderStyle(ui::TextField::Border::Rounded);
        field->setClearButtonMode(ui::TextField::Shown::WhileEditing);
        return field;
    };
    page.heading("单行");
    make("设备名称");
    make("设备名称")->setText("客厅的灯");
    auto password = make("密码");
    password->setText("secret");
    password->setSecureTextEntry(true);
    auto number = make("手机号码");
    number->setKeyboardKind(ui::KeyboardKind::Phone);
    auto unit = std::make_shared<ui::Label>(QRectF(0, 0, 30, 38), "度");
    unit->setTextColor(ui::look::softText);
    auto degrees = make("温度");
    degrees->setText("26");
    degrees->setRightView(unit);

    page.heading("多行");
    auto text = page.block(std::make_shared<ui::TextView>(
        QRectF(0, 0, 0, 90), "离家时关闭所有的灯和空调，拉上窗帘，并打开门口的摄像机。"));
    text->setFont(ui::font(15));
    text->setBorder(1, ui::look::line);
    text->setCornerRadius(5);
}

namespace {

class Week : public platform::Owner, public ui::WheelSource {
public:
    int numberOfColumns(ui::WheelPicker&) override { return 2; }
    int numberOfRows(ui::WheelPicker&, int column) override { return column == 0 ? 7 : 3; }
    QString titleForRow(ui::WheelPicker&, int row, int column) override
    {
        static const char* const days[] = {"星期一", "星期二", "星期三", "星期四",
                                           "星期五", "星期六", "星期日"};
        static const char* const times[] = {"上午", "下午", "晚上"};
        return column == 0 ? days[row] : times[row];
    }
};

}  // namespace

void wheels(Examples& page)
{
    page.heading("选择器");
    auto picker = page.block(std::make_shared<ui::WheelPicker>(QRectF(0, 0, 290, 180)));
    picker->setSource(page.keep(std::make_shared<Week>()).get());
    picker->selectRow(3, 0);
    page.heading("倒计时");
    auto count = page.block(std::make_shared<ui::CountDownPicker>(QRectF(0, 0, 290, 180)));
    count->setDuration(std::chrono::minutes(95));
}

}  // namespace demo
