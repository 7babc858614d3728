#pragma once

#include "screens/timeviews.h"
#include "ui/kit/controller.h"

namespace screens {

// The time among a linkage's conditions: a point or a period, once or on days of the week.
class SLLinkageTimeVC : public ui::Controller {
public:
    using RetBlock = std::function<void(const std::shared_ptr<home::KRDeviceInfo>& timer)>;

    // The description of the condition that is changed; what can't be read opens as a new time.
    void setTimeDesc(const QString& json) { timeDesc_ = json; }
    void retBlock(RetBlock block) { retBlock_ = std::move(block); }  // gets the condition at "done"

    void loadView() override;
    void viewDidLoad() override;
    void viewWillAppear(bool animated) override;

private:
    SLLinkageTimeView& timeView() { return static_cast<SLLinkageTimeView&>(*view()); }
    void initTimeDesc();
    void setTimeSection(int section);  // begins its times anew
    void showTime();
    void updateData();
    QString repeatShown() const;
    void askRepeat();
    void askSection();
    void rightButtonClick();

    QString timeDesc_;
    RetBlock retBlock_;
    linkage::CronTime time_;
    linkage::TimeSection section_ = linkage::TimePoint;
    bool awaitsDays_ = false;  // "自定义" was chosen, and no days since
};

}  // namespace screens
