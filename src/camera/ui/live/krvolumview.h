// No page of the application uses this: cameras are heard at the phone's volume.
#pragma once

#include "platform/registration.h"
#include "ui/kit/imageview.h"
#include "ui/widgets/clipview.h"

namespace camera {

// A slider for the phone's volume. It stands at the start until that first changes.
class KRVolumView : public ui::KRClipView {
public:
    explicit KRVolumView(const QRectF& frame);

    double volum() const { return volume_; }  // 0 to 1
    void setVolum(double volume);             // and the phone's
    void slience();
    double getFactor() const;  // where the thumb stands

    void touchesBegan(ui::Touch&) override {}
    void touchesMoved(ui::Touch& touch) override;
    void touchesEnded(ui::Touch&) override { setVolum(getFactor()); }
    void touchesCancelled(ui::Touch&) override { moveThumb(volume_); }

private:
    double way() const { return track_->width() - 10; }
    void moveThumb(double factor);

    std::shared_ptr<ui::ImageView> track_, filled_, thumb_;
    platform::Registration volumeChanged_;
    double volume_ = 0;
};

}  // namespace camera
