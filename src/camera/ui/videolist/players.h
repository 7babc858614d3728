#pragma once

#include "camera/ui/frameplayer.h"
#include "camera/ui/sideways.h"

namespace camera {

// Plays a downloaded clip at 16 pictures a second, and stays on the last. A swipe to the right leaves it.
class H264VideoPlayer : public ui::Controller {
public:
    explicit H264VideoPlayer(QString fullPath) : fullPath_(std::move(fullPath)) {}

    ui::ImageView& playWindow() { return *playWindow_; }
    void play() { frames_.play(platform::Ms(62)); }
    void stop() { frames_.stop(); }
    bool isPlaying() const { return frames_.isPlaying(); }

    void viewDidLoad() override;
    void viewWillAppear(bool animated) override;
    void viewWillDisappear(bool) override { stop(); }

private:
    void popOut() { popPage(); }

    QString fullPath_;
    std::shared_ptr<ui::ImageView> playWindow_;
    FramePlayer frames_;
};

// Told when a movie has ended or its user is done; the object is the page.
inline constexpr auto moviePlaybackDidFinish = "moviePlaybackDidFinish";

// Plays a movie once, at its own pace and whole on the screen, with controls to pause and to end it.
class MoviePlayViewController : public ui::Controller {
public:
    explicit MoviePlayViewController(QString fullPath, bool hideControls = false);

    void play();
    void finish();  // stops, and takes the view away
    bool isPlaying() const { return frames_.isPlaying(); }

    void viewDidLoad() override;

private:
    QString fullPath_;
    bool hideControls_;
    std::shared_ptr<ui::View> controls_;
    std::shared_ptr<ui::Button> pause_;
    FramePlayer frames_;
};

}  // namespace camera
