#include "model/userdefault.h"

#include "model/login.h"
#include "model/text.h"
#include "platform/files.h"
#include "platform/settings.h"
#include "platform/timeofday.h"

#include <QDateTime>
#include <QDir>

#include <algorithm>

namespace model {
namespace {

// The cloud and the hub may write the hub's id in different letter case; both must find the same password.
QString knownId(const QJsonObject& byHub, const QString& gwId)
{
    const auto ids = byHub.keys();
    const auto known = std::ranges::find_if(ids, [&](const QString& id) { return isSameId(id, gwId); });
    return known != ids.end() ? *known : gwId;
}

}  // namespace

const ZDUserDefault& ZDUserDefault::sharedDefault()
{
    static const ZDUserDefault store;
    return store;
}

ZDUserDefault::ZDUserDefault()
{
    platform::preferences().declareSecrets(
        {userToken.key(), userInfoString.key(), gwPwd_.key(), gwPwdForUser_.key(), formerGwPwd.key()});
}

QString ZDUserDefault::userInfo(const char* member) const
{
    return platform::textOf(platform::parseJson(userInfoString())[QLatin1String(member)]);
}

void ZDUserDefault::setUserInfo(const QString& name, const QString& password) const
{
    adoptGwPwds();  // before the stored name changes
    const QJsonObject info{{"user_name", name}, {"user_pwd", password}};
    userInfoString.set(QString::fromUtf8(platform::writeJson(info)));
    password.isEmpty() ? platform::preferences().synchronizeRemoval() : synchronize();
}

void ZDUserDefault::logIn(const QString& token, qint64 validFor) const
{
    constexpr qint64 hour = 3600'000;  // in ms. No login is shorter, so a smaller number is in seconds
    userToken.set(token);
    expiredTime.set(QString::number(platform::timeOfDay().toSecsSinceEpoch() +
                                    (validFor < hour ? validFor : validFor / 1000)));
    synchronize();
}

bool ZDUserDefault::isLoggedIn() const
{
    return expiredTime().toLongLong() >= platform::timeOfDay().toSecsSinceEpoch() && !userToken().isEmpty();
}

bool ZDUserDefault::hasRunOut() const
{
    constexpr qint64 clocksDiffer = 60;  // seconds
    return expiredTime().toLongLong() <= platform::timeOfDay().toSecsSinceEpoch() + clocksDiffer;
}

void ZDUserDefault::logOut() const
{
    userToken.set(QLatin1String(""));
    setUserInfo(userName(), QLatin1String(""));
}

QString ZDPrimeConstant::appDocumentPath()
{
    const QString folder = platform::insideDocuments(ZDUserDefault::sharedDefault().appId());
    return !folder.isEmpty() && QDir().mkpath(folder) ? folder : QString();
}

// Hub passwords that were stored without a user, by an earlier version or before the first log-in, belong to
// the user whose name is stored, or else to the next one.
void ZDUserDefault::adoptGwPwds() const
{
    const auto unowned = platform::objectOf(platform::preferences().value(gwPwd_.key()));
    const auto user = userName();
    if (unowned.isEmpty() || user.isEmpty())
        return;
    gwPwdForUser_.setEntry({user}, platform::joined(unowned, gwPwdForUser_.entry({user}).toObject()));
    gwPwd_.clear();
    synchronize();
}

QJsonObject ZDUserDefault::gwPwds() const
{
    adoptGwPwds();
    const auto user = Login::atWork().user;
    return user.isEmpty() ? platform::objectOf(platform::preferences().value(gwPwd_.key()))
                          : gwPwdForUser_.entry({user}).toObject();
}

QString ZDUserDefault::gwPwdForGwId(const QString& gwId) const
{
    const auto passwords = gwPwds();
    const auto password = passwords[knownId(passwords, gwId)];
    return password.isUndefined() ? platform::settingText("hub.password") : password.toString();
}

void ZDUserDefault::setGwPwd(const QString& password, const QString& gwId) const
{
    const auto id = knownId(gwPwds(), gwId);
    const auto user = Login::atWork().user;
    const auto first = platform::settingText("hub.password"), present = gwPwdForGwId(gwId);
    if (password.isNull() && present != first)
        formerGwPwd.set(present, user, gwId.toLower());
    const auto stored = password.isNull() ? first : password;
    user.isEmpty() ? gwPwd_.setEntry({id}, stored) : gwPwdForUser_.setEntry({user, id}, stored);
}

std::optional<int> ZDUserDefault::cameraResorutionForUser(const QString& user, const QString& cameraId) const
{
    if (cameraResolution_.entry({user}).isUndefined())
        return 3;
    const auto choice = cameraResolution_.entry({user, cameraId});
    return choice.isUndefined() ? std::nullopt : std::optional(int(platform::integerOf(choice)));
}

void ZDUserDefault::setCameraResorution(int choice, const QString& user, const QString& cameraId) const
{
    cameraResolution_.setEntry({user, cameraId}, choice);
}

}  // namespace model
