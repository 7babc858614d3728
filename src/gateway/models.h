#pragma once

#include <QString>

#include <memory>
#include <vector>

// What the hub library reports, as copies that stay as they were. A text that the hub didn't send, or that
// isn't text, is null.

// A hub that the search heard.
struct Broadcast {
    QString gwId;
    QString gwSn;
    QString gwAlias;
    QString gwIp;
    int gwCfgPort = 0;  // TCP, for the connection
    int gwCtlPort = 0;  // data-point commands
    int gwVerFlag = 0;  // above 0: a firmware update is on offer
    int gwAbility = 0;  // 1: has end points of its own; 4: takes data-point commands by CoAP
};

// One firmware of a hub or of one of its end points.
struct Version {
    QString verString;  // the newest
    QString verDesc;
    QString verEpId;
    QString verCurrent;
    int verType = 0;  // 0 and 1: of the hub itself, 2: of an end point
    int verCode = 0;  // not 0 when a newer one is offered
    int energy = 0;
    int upgradeStatus = 0;  // 0 done, 1 waiting for the device, 2 downloading, 3 installing
};

// What a hub said of itself over its connection.
class Gateway {
public:
    QString gwId;
    QString gwSn;
    QString gwVendor;
    QString gwModel;
    QString gwAppId;  // by which the cloud knows the hub
    QString gwVersion;
    QString gwKey;
    int gwProtocol = 0;
    int gwStatus = 0;
    int gwAbility = 0;
    std::vector<std::shared_ptr<Version>> gwVersions;

    QString gwAlias() const { return alias_.isEmpty() ? gwId : alias_; }
    void setGwAlias(const QString& alias) { alias_ = alias; }

private:
    QString alias_;
};

struct Endpoint {
    QString eui;
    QString name;
    QString vendor;
    QString model;
    QString version;
    int type = 0;
    int signal = 0;
    int battery = 0;
    int status = 0;
    int energy = 0;
};

// What an event is about.
class Params {
public:
    Params() = default;
    Params(const QString& gwId, const QString& eui, std::shared_ptr<const Broadcast> data = {},
           std::shared_ptr<Gateway> gateway = {})
        : gwId_(gwId), eui_(eui), data_(std::move(data)), gateway_(std::move(gateway))
    {
    }

    QString getGwId() const { return gwId_; }
    QString getEui() const { return eui_; }
    std::shared_ptr<const Broadcast> getData() const { return data_; }  // the hub that was found
    // What the hub had said of itself when the event was raised. It may have hung up since.
    std::shared_ptr<Gateway> getGateway() const { return gateway_; }

private:
    QString gwId_;
    QString eui_;
    std::shared_ptr<const Broadcast> data_;
    std::shared_ptr<Gateway> gateway_;
};
