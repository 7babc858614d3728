#pragma once

#include "camera/ui/cmrecord.h"
#include "devices/base/krdeviceview.h"
#include "ui/kit/tableview.h"

namespace camera {

// A picture or clip on the time line: what it is, when it was taken, and its thumbnail once it is on the
// phone.
class CMEventListCell : public ui::TableViewCell {
public:
    explicit CMEventListCell(const QString& reuseIdentifier = {});
    static double heightFor(const CMRecord& record);

    const CMRecord& record() const { return record_; }
    void setRecord(const CMRecord& record);
    ui::ImageView& thumbnail() { return *thumbnail_; }
    void layoutSubviews() override;

private:
    CMRecord record_;
    std::shared_ptr<ui::View> verticalLine_;
    std::shared_ptr<ui::ImageView> icon_, icon_type_, thumbnail_, videoIcon_;
    std::shared_ptr<ui::Label> label_, sublabel_;
};

// A camera's time line under a head picture, and below it the buttons for a clip, the live view and a
// picture.
class CMEventListView : public devices::KRDeviceView {
public:
    static constexpr double headHigh = 154;

    explicit CMEventListView(const QRectF& frame);

    std::shared_ptr<ui::TableView> tableView;
    std::shared_ptr<ui::ImageView> headView;  // for the first row
    std::shared_ptr<ui::ImageView> timeTipView, noDataView;
    std::shared_ptr<ui::Label> timelabel;
    std::shared_ptr<ui::Button> refreshBtn, videoBtn, liveBtn, pictureBtn;

    void noData(bool isEmpty);
    void setOnline(bool online);
    void setCountDown(int seconds);  // on the video button, which rests meanwhile; 0 for none

    void layoutSubviews() override;

private:
    std::shared_ptr<ui::View> dot_, line_;
    std::shared_ptr<ui::ImageView> bottomBar_;
};

}  // namespace camera
