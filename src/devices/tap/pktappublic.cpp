#include "devices/tap/pktappublic.h"

#include "cloud/data/datasdk.h"
#include "cloud/user/account.h"
#include "home/listedendpoint.h"
#include "model/devicetypes.h"
#include "platform/gather.h"
#include "ui/kit/window.h"

namespace devices::tap {

using cloud::Answer;
using cloud::Found;
using home::KRDeviceInfo;
using model::KRField;
using model::KRSchema;
using platform::integerOf;

namespace {

const model::ZDUserDefault& store()
{
    return model::ZDUserDefault::sharedDefault();
}

bool isSwitchField(const KRField& field)
{
    return field.key() == "sw" || field.key() == "control" || field.key() == "bool";
}

// If several fields switch the data point, the last one counts.
std::optional<SwitchCommand> commandIn(const KRSchema& schema)
{
    std::optional<SwitchCommand> command;
    for (const auto& field : schema.fields) {
        if (isSwitchField(field) && field.type() == "boolean")
            command = {field.key(), true, false};
        else if (isSwitchField(field) && field.type() == "value")
            command = {field.key(), 1, 2};
    }
    return command;
}

QString switchKindIn(const KRSchema& schema)
{
    QString kind;
    for (const auto& field : schema.fields)
        if (isSwitchField(field))
            kind = field.key() == "control" ? QStringLiteral("窗帘") : QStringLiteral("开关");
    return kind;
}

Device endPointOf(const QString& appId, const QJsonValue& entry)
{
    const auto type = int(integerOf(entry["ep_type"]));
    const auto device = home::listedEndPoint(appId, entry);
    device->dpid = 1;
    device->epType = QString::number(type);
    device->desc = model::deviceNameForEpType(type);
    return device;
}

// Asks about all things at once, and joins what was found in their order. The answer is that of a failure,
// if there was one.
template <class Thing, class Ask>
void askEach(const QList<Thing>& things, Ask ask,
             std::function<void(const Devices& found, bool isWhole, const Answer& answer)> done)
{
    struct Results {
        QList<Devices> found;
        std::optional<Answer> failure{};
    };
    const auto results = std::make_shared<Results>(Results{QList<Devices>(things.size())});
    const auto answered = platform::gather(int(things.size()), [=] {
        Devices all;
        for (const auto& some : results->found)
            all += some;
        done(all, !results->failure, results->failure.value_or(Answer{.ok = true}));
    });
    for (qsizetype place = 0; place < things.size(); ++place) {
        ask(things[place], [=](const std::optional<Devices>& found, const Answer& answer) {
            if (found)
                results->found[place] = *found;
            else
                results->failure = answer;
            answered();
        });
    }
}

// What each data point gives by its schema. One that is described, but not by fields, gives nothing.
void bySchemas(const Devices& points, std::function<Devices(const Device&, const KRSchema&)> made,
               Found<Devices> done)
{
    const auto ask = [made](const Device& point, Found<Devices> told) {
        PKTapPublic::dpInfo(*point, [=](const std::optional<KRSchema>& schema, const Answer& answer) {
            if (answer.object())
                told(schema ? made(point, *schema) : Devices(), answer);
            else
                told(std::nullopt, answer);
        });
    };
    askEach(points, ask, [done](const Devices& found, bool isWhole, const Answer& answer) {
        done(isWhole ? std::optional(found) : std::nullopt, answer);
    });
}

}  // namespace

QString TapLinkage::command() const
{
    return platform::textOf(QJsonObject{{"mtap", value}});
}

QString TapLinkage::desc(const home::EPDevice& sensor) const
{
    return linkage::tapDesc(sensor.epId(), tapPoint, taps, linkageStatus);
}

const TapLinkage& tapLinkage(int taps, int linkageStatus)
{
    const auto* found = std::ranges::find_if(tapLinkages, [=](const TapLinkage& one) {
        return one.taps == taps && one.linkageStatus == linkageStatus;
    });
    Q_ASSERT(found != std::end(tapLinkages));
    return *found;
}

cloud::Mode_Content_Alert tapAlert(const home::EPDevice& sensor, int taps)
{
    return {.message = givenName(sensor) + QStringLiteral("%1击通知").arg(taps), .type = 2};
}

Groups actionsOf(const linkage::StoredLinkage& stored)
{
    Groups groups;
    for (const auto& mode : stored.rule.modes)
        PKTapPublic::groupDp(PKTapPublic::modeContentAction2device(stored.modes[mode.mode_id].actions),
                             groups);
    return groups;
}

const linkage::StoredLinkage* firstOf(const Linkages& linkages, const QString& desc)
{
    const auto found = std::ranges::find_if(linkages, [&](const linkage::StoredLinkage& one) {
        return linkage::describedAs({desc})(one.rule.desc);
    });
    return found == linkages.end() ? nullptr : &*found;
}

Groups switched(Groups actions, bool on)
{
    for (auto& group : actions) {
        for (auto& action : group.devices) {
            const auto command = platform::objectOf(action->dpCommand);
            const auto key = command.keys().value(0);
            action = (command[key].isBool() ? SwitchCommand{key, true, false} : SwitchCommand{key, 1, 2})
                         .applied(*action, on);
        }
    }
    return actions;
}

namespace {

bool switchesTheSame(const Devices& some, const Devices& others)
{
    return std::ranges::is_permutation(some, others, [](const Device& one, const Device& other) {
        return one->dpid == other->dpid && home::isSameId(one->epId(), other->epId()) &&
               home::isSameId(one->appId, other->appId);
    });
}

}  // namespace

bool isLevel(const OnAndOff& pair)
{
    return switchesTheSame(linkage::devicesOf(pair.epOpenArray), linkage::devicesOf(pair.epCloseArray));
}

Groups offHalfFor(const Groups& on, const Groups& stored)
{
    auto off = switched(on, false);
    for (auto& group : off)
        if (const auto place = linkage::placeIn(stored, group.epId);
            place >= 0 && switchesTheSame(group.devices, stored[place].devices))
            group = stored[place];
    return off;
}

Device SwitchCommand::applied(const KRDeviceInfo& point, bool switchesOn) const
{
    const auto action = std::make_shared<KRDeviceInfo>(point);
    action->dpCommand = platform::textOf(QJsonObject{{key, switchesOn ? on : off}});
    return action;
}

bool switchesOn(const KRDeviceInfo& action)
{
    const auto command = platform::objectOf(action.dpCommand);
    return !command.isEmpty() && integerOf(*command.begin()) == 1;
}

namespace PKTapPublic {

// Linkages

void createLinkageWithEpArray(const Groups& actions, const KRDeviceInfo& conditionDevice,
                              const TapLinkage& which, const Options& options, linkage::Written done)
{
    auto tapped = conditionDevice;
    tapped.dpid = tapPoint;
    tapped.dpCommand = which.command();
    linkage::Draft draft{
        .mode = {.actions = linkage::SLLinkagePublic::device2modeContentAction(linkage::devicesOf(actions))},
        .rule = {.desc = which.desc(tapped),
                 .condition = {linkage::conditionOf(tapped)},
                 .trigger_mode = "LT"},
        .ruleId = options.ruleId,
        .editor = options.editor,
        .isTipError = options.isTipError};
    if (options.isShowAlert)
        draft.mode.alerts = options.alerts.isEmpty() ? QList{tapAlert(tapped, which.taps)} : options.alerts;
    linkage::save(std::move(draft), std::move(done));
}

void readTapLinkages(const home::EPDevice& sensor, Found<Linkages> done)
{
    QStringList descs;
    for (const auto& which : tapLinkages)
        descs += which.desc(sensor);
    linkage::findLinkages(linkage::describedAs(descs), std::move(done));
}

void storeTapLinkage(const KRDeviceInfo& sensor, const TapLinkage& which, const Groups& actions,
                     const platform::Owner* editor, linkage::Written done)
{
    storeTapLinkages(sensor, {{which, actions, editor}}, std::move(done));
}

void storeTapLinkages(const KRDeviceInfo& sensor, const QList<Change>& changes, linkage::Written done)
{
    const auto store = [=](const Linkages& linkages, const Change& change) {
        const auto& [which, actions, editor] = change;
        const auto* own = firstOf(linkages, which.desc(sensor));
        Options options{.ruleId = own ? own->ruleId : 0, .editor = editor};
        Linkages withActions = linkages;
        withActions.removeIf([](const auto& one) { return actionsOf(one).isEmpty(); });
        if (own && !actionsOf(*own).isEmpty()) {
            for (const int id : own->hiddenModeIds())
                options.alerts += own->modes[id].alerts;
            options.isShowAlert = own->hasAlert();
        } else {
            options.isShowAlert = withActions.isEmpty()
                                      ? wantsAlert(sensor)
                                      : std::ranges::any_of(withActions, &linkage::StoredLinkage::hasAlert);
        }
        options.isShowAlert &= !actions.isEmpty();
        createLinkageWithEpArray(actions, sensor, which, options, done);
    };
    readTapLinkages(sensor, [=](const std::optional<Linkages>& linkages, const Answer& answer) {
        for (const auto& change : changes)
            linkages ? store(*linkages, change) : done({.answer = answer});
        if (!linkages)
            errorTip(answer);
    });
}

void deletePellikData(const home::EPDevice& sensor)
{
    linkage::findRules(linkage::tapsOf(sensor.epId(), tapPoint), [](const auto& rules, const Answer&) {
        if (rules)
            linkage::deleteRules(*rules);
    });
    store().pellik2TapForUser.clear();
    store().pellik3TapForUser.clear();
    store().pellik5TapForUser.clear();
    store().synchronize();
}

// Small things

QString phoneNum()
{
    return model::Login::atWork().user;
}

bool wantsAlert(const home::EPDevice& sensor)
{
    return store().pellikPushForUser(phoneNum(), sensor.epId());
}

QJsonValue boolJsonFor(const QString& text)
{
    return QJsonObject{{"true", true}, {"false", false}}.value(text);
}

void errorTip(const Answer& failed)
{
    cloud::say(failed);
}

// What can be switched

void appIdList(Found<QStringList> done)
{
    cloud::userSDK().search_gw(cloud::userToken(), [done](const auto& hubs, const Answer& answer) {
        if (!hubs)
            return done(std::nullopt, answer);
        QStringList appIds;
        for (const auto& hub : *hubs)
            if (!hub.app_id.isEmpty())
                appIds += hub.app_id;
        done(appIds, answer);
    });
}

void epList(Found<Devices> done)
{
    const auto ask = [](const QString& appId, Found<Devices> told) {
        cloud::ZuvoDataSDK::sharedDataSDK().listDeviceEp(appId, [=](const Answer& answer) {
            const auto entries = answer.list();
            if (!entries)
                return told(std::nullopt, answer);
            Devices targets;
            for (const QJsonValue entry : *entries)
                if (model::isTapTargetEpType(int(integerOf(entry["ep_type"]))))
                    targets += endPointOf(appId, entry);
            told(targets, answer);
        });
    };
    appIdList([=](const std::optional<QStringList>& appIds, const Answer& answer) {
        if (!appIds)
            return done(std::nullopt, answer);
        askEach(*appIds, ask, [done](const Devices& found, bool, const Answer& last) { done(found, last); });
    });
}

void parseDpNum(const KRDeviceInfo& endPoint, Found<Devices> done)
{
    const auto take = [=](const Answer& answer) {
        const auto dpIds = answer.list("dp_list");
        if (!dpIds)
            return done(std::nullopt, answer);
        Devices points;
        for (const QJsonValue dpId : *dpIds)
            points.emplace_back(std::make_shared<KRDeviceInfo>(endPoint))->dpid = int(integerOf(dpId));
        std::ranges::sort(points, {}, &KRDeviceInfo::dpid);  // the switches are numbered by their place
        done(points, answer);
    };
    cloud::ZuvoDataSDK::sharedDataSDK().listEndpointDp(endPoint.appId, endPoint.epId(), take);
}

void parseCmd(const KRDeviceInfo& point, Found<SwitchCommand> done)
{
    dpInfo(point, [done](const std::optional<KRSchema>& schema, const Answer& answer) {
        done(schema ? commandIn(*schema) : std::nullopt, answer);
    });
}

void parseSwitchDp(const KRDeviceInfo& endPoint, Found<Devices> done)
{
    const auto named = [](const Device& point, const KRSchema& schema) {
        const auto kind = switchKindIn(schema);
        point->desc = point->alias() + '(' + kind;
        return kind.isEmpty() ? Devices() : Devices{point};
    };
    parseDpNum(endPoint, [=](const std::optional<Devices>& points, const Answer& answer) {
        points ? bySchemas(*points, named, done) : done(std::nullopt, answer);
    });
}

void factoryEpDevice(const KRDeviceInfo& endPoint, Found<OnAndOff> done)
{
    const auto both = [](const Device& point, const KRSchema& schema) {
        const auto command = commandIn(schema);
        return command ? Devices{command->applied(*point, true), command->applied(*point, false)} : Devices();
    };
    const auto sort = [done](const std::optional<Devices>& actions, const Answer& answer) {
        if (!actions)
            return done(std::nullopt, answer);
        OnAndOff pair;
        for (const auto& action : *actions)
            groupDp({action}, switchesOn(*action) ? pair.epOpenArray : pair.epCloseArray);
        done(pair, answer);
    };
    parseSwitchDp(endPoint, [=](const std::optional<Devices>& points, const Answer& answer) {
        points ? bySchemas(*points, both, sort) : done(std::nullopt, answer);
    });
}

bool isExistEp(const QString& epId, const Devices& devices)
{
    return std::ranges::any_of(devices, [&](const Device& one) { return home::isSameId(one->epId(), epId); });
}

void parseEpUnion(Devices& endPoints, const Groups& stored)
{
    for (const auto& group : stored)
        if (!isExistEp(group.epId, endPoints))
            endPoints += group.devices.mid(0, 1);
}

void parseDpUnion(Devices& points, const Groups& stored)
{
    for (const auto& group : stored)
        if (!isExistEp(group.epId, points))
            points += group.devices;
}

}  // namespace PKTapPublic

}  // namespace devices::tap
