#pragma once

#include "cloud/data/notifychannel.h"
#include "cloud/user/automation.h"
#include "devices/base/krdeviceview.h"
#include "home/device.h"
#include "platform/registration.h"
#include "ui/kit/controller.h"

#include <QSet>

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

// The data point of which a notification tells, when its path "hub/end point/data point" names this device.
std::optional<int> dataPointAtPath(const home::EPDevice& device, const QString& pointPath);

// Base of all device pages. It knows whether the device is on line, reads its data points, follows what
// others change, and sends commands on the shortest way. A page builds its view, shows values in
// updateDpCmd() and calls send() when it is touched.
class KRDeviceVC : public ui::Controller, public cloud::KRNotifyCallbackDelegate {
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

    void checkDeviceStatus();       // reads the data points, too, when that is still to be done
    void checkDeviceOnLineOrOff();  // every minute while the page is seen
    void updateDp(int dpId);        // reads one last value
    virtual void goBack();          // unless another page lies on this one
    void popToSettingVC();
    const std::shared_ptr<ui::Controller>& settingVC();  // made when first asked for

    void didReceiveNotifyMessageAtPointPath(const QString& pointPath, std::optional<int> type,
                                            const QString& command, const QString& message) override;
    void didSubscribeNotify() override;

protected:
    // What a page may take part in. The first is called with each value of a data point that comes in,
    // whether it was read, changed elsewhere or sent from here.
    virtual void updateDpCmd(const QJsonObject&, int) {}
    virtual bool deviceShouldChectStatus() { return true; }  // when the page opens
    virtual void deviceStatusFetched(bool) {}
    virtual void dataPointsFetched(const QJsonArray&) {}
    virtual void lastDataWillFetchedForDataPoint(int) {}
    virtual void lastDataFetchedForDataPoint(int, const QJsonObject&) {}
    virtual void lastDataFetched(int, int) {}  // all have answered: how many did, how many failed
    virtual std::shared_ptr<ui::Controller> makeSettingVC();

    // Reads exactly these; the cloud isn't asked for its list then, and dataPointsFetched() isn't called.
    void setDataPoints(const QJsonArray& dpIds);

    // For a page that depends on how many data points its device has. The base neither sets nor reads it.
    int dpCount() const { return dpCount_; }
    void setDpCount(int count) { dpCount_ = count; }

    // The cloud has just answered for all of them, and not by a stored reply.
    bool hasLastData() const { return lastDataFetched_; }

    // Sends a command such as {{"sw", true}}. Once it is taken the page shows it, or does what is given
    // instead. A failure is told to the user, then to the caller, and the page stays as it is.
    void send(int dpId, const QJsonObject& command, platform::Task taken = {}, platform::Task failed = {});

    ui::KRFakeNavigationBar* bar();  // none when the view has none

private:
    // What was heard of a data point while an answer about it was on its way: it may be the newer of the two.
    struct Awaited {
        int dpId;
        QJsonObject heard{};
    };

    void askStatus(std::function<void(bool online)> then, cloud::Done failed = {});
    void takeStatus(bool online, bool reads);
    void getDataPoints(platform::Task then = {});
    void showLoading();
    void getDataPointsAndLastData();
    void getLastData();
    void askLastData(int dpId, std::function<void(const std::optional<QJsonObject>& data, bool isLost)> done);
    void isUpToDate();
    void retry();
    void mayHaveMissed();
    std::shared_ptr<Awaited> await(int dpId);
    void hear(int dpId, const QJsonObject& value, const Awaited* upTo = nullptr);
    void closeTimer();
    void followPhone();
    void appEnterForeground();
    void appEnterBackground();
    void catchUp();

    std::shared_ptr<home::KRDeviceInfo> device_;
    std::shared_ptr<ui::Controller> settingVC_;
    CmdActions cmdActions_;
    QJsonArray dataPoints_;  // those that are read
    int dpCount_ = 0;
    platform::Registration foreground_, background_, network_;
    platform::TimerId myTimer_ = 0, retry_ = 0, slow_ = 0, read_ = 0;
    platform::Ms retryAfter_ = std::chrono::seconds(5);
    std::vector<std::weak_ptr<Awaited>> awaited_;  // the latest at the end
    bool dataPointsFetched_ = false;  // by this page: the device may have them from an earlier one
    bool lastDataFetched_ = false;    // and nothing may have been missed since
    int gaps_ = 0;                    // in which changes may have been missed
    QSet<int> shown_;                 // data points with a value that is no earlier reply
    bool toldFailure_ = false;
    bool checksStatus_ = false;  // it reads by itself
    bool isClosed_ = false;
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
