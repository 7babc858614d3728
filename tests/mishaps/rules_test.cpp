#include "linkage/bookings.h"
#include "linkage/builder.h"
#include "linkage/noticeswitch.h"
#include "platform/http.h"
#include "support/rulecloud.h"

#include <QRandomGenerator>

// Users make, change and delete rules of every kind side by side, and try again when they are told of a
// failure, while the cloud refuses requests and its answers come late, broken or never. Afterwards every rule
// and every mode is accounted for.
using namespace linkage;
using platform::integerOf;

namespace {

constexpr int runs = RUNS, triesOfAStep = 3;
constexpr int movieScene = 6;

// The life of one thing of the user's. Each version of it sends another "light" to the lamp.
struct Life : platform::Owner {
    enum Step { Make, Change, Delete };
    using Told = std::function<void(bool ok)>;

    Match match;
    int rules = 1;  // that it consists of
    bool hasVersions = true;
    std::function<void(Life&, Told)> write;
    std::function<void(Life&, Told)> remove = [](Life& life, Told told) {
        deleteRuleWithId(life.ruleId, [told](bool ok, const auto&) { told(ok); });
    };

    int lastStep = Make, step = Make, tries = 0, version = 0;
    int ruleId = 0;
    bool ok = false, isOver = false;

    QString command() const { return platform::textOf(QJsonObject{{"light", version}}); }
    Written taking(Told told)
    {
        return [this, told](const Saved& saved) {
            if (saved.ok)
                ruleId = saved.ruleId;
            told(saved.ok);
        };
    }
    void go()
    {
        ++version;
        (step == Delete ? remove : write)(*this, [this, asked = version](bool succeeded) {
            ASSERT_TRUE(asked == version && !isOver) << "answered twice";
            ok = succeeded;
            isOver = ok ? step == lastStep : ++tries == triesOfAStep;
            if (ok && !isOver)
                ++step, tries = 0;
            if (!isOver)
                go();
        });
    }
};

struct Mishaps : RuleCloud {
    enum Kind { Notices, Timer, TimedPush, Tap, Named, Built, Kinds };

    std::unique_ptr<Life> lifeOf(int kind, int seed)
    {
        auto life = std::make_unique<Life>();
        const auto name = QString("%1-%2").arg(kind).arg(seed);
        if (kind == Notices) {
            const auto notices =
                std::make_shared<NoticeSwitch>(lamp, QList<NoticeRule>{{.dpId = 1}, {.dpId = 2}});
            life->match = noticesOf(lamp->epId());
            life->rules = 2;
            life->hasVersions = false;
            life->write = [notices](Life&, Life::Told told) { notices->turn(true, told); };
            life->remove = [notices](Life&, Life::Told told) { notices->turn(false, told); };
        } else if (kind == Timer || kind == TimedPush) {
            const auto tag = kind == Timer ? tags::on : tags::push;
            life->match = timersOf(lamp->epId(), {tag});
            life->write = [=, this](Life& it, Life::Told told) {
                saveBooking(*lamp,
                            {tag, name, CronTime::at(7, it.version, workdays), 2, it.command(),
                             kind == TimedPush ? name : "", it.ruleId, &it},
                            it.taking(told));
            };
        } else if (kind == Tap) {
            life->match = tapsOf(lamp->epId(), 1);
            life->write = [=, this](Life& it, Life::Told told) {
                save({.mode = {.actions = {dimming(it)}},
                      .rule = {.desc = tapDesc(lamp->epId(), 1, 2, 1)},
                      .ruleId = it.ruleId},
                     it.taking(told));
            };
        } else if (kind == Named) {
            life->match = describedAs({name});
            life->write = [=, this](Life& it, Life::Told told) { writeNamed(name, it, told); };
        } else {
            life->match = describedAs({name});
            life->hasVersions = false;
            life->write = [=, this](Life& it, Life::Told told) {
                if (it.step == Life::Change)
                    return platform::post([told] { told(true); });  // such a one can't be changed
                LKCreater::createNamed({.device = lamp, .conditions = {{"{}", 1}}, .desc = name},
                                       it.taking(told));
            };
        }
        return life;
    }

    cloud::Mode_Content_Action dimming(const Life& life) const
    {
        return {.cmd = life.command(), .dest = {lamp->appId, lamp->epId(), 2}};
    }

    void writeNamed(const QString& name, Life& life, const Life::Told& told)
    {
        const auto store = [&life, told, this](Draft draft) {
            draft.mode.actions = {dimming(life)};
            draft.rule.trigger_mode = life.command();
            draft.editor = &life;
            save(draft, life.taking(told));
        };
        if (life.step == Life::Make)
            return store({.rule = {.desc = name, .modes = {{movieScene}}}, .source = sources::user});
        readLinkage(life.ruleId,
                    [=](const auto& stored, const auto&) { stored ? store(draftOf(*stored)) : told(false); });
    }

    // Until nothing is under way. When only answers are awaited that will never come, their time runs out.
    void runOut()
    {
        int held = 0;
        const auto isCalm = [&] {
            const auto requests = home.call("requests").toArray();
            for (const QJsonValue request : requests) {
                log += request;
                held += request["fault"]["hold"].toBool();
            }
            wait(0ms);
            const int underWay = platform::requestsUnderWay();
            return requests.isEmpty() && (underWay == 0 || underWay == held);
        };
        const auto hasEnded = [&] {
            // An answer is told a turn after its request has ended; what follows is logged a turn later.
            isCalm();
            if (!isCalm() || !isCalm() || !isCalm())
                return false;
            if (platform::requestsUnderWay() == 0)
                return true;
            held = 0;
            wait(11s);
            return false;
        };
        for (qsizetype seen = -1; !until(hasEnded); seen = log.size())
            ASSERT_GT(log.size(), seen) << "nothing moves any more";
    }

    static bool isLost(const QJsonValue& request)
    {
        const auto fault = request["fault"].toObject();
        return !fault.isEmpty() && !fault.contains("delay") && fault["status"] != 200;
    }
    static QList<int> idsIn(const QJsonValue& list, const char* key)
    {
        QList<int> ids;
        for (const QJsonValue entry : platform::arrayOf(list))
            ids += int(integerOf(entry[key]));
        return ids;
    }

    // The modes that may be left over: a reply about them or their rule was lost, or their deletion failed.
    QSet<int> excused() const
    {
        QList<int> modes;
        QMap<int, QList<int>> everRunBy;
        for (const QJsonValue request : log) {
            const auto fields = request["fields"], reply = request["reply"];
            const auto named = idsIn(platform::objectOf(fields["rule_content"])["modes"], "mode_id");
            auto ruleIds = idsIn(fields["rule_list"], "rule_id");
            if (!named.isEmpty())
                ruleIds += int(integerOf(fields["rule_id"]) + integerOf(reply["rule_id"]));
            if (isLost(request)) {
                modes += named + QList{int(integerOf(reply["mode_id"]))};
                for (const int ruleId : ruleIds)
                    modes += everRunBy[ruleId];
            }
            if (!named.isEmpty() && !request["fault"].toObject().contains("status"))
                everRunBy[ruleIds.last()] += named;
            if (request["fault"].toObject().contains("status"))
                modes += idsIn(fields["mode_list"], "mode_id");
        }
        return {modes.begin(), modes.end()};
    }

    static bool isNamed(const cloud::Rule_With_Mode& rule)
    {
        return rule.desc.startsWith(QString::number(Named));
    }
    void expectAsTold(const Life& life, Rules its)
    {
        its.removeIf([&](const auto& rule) { return !life.match(rule.desc); });
        EXPECT_LE(its.size(), life.rules) << "doubled";
        EXPECT_FALSE(its.size() == 2 && its[0].desc == its[1].desc) << "doubled";
        if (life.ok || life.step == Life::Change)
            EXPECT_EQ(its.size(), life.step == Life::Delete ? 0 : life.rules);
        else if (life.rules == 1 && std::none_of(log.begin(), log.end(), isLost))
            EXPECT_EQ(its.size(), life.step == Life::Make ? 0 : 1) << "what was refused has changed nothing";
        if (!life.hasVersions || its.size() != 1)
            return;
        const auto stored = read(its[0].rule_id);
        const auto command = stored.actions().value(0)->dpCommand;
        if (life.ok)
            EXPECT_EQ(command, life.command());
        if (life.step == Life::Change && isNamed(its[0]))
            EXPECT_EQ(command, stored.rule.trigger_mode) << "half changed";
    }

    QList<int> modeIds()
    {
        const auto list = answerTo([&](auto done) {
            user.mode_list(preferences.userToken(),
                           [done](const auto&, const auto& answer) { done(answer); });
        });
        return idsIn(list.json, "mode_id");
    }

    // Answers how many modes were left over, and clears the cloud for the next run.
    int account(const std::vector<std::unique_ptr<Life>>& lives)
    {
        auto all = rules();
        const auto made = all.mid(furnishedRules.size());
        auto modes = modeIds();
        EXPECT_EQ(modes.mid(0, furnishedModes.size()), furnishedModes);
        const auto newModes = modes = modes.mid(furnishedModes.size());
        for (const auto& life : lives) {
            EXPECT_TRUE(life->isOver) << "never answered";
            expectAsTold(*life, made);
        }
        QList<int> ruleIds;
        for (const auto& rule : made) {
            ruleIds += rule.rule_id;
            const auto own = ownModesOf(rule);
            EXPECT_TRUE(own.size() == 1 && modes.removeOne(own[0]))
                << "without a mode of its own: " << rule.rule_id;
            EXPECT_EQ(rule.modes.size(), isNamed(rule) ? 2 : 1);
        }
        const auto mayStay = excused();
        for (const int id : modes)
            EXPECT_TRUE(mayStay.contains(id)) << "left over: " << id;
        user.del_rule_list(preferences.userToken(), ruleIds, {});
        user.del_mode_list(preferences.userToken(), newModes, {});
        settle();
        return int(modes.size());
    }

    const Device lamp = device("00124b0000000005");
    const Rules furnishedRules = rules();
    const QList<int> furnishedModes = modeIds();
    QJsonArray log;
};

}  // namespace

TEST_F(Mishaps, LoseAndDoubleNothing)
{
    int completed = 0, givenUp = 0, leftOver = 0;
    for (int seed = 1; seed <= runs && !HasFailure(); ++seed) {
        QRandomGenerator dice(seed);
        std::vector<std::unique_ptr<Life>> lives;
        const int first = dice.bounded(Kinds);
        for (const int kind : {first, (first + 1 + dice.bounded(Kinds - 1)) % Kinds}) {
            lives.push_back(lifeOf(kind, seed));
            lives.back()->lastStep = dice.bounded(Life::Delete + 1);
        }
        log = {};
        home.call("requests");
        home.call("mishaps", {{"seed", seed}, {"percent", 10 + dice.bounded(40)}});
        for (const auto& life : lives)
            life->go();
        runOut();
        home.call("mishaps", {{"percent", 0}});
        leftOver += account(lives);
        for (const auto& life : lives)
            ++(life->ok ? completed : givenUp);
        if (HasFailure())
            ADD_FAILURE() << "run " << seed << ": " << QJsonDocument(log).toJson().constData();
    }
    qInfo("%d completed, %d given up, %d modes left over", completed, givenUp, leftOver);
    EXPECT_GT(completed, runs);
    EXPECT_GT(givenUp, runs / 20) << "too few mishaps to show anything";
}
