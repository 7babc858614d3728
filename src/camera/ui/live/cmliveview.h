#pragma once

#include "camera/ui/live/cmpresetpopview.h"
#include "camera/ui/live/krvolumview.h"
#include "ui/widgets/menubutton.h"

namespace camera {

// A camera's live picture with its controls, to be read sideways. A tap on the picture changes between the
// bars and the direction buttons. Places and directions are named as the upright phone has them.
class CMLiveView : public ui::View {
public:
    using SharedButton = std::shared_ptr<ui::Button>;

    explicit CMLiveView(const QRectF& frame = {});

    std::shared_ptr<ui::ImageView> playView, topBar, bottomBar;
    std::shared_ptr<ui::View> settingBar, videoTipView, audioTipView;
    SharedButton setter_pop, regulator_sound, rotater_up, rotater_lf, sender_close;  // the top bar
    SharedButton sender_video, sender_audio, sender_snapshot;                        // the bottom bar
    SharedButton turner_lf, turner_up, sender_preset;                                // the settings bar
    std::shared_ptr<ui::STMenuButton> resorution;
    SharedButton camera_left, camera_right, camera_up, camera_down;
    std::shared_ptr<CMPresetPopView> presetPopView;
    std::shared_ptr<KRVolumView> volumView;  // there is none so far

    // The view of the video, as large as its shape allows.
    void showVideo(const std::shared_ptr<ui::View>& video, QSize pixels);
    // Darkens the picture and says why it isn't live; nothing while it is.
    void setNotice(const QString& text);

    bool hideDirectControl() const { return camera_left->isHidden(); }
    void setHideDirectControl(bool hides);
    std::function<void(bool gesturEnabled)> gesturEnabledChanged;  // swipes stand in for hidden buttons
    void settingBarHideOrNot();
    void presetPopHideOrNot();

    void layoutSubviews() override;
    void touchesBegan(ui::Touch& touch) override;
    void touchesMoved(ui::Touch&) override {}
    void touchesEnded(ui::Touch& touch) override;
    void touchesCancelled(ui::Touch&) override { tapStart_.reset(); }

private:
    void addBars();
    void addTips();
    void layoutPicture();
    void layoutBars();

    std::shared_ptr<ui::View> video_;
    QSizeF videoSize_;
    std::shared_ptr<ui::Label> notice_;
    std::optional<double> tapStart_;  // along the picture
};

}  // namespace camera
