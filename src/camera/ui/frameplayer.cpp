#include "camera/ui/frameplayer.h"

#include "camera/ui/apart.h"
#include "ui/kit/toast.h"

namespace camera {
namespace {

constexpr platform::Ms finestTick(20);

}  // namespace

std::shared_ptr<VideoFrameExtractor> openAtFirstFrame(const QString& path, QSize size)
{
    std::shared_ptr file = VideoFrameExtractor::open(path);
    if (file && size.isValid()) {
        const auto fitted =
            QSize(file->sourceWidth(), file->sourceHeight()).scaled(size, Qt::KeepAspectRatio);
        file->setOutputWidth(std::max(fitted.width(), 1));
        file->setOutputHeight(std::max(fitted.height(), 1));
    }
    return file && file->stepFrame() ? file : nullptr;
}

void FramePlayer::open(const QString& path, std::shared_ptr<ui::ImageView> window, QSize size)
{
    window_ = std::move(window);
    isOpening_ = true;
    workApart([=] { return openAtFirstFrame(path, size); },
              platform::whileAlive(this, [this](const std::shared_ptr<VideoFrameExtractor>& file) {
                  isOpening_ = false;
                  videoFrame_ = file;
                  if (!file)
                      return ui::makeToast("视频无法播放");
                  played_ = file->currentTime();
                  showPicture();
              }));
}

void FramePlayer::play(platform::Ms period)
{
    stop();
    timer_ = platform::every(this, period == asRecorded ? finestTick : period,
                             [=, this] { startPlayTimer(period); });
}

void FramePlayer::startPlayTimer(platform::Ms period)
{
    if (isOpening_)
        return;
    if (period == asRecorded && videoFrame_) {
        played_ += std::chrono::duration<double>(finestTick).count();
        if (played_ < videoFrame_->currentTime())
            return;
    }
    if (videoFrame_ && videoFrame_->stepFrame())
        return showPicture();
    stop();
    if (didEnd)
        platform::Task{didEnd}();  // it may well end the player
}

}  // namespace camera
