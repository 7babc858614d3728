#pragma once

#include "devices/tap/pkselectvc.h"
#include "devices/tap/pktapbasevc.h"
#include "linkage/turn.h"
#include "ui/widgets/loadingview.h"
#include "ui/widgets/rereading.h"

namespace devices::tap {

// Taps that switch devices: the page lists them, enables and disables its linkages, and opens the chooser.
// As it stands it serves four and six taps, which have one list of commands.
class PKActionsVC : public PKTapBaseVC {
public:
    using PKTapBaseVC::PKTapBaseVC;

    void viewDidLoad() override;
    int numberOfRowsInSection(ui::TableView&, int) override { return int(rows_.size()); }
    std::shared_ptr<ui::TableViewCell> cellForRow(ui::TableView& table, const ui::IndexPath& path) override;

protected:
    void initInfo() override { ruleInfo(); }
    void enableButtonClick() override;
    virtual std::shared_ptr<PKSelectVC> makeChooser();
    virtual void didRead() { rest(true); }  // whole, and fresh from the cloud
    virtual void didSave() { ruleInfo(); }
    virtual int rowCount() const { return int(rows_.size()); }

    void ruleInfo();
    // Ends the work that a read has begun. Unless the page knows what is stored, the next tap reads again.
    void rest(bool knowsAll);
    void resetContentsize();
    StoredActions stored(int linkageStatus) const;  // of the first rule with that status

private:
    void readLinkages();
    void readQuietly();
    void find(cloud::Found<QList<linkage::StoredLinkage>> done, linkage::Reply reply,
              std::function<void()> listed = {});
    void sayWhetherOld(bool isOld);
    void take(const QList<linkage::StoredLinkage>& linkages);
    void alignWithSwitch();
    void setEnabled(bool enable);
    void noDataButtonClick();  // opens the chooser
    void editButtonClick() { noDataButtonClick(); }

    QList<linkage::StoredLinkage> rules_;  // all of this number of taps
    Groups rows_;
    ui::Waiting cover_;   // until the list of rules has come; the rest is read behind the page
    linkage::Turn turn_;  // from a read until the defaults that follow from it are stored
    ui::Rereading rereading_{*this, [this] { readQuietly(); }};
    bool isWorking_ = false, isReading_ = false, knowsAll_ = false, wantsChooser_ = false;
};
using PKFouTapVC = PKActionsVC;
using PKSixTapVC = PKActionsVC;

// Two and three taps switch the same devices on and off in turn. The first time, the page chooses a suitable
// device by itself, or offers to buy one.
class PKPairVC : public PKActionsVC {
public:
    explicit PKPairVC(int tapType);

    int numberOfRowsInSection(ui::TableView&, int) override { return rowCount(); }
    std::shared_ptr<ui::TableViewCell> cellForRow(ui::TableView& table, const ui::IndexPath& path) override;
    void didSelectRow(ui::TableView& table, const ui::IndexPath& path) override;

private:
    struct Kind;

    void enableButtonClick() override;
    std::shared_ptr<PKSelectVC> makeChooser() override;
    void didRead() override;
    void didSave() override;
    int rowCount() const override { return isOffering() ? 1 : PKActionsVC::rowCount(); }
    bool isOffering() const { return isFakeDevice_ && PKActionsVC::rowCount() == 0; }

    void levelHalves();
    void findDefaultDevice();
    void makeDefaultPair(const home::KRDeviceInfo& endPoint);
    void storeHalf(int linkageStatus, const Groups& actions, platform::Task then);
    void offerShop();

    const Kind& kind_;
    bool isOpening_ = true;
    bool isFakeDevice_ = false;  // the one row is a device to buy, for as long as there is no other
};
using PKTwTapVC = PKPairVC;
using PKThrTapVC = PKPairVC;

}  // namespace devices::tap
