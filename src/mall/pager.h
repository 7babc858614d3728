#pragma once

#include "cloud/user/usersdk.h"
#include "ui/kit/refresh.h"
#include "ui/kit/tableview.h"
#include "ui/widgets/rereading.h"
#include "ui/widgets/tips.h"

namespace mall {

// Fills a table from one of the mall's lists, ten entries at a time: anew at a pull, and further at its end.
// When the list may have changed, all pages that were loaded are read again quietly. Only the newest reading
// counts. After a failed one the entries stay, with a notice that they may be old.
class Pager : public platform::Owner {
public:
    struct Tip {
        ui::KRDataTipView::Style style = ui::KRDataTipView::NoData;
        QString title{};
        platform::Task block{};
    };
    // Which "result" of a good reply empties the whole list. Any other without entries is an empty page.
    enum Emptying { Never, MissingResult, MissingOrEmptyResult };
    struct Rules {
        std::function<void(const cloud::PageInfo&, cloud::Done)> ask;
        const char* member;  // of the reply's "result"
        // All entries so far, before the table asks for its rows; `found` is false when a reading gave none.
        std::function<void(const QJsonArray& entries, bool found)> take;
        int saysEndFrom = 10;         // so many entries get a line below them that there are no more
        ui::View* covered = nullptr;  // by the loading overlay, during each request that the user waits for
        std::function<Tip()> tip{};   // for a list that was found empty
        Emptying emptiedBy = Never;
    };

    Pager(ui::Controller& page, const std::shared_ptr<ui::TableView>& table, Rules rules);

    void beginRefreshing();  // the same as a pull
    void askAnew();          // the same for another list, whose entries take the place of all present ones
    // The list may have changed, or was never read. One whose table is hidden is read when that is shown.
    void readSoon();
    void tableWasShown();
    bool isOld() const { return failed_ == Replace; }  // the entries, since they couldn't be read anew
    bool needsReading() const { return entries_.isEmpty() || isOld(); }

    // To be held by the completion of a write to the list.
    std::shared_ptr<const void> write();
    // For entries that the cloud has deleted, which shifts its further pages.
    void removeIf(const std::function<bool(const QJsonValue&)>& isGone);
    // Has the rows made again from the present entries, of which the page knows more by now.
    void redraw();

private:
    enum Way { Replace, Append };
    struct Reading {
        Way way = Replace;
        int page = 1, last = 1;
        bool isQuiet = false;
        QJsonArray entries{};  // so far
        bool mayGoOn = false;
    };

    void reload() { begin({}); }
    void loadMore();
    void readQuietly();
    void begin(Reading reading);
    void request(const platform::Newest::Ticket& ticket);
    void answered(const cloud::Answer& answer);
    void succeed(bool isStored, bool isEmptied);
    void fail();
    Reading endReading();
    void showState();
    void show(bool found, const Tip& tip);
    void showFound() { show(true, rules_.tip ? rules_.tip() : Tip()); }

    Rules rules_;
    std::shared_ptr<ui::TableView> table_;
    std::shared_ptr<ui::RefreshHeader> header_;
    std::shared_ptr<ui::LoadMoreFooter> footer_;
    QJsonArray entries_;
    int reached_ = 0;  // so many entries of the cloud's list lie on the loaded pages
    bool mayGoOn_ = false;
    bool isAnswered_ = false;         // the entries are of the list that is asked for
    bool isDrawn_ = false;            // if not, the next good reading redraws the rows in any case
    bool isPutOff_ = false;           // until the table is shown
    std::optional<Way> failed_;       // what has to be tried again
    std::optional<Reading> reading_;  // while an answer is on its way
    ui::Rereading rereading_;
};

}  // namespace mall
