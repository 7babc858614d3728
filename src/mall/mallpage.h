#pragma once

#include "ui/kit/forms.h"
#include "ui/kit/tableview.h"
#include "ui/pages/krnavigationcontroller.h"
#include "ui/widgets/loadingview.h"

namespace mall {

inline constexpr double wide = 320;

// A view that fills its host between these distances from the upper and lower edge.
template <class Kind, class... Arguments>
std::shared_ptr<Kind> addFilling(ui::View& host, double top, double bottom, Arguments... arguments)
{
    auto filling = host.add<Kind>(host.bounds().adjusted(0, top, 0, -bottom), arguments...);
    filling->setGrowsWithParent(true);
    return filling;
}
// The same for a table without ground and lines.
std::shared_ptr<ui::TableView> addTable(ui::View& host, double top, double bottom = 0,
                                        ui::TableView::Style style = ui::TableView::Style::Plain);
std::shared_ptr<ui::View> addBottomBar(ui::View& host, double height, const QColor& fill);
// An overlay that tells the user when the wait takes too long.
[[nodiscard]] ui::Waiting waitInTime(ui::View& host);

// What the mall's pages stand on.
class MallPage : public ui::KRNavigationController {
protected:
    // The bar and the ground; first thing in viewDidLoad().
    void setUp(const QString& title, const QColor& ground = ui::look::mallGround, LeftStyle left = Back);

    ui::SingleWait sending_;  // of what must not be sent twice
};

}  // namespace mall
