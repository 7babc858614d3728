#include "ui/kit/toast.h"

#include "platform/notifications.h"
#include "ui/kit/font.h"
#include "ui/kit/keyboard.h"
#include "ui/kit/label.h"
#include "ui/kit/look.h"
#include "ui/kit/window.h"

namespace ui {
namespace {

constexpr double padding = 10;
constexpr int mostLines = 8;
constexpr int mostCharacters = 1000;  // more than those lines hold

class Toast : public View {
public:
    Toast(const QString& text, ToastPlace place) : place_(place)
    {
        setUserInteractionEnabled(false);
        setBackgroundColor(look::notice);
        setCornerRadius(6);
        label_ = add<Label>(QRectF(), text.left(mostCharacters));
        label_->setFont(font(14));
        label_->setTextColor(Qt::white);
        label_->setAlignment(Qt::AlignCenter);
        label_->setNumberOfLines(mostLines);
    }

    void placeIn(const QRectF& room, const Window& window)
    {
        const bool turned = window.isSideways();
        const double widest = 0.8 * (turned ? room.height() : room.width()) - 2 * padding;
        const QSizeF fits = label_->sizeThatFits(QSizeF(widest, 0));
        const QSizeF size(std::min(widest, std::ceil(fits.width())), std::ceil(fits.height()));
        label_->setFrame(QRectF(QPointF(padding, padding), size));
        setBounds(QRectF(QPointF(), size.grownBy(QMarginsF(padding, padding, padding, padding))));
        setTransform(QTransform().rotate(turned ? 90 : 0));
        setCenter(centerIn(room, window));
    }

private:
    QPointF centerIn(const QRectF& room, const Window& window) const
    {
        if (window.isSideways())
            return QPointF(room.left() + std::max(40.0, height() / 2 + 10), room.center().y());
        if (place_ == ToastPlace::Center)
            return room.center();
        double lower = room.bottom() - 60;  // clear of a tab bar
        if (keyboardHeight() > 0)
            lower = std::min(lower, window.height() - keyboardHeight() - 20);
        return QPointF(room.center().x(), lower - height() / 2);
    }

    ToastPlace place_;
    std::shared_ptr<Label> label_;
};

std::weak_ptr<Toast> shown;

}  // namespace

void makeToast(const View& host, const QString& text, ToastPlace place, Ms duration)
{
    auto* window = host.window();
    if (!window || text.isEmpty())
        return;
    hideToast();
    const auto box = window->add<Toast>(text, place);
    withoutAnimation([&] {
        box->placeIn(host.convertTo(*window, host.bounds()), *window);
        box->setAlpha(0);
    });
    shown = box;
    platform::notify(toastShown, text);
    animate(200ms, [&] { box->setAlpha(1); });
    platform::after(box.get(), duration, [box = box.get()] {
        const std::weak_ptr<View> gone = box->weak_from_this();
        animate(
            200ms, [&] { box->setAlpha(0); },
            [gone](bool) {
                if (const auto view = gone.lock())
                    view->removeFromSuperview();
            });
    });
}

void makeToast(const QString& text, ToastPlace place, Ms duration)
{
    if (const auto* window = Window::key())
        makeToast(*window, text, place, duration);
}

void placeToastAgain()
{
    const auto box = shown.lock();
    if (const auto* window = box ? box->window() : nullptr)
        withoutAnimation([&] { box->placeIn(window->bounds(), *window); });
}

void hideToast()
{
    if (const auto box = shown.lock())
        box->removeFromSuperview();
    shown.reset();
}

}  // namespace ui
