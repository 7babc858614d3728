#pragma once

#include "cloud/data/notifychannel.h"
#include "cloud/data/signedclient.h"

#include <variant>

// The cloud's client for hubs (by their access id), end points and data points: reads them, commands them,
// and tells of their changes.
namespace cloud {

// What a data point is, as the cloud describes it.
struct DataPoint {
    QString dpId;
    QString name;
    QString rw;
    QString type;  // "file" and "raw" are no JSON
    QJsonObject schema;
};

// A command and where it goes.
struct Publish {
    std::variant<std::monostate, QJsonObject, QByteArray> data{};
    QString file{};  // holds the command when there is no data
    QString url{};   // a hub's own address; without it, the cloud
};

// Hears how much of a download has come, from 0 to 1.
using KRFileDownloadProgressDelegate = std::function<void(float done)>;

class ZuvoDataSDK : public SignedClient, public NotifyChannel {
public:
    static ZuvoDataSDK& sharedDataSDK();
    ZuvoDataSDK();
    static QString versionInfo() { return QStringLiteral("2.0.6"); }

    // Descriptions of data points are asked for once and then known; a known one is handed over at once.
    void getDatapointInfo(const QString& accessId, const QString& epId, const Value& dpId, Done done);
    QJsonObject getDpInfoAtCacheForPath(const QString& path) const { return dpInfoDictionary_.value(path); }
    void setDpInfoAtCache(const QJsonValue& info, const QString& path);  // null forgets it
    void clearAllDpInfoAtCache() { dpInfoDictionary_.clear(); }

    void getDeviceInfo(const QString& accessId, Done done) const;
    void getDeviceStatus(const QString& accessId, Done done) const;
    void listDeviceEp(const QString& accessId, Done done) const;
    void getEndpointInfo(const QString& accessId, const QString& epId, Done done) const;
    void getEndpointStatus(const QString& accessId, const QString& epId, Done done) const;
    void listEndpointDp(const QString& accessId, const QString& epId, Done done) const;

    // All described data points of an end point, and their last values merged into one object.
    void listEndpointDpEx(const QString& accessId, const QString& epId,
                          std::function<void(bool ok, const QList<DataPoint>& points)> done);
    void listDpLastEx(const QString& accessId, const QString& epId, Done done);

    // The last value: JSON, or bytes or a file when the data point is "raw" or "file".
    void getDatapointLast(const QString& accessId, const QString& epId, const Value& dpId, Done done);
    void getKPLDatapointLast(const QString& accessId, const QString& epId, const Value& dpId, Done done);

    // The values of a time, given as "2016-01-02T03:04:05": all, by page, or thinned out by a method. Page,
    // sort and the method's parameters are JSON texts.
    void listDatapointData(const QString& accessId, const QString& epId, const Value& dpId,
                           const QString& start, const QString& end, Done done);
    void listDeviceInfo(const QString& accessId, const QString& epId, const Value& dpId, const QString& start,
                        const QString& end, const QString& page, const QString& sort, Done done);
    void getDeviceMapInfo(const QString& accessId, const QString& epId, const Value& dpId,
                          const QString& start, const QString& end, const QString& method,
                          const QString& methodParam, const QString& sort, Done done);

    // Records, the newest first: each with its stored value, or flattened with its data.
    void listRecordDatapointData(const QString& accessId, const QString& epId, const Value& dpId,
                                 const QString& start, const QString& end, Done done);
    void listRecordDetailDatapointData(const QString& accessId, const QString& epId, const Value& dpId,
                                       const QString& start, const QString& end, Done done) const;

    // A value that the cloud keeps under a name; with a path it becomes that file in the documents folder.
    void getDatapointData(const QString& accessId, const QString& epId, const Value& dpId,
                          const QString& dpName, Done done);
    void getDatapointData(const QString& accessId, const QString& epId, const Value& dpId,
                          const QString& dpName, const QString& filePath, Done done,
                          KRFileDownloadProgressDelegate progressDelegate = {}) const;

    // Sends a command; the token is left out when it is null.
    void publishDatapointWithToken(const QString& userToken, const QString& accessId, const QString& epId,
                                   const Value& dpId, const Publish& params, Done done);
    void publishDatapoint(const QString& accessId, const QString& epId, const Value& dpId,
                          const Publish& params, Done done)
    {
        publishDatapointWithToken({}, accessId, epId, dpId, params, std::move(done));
    }

private:
    void askDatapointInfo(const QString& accessId, const QString& epId, const Value& dpId, Done done);
    // Fetches the data point's description first, and sends the request whether that succeeded or not.
    void sendDescribed(const Operation& operation, const Values& values, Done done,
                       std::function<Extras(const QJsonObject& info)> extras = {});

    QHash<QString, QJsonObject> dpInfoDictionary_;
};

}  // namespace cloud
