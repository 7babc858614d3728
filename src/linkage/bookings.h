#pragma once

#include "linkage/rulelist.h"
#include "linkage/writer.h"

// What the cloud does for a device at chosen times: switching it, or reminding of it.
namespace linkage {

// How the bookings of one family of devices differ from those of others.
struct BookingKind {
    QMap<QString, QString> actions{};  // the tags that are listed, with what a row says of each: "打开"
    int limit = 0;
    QString noun = QStringLiteral("定时预约");  // in the refusal of one too many
    bool saysEveryDay = false;                  // in the place of all seven days
};

// A row. When its time can't be read, the texts from `clock` on are empty, and only the switch is shown.
struct Booking {
    int ruleId = 0;
    bool enabled = false;
    bool isBusy = false;
    QString tag{}, name{};
    std::optional<CronTime> time{};

    QString clock{};      // "07:05"
    QString halfOfDay{};  // "上午"
    QString days{};       // "工作日", "2016年5月3日"
    QString often{};      // "单次", "重复"
    QString action{};     // "打开(单次)"; empty for a tag without words
};

class BookingList : public RuleList {
public:
    BookingList(const QString& epId, BookingKind kind);

    int size() const { return int(rules().size()); }
    Booking at(int row) const;
    void toggle(int ruleId, Ended done = {});  // refuses to switch on what has had its only run
    // If not, tells the user why: the limit is reached, or the list isn't loaded. After a failure it loads
    // again.
    bool mayAdd();

private:
    BookingKind kind_;
};

// What an editor stores: a command for the device, a push that names it, or both.
struct BookingDraft {
    QString tag{};
    std::optional<QString> name{};
    CronTime time{};
    int dpId = 0;
    QString command{};
    QString alert{};
    int ruleId = 0;  // of the booking that is changed; 0 adds one
    const platform::Owner* editor = nullptr;
};

// Tells the user why it failed, also of a name that can't be stored.
void saveBooking(const home::KRDeviceInfo& device, const BookingDraft& booking, Written done);

}  // namespace linkage
