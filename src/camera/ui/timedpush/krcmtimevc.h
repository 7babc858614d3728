#pragma once

#include "devices/base/bookingeditor.h"

namespace camera {

// The row with the name: a field stands in the place of the value.
class KRCMTimeCell : public screens::SLLinkageTimeCell {
public:
    KRCMTimeCell();

    ui::TextField& titleTextField() { return *field_; }
    void layoutSubviews() override;

private:
    std::shared_ptr<ui::TextField> field_;
};

// Wheels for the time; the first of its rows is the name's. A stored push can be deleted.
class KRCMTimeView : public screens::SLLinkageTimeView {
public:
    explicit KRCMTimeView(const QRectF& frame);

    ui::TextField& titleTextField() { return nameCell_->titleTextField(); }
    ui::Button& deleteTimeButton() { return *delete_; }

    void touchesBegan(ui::Touch&) override { endEditing(); }
    std::shared_ptr<ui::TableViewCell> cellForRow(ui::TableView& table, const ui::IndexPath& path) override;

private:
    std::shared_ptr<KRCMTimeCell> nameCell_ = std::make_shared<KRCMTimeCell>();
    std::shared_ptr<ui::Button> delete_;
};

// Makes, changes or deletes one timed push of a camera: a name, a time of day, and once or on days of the
// week.
class KRCMTimeVC : public devices::BookingEditor {
public:
    // Without the id of a rule it is a new one.
    explicit KRCMTimeVC(const devices::Device& device, int ruleId = 0);

    void loadView() override { setView(std::make_shared<KRCMTimeView>(wholeScreen())); }
    void viewDidLoad() override;

private:
    KRCMTimeView& timeView() { return static_cast<KRCMTimeView&>(*view()); }
    void showTime();
    void updateData();
    void titleTextFieldEnd();
    void takeRule(const linkage::StoredLinkage& stored) override;
    std::optional<linkage::BookingDraft> chosenBooking() override;

    QString alias_;  // of the camera
    QString name_;
    linkage::CronTime time_;
    bool knowsRepeat_ = !isEdit();
};

}  // namespace camera
