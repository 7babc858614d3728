#pragma once

#include "screens/timeviews.h"

namespace devices {

// The booking editor's view: the choice of a time of day or a count-down, the wheels, the rows, and a picture
// of the kind.
class KPLTimeView : public screens::SLLinkageTimeView {
public:
    explicit KPLTimeView(const QRectF& frame = {});

    ui::Button& timingButton() { return *timing_; }
    ui::Button& delayTimeButton() { return *delayTime_; }
    ui::Button& deleteTimeButton() { return *delete_; }
    ui::ImageView& tipImageView() { return *tip_; }

    bool isTiming() const { return timing_->isSelected(); }  // else it is a count-down
    void setIsTiming(bool isTiming);
    bool isOnlyTiming() const { return timing_->isHidden(); }
    void setIsOnlyTiming(bool isOnly);

    void layoutSubviews() override;

private:
    std::shared_ptr<ui::Button> timing_, delayTime_, delete_;
    std::shared_ptr<ui::ImageView> tip_;
};

using PCTimeView = KPLTimeView;

// One of some buttons side by side, of which the chosen one is filled. Its pictures are NAME and NAME_h.
std::shared_ptr<ui::Button> addSegment(ui::View& row, const QString& title, const QString& picture);

}  // namespace devices
