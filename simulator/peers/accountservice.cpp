#include "simulator/peers/accounts.h"

#include "platform/json.h"
#include "simulator/network.h"
#include "simulator/peers/household.h"
#include "simulator/simulator.h"

namespace simulator {

namespace {

// Registration, login, personal information, and which hubs belong to whom.
class AccountService : public Peer {
public:
    explicit AccountService(Simulator& home)
        : api_(home.shared<CloudApi>()),
          accounts_(home.shared<Accounts>()),
          household_(home.shared<Household>())
    {
        addLogin();
        addInformation();
        addHubs();
        home.https().on("/avatars/", [this](const WebRequest& request, const WebCaller& caller) {
            const auto* user = accounts_.find(request.path.section('/', -1));
            caller.answer({user ? user->avatar : QByteArray(), "image/jpeg"});
        });
    }

private:
    void on(const QString& path, CloudApi::Place place, CloudApi::Operation operation)
    {
        api_.on("/v2.1.4" + path, place, std::move(operation));
    }

    void addLogin()
    {
        on("/user/get_mobile_checknum", CloudApi::Query, [this](const CloudRequest& request) {
            accounts_.sendCheckCode(request["user_mobile_num"]);
            return noError;
        });
        on("/user/reg", CloudApi::Form, [this](const CloudRequest& request) {
            accounts_.useCheckCode(request["user_mobile_num"], request["user_mobile_checknum"]);
            accounts_.add(request["user_mobile_num"], request["user_passwd"]);
            return noError;
        });
        on("/user/login", CloudApi::Form, [this](const CloudRequest& request) {
            const auto& user = accounts_.logIn(request["user_mobile_num"], request["user_passwd"]);
            return QJsonObject{{"user_token", user.token}, {"token_expired", tokenLastsSeconds * 1000}};
        });
        on("/user/update_passwd", CloudApi::Form, [this](const CloudRequest& request) {
            auto* user = accounts_.find(request["user_mobile_num"]);
            if (!user || user->password != request["user_old_passwd"])
                throw Refusal{20104, QStringLiteral("原密码错误")};
            user->password = request["user_new_passwd"];
            return noError;
        });
        on("/user/reset_user_passwd", CloudApi::Form, [this](const CloudRequest& request) {
            auto* user = accounts_.find(request["user_mobile_num"]);
            if (!user)
                throw Refusal{20105, QStringLiteral("该手机号未注册")};
            accounts_.useCheckCode(user->phone, request["user_mobile_checknum"]);
            user->password = request["user_new_passwd"];
            return noError;
        });
        on("/user/logout", CloudApi::Form, [this](const CloudRequest& request) {
            accounts_.logOut(accounts_.ofRequest(request));
            return noError;
        });
    }

    void addInformation()
    {
        on("/user/user_query_expansion", CloudApi::Form, [this](const CloudRequest& request) {
            const auto& user = accounts_.ofRequest(request);
            return QJsonObject{{"code", 0}, {"result", user.information}};
        });
        on("/user/extended_user_modify", CloudApi::Form, [this](const CloudRequest& request) {
            auto& user = accounts_.ofRequest(request);
            for (const auto* field : {"nick_name", "sex"})
                if (request.has(field))
                    user.information[QLatin1String(field)] = request[field];
            if (request.files.contains("avatar")) {
                user.avatar = request.files["avatar"];
                user.information["avatar"] =
                    QStringLiteral("https://%1:8443/avatars/%2").arg(cloudAddress, user.phone);
            }
            return QJsonObject{{"code", 0}};
        });
        on("/user/upload", CloudApi::Form, [this](const CloudRequest& request) {
            accounts_.ofRequest(request).configuration = request.files["configfile"];
            return noError;
        });
        on("/user/download", CloudApi::Form, [this](const CloudRequest& request) {
            return CloudReply(accounts_.ofRequest(request).configuration, "text/plain; charset=utf-8");
        });
        on("/user/help", CloudApi::Query,
           [](const CloudRequest&) { return platform::parseJson(dataFile("help.json")).toArray(); });
        on("/version/version_update", CloudApi::PostedQuery, [](const CloudRequest& request) {
            return QJsonObject{
                {"error_code", 0}, {"version", request["current_version"].toInt()}, {"update", false}};
        });
    }

    void addHubs()
    {
        on("/gw/search_gw", CloudApi::Query, [this](const CloudRequest& request) {
            QJsonArray hubs;
            for (const auto& bound : accounts_.ofRequest(request).hubs) {
                const auto* hub = household_.hubWithAccessId(bound.accessId);
                hubs.append(QJsonObject{{"app_id", bound.accessId},
                                        {"status", hub && hub->online},
                                        {"meta_datas", bound.metaDatas}});
            }
            return hubs;
        });
        on("/gw/add_gw", CloudApi::Form, [this](const CloudRequest& request) {
            auto& user = accounts_.ofRequest(request);
            const auto hubs = request.json("gw_list").toArray();
            for (const QJsonValue hub : hubs)
                if (accounts_.ownerOf(hub["app_id"].toString()))
                    throw Refusal{60103, QStringLiteral("网关已经存在")};
            for (const QJsonValue hub : hubs)
                user.hubs.push_back({hub["app_id"].toString(), hub["meta_datas"].toString()});
            return noError;
        });
        on("/gw/update_gw", CloudApi::Form, [this](const CloudRequest& request) {
            auto& user = accounts_.ofRequest(request);
            for (const QJsonValue change : request.json("gw_updatelist").toArray()) {
                auto& bound = find(user, change["old_app_id"].toString());
                bound = {change["new_app_id"].toString(), change["meta_datas"].toString()};
            }
            return noError;
        });
        on("/gw/del_gw_list", CloudApi::Form, [this](const CloudRequest& request) {
            auto& user = accounts_.ofRequest(request);
            for (const QJsonValue hub : request.json("app_id_list").toArray()) {
                const auto accessId = hub["app_id"].toString();
                find(user, accessId);
                std::erase_if(user.hubs, [&](const Binding& bound) { return bound.accessId == accessId; });
            }
            return noError;
        });
    }

    static Binding& find(User& user, const QString& accessId)
    {
        for (auto& bound : user.hubs)
            if (bound.accessId == accessId)
                return bound;
        throw Refusal{60104, QStringLiteral("网关不存在")};
    }

    CloudApi& api_;
    Accounts& accounts_;
    Household& household_;
};

const AddPeer<AccountService> service;

}  // namespace

}  // namespace simulator
