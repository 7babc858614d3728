#pragma once

#include "linkage/rules.h"
#include "linkage/ui/pointchoices.h"
#include "ui/kit/button.h"

// The tables in which a scene's devices and linkages are chosen. Each is its own data source.
namespace linkage {

// A row with a mark: whether its thing belongs to the scene.
class ModeMemberCell : public ui::TableViewCell {
public:
    ui::Button& selectBtn() { return *select_; }
    ui::Label& nameLabel() { return *name_; }
    bool choosen() const { return select_->isSelected(); }
    void setChoosen(bool choosen) { select_->setSelected(choosen); }

protected:
    ModeMemberCell(const QRectF& nameFrame, const QString& name);

private:
    std::shared_ptr<ui::Button> select_;
    std::shared_ptr<ui::Label> name_;
};

class KRDeviceCell : public ModeMemberCell {
public:
    KRDeviceCell();

    void setDevice(const home::KRDeviceInfo& device);
    void layoutSubviews() override;

private:
    std::shared_ptr<ui::ImageView> iconView_, arrow_;
};

// End points in titled sections. The table holds the scene's actions, and marks the end points that have any.
// A tap on the mark drops them; any other tap calls the block.
class KRDeviceTable : public ui::TableView, public ui::TableDataSource, public ui::TableDelegate {
public:
    using Block = std::function<void(const Device& device, const ui::IndexPath& path)>;

    explicit KRDeviceTable(const QRectF& frame);

    void setDeviceDic(const QMap<QString, Devices>& deviceDic);
    const Actions& actions() const { return actions_; }
    void setActions(const Actions& actions);
    void setBlock(Block block) { block_ = std::move(block); }
    std::optional<cloud::Mode_Content_Action> findActionWithDevice(const home::EPDevice& device) const;
    Actions findActionsWithEpId(const QString& epId) const;

    int numberOfSections(TableView&) override { return int(sections_.size()); }
    int numberOfRowsInSection(TableView&, int section) override { return int(devices_[section].size()); }
    double heightForHeader(TableView&, int) override { return 25; }
    std::shared_ptr<ui::View> viewForHeader(TableView&, int section) override;
    std::shared_ptr<ui::TableViewCell> cellForRow(TableView&, const ui::IndexPath& path) override;
    void didSelectRow(TableView&, const ui::IndexPath& path) override;

private:
    void chooseDevice(ui::Button& button);

    QStringList sections_;
    QList<Devices> devices_;
    Actions actions_;
    Block block_;
};

class KRLinkageCell : public ModeMemberCell {
public:
    KRLinkageCell();

    ui::Button& switchBtn() { return *switch_; }
    void layoutSubviews() override;

private:
    std::shared_ptr<ui::Button> switch_;
};

// Which linkages a scene switches, and whether on or off. It changes the scene in memory only.
class KRLinkageTable : public ui::TableView, public ui::TableDataSource, public ui::TableDelegate {
public:
    explicit KRLinkageTable(const QRectF& frame);

    // The holder sets these, and reloads.
    Rules rules;
    cloud::Mode_Content mode_content;
    QString modeId;

    cloud::Mode_Content_Rule* findMode_content_rule(const cloud::Rule_With_Mode& rule);

    int numberOfRowsInSection(TableView&, int) override { return int(rules.size()); }
    std::shared_ptr<ui::TableViewCell> cellForRow(TableView&, const ui::IndexPath& path) override;

private:
    void chooseRule(ui::Button& button);
    void enableRule(ui::Button& button);
};

}  // namespace linkage
