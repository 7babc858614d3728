#include "camera/ui/live/krvolumview.h"

#include "platform/notifications.h"
#include "platform/sound.h"
#include "ui/kit/forms.h"

namespace camera {
namespace {

constexpr double trackStart = 46, thumbStart = 41;

}  // namespace

KRVolumView::KRVolumView(const QRectF& frame) : KRClipView(frame)
{
    namespace notice = platform::soundnotice;
    constexpr auto stretch = ui::ContentMode::Stretch;
    const double middle = height() / 2;
    setBackgroundColor(Qt::lightGray);
    clipCorner(TopLeft | TopRight | BottomLeft | BottomRight, 4);
    addPicture({.frame = {10, middle - 12, 24, 24}, .name = "S【设备控制】$摄像头实时-静音.png"});
    track_ = addPicture({.frame = {trackStart, middle - 6, std::max(width() - trackStart - 14, 20.0), 12},
                         .name = ui::Image::named("S【设备控制】$摄像头实时-声音bg.png").stretchable(),
                         .mode = stretch});
    filled_ = addPicture(
        {.name = ui::Image::named("S【设备控制】$摄像头实时-声音进度条.png").stretchable(), .mode = stretch});
    thumb_ = addPicture({.name = "S【设备控制】$摄像头实时-声音滑动.png"});
    moveThumb(0);
    volumeChanged_ = platform::observe(notice::volumeChanged, [this](const platform::Notice& change) {
        volume_ = change.info[notice::volume].toDouble();
        moveThumb(volume_);
        if (change.info[notice::reason] == notice::explicitChange)
            setHidden(false);
    });
}

void KRVolumView::setVolum(double volume)
{
    volume_ = volume;
    platform::sound()->setVolume(volume);
}

void KRVolumView::slience()
{
    setVolum(0);
    moveThumb(0);
}

double KRVolumView::getFactor() const
{
    return (thumb_->frame().x() - thumbStart) / way();
}

void KRVolumView::touchesMoved(ui::Touch& touch)
{
    moveThumb(getFactor() + (touch.location(*this).x() - touch.previousLocation(*this).x()) / way());
}

void KRVolumView::moveThumb(double factor)
{
    thumb_->setFrame(thumbStart + way() * std::clamp(factor, 0.0, 1.0), height() / 2 - 10, 20, 20);
    filled_->setFrame(trackStart, height() / 2 - 6, thumb_->center().x() - trackStart, 12);
}

}  // namespace camera
