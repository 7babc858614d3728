#pragma once

#include "devices/hubs/rows.h"
#include "home/zuvomanager.h"
#include "platform/registration.h"
#include "ui/pages/krtablevc.h"
#include "ui/widgets/rereading.h"

namespace devices {

// The user's hubs, one of them open with its end points. Swiping a row edits or deletes.
class MyZuvoVC : public ui::KRTableVC, public ui::SwipeCellDelegate {
public:
    void viewDidLoad() override;
    void navLeft() override;

    void update() { read(true); }
    void reloadTable() { table().reloadData(); }

    int numberOfSections(ui::TableView&) override { return int(list().dataSource.size()); }
    int numberOfRowsInSection(ui::TableView&, int section) override;
    std::shared_ptr<ui::TableViewCell> cellForRow(ui::TableView& table, const ui::IndexPath& path) override;
    void didSelectRow(ui::TableView& table, const ui::IndexPath& path) override;
    void swipeWillChange(ui::SwipeCell& cell, bool open) override;
    void swipeButtonTapped(ui::SwipeCell& cell, int index) override;

private:
    struct Listed {
        Hub hub;
        QJsonArray face{};  // what its rows show
        bool isShownLocal = false;
        int disagreements = 0;  // searches in a row that contradict "islocal"
    };

    ui::TableView& table() { return *list().tableView; }
    Listed& listed(int section) { return std::any_cast<Listed&>(list().dataSource[size_t(section)]); }
    int sectionOf(const home::ZuvoModel& hub);  // -1 when it isn't listed
    void reloadSection(int section);
    void reloadHub(const home::ZuvoModel& hub);
    void read(bool isAskedByUser);
    void showHubs(const home::Hubs& hubs, bool areCurrent);
    void show(std::vector<std::any> hubs);

    void editHub(const Hub& hub);
    void deleteHub(const Hub& hub);
    void hubDeleted(const Hub& hub);
    void deleteDevice(const Hub& hub, const EndPoint& device);

    void hubsHeard(const home::Broadcasts& heard);
    void zuvoChangePwdAlias(const Hub& changed);
    void deviceChangeAlias(const EndPoint& changed);

    ui::Rereading rereading_{*this, [this] { read(false); }};
    Hub openHub_;
    std::weak_ptr<ui::View> swiped_;
    std::vector<platform::Registration> notices_;
};

}  // namespace devices
