#include "linkage/upkeep.h"

#include "cloud/user/account.h"
#include "linkage/relocation.h"
#include "linkage/rules.h"
#include "linkage/turn.h"

#include "cloud/data/datasdk.h"
#include "home/datacache.h"
#include "home/notices.h"
#include "model/preference.h"
#include "platform/notifications.h"
#include "platform/reset.h"
#include "platform/timeofday.h"

namespace linkage {

using cloud::Answer;
using cloud::userSDK;
using cloud::userToken;
using platform::Answered;
using namespace std::chrono_literals;
using platform::Ms;

namespace {

// What is left to do for an end point that was added, a hub that was deleted or has another access id, a rule
// whose time had passed, or a service that was renewed.
struct Job {
    qint64 since = 0;
    QString hub{};           // the id of the hub that the end point was added to
    bool isOfHub = false;    // instead, that hub has got another access id
    QString accessId{};      // which is this
    QString name{};          // and maybe this name
    bool isSeen = false;     // the cloud has seen the end point at that hub
    bool isInRules = false;  // the user's rules name that hub; the services may not yet

    static platform::Fields<Job> fields()
    {
        return {{"since", &Job::since},        {"hub", &Job::hub},   {"isOfHub", &Job::isOfHub},
                {"accessId", &Job::accessId},  {"name", &Job::name}, {"isSeen", &Job::isSeen},
                {"isInRules", &Job::isInRules}};
    }
};
using Jobs = QMap<QString, Job>;

// By user, then by the end point's id or the hub's (former) access id, both in lower case, or the rule's or
// service's.
const model::MapPreference addedEndPoints{"addedEndPoints"}, deletedHubs{"deletedHubs"},
    spentRules{"spentRules"}, renewedServices{"renewedServices"};

Jobs jobsOf(const QString& user, const model::MapPreference& list)
{
    Jobs jobs;
    const auto stored = list.entry({user}).toObject();
    for (auto job = stored.begin(); job != stored.end(); ++job)
        jobs[job.key()] = platform::fromJson<Job>(job.value());
    return jobs;
}

constexpr qint64 longestWay = 24 * 3600;          // seconds until an unseen end point counts as gone
constexpr qint64 longestSaving = 30;              // seconds in which a page may tell the cloud itself
constexpr qint64 longestSilence = 600;            // and in which the cloud may take a lost hub for on line
constexpr Ms firstPause = 3s, longestPause = 1h;  // a hub needs a moment to tell the cloud what it has

qint64 present()
{
    return platform::timeOfDay().toSecsSinceEpoch();
}

bool ranBeforeYesterday(const CronTime& time)
{
    return time.runsOnce() && time.date() < SLLinkagePublic::todayDate().date().addDays(-1);
}

Answered<cloud::Found<QList<cloud::GatewayBinding>>> listedHubs()
{
    return answered(
        [](cloud::Found<QList<cloud::GatewayBinding>> done) { userSDK().search_gw(userToken(), done); });
}

// Where each device is. A hub that it has left may go on listing it, so the entry that is on line counts.
NewHubs hubsOf(const home::Devices& devices)
{
    NewHubs hubs;
    for (const auto& device : devices) {
        const auto mayBeRight = [&](const auto& other) {
            return other != device && model::isSameId(other->epId(), device->epId()) &&
                   (other->online || !device->online);
        };
        if (std::ranges::none_of(devices, mayBeRight))
            hubs[device->epId().toLower()] = device->appId;
    }
    return hubs;
}

Answered<Ended> switchedOff(const Rules& timers)
{
    return answered([=](Ended done) {
        QList<cloud::Mode_Content_Rule> changes;
        for (const auto& timer : timers)
            changes.append({.rule_id = timer.rule_id, .desc = timer.desc, .property = {false}});
        if (changes.isEmpty())
            return done(true);
        userSDK().rule_property_modify(userToken(), changes,
                                       [=](const Answer& answer) { done(answer.isConfirmed()); });
    });
}

// One try at all that is left.
class Round : public std::enable_shared_from_this<Round> {
public:
    Round(Turn turn, bool looksForSpent)
        : turn_(std::move(turn)),
          looksForSpent_(looksForSpent),
          user_(model::Login::atWork().user),
          added_(jobsOf(user_, addedEndPoints)),
          deleted_(jobsOf(user_, deletedHubs)),
          spent_(jobsOf(user_, spentRules)),
          renewed_(jobsOf(user_, renewedServices))
    {
    }

    Flow<bool> run()
    {
        bool isWell =
            co_await forAll<QString>(spent_.keys(), [this](const auto& ruleId) { return endSpent(ruleId); });
        if (!added_.isEmpty() || !deleted_.isEmpty()) {
            const auto [hubs, answer] = co_await listedHubs();
            if (!hubs || answer.isStored)
                co_return false;
            listed_ = *hubs;
            isWell &= co_await tellAccessIds();
            takeHubs();
            isWell &= co_await moveEndPoints();
        }
        if (!renewed_.isEmpty())
            isWell &= co_await moveRenewed();
        if (!looksForSpent_ && deleted_.isEmpty())
            co_return isWell;

        const auto [timers, answer] =
            co_await answered([](cloud::Found<Rules> done) { findRules(isTimer, done); });
        if (!timers)
            co_return false;
        Rules over, others;
        for (const auto& timer : *timers)
            if (timer.property.enable)
                (isOver(timer) ? over : others) += timer;
        // At once: the user may soon give one a new time.
        isWell &= co_await switchedOff(over);
        if (deleted_.isEmpty())
            co_return isWell;

        isWell &= co_await forAll<cloud::Rule_With_Mode>(
            others, [this](const auto& timer) { return endOrphan(timer); });
        // A timer was left on if its device has moved to another hub, which it will soon name. It may have to
        // be looked at again, so the jobs stay until all has gone well.
        for (const auto& accessId : deleted_.keys())
            if (isWell)
                forget(deletedHubs, deleted_, accessId);
        co_return isWell;
    }

private:
    // Unless it has got another time since.
    Flow<bool> endSpent(QString ruleId)
    {
        const auto [rule, answer] = co_await answered([=](cloud::Found<cloud::Rule_Content> done) {
            userSDK().rule_query(userToken(), ruleId.toInt(), done);
        });
        bool ok = rule ? !answer.isStored : answer.isRefused();
        if (rule && ok && isSpent(*rule)) {
            const Rules spent{{.rule_id = ruleId.toInt(), .desc = rule->desc}};
            ok = co_await switchedOff(spent);
        }
        if (ok)
            forget(spentRules, spent_, ruleId);
        co_return ok;
    }

    // A service whose rule can't be read at all is left as it is after a day.
    Flow<bool> moveRenewed()
    {
        const auto [devices, answer] = co_await answered(
            [](cloud::Found<home::Devices> done) { home::KRDataCache::sharedInstance().endpoint_all(done); });
        const bool areKnown = devices && !answer.isStored;
        const bool ok =
            areKnown && co_await answered([&](Ended done) { moveServices(hubsOf(*devices), done); });
        for (const auto& billingId : renewed_.keys())
            if (ok || present() - renewed_[billingId].since > longestWay)
                forget(renewedServices, renewed_, billingId);
        co_return ok;
    }

    // The page that sets a hub's password tells the cloud the new access id, and after a failure its user may
    // save again. If the cloud still doesn't know it then, the hub would stay off line for good.
    Flow<bool> tellAccessIds()
    {
        bool isWell = true;
        for (auto& hub : listed_) {
            const auto id = hub.app_id.toLower();
            const auto job = added_.value(id);
            const qint64 age = present() - job.since;
            if (job.accessId.isEmpty() || age < longestSaving)
                continue;
            if (hub.status) {
                if (age > longestSilence)  // another phone has given it its former access id again
                    forget(addedEndPoints, added_, id);
                continue;
            }
            const cloud::GatewayBinding known{job.accessId, hub.gw_id,
                                              job.name.isEmpty() ? hub.gw_alias : job.name};
            const auto answer = co_await answered(
                [&](cloud::Done done) { userSDK().update_gw(userToken(), {{hub.app_id, known}}, done); });
            isWell &= answer.isAccepted();
            if (answer.isAccepted()) {
                hub = known;
                platform::notify(
                    {.name = home::hubPasswordChanged, .object = {}, .info = {}, .sender = this});
            }
        }
        co_return isWell;
    }

    // A job ends when its hub has left the account, or has come back to it.
    void takeHubs()
    {
        for (const auto& hub : std::as_const(listed_)) {
            if (hub.app_id.isEmpty())
                continue;
            forget(deletedHubs, deleted_, hub.app_id.toLower());
            for (const auto& id : added_.keys()) {
                if (!model::isSameId(hub.gw_id, added_[id].hub))
                    continue;
                if (!added_[id].isOfHub)
                    endPointsOf_[hub.app_id] += id;
                else if (!added_.contains(hub.app_id.toLower()))  // else the hub has a later access id
                    hubs_[id] = hub.app_id;
            }
        }
        QStringList placed;
        for (const auto& epIds : endPointsOf_)
            placed += epIds;
        for (const auto& epId : added_.keys())
            if (!placed.contains(epId) && !added_[epId].isOfHub)
                forget(addedEndPoints, added_, epId);
    }

    Flow<bool> moveEndPoints()
    {
        bool isWell = co_await forAll<QString>(
            endPointsOf_.keys(), [this](const auto& accessId) { return findEndPoints(accessId); });
        // The cloud may hear of a hub's new access id only when the user adds the hub anew.
        for (const auto& id : added_.keys())
            isWell &= !added_[id].isOfHub || hubs_.contains(id) || present() - added_[id].since > longestWay;
        if (hubs_.isEmpty())
            co_return isWell;
        for (const auto& id : hubs_.keys()) {
            if (added_[id].isOfHub)
                noteAccessId(id, added_[id].hub, hubs_[id]);
            else
                noteSeen(id, added_[id].hub, hubs_[id]);
        }

        // A rule that can't be read or written holds up no service.
        auto notInRules = hubs_;
        notInRules.removeIf([this](const auto& entry) { return added_[entry.key()].isInRules; });
        const bool areRulesMoved =
            notInRules.isEmpty() || co_await answered([&](Ended done) { moveRules(notInRules, done); });
        for (const auto& epId : hubs_.keys())
            if (areRulesMoved)
                mark(epId, &Job::isInRules);
        const bool areServicesMoved = co_await answered([this](Ended done) { moveServices(hubs_, done); });
        const bool isDone = areRulesMoved && areServicesMoved;
        for (const auto& epId : hubs_.keys())
            if (isDone)
                forget(addedEndPoints, added_, epId);
        isWell &= isDone;
        co_return isWell;
    }

    Flow<bool> findEndPoints(QString accessId)
    {
        const auto answer = co_await answered(
            [=](cloud::Done done) { cloud::ZuvoDataSDK::sharedDataSDK().listDeviceEp(accessId, done); });
        const auto list = answer.isStored ? std::nullopt : answer.list();
        if (!list)
            co_return false;
        bool areSettled = true;
        for (const auto& epId : endPointsOf_[accessId])
            areSettled &= takeEndPoint(epId, accessId, *list);
        co_return areSettled;
    }

    // An end point that the cloud hasn't seen at its new hub may still be on its way there. A hub that is
    // dead lists it for good, even if another phone has added it to another hub since.
    bool takeEndPoint(const QString& epId, const QString& accessId, const QJsonArray& listed)
    {
        const auto found = std::ranges::find_if(
            listed, [&](const QJsonValue& one) { return model::isSameId(one["ep_id"].toString(), epId); });
        const auto known = cachedDevice(epId);
        if (found != listed.end()) {
            mark(epId, &Job::isSeen);
            const bool isElsewhere = known && known->online && !model::isSameId(known->appId, accessId) &&
                                     !platform::boolOf(QJsonValue(*found)["ep_status"]["online"]);
            if (!isElsewhere)
                hubs_[epId] = accessId;
            return !isElsewhere;
        }
        const bool isGone = added_[epId].isSeen || present() - added_[epId].since > longestWay;
        if (isGone)
            forget(addedEndPoints, added_, epId);
        return isGone;
    }

    static bool isTimer(const QString& desc)
    {
        const auto read = Description::parse(desc);
        return read && read->kind == Description::Timer;
    }

    bool isOver(const cloud::Rule_With_Mode& timer) const
    {
        const auto time = Description::parse(timer.desc)->time;
        return looksForSpent_ && time && ranBeforeYesterday(*time);
    }

    Flow<bool> endOrphan(cloud::Rule_With_Mode timer)
    {
        const auto [read, answer] =
            co_await answered([=](cloud::Found<StoredLinkage> done) { readLinkage(timer.rule_id, done); });
        const Rules orphan{timer};
        co_return read && (!namesDeletedHub(*read) || co_await switchedOff(orphan));
    }

    // Devices that have moved to another hub don't count: their timers will soon name that one.
    bool namesDeletedHub(const StoredLinkage& timer) const
    {
        const auto isGone = [this](const QString& accessId, const QString& epId) {
            return deleted_.contains(accessId.toLower()) && !added_.contains(epId.toLower());
        };
        for (const auto& mode : timer.modes) {
            for (const auto& action : mode.actions)
                if (isGone(action.dest.access_id, action.dest.ep_id))
                    return true;
            for (const auto& alert : mode.alerts)
                if (const auto info = parseTimeInfo(platform::textOf(alert.extras["timeInfo"]));
                    isGone(info.appId, info.epId))
                    return true;
        }
        return false;
    }

    // The list of jobs. One that was replaced meanwhile stays.

    bool isListed(const model::MapPreference& list, const Jobs& jobs, const QString& id) const
    {
        const auto listed = platform::fromJson<Job>(list.entry({user_, id}));
        return jobs.contains(id) && listed.since == jobs[id].since && listed.hub == jobs[id].hub &&
               listed.accessId == jobs[id].accessId;
    }

    void mark(const QString& epId, bool Job::* what)
    {
        added_[epId].*what = true;
        if (isListed(addedEndPoints, added_, epId))
            addedEndPoints.setEntry({user_, epId}, platform::toJson(added_[epId]));
    }

    void forget(const model::MapPreference& list, Jobs& jobs, const QString& id)
    {
        if (isListed(list, jobs, id))
            list.setEntry({user_, id}, QJsonValue::Undefined);
        jobs.remove(id);
    }

    const Turn turn_;
    const bool looksForSpent_;
    const QString user_;
    Jobs added_, deleted_, spent_, renewed_;
    QList<cloud::GatewayBinding> listed_;     // the user's hubs
    QMap<QString, QStringList> endPointsOf_;  // those that were added, by the hub's access id
    NewHubs hubs_;
};

class Upkeep : public platform::Owner {
public:
    static Upkeep& shared()
    {
        static Upkeep upkeep;
        return upkeep;
    }

    void lookForSpent() { looksForSpent_ = true; }

    // Replaces a round that was to follow later.
    void goOn(Ms delay = 0ms)
    {
        pause_ = firstPause;
        schedule(delay);
    }

private:
    Upkeep()
    {
        platform::atReset([this] {
            platform::cancelAll(this);
            looksForSpent_ = false;
        });
        hubAdded_ = platform::observe(home::hubAdded, [this](const auto&) { goOn(firstPause); });
        hubTold_ = platform::observe(home::hubPasswordChanged, [this](const platform::Notice& notice) {
            if (!notice.sender)  // else a round has told it, and none may set off the next
                goOn();
        });
    }

    void schedule(Ms delay)
    {
        platform::cancelAll(this);
        platform::after(this, delay, [this] { run(); });
    }

    void run()
    {
        if (userToken().isEmpty())
            return;
        takeTurn("upkeep", [this](Turn turn) {
            const bool looksForSpent = std::exchange(looksForSpent_, false);
            const auto ended = [=, this](bool ok) {
                if (ok || !model::Login::atWork().isPresent())
                    return;
                looksForSpent_ |= looksForSpent;
                schedule(pause_);
                pause_ = std::min(2 * pause_, longestPause);
            };
            std::make_shared<Round>(std::move(turn), looksForSpent)->run().then(ended);
        });
    }

    bool looksForSpent_ = false;
    Ms pause_ = firstPause;
    platform::Registration hubAdded_;  // what names it may have waited for that
    platform::Registration hubTold_;   // its alarms are dead until they name its new access id
};

}  // namespace

void beginUpkeep()
{
    Upkeep::shared().lookForSpent();
    Upkeep::shared().goOn();
}

void endPointAdded(const QString& epId, const QString& gwId)
{
    noteAdded(epId, gwId);
    addedEndPoints.setEntry({model::Login::atWork().user, epId.toLower()},
                            platform::toJson(Job{present(), gwId}));
    Upkeep::shared().goOn(firstPause);
}

void hubChanged(const QString& formerAccessId, const Gateway& hub)
{
    if (formerAccessId.isEmpty() || hub.gwAppId.isEmpty())  // else what names no hub would get this one
        return;
    const QString user = model::Login::atWork().user;
    // After an earlier change, the cloud and the rules may know it by that one's access id.
    QStringList formers{formerAccessId};
    const auto jobs = jobsOf(user, addedEndPoints);
    for (auto job = jobs.begin(); job != jobs.end(); ++job)
        if (job->isOfHub && model::isSameId(job->hub, hub.gwId))
            formers << job.key() << job->accessId;
    formers.removeAll(QString());
    const auto change = platform::toJson(Job{present(), hub.gwId, true, hub.gwAppId, hub.gwAlias()});
    for (const auto& former : std::as_const(formers))
        addedEndPoints.setEntry({user, former.toLower()}, change);
    // It may have got one again that it had before.
    addedEndPoints.setEntry({user, hub.gwAppId.toLower()}, QJsonValue::Undefined);
    Upkeep::shared().goOn(firstPause);
}

void serviceRenewed(const QString& billingId)
{
    renewedServices.setEntry({model::Login::atWork().user, billingId}, platform::toJson(Job{present()}));
    Upkeep::shared().goOn();
}

void switchOffSpentRule(int ruleId)
{
    spentRules.setEntry({model::Login::atWork().user, QString::number(ruleId)},
                        platform::toJson(Job{present()}));
    Upkeep::shared().goOn(firstPause);
}

// The job is noted before the request, since the answer may be lost, and again after it: a round in between
// may have found the hub in the account, and dropped the job. A hub that is no longer in the account counts
// as deleted; the cloud would refuse to delete it.
static Flow<bool> deletion(std::shared_ptr<home::ZuvoModel> hub)
{
    const auto note = [user = model::Login::atWork().user, accessId = hub->appId.toLower()] {
        deletedHubs.setEntry({user, accessId}, platform::toJson(Job{present()}));
    };
    note();
    const auto [hubs, answer] = co_await listedHubs();
    const bool isGone = hubs && !answer.isStored &&
                        std::ranges::count(*hubs, hub->appId, &cloud::GatewayBinding::app_id) == 0;
    const bool ok = isGone || co_await answered([=](Ended done) { hub->remoteDelete(done); });
    note();
    Upkeep::shared().goOn();
    co_return ok;
}

void deleteHub(const home::ZuvoModel& hub, std::function<void(bool ok)> done)
{
    deletion(home::ZuvoModel::zuvoWithDevice(hub)).then(std::move(done));
}

}  // namespace linkage
