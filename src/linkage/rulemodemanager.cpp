#include "linkage/rulemodemanager.h"

#include "home/givenname.h"
#include "model/devicetypes.h"
#include "platform/gather.h"
#include "platform/log.h"

namespace linkage {
namespace {

int typeOf(const home::KRDeviceInfo& point)
{
    const auto known = cachedDevice(point.epId());
    return (known && !known->epType.isEmpty() ? known->epType : point.epType).toInt();
}

}  // namespace

QString triggerModeFor(const Devices& conditions)
{
    const auto isGesture = [](const auto& point) {
        constexpr int moved = 1, tappedTwice = 3;
        return model::isShakerEpType(typeOf(*point)) && (point->dpid == moved || point->dpid == tappedTwice);
    };
    return std::ranges::any_of(conditions, isGesture) ? "LT" : "ET";
}

QString triggerModeOf(const cloud::Rule_Content& rule)
{
    const auto conditions = conditionDevices(rule.condition);
    const auto hidden = Description::parse(rule.desc);
    if (!hidden)
        return triggerModeFor(conditions);
    const auto tellsEvents = [](const auto& point) {
        return model::isShakerEpType(typeOf(*point)) || typeOf(*point) == model::tapSensorType;
    };
    return hidden->kind != Description::Notice || std::ranges::any_of(conditions, tellsEvents) ? "LT" : "ET";
}

QString soundOf(const cloud::Mode_Content_Alert& alert)
{
    return alert.extras["epinfos"] == phoneFinder ? phoneFinderSound : NoticeRule().push_sound;
}

}  // namespace linkage

namespace linkage::RuleModeManager {

using cloud::Answer;

namespace {

void check(Match match, Checked done, bool deleteMode)
{
    const auto judge = [=](const std::optional<Rules>& rules, const Answer& answer) {
        const bool isInForce =
            !rules || std::ranges::all_of(*rules, [](const auto& rule) { return rule.property.enable; });
        if (isInForce && (!rules || answer.isStored))
            return done({.inForce = rules, .answer = answer});
        if (isInForce) {
            return dropDeadRules(*rules, [done](const std::optional<Rules>& living, const Answer& its) {
                done({.inForce = living, .answer = its});
            });
        }
        if (deleteMode && !answer.isStored)
            deleteRules(*rules);
        done({.stale = rules, .answer = answer});
    };
    findRules(std::move(match), judge, Reply::AlsoStored);
}

std::optional<NoticeRule> pushFor(const home::KRDeviceInfo& point, const model::KRSchema& schema, bool flag)
{
    const auto dp = QString::number(point.dpid);
    const auto key = model::dpList("DeviceDpFilter", point.epType)[dp].toString();
    const auto field = std::ranges::find(schema.fields, key, &model::KRField::key);
    if (field == schema.fields.end())
        return std::nullopt;
    const bool isShaker = model::isShakerEpType(point.epType.toInt());
    NoticeRule notice{.dpId = point.dpid,
                      .message = "%1" + model::dpList("CustomDpName", point.epType)[dp].toString() + "通知",
                      .triggle_mode = isShaker ? "LT" : "ET"};
    if (field->type() == "boolean") {
        notice.cmd = {{key, flag}};
    } else if (field->type() == "value") {
        const bool isMove = isShaker && point.dpid == 1;
        notice.cmd = {{key, isMove ? 1 : 0}};
        notice.method = isMove ? "=" : ">";
    }
    return notice;
}

}  // namespace

void anonymityRulesWithEpId(const QString& epId, Checked done, bool deleteMode)
{
    check(noticesOf(epId), std::move(done), deleteMode);
}

void anonymityRulesWithDPArray(const QList<int>& dpIds, const QString& epId, Checked done, bool deleteMode)
{
    check(dpIds.isEmpty() ? describedAs({}) : noticesOf(epId, dpIds), std::move(done), deleteMode);
}

void anonymityRulesWithEpId(const QString&, const QString& filterDesc, Checked done, bool deleteMode)
{
    check(beginningWith(filterDesc), std::move(done), deleteMode);
}

void rulesWithEpId(const QString&, const QString& filterDesc, cloud::Found<Rules> done)
{
    findRules(beginningWith(filterDesc), std::move(done), Reply::AlsoStored);
}

void createAnonymityRule(const home::EPDevice& device, const NoticeRule& notice, Written done)
{
    home::KRDeviceInfo watched;
    watched.appId = device.appId;
    watched.setEpId(device.epId());
    watched.dpid = notice.dpId;
    watched.dpCommand = platform::textOf(notice.cmd);
    watched.method = notice.method;
    const auto name = home::givenName(device);
    watched.desc =
        QString(notice.message).replace(QLatin1String("%1"), name.isEmpty() ? notice.nameless : name);

    cloud::Mode_Content_Alert alert{.message = watched.desc, .type = notice.type, .sound = notice.push_sound};
    if (notice.findsPhone)
        alert.extras = {{"epinfos", phoneFinder}};
    else if (notice.namesDevice)
        alert.extras = epInfosExtras(&device);
    const cloud::Rule_Content rule{.desc = notice.descFor(device.epId()),
                                   .condition = {conditionOf(watched)},
                                   .trigger_mode = notice.triggle_mode};
    save({.mode = {.alerts = {alert}}, .rule = rule, .source = sources::onBehalf}, [=](const Saved& saved) {
        LOG("build_rule:" + platform::textOf(saved.answer.json));
        LOG("mc.desc:" + rule.desc);
        if (done)
            done(saved);
    });
}

void createAnonymityAlertModeLinkage(const home::EPDevice& device, int dpId, const QString& message, int type,
                                     const QJsonObject& cmd, Written done)
{
    createAnonymityRule(device, {.dpId = dpId, .cmd = cmd, .message = message, .type = type},
                        std::move(done));
}

void createPlaySoundRule(const home::EPDevice& device, NoticeRule notice, Written done)
{
    notice.findsPhone = true;
    createAnonymityRule(device, notice, std::move(done));
}

void creatPushLinkage(const home::KRDeviceInfo& device, const QList<int>& dpIds, bool switchStaus,
                      Finished done)
{
    const auto result = std::make_shared<Saved>(Saved{.ok = true});
    const auto answered = platform::gather(int(dpIds.size()), [=] {
        if (done)
            platform::post([=] { done(result->ok, result->answer); });
    });
    const auto take = [=](const Saved& saved) {
        if (result->ok)
            *result = saved;
        answered();
    };
    for (const int dpId : dpIds) {
        auto point = device;
        point.dpid = dpId;
        SLLinkagePublic::dpInfo(point, [=](const auto& schema, const Answer& answer) {
            if (const auto notice = schema ? pushFor(point, *schema, switchStaus) : std::nullopt)
                createAnonymityRule(point, *notice, take);
            else
                take({.ok = answer.object().has_value(), .answer = answer});
        });
    }
}

}  // namespace linkage::RuleModeManager
