#include "mall/mallpage.h"

namespace mall {

using namespace ui;

std::shared_ptr<TableView> addTable(View& host, double top, double bottom, TableView::Style style)
{
    auto table = addFilling<TableView>(host, top, bottom, style);
    table->setBackgroundColor(Qt::transparent);
    table->setSeparatorColor({});
    return table;
}

std::shared_ptr<View> addBottomBar(View& host, double height, const QColor& fill)
{
    auto bar = host.addView({.frame = {0, host.height() - height, wide, height}, .fill = fill});
    bar->setStaysAtBottom(true);
    return bar;
}

Waiting waitInTime(View& host)
{
    return Waiting(host, {.timeOut = "请求超时", .saysOnlyWhileSeen = true});
}

void MallPage::setUp(const QString& title, const QColor& ground, LeftStyle left)
{
    KRNavigationController::viewDidLoad();
    view()->setBackgroundColor(ground);
    setUpBar(title, left);
}

}  // namespace mall
