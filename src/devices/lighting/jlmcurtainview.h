#pragma once

#include "devices/base/krdeviceview.h"
#include "devices/lighting/jlmcontrols.h"
#include "ui/widgets/animationview.h"

namespace devices {

// A window behind the two halves of a curtain, which move as mirror images, and below it the motor's
// controls. An opening is given in per cent: 0 is closed.
class JLMCurtainView : public KRDeviceView, public ui::JJAnimationViewDelegate {
public:
    explicit JLMCurtainView(const QRectF& frame);

    ui::JJAnimationView& curtainLeftView() { return *left_; }
    ui::JJAnimationView& curtainRightView() { return *right_; }
    JLMButton& btn_open() { return *open_; }
    JLMButton& btn_stop() { return *stop_; }
    JLMButton& btn_close() { return *close_; }
    JLMSlider& slider() { return *slider_; }

    // While the halves move, the last opening that is given waits for them to arrive.
    void setPercent(int percent, bool animated = true);
    void animateStop();          // where they are seen; what waits is forgotten
    void openBy(double points);  // as a finger does
    int calcPercent() const;     // where they stand, or are moving to

    void setSpeed(int speed);  // 1 to 4, as the motor has told it
    void speedBack() { setSpeed(speed_); }

    void animationDidStop() override;

private:
    struct Move {
        int percent;
        bool animated;
    };

    void addCurtain(double high);
    void addControls(double top);
    void displayPercent();

    std::shared_ptr<ui::JJAnimationView> left_, right_;
    std::shared_ptr<ui::Label> fld_percent_;
    std::shared_ptr<JLMButton> open_, stop_, close_;
    std::shared_ptr<JLMSlider> slider_;
    std::optional<Move> waiting_;
    int movingHalves_ = 0;
    int speed_ = 1;
};

}  // namespace devices
