#include "gateway/protocol/localctr.h"
#include "gateway/protocol/os.h"

#include <algorithm>
#include <tuple>

namespace {

// Replies that only tell whether a request was accepted.
struct outcome {
    message_type type;
    local_event event;
    bool of_endpoint;  // else of the hub
    const char* received;
    const char* success;
    const char* failure;  // printed with the id and the status
};

constexpr outcome outcomes[] = {
    {endpointaddresponse, local_endpoint_add, true, "endpoint-add-response", "endpoint add success",
     "localctr: %s endpoint add failed"},
    {endpointremoveresponse, local_endpoint_remove, true, "endpoint-remove-response",
     "endpoint remove success", "localctr: %s endpoint remove failed"},
    {endpointmodifyresponse, local_endpoint_modify, true, "endpoint-modify-response",
     "endpoint modify success", "localctr: %s end point modify failed"},
    {endpointaddallstartresponse, local_addall_start, false, "endpoint-addall-start-response",
     "endpoint addall start success", "localctr: %s endpoint addall start failed"},
    {endpointaddallstopresponse, local_addall_stop, false, "endpoint-addall-stop-response",
     "endpoint addall stop success", "localctr: %s endpoint addall stop failed"},
    {gatewaywifisetresponse, local_wifi_set, false, "gateway-wifiset-response", "gateway wifi set success",
     "localctr: %s gateway wifi set failed"},
    {gatewayconfigtimezoneresponse, local_timezone, false, "device-configuration-timezone-response",
     "config modify success", "localctr: %s cofig modify failed status: %d"},
};

void take(std::string& field, const std::string& value)
{
    if (!value.empty())
        field = value;
}

void handle_hello(localctr* ctr, const message& reply)
{
    auto& info = ctr->info;
    ctr->session_key.clear();
    info.gwStatus = reply.status;
    if (reply.status == 0) {
        take(info.gwId, reply.gateway_id);
        take(info.gwAlias, reply.alias);
        take(info.gwVendor, reply.vendor);
        take(info.gwModel, reply.model);
        take(info.gwAppId, reply.app_id);
        take(info.gwVersion, reply.gateway_version);
        ctr->session_key = reply.session_key;
        info.gwAbility = reply.ability;
    } else {
        for (auto* field : {&info.gwAlias, &info.gwVendor, &info.gwModel, &info.gwAppId, &info.gwVersion})
            field->clear();
    }
    localctr_notify(ctr, local_hello, reply.status, info.gwId);
}

void handle_gateway_modify(localctr* ctr, const message& reply)
{
    const auto alias = std::exchange(ctr->pending_alias, {});
    if (reply.status == 0) {
        log_info("localctr: %s config modify success", localctr_get_id(ctr));
        take(ctr->info.gwAppId, reply.app_id);
        take(ctr->info.gwAlias, alias);
    } else {
        log_error("localctr: %s cofig modify failed status: %d", localctr_get_id(ctr), reply.status);
    }
    localctr_notify(ctr, local_gateway_modify, reply.status, ctr->info.gwId);
}

// A refused list leaves the old one as it was. Its status isn't told: the library asks for it by itself, and
// the application would take that for a refusal of its own request.
void handle_endpoint_list(localctr* ctr, const message& reply)
{
    log_info("localctr: %s endpoint count:%d", localctr_get_id(ctr), int(reply.endpoints.size()));
    if (reply.status == 0) {
        ctr->endpoints.clear();
        for (const auto& each : reply.endpoints) {
            if (each.eui.empty())
                log_error("localctr: %s bad endpoint", localctr_get_id(ctr));
            else
                ctr->endpoints.push_back(each);
        }
    }
    localctr_notify(ctr, local_endpoint_list, 0, ctr->info.gwId);
}

endpointitem* endpoint_of(localctr* ctr, const message& reply)
{
    return const_cast<endpointitem*>(localctr_endpoint_by_eui(ctr, reply.eui.c_str()));
}

void handle_endpoint_query(localctr* ctr, const message& reply)
{
    if (auto* endpoint = endpoint_of(ctr, reply)) {
        if (reply.carries(146))
            endpoint->name = reply.name;
        const std::tuple<int, int32_t&, int32_t> numbers[] = {
            {147, endpoint->signal, reply.signal},
            {148, endpoint->battery, reply.battery},
            {154, endpoint->status, reply.endpoint_status},
            {155, endpoint->type, reply.endpoint_type},
        };
        for (const auto& [tag, field, value] : numbers) {
            if (reply.carries(tag))
                field = value;
        }
    }
    localctr_notify(ctr, local_endpoint_query, 0, reply.eui);
}

void handle_endpoint_new(localctr* ctr, const message& reply)
{
    if (reply.eui.empty()) {
        log_error("localctr: %s bad endpoint", localctr_get_id(ctr));
        return;
    }
    auto* endpoint = endpoint_of(ctr, reply);
    if (!endpoint) {
        endpoint = &ctr->endpoints.emplace_back();
        endpoint->eui = reply.eui;
    }
    endpoint->signal = reply.signal;
    endpoint->battery = reply.battery;
    endpoint->energy = reply.energy;
    localctr_notify(ctr, local_endpoint_new, 0, reply.eui);
}

void handle_versions(localctr* ctr, const message& reply)
{
    const char* id = localctr_get_id(ctr);
    log_info("localctr: %s upgrade version size = %d", id, int(reply.versions.size()));
    for (const auto& each : reply.versions) {
        log_info("localctr: %s verString = %s", id, each.verString.c_str());
        log_info("localctr: %s verCode = %08x", id, unsigned(each.verCode));
        log_info("localctr: %s verEpId = %s", id, each.verEpId.c_str());
        log_info("localctr: %s verDesc = %s", id, each.verDesc.c_str());
        log_info("localctr: %s dormant = %08x", id, unsigned(each.energy));
        log_info("localctr: %s upgradeStatus = %08x", id, unsigned(each.upgradeStatus));
    }
    ctr->info.versions = reply.versions;
    localctr_notify(ctr, local_versions, 0, ctr->info.gwId);
}

void handle_outcome(localctr* ctr, const message& reply)
{
    const char* id = localctr_get_id(ctr);
    const auto found = std::find_if(std::begin(outcomes), std::end(outcomes),
                                    [&reply](const outcome& each) { return each.type == reply.type; });
    if (found == std::end(outcomes)) {
        log_error("localctr: %s default response %d", id, reply.type);
        return;
    }
    log_info("localctr: %s received %s", id, found->received);
    if (reply.status == 0)
        log_info("localctr: %s %s", id, found->success);
    else
        log_error(found->failure, id, reply.status);
    localctr_notify(ctr, found->event, reply.status, found->of_endpoint ? reply.eui : ctr->info.gwId);
}

void log_received(const localctr* ctr, const char* what)
{
    log_info("localctr: %s %s", localctr_get_id(ctr), what);
}

}  // namespace

void localctr_handle(localctr* ctr, const message& reply)
{
    switch (reply.type) {
        case heartbeatresponse:
            heartbeat_timer_reload(ctr->heartbeat);
            break;
        case gatewayqueryresponse:
            log_received(ctr, "receive device-conefigurateion-response");
            handle_hello(ctr, reply);
            break;
        case gatewaymodifyresponse:
            log_received(ctr, "received device-configuration-modify-response");
            handle_gateway_modify(ctr, reply);
            break;
        case endpointlistresponse:
            log_received(ctr, "received endpoint-list-response");
            handle_endpoint_list(ctr, reply);
            break;
        case gatewayconfigleaveack:
            localctr_notify(ctr, local_bye, ctr->info.gwStatus, ctr->info.gwId);
            break;
        case gatewayversionresponse:
            log_received(ctr, "received gateway-version-response");
            handle_versions(ctr, reply);
            break;
        case gatewayupgraderesponse:
            log_info("localctr: %s received gateway-upgrade-response, status = %d", localctr_get_id(ctr),
                     reply.status);
            localctr_notify(ctr, local_upgrade, reply.status, ctr->info.gwId);
            break;
        case endpointnewnotify:
            log_received(ctr, "received endpoint-new-notify");
            handle_endpoint_new(ctr, reply);
            break;
        case endpointqueryresponse:
            log_received(ctr, "received endpoint-query-resp");
            handle_endpoint_query(ctr, reply);
            break;
        case endpointaddallstopnotify:
            log_received(ctr, "received endpoint-addall-stop-notify");
            localctr_notify(ctr, local_addall_stopped, 0, ctr->info.gwId);
            break;
        default:
            handle_outcome(ctr, reply);
    }
}
