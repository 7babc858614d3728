#pragma once

#include "ui/kit/button.h"
#include "ui/kit/delegate.h"

// The controls of the curtain motor's page.
namespace devices {

class JLMSlider;

class JLMSliderDelegate {
public:
    virtual ~JLMSliderDelegate() = default;
    virtual void sliderDidSlideTolevel(JLMSlider& slider, int level) = 0;
};

// One of four speeds, as the levels 0 to 3: the thumb is dragged to it, or its mark is touched.
class JLMSlider : public ui::View {
public:
    static constexpr int levels = 4;

    explicit JLMSlider(const QRectF& frame);

    void setDelegate(ui::Delegate<JLMSliderDelegate> delegate) { delegate_ = delegate; }
    int level() const;         // the nearest to the thumb; of two, the lower
    void setLevel(int level);  // silent
    const ui::View& thumb() const { return *router_; }

    bool keepsDrag(QPointF) const override { return grip_.has_value(); }
    void touchesBegan(ui::Touch& touch) override;
    void touchesMoved(ui::Touch& touch) override;
    void touchesEnded(ui::Touch& touch) override;
    void touchesCancelled(ui::Touch& touch) override;

private:
    void moveThumb(double centre);
    void choose(int level);

    std::shared_ptr<ui::View> slider_bg_, slider_per_, router_, dot_;
    std::array<QPointF, levels> dotsCache_;
    int told_ = 0;                // the level that was set last; a cancelled drag returns to it
    std::optional<double> grip_;  // from the thumb's left edge to the finger that holds it
    ui::Delegate<JLMSliderDelegate> delegate_;
};

// A button around which a ring turns while its command is under way. It takes no touches meanwhile.
class JLMButton : public ui::Button {
public:
    using Button::Button;

    void setImageName(const QString& name);  // NAME, and NAME_h under the finger
    // Begins or ends the turning, in the place of a selected look. It ends by itself after 16 seconds at
    // most.
    void setSelected(bool turns);
    bool isAnimating() const { return animateTimer_ != 0; }
    // A tap begins the turning, and then calls this.
    void addTarget(const platform::Owner* target, platform::Task action);

private:
    void startAnimate();
    void waitForTimeout();
    void performAction();

    platform::TimerId animateTimer_ = 0, waitTimer_ = 0;
    int animateIndex_ = 1;  // 1 to 4: the pictures "2" to "5"
    platform::Task selector_;
};

}  // namespace devices
