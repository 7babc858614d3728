#include "platform/json.h"
#include "simulator/cameras/uploads.h"
#include "simulator/peers/accounts.h"
#include "simulator/peers/household.h"
#include "simulator/simulator.h"

namespace simulator {

namespace {

QString written(const QDateTime& time)
{
    return time.toString("yyyy-MM-dd HH:mm:ss");
}

QDateTime timeOf(const QString& text)
{
    return QDateTime::fromString(text, Qt::ISODate);
}

// One record for each stretch of the period that has any, named by its time.
std::vector<Record> thinnedOut(const std::vector<Record>& records, int most)
{
    const auto step = std::max<size_t>(1, records.size() / size_t(std::max(1, most)));
    std::vector<Record> kept;
    for (size_t i = 0; i < records.size(); i += step) {
        kept.push_back(records[i]);
        kept.back().name = records[i].time.toString("yyyy-MM-dd'T'HH:mm:ss");
    }
    return kept;
}

// What the cloud knows of hubs, end points and data points, and the commands to them.
class DeviceService : public Peer {
public:
    explicit DeviceService(Simulator& home)
        : api_(home.shared<CloudApi>()),
          accounts_(home.shared<Accounts>()),
          household_(home.shared<Household>())
    {
        addHubs();
        addEndPoints();
        addDataPoints();
    }

private:
    void on(const QString& path, CloudApi::Place place, CloudApi::Operation operation)
    {
        api_.on("/v2.1.4" + path, place, std::move(operation));
    }

    Hub& hub(const CloudRequest& request)
    {
        if (auto* hub = household_.hubWithAccessId(request["access_id"]))
            return *hub;
        throw Refusal{30101, QStringLiteral("设备不存在")};
    }

    EndPoint& endPoint(const CloudRequest& request)
    {
        if (auto* endPoint = hub(request).endPoint(request["ep_id"]))
            return *endPoint;
        throw Refusal{30201, QStringLiteral("端点不存在")};
    }

    DataPoint& dataPoint(const CloudRequest& request)
    {
        auto& points = endPoint(request).points;
        const auto point = points.find(request["dp_id"].toInt());
        if (point == points.end())
            throw Refusal{30301, QStringLiteral("数据点不存在")};
        return point->second;
    }

    static QJsonObject statusOf(const Hub& hub)
    {
        return {{"online", hub.online},
                {"signal", hub.signal},
                {"ability", hub.ability},
                {"battery", hub.battery},
                {"alias", hub.alias}};
    }

    static QJsonObject statusOf(const EndPoint& endPoint)
    {
        return {{"online", endPoint.online},
                {"signal", endPoint.signal},
                {"battery", endPoint.battery},
                {"alias", endPoint.alias}};
    }

    void addHubs()
    {
        on("/device/get_info", CloudApi::Query, [this](const CloudRequest& request) {
            const auto& found = hub(request);
            return QJsonObject{{"access_id", found.accessId}, {"gw_id", found.id}, {"ver_sw", found.version}};
        });
        on("/device/get_status", CloudApi::Query,
           [this](const CloudRequest& request) { return statusOf(hub(request)); });
        on("/device/list_ep", CloudApi::Query, [this](const CloudRequest& request) {
            QJsonArray list;
            for (const auto& endPoint : hub(request).endPoints)
                list.append(QJsonObject{
                    {"ep_id", endPoint.id}, {"ep_type", endPoint.type}, {"ep_status", statusOf(endPoint)}});
            return list;
        });
    }

    void addEndPoints()
    {
        on("/endpoint/get_info", CloudApi::Query, [this](const CloudRequest& request) {
            const auto& found = endPoint(request);
            return QJsonObject{{"ep_id", found.id}, {"ep_type", found.type}, {"ver_sw", found.version}};
        });
        on("/endpoint/get_status", CloudApi::Query,
           [this](const CloudRequest& request) { return statusOf(endPoint(request)); });
        on("/endpoint/list_dp", CloudApi::Query, [this](const CloudRequest& request) {
            QJsonArray list;
            for (const auto& [id, point] : endPoint(request).points)
                list.append(id);
            return QJsonObject{{"dp_list", list}};
        });
    }

    void addDataPoints()
    {
        on("/datapoint/get_info", CloudApi::Query,
           [this](const CloudRequest& request) { return dataPoint(request).description; });
        on("/datapoint/get_last", CloudApi::Query, [this](const CloudRequest& request) {
            const auto& point = dataPoint(request);
            if (point.kind() == "file")
                return stored(point.records.empty() ? QString() : point.records.back().name);
            return CloudReply(point.value, point.kind() == "raw" ? "application/octet-stream"
                                                                 : "application/json; charset=utf-8");
        });
        on("/datapoint/get_data", CloudApi::Query, [this](const CloudRequest& request) {
            const auto& point = dataPoint(request);
            const auto name = request["dp_name"];
            for (const auto& record : point.records)
                if (record.name == name)
                    return stored(name);
            throw Refusal{30302, QStringLiteral("数据不存在")};
        });
        on("/datapoint/list_data", CloudApi::Query,
           [this](const CloudRequest& request) { return recordsOf(request); });
        on("/datapoint/publish", CloudApi::Form,
           [this](const CloudRequest& request) { return publish(request); });
    }

    static CloudReply stored(const QString& name)
    {
        if (name.isEmpty())
            throw Refusal{30302, QStringLiteral("数据不存在")};
        return {uploadNamed(name), name.endsWith(".mp4") ? "video/mp4" : "image/jpeg"};
    }

    // Plain questions are answered by a list, the ones for a page or a curve by an object that holds it.
    CloudReply recordsOf(const CloudRequest& request)
    {
        const auto& all = dataPoint(request).records;
        const auto start = timeOf(request["start"]);
        const auto end = timeOf(request["end"]);
        std::vector<Record> records;
        std::copy_if(all.begin(), all.end(), std::back_inserter(records), [&](const Record& record) {
            return (!start.isValid() || record.time >= start) &&
                   (!end.isValid() || record.time <= end.addSecs(1));
        });
        if (request.has("method"))
            records = thinnedOut(records, platform::integerOf(request.json("methodParam")["Frequency"]));
        if (!request.has("sort") || request.json("sort")["real_time"] == "-")
            std::reverse(records.begin(), records.end());

        const auto count = records.size();
        if (request.has("page")) {
            const auto page = request.json("page");
            const auto size = size_t(std::max<qint64>(1, platform::integerOf(page["pageSize"])));
            const auto first =
                size * size_t(std::max<qint64>(0, platform::integerOf(page["currentPage"]) - 1));
            records.erase(records.begin(), records.begin() + ptrdiff_t(std::min(first, count)));
            records.resize(std::min(size, records.size()));
        }
        QJsonArray list;
        for (const auto& record : records)
            list.append(QJsonObject{{"timestamp", written(record.time)},
                                    {"data", QString::fromUtf8(record.value)},
                                    {"name", record.name}});
        if (!request.has("page") && !request.has("method"))
            return list;
        return QJsonObject{{"data_list", list}, {"total_count", int(count)}};
    }

    CloudReply publish(const CloudRequest& request)
    {
        dataPoint(request);
        if (request.has("user_token") && !accounts_.ofRequest(request).hasHub(request["access_id"]))
            throw Refusal{30303, QStringLiteral("没有权限")};
        if (!hub(request).online || !endPoint(request).online)
            throw Refusal{30304, QStringLiteral("设备不在线")};
        if (!request.files.contains("dp_data"))
            throw Refusal{10001, QStringLiteral("参数错误: dp_data")};
        household_.command(request["access_id"], request["ep_id"], request["dp_id"].toInt(),
                           request.files["dp_data"]);
        return noError;
    }

    CloudApi& api_;
    Accounts& accounts_;
    Household& household_;
};

const AddPeer<DeviceService> service;

}  // namespace

}  // namespace simulator
