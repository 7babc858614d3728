// Movement, touches, notices above the page, and pages themselves.
#include "ui/demo/examples.h"
#include "ui/kit/actionsheet.h"
#include "ui/kit/alert.h"
#include "ui/kit/colors.h"
#include "ui/kit/font.h"
#include "ui/kit/gesture.h"
#include "ui/kit/look.h"
#include "ui/kit/navigationcontroller.h"
#include "ui/kit/tabcontroller.h"
#include "ui/kit/toast.h"
#include "ui/kit/window.h"

namespace demo {
namespace {

// A grey area across the page; clipping cuts off cards that are moved beyond its edge.
std::shared_ptr<ui::View> stageFor(Examples& page, double height)
{
    auto stage = page.block(std::make_shared<ui::View>(QRectF(0, 0, 0, height)));
    stage->setBackgroundColor(ui::look::ground);
    stage->setClipsToBounds(true);
    return stage;
}

// The frame is in the coordinates of the view it is put in, which then holds the card.
std::shared_ptr<ui::Label> card(ui::View& in, const QString& text, const QRectF& frame)
{
    auto card = in.add<ui::Label>(frame, text);
    card->setBackgroundColor(ui::look::blue);
    card->setCornerRadius(6);
    card->setTextColor(Qt::white);
    card->setFont(ui::font(14));
    card->setAlignment(Qt::AlignCenter);
    return card;
}

// Two pages with stacks of their own above a bar of two buttons.
class Tabs : public ui::TabController {
public:
    void viewDidLoad() override
    {
        // Keeps the pages clear of the bar, whose buttons take the lowest 50.
        setPageMargins(QMarginsF(0, 0, 0, barHeight));
        // Comes before the loop, which reads the title of each controller for its button.
        setViewControllers({tab(QStringLiteral("首页")), tab(QStringLiteral("我的"))});
        for (int i = 0; i < 2; ++i) {
            const double width = view()->width() / 2;
            auto item =
                view()->add<ui::Button>(QRectF(i * width, view()->height() - barHeight, width, barHeight));
            item->setStaysAtBottom(true);
            item->setTitle(viewControllers()[i]->title());
            item->setTitleColor(ui::look::softText);
            item->setTitleColor(ui::look::blue, ui::State::Selected);
            item->setBackgroundColor(ui::look::barGround);
            item->on(ui::Event::UpInside, this, [this, i] { setSelectedIndex(i); });
            items_[i] = item;
        }
        // Has to follow the loop, because the override below uses both entries of items_.
        setSelectedIndex(0);
    }

    // Taps and the first selection both come through here, so page and buttons agree: index 1
    // shows the second page, selects its button and clears the first.
    void setSelectedIndex(int index) override
    {
        TabController::setSelectedIndex(index);
        for (int i = 0; i < 2; ++i)
            items_[i]->setSelected(i == index);
    }

private:
    static constexpr double barHeight = 50;

    // Wraps the page in a stack of its own, so pushing inside one tab leaves the other where it
    // was. The title is set on the stack too, since the bar reads it from there.
    static std::shared_ptr<ui::Controller> tab(const QString& title)
    {
        auto stack = std::make_shared<ui::NavigationController>(std::make_shared<Examples>(title, paging));
        stack->setTitle(title);
        return stack;
    }

    std::array<std::shared_ptr<ui::Button>, 2> items_;
};

}  // namespace

void notices(Examples& page)
{
    page.heading("刚才的回答");
    auto log = page.note("还没有");
    // An answer can come after the page has gone. The weak pointer does not keep the label alive,
    // and the text is then dropped. The cast is needed because the label is locked as a more
    // general type.
    const auto tell = [life = log->weak_from_this()](const QString& text) {
        if (const auto label = std::static_pointer_cast<ui::Label>(life.lock()))
            label->setText(text);
    };
    page.heading("警告");
    page.action("一句话", [] { ui::showAlert({.title = "无法连接", .buttons = {"知道了"}}); });
    // The answer is the position in buttons, so 1 is "删除" and anything else counts as cancelled.
    page.action("两个选择", [tell] {
        ui::showAlert(
            {.title = "删除设备", .message = "删除后，定时也会一起取消。", .buttons = {"取消", "删除"}},
            [tell](int button, const QString&) { tell(button == 1 ? "已删除" : "已取消"); });
    });
    // The typed text is reported for button 1 only; otherwise it is ignored.
    page.action("要输入的", [tell] {
        ui::showAlert({.title = "设备改名",
                       .buttons = {"取消", "确定"},
                       .field = ui::AlertField{.text = "客厅的灯", .placeholder = "名称"}},
                      [tell](int button, const QString& text) { tell(button == 1 ? text : "已取消"); });
    });
    page.heading("操作表");
    // The destructive entry is a position counted from 0, here "删除头像"; it must be adjusted when
    // buttons are added or moved.
    page.action("选择照片", [tell] {
        ui::showActionSheet(
            {.title = "更换头像", .buttons = {"取消", "拍照", "从相册选择", "删除头像"}, .destructive = 3},
            [tell](int button) { tell(QString("第 %1 项").arg(button)); });
    });
    page.heading("轻提示");
    page.action("下方", [] { ui::makeToast("设置成功"); });
    page.action("中间", [] { ui::makeToast("没有网络连接哦", ui::ToastPlace::Center); });
}

void movement(Examples& page)
{
    page.heading("数值立刻改变，画面随后跟上");
    auto stage = stageFor(page, 150);
    // The stage holds the card, so the handlers below get by with a plain pointer.
    auto moving = card(*stage, "卡片", QRectF(10, 10, 70, 50)).get();
    card(*stage, "不停", QRectF(210, 90, 50, 50))->turnEndlessly("turn", std::chrono::seconds(3));
    page.action("移动", [moving] {
        // The card starts with its centre at 10 + 35 = 45, so the first tap sends it to 240 and
        // the next one back. The limit of 150 lies between the two.
        const double x = moving->center().x() < 150 ? 240 : 45;
        ui::animate(std::chrono::milliseconds(500),
                    [=] { moving->setCenter(QPointF(x, moving->center().y())); });
    });
    page.action("旋转四分之一圈", [moving] {
        // Multiplies the turn into the present transform instead of replacing it, so the taps add
        // up and four make a full circle.
        ui::animate(std::chrono::milliseconds(500),
                    [=] { moving->setTransform(QTransform().rotate(90) * moving->transform()); });
    });
    page.action("淡出再淡入", [moving] {
        ui::animate(
            std::chrono::milliseconds(400), [=] { moving->setAlpha(0.1); },
            [life = moving->weak_from_this()](bool) {
                if (const auto view = life.lock())
                    ui::animate(std::chrono::milliseconds(400), [&] { view->setAlpha(1); });
            });
    });
    page.action("换颜色", [moving] {
        const QColor orange = ui::look::orange;
        // The card starts blue, so the first tap makes it orange and each further one swaps the
        // two.
        const QColor next = moving->backgroundColor() == orange ? ui::look::blue : orange;
        ui::animate(std::chrono::milliseconds(500), [=] { moving->setBackgroundColor(next); });
    });
}

void touches(Examples& page)
{
    page.heading("在灰色的区域里试试");
    auto log = page.note("还没有触摸");
    auto stage = stageFor(page, 260);
    auto held = card(*stage, "拖我", QRectF(110, 100, 70, 60));
    held->setUserInteractionEnabled(true);
    held->setTransform(QTransform().rotate(20));
    // The distance is measured in the stage, not in the card, whose own axes are turned by 20
    // degrees. It is set back to zero after each step, so only new movement is added: 5 and then 3
    // more give 8, where running totals would give 5 + 8 = 13.
    held->recognise<ui::PanGesture>([held = held.get(), stage = stage.get()](ui::Gesture& gesture) {
        auto& pan = static_cast<ui::PanGesture&>(gesture);
        held->setCenter(held->center() + pan.translation(*stage));
        pan.setTranslation({}, *stage);
    });
    // Makes a handler for each text. Changed is skipped so that a finger moving during a gesture
    // does not set the same text over and over.
    const auto tell = [log = log.get()](const QString& what) {
        return [log, what](ui::Gesture& gesture) {
            if (gesture.state() != ui::Gesture::State::Changed)
                log->setText(what);
        };
    };
    stage->recognise<ui::TapGesture>(tell("点按"));
    stage->recognise<ui::LongPressGesture>(tell("长按"));
    stage->recognise<ui::SwipeGesture>(ui::SwipeGesture::Direction::Left, tell("向左滑"));
    stage->recognise<ui::SwipeGesture>(ui::SwipeGesture::Direction::Right, tell("向右滑"));
}

// Passes itself on as the fill of further pages. This does not run away, because a page is filled
// only when its view loads, which takes a tap.
void paging(Examples& page)
{
    auto* self = &page;
    page.heading("一个压着一个");
    page.action("再压入一页", [self] {
        // A page can be shown without a stack around it, as the modal one below is, so the pointer
        // is checked and the tap may do nothing.
        if (auto* stack = self->navigationController())
            stack->push(std::make_shared<Examples>(QStringLiteral("页面"), paging));
    });
    page.action("回到第一页", [self] {
        if (auto* stack = self->navigationController())
            stack->popToRoot();
    });
    page.heading("从下面升起");
    page.action("打开模态页",
                [self] { self->present(std::make_shared<Examples>(QStringLiteral("模态页"), paging)); });
    // Each tab brings its own stack, so pushing works inside this modal page.
    page.action("打开标签页", [self] { self->present(std::make_shared<Tabs>()); });
    page.heading("状态栏");
    const std::pair<const char*, ui::Window::StatusBar> styles[] = {{"深色", ui::Window::StatusBar::Dark},
                                                                    {"浅色", ui::Window::StatusBar::Light},
                                                                    {"隐藏", ui::Window::StatusBar::Hidden}};
    for (const auto& [name, style] : styles) {
        // The style is copied under its own name, since the loop variable is gone when the button
        // is tapped. The window is looked up at that time as well, and may be missing.
        page.action(name, [style = style] {
            if (auto* window = ui::Window::key())
                window->setStatusBar(style);
        });
    }
}

}  // namespace demo
