#include "linkage/noticeswitch.h"

#include "cloud/user/account.h"
#include "linkage/turn.h"

namespace linkage {

using cloud::Answer;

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

    void queue()
    {
        const auto self = shared_from_this();
        takeTurn(
            "notices of " + device_.epId(), [self](Turn turn) { self->look(std::move(turn)); },
            [self] { self->end(false); });
    }

private:
    void look(Turn turn)
    {
        turn_ = std::move(turn);
        find([this](const std::optional<Rules>& found, const Rules& living, const Answer& answer) {
            if (found)
                judge(*found, living);
            else
                fail(answer);
        });
    }

    // Fresh: a stored list is the one from before the last switching.
    using Seen = std::function<void(const std::optional<Rules>& found, const Rules& living, const Answer&)>;
    void find(Seen done)
    {
        QStringList descs;
        for (const auto& rule : rules_)
            descs += rule.descFor(device_.epId());
        findRules(rules_.isEmpty() ? noticesOf(device_.epId()) : describedAs(descs),
                  [done, self = shared_from_this()](const std::optional<Rules>& found, const Answer& answer) {
                      if (!found)
                          return done(std::nullopt, {}, answer);
                      dropDeadRules(
                          *found, [done, self, found](const std::optional<Rules>& living, const Answer& its) {
                              done(living ? found : std::nullopt, living.value_or(Rules()), its);
                          });
                  });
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

    // A dead rule is replaced when the notice is switched on. Until then it does no harm.
    void judge(const Rules& found, const Rules& living)
    {
        take(found, living);
        auto unwanted = found;
        const bool startsAnew = wanted_ == false || (isStale(found) && !rules_.isEmpty());
        if (!startsAnew && wanted_)
            unwanted.removeIf([&](const auto& rule) {
                return std::ranges::count(living, rule.rule_id, &cloud::Rule_With_Mode::rule_id) > 0;
            });
        else if (!startsAnew)
            unwanted.clear();
        if (unwanted.isEmpty())
            return complete();
        deleteRules(unwanted, [=, this, self = shared_from_this()](bool ok, const Answer& answer) {
            if (!ok)
                return wanted_ ? failToWrite(answer) : end(true);
            if (startsAnew) {
                state_ = Off;
                missing_ = rules_;
            }
            complete();
        });
    }

    void complete()
    {
        if (wanted_ != true || state_ == On)
            return end(true);
        if (missing_.isEmpty())
            return fail({});
        const auto made = [this, self = shared_from_this()](const Saved& saved) {
            if (!saved.ok)
                return failToWrite(saved.answer);
            state_ = missing_.isEmpty() ? On : Off;
            complete();
        };
        RuleModeManager::createAnonymityRule(device_, missing_.takeFirst(), made);
    }

    // Unless the cloud has refused, only a further look tells what it has done.
    void failToWrite(const Answer& failure)
    {
        if (failure.isRefused())
            return fail(failure);
        find([=, this](const std::optional<Rules>& found, const Rules& living, const Answer&) {
            if (found)
                take(*found, living);
            else
                state_ = Unknown;
            fail(failure);
        });
    }

    void fail(const Answer& answer)
    {
        if (!tellsFailure_)
            return end(false);
        if (!wanted_)
            say(QStringLiteral("获取消息通知状态失败"), answer);
        else if (*wanted_)
            say(failedOn_, answer);
        else if (answer.isRefused())
            say(answer);
        else
            say(failedOff_, answer);
        end(false);
    }

    void end(bool ok)
    {
        ended_(state_, ok);
        turn_.reset();
    }

    const home::EPDevice device_;
    const QList<NoticeRule> rules_;
    const QString failedOn_, failedOff_;
    const std::optional<bool> wanted_;  // nothing: it only reads
    const bool tellsFailure_;
    QList<NoticeRule> missing_;
    State state_;
    Ended ended_;
    Turn turn_;
};

NoticeSwitch::NoticeSwitch(std::shared_ptr<const home::EPDevice> device, QList<NoticeRule> rules)
    : device_(std::move(device)), rules_(std::move(rules))
{
}

void NoticeSwitch::read()
{
    begin(std::nullopt, {});
}

// What makes it busy looks at the cloud, too.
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
    std::make_shared<Work>(*this, std::nullopt, false, ended)->queue();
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
    std::make_shared<Work>(*this, wanted, true, ended)->queue();
    if (changed)
        changed();
}

}  // namespace linkage
