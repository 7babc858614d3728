#include "gateway/kovraconfigsdk.h"

#include "gateway/protocol/os.h"
#include "platform/log.h"
#include "platform/mainloop.h"

#include <algorithm>

namespace {

constexpr unsigned finderPort = 12713;

// A text for the library, which takes a missing one as a null pointer.
class Utf8 {
public:
    explicit Utf8(const QString& text) : missing_(text.isNull()), bytes_(text.toUtf8()) {}
    operator const char*() const { return missing_ ? nullptr : bytes_.constData(); }

private:
    bool missing_;
    QByteArray bytes_;
};

QString textOf(const std::string& text)
{
    const QByteArrayView bytes(text);
    return bytes.isValidUtf8() ? QString::fromUtf8(bytes) : QString();
}

// For texts that a version may lack: an empty one wasn't sent, and becomes null.
QString sentText(const std::string& text)
{
    return text.empty() ? QString() : textOf(text);
}

std::shared_ptr<Broadcast> modelOf(const found_hub& hub)
{
    return std::make_shared<Broadcast>(Broadcast{textOf(hub.gwId), textOf(hub.gwSn), textOf(hub.gwAlias),
                                                 textOf(hub.gwIp), hub.gwCfgPort, hub.gwCtlPort,
                                                 hub.gwVerFlag, hub.gwAbility});
}

std::shared_ptr<Version> modelOf(const version_entry& entry)
{
    return std::make_shared<Version>(
        Version{sentText(entry.verString), sentText(entry.verDesc), sentText(entry.verEpId),
                sentText(entry.verCurrent), entry.verType, entry.verCode, entry.energy, entry.upgradeStatus});
}

std::shared_ptr<Gateway> modelOf(const gateway_info& info)
{
    auto gateway = std::make_shared<Gateway>();
    gateway->gwId = textOf(info.gwId);
    gateway->gwSn = textOf(info.gwSn);
    gateway->setGwAlias(textOf(info.gwAlias));
    gateway->gwVendor = textOf(info.gwVendor);
    gateway->gwModel = textOf(info.gwModel);
    gateway->gwAppId = textOf(info.gwAppId);
    gateway->gwVersion = textOf(info.gwVersion);
    gateway->gwKey = textOf(info.gwKey);
    gateway->gwProtocol = info.gwProtocol;
    gateway->gwStatus = info.gwStatus;
    gateway->gwAbility = info.gwAbility;
    for (const auto& entry : info.versions)
        gateway->gwVersions.push_back(modelOf(entry));
    return gateway;
}

std::shared_ptr<Endpoint> modelOf(const endpointitem& item)
{
    return std::make_shared<Endpoint>(Endpoint{textOf(item.eui), textOf(item.name), textOf(item.vendor),
                                               textOf(item.model), textOf(item.version), item.type,
                                               item.signal, item.battery, item.status, item.energy});
}

template <class Record>
auto modelOf(const std::optional<Record>& record) -> decltype(modelOf(*record))
{
    return record ? modelOf(*record) : nullptr;
}

}  // namespace

KovraConfigSDK& KovraConfigSDK::sharedConfigSDK()
{
    static auto* const shared = new KovraConfigSDK;  // the library's thread may outlive all static objects
    return *shared;
}

KovraConfigSDK::KovraConfigSDK()
{
    os_pool_init();
    iMainCtr_ = mainctr_new(finderPort);
    // Runs on the library's thread; its texts are gone when it returns.
    const auto callback = [](mainctr* ctr, void* user, int event, const char* gwId, const char* eui,
                             const found_hub* hub) {
        const Params params(QString::fromUtf8(gwId), QString::fromUtf8(eui), hub ? modelOf(*hub) : nullptr,
                            modelOf(mainctr_gateway_info(ctr, gwId)));
        platform::post(
            [sdk = static_cast<KovraConfigSDK*>(user), params, event] { sdk->deliver(params, event); });
    };
    mainctr_set_event_callback(iMainCtr_, callback, this);
    LOG("version:" + versionInfo() + ",release date:2014-09-20");
}

void KovraConfigSDK::registerMainControlCallback(const platform::Owner* owner,
                                                 std::function<void(const Params&, int event)> function)
{
    callbacks_.push_back(
        std::make_shared<MyCallBack>(MyCallBack{owner, owner->life(), {}, std::move(function)}));
}

void KovraConfigSDK::unregister(const platform::Owner* owner, const OperationKey& operation)
{
    std::erase_if(callbacks_, [&](const auto& entry) {
        const bool leaves = entry->owner == owner && entry->operation == operation;
        entry->ended = entry->ended || leaves;
        return leaves || entry->life.expired();
    });
}

void KovraConfigSDK::unregisterAllMainControlCallbackWithDelegate(const platform::Owner* owner)
{
    std::erase_if(callbacks_, [&](const auto& entry) {
        const bool leaves = entry->owner == owner;
        entry->ended = entry->ended || leaves;
        return leaves || entry->life.expired();
    });
}

void KovraConfigSDK::deliver(const Params& params, int event)
{
    const auto listeners = callbacks_;
    for (const auto& listener : listeners)
        if (!listener->ended && !listener->life.expired())
            listener->call(params, event);
    std::erase_if(callbacks_, [](const auto& entry) { return entry->life.expired(); });
}

int KovraConfigSDK::searchGateway()
{
    return mainctr_search(iMainCtr_);
}

void KovraConfigSDK::searchClearGateway()
{
    mainctr_search_clear(iMainCtr_);
}

void KovraConfigSDK::setOwnGateways(const QStringList& gwIds)
{
    std::vector<std::string> ids;
    for (const auto& id : gwIds)
        ids.push_back(id.toStdString());
    mainctr_set_own_hubs(iMainCtr_, ids);
}

QList<std::shared_ptr<Broadcast>> KovraConfigSDK::getBroadcasts() const
{
    QList<std::shared_ptr<Broadcast>> heard;
    for (const auto& hub : mainctr_broadcasts(iMainCtr_))
        heard += modelOf(hub);
    return heard;
}

int KovraConfigSDK::getBroadcastSize() const
{
    return mainctr_broadcast_count(iMainCtr_);
}

std::shared_ptr<Broadcast> KovraConfigSDK::getBroadcastWithId(const QString& gwId) const
{
    return gwId.isNull() ? nullptr : modelOf(mainctr_broadcast_by_id(iMainCtr_, Utf8(gwId)));
}

std::shared_ptr<Broadcast> KovraConfigSDK::getBroadcastWithPos(int pos) const
{
    return modelOf(mainctr_broadcast_at(iMainCtr_, pos));
}

int KovraConfigSDK::connectGatewayWithId(const QString& gwId)
{
    return mainctr_gateway_connect(iMainCtr_, Utf8(gwId));
}

int KovraConfigSDK::disconnectGatewayWithId(const QString& gwId)
{
    return mainctr_gateway_disconnect(iMainCtr_, Utf8(gwId));
}

void KovraConfigSDK::terminateGateway()
{
    mainctr_terminate(iMainCtr_);
}

int KovraConfigSDK::helloGatewayWithId(const QString& gwId, const QString& key)
{
    return mainctr_gateway_hello(iMainCtr_, Utf8(gwId), Utf8(key));
}

int KovraConfigSDK::byeGatewayWithId(const QString& gwId)
{
    return mainctr_gateway_bye(iMainCtr_, Utf8(gwId));
}

QString KovraConfigSDK::nameAsKept(const QString& name)
{
    return QString::fromStdString(name_as_kept(name.toStdString()));
}

int KovraConfigSDK::updateGatewayWithId(const QString& gwId, const QString& alia, const QString& key)
{
    return mainctr_gateway_update(iMainCtr_, Utf8(gwId), Utf8(alia), Utf8(key));
}

std::shared_ptr<Gateway> KovraConfigSDK::getGatewayInfoWithId(const QString& gwId) const
{
    return modelOf(mainctr_gateway_info(iMainCtr_, Utf8(gwId)));
}

int KovraConfigSDK::getGatewayVersionWithId(const QString& gwId)
{
    return mainctr_gateway_upgrade_check(iMainCtr_, Utf8(gwId));
}

int KovraConfigSDK::gateWayUpgradeWithId(const QString& gwId, int type, int code, const QString& epId)
{
    return mainctr_gateway_upgrade(iMainCtr_, Utf8(gwId), type, code, Utf8(epId));
}

int KovraConfigSDK::setGatewayWifi(const QString& gwId, const QString& ssid, const QString& pwd, int auth)
{
    return mainctr_gateway_wifi_set(iMainCtr_, Utf8(gwId), Utf8(ssid), Utf8(pwd), auth);
}

int KovraConfigSDK::gatewayConfigTimeZoneWithGwId(const QString& gwId, int timeZone)
{
    return mainctr_config_timezone(iMainCtr_, Utf8(gwId), timeZone);
}

int KovraConfigSDK::flashEndPointListWithId(const QString& gwId)
{
    return mainctr_endpoint_list(iMainCtr_, Utf8(gwId));
}

int KovraConfigSDK::queryEndPointWithId(const QString& gwId, const QString& eui)
{
    return mainctr_endpoint_query(iMainCtr_, Utf8(gwId), Utf8(eui));
}

int KovraConfigSDK::addEndPointWithId(const QString& gwId, const QString& eui, const QString& name)
{
    return mainctr_endpoint_add(iMainCtr_, Utf8(gwId), Utf8(eui), Utf8(name));
}

int KovraConfigSDK::modifyEndPointWithId(const QString& gwId, const QString& eui, const QString& name)
{
    return mainctr_endpoint_modify(iMainCtr_, Utf8(gwId), Utf8(eui), Utf8(name));
}

int KovraConfigSDK::removeEndPointWithId(const QString& gwId, const QString& eui)
{
    return mainctr_endpoint_remove(iMainCtr_, Utf8(gwId), Utf8(eui));
}

int KovraConfigSDK::endpointAddAllStartWithId(const QString& gwId)
{
    return mainctr_endpoint_addall_start(iMainCtr_, Utf8(gwId));
}

int KovraConfigSDK::endpointAddAllStopWithId(const QString& gwId)
{
    return mainctr_endpoint_addall_stop(iMainCtr_, Utf8(gwId));
}

int KovraConfigSDK::getEndPointSizeWithId(const QString& gwId) const
{
    return mainctr_endpoint_count(iMainCtr_, Utf8(gwId));
}

std::shared_ptr<Endpoint> KovraConfigSDK::getEndPointWithPos(const QString& gwId, int pos) const
{
    return modelOf(mainctr_endpoint_at(iMainCtr_, Utf8(gwId), pos));
}

std::shared_ptr<Endpoint> KovraConfigSDK::getEndPointWithEui(const QString& gwId, const QString& eui) const
{
    return eui.isNull() ? nullptr : modelOf(mainctr_endpoint_by_eui(iMainCtr_, Utf8(gwId), Utf8(eui)));
}

int KovraConfigSDK::configWifiWithSSID(const QString& ssid, const QString& pwd, int auth)
{
    return mainctr_wifi_config(iMainCtr_, Utf8(ssid), Utf8(pwd), auth);
}

int KovraConfigSDK::configWifiStop()
{
    return mainctr_wifi_config_stop(iMainCtr_);
}
