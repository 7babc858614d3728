#pragma once

#include "app/moderow.h"
#include "platform/registration.h"
#include "ui/kit/activity.h"
#include "ui/kit/refresh.h"
#include "ui/pages/krnavigationcontroller.h"
#include "ui/widgets/rereading.h"

namespace app {

// "首页": the user's modes and devices. A tap calls a mode or opens a device's page.
class KRHomeVC : public ui::KRNavigationController, public ui::GridDataSource, public ui::GridDelegate {
public:
    KRHomeVC();

    // Loads hubs and devices and follows the hubs' topics from then on. A load that is asked for while
    // another one runs follows it, and a failed one is repeated while the page is seen. Done isn't called
    // when the session ends before.
    using Loaded = std::function<void(bool isCurrent)>;
    void reload(Loaded done = {});
    platform::Task loaded;                                             // called after each load
    bool isUpToDate() const { return wasLoaded_ && !devicesAreOld_; }  // with the user's hubs and devices
    // The session is over: shows nothing, and takes none of its answers any more.
    void clear();

    ui::GridView& grid() { return *grid_; }
    ModeRow& modes() { return *modes_; }

    void viewDidLoad() override;
    void viewWillAppear(bool animated) override;
    void navRight() override;

    int numberOfItems(ui::GridView&) override { return int(devices_.size()); }
    std::shared_ptr<ui::GridCell> cellForItem(ui::GridView& grid, int index) override;
    void didTapItem(ui::GridView& grid, int index) override;

private:
    void followNotices();
    void lookAgain(platform::Ms pause);
    void loadSoon();
    void load();
    void loadAgain();
    void show(const std::optional<home::Devices>& devices, const cloud::Answer& answer, bool hubsChanged);
    void subscribe(bool anew);
    bool isOld() const { return devicesAreOld_ || modesAreOld_; }
    void showState();
    void loadModes();
    void showCurrentMode();
    void callMode(const model::KRMode& mode);
    void pulled();

    std::shared_ptr<ui::GridView> grid_;
    std::shared_ptr<ModeRow> modes_;
    std::shared_ptr<ui::RefreshHeader> refresh_;
    std::shared_ptr<ui::ActivitySign> activity_;
    home::Devices devices_;
    std::vector<platform::Registration> notices_;
    std::vector<Loaded> waiting_;  // for the next load
    platform::TimerId soon_ = 0, lookAgain_ = 0;
    platform::Newest session_;
    bool hubsChanged_ = true;  // the next load is to subscribe their topics
    bool wasLoaded_ = false;
    bool loading_ = false;
    bool again_ = false;
    // The last reading failed, or some of what it found is from an earlier one.
    bool devicesAreOld_ = false, modesAreOld_ = false;
    ui::Rereading devicesRereading_{*this, [this] { loadAgain(); }};
    ui::Rereading modesRereading_{*this, [this] { loadModes(); }, ui::Rereading::LeftToPage};
};

}  // namespace app
