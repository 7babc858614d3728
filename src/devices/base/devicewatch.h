#pragma once

#include "cloud/data/notifychannel.h"
#include "devices/base/pointvalue.h"
#include "home/device.h"
#include "platform/guard.h"

#include <map>
#include <set>

namespace devices {

// The data point of which a notification tells, when its path "hub/end point/data point" names this device.
std::optional<int> dataPointAtPath(const home::EPDevice& device, const QString& pointPath);

// What a DeviceWatch tells the page that has the device watched. Each page overrides the calls that it needs.
class DeviceListener {
public:
    virtual ~DeviceListener() = default;
    // Each value of a data point that comes in, whether it was read, changed elsewhere or sent from here.
    virtual void updateDpCmd(const QJsonObject&, int) {}
    // The cloud's description of a data point, before its value is read; false when its value isn't drawn. A
    // page that can't show a value without its description answers true to needsDescriptions(); the
    // description is then read again until it comes.
    virtual bool drawsDataPoint(int dpId, const QJsonObject& description);
    virtual bool needsDescriptions() const { return false; }
    virtual void deviceStatusFetched(bool) {}  // also after a late value of a device that is off line
    virtual void dataPointsFetched(const QJsonArray&) {}
    virtual void lastDataWillFetchedForDataPoint(int) {}
    virtual void lastDataFetchedForDataPoint(int, const QJsonObject&) {}
    virtual void lastDataFetched(int, int) {}  // all have answered: how many have a value, and how many none
    virtual void watchChanged() = 0;           // what is current, isLoading(), or the mark
    virtual std::shared_ptr<const void> hold() const = 0;  // keeps the page while it is told something
};

// Knows for each data point of a device whether its value is current, and reads what isn't.
//
// A value is current from a report, or from a fresh reply, until the next gap: a time in which changes may be
// missed, since the page is closed, the phone sleeps or has no network, the broker is gone, or the device is
// off line. A reply that was asked for before the gap ended makes nothing current.
//
// What isn't current is read again, ever less often, and at once when a gap ends; but no values while the
// phone sleeps or the device is off line. A data point that was never reported is left in peace until the
// next gap. One that is refused while others are answered is given up: nothing is said of it, and it is read
// once a minute, beside the status.
//
// After a command the device has settled when it has told nothing new for two seconds; what it tells after
// ten seconds no longer counts as new. Until then no report is shown that contradicts the command: it may be
// that of an earlier one, or of the way to what was asked for, as a lamp that fades tells it. After that the
// device's last word is shown. If it isn't what was asked for, the data point is read as well, since a report
// may have been lost. It is read, too, if nothing is reported within ten seconds. The next command gives it
// two seconds more while it is under way.
class DeviceWatch : public platform::Owner, public cloud::KRNotifyCallbackDelegate {
public:
    enum class Mark { None, Unknown, OffLine };

    DeviceWatch(std::shared_ptr<home::KRDeviceInfo> device, DeviceListener& listener);

    void followPhone();  // its sleep and its network
    void setIsClosed(bool closed) { setGap(Closed, closed); }
    bool isClosed() const { return isIn(Closed); }
    bool isAsleep() const { return isIn(Asleep); }
    // Those that are drawn. The cloud isn't asked for its list then, and dataPointsFetched() isn't called.
    void setDataPoints(const QJsonArray& dpIds);

    bool isCurrent(int dpId) const;   // and has a value
    bool isJustSent(int dpId) const;  // a command was taken, and the device hasn't settled yet
    // Whether the first values are awaited, or those of a device that is back on line. Meanwhile the page
    // shows its defaults, or old values, and one with toggles takes no touches: a tap would do the opposite
    // of what the user wants.
    bool isLoading() const;
    QString markText() const;
    Mark mark() const;  // what the user has to be told of the values; nothing where none are drawn

    void check();              // reads the status, and then what is missing
    void checkValues();        // reads what is missing at once, and the status beside it
    void checkOnLine();        // reads the status, and the values if the device is back, or that are given up
    void readPoint(int dpId);  // reads its latest value, and once more if called meanwhile
    void showAgain(int dpId);  // shows its last known value, or an empty one, and reads the latest

    // announceCommand() is called before a command is sent; what it answers is handed to takeCommand() once
    // the command was taken. That answers false when the command isn't to be shown: meanwhile something else
    // was heard or a later command taken, and the value is being read.
    Moment announceCommand(int dpId);
    bool takeCommand(int dpId, const QJsonObject& command, Moment sent);
    // Whether the device has reported the command as done, even if the answer to the command was lost.
    bool isReportedDone(int dpId, const QJsonObject& command, Moment sent) const;

    void didReceiveNotifyMessageAtPointPath(const QString& pointPath, std::optional<int> type,
                                            const QString& command, const QString& message) override;
    void didSubscribeNotify() override { setGap(NoBroker, false); }
    void didLoseNotify() override;

    std::shared_ptr<const void> hold() const { return listener_.hold(); }

private:
    enum Gap { Closed = 1, Asleep = 2, NoNetwork = 4, NoBroker = 8, OffLine = 16 };
    struct Commands {  // to one data point, until the device has settled
        int count = 0;
        QJsonObject asked{};   // by all of them
        QJsonObject told{};    // by the device, of each field since it was asked for
        platform::Ms taken{};  // when the last command was
        platform::TimerId wait = 0;
        Moment settled = 0;  // what was told until then was about earlier commands
    };

    bool isIn(int gaps) const { return gaps_ & gaps; }
    void setGap(Gap gap, bool isOpen);
    void missChanges();
    bool isMissingSomething() const;
    bool lacksDescription(int dpId) const
    {
        return listener_.needsDescriptions() && !described_.contains(dpId);
    }
    bool isToReturn() const;  // the device is off line: until it is back, only its status is read
    void changed();

    // A round of reading: the status, the list, the values.
    void takeStatus(const cloud::Answer& answer);
    void setOnLine(bool online);
    void startLoading();
    void awaitAnswer(platform::Ms limit);
    void readList();
    void readValues();
    std::optional<int> witnessFor(const QList<int>& missing) const;
    void remember();
    void endRound();
    void planNextRound();

    void read(int dpId, platform::Task done);
    void tellFailure(const cloud::Answer& answer);
    void take(int dpId, const cloud::Answer& answer, Moment asked);
    void hear(int dpId, const QJsonObject& report);
    void show(int dpId, const QJsonObject& report);
    void settleWithin(platform::Ms limit, int dpId);
    void settle(int dpId);
    void confirm(int dpId);
    void checkIfBack();

    std::shared_ptr<home::KRDeviceInfo> device_;
    DeviceListener& listener_;
    std::vector<platform::Registration> notices_;

    std::optional<QList<int>> drawn_;  // unknown until the cloud has told its list
    std::set<int> described_;
    std::map<int, PointValue> values_;
    std::map<int, Commands> commands_;
    std::map<int, int> readings_;  // calls of readPoint() without an answer
    int gaps_ = 0;
    Moment now_ = 0, lastGap_ = 0;

    platform::Newest round_;
    int rounds_ = 0;
    bool isRoundUnderWay_ = false;
    bool mayBeBack_ = false;  // checkIfBack() was called during the round
    bool hasStatus_ = false;  // the cloud has told it, and not by a stored reply
    bool hasToldFailure_ = false;
    platform::Ms retryAfter_{};
    platform::TimerId nextRound_ = 0, loading_ = 0, silence_ = 0, patience_ = 0, reminder_ = 0;
    bool isDoubtful_ = false;  // a value is missing, and not only for a moment
};

}  // namespace devices
