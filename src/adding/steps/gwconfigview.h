#pragma once

#include "adding/steps/configstep.h"

namespace adding {

// The page that the user looks at while a new device joins the network: something to see, the seconds that
// are left, and the button to give up.
class GWConfigView : public StepView {
public:
    enum Scene {
        Travelling,  // dots run from the phone to the device
        Centred,     // one large picture
        Lights,      // a hub's lights, and what they mean
    };
    struct Look {
        Scene scene = Travelling;
        QString picture{};  // of the device
        QString title = QStringLiteral("努力配置中...");
        QString tip = QStringLiteral("请亲耐心等一会哦~");
        int maxTime = 180;  // seconds
    };

    GWConfigView(const QRectF& frame, const Look& look);

    ui::Button& beginButton() { return *beginButton_; }
    void setTimeOutBlock(platform::Task block) { timeOutBlock_ = std::move(block); }

    void openPointTimer();
    void closePointTimer() { platform::cancel(pointTimer_); }
    void openTimer();  // counts down, always from the full time
    void closeTimer() { platform::cancel(timer_); }
    void pauseTimer() { closeTimer(); }
    void resumeTimer() { openTimer(); }
    void showView() { count_->setHidden(false); }
    void closeView();  // stops both, and hides the count

private:
    void addPoints();
    void pointTimeChange();
    void timeChange();

    ui::Button* beginButton_;
    std::vector<std::shared_ptr<ui::ImageView>> points_;  // the tag of each is its phase
    std::shared_ptr<ui::View> count_, progressLine_;
    std::shared_ptr<ui::Label> timeLabel_;
    platform::Task timeOutBlock_;
    platform::TimerId timer_ = 0, pointTimer_ = 0;
    int maxTime_;
    int timeCount_ = 0;
};
using ZuvoConfigView = GWConfigView;

}  // namespace adding
