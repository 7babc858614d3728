#include "devices/base/devicewatch.h"

#include "cloud/data/datasdk.h"
#include "cloud/data/error.h"
#include "home/commonhandle.h"
#include "home/hubrequest.h"
#include "platform/display.h"
#include "platform/gather.h"
#include "platform/notifications.h"
#include "platform/phone.h"

namespace devices {

using namespace std::chrono_literals;
using cloud::Answer;
using cloud::ZuvoDataSDK;

namespace {

constexpr auto firstRetry = 5s, longestRetry = 60s;
constexpr auto confirmationLimit = 10s;  // for the first report after a command
constexpr auto settlingTime = 2s;        // after each that tells something new, within the same limit
constexpr auto patience = 3s;            // with a value that isn't current
constexpr auto loadingLimit = 20s;       // for the first status, and then for the first values
constexpr auto silenceAtHome = 4s;       // of the cloud, while the page waits for them

bool isOnLine(const QJsonObject& status)
{
    return platform::boolOf(status["online"]);
}

}  // namespace

// Of a data point that can only be commanded there is nothing to read.
bool DeviceListener::drawsDataPoint(int, const QJsonObject& description)
{
    return description["dp_mode"] != "w";
}

DeviceWatch::DeviceWatch(std::shared_ptr<home::KRDeviceInfo> device, DeviceListener& listener)
    : device_(std::move(device)), listener_(listener), retryAfter_(firstRetry)
{
}

// What is known

void DeviceWatch::setDataPoints(const QJsonArray& dpIds)
{
    device_->dataPoints = dpIds;
    drawn_.emplace();
    for (const auto& dpId : dpIds)
        drawn_->append(int(platform::integerOf(dpId)));
}

bool DeviceWatch::isCurrent(int dpId) const
{
    const auto value = values_.find(dpId);
    return value != values_.end() && value->second.isCurrent();
}

bool DeviceWatch::isJustSent(int dpId) const
{
    const auto commands = commands_.find(dpId);
    return commands != commands_.end() && platform::isWaiting(commands->second.wait);
}

bool DeviceWatch::isMissingSomething() const
{
    const auto isMissing = [this](int dpId) {
        const auto value = values_.find(dpId);
        return value == values_.end() || value->second.isMissing();
    };
    return rounds_ > 0 && (!drawn_ || std::ranges::any_of(*drawn_, isMissing));
}

bool DeviceWatch::isLoading() const
{
    return platform::isWaiting(loading_) && !isIn(OffLine) && isMissingSomething();
}

bool DeviceWatch::isToReturn() const
{
    return isIn(OffLine) && drawn_ &&
           std::ranges::none_of(*drawn_, [this](int dpId) { return lacksDescription(dpId); });
}

DeviceWatch::Mark DeviceWatch::mark() const
{
    if (rounds_ == 0 || (drawn_ && drawn_->isEmpty()))
        return Mark::None;
    return isIn(OffLine) ? Mark::OffLine : isDoubtful_ ? Mark::Unknown : Mark::None;
}

QString DeviceWatch::markText() const
{
    const auto now = mark();
    return now == Mark::Unknown   ? QStringLiteral("状态未知")
           : now == Mark::OffLine ? QStringLiteral("离线")
                                  : QString();
}

void DeviceWatch::changed()
{
    const bool isMissing = isMissingSomething();
    isDoubtful_ &= isMissing;
    if (!isMissing || isIn(Closed | Asleep)) {
        platform::cancel(patience_);
    } else if (!isDoubtful_ && !platform::isWaiting(patience_)) {
        patience_ = platform::after(this, patience, [this] {
            isDoubtful_ = true;
            listener_.watchChanged();
        });
    }
    listener_.watchChanged();
}

// Gaps

void DeviceWatch::followPhone()
{
    using namespace platform::phonenotice;
    const auto hasNoNetwork = [] {
        return platform::phone().network->reachability() == platform::Reachability::None;
    };
    gaps_ = (hasNoNetwork() ? NoNetwork : 0) | (ZuvoDataSDK::sharedDataSDK().missesNotifies() ? NoBroker : 0);
    notices_.push_back(platform::observe(didEnterBackground, [this](const auto&) { setGap(Asleep, true); }));
    notices_.push_back(
        platform::observe(willEnterForeground, [this](const auto&) { setGap(Asleep, false); }));
    notices_.push_back(platform::observe(reachabilityChanged, [=, this](const auto&) {
        hasToldFailure_ = true;  // the first tries may come too early: their failure isn't told
        setGap(NoNetwork, hasNoNetwork());
    }));
}

void DeviceWatch::setGap(Gap gap, bool isOpen)
{
    gaps_ = isOpen ? gaps_ | gap : gaps_ & ~gap;
    gaps_ &= ~OffLine;  // that may have changed, too
    missChanges();
    if (isIn(Closed | Asleep) || (!isOpen && (rounds_ > 0 || gap == Asleep)))
        check();
    else
        planNextRound();
    changed();
}

void DeviceWatch::didLoseNotify()
{
    if (!isIn(NoBroker))
        return setGap(NoBroker, true);
    // What was reported since the gap began may have changed. The rest is read as seldom as before.
    for (auto& [dpId, value] : values_) {
        if (value.isCurrent())
            value.missChanges();
    }
    planNextRound();
    changed();
}

void DeviceWatch::missChanges()
{
    lastGap_ = ++now_;
    if (!isIn(OffLine))  // off line, each try leads here, and the delay must go on growing
        retryAfter_ = firstRetry;
    for (auto& [dpId, value] : values_)
        value.missChanges();
    for (auto& [dpId, commands] : commands_)
        commands.told = {};
}

// Reading

void DeviceWatch::check()
{
    const auto round = round_.next();
    platform::cancel(nextRound_);
    isRoundUnderWay_ = !isIn(Closed | Asleep);
    if (!isRoundUnderWay_)
        return;
    if (++rounds_ == 1)
        startLoading();
    device_->getStatus(platform::guard(this, round, [this](const Answer& answer) { takeStatus(answer); }));
}

void DeviceWatch::checkValues()
{
    if (++rounds_ == 1)
        startLoading();
    readList();
    checkOnLine();
}

void DeviceWatch::checkOnLine()
{
    if (isIn(Closed | Asleep))
        return;
    device_->getStatus(platform::guard(this, [this](const Answer& answer) {
        const auto status = answer.object();
        if (!status || answer.isStored || isIn(Closed | Asleep))
            return;
        const bool wasOffLine = isIn(OffLine);
        setOnLine(isOnLine(*status));
        wasOffLine && !isIn(OffLine) && !isRoundUnderWay_ ? readList() : planNextRound();
    }));
    for (const auto& [dpId, value] : values_) {
        if (value.isGivenUp())
            readPoint(dpId);
    }
    remember();
}

// Values that were given up are read along with the status. Most pages ask for that each minute; this timer
// does it where no page asks.
void DeviceWatch::remember()
{
    platform::cancel(reminder_);
    if (std::ranges::any_of(values_, [](const auto& point) { return point.second.isGivenUp(); }))
        reminder_ = platform::after(this, longestRetry + firstRetry, [this] { checkOnLine(); });
}

void DeviceWatch::takeStatus(const Answer& answer)
{
    const auto status = answer.object();
    isDoubtful_ |= isLoading() && (!status || answer.isStored);  // the page shows its defaults, or old values
    if (!status) {
        if (isMissingSomething())
            tellFailure(answer);
        return endRound();
    }
    if (!answer.isStored)
        setOnLine(isOnLine(*status));
    else if (!hasStatus_ && isOnLine(*status))  // else it may be back by now
        listener_.deviceStatusFetched(true);
    isMissingSomething() && !isToReturn() ? readList() : endRound();
}

void DeviceWatch::setOnLine(bool online)
{
    hasStatus_ = true;
    if (!online || isIn(OffLine)) {
        gaps_ = online ? gaps_ & ~OffLine : gaps_ | OffLine;
        missChanges();
        if (online)  // what the page shows is from before
            startLoading();
    }
    listener_.deviceStatusFetched(online);
    changed();
}

void DeviceWatch::startLoading()
{
    platform::cancel(loading_);
    loading_ = platform::after(this, loadingLimit, [this] {
        isDoubtful_ = true;
        changed();
    });
    awaitAnswer(silenceAtHome);
}

// A hub at home obeys also while the cloud is silent, so the page doesn't wait any longer once the hub is
// heard. That may be late: after the application's start, or when the phone has just joined the Wi-Fi.
void DeviceWatch::awaitAnswer(platform::Ms limit)
{
    platform::cancel(silence_);
    silence_ = platform::after(this, limit, [this] {
        if (!isLoading())
            return;
        isDoubtful_ = true;
        if (home::KRCommonHandle::localBroadcastWithGwId(device_->gwId))
            platform::cancel(loading_);
        else
            awaitAnswer(1s);
        changed();
    });
}

void DeviceWatch::readList()
{
    isRoundUnderWay_ = true;
    if (isLoading())
        startLoading();
    if (drawn_)
        return readValues();
    const auto take = [this](const std::optional<QJsonArray>& dataPoints) {
        if (!dataPoints) {
            if (!hasToldFailure_)
                platform::Display::shared().toast(QStringLiteral("获取信息失败"));
            return endRound();
        }
        setDataPoints(*dataPoints);
        readValues();
        listener_.dataPointsFetched(*dataPoints);
    };
    device_->dpList(platform::guard(this, round_.current(), take));
}

void DeviceWatch::readValues()
{
    // While the device is off line there are no new values. Only data points are read whose description the
    // page needs and doesn't have yet.
    const auto isToRead = [this](int dpId) {
        const auto& value = values_[dpId];
        return isIn(OffLine) ? lacksDescription(dpId) : value.isMissing() && !isJustSent(dpId);
    };
    QList<int> missing;
    std::ranges::copy_if(*drawn_, std::back_inserter(missing), isToRead);
    if (missing.isEmpty())
        return endRound();
    const auto witness = witnessFor(missing);
    const auto isAnswering = std::make_shared<bool>();
    const auto readAll = platform::guard(this, round_.current(), [=, this] {
        *isAnswering |= std::ranges::any_of(missing, [this](int dpId) { return values_[dpId].isAnswered(); });
        for (const int dpId : missing)
            if (*isAnswering)
                values_[dpId].countRefusal();
        const auto good =
            std::ranges::count_if(*drawn_, [this](int dpId) { return values_[dpId].hasValue(); });
        endRound();
        listener_.lastDataFetched(int(good), int(drawn_->size() - good));
    });
    const auto answered = platform::gather(int(missing.size()) + witness.has_value(), readAll);
    for (const int dpId : missing) {
        listener_.lastDataWillFetchedForDataPoint(dpId);
        read(dpId, answered);
    }
    if (witness) {
        const auto take = [=](const Answer& answer) {
            *isAnswering = answer.isAccepted() && !answer.isStored;
            answered();
        };
        device_->lastDataFromDP(*witness, platform::guard(this, take), false);
    }
}

// Where only refused values are left to be read, another one tells whether the cloud answers for the device.
std::optional<int> DeviceWatch::witnessFor(const QList<int>& missing) const
{
    if (!std::ranges::all_of(missing, [this](int dpId) { return values_.at(dpId).isRefused(); }))
        return {};
    const auto isKnown = [this](int dpId) {
        const auto& value = values_.at(dpId);
        return !value.isMissing() && !value.isGivenUp();
    };
    const auto witness = std::ranges::find_if(*drawn_, isKnown);
    return witness == drawn_->end() ? std::nullopt : std::optional(*witness);
}

void DeviceWatch::endRound()
{
    isRoundUnderWay_ = false;
    platform::cancel(loading_);
    if (std::exchange(mayBeBack_, false))
        checkIfBack();
    planNextRound();
    remember();
    changed();
}

void DeviceWatch::planNextRound()
{
    if (!isMissingSomething()) {
        platform::cancel(nextRound_);
        hasToldFailure_ = false;
        retryAfter_ = firstRetry;
        return;
    }
    if (isRoundUnderWay_ || isIn(Closed | Asleep) || platform::isWaiting(nextRound_))
        return;
    hasToldFailure_ = true;
    nextRound_ = platform::after(this, isToReturn() ? longestRetry : retryAfter_, [this] { check(); });
    retryAfter_ = std::min<platform::Ms>(2 * retryAfter_, longestRetry);
}

void DeviceWatch::readPoint(int dpId)
{
    if (isIn(Closed | Asleep | OffLine) || ++readings_[dpId] > 1)
        return;
    read(dpId, [=, this] {
        planNextRound();
        if (std::exchange(readings_[dpId], 0) > 1)
            readPoint(dpId);
    });
}

void DeviceWatch::showAgain(int dpId)
{
    listener_.updateDpCmd(values_[dpId].fields(), dpId);
    readPoint(dpId);
}

void DeviceWatch::read(int dpId, platform::Task done)
{
    const bool isDrawn = !drawn_ || drawn_->contains(dpId);
    const bool tellsFailure = isDrawn && !hasToldFailure_ && !values_[dpId].isGivenUp();
    const auto read = [=, this](const Answer& description) {
        awaitAnswer(silenceAtHome);
        const auto found = description.object();
        if (found)
            described_.insert(dpId);
        if (found && !listener_.drawsDataPoint(dpId, *found)) {
            if (drawn_)
                drawn_->removeAll(dpId);
            return done();
        }
        const auto take = [=, this, asked = ++now_](const Answer& answer) {
            awaitAnswer(silenceAtHome);
            if (tellsFailure && !answer.isAccepted())
                tellFailure(answer);
            this->take(dpId, answer, asked);
            done();
            changed();
        };
        if (found || !listener_.needsDescriptions())
            return device_->lastDataFromDP(dpId, platform::guard(this, take), false);
        if (tellsFailure)
            tellFailure(description);
        take(description);
    };
    ZuvoDataSDK::sharedDataSDK().getDatapointInfo(device_->appId, device_->epId(), dpId,
                                                  platform::guard(this, read));
}

// Once, however many values are missing, until all have been read.
void DeviceWatch::tellFailure(const Answer& answer)
{
    if (!std::exchange(hasToldFailure_, true))
        cloud::ZuvoError::httpFailureWithInfo(answer.json);
}

void DeviceWatch::take(int dpId, const Answer& answer, Moment asked)
{
    const auto value = values_[dpId].takeReply(answer, asked, asked > lastGap_ && !gaps_);
    if (!value)
        return;
    listener_.lastDataFetchedForDataPoint(dpId, *value);
    listener_.updateDpCmd(*value, dpId);
    if (isIn(OffLine))  // the value is from before the device went off line
        listener_.deviceStatusFetched(false);
}

// Changes from elsewhere

std::optional<int> dataPointAtPath(const home::EPDevice& device, const QString& pointPath)
{
    const auto path = pointPath.split('/');
    if (path.size() != 3 || !home::isSameId(path[1], device.epId()))
        return {};
    return path[2].toInt();
}

void DeviceWatch::didReceiveNotifyMessageAtPointPath(const QString& pointPath, std::optional<int> type,
                                                     const QString& command, const QString&)
{
    const auto dpId = dataPointAtPath(*device_, pointPath);
    if (type == 1 || !dpId)
        return;
    const auto value = platform::parseJson(command);
    if (value.isObject())
        platform::post(this, [=, this] { hear(*dpId, value.toObject()); });
    else if (value.isDouble()) {  // the value is too large to be told
        readPoint(*dpId);
        checkIfBack();
    }
}

// Called after a report and a taken command: a device that is said to be off line may be back. A round under
// way may have asked for the status before, so its end calls this again.
void DeviceWatch::checkIfBack()
{
    if (isRoundUnderWay_)
        mayBeBack_ = true;
    else if (isIn(OffLine))
        check();
}

void DeviceWatch::hear(int dpId, const QJsonObject& report)
{
    const auto held = hold();
    values_[dpId].note(report, ++now_);
    if (isJustSent(dpId)) {
        auto& commands = commands_[dpId];
        if (!tells(commands.told, report) && platform::now() - commands.taken < confirmationLimit)
            settleWithin(settlingTime, dpId);
        commands.told = platform::joined(commands.told, report);
        // If it was shown, a tap just then would do the opposite of what the user wants.
        const bool isContradiction = !tells(platform::joined(commands.asked, report), commands.asked);
        if (isContradiction)
            return checkIfBack();
        // After on, off and on the first report reads like the last.
        if (commands.count < 3 && tells(commands.told, commands.asked)) {
            settle(dpId);
            return checkIfBack();
        }
    }
    show(dpId, report);
    checkIfBack();
}

void DeviceWatch::show(int dpId, const QJsonObject& report)
{
    auto& value = values_[dpId];
    value.hear(report, ++now_);
    if (lacksDescription(dpId)) {  // it can't be shown yet
        value.missChanges();
        planNextRound();
    }
    listener_.updateDpCmd(report, dpId);
    changed();
}

// Commands

Moment DeviceWatch::announceCommand(int dpId)
{
    values_[dpId].announceCommand();
    if (isJustSent(dpId) && !commands_[dpId].told.isEmpty())  // which isn't shown while this one is under way
        settleWithin(settlingTime, dpId);
    return ++now_;
}

bool DeviceWatch::takeCommand(int dpId, const QJsonObject& command, Moment sent)
{
    auto& value = values_[dpId];
    const bool isKnown = value.isKnown(command, sent), asksForNews = !tells(value.fields(), command);
    if (!value.takeCommand(command, sent, ++now_)) {
        confirm(dpId);
        return false;
    }
    // A page may have one read that it doesn't count among those that are drawn.
    if ((!drawn_ || drawn_->contains(dpId) || readings_.contains(dpId)) && !isKnown) {
        auto& commands = commands_[dpId];
        if (asksForNews) {  // else it awaits no report, and what is told is a change from elsewhere
            ++commands.count;
            commands.asked = platform::joined(commands.asked, command);
        }
        commands.taken = platform::now();
        for (const auto& key : command.keys())
            commands.told.remove(key);
        // Its own report may have come before the answer.
        const auto told = value.reportedSince(std::max({sent, lastGap_, commands.settled}));
        commands.told = platform::joined(commands.told, told);
        settleWithin(commands.told.isEmpty() ? confirmationLimit : settlingTime, dpId);
    }
    checkIfBack();
    changed();
    return true;
}

bool DeviceWatch::isReportedDone(int dpId, const QJsonObject& command, Moment sent) const
{
    const auto value = values_.find(dpId);
    return value != values_.end() && value->second.isReportedDone(command, sent);
}

void DeviceWatch::settleWithin(platform::Ms limit, int dpId)
{
    auto& wait = commands_[dpId].wait;
    platform::cancel(wait);
    wait = platform::after(this, limit, [=, this] { settle(dpId); });
}

void DeviceWatch::settle(int dpId)
{
    const auto held = hold();
    const auto commands = std::exchange(commands_[dpId], {.settled = now_});
    platform::cancel(commands.wait);
    if (commands.told.isEmpty()) {
        // What asked for nothing new may have no report.
        commands.asked.isEmpty() ? confirm(dpId) : readPoint(dpId);
    } else {
        show(dpId, commands.told);  // also if it is what was asked for: it may tell more than that
        if (!tells(commands.told, commands.asked))
            confirm(dpId);
    }
    changed();
}

// Unlike readPoint() it changes nothing when the cloud doesn't answer: the device's last word holds.
void DeviceWatch::confirm(int dpId)
{
    if (isIn(Closed | Asleep | OffLine))
        return;
    const auto take = [=, this, asked = ++now_](const Answer& answer) {
        if (answer.isAccepted() && !answer.isStored)
            this->take(dpId, answer, asked);
        changed();
    };
    device_->lastDataFromDP(dpId, platform::guard(this, take), false);
}

}  // namespace devices
