#include "camera/ui/sideways.h"

#include "platform/notifications.h"
#include "platform/phone.h"
#include "ui/kit/forms.h"

namespace camera {

void setStatusBar(ui::Window::StatusBar style)
{
    if (auto* window = ui::Window::key())
        window->setStatusBar(style);
}

void placeTurned(ui::View& view, QSizeF size, QPointF center, double degrees)
{
    view.setBounds({QPointF(), size});
    view.setCenter(center);
    view.setTransform(QTransform().rotate(degrees));
}

void FullScreenPage::viewWillAppear(bool)
{
    namespace phonenotice = platform::phonenotice;
    background_ =
        platform::observe(phonenotice::didEnterBackground, [this](const auto&) { didEnterBackground(); });
    foreground_ =
        platform::observe(phonenotice::willEnterForeground, [this](const auto&) { willEnterForeground(); });
    setStatusBar(ui::Window::StatusBar::Hidden);
}

void FullScreenPage::viewDidAppear(bool)
{
    if (auto* window = ui::Window::key())
        window->setSideways(true);
}

void FullScreenPage::viewWillDisappear(bool)
{
    if (auto* window = ui::Window::key())
        window->setSideways(false);
    background_ = {};
    foreground_ = {};
    setStatusBar(ui::Window::StatusBar::Dark);
}

PlayView::PlayView(const QRectF& frame) : View(frame)
{
    setBackgroundColor(Qt::black);
    playWindow_ = addPicture({.mode = ui::ContentMode::Fit});
    closer_ = addButton({.picture = cloudPicture("角落退出"), .pressed = cloudPicture("角落退出按下")});
    player_ = addButton({.picture = cloudPicture("录像播放")});
    PlayView::layoutSubviews();
}

void PlayView::layoutSubviews()
{
    placeTurned(*playWindow_, bounds().size().transposed(), bounds().center());
    closer_->setFrame(width() - 50, 0, 50, 50);
    player_->setFrame(width() / 2 - 40, height() / 2 - 40, 80, 80);
}

}  // namespace camera
