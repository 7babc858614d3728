#pragma once

#include "cloud/data/operation.h"

// All that the user's client can ask. Lists and queries are reads; what answers with keys or signatures is
// not.
namespace cloud::operations {

constexpr Operation get(const char* path, const char* fields, Use use = Use::Write)
{
    return {path, fields, Form::Get, use};
}
constexpr Operation post(const char* path, const char* fields, Use use = Use::Write)
{
    return {path, fields, Form::Post, use};
}
constexpr Operation postQuery(const char* path, const char* fields)
{
    return {path, fields, Form::PostQuery};
}

inline constexpr auto mallAddress = "cloud.mall";
constexpr Operation mall(const char* path, const char* fields, Use use = Use::Write, Form form = Form::Post)
{
    return {path, fields, form, use, mallAddress};
}

// The account.
inline constexpr auto get_mobile_checknum = get("/user/get_mobile_checknum", "user_mobile_num");
inline constexpr auto reg = post("/user/reg", "user_mobile_num user_mobile_checknum user_passwd app_info");
inline constexpr auto login = post("/user/login", "user_mobile_num user_passwd app_info");
inline constexpr auto update_passwd =
    post("/user/update_passwd", "user_mobile_num user_old_passwd user_new_passwd");
inline constexpr auto reset_user_passwd =
    post("/user/reset_user_passwd", "user_mobile_num user_mobile_checknum user_new_passwd");
inline constexpr auto logout = post("/user/logout", "user_token");
inline constexpr auto get_userInfo = post("/user/user_query_expansion", "user_token", Use::Read);
inline constexpr auto publishUserInfo = post("/user/extended_user_modify", "");
inline constexpr auto publishUserHeadImg = post("/user/extended_user_modify", "user_token");
inline constexpr auto help = get("/user/help", "client_version", Use::Read);

// The user's hubs and the configuration file.
inline constexpr auto search_gw = get("/gw/search_gw", "user_token", Use::Read);
inline constexpr auto add_gw = post("/gw/add_gw", "user_token gw_list unlan_bind?");
inline constexpr auto update_gw = post("/gw/update_gw", "user_token gw_updatelist");
inline constexpr auto del_gw_list = post("/gw/del_gw_list", "user_token app_id_list");
inline constexpr auto conf_upload = post("/user/upload", "user_token");
inline constexpr auto conf_download = post("/user/download", "user_token");

// Modes and rules.
inline constexpr auto mode_list = post("/mode/mode_list", "user_token", Use::Read);
inline constexpr auto build_mode = post("/mode/build_mode", "user_token mode_content");
inline constexpr auto mode_modify = post("/mode/mode_modify", "user_token mode_desc mode_id mode_content");
inline constexpr auto del_mode_list = post("/mode/del_mode_list", "user_token mode_list");
inline constexpr auto query_mode = post("/mode/query_mode", "user_token mode_id", Use::Read);
inline constexpr auto mode_call = post("/mode/mode_call", "user_token mode_id");
inline constexpr auto rule_list = post("/rule/rule_list", "user_token source_type?", Use::Read);
inline constexpr auto build_rule = post("/rule/build_rule", "user_token source_type? rule_content");
inline constexpr auto update_rule = post("/rule/update_rule", "user_token rule_id rule_content");
inline constexpr auto del_rule_list = post("/rule/del_rule_list", "user_token rule_list");
inline constexpr auto rule_query = post("/rule/rule_query", "user_token rule_id", Use::Read);
inline constexpr auto rule_property_modify = post("/rule/rule_property_modify", "user_token rule_property");

// IR codes and versions.
inline constexpr auto get_ircode = get("/protocol/get_ircode", "user_token protocol_id");
inline constexpr auto get_scan = get("/protocol/get_scan", "user_token");
inline constexpr auto reset_count = postQuery("/protocol/reset_count", "user_token protocol_id");
inline constexpr auto version_update =
    postQuery("/version/version_update", "version_type=0 current_version channel_tag");

// The mall.
inline constexpr auto order_list =
    mall("/orders/list_orders", "page user_token filter? sort? fields?", Use::Read);
inline constexpr auto order_delete =
    mall("/orders/delete_orders", "user_token orders", Use::Write, Form::PostQuery);
inline constexpr auto goods_list = mall("/goods/list_goods", "page filter? sort? fields?", Use::Read);
inline constexpr auto goods_info = mall("/goods/get_goods", "goods_id query_type?", Use::Read);
inline constexpr auto buy_goods = mall("/goods/buy_goods", "user_token goods_list");
inline constexpr auto service_query_rule =
    mall("/linkage/query_rule", "user_token billing_id", Use::Read, Form::PostQuery);
inline constexpr auto service_build_rule =
    mall("/linkage/build_rule", "user_token template_id line_config billing_id");
inline constexpr auto service_update_rule =
    mall("/linkage/update_rule", "user_token template_id line_config billing_id");
inline constexpr auto pay_signature = mall("/pays/signature", "user_token pay_type content");
inline constexpr auto payPublicKey = mall("/pays/get_public_key", "user_token pay_type");
inline constexpr auto bills_list =
    mall("/bills/list_bills", "page user_token filter? sort? fields?", Use::Read);
inline constexpr auto renewGoods = mall("/pays/renew", "user_token billingId billingIds? orderId?");
inline constexpr auto listRenewSkus =
    mall("/skus/list_renew_skus", "user_token goods_id sku_id service_type", Use::Read);

}  // namespace cloud::operations
