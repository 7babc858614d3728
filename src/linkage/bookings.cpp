#include "linkage/bookings.h"

#include "cloud/user/account.h"

namespace linkage {

using cloud::say;

BookingList::BookingList(const QString& epId, BookingKind kind)
    : RuleList([match = timersOf(epId, kind.actions.keys())](cloud::Found<Rules> done) {
          findRules(match, std::move(done), Reply::AlsoStored);
      }),
      kind_(std::move(kind))
{
}

Booking BookingList::at(int row) const
{
    const auto& rule = rules().at(row);
    const auto timer = Description::parse(rule.desc).value_or(Description());
    Booking booking{.ruleId = rule.rule_id,
                    .enabled = rule.property.enable && !isSpentTimer(rule.desc),
                    .isBusy = isBusy(rule.rule_id),
                    .tag = timer.tag,
                    .name = timer.name.value_or(QString()),
                    .time = timer.time};
    if (!timer.time)
        return booking;
    const auto& time = *timer.time;
    const bool repeats = !time.week.isEmpty();
    booking.clock = clockText(time.hour, time.minute);
    booking.halfOfDay = time.hour < 12 ? QStringLiteral("上午") : QStringLiteral("下午");
    booking.days = repeats ? repeatText(time.week, kind_.saysEveryDay) : dayText(time);
    booking.often = repeats ? QStringLiteral("重复") : QStringLiteral("单次");
    if (const auto action = kind_.actions.value(timer.tag); !action.isEmpty())
        booking.action = action + '(' + booking.often + ')';
    return booking;
}

void BookingList::toggle(int ruleId, Ended done)
{
    const auto* rule = ruleWithId(ruleId);
    const bool isSpent = rule && isSpentTimer(rule->desc);
    if (isSpent)
        say(timeHasPassed());
    if (!isSpent || rule->property.enable)  // by the cloud's clock it may yet run
        return RuleList::toggle(ruleId, std::move(done));
    if (changed)
        changed();  // puts back a switch that has moved with the tap
    if (done)
        platform::post(this, [done] { done(false); });
}

bool BookingList::mayAdd()
{
    if (isLoading() || state() != Loaded) {
        say(QStringLiteral("正在加载%1，请稍后再试").arg(kind_.noun));
        if (!isLoading())
            load();
        return false;
    }
    if (size() >= kind_.limit)
        say(QStringLiteral("%1最多只能添加%2条").arg(kind_.noun).arg(kind_.limit));
    return size() < kind_.limit;
}

void saveBooking(const home::KRDeviceInfo& device, const BookingDraft& booking, Written done)
{
    const Description timer{.kind = Description::Timer,
                            .epId = device.epId(),
                            .tag = booking.tag,
                            .name = booking.name,
                            .time = booking.time};
    const auto desc = timer.text();
    if (desc.isEmpty()) {
        return platform::post([done, refusal = cloud::Answer::failure(QStringLiteral("名称不能包含“#”"))] {
            if (done)
                done({.answer = refusal});
            say(refusal);
        });
    }
    Devices actions;
    if (!booking.command.isEmpty()) {
        actions += std::make_shared<home::KRDeviceInfo>(device);
        actions[0]->dpid = booking.dpId;
        actions[0]->dpCommand = booking.command;
    }
    SLLinkagePublic::createLinkageWithActionArray(actions, {timerDevice(booking.time)},
                                                  {.desc = desc,
                                                   .ruleId = booking.ruleId,
                                                   .editor = booking.editor,
                                                   .isShowAlert = !booking.alert.isEmpty(),
                                                   .message = booking.alert,
                                                   .extraInfo = timeInfoExtras(device)},
                                                  std::move(done));
}

}  // namespace linkage
