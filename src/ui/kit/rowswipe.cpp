#include "ui/kit/rowswipe.h"

#include "ui/kit/button.h"
#include "ui/kit/font.h"

namespace ui {
namespace {

constexpr double buttonWidth = 70;

}  // namespace

void RowSwipe::setButtons(std::vector<SwipeButton> buttons)
{
    buttons_ = std::move(buttons);
    if (panel_)
        panel_->removeFromSuperview();
    panel_ = nullptr;
    open_ = false;
    shift(0);
}

// Beside the row, out of sight until that slides.
void RowSwipe::makePanel()
{
    if (panel_ && panel_->frame().topLeft() == QPointF(row_.width(), 0) && panel_->height() == row_.height())
        return;
    if (panel_)
        panel_->removeFromSuperview();
    panel_ = std::make_shared<View>(QRectF(row_.width(), 0, 0, row_.height()));
    double x = 0;
    for (int i = 0; i < int(buttons_.size()); ++i) {
        const auto& look = buttons_[size_t(i)];
        const double text = look.title.contains('\n') ? 0 : textSize(look.title, font(15)).width() + 24;
        const double width = std::clamp(text, buttonWidth, 2 * buttonWidth);
        auto button = panel_->add<Button>(QRectF(x, 0, width, row_.height()));
        button->setBackgroundColor(look.background);
        button->setImage(look.image);
        button->setTitle(look.title);
        button->setTitleColor(Qt::white);
        button->titleLabel().setFont(font(15));
        button->titleLabel().setNumberOfLines(2);
        button->titleLabel().setAlignment(Qt::AlignCenter);
        button->on(Event::UpInside, this, [this, i] {
            if (const auto call = tapped)
                call(i);
        });
        x += width;
    }
    panel_->setFrame(row_.width(), 0, x, row_.height());
    row_.addSubview(panel_);
}

void RowSwipe::shift(double by)
{
    row_.setBounds(QRectF(QPointF(by, 0), row_.bounds().size()));
}

void RowSwipe::setOpen(bool open, bool animated)
{
    open = open && !buttons_.empty();
    if (open)
        makePanel();
    if (open != std::exchange(open_, open) && willChange)
        willChange(open);
    const double to = open_ ? panel_->width() : 0;
    if (row_.bounds().x() == to)
        return;
    if (!animated)
        return shift(to);
    // An animation lays the list out first: a row that has left the window is closed there, or destroyed.
    animate(250ms, platform::whileAlive(this, [&] { shift(open_ ? to : 0); }), {}, {.curve = Curve::EaseOut});
}

void RowSwipe::follow()
{
    if (open_)
        makePanel();
}

bool RowSwipe::takesDrag(QPointF way) const
{
    return !buttons_.empty() && std::abs(way.x()) > std::abs(way.y()) && (way.x() < 0 || open_);
}

void RowSwipe::panned(PanGesture& pan)
{
    if (buttons_.empty())
        return;  // they may have gone during the drag
    makePanel();
    const double full = panel_->width();
    switch (pan.state()) {
        case Gesture::State::Began:
            start_ = row_.bounds().x();
            break;
        case Gesture::State::Changed: {
            const double to = std::max(0.0, start_ - pan.translation(row_).x());
            shift(to > full ? full + (to - full) / 4 : to);
            break;
        }
        case Gesture::State::Ended: {
            const double speed = pan.velocity(row_).x();
            setOpen(std::abs(speed) > 250 ? speed < 0 : row_.bounds().x() > full / 2);
            break;
        }
        case Gesture::State::Cancelled:
            setOpen(open_);
            break;
        default:
            break;
    }
}

}  // namespace ui
