#pragma once

#include "devices/tap/pktapview.h"
#include "ui/kit/controller.h"
#include "ui/widgets/fakenavigationbar.h"
#include "ui/widgets/loadingview.h"

#include <QSet>

#include <list>

// The two pages on which the user chooses what a number of taps does, and which save it.
namespace devices::tap {

// A list to tick, and the button that confirms.
class PKSelectView : public ui::KRFakeNavigationView {
public:
    PKSelectView(const QRectF& frame, const QString& title);

    ui::TableView& tableView() { return *tableView_; }
    ui::Button& sureButton() { return *sureButton_; }
    void noData(bool isEmpty, const QString& why = {});

    void layoutSubviews() override;

private:
    std::shared_ptr<ui::TableView> tableView_;
    std::shared_ptr<ui::Button> sureButton_;
    std::shared_ptr<ui::ImageView> noDataView_;
    std::shared_ptr<ui::Label> why_;
    std::shared_ptr<View> line_;
};
using PKSelectEpView = PKSelectView;
using PKSelectDpView = PKSelectView;

// An end point with its box at the right, or a data point with its box at the left and a switch.
class PKSelectCell : public ui::TableViewCell {
public:
    explicit PKSelectCell(bool hasCommand);

    ui::ImageView& deviceImageView() { return *deviceImageView_; }
    ui::Label& deviceLabel() { return *deviceLabel_; }
    ui::Button& selectButton() { return *selectButton_; }
    ui::Button& cmdButton() { return *cmdButton_; }

    void layoutSubviews() override;

private:
    std::shared_ptr<ui::ImageView> deviceImageView_;
    std::shared_ptr<ui::Label> deviceLabel_;
    std::shared_ptr<ui::Button> selectButton_, cmdButton_;
};
using PKSelectEpCell = PKSelectCell;
using PKSelectDpCell = PKSelectCell;

// One of the sensor's linkages as it stands in the cloud.
struct StoredActions {
    TapLinkage which;
    int ruleId = 0;  // 0 while there is none
    Groups actions{};
    bool enabled = true;
};

// What the two pages have in common.
class PKSelectVC : public ui::Controller, public ui::TableDataSource, public ui::TableDelegate {
public:
    platform::Task rulesBlock;       // all is saved
    platform::Task unfinishedBlock;  // the page is left after a try to save, of which a part may be stored

    void loadView() override;
    void viewDidLoad() override;
    void viewWillAppear(bool animated) override;

    int numberOfRowsInSection(ui::TableView&, int) override { return int(rows_.size()); }
    void didSelectRow(ui::TableView& table, const ui::IndexPath& path) override;

protected:
    PKSelectVC(const QString& title, Device sensor, const QList<StoredActions>& stored);

    virtual void offer(const Devices& endPoints) = 0;  // those that a tap may switch have come
    virtual void selectButtonClick(int row) = 0;
    virtual qsizetype chosenCount() const = 0;
    virtual Groups chosenFor(const TapLinkage& which) const = 0;

    PKSelectView& selectView() { return static_cast<PKSelectView&>(*view()); }
    std::shared_ptr<PKSelectCell> cellOf(int row, bool hasCommand);
    void addRows(const Devices& items, bool isLast);
    void redraw();
    void sayNoCommand(bool isUnread);
    // A choice counts once its command has come. A save waits for it, and isn't made if there is none.
    [[nodiscard]] ui::Waiting awaitCommand();
    void commandCame(bool isChosen);

    Devices rows_;  // only grows

private:
    // A rule that is saved. It serves as the draft's "editor", so that saving again after a lost reply
    // doesn't store the rule twice.
    struct Target : platform::Owner {
        explicit Target(const StoredActions& stored) : which(stored.which) {}
        TapLinkage which;
    };

    void boxClick(ui::Button& box);
    void leftButtonClick();
    void sureButtonClick();
    void saved(bool ok);

    Device sensor_;
    std::list<Target> targets_;
    int awaitedCommands_ = 0;
    ui::Waiting loading_;
    ui::SingleWait saving_;
    std::optional<ui::Waiting> savesWhenChosen_;
    bool hasTried_ = false;
};

// The end points that are switched on and off in turn.
class PKSelectEpVC : public PKSelectVC {
public:
    PKSelectEpVC(Device sensor, const StoredActions& onRule, const StoredActions& offRule);

    std::shared_ptr<ui::TableViewCell> cellForRow(ui::TableView&, const ui::IndexPath& path) override;

private:
    void offer(const Devices& endPoints) override;
    void selectButtonClick(int row) override;
    qsizetype chosenCount() const override { return chosen_.epOpenArray.size(); }
    Groups chosenFor(const TapLinkage& which) const override
    {
        return which.linkageStatus ? chosen_.epOpenArray : chosen_.epCloseArray;
    }
    bool isTicked(const QString& epId) const;

    OnAndOff chosen_;
    QSet<QString> awaited_;  // ticked, and their commands are on the way
};

// Single switches, each with the command that it gets.
class PKSelectDpVC : public PKSelectVC {
public:
    PKSelectDpVC(Device sensor, const StoredActions& stored);

    std::shared_ptr<ui::TableViewCell> cellForRow(ui::TableView&, const ui::IndexPath& path) override;

private:
    void offer(const Devices& endPoints) override;
    void showAnswered();
    void selectButtonClick(int row) override;
    void cmdButtonClick(ui::Button& knob);
    void selectButtonYesWithIndex(int row, bool on);
    qsizetype placeOf(const home::KRDeviceInfo& point) const;  // among the chosen; -1 for none
    qsizetype chosenCount() const override { return chosen_.size(); }
    Groups chosenFor(const TapLinkage&) const override;

    Groups stored_;
    Devices chosen_;
    // The rows of each end point, until those before it are shown.
    std::list<std::optional<Devices>> awaited_;
};

}  // namespace devices::tap
