#pragma once

#include "devices/hubs/rows.h"
#include "ui/kit/controller.h"
#include "ui/kit/tableview.h"
#include "ui/widgets/fakenavigationbar.h"
#include "ui/widgets/rereading.h"

#include <QSet>

namespace devices {

// One firmware: with its version, or with the sign that a newer one is on offer or being installed.
class KRDeviceUpdateCell : public ui::TableViewCell {
public:
    KRDeviceUpdateCell();

    void show(const QString& icon, const QString& title, const Version& version);
    void updateStatus(bool isUpgrading);

private:
    std::shared_ptr<ui::ImageView> deviceImageView_, updateSign_;
    std::shared_ptr<ui::Label> titleLabel_, versionLabel_;
};

class KRDeviceUpdateView : public ui::KRFakeNavigationView {
public:
    explicit KRDeviceUpdateView(const QRectF& frame);

    ui::TableView& tableView() { return *table_; }

private:
    std::shared_ptr<ui::TableView> table_;
};

// The firmware of all hubs and end points: above what can be upgraded, below the current versions. Offers are
// known only to hubs on the home network; of all others the cloud tells the versions.
class KRDeviceUpdateVC : public ui::Controller, public ui::TableDataSource, public ui::TableDelegate {
public:
    void loadView() override;
    void viewDidLoad() override;
    void viewWillAppear(bool animated) override;
    void viewWillDisappear(bool animated) override;

    void versionData() { read(true); }

    int numberOfSections(ui::TableView&) override { return 2; }
    int numberOfRowsInSection(ui::TableView&, int section) override { return int(rowsOf(section).size()); }
    std::shared_ptr<ui::TableViewCell> cellForRow(ui::TableView& table, const ui::IndexPath& path) override;
    double heightForHeader(ui::TableView&, int section) override;
    std::shared_ptr<ui::View> viewForHeader(ui::TableView&, int section) override;
    void didSelectRow(ui::TableView& table, const ui::IndexPath& path) override;

private:
    enum Section { Updates, Versions };
    struct Firmware {
        home::Devices entries;
        bool isRead = false;        // or reading has failed
        bool isFromHub = false;     // the entries are the hub's last answer, not the cloud's
        bool failed = false;        // the last reading missed some or all, or found earlier ones
        bool wasAnnounced = false;  // the hub announced a newer one when the last reading began
    };

    KRDeviceUpdateView& list() { return static_cast<KRDeviceUpdateView&>(*view()); }
    const home::Devices& rowsOf(int section) const
    {
        return section == Updates ? updateArray_ : versionArray_;
    }
    void gobackView() { popPage(); }
    void read(bool mayAsk);
    void connectToGwWithVersion(const Hub& hub, bool mayAsk, const platform::Task& done);
    void askCloud(const Hub& hub, bool isQuiet, const platform::Task& done);
    void hubsHeard();
    bool isMissingSome() const;
    void showRows();
    void confirmUpgrade(const EndPoint& entry);
    void openUpgrade(const EndPoint& entry);  // of a low-energy device
    void connectToGwWithUpgrade(const EndPoint& entry);

    QHash<QString, Firmware> firmware_;  // by the hub's access id
    QSet<QString> notToAsk_;             // hubs whose password the user may be asked for now, or hasn't given
    home::Devices updateArray_, versionArray_;
    QString note_;      // above the versions
    QJsonArray shown_;  // the rows
    ui::Rereading rereading_{*this, [this] { read(false); }};
    int questions_ = 0;              // visits to hubs that may ask for a password
    bool hubsAreOld_ = false;        // their list couldn't be had
    bool isBehindUpgrade_ = false;   // covered by the page that upgrades a low-energy device
    bool isUpgradeSuccess_ = false;  // then the rows follow each search of the home network
};

}  // namespace devices
