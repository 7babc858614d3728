#pragma once

#include "cloud/user/usersdk.h"
#include "platform/guard.h"
#include "ui/kit/refresh.h"
#include "ui/kit/tableview.h"
#include "ui/widgets/tips.h"

namespace mall {

// Fills a table from one of the mall's lists, ten entries at a time: anew at a pull, and further at its end.
// Only the newest request counts. After a failed one the entries stay, with a notice that they may be old.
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
        ui::View* covered = nullptr;  // by the loading overlay, during each request
        std::function<Tip()> tip{};   // for a list that was found empty
        Emptying emptiedBy = Never;
    };

    Pager(const std::shared_ptr<ui::TableView>& table, Rules rules);

    void reload() { request(1, Replace); }
    void beginRefreshing();  // the same as a pull
    void askAnew();          // the same for another list, whose entries take the place of all present ones
    bool isOld() const { return failed_ == Replace; }  // the entries, since they couldn't be read anew
    bool needsReading() const { return entries_.isEmpty() || isOld(); }
    // For entries that the cloud has deleted, which shifts its further pages.
    void removeIf(const std::function<bool(const QJsonValue&)>& isGone);

private:
    enum Way { Replace, Append };

    void loadMore();
    int nextPage() const;
    void request(int page, Way way);
    void answered(int page, Way way, const cloud::Answer& answer);
    void fail(Way way);
    void endWaiting();
    void showFooter();
    void show(bool found, const Tip& tip);
    void showFound() { show(true, rules_.tip ? rules_.tip() : Tip()); }

    Rules rules_;
    std::shared_ptr<ui::TableView> table_;
    std::shared_ptr<ui::RefreshHeader> header_;
    std::shared_ptr<ui::LoadMoreFooter> footer_;
    QJsonArray entries_;
    int reached_ = 0;  // so many entries of the cloud's list lie on the loaded pages
    bool mayGoOn_ = false;
    bool isAnswered_ = false;     // the entries are of the list that is asked for
    std::optional<Way> failed_;   // what has to be tried again
    std::optional<Way> awaited_;  // while a page is on its way
    platform::Newest loading_;
};

}  // namespace mall
