#pragma once

#include "cloud/data/signedclient.h"
#include "cloud/user/automation.h"

// The cloud's client for the user: the account, the hubs that belong to it, modes, rules, IR codes, and the
// mall. Each operation sends the user's token where it asks for one.
namespace cloud {

// A hub that belongs to the user.
struct GatewayBinding {
    QString app_id{};  // its access id
    QString gw_id{};
    QString gw_alias{};
    bool status = false;  // on line; told by the cloud only
};

struct GatewayChange {
    QString old_app_id{};
    GatewayBinding binding{};
};

struct PageInfo {
    int currentPage = 1;
    int pageSize = 10;
};

// A line of an order. Numbers are decimal texts.
struct ZMallOrderInfo {
    QString goodsId = "";
    QString goodsNum = "";
    QString goodsPrice = "";
    QString skuId = "";

    static platform::Fields<ZMallOrderInfo> fields();
};

// Takes what was found. Nothing means failed or refused, and the answer tells why. An empty list is a good
// result.
template <typename Model>
using Found = std::function<void(const std::optional<Model>& found, const Answer& answer)>;

class ZuvoUserSDK : public SignedClient {
public:
    static ZuvoUserSDK& sharedUserSDK();
    ZuvoUserSDK();
    static QString versionInfo() { return QStringLiteral("2.0.6"); }
    static QJsonObject trackInfo();  // the application and the phone
    // A name for one call of an operation: "call:12&3:" and an id of its own. Texts and numbers only.
    static QString _methodSymbolStringFromSelector(const QString& selector, const QJsonArray& params);

    // The account. A log-in's reply has "user_token" and "token_expired", for ZDUserDefault::logIn().
    void get_mobile_checknum(const QString& phoneNumber, Done done) const;
    void reg(const QString& phoneNumber, const QString& checkNum, const QString& passwd, Done done) const;
    void login(const QString& phoneNumber, const QString& passwd, Done done) const;
    // Whether this phone may have ended its own login, to be asked when the cloud says that it has ended.
    // Only the login that the cloud carried out last is valid, and that may be an earlier attempt that had
    // got no answer. True only once for all such attempts of a user.
    static bool hasEndedOwnLogin(const QString& phoneNumber);
    void update_passwd(const QString& phoneNumber, const QString& oldPasswd, const QString& newPasswd,
                       Done done) const;
    void reset_user_passwd(const QString& phoneNumber, const QString& checkNum, const QString& newPasswd,
                           Done done) const;
    void logout(const QString& token, Done done) const;  // also empties the store of replies
    void get_userInfo(const QString& token, Done done) const;
    // "user_token" and what changes: "nick_name" or "sex".
    void publishUserInfo(const QJsonObject& info, Done done) const;
    void publishUserHeadImg(const QByteArray& jpeg, const QString& token, Done done) const;
    void helpListWithVersion(const QString& version, Done done) const;

    // The user's hubs.
    void search_gw(const QString& token, Found<QList<GatewayBinding>> done) const;
    void add_gw(const QString& token, const QList<GatewayBinding>& gwList, Done done,
                const Value& unlanBind = {}) const;
    void update_gw(const QString& token, const QList<GatewayChange>& gwList, Done done) const;
    void del_gw_list(const QString& token, const QStringList& appIds, Done done) const;
    void conf_upload(const QString& token, const QString& filePath, Done done) const;
    // Without a path, to "configures/conf.json" in the documents folder.
    void conf_download(const QString& token, const QString& filePath, Done done) const;

    // Modes.
    void mode_list(const QString& token, Found<QList<Rule_Content_Mode>> done) const;
    void build_mode(const QString& token, const Mode_Content& content, Done done) const;
    void mode_modify(const QString& token, const QString& desc, int modeId, const Mode_Content& content,
                     Done done) const;
    void del_mode_list(const QString& token, const QList<int>& modeIds, Done done) const;
    void del_scene(const QString& token, const QString& modeId, Done done) const;  // its id goes as a text
    void query_mode(const QString& token, int modeId, Found<Mode_Content> done) const;
    void mode_call(const QString& token, int modeId, Done done) const;

    // Rules. The source type is "1" for those made on the user's behalf and "2" for those of the editor;
    // without one, all are listed.
    void rule_list(const QString& token, const QString& sourceType, Found<QList<Rule_With_Mode>> done) const;
    void rule_list(const QString& token, Found<QList<Rule_With_Mode>> done) const;
    void build_rule(const QString& token, const QString& sourceType, const Rule_Content& content,
                    Done done) const;
    void build_rule(const QString& token, const Rule_Content& content, Done done) const;
    void update_rule(const QString& token, int ruleId, const Rule_Content& content, Done done) const;
    void del_rule_list(const QString& token, const QList<int>& ruleIds, Done done) const;
    void rule_query(const QString& token, int ruleId, Found<Rule_Content> done) const;
    void rule_property_modify(const QString& token, const QList<Mode_Content_Rule>& rules, Done done) const;

    // Packages of IR codes. Without a path they go to the documents folder, to
    // "irp/control_protocol/<protocol id>.zip" and "irp/scan_protocol.zip"; the answer names the file.
    void get_ircode(const QString& token, const QString& protocolId, const QString& filePath,
                    Done done) const;
    void get_scan(const QString& token, const QString& filePath, Done done) const;
    void reset_count(const QString& token, const QString& protocolId, Done done) const;
    void version_update(int currentVersion, const QString& channelTag, Done done) const;

    // The mall. What was asked for is the reply's "result"; "filter", "sort", "fields" and "lineConfig" are
    // JSON texts.
    void order_list(const PageInfo& page, const QString& token, const QString& filter, Done done,
                    const QString& sort = {}, const QString& fields = {}) const;
    void order_delete(const QString& token, const QStringList& orderIds, Done done) const;
    void goods_list(const PageInfo& page, Done done, const QString& filter = {}, const QString& sort = {},
                    const QString& fields = {}) const;
    void goods_info(const QString& goodsId, const QString& queryType, Done done) const;
    void buy_goods(const QString& token, const QList<ZMallOrderInfo>& goodsList, Done done) const;

    // The rule of a bought service.
    void query_rule(const QString& token, const QString& billingId, Done done) const;
    void build_rule(const QString& token, const QString& templateId, const QString& lineConfig,
                    const QString& billingId, Done done) const;
    void update_rule(const QString& token, const QString& templateId, const QString& lineConfig,
                     const QString& billingId, Done done) const;

    // Payments and bills. A pay type is "1" or "2"; keys may be asked for "1,2".
    void pay_signature(const QString& token, const QString& payType, const QString& content, Done done) const;
    void payPublicKeyWithToken(const QString& token, const QString& payType, Done done) const;
    void bills_list(const PageInfo& page, const QString& token, const QString& filter, Done done,
                    const QString& sort = {}, const QString& fields = {}) const;
    // With other bills that become part of this one, or with an order that was paid for it.
    void renewGoodsWithUserToken(const QString& token, const QString& billId,
                                 const std::optional<QStringList>& usedBills, const QString& orderId,
                                 Done done) const;
    void listRenewSkusWithToken(const QString& token, const QString& goodsId, const QString& skuId,
                                const QString& serviceType, Done done) const;
};

}  // namespace cloud
