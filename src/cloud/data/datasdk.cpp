#include "cloud/data/datasdk.h"

#include "model/phone.h"
#include "platform/files.h"
#include "platform/gather.h"
#include "platform/log.h"
#include "platform/reset.h"

#include <mutex>

namespace cloud {
namespace {

constexpr Operation read(const char* path, const char* fields)
{
    return {path, fields, Form::Get, Use::Read};
}

constexpr auto device_get_info = read("/device/get_info", "access_id");
constexpr auto device_get_status = read("/device/get_status", "access_id");
constexpr auto device_list_ep = read("/device/list_ep", "access_id");
constexpr auto endpoint_get_info = read("/endpoint/get_info", "access_id ep_id");
constexpr auto endpoint_get_status = read("/endpoint/get_status", "access_id ep_id");
constexpr auto endpoint_list_dp = read("/endpoint/list_dp", "access_id ep_id");
constexpr auto datapoint_get_info = read("/datapoint/get_info", "access_id ep_id dp_id");
constexpr auto datapoint_get_last = read("/datapoint/get_last", "access_id ep_id dp_id");
constexpr auto datapoint_get_data = read("/datapoint/get_data", "access_id ep_id dp_id dp_name");
constexpr auto datapoint_list_data = read("/datapoint/list_data", "access_id ep_id dp_id start end");
constexpr auto datapoint_list_page =
    read("/datapoint/list_data", "access_id ep_id dp_id start end page sort");
constexpr auto datapoint_list_map =
    read("/datapoint/list_data", "access_id ep_id dp_id start end method methodParam sort");
constexpr Operation datapoint_publish{"/datapoint/publish", "access_id ep_id dp_id user_token?", Form::Post};

QString lastValues()
{
    return platform::documentsFolder() + "/dp_last_cache";
}

QString infoPath(const Values& ids)
{
    return ids.value(0).text() + '/' + ids.value(1).text() + '/' + ids.value(2).text();
}

// The value of a "file" data point is stored in a new file, that of a "raw" one is handed over as bytes.
Extras takenAs(const QJsonObject& info)
{
    Extras extras;
    const auto type = info["dp_type"].toString();
    if (type == QLatin1String("file"))
        extras.file = lastValues() + '/' + model::uuid();
    else if (type == QLatin1String("raw"))
        extras.resType = ResType::Bytes;
    return extras;
}

}  // namespace

ZuvoDataSDK& ZuvoDataSDK::sharedDataSDK()
{
    static auto* sdk = new ZuvoDataSDK;  // outlives the main loop, which its connection needs to end
    static std::once_flag joins;
    std::call_once(joins, [] { platform::atReset([] { sdk->dpInfoDictionary_.clear(); }); });
    return *sdk;
}

ZuvoDataSDK::ZuvoDataSDK() : SignedClient("cloud.data", QStringLiteral("网络请求失败"))
{
    LOG("version:" + versionInfo() + ",release date:2014-09-20");
    platform::removePath(lastValues());  // what an earlier run has fetched
}

void ZuvoDataSDK::setDpInfoAtCache(const QJsonValue& info, const QString& path)
{
    if (path.isNull())
        return;
    if (info.isNull() || info.isUndefined())
        dpInfoDictionary_.remove(path);
    else if (const auto object = info.toObject(); !object.isEmpty())
        dpInfoDictionary_[path] = object;
}

void ZuvoDataSDK::askDatapointInfo(const QString& accessId, const QString& epId, const Value& dpId, Done done)
{
    const Values ids{accessId, epId, dpId};
    send(datapoint_get_info, ids, [=, this](const Answer& answer) {
        if (const auto info = answer.object())
            setDpInfoAtCache(*info, infoPath(ids));
        if (done)
            done(answer);
    });
}

void ZuvoDataSDK::getDatapointInfo(const QString& accessId, const QString& epId, const Value& dpId, Done done)
{
    const auto known = getDpInfoAtCacheForPath(infoPath({accessId, epId, dpId}));
    if (known.isEmpty())
        askDatapointInfo(accessId, epId, dpId, std::move(done));
    else if (done)
        done({.ok = true, .json = known});
}

void ZuvoDataSDK::sendDescribed(const Operation& operation, const Values& values, Done done,
                                std::function<Extras(const QJsonObject& info)> extras)
{
    getDatapointInfo(values[0].text(), values[1].text(), values[2], [=, this](const Answer& answer) {
        send(operation, values, done, extras ? extras(answer.object().value_or(QJsonObject())) : Extras());
    });
}

void ZuvoDataSDK::getDeviceInfo(const QString& accessId, Done done) const
{
    send(device_get_info, {accessId}, std::move(done));
}

void ZuvoDataSDK::getDeviceStatus(const QString& accessId, Done done) const
{
    send(device_get_status, {accessId}, std::move(done));
}

void ZuvoDataSDK::listDeviceEp(const QString& accessId, Done done) const
{
    send(device_list_ep, {accessId}, std::move(done));
}

void ZuvoDataSDK::getEndpointInfo(const QString& accessId, const QString& epId, Done done) const
{
    send(endpoint_get_info, {accessId, epId}, std::move(done));
}

void ZuvoDataSDK::getEndpointStatus(const QString& accessId, const QString& epId, Done done) const
{
    send(endpoint_get_status, {accessId, epId}, std::move(done));
}

void ZuvoDataSDK::listEndpointDp(const QString& accessId, const QString& epId, Done done) const
{
    send(endpoint_list_dp, {accessId, epId}, std::move(done));
}

void ZuvoDataSDK::listEndpointDpEx(const QString& accessId, const QString& epId,
                                   std::function<void(bool ok, const QList<DataPoint>& points)> done)
{
    done = orNobody(std::move(done));
    listEndpointDp(accessId, epId, [=, this](const Answer& answer) {
        const auto ids = answer.list("dp_list");
        if (!ids)
            return done(false, {});
        const auto points = std::make_shared<QList<DataPoint>>(ids->size());
        const auto described = platform::gather(int(ids->size()), [=] {
            points->removeIf([](const DataPoint& point) { return point.dpId.isNull(); });
            done(true, *points);
        });
        for (qsizetype i = 0; i < ids->size(); ++i) {
            const Value id = ids->at(i);
            getDatapointInfo(accessId, epId, id, [=](const Answer& answer) {
                if (answer.object())
                    (*points)[i] = {id.text(), platform::textOf(answer.json["dp_desc"]),
                                    platform::textOf(answer.json["dp_mode"]),
                                    platform::textOf(answer.json["dp_type"]),
                                    platform::objectOf(answer.json["dp_schema"])};
                described();
            });
        }
    });
}

void ZuvoDataSDK::listDpLastEx(const QString& accessId, const QString& epId, Done done)
{
    done = orNobody(std::move(done));
    listEndpointDp(accessId, epId, [=, this](const Answer& answer) {
        const auto ids = answer.list("dp_list");
        if (!ids)
            return done({});
        QList<Values> points;
        for (const auto& id : *ids) {
            const Values point{accessId, epId, id};
            const auto type = getDpInfoAtCacheForPath(infoPath(point)).value("dp_type");
            const bool hasMembers = type != QLatin1String("file") && type != QLatin1String("raw");
            if (hasMembers)
                points.append(point);
        }
        const auto merged = std::make_shared<Answer>(Answer{.ok = points.isEmpty(), .json = QJsonObject()});
        const auto answered = platform::gather(int(points.size()), [=] { done(*merged); });
        for (const auto& point : std::as_const(points)) {
            send(datapoint_get_last, point, [=](const Answer& answer) {
                if (answer.isAccepted())
                    *merged = {.ok = true,
                               .json = platform::joined(merged->json.toObject(), answer.json.toObject())};
                answered();
            });
        }
    });
}

void ZuvoDataSDK::getDatapointLast(const QString& accessId, const QString& epId, const Value& dpId, Done done)
{
    sendDescribed(datapoint_get_last, {accessId, epId, dpId}, std::move(done), takenAs);
}

void ZuvoDataSDK::getKPLDatapointLast(const QString& accessId, const QString& epId, const Value& dpId,
                                      Done done)
{
    sendDescribed(datapoint_get_last, {accessId, epId, dpId}, std::move(done),
                  [](const QJsonObject&) { return Extras{.resType = ResType::Bytes}; });
}

void ZuvoDataSDK::listDatapointData(const QString& accessId, const QString& epId, const Value& dpId,
                                    const QString& start, const QString& end, Done done)
{
    done = orNobody(std::move(done));
    sendDescribed(datapoint_list_data, {accessId, epId, dpId, start, end}, [=](Answer answer) {
        if (answer.isAccepted() && answer.json.isObject())
            answer.json = answer.json["data_list"];
        done(answer);
    });
}

void ZuvoDataSDK::listDeviceInfo(const QString& accessId, const QString& epId, const Value& dpId,
                                 const QString& start, const QString& end, const QString& page,
                                 const QString& sort, Done done)
{
    sendDescribed(datapoint_list_page, {accessId, epId, dpId, start, end, page, sort}, std::move(done));
}

void ZuvoDataSDK::getDeviceMapInfo(const QString& accessId, const QString& epId, const Value& dpId,
                                   const QString& start, const QString& end, const QString& method,
                                   const QString& methodParam, const QString& sort, Done done)
{
    sendDescribed(datapoint_list_map, {accessId, epId, dpId, start, end, method, methodParam, sort},
                  std::move(done));
}

void ZuvoDataSDK::getDatapointData(const QString& accessId, const QString& epId, const Value& dpId,
                                   const QString& dpName, Done done)
{
    sendDescribed(datapoint_get_data, {accessId, epId, dpId, dpName}, std::move(done), takenAs);
}

void ZuvoDataSDK::getDatapointData(const QString& accessId, const QString& epId, const Value& dpId,
                                   const QString& dpName, const QString& filePath, Done done,
                                   KRFileDownloadProgressDelegate progressDelegate) const
{
    const auto path = platform::insideDocuments(filePath);
    if (path.isEmpty())
        return fail(done, QStringLiteral("文件名无效"));
    const auto hasContent = [](const QString& file) { return platform::sizeOf(file) > 0; };
    send(datapoint_get_data, {accessId, epId, dpId, dpName}, std::move(done),
         {.file = path, .check = hasContent, .progress = std::move(progressDelegate)});
}

void ZuvoDataSDK::publishDatapointWithToken(const QString& userToken, const QString& accessId,
                                            const QString& epId, const Value& dpId, const Publish& params,
                                            Done done)
{
    const auto publish = [=, this,
                          values = Values{accessId, epId, dpId, userToken}](const QByteArray& command) {
        send(datapoint_publish, values, done,
             {.url = params.url,
              .parts = {{"dp_data", command, "file", "application/octet-stream"}},
              .isCommand = true});
    };
    if (const auto* command = std::get_if<QJsonObject>(&params.data)) {
        const auto text = platform::writeJson(*command);
        if (params.url.isEmpty())
            return getDatapointInfo(accessId, epId, dpId, [=](const Answer&) { publish(text); });
        // A hub at home obeys at once, also while the cloud can't be reached.
        publish(text);
        return getDatapointInfo(accessId, epId, dpId, {});
    }
    if (const auto* bytes = std::get_if<QByteArray>(&params.data))
        publish(*bytes);
    else if (!params.file.isNull())
        send(datapoint_publish, {accessId, epId, dpId, userToken}, done,
             {.url = params.url, .files = {{"dp_data", params.file}}, .isCommand = true});
    else
        return fail(done, QStringLiteral("操作失败!"));
    askDatapointInfo(accessId, epId, dpId, {});  // the command may have changed its description
}

}  // namespace cloud
