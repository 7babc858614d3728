#include "camera/ui/videolist/players.h"

#include "platform/notifications.h"
#include "ui/kit/forms.h"

namespace camera {

// H264VideoPlayer

void H264VideoPlayer::viewDidLoad()
{
    constexpr QSize size(426, 320);
    view()->setBackgroundColor(Qt::black);
    view()->recognise<ui::SwipeGesture>(ui::SwipeGesture::Direction::Right,
                                        whileAlive([this](ui::Gesture&) { popOut(); }));
    playWindow_ = view()->addPicture({.frame = {QPointF(), size}});
    playWindow_->setCenter(view()->bounds().center());
    const double fit = std::min(view()->width() / size.width(), 1.0);  // lest its sides be cut off
    playWindow_->setTransform(QTransform::fromScale(fit, fit));
    view()
        ->addButton({.frame = {0, 20, 44, 44}, .picture = "left_white"})
        ->onTap(this, &H264VideoPlayer::popOut);
    frames_.open(fullPath_, playWindow_, size);
    play();
}

void H264VideoPlayer::viewWillAppear(bool)
{
    setStatusBar(ui::Window::StatusBar::Light);
}

// MoviePlayViewController

MoviePlayViewController::MoviePlayViewController(QString fullPath, bool hideControls)
    : fullPath_(std::move(fullPath)), hideControls_(hideControls)
{
}

void MoviePlayViewController::viewDidLoad()
{
    auto& page = *view();
    page.setBackgroundColor(Qt::black);
    const auto window = page.addPicture({.frame = page.bounds()});
    window->setGrowsWithParent(true);
    controls_ = page.addView({.frame = {0, 0, page.width(), 64}, .fill = ui::look::notice});
    const auto done = controls_->addButton({.frame = {6, 20, 60, 44}, .title = "完成", .color = Qt::white});
    pause_ = controls_->addButton({.frame = {page.width() - 66, 20, 60, 44},
                                   .title = "暂停",
                                   .color = Qt::white,
                                   .selectedTitle = "播放"});

    frames_.didEnd = whileAlive([this] { platform::notify(moviePlaybackDidFinish, this); });
    done->onTap(this, frames_.didEnd);
    pause_->onTap(this, [this] {
        isPlaying() ? frames_.stop() : play();
        pause_->setSelected(!isPlaying());
    });
    frames_.open(fullPath_, window);
    play();
}

void MoviePlayViewController::play()
{
    view();
    controls_->setHidden(hideControls_);
    setStatusBar(hideControls_ ? ui::Window::StatusBar::Hidden : ui::Window::StatusBar::Light);
    frames_.play(FramePlayer::asRecorded);
}

void MoviePlayViewController::finish()
{
    view()->removeFromSuperview();
    controls_->setHidden(true);
    frames_.stop();
    setStatusBar(ui::Window::StatusBar::Hidden);
}

}  // namespace camera
