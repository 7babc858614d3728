#include "mall/pager.h"

#include "mall/goodspublic.h"
#include "ui/widgets/loadingview.h"
#include "ui/widgets/readingnotice.h"

namespace mall {

using namespace ui;

namespace {
constexpr int pageSize = 10;
}

Pager::Pager(const std::shared_ptr<TableView>& table, Rules rules) : rules_(std::move(rules)), table_(table)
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

void Pager::loadMore()
{
    if (!awaited_)  // else the list is about to be replaced
        request(nextPage(), Append);
}

int Pager::nextPage() const
{
    return reached_ / pageSize + 1;
}

void Pager::askAnew()
{
    isAnswered_ = false;
    beginRefreshing();
}

void Pager::request(int page, Way way)
{
    KRDataTipView::hideInView(*table_);
    const auto ticket = loading_.next();
    if (!KRGoodsPublic::isConnectionAvailable())
        return fail(way);
    awaited_ = way;
    const auto waiting = rules_.covered ? Waiting(*rules_.covered) : Waiting();
    const cloud::PageInfo pInfo{page, pageSize};
    const auto take = [=, this](const cloud::Answer& answer) { answered(page, way, answer); };
    rules_.ask(pInfo, waiting.until(platform::guard(this, ticket, take)));
}

void Pager::answered(int page, Way way, const cloud::Answer& answer)
{
    if (!answer.object()) {
        sayRefusal(answer.json);
        return fail(way);
    }
    // What was read here is newer than any stored reply.
    if (answer.isStored && isAnswered_)
        return fail(way);
    endWaiting();
    isAnswered_ = true;
    if (answer.isStored)
        failed_ = Replace;
    else if (way == Replace || failed_ == Append)
        failed_.reset();
    const auto result = answer.json["result"];
    const bool isEmptied = (rules_.emptiedBy == MissingResult && !result.isObject()) ||
                           (rules_.emptiedBy == MissingOrEmptyResult && result.toObject().isEmpty());
    if (way == Replace || isEmptied)
        entries_ = {};
    const auto held = entries_, more = result[QLatin1String(rules_.member)].toArray();
    for (const QJsonValue entry : more) {
        if (!held.contains(entry))  // the pages overlap where the cloud's list has changed
            entries_ += entry;
    }
    reached_ = page * pageSize;
    mayGoOn_ = more.size() >= pageSize;
    showFooter();
    isEmptied ? show(false, {}) : showFound();
}

void Pager::fail(Way way)
{
    endWaiting();
    failed_ = isOld() ? Replace : way;
    if (!isAnswered_) {
        entries_ = {};
        mayGoOn_ = false;
    }
    showFooter();
    show(false, {});
}

// It would ask again and again while the finger goes on, so after a failure there is a notice to be tapped.
void Pager::showFooter()
{
    ReadingNotice::update(
        *table_, failed_ != Append, [this] { loadMore(); }, "加载失败，点击重试", ReadingNotice::BelowRows);
    mayGoOn_ ? footer_->endRefreshing() : footer_->endRefreshingWithNoMoreData();
    footer_->setHidden(failed_ || (!mayGoOn_ && entries_.size() < rules_.saysEndFrom));
}

void Pager::endWaiting()
{
    awaited_.reset();
    header_->endRefreshing();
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
    // What is on its way may be from before the deletion or after it, so it is asked for again.
    if (awaited_ == Replace || (entries_.isEmpty() && mayGoOn_))
        reload();
    else if (awaited_)
        request(nextPage(), Append);
}

void Pager::show(bool found, const Tip& tip)
{
    rules_.take(entries_, found);
    KRDataTipView::hideInView(*table_);
    if (entries_.isEmpty() && !failed_)
        KRDataTipView::showInView(*table_, tip.style, tip.title, tip.block);
    else if (entries_.isEmpty() && !KRGoodsPublic::isConnectionAvailable())
        KRDataTipView::showInView(*table_, KRDataTipView::NoNetwork);
    ReadingNotice::update(*table_, !isOld(), [this] { beginRefreshing(); });
    table_->reloadData();
}

}  // namespace mall
