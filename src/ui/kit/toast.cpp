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

std::weak_ptr<View> shown;

std::shared_ptr<View> makeBox(const QString& text, double widest)
{
    auto box = std::make_shared<View>();
    box->setUserInteractionEnabled(false);
    box->setBackgroundColor(look::notice);
    box->setCornerRadius(6);
    auto label = box->add<Label>(QRectF(), text.left(mostCharacters));
    label->setFont(font(14));
    label->setTextColor(Qt::white);
    label->setAlignment(Qt::AlignCenter);
    label->setNumberOfLines(mostLines);
    const QSizeF fits = label->sizeThatFits(QSizeF(widest - 2 * padding, 0));
    const QSizeF size(std::min(widest - 2 * padding, std::ceil(fits.width())), std::ceil(fits.height()));
    label->setFrame(QRectF(QPointF(padding, padding), size));
    box->setBounds(QRectF(QPointF(), size.grownBy(QMarginsF(padding, padding, padding, padding))));
    return box;
}

QPointF centerIn(const QRectF& host, ToastPlace place, QSizeF size, const Window& window)
{
    if (window.isSideways())
        return QPointF(host.left() + std::max(40.0, size.width() / 2 + 10), host.center().y());
    if (place == ToastPlace::Center)
        return host.center();
    double lower = host.bottom() - 60;  // clear of a tab bar
    if (keyboardHeight() > 0)
        lower = std::min(lower, window.height() - keyboardHeight() - 20);
    return QPointF(host.center().x(), lower - size.height() / 2);
}

}  // namespace

void makeToast(const View& host, const QString& text, ToastPlace place, Ms duration)
{
    auto* window = host.window();
    if (!window || text.isEmpty())
        return;
    hideToast();
    const QRectF room = host.convertTo(*window, host.bounds());
    const bool turned = window->isSideways();
    const auto box = makeBox(text, 0.8 * (turned ? room.height() : room.width()));
    withoutAnimation([&] {
        if (turned)
            box->setTransform(QTransform().rotate(90));
        box->setCenter(centerIn(room, place, box->frame().size(), *window));
        box->setAlpha(0);
        window->addSubview(box);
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

void hideToast()
{
    if (const auto box = shown.lock())
        box->removeFromSuperview();
    shown.reset();
}

}  // namespace ui
