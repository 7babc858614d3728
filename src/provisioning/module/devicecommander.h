// No page of the application uses this: devices are told the Wi-Fi by provisioning/smartconfig.
#pragma once

#include "provisioning/module/bonjourscanner.h"

namespace provisioning {

class DeviceCommanderDelegate {
public:
    virtual ~DeviceCommanderDelegate() = default;
    virtual void onSuccessWithCommandType(qint64 /*type*/) {}
    // The code is -1 for the module's "ERR", an HTTP status, or the module's result of its settings.
    virtual void onFailedWithErrCode(qint64 /*code*/, qint64 /*type*/) {}
};

// Gives one Wi-Fi module its commands, one at a time: a new one ends the one under way. While the module is
// silent, a command waits until stopAction().
class DeviceCommander : public platform::Owner {
public:
    enum CommandType { Auth = 0, WiFiSetting = 1, ResultQuery = 2, CounterReset = 4 };

    DeviceCommander(const QString& ip, std::weak_ptr<DeviceCommanderDelegate> delegate);

    // First, since all others use this login.
    void doAuthWithUser(const QString& user, const QString& password);
    void doWiFiSettingToSSID(const QString& ssid, const QString& wifiPassword);
    // Asks once a second until the module has joined the Wi-Fi or given up.
    void queryResultForSettingWiFi();
    void restartRazedev();  // has no answer
    void stopAction();

    QString targetSSID() const { return targetSSID_; }

private:
    void send(CommandType type, const std::optional<QString>& command);
    void doSendQuery();
    void takeReply(const QByteArray& body, qint64 type);
    void takeFailure(qint64 code, qint64 type);
    void dealWithQueryResult(const QString& text);
    void onGetCommitResult(const NetServiceInfo& announced);
    void finish(qint64 type, std::optional<qint64> error = {});

    QString ip_;
    std::weak_ptr<DeviceCommanderDelegate> delegate_;
    QString user_;
    QString password_;
    QString targetSSID_;
    std::optional<platform::Ms> lastQueryTime_;
    std::unique_ptr<PingFirstHttpRequest> requestor_;
    std::unique_ptr<BonjourScanner> bonjourScanner_;  // while a query runs
    platform::Registration commitResult_;
};

}  // namespace provisioning
