#pragma once

#include "gateway/protocol/messages.h"

// A constructor for each kind of message. It gives an empty message of that kind, for the sender to fill or
// for ParserMessage() to read a received body into.
using message_constructor = message (*)();

template <message_type type>
message new_message()
{
    return message(type);
}

inline constexpr message_constructor IHeartbeatRequest_New = new_message<heartbeatrequest>;
inline constexpr message_constructor IHeartbeatResponse_New = new_message<heartbeatresponse>;
inline constexpr message_constructor IGatewayBroadcast_New = new_message<gatewaybroadcast>;
inline constexpr message_constructor IGatewayQuery_New = new_message<gatewayquery>;
inline constexpr message_constructor IGatewayQueryResponse_New = new_message<gatewayqueryresponse>;
inline constexpr message_constructor IGatewayModifyRequest_New = new_message<gatewaymodifyrequest>;
inline constexpr message_constructor IGatewayModifyResponse_New = new_message<gatewaymodifyresponse>;
inline constexpr message_constructor IEndPointListRequest_New = new_message<endpointlistrequest>;
inline constexpr message_constructor IEndPointListResponse_New = new_message<endpointlistresponse>;
inline constexpr message_constructor IEndPointAddRequest_New = new_message<endpointaddrequest>;
inline constexpr message_constructor IEndPointAddResponse_New = new_message<endpointaddresponse>;
inline constexpr message_constructor IEndPointRemoveRequest_New = new_message<endpointremoverequest>;
inline constexpr message_constructor IEndPointRemoveResponse_New = new_message<endpointremoveresponse>;
inline constexpr message_constructor IEndPointModifyRequest_New = new_message<endpointmodifyrequest>;
inline constexpr message_constructor IEndPointModifyResponse_New = new_message<endpointmodifyresponse>;
inline constexpr message_constructor IGatewayConfigLeave_New = new_message<gatewayconfigleave>;
inline constexpr message_constructor IGatewayConfigLeaveAck_New = new_message<gatewayconfigleaveack>;
inline constexpr message_constructor IEndPointAddAllStartRequest_New =
    new_message<endpointaddallstartrequest>;
inline constexpr message_constructor IEndPointAddAllStartResponse_New =
    new_message<endpointaddallstartresponse>;
inline constexpr message_constructor IEndPointListChangeNotify_New = new_message<endpointlistchangenofity>;
inline constexpr message_constructor IGatewayVersionRequest_New = new_message<gatewayversionrequest>;
inline constexpr message_constructor IGatewayVersionResponse_New = new_message<gatewayversionresponse>;
inline constexpr message_constructor IGatewayUpgradeRequest_New = new_message<gatewayupgraderequest>;
inline constexpr message_constructor IGatewayUpgradeResponse_New = new_message<gatewayupgraderesponse>;
inline constexpr message_constructor IGatewayWifiSetRequest_New = new_message<gatewaywifisetrequest>;
inline constexpr message_constructor IGatewayWifiSetResponse_New = new_message<gatewaywifisetresponse>;
inline constexpr message_constructor IEndPointNewNotify_New = new_message<endpointnewnotify>;
inline constexpr message_constructor IEndPointQueryRequest_New = new_message<endpointqueryrequest>;
inline constexpr message_constructor IEndPointQueryResponse_New = new_message<endpointqueryresponse>;
inline constexpr message_constructor IEndPointAddAllStopRequest_New = new_message<endpointaddallstoprequest>;
inline constexpr message_constructor IEndPointAddAllStopResponse_New =
    new_message<endpointaddallstopresponse>;
inline constexpr message_constructor IEndPointAddAllStopNotify_New = new_message<endpointaddallstopnotify>;
inline constexpr message_constructor IGatewayConfigTimeZoneRequest_New =
    new_message<gatewayconfigtimezonerequest>;
inline constexpr message_constructor IGatewayConfigTimeZoneResponse_New =
    new_message<gatewayconfigtimezoneresponse>;
inline constexpr message_constructor IWifiConfigSetResponse_New = new_message<wificonfigsetresponse>;

// This one also draws a sequence number and presets the authentication mode 6.
message IWifiConfigSetRequest_New();
