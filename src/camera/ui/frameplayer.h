#pragma once

#include "camera/media/extractor.h"
#include "ui/kit/imageview.h"

namespace camera {

// Shows the pictures of a recording or a clip in a view, one after the other and without sound.
class FramePlayer : public platform::Owner {
public:
    static constexpr platform::Ms asRecorded{0};

    // The first picture comes when the file is open; that happens apart, since it may have to load FFmpeg.
    // Pictures are scaled to fit into the size, if there is one. The user is told when a file can't be
    // played.
    void open(const QString& path, std::shared_ptr<ui::ImageView> window, QSize size = {});
    void play(platform::Ms period);  // from where it stands
    void stop() { platform::cancel(timer_); }
    bool isPlaying() const { return platform::isWaiting(timer_); }

    platform::Task didEnd;  // there is no further picture; the last one stays

private:
    void startPlayTimer(platform::Ms period);  // one tick
    void showPicture() { window_->setImage(ui::Image(videoFrame_->currentImage())); }

    std::shared_ptr<ui::ImageView> window_;
    std::shared_ptr<VideoFrameExtractor> videoFrame_;
    platform::TimerId timer_ = 0;
    double played_ = 0;  // seconds
    bool isOpening_ = false;
};

// None unless the file has a first picture, at which it then stands. On any thread.
std::shared_ptr<VideoFrameExtractor> openAtFirstFrame(const QString& path, QSize size);

}  // namespace camera
