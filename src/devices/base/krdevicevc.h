#pragma once

#include "cloud/user/automation.h"
#include "devices/base/devicewatch.h"
#include "devices/base/krdeviceview.h"
#include "ui/kit/controller.h"
#include "ui/widgets/loadingview.h"

namespace devices {

class KRDeviceVC;
using Device = std::shared_ptr<home::KRDeviceInfo>;
using CmdActions = QList<cloud::Mode_Content_Action>;

// Who opened a device page to have actions for a scene or a linkage chosen there.
class KRDeviceDelegate {
public:
    virtual ~KRDeviceDelegate() = default;
    virtual void deviceDidSetCmdlist(KRDeviceVC& page, const CmdActions& actions) = 0;
};

// Base of all device pages. It has its device watched, says in the top bar when what is drawn may be wrong,
// and sends commands on the shortest way. A page builds its view, shows values in updateDpCmd() and calls
// send() when it is touched.
class KRDeviceVC : public ui::Controller, public cloud::KRNotifyCallbackDelegate, protected DeviceListener {
public:
    explicit KRDeviceVC(std::shared_ptr<home::KRDeviceInfo> device);

    const std::shared_ptr<home::KRDeviceInfo>& device() const { return device_; }

    // For the choice of actions: those of the scene so far, and who gets the new ones.
    CmdActions& cmdActions() { return cmdActions_; }
    virtual void setCmdActions(const CmdActions& actions) { cmdActions_ = actions; }
    ui::Delegate<KRDeviceDelegate> delegate{};

    void loadView() override;
    // Wires the bar, makes it light and begins to read. A page that doesn't call it fetches nothing.
    void viewDidLoad() override;
    void viewWillAppear(bool animated) override;
    void viewDidAppear(bool animated) override;
    void viewWillDisappear(bool animated) override;
    void viewDidDisappear(bool animated) override;

    // Sends the command that the device holds. Ok means that the hub or the cloud has taken it.
    void publishDatapoint(cloud::Done done);

    void checkDeviceStatus() { watch_.check(); }  // reads the data points, too, that aren't current
    void checkDeviceOnLineOrOff() { watch_.checkOnLine(); }    // every minute while the page is seen
    void getDataPointsAndLastData() { watch_.checkValues(); }  // the values, without waiting for the status
    void updateDp(int dpId) { watch_.readPoint(dpId); }        // reads its latest value
    virtual void goBack();                                     // unless another page lies on this one
    void popToSettingVC();
    const std::shared_ptr<ui::Controller>& settingVC();  // made when first asked for

    void didReceiveNotifyMessageAtPointPath(const QString& pointPath, std::optional<int> type,
                                            const QString& command, const QString& message) override;
    void didSubscribeNotify() override { watch_.didSubscribeNotify(); }
    void didLoseNotify() override { watch_.didLoseNotify(); }
    std::shared_ptr<const void> hold() const override { return Controller::hold(); }

protected:
    // What a page may take part in, beside what it hears as a DeviceListener.
    virtual bool deviceShouldChectStatus() { return true; }  // when the page opens
    // A value has become current, or no longer is; updateDpCmd() has been called before. A page that calls
    // something safe, or shut, asks isCurrent() here.
    virtual void showWhatIsKnown() {}
    virtual bool saysOffLine() const { return false; }  // by itself, so that the bar needn't
    // Whether some tap asks for the opposite of what is shown. Then the page takes none while it loads.
    virtual bool hasToggles() const { return true; }
    virtual std::shared_ptr<ui::Controller> makeSettingVC();

    // Names the data points that the page draws: these are read, and the bar has a mark while they aren't
    // current. If a page doesn't call this, the cloud's list takes their place, and is handed to
    // dataPointsFetched().
    void setDataPoints(const QJsonArray& dpIds) { watch_.setDataPoints(dpIds); }

    bool isCurrent(int dpId) const { return watch_.isCurrent(dpId); }           // and has a value
    bool isMarked() const { return watch_.mark() != DeviceWatch::Mark::None; }  // as not up to date
    bool isJustSent(int dpId) const { return watch_.isJustSent(dpId); }   // and not yet reported or checked
    bool isSending(int dpId) const { return underWay_.value(dpId) > 0; }  // no answer yet
    bool isAsleep() const { return watch_.isAsleep(); }                   // with the phone

    // For a page that depends on how many data points its device has. The base neither sets nor reads it.
    int dpCount() const { return dpCount_; }
    void setDpCount(int count) { dpCount_ = count; }

    // Like send(), for a command that is no value, such as "next": only the device's reports show its effect.
    void sendOnly(int dpId, const QJsonObject& command);
    // What a command brings about at another data point; to be called when it was taken.
    void showAsDone(int dpId, const QJsonObject& command);
    // Shows the last known value again, and reads the latest. To be called when the command of a slider has
    // failed, since the user has moved that.
    void showAgain(int dpId) { watch_.showAgain(dpId); }
    // For a page that sends a command by itself, and shows it as send() does: what is to be called when the
    // command leaves, and with its answer. Until that comes, the button that was tapped shows that it is
    // busy.
    struct Sending {
        platform::Task leaves;
        cloud::Done answered;
    };
    Sending showsWhenTaken(int dpId, const QJsonObject& command, platform::Task taken = {},
                           platform::Task failed = {});

    // Sends a command such as {{"sw", true}}. Once it is taken the page shows it, or does what is given
    // instead. A failure is told to the user, then to the caller, and the page stays as it is.
    void send(int dpId, const QJsonObject& command, platform::Task taken = {}, platform::Task failed = {});

    ui::KRFakeNavigationBar* bar();  // none when the view has none

private:
    void watchChanged() override;
    void route(int dpId, const QJsonObject& command, const Sending& sending);
    std::weak_ptr<ui::View> tappedButton();
    void closeTimer();

    std::shared_ptr<home::KRDeviceInfo> device_;
    std::shared_ptr<ui::Controller> settingVC_;
    CmdActions cmdActions_;
    int dpCount_ = 0;
    DeviceWatch watch_;
    QHash<int, int> underWay_;  // commands to each data point
    Moment takenSent_ = 0;      // when the command was sent that was taken last
    platform::TimerId myTimer_ = 0;
    bool wasBehind_ = false;              // another page; the device may have gone off line meanwhile
    std::optional<ui::Waiting> loading_;  // see DeviceWatch::isLoading()
};

// A device page with a view of its own kind.
template <class PageView>
class KRDevicePage : public KRDeviceVC {
public:
    using KRDeviceVC::KRDeviceVC;

    void loadView() override { setView(std::make_shared<PageView>(wholeScreen())); }

protected:
    PageView& deviceView() { return static_cast<PageView&>(*view()); }
};

}  // namespace devices
