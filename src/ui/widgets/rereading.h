#pragma once

#include "platform/guard.h"
#include "platform/registration.h"
#include "platform/retry.h"
#include "ui/kit/controller.h"

namespace ui {

// Keeps an open page up to date: has it read again when changes may have been missed. That is when the phone
// has woken, when the network is back or another one, and when the page comes into view after it has missed
// one of these or was covered for more than a minute. While the page is covered, a row is swiped open or
// something is being written, it waits.
//
// Such a reading is quiet: it covers nothing, toasts and asks nothing, and the rows and the scrolled place
// stay. If it fails, or a reading of the page's own does, the list shows its ReadingNotice, and the reading
// is tried again, ever less often.
//
//     void load(const Waiting& waiting = {})
//     {
//         askCloud(waiting.until(guard(rereading_.next(), [this](…) { …; rereading_.ended(isCurrent); })));
//     }
//     ui::Rereading rereading_{*this, [this] { load(); }};
class Rereading : public platform::Owner {
public:
    // What happens when the page comes back into view. LeftToPage is for one that reads by itself each time.
    enum AtReturn { ReadsWhenDue, LeftToPage };

    Rereading(Controller& page, platform::Task readQuietly, AtReturn atReturn = ReadsWhenDue);

    // For each reading, whoever has asked for it: only the newest one's answer counts.
    platform::Newest::Ticket next();
    platform::Newest::Ticket current() const { return readings_.current(); }
    void ended(bool isCurrent);  // to be called with each answer
    // next() and ended() in one, for an object that reads by itself and answers only whether that went well.
    std::function<void(bool isCurrent)> asked();
    // To be asked before an answer is drawn. While a row is open the answer is to be dropped, and is asked
    // for again.
    bool mayDraw();

    // Something may have changed: has the page read again as soon as that can be done. With a delay, a burst
    // of changes is read once.
    void readSoon(platform::Ms delay = {});
    void readNow()  // where nothing stands against it
    {
        readSoon();
        check();
    }
    // For what nobody tells of, such as who is off line: an open page reads again each minute, too.
    void readEachMinute();
    // To be held by the completion of a write. Nothing is read meanwhile, and what was asked for before its
    // end is asked for again.
    std::shared_ptr<const void> write();
    // For a page whose rows know themselves whether they are being written.
    std::function<bool()> isBusy;

private:
    void cameIntoView();
    void check();
    bool mayRead() const;
    void endWrite();

    Controller& page_;
    platform::Task read_;
    AtReturn atReturn_;
    std::vector<platform::Registration> notices_;
    platform::Newest readings_;
    platform::Retry retry_;
    platform::TimerId soon_ = 0;
    std::optional<platform::Ms> coveredSince_;
    int writes_ = 0;
    bool isDue_ = false;            // changes may have been missed
    bool isAsked_ = false;          // an answer is on its way
    bool isAskedSinceDue_ = false;  // it was asked for after those changes
    bool isAsleep_;
};

}  // namespace ui
