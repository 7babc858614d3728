#include "linkage/noticeswitch.h"

#include "cloud/user/account.h"
#include "linkage/turn.h"
#include "platform/flow.h"

namespace linkage {

using cloud::Answer;
using platform::answered;
using platform::Flow;

// One reading or switching. Two pages may switch the same rules, so those of an end point take turns.
class NoticeSwitch::Work : public std::enable_shared_from_this<Work> {
public:
    using Ended = std::function<void(State state, bool ok)>;

    Work(const NoticeSwitch& of, std::optional<bool> wanted, bool tellsFailure, Ended ended)
        : device_(*of.device_),
          rules_(of.rules_),
          failedOn_(of.failedOn),
          failedOff_(of.failedOff),
          wanted_(wanted),
          tellsFailure_(tellsFailure),
          state_(wanted ? of.known_ : Unknown),
          ended_(std::move(ended))
    {
    }

    Flow<bool> run()
    {
        const auto turn = co_await answered([this](std::function<void(Turn)> done) {
            takeTurn("notices of " + device_.epId(), done, [done] { done({}); });
        });
        const bool ok = turn && co_await work();
        ended_(state_, ok);  // the next turn begins after that
        co_return ok;
    }

private:
    Flow<bool> work()
    {
        const auto seen = co_await look();
        if (!seen.found)
            co_return fail(seen.answer);
        take(*seen.found, seen.living);
        const auto unwanted = unwantedOf(*seen.found, seen.living);
        if (!unwanted.isEmpty()) {
            const auto [ok, answer] =
                co_await answered([&](Finished done) { deleteRules(unwanted, std::move(done)); });
            if (!ok)
                co_return !wanted_ || co_await failToWrite(answer);
            if (startsAnew(*seen.found)) {
                state_ = Off;
                missing_ = rules_;
            }
        }
        while (wanted_ == true && state_ != On) {
            if (missing_.isEmpty())
                co_return fail({});
            const auto saved = co_await answered([this](Written done) {
                RuleModeManager::createAnonymityRule(device_, missing_.takeFirst(), done);
            });
            if (!saved.ok)
                co_return co_await failToWrite(saved.answer);
            state_ = missing_.isEmpty() ? On : Off;
        }
        co_return true;
    }

    // Unless the cloud has refused, only a further look tells what it has done.
    Flow<bool> failToWrite(Answer failure)
    {
        if (!failure.isRefused()) {
            const auto seen = co_await look();
            if (seen.found)
                take(*seen.found, seen.living);
            else
                state_ = Unknown;
        }
        co_return fail(failure);
    }

    // The rules in the cloud. An earlier reply won't do: it may be from before the last switching.
    struct Seen {
        std::optional<Rules> found{};
        Rules living{};
        Answer answer{};
    };
    Flow<Seen> look()
    {
        QStringList descs;
        for (const auto& rule : rules_)
            descs += rule.descFor(device_.epId());
        const auto match = rules_.isEmpty() ? noticesOf(device_.epId()) : describedAs(descs);
        const auto [found, answer] =
            co_await answered([&](cloud::Found<Rules> done) { findRules(match, done); });
        if (!found)
            co_return Seen{.answer = answer};
        const auto [living, its] =
            co_await answered([&](cloud::Found<Rules> done) { dropDeadRules(*found, done); });
        if (!living)
            co_return Seen{.answer = its};
        co_return Seen{found, *living};
    }

    void take(const Rules& found, const Rules& living)
    {
        missing_ = rules_;
        for (const auto& rule : living)
            missing_.removeIf([&](const NoticeRule& notice) {
                return describedAs({notice.descFor(device_.epId())})(rule.desc);
            });
        state_ = !isStale(found) && !living.isEmpty() && missing_.isEmpty() ? On : Off;
    }

    static bool isStale(const Rules& found)
    {
        return std::ranges::any_of(found, [](const auto& rule) { return !rule.property.enable; });
    }
    bool startsAnew(const Rules& found) const
    {
        return wanted_ == false || (isStale(found) && !rules_.isEmpty());
    }

    // A dead rule is replaced when the notice is switched on. Until then it does no harm.
    Rules unwantedOf(Rules found, const Rules& living) const
    {
        if (startsAnew(found))
            return found;
        if (!wanted_)
            return {};
        found.removeIf([&](const auto& rule) {
            return std::ranges::count(living, rule.rule_id, &cloud::Rule_With_Mode::rule_id) > 0;
        });
        return found;
    }

    bool fail(const Answer& answer) const
    {
        if (!tellsFailure_)
            return false;
        if (!wanted_)
            say(QStringLiteral("获取消息通知状态失败"), answer);
        else if (*wanted_)
            say(failedOn_, answer);
        else if (answer.isRefused())
            say(answer);
        else
            say(failedOff_, answer);
        return false;
    }

    const home::EPDevice device_;
    const QList<NoticeRule> rules_;
    const QString failedOn_, failedOff_;
    const std::optional<bool> wanted_;  // nothing: it only reads
    const bool tellsFailure_;
    QList<NoticeRule> missing_;
    State state_;
    const Ended ended_;
};

NoticeSwitch::NoticeSwitch(std::shared_ptr<const home::EPDevice> device, QList<NoticeRule> rules)
    : device_(std::move(device)), rules_(std::move(rules))
{
}

void NoticeSwitch::read()
{
    begin(std::nullopt, {});
}

// While the switch is busy it looks at the cloud anyway, so this waits for the result.
void NoticeSwitch::readAgain(std::function<void(bool isCurrent)> done)
{
    if (isBusy_)
        return waiting_.push_back(std::move(done));
    const auto ended = [=, this, life = life()](State state, bool ok) {
        if (life.expired())
            return;
        if (isBusy_)
            return waiting_.push_back(done);
        if (std::exchange(known_, state) != state && changed)
            changed();
        done(ok);
    };
    std::make_shared<Work>(*this, std::nullopt, false, ended)->run().then({});
}

void NoticeSwitch::turn(bool on, std::function<void(bool ok)> done)
{
    begin(on, std::move(done));
}

void NoticeSwitch::toggle()
{
    begin(known_ == Unknown ? std::nullopt : std::optional(known_ == Off), {});
}

void NoticeSwitch::begin(std::optional<bool> wanted, std::function<void(bool ok)> done)
{
    if (std::exchange(isBusy_, true)) {
        if (done)
            platform::post(this, [done] { done(false); });
        return;
    }
    const auto ended = [=, this, life = life()](State state, bool ok) {
        if (life.expired())
            return;
        isBusy_ = false;
        known_ = state;
        if (changed)
            changed();
        if (done)
            done(ok);
        for (const auto& wait : std::exchange(waiting_, {}))
            wait(known_ != Unknown);
    };
    std::make_shared<Work>(*this, wanted, true, ended)->run().then({});
    if (changed)
        changed();
}

}  // namespace linkage
