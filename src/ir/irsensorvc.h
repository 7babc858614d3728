#pragma once

#include "ir/irsensorview.h"
#include "ir/remotes/irdevicecontroller.h"

namespace ir {

// The page of the infrared transmitter, where remotes are added, opened and deleted. Given the actions of a
// scene or a linkage, it edits those instead, one for each remote, and hands them back when it is left.
class IRSensorVC : public devices::KRDevicePage<IRSensorView>,
                   public ui::GridDataSource,
                   public ui::GridDelegate {
public:
    using KRDevicePage::KRDevicePage;

    void setCmdActions(const devices::CmdActions& actions) override;

    void viewDidLoad() override;
    void viewWillAppear(bool animated) override;
    void goBack() override;

private:
    struct Entry {
        ElecDeivce remote;
        bool isMarked = false;
        std::optional<Action> foreign{};  // of a remote that isn't on this phone
    };

    void updateDpCmd(const QJsonObject& value, int dpId) override;
    bool hasToggles() const override { return false; }

    void loadRemotes();
    void markRemoteOf(const Action& action);
    int numberOfPages() const;
    void resetContent() { deviceView().pageControl->setNumberOfPages(numberOfPages()); }
    int numberOfItems(ui::GridView& grid) override;
    std::shared_ptr<ui::GridCell> cellForItem(ui::GridView& grid, int index) override;
    void didScroll(ui::ScrollView& grid) override;

    void addIRButtonClick();
    void didTapItem(ui::GridView& grid, int index) override;
    void didTapEmptySpace(ui::GridView& grid) override;
    void openRemote(const ElecDeivce& remote);
    void deleteItem(ui::GridView& grid, int index) override;
    void touchesBegan(ui::Touch& touch) override;

    bool isOnThisPhone(const ElecDeivce& remote);  // the user is told when it isn't
    void selectDevice(ui::Button& check);
    Action specificAction(const ElecDeivce& remote);
    void updateCmdActions(const ElecDeivce& remote, const std::optional<Action>& action);

    bool controlMode_ = true;
    QList<Entry> currentData_;
};

}  // namespace ir
