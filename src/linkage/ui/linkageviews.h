#pragma once

#include "linkage/ui/pointchoices.h"
#include "ui/widgets/buttons.h"

// What the editor of linkages is made of. All of it only shows what it is told.
namespace linkage {

// The table, below a bar that pictures how conditions lead to tasks.
class SLLinkageDetailView : public TablePageView {
public:
    explicit SLLinkageDetailView(const QRectF& frame);

    ui::Button& ifButton() { return *if_; }      // selected while there are conditions
    ui::Button& thenButton() { return *then_; }  // selected while there are tasks
    ui::Button& arrowButton() { return *arrow_; }

private:
    std::shared_ptr<ui::Button> if_, then_, arrow_;
};

// Names one of the two steps, counts its devices, and is the button that adds more.
class SLLinkageDetailHeaderView : public ui::View {
public:
    SLLinkageDetailHeaderView(const QRectF& frame, Purpose purpose);

    ui::Button& addButton() { return *add_; }
    void setCount(int count, bool areJoined = false);  // by "and"

private:
    bool isAction_;
    std::shared_ptr<ui::Button> add_;
    std::shared_ptr<ui::Label> detailLabel_;
};

// The conditions or the tasks of one end point, or the time.
class LinkageGroupCell : public ui::TableViewCell {
public:
    LinkageGroupCell();

    // Without records it stays as it is.
    void setCondictionInfo(const home::Devices& records);
    void setActionInfo(const home::Devices& records);
    ui::Button& delButton() { return *delete_; }
    ui::Label& epNameLabel() { return *name_; }
    ui::Label& conditionLabel() { return *detail_; }  // of tasks, too
    // What the cloud knows of an end point that the data cache lacks, once it has answered.
    const Device& epInfo() const { return epInfo_; }
    void layoutSubviews() override;

private:
    void showDevice(const home::Devices& records, bool mayAsk);
    void showTime(const home::KRDeviceInfo& record);
    void askAbout(const home::KRDeviceInfo& record);

    std::shared_ptr<ui::Button> delete_;
    std::shared_ptr<ui::ImageView> icon_;
    std::shared_ptr<ui::Label> name_, detail_;
    Device epInfo_;
    platform::Newest filling_;
};
using SLLinkageConditionCell = LinkageGroupCell;
using SLLinkageActionCell = LinkageGroupCell;

// Whether the linkage sends a push.
class SLLinkageAlertCell : public ui::TableViewCell {
public:
    SLLinkageAlertCell();

    ui::Label& titleLabel() { return *title_; }
    bool select() const { return ckBox_->isSelected(); }
    void setSelect(bool select) { ckBox_->setSelected(select); }

private:
    std::shared_ptr<ui::CheckBox> ckBox_;
    std::shared_ptr<ui::Label> title_;
};

}  // namespace linkage
