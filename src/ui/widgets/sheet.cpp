#include "ui/widgets/sheet.h"

#include "ui/kit/font.h"
#include "ui/kit/look.h"
#include "ui/kit/touches.h"
#include "ui/kit/window.h"

namespace ui {
namespace {

constexpr Ms fade = 200ms;
constexpr double leastRise = 200;

const QColor lineColor = rgb(0xC6C6C6, 0.5);

}  // namespace

// Sheet

Sheet::Sheet(const QRectF& frame, const QColor& panelColor, Touch::Phase closesOn)
    : View(frame), closesOn_(closesOn)
{
    setGrowsWithParent(true);
    hudView_ = add<View>();
    setDimming(0.1);
    hudView_->setUserInteractionEnabled(false);
    panel_ = add<View>();
    panel_->setBackgroundColor(panelColor);
    panel_->setCornerRadius(5);
    panel_->setBorder(1, Qt::white);
}

QRectF Sheet::screen()
{
    const auto* window = Window::key();
    return window ? window->bounds() : QRectF(0, 0, 320, 568);
}

void Sheet::layoutSubviews()
{
    hudView_->setFrame(0, 0, width(), height() + rise_);
    if (!closing_)
        panel_->setFrame(0, height() - panelHeight(), width(), panelHeight());
}

void Sheet::show(View& host, bool animated)
{
    if (auto* window = host.window())
        window->endEditing();  // the keyboard of the page would cover the panel
    closing_ = false;
    setAlpha(1);
    setTransform({});
    setNeedsLayout();
    host.addSubview(shared_from_this());
    popupOpened(*this);
    if (animated)
        fadeIn();
}

void Sheet::fadeIn()
{
    layoutIfNeeded();
    const QRectF docked = panel_->frame();
    withoutAnimation([&] {
        panel_->setFrame(docked.translated(0, docked.height()));
        setTransform(QTransform::fromScale(1.06, 1.06));
        setAlpha(0);
    });
    animate(fade, [&] {
        panel_->setFrame(docked);
        setTransform({});
        setAlpha(1);
    });
}

bool Sheet::fadeOut()
{
    if (std::exchange(closing_, true))
        return false;
    endEditing();
    const auto close = [this] {
        panel_->setFrame(0, height(), width(), panel_->height());
        setTransform(QTransform::fromScale(1.05, 1.05));
        setAlpha(0);
    };
    const auto done = whileAlive([this](bool) {
        if (closing_)  // not shown again meanwhile
            removeFromSuperview();
    });
    animate(fade, close, done, {.delay = 80ms, .curve = Curve::EaseIn});
    return true;
}

std::shared_ptr<View> Sheet::hitTest(QPointF point)
{
    if (closing_)
        return pointInside(point) ? shared_from_this() : nullptr;
    return View::hitTest(point);
}

void Sheet::touched(const Touch& touch)
{
    const auto view = touch.view();
    const bool outside = view && !view->isInside(*panel_);
    // Not while it slides in: a double tap on the button that opens it would close it again.
    if (outside && touch.phase == closesOn_ && !modal_ && !closing_ && !isMoving())
        closeButtonClick();
}

void Sheet::riseWith(TextField& field)
{
    field.on(Event::EditingBegan, this, &Sheet::rise);
    field.on(Event::EditingEnded, this, &Sheet::sink);
    field.on(Event::EndedOnExit, this, [] {});
    keyboard_ = observeKeyboard([this](const KeyboardChange&) {
        if (rise_ != 0)
            rise();
    });
}

void Sheet::rise()
{
    setRise(std::max(leastRise, keyboardHeight()));
}

void Sheet::sink()
{
    if (rise_ != 0)
        setRise(0);
}

// The dimming and the touch area grow by the rise: without a keyboard the page would show below the panel.
void Sheet::setRise(double points)
{
    const double way = points - std::exchange(rise_, points);
    setTouchMargins(QMarginsF(0, 0, 0, points));
    setNeedsLayout();
    animate(300ms, [&] { setCenter(center() - QPointF(0, way)); });
}

// ZuvoDialogBaseView

ZuvoDialogBaseView::ZuvoDialogBaseView(const QRectF& frame) : Sheet(frame, Qt::white)
{
    line_ = popUpBgView().add<View>();
    line_->setBackgroundColor(lineColor);
    close_ = popUpBgView().add<Button>();
    close_->setImage(Image::named(QStringLiteral("关闭按钮.png")));
    close_->on(Event::UpInside, this, &ZuvoDialogBaseView::closeButtonClick);
}

void ZuvoDialogBaseView::setIsModal(bool modal)
{
    Sheet::setIsModal(modal);
    if (modal)
        close_->setHidden(true);
}

void ZuvoDialogBaseView::layoutSubviews()
{
    Sheet::layoutSubviews();
    const double across = popUpBgView().width();
    close_->setFrame(across - 40, 0, 40, 40);
    line_->setFrame(0, 40, across, 1);
}

// ChoiceBar

ChoiceBar::ChoiceBar(const QString& sure, const QString& cancel)
{
    const auto make = [this](const QString& title, const QColor& color) {
        auto button = add<Button>();
        button->setTitle(title);
        button->setTitleColor(color);
        button->titleLabel().setFont(font(15));
        return button;
    };
    cancel_ = make(cancel, look::softText);
    cancel_->setHidden(cancel.isEmpty());
    sure_ = make(sure, rgb(0x40A9F4));
    above_ = add<View>();
    above_->setBackgroundColor(lineColor);
    verticalLine_ = add<View>();
    verticalLine_->setBackgroundColor(lineColor);
}

void ChoiceBar::place()
{
    setFrame(0, superview()->height() - high, superview()->width(), high);
}

void ChoiceBar::layoutSubviews()
{
    const bool single = cancel_->isHidden();
    const double half = single ? 0 : width() / 2;
    cancel_->setFrame(0, 0, half, height());
    sure_->setFrame(half, 0, width() - half, height());
    above_->setFrame(0, 0, width(), 1);
    verticalLine_->setFrame(half, 0, 1, height());
    verticalLine_->setHidden(single);
}

}  // namespace ui
