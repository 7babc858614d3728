#pragma once

#include "devices/hubs/rows.h"
#include "platform/guard.h"
#include "ui/kit/controller.h"
#include "ui/widgets/fakenavigationbar.h"

namespace devices {

// What the user has to do for the upgrade, and how far that has come.
class KRLowEnergyUpdateView : public ui::KRFakeNavigationView {
public:
    enum Step { Done, Waiting, Downloading, Installing };  // as a hub numbers them

    explicit KRLowEnergyUpdateView(const QRectF& frame);

    ui::Button& upgradeButton() { return *upgrade_; }
    ui::Button& finishButton() { return *finish_; }
    ui::Label& tipLabel() { return *tip_; }
    void updateStep(Step step);
    void offerStart();  // as at first

private:
    std::shared_ptr<ui::ImageView> headerImageView_, tailImageView_, liveImageView_;
    std::shared_ptr<ui::Label> tip_;
    std::shared_ptr<ui::Button> upgrade_, finish_;
    std::shared_ptr<ui::View> line_;
};

// Upgrades a low-energy device, which sleeps until the user makes it synchronise, and follows the upgrade.
class KRLowEnergyUpdateVC : public ui::Controller {
public:
    explicit KRLowEnergyUpdateVC(const EndPoint& device) : device_(device) {}  // with the "version" on offer

    void loadView() override { setView(std::make_shared<KRLowEnergyUpdateView>(wholeScreen())); }
    void viewDidLoad() override;
    void viewWillAppear(bool) override { steps().fakeNavigationBar().setIsLightContent(true); }

private:
    KRLowEnergyUpdateView& steps() { return static_cast<KRLowEnergyUpdateView&>(*view()); }
    void leftButtonClick() { popPage(); }
    void finishButtonClick();
    void connectToGwWithUpgrade();
    void versionData();
    void askHub();
    void follow(const std::shared_ptr<Version>& version);
    void askCloud(const QString& accessId);
    void stopPolling();

    EndPoint device_;
    platform::TimerId nextPoll_ = 0;
    platform::Newest polling_;
};

}  // namespace devices
