#pragma once

#include "cloud/data/signedclient.h"
#include "linkage/template.h"
#include "mall/mallpage.h"
#include "mall/records.h"

namespace mall {

// Binds a bought service to the user's devices and push text: activates it, or changes the rule it has. The
// dismiss block hears true after that, and false after any other answer: it may have been done all the same.
class MyGoodsMgrVC : public MallPage, public ui::TableDataSource, public ui::TableDelegate {
public:
    explicit MyGoodsMgrVC(Bill bill) : bill_(std::move(bill)) {}

    void viewDidLoad() override;

    int numberOfSections(ui::TableView&) override { return !isRead_ ? 0 : alertsOn_ ? 3 : 2; }
    int numberOfRowsInSection(ui::TableView&, int section) override;
    double heightForHeader(ui::TableView&, int section) override { return section == Devices ? 0 : 20; }
    double heightForFooter(ui::TableView&, int) override { return 0; }
    std::shared_ptr<ui::TableViewCell> cellForRow(ui::TableView& table, const ui::IndexPath& path) override;
    void didSelectRow(ui::TableView& table, const ui::IndexPath& path) override;

private:
    enum Section { Devices, Switch, Message };

    bool isActive() const { return bill_.status == Bill::Activated; }
    linkage::EndPoints deviceList() const { return conditionArray_ + actionArray_; }
    QString roleOf(int row) const;
    bool lacksDevice() const;

    void queryTemplate();
    void takeTemplate(const QJsonValue& json);
    void queryRunning();
    void queryRule();
    void takeRule(const QJsonValue& lineConfig);
    void takePlaceholders();
    void takeOwnDevices();
    void readDevices();
    void showRead();
    void showUnread();
    void changeDevice(home::EPDevice& place, const home::EPDevice& chosen);
    void setCustomMsg(const QString& text) { customMsg_ = text; }

    void commit();
    void popToTmall();
    void buildRule();
    void updateRule();
    void save(bool sendsMessage);
    void saved(const cloud::Answer& answer);

    Bill bill_;
    linkage::Template template_;
    linkage::EndPoints conditionArray_, actionArray_;
    QJsonObject alert_;             // as the cloud has it
    QString alertMsg_, customMsg_;  // the one that stands, and what the user typed in its place
    bool alertsOn_ = true;
    bool anotherRuns_ = false;
    bool isRead_ = false;
    bool hasReadDevices_ = false;
    std::shared_ptr<ui::TableView> table_;
};

}  // namespace mall
