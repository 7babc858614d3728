#include "cloud/user/usersdk.h"

#include "cloud/data/sdkcache.h"
#include "cloud/user/operations.h"
#include "cloud/user/reading.h"
#include "model/phone.h"
#include "platform/files.h"
#include "platform/latelibrary.h"
#include "platform/log.h"
#include "platform/phone.h"
#include "platform/reset.h"

#include <QFile>

#include <minizip/unzip.h>

namespace cloud {
namespace {

QString metaDatasOf(const GatewayBinding& binding)
{
    const QJsonObject meta{{"gw_id", binding.gw_id}, {"gw_alias", binding.gw_alias}};
    return QString::fromUtf8(platform::writeJson(meta));
}

GatewayBinding readBinding(const QJsonValue& entry)
{
    const auto meta = platform::objectOf(entry["meta_datas"]);
    return {.app_id = platform::textOf(entry["app_id"]),
            .gw_id = platform::textOf(meta["gw_id"]),
            .gw_alias = platform::textOf(meta["gw_alias"]),
            .status = platform::boolOf(entry["status"])};
}

// Logins of this phone that the cloud may carry out after a later one, by number: whose, and until when.
std::map<int, std::pair<QString, platform::Ms>> lateLogins;
int lastLogin = 0;

// The directory of a zip stands at its end, so that a cut one has none.
bool isWholeZip(const QString& path)
{
    const auto zip = LIBMINIZIP(unzOpen)(QFile::encodeName(path));
    if (!zip)
        return false;
    int entry = LIBMINIZIP(unzGoToFirstFile)(zip);
    while (entry == UNZ_OK)
        entry = LIBMINIZIP(unzGoToNextFile)(zip);
    LIBMINIZIP(unzClose)(zip);
    return entry == UNZ_END_OF_LIST_OF_FILE;
}

// An empty reply must not take the place of the last good file.
bool isConfiguration(const QString& path)
{
    return platform::sizeOf(path) > 0;
}

// A change of the personal information answers with a "code" of its own, which isn't 0 when it refuses.
Done heedingCode(Done done)
{
    return [done = std::move(done)](Answer answer) {
        answer.ok = answer.ok && platform::integerOf(answer.json["code"]) == 0;
        if (done)
            done(answer);
    };
}

}  // namespace

ZuvoUserSDK::ZuvoUserSDK() : SignedClient("cloud.user")
{
    platform::atReset([] { lateLogins.clear(); });
    LOG("version:" + versionInfo() + ",release date:2014-09-20");
}

ZuvoUserSDK& ZuvoUserSDK::sharedUserSDK()
{
    static ZuvoUserSDK sdk;
    return sdk;
}

QJsonObject ZuvoUserSDK::trackInfo()
{
    const auto info = platform::phone().info();
    return {{"app_identifier", info.applicationId}, {"app_name", info.applicationName},
            {"app_ver", info.applicationVersion},   {"device_name", "iphone"},
            {"device_model", info.model},           {"system_name", info.systemName},
            {"system_ver", info.systemVersion}};
}

QString ZuvoUserSDK::_methodSymbolStringFromSelector(const QString& selector, const QJsonArray& params)
{
    QStringList texts;
    for (const auto& param : params) {
        if (param.isString() || param.isDouble())
            texts += platform::textOf(param);
    }
    return selector.section(':', 0, 0) + ':' + texts.join('&') + ':' + model::uuid().remove('-');
}

void ZuvoUserSDK::get_mobile_checknum(const QString& phoneNumber, Done done) const
{
    send(operations::get_mobile_checknum, {phoneNumber}, std::move(done));
}

void ZuvoUserSDK::reg(const QString& phoneNumber, const QString& checkNum, const QString& passwd,
                      Done done) const
{
    send(operations::reg, {phoneNumber, checkNum, passwd, trackInfo()}, std::move(done));
}

void ZuvoUserSDK::login(const QString& phoneNumber, const QString& passwd, Done done) const
{
    if (isCache() && !phoneNumber.isNull())
        ZuvoSdkCache::setPhoneNumber(phoneNumber);
    const int number = ++lastLogin;
    lateLogins[number] = {phoneNumber, platform::now() + std::chrono::minutes(5)};
    const auto answered = [=, done = std::move(done)](const Answer& answer) {
        // A busy cloud has answered, too: it won't carry out this login later.
        if (answer.ok ? number == lastLogin : answer.isBusy || !answer.mayYetBeDone)
            lateLogins.erase(number);
        if (done)
            done(answer);
    };
    send(operations::login, {phoneNumber, passwd, trackInfo()}, answered);
}

bool ZuvoUserSDK::hasEndedOwnLogin(const QString& phoneNumber)
{
    std::erase_if(lateLogins, [](const auto& late) { return late.second.second <= platform::now(); });
    return std::erase_if(lateLogins, [&](const auto& late) { return late.second.first == phoneNumber; }) > 0;
}

void ZuvoUserSDK::update_passwd(const QString& phoneNumber, const QString& oldPasswd,
                                const QString& newPasswd, Done done) const
{
    send(operations::update_passwd, {phoneNumber, oldPasswd, newPasswd}, std::move(done));
}

void ZuvoUserSDK::reset_user_passwd(const QString& phoneNumber, const QString& checkNum,
                                    const QString& newPasswd, Done done) const
{
    send(operations::reset_user_passwd, {phoneNumber, checkNum, newPasswd}, std::move(done));
}

void ZuvoUserSDK::logout(const QString& token, Done done) const
{
    ZuvoSdkCache::clearReplies();
    send(operations::logout, {token}, std::move(done));
}

void ZuvoUserSDK::get_userInfo(const QString& token, Done done) const
{
    send(operations::get_userInfo, {token}, std::move(done));
}

void ZuvoUserSDK::publishUserInfo(const QJsonObject& info, Done done) const
{
    Extras extras;
    for (auto member = info.begin(); member != info.end(); ++member)
        extras.fields.append({member.key(), platform::textOf(member.value())});
    send(operations::publishUserInfo, {}, heedingCode(std::move(done)), std::move(extras));
}

void ZuvoUserSDK::publishUserHeadImg(const QByteArray& jpeg, const QString& token, Done done) const
{
    send(operations::publishUserHeadImg, {token}, heedingCode(std::move(done)),
         {.parts = {{.name = "avatar", .data = jpeg, .fileName = "tmp.png", .contentType = "image/jpeg"}}});
}

void ZuvoUserSDK::helpListWithVersion(const QString& version, Done done) const
{
    send(operations::help, {version}, std::move(done));
}

void ZuvoUserSDK::search_gw(const QString& token, Found<QList<GatewayBinding>> done) const
{
    send(operations::search_gw, {token}, readingEach(std::move(done), readBinding));
}

void ZuvoUserSDK::add_gw(const QString& token, const QList<GatewayBinding>& gwList, Done done,
                         const Value& unlanBind) const
{
    QJsonArray list;
    for (const auto& binding : gwList)
        list += QJsonObject{{"app_id", binding.app_id}, {"meta_datas", metaDatasOf(binding)}};
    send(operations::add_gw, {token, list, unlanBind}, std::move(done));
}

void ZuvoUserSDK::update_gw(const QString& token, const QList<GatewayChange>& gwList, Done done) const
{
    QJsonArray list;
    for (const auto& [oldAppId, binding] : gwList)
        list += QJsonObject{
            {"old_app_id", oldAppId}, {"new_app_id", binding.app_id}, {"meta_datas", metaDatasOf(binding)}};
    send(operations::update_gw, {token, list}, std::move(done));
}

void ZuvoUserSDK::del_gw_list(const QString& token, const QStringList& appIds, Done done) const
{
    send(operations::del_gw_list, {token, idList("app_id", appIds)}, std::move(done));
}

void ZuvoUserSDK::conf_upload(const QString& token, const QString& filePath, Done done) const
{
    send(operations::conf_upload, {token}, std::move(done), {.files = {{"configfile", filePath}}});
}

void ZuvoUserSDK::conf_download(const QString& token, const QString& filePath, Done done) const
{
    const auto usual = platform::documentsFolder() + "/configures/conf.json";
    send(operations::conf_download, {token}, std::move(done),
         {.file = filePath.isEmpty() ? usual : filePath, .check = isConfiguration});
}

void ZuvoUserSDK::get_ircode(const QString& token, const QString& protocolId, const QString& filePath,
                             Done done) const
{
    const auto folder = platform::documentsFolder() + "/irp/control_protocol";
    const auto path = filePath.isEmpty() ? platform::insideFolder(folder, protocolId + ".zip") : filePath;
    if (path.isEmpty())
        return fail(std::move(done), QStringLiteral("红外码不存在"));
    send(operations::get_ircode, {token, protocolId}, std::move(done), {.file = path, .check = isWholeZip});
}

void ZuvoUserSDK::get_scan(const QString& token, const QString& filePath, Done done) const
{
    const auto usual = platform::documentsFolder() + "/irp/scan_protocol.zip";
    send(operations::get_scan, {token}, std::move(done),
         {.file = filePath.isEmpty() ? usual : filePath, .check = isWholeZip});
}

void ZuvoUserSDK::reset_count(const QString& token, const QString& protocolId, Done done) const
{
    send(operations::reset_count, {token, protocolId}, std::move(done));
}

void ZuvoUserSDK::version_update(int currentVersion, const QString& channelTag, Done done) const
{
    send(operations::version_update, {currentVersion, channelTag}, std::move(done));
}

}  // namespace cloud
