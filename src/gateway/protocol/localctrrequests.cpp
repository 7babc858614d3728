#include "gateway/protocol/constructors.h"
#include "gateway/protocol/localctr.h"
#include "gateway/protocol/os.h"

namespace {

int missing(const localctr* ctr, const char* what)
{
    log_error("localctr: %s %s", localctr_get_id(ctr), what);
    return 4;
}

std::string text(const char* given)
{
    return given ? given : "";
}

bool has_connection(const localctr* ctr)
{
    if (!ctr->connected)
        log_error("localctr: %s socket is null", localctr_get_id(ctr));
    return ctr->connected;
}

template <typename Fill>
int request(localctr* ctr, message_constructor make, Fill fill)
{
    if (!has_connection(ctr))
        return 1;
    message request = make();
    request.seq = uint32_t(std::rand());
    request.gateway_id = ctr->info.gwId;
    request.session_key = ctr->session_key;
    fill(request);
    bytes frame;
    if (const int result = ParserPacket(request, frame)) {
        log_error("localctr: %s ParserPacket failed", localctr_get_id(ctr));
        return result;
    }
    return socket_send(ctr->socket, frame.data(), int(frame.size()));
}

int request(localctr* ctr, message_constructor make)
{
    return request(ctr, make, [](message&) {});
}

}  // namespace

int localctr_hello(localctr* ctr, const char* key)
{
    return request(ctr, IGatewayQuery_New, [key](message& request) { request.key = text(key); });
}

int localctr_bye(localctr* ctr)
{
    return request(ctr, IGatewayConfigLeave_New);
}

int localctr_gateway_update(localctr* ctr, const char* alias, const char* key)
{
    if (!has_connection(ctr))
        return 1;
    if (!alias && !key)
        return missing(ctr, "name and key all null");
    const char* id = localctr_get_id(ctr);
    if (os_strlen(key) > longest_new_key) {  // cut short, it would lock the user out
        log_error("localctr: %s key is too long", id);
        return 4;
    }
    if (alias && *alias) {
        log_info("local %s, set alias = %s", id, alias);
        ctr->pending_alias = name_as_kept(alias);
    }
    if (key && *key)
        log_info("local %s, set key = %s", id, log_masked(key));
    return request(ctr, IGatewayModifyRequest_New, [=](message& request) {
        request.alias = text(alias);
        request.key = text(key);
    });
}

int localctr_gateway_upgrade_check(localctr* ctr)
{
    return request(ctr, IGatewayVersionRequest_New);
}

int localctr_gateway_upgrade(localctr* ctr, int type, int code, const char* eui)
{
    return request(ctr, IGatewayUpgradeRequest_New,
                   [=](message& request) { request.upgrades = {{code, type, text(eui)}}; });
}

int localctr_gateway_wifi_set(localctr* ctr, const char* ssid, const char* password, int auth)
{
    return request(ctr, IGatewayWifiSetRequest_New, [=](message& request) {
        request.wifi_name = text(ssid);
        request.wifi_password = text(password);
        request.wifi_auth = auth;
    });
}

int localctr_endpoint_addall_start(localctr* ctr)
{
    return request(ctr, IEndPointAddAllStartRequest_New);
}

int localctr_endpoint_addall_stop(localctr* ctr)
{
    return request(ctr, IEndPointAddAllStopRequest_New);
}

int localctr_endpoint_list(localctr* ctr)
{
    return request(ctr, IEndPointListRequest_New);
}

int localctr_endpoint_query(localctr* ctr, const char* eui)
{
    return request(ctr, IEndPointQueryRequest_New, [eui](message& request) { request.eui = text(eui); });
}

int localctr_endpoint_add(localctr* ctr, const char* eui, const char* name)
{
    if (!eui || !name)
        return missing(ctr, "eui is null");
    return request(ctr, IEndPointAddRequest_New, [=](message& request) {
        request.eui = eui;
        request.name = name;
    });
}

int localctr_endpoint_modify(localctr* ctr, const char* eui, const char* name)
{
    if (!eui || !name)
        return missing(ctr, "eui or name is null");
    return request(ctr, IEndPointModifyRequest_New, [=](message& request) {
        request.eui = eui;
        request.name = name;
    });
}

int localctr_endpoint_remove(localctr* ctr, const char* eui)
{
    if (!eui)
        return missing(ctr, "eui is null");
    return request(ctr, IEndPointRemoveRequest_New, [eui](message& request) { request.eui = eui; });
}

int localctr_config_timezone(localctr* ctr, int time_zone)
{
    return request(ctr, IGatewayConfigTimeZoneRequest_New,
                   [time_zone](message& request) { request.time_zone = time_zone; });
}
