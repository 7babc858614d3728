#pragma once

#include "devices/base/krdevicevc.h"
#include "linkage/noticeswitch.h"
#include "ui/widgets/menutable.h"
#include "ui/widgets/rereading.h"

namespace home {
class ZuvoModel;
}
namespace screens {
struct HubVisit;
}

namespace devices {

using SCRowData = ui::MenuRow;

// The rows of a device's settings, and the button that deletes it.
class KRDevSettingView : public ui::KRFakeNavigationView {
public:
    KRDevSettingView(const QRectF& frame, std::shared_ptr<ui::MenuTable> table);

    ui::MenuTable& tabelView() { return *table_; }
    ui::Button& delButton() { return *delButton_; }

    void layoutSubviews() override;

private:
    std::shared_ptr<ui::MenuTable> table_;
    std::shared_ptr<ui::Button> delButton_;
};

// The settings of a device: it can be renamed and deleted. A family's page names its own rows:
//     ui::Menu rows() override { return {{modifyRow(), noticeRow()}, {{.title = …, .action = …}}}; }
// They are asked for again after each action and at reloadTableView(), so they show what the page knows.
class KRDevSettingVC : public ui::Controller {
public:
    // The rules that the row "内容推送" switches, on a page that has it.
    explicit KRDevSettingVC(Device device, QList<linkage::NoticeRule> notices = {});

    const Device& device() const { return device_; }
    KRDevSettingView& settingView() { return static_cast<KRDevSettingView&>(*view()); }

    bool noticeOn() const { return notices_ && notices_->isOn(); }
    void checkNoticeStatus();  // done when the page loads
    void reloadTableView();

    void loadView() override;
    void viewDidLoad() override;
    void viewWillAppear(bool animated) override;

protected:
    virtual ui::Menu rows() { return {{modifyRow()}}; }

    // The rows that many devices have, and what they do.
    SCRowData modifyRow();
    SCRowData upgradeRow(const QString& version = {}, bool hasNewer = false);
    SCRowData noticeRow();
    SCRowData messageRow();
    SCRowData timerRow();
    SCRowData historyRow();
    virtual void modify();
    virtual void upgrade() {}
    virtual void message() {}
    virtual void timerOnOff() {}
    virtual void history() {}
    virtual void popViewController();

    // Reads again the switches whose state is kept in the cloud, since another phone may have changed them.
    // It does so quietly: see ui::Rereading.
    virtual void readAgain(std::function<void(bool isCurrent)> done);
    ui::Rereading& rereading() { return rereading_; }

    // The delete button: at home it asks the user, and then calls realDelete().
    virtual void delDevice();
    virtual void realDelete();  // removes the end point from its hub, or the hub that it is itself
    void deleteAndLeave(const screens::HubVisit& how);
    bool checkHubIsAtHome();  // tells the user when it isn't
    void ask(const QString& question, platform::Task sure);

    // A switch rests while its change is under way, each for itself and for no longer than the limit:
    //     {.title = …, .on = …, .toggled = …, .enabled = isEnabled("slowstart")}
    void buttonDisable(const QString& name, platform::Ms limit = std::chrono::seconds(10));
    void buttonEnable(const QString& name);
    bool isEnabled(const QString& name) const { return !resting_.contains(name); }

private:
    void hubDeleted(const std::shared_ptr<home::ZuvoModel>& hub, bool ok);

    Device device_;
    std::optional<linkage::NoticeSwitch> notices_;
    QHash<QString, platform::TimerId> resting_;
    bool isLoaded_ = false;
    ui::Rereading rereading_{*this, [this] { readAgain(rereading_.asked()); }};
};

}  // namespace devices
