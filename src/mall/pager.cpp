#include "mall/pager.h"

#include "mall/goodspublic.h"
#include "ui/widgets/loadingview.h"
#include "ui/widgets/readingnotice.h"

namespace mall {

using namespace ui;

namespace {
constexpr int pageSize = 10;
}

Pager::Pager(Controller& page, const std::shared_ptr<TableView>& table, Rules rules)
    : rules_(std::move(rules)), table_(table), rereading_(page, [this] { readQuietly(); })
{
    table_->setAlwaysBounceVertical(true);
    header_ = table_->add<RefreshHeader>(platform::whileAlive(this, [this] { reload(); }));
    footer_ = table_->add<LoadMoreFooter>(platform::whileAlive(this, [this] { loadMore(); }));
    footer_->setHidden(true);
}

void Pager::beginRefreshing()
{
    header_->isRefreshing() ? reload() : header_->beginRefreshing();
}

void Pager::askAnew()
{
    isAnswered_ = false;
    beginRefreshing();
}

void Pager::readSoon()
{
    if (table_->isHidden())
        isPutOff_ = true;
    else if (!isAnswered_ && !failed_ && !reading_)  // the user waits for the first page
        reload();
    else
        rereading_.readSoon();
}

void Pager::tableWasShown()
{
    if (std::exchange(isPutOff_, false))
        isAnswered_ ? readSoon() : beginRefreshing();
}

void Pager::readQuietly()
{
    isPutOff_ = table_->isHidden();
    const int wanted = reading_ ? reading_->last : 1;  // perhaps the next page, for which the user waits
    if (!isPutOff_)
        begin({.last = std::max(wanted, (reached_ + pageSize - 1) / pageSize), .isQuiet = true});
}

void Pager::loadMore()
{
    if (!reading_) {
        const int next = reached_ / pageSize + 1;
        begin({.way = Append, .page = next, .last = next, .entries = entries_});
    } else if (reading_->isQuiet) {
        ++reading_->last;
    }  // else the list is about to be replaced
}

void Pager::begin(Reading reading)
{
    reading_ = std::move(reading);
    const auto ticket = rereading_.next();
    if (!reading_->isQuiet) {
        KRDataTipView::hideInView(*table_);
        isDrawn_ = false;
    }
    KRGoodsPublic::isConnectionAvailable() ? request(ticket) : fail();
}

void Pager::request(const platform::Newest::Ticket& ticket)
{
    const auto waiting = rules_.covered && !reading_->isQuiet ? Waiting(*rules_.covered) : Waiting();
    const auto take = [this](const cloud::Answer& answer) { answered(answer); };
    rules_.ask({reading_->page, pageSize}, waiting.until(platform::guard(this, ticket, take)));
}

void Pager::answered(const cloud::Answer& answer)
{
    if (!answer.object())
        reading_->isQuiet ? checkLogin(answer.json) : sayRefusal(answer.json);
    // What was read here is newer than any stored reply.
    if (!answer.object() || (answer.isStored && isAnswered_))
        return fail();
    const auto result = answer.json["result"];
    const bool isEmptied = (rules_.emptiedBy == MissingResult && !result.isObject()) ||
                           (rules_.emptiedBy == MissingOrEmptyResult && result.toObject().isEmpty());
    if (isEmptied)
        reading_->entries = {};
    const auto held = reading_->entries, more = result[QLatin1String(rules_.member)].toArray();
    for (const QJsonValue entry : more) {
        if (!held.contains(entry))  // the pages overlap where the cloud's list has changed
            reading_->entries += entry;
    }
    reading_->mayGoOn = more.size() >= pageSize;
    if (reading_->mayGoOn && reading_->page < reading_->last && !answer.isStored) {
        ++reading_->page;
        return request(rereading_.current());
    }
    succeed(answer.isStored, isEmptied);
}

void Pager::succeed(bool isStored, bool isEmptied)
{
    const auto reading = endReading();
    const bool isNew = std::exchange(entries_, reading.entries) != reading.entries;
    isAnswered_ = true;
    reached_ = reading.page * pageSize;
    mayGoOn_ = reading.mayGoOn;
    if (isStored)
        failed_ = Replace;
    else if (reading.way == Replace || failed_ == Append)
        failed_.reset();
    showState();
    if (isNew || !isDrawn_)
        isEmptied ? show(false, {}) : showFound();
    rereading_.ended(!isOld());
}

void Pager::fail()
{
    const auto reading = endReading();
    failed_ = isOld() ? Replace : reading.way;
    if (!isAnswered_) {
        entries_ = {};
        mayGoOn_ = false;
    }
    showState();
    if (!reading.isQuiet || entries_.isEmpty())
        show(false, {});
    rereading_.ended(!isOld());
}

Pager::Reading Pager::endReading()
{
    header_->endRefreshing();
    return *std::exchange(reading_, std::nullopt);
}

// The footer would ask again and again while the finger goes on, so after a failure there is a notice to be
// tapped. The footer keeps its room then, and when nothing more can be asked for, or a list at its end would
// move.
void Pager::showState()
{
    ReadingNotice::update(*table_, !failed_, [this] { isOld() ? beginRefreshing() : loadMore(); });
    if (!mayGoOn_)
        footer_->endRefreshingWithNoMoreData();
    else
        failed_ ? footer_->endRefreshingWithFailure() : footer_->endRefreshing();
    footer_->setHidden(!mayGoOn_ && entries_.size() < rules_.saysEndFrom);
}

std::shared_ptr<const void> Pager::write()
{
    if (reading_) {  // it is begun again when the write has ended
        endReading();
        showState();
    }
    return rereading_.write();
}

void Pager::removeIf(const std::function<bool(const QJsonValue&)>& isGone)
{
    for (auto index = entries_.size(); index-- > 0;) {
        if (isGone(entries_[index])) {
            entries_.removeAt(index);
            --reached_;
        }
    }
    showFound();
    if (entries_.isEmpty() && mayGoOn_)
        reload();
}

void Pager::redraw()
{
    show(false, {});
    isDrawn_ = false;
}

void Pager::show(bool found, const Tip& tip)
{
    isDrawn_ = !isOld();
    rules_.take(entries_, found);
    KRDataTipView::hideInView(*table_);
    if (entries_.isEmpty() && !failed_)
        KRDataTipView::showInView(*table_, tip.style, tip.title, tip.block);
    else if (entries_.isEmpty() && !KRGoodsPublic::isConnectionAvailable())
        KRDataTipView::showInView(*table_, KRDataTipView::NoNetwork);
    table_->reloadData();
}

}  // namespace mall
