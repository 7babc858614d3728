#include "mall/pager.h"

#include "mall/goodspublic.h"
#include "ui/widgets/loadingview.h"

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

void Pager::loadMore()
{
    if (!isWaiting_)  // else the list is about to be replaced
        request(pages_ + 1);
}

void Pager::request(int page)
{
    KRDataTipView::hideInView(*table_);
    const auto ticket = loading_.next();
    if (!KRGoodsPublic::isConnectionAvailable())
        return fail(KRDataTipView::NoNetwork);
    isWaiting_ = true;
    if (rules_.covered)
        ZuvoLoadingView::showInView(*rules_.covered);
    rules_.ask({page, pageSize}, platform::guard(this, ticket, [=, this](const cloud::Answer& answer) {
                   answered(page, answer);
               }));
}

void Pager::answered(int page, const cloud::Answer& answer)
{
    const auto result = answer.json["result"].toObject();
    if (!answer.object())
        sayRefusal(answer.json);
    if (!answer.object() || result.isEmpty())
        return fail(KRDataTipView::NoData);

    endWaiting();
    const auto more = result[QLatin1String(rules_.member)].toArray();
    if (page == 1)
        entries_ = {};
    for (const QJsonValue entry : more)
        entries_ += entry;
    pages_ = page;
    const bool mayGoOn = more.size() >= pageSize;
    mayGoOn ? footer_->endRefreshing() : footer_->endRefreshingWithNoMoreData();
    footer_->setHidden(!mayGoOn && entries_.size() < rules_.saysEndFrom);
    showFound();
}

void Pager::fail(KRDataTipView::Style tip)
{
    endWaiting();
    entries_ = {};
    footer_->setHidden(true);
    show(false, {tip});
}

void Pager::endWaiting()
{
    isWaiting_ = false;
    header_->endRefreshing();
    if (rules_.covered)
        ZuvoLoadingView::hideInView(*rules_.covered);
}

void Pager::removeIf(const std::function<bool(const QJsonValue&)>& isGone)
{
    for (auto index = entries_.size(); index-- > 0;) {
        if (isGone(entries_[index]))
            entries_.removeAt(index);
    }
    showFound();
}

void Pager::show(bool found, const Tip& tip)
{
    rules_.take(entries_, found);
    KRDataTipView::hideInView(*table_);
    if (entries_.isEmpty())
        KRDataTipView::showInView(*table_, tip.style, tip.title, tip.block);
    table_->reloadData();
}

}  // namespace mall
