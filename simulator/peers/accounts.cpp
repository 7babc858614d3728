#include "simulator/peers/accounts.h"

#include "platform/files.h"
#include "platform/json.h"
#include "simulator/peers/household.h"
#include "simulator/simulator.h"

#include <QRandomGenerator>

namespace simulator {

namespace {

enum : int {
    UnknownToken = 10301,
    ExpiredToken = 10302,
    EndedToken = 10303,
    WrongLogin = 20101,
    PhoneTaken = 20102,
    WrongCheckCode = 20103
};

QString newToken()
{
    QByteArray bytes(16, Qt::Uninitialized);
    QRandomGenerator::system()->generate(bytes.begin(), bytes.end());
    return QString::fromLatin1(bytes.toHex());
}

Binding bindingOf(const Hub& hub)
{
    const QJsonObject meta{{"gw_id", hub.id}, {"gw_alias", hub.alias}};
    return {hub.accessId, QString::fromUtf8(platform::writeJson(meta))};
}

}  // namespace

bool User::hasHub(const QString& accessId) const
{
    return std::any_of(hubs.begin(), hubs.end(),
                       [&](const Binding& hub) { return hub.accessId == accessId; });
}

Accounts::Accounts(Simulator& home)
    : api_(home.shared<CloudApi>()), loginsFile_(home.folder() + "/logins.json")
{
    const auto known = dataObject("home.json")["user"].toObject();
    auto& household = home.shared<Household>();
    auto& user = add(known["phone"].toString(), known["password"].toString());
    user.information = {{"nick_name", known["nickName"]}, {"sex", known["sex"]}};
    for (const auto& hub : household.hubs())
        user.hubs.push_back(bindingOf(*hub));
    const auto withoutHubs = dataObject("home.json")["newUser"].toObject();
    add(withoutHubs["phone"].toString(), withoutHubs["password"].toString());
    const auto logins = platform::parseJson(platform::readFile(loginsFile_).value_or("{}"));
    for (auto& each : users_) {
        each.token = logins[each.phone]["token"].toString();
        each.tokenEnds = QDateTime::fromString(logins[each.phone]["ends"].toString(), Qt::ISODate);
    }

    const auto phoneOf = [known](const QJsonObject& call) {
        return call["phone"].toString(known["phone"].toString());
    };
    auto& control = home.control();
    // What the cloud has sent to the phone as a text message.
    control.on("checkCode", [=, this](const QJsonObject& call) { return checkCodes_[phoneOf(call)]; });
    // As a login on another phone would, or ("expired") the time.
    control.onLater("endLogin", [=, this](const QJsonObject& call, const Control::Answer& answer) {
        auto* user = find(phoneOf(call));
        if (!user)
            return answer.fault("There is no such user");
        if (call["expired"].toBool())
            user->tokenEnds = api_.now().addSecs(-1);
        else
            logIn(user->phone, user->password);
        answer(true);
    });
    // A bigger home: so many more "hubs" with "endPointsEach".
    control.onLater("addHubs", [=, this, &household](const QJsonObject& call, const Control::Answer& answer) {
        auto* user = find(phoneOf(call));
        if (!user)
            return answer.fault("There is no such user");
        for (const auto* hub : household.addHubs(call["hubs"].toInt(), call["endPointsEach"].toInt()))
            user->hubs.push_back(bindingOf(*hub));
        answer(true);
    });
}

User* Accounts::find(const QString& phone)
{
    const auto user =
        std::find_if(users_.begin(), users_.end(), [&](const User& one) { return one.phone == phone; });
    return user == users_.end() ? nullptr : &*user;
}

User& Accounts::ofToken(const QString& token)
{
    for (auto& user : users_) {
        if (user.endedTokens.contains(token))
            throw Refusal{EndedToken, QStringLiteral("您的账号已在别处登录")};
        if (token.isEmpty() || user.token != token)
            continue;
        if (user.tokenEnds < api_.now())
            throw Refusal{ExpiredToken, QStringLiteral("登录已过期，请重新登录")};
        return user;
    }
    throw Refusal{UnknownToken, QStringLiteral("请先登录")};
}

User* Accounts::ownerOf(const QString& accessId)
{
    for (auto& user : users_)
        if (user.hasHub(accessId))
            return &user;
    return nullptr;
}

void Accounts::sendCheckCode(const QString& phone)
{
    checkCodes_[phone] = QString::number(QRandomGenerator::system()->bounded(100000, 1000000));
}

void Accounts::useCheckCode(const QString& phone, const QString& code)
{
    if (code.isEmpty() || checkCodes_[phone] != code)
        throw Refusal{WrongCheckCode, QStringLiteral("验证码错误")};
    checkCodes_.remove(phone);
}

User& Accounts::add(const QString& phone, const QString& password)
{
    if (find(phone))
        throw Refusal{PhoneTaken, QStringLiteral("该手机号已注册")};
    User user;
    user.phone = phone;
    user.password = password;
    user.information = {{"nick_name", phone}, {"sex", QString()}};
    return users_.emplace_back(std::move(user));
}

User& Accounts::logIn(const QString& phone, const QString& password)
{
    auto* user = find(phone);
    if (!user || user->password != password)
        throw Refusal{WrongLogin, QStringLiteral("用户名或密码错误")};
    if (!user->token.isEmpty())
        user->endedTokens << user->token;
    user->token = newToken();
    user->tokenEnds = api_.now().addSecs(tokenLastsSeconds);
    keepLogins();
    return *user;
}

void Accounts::logOut(User& user)
{
    user.token.clear();
    keepLogins();
}

void Accounts::keepLogins() const
{
    QJsonObject logins;
    for (const auto& user : users_)
        logins[user.phone] =
            QJsonObject{{"token", user.token}, {"ends", user.tokenEnds.toString(Qt::ISODate)}};
    if (!platform::writeFile(loginsFile_, platform::writeJson(logins), platform::Access::OwnerOnly))
        qWarning("The logins can't be kept in %s", qPrintable(loginsFile_));
}

}  // namespace simulator
