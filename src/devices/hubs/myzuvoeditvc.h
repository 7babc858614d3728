#pragma once

#include "devices/hubs/rows.h"
#include "screens/hubform.h"
#include "ui/kit/controller.h"
#include "ui/kit/tableview.h"
#include "ui/widgets/loadingview.h"
#include "ui/widgets/rereading.h"

namespace devices {

// The hub's form, and below it the hub's end points.
class MyZuvoEditView : public screens::PrepareGatewayAddView {
public:
    explicit MyZuvoEditView(const QRectF& frame);

    ui::Button& saveButton() { return *save_; }
    ui::TableView& tableView() { return *table_; }
    void setZuvoNum(int count);

private:
    std::shared_ptr<ui::Button> save_;
    std::shared_ptr<ui::Label> count_;
    std::shared_ptr<ui::TableView> table_;
};

// Gives a hub on the home network another name or password, and renames or removes its end points.
class MyZuvoEditVC : public ui::Controller, public ui::TableDataSource, public ui::SwipeCellDelegate {
public:
    explicit MyZuvoEditVC(const Hub& zuvo) : zuvo_(zuvo) {}

    // Called when the page is left.
    void setReturnBlock(std::function<void(const Hub&)> block) { returnBlock_ = std::move(block); }

    void loadView() override;
    void viewDidLoad() override;
    void viewWillAppear(bool animated) override;

    int numberOfRowsInSection(ui::TableView&, int) override { return int(zuvo_->devices.size()); }
    std::shared_ptr<ui::TableViewCell> cellForRow(ui::TableView& table, const ui::IndexPath& path) override;
    void swipeButtonTapped(ui::SwipeCell& cell, int index) override;

private:
    MyZuvoEditView& form() { return static_cast<MyZuvoEditView&>(*view()); }
    QString storedPassword() const;
    void readDevices();
    void showDevices();
    void saveButtonClick();
    void commitModify(const QString& name, const QString& password);
    void tellCloud(const Gateway& gateway, const QString& formerAccessId, const ui::Waiting& saving);
    void deleteDevice(const EndPoint& device);
    void goBack();

    Hub zuvo_;
    std::function<void(const Hub&)> returnBlock_;
    QString filledIn_;  // the password that the page has put into its field
    QJsonArray shown_;  // the rows
    ui::SingleWait saving_;
    ui::Rereading rereading_{*this, [this] { readDevices(); }};
    platform::Registration changeUnclear_;
};

}  // namespace devices
