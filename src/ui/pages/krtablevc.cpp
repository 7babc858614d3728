#include "ui/pages/krtablevc.h"

#include "platform/phone.h"
#include "ui/widgets/readingnotice.h"

namespace ui {
namespace {

bool hasNetwork()
{
    return platform::phone().network->reachability() != platform::Reachability::None;
}

}  // namespace

void KRTableVC::viewDidLoad()
{
    KRNavigationController::viewDidLoad();
    list().tipViewType = KRDataTipView::NoData;
}

void KRTableVC::show(List& list, std::vector<std::any> rows)
{
    list.dataSource = std::move(rows);
    if (!list.tableView)
        return;
    KRDataTipView::hideInView(*list.tableView);
    if (list.dataSource.empty() && list.isCurrent)
        KRDataTipView::showInView(*list.tableView, list.tipViewType, list.tipTitle, list.tipBLock);
    else if (list.dataSource.empty() && !hasNetwork())
        KRDataTipView::showInView(*list.tableView, KRDataTipView::NoNetwork);
    ReadingNotice::update(*list.tableView, list.isCurrent, list.retry);
    list.tableView->reloadData();
}

bool KRTableVC::begin(List& list)
{
    const bool reachable = hasNetwork();
    list.isCurrent &= reachable;
    if (list.tableView) {
        KRDataTipView::hideInView(*list.tableView);
        if (!reachable && list.dataSource.empty())
            KRDataTipView::showInView(*list.tableView, KRDataTipView::NoNetwork);
        ReadingNotice::update(*list.tableView, list.isCurrent, list.retry);
    }
    return reachable;
}

}  // namespace ui
