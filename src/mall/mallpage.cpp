#include "mall/mallpage.h"

#include "ui/kit/toast.h"
#include "ui/widgets/loadingview.h"

namespace mall {

using namespace ui;

void MallPage::setUp(const QString& title, const QColor& ground, LeftStyle left)
{
    KRNavigationController::viewDidLoad();
    view()->setBackgroundColor(ground);
    setUpBar(title, left);
}

std::shared_ptr<TableView> MallPage::addTable(double top, double bottom, TableView::Style style)
{
    auto table = addFilling<TableView>(top, bottom, style);
    table->setBackgroundColor(Qt::transparent);
    table->setSeparatorColor({});
    return table;
}

std::shared_ptr<View> MallPage::addBottomBar(double height, const QColor& fill)
{
    auto bar = view()->addView({.frame = {0, view()->height() - height, wide, height}, .fill = fill});
    bar->setStaysAtBottom(true);
    return bar;
}

void MallPage::showLoading()
{
    ZuvoLoadingView::showInView(*view());
}

void MallPage::showLoadingInTime()
{
    ZuvoLoadingView::showInView(*view(), ZuvoLoadingView::Loading, 15, [](bool timedOut) {
        if (timedOut)
            makeToast(QStringLiteral("请求超时"));
    });
}

void MallPage::hideLoading()
{
    ZuvoLoadingView::hideInView(*view());
}

bool MallPage::beginSending()
{
    showLoading();
    return !std::exchange(isSending_, true);
}

void MallPage::endSending()
{
    hideLoading();
    isSending_ = false;
}

}  // namespace mall
