#pragma once

#include "ui/kit/forms.h"
#include "ui/kit/tableview.h"
#include "ui/pages/krnavigationcontroller.h"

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
// The loading overlay; says so when it takes too long.
void showLoadingInTime(ui::View& host);

// What the mall's pages stand on.
class MallPage : public ui::KRNavigationController {
protected:
    // The bar and the ground; first thing in viewDidLoad().
    void setUp(const QString& title, const QColor& ground = ui::look::mallGround, LeftStyle left = Back);

    void showLoading();
    void hideLoading();
    // For what must not be sent twice: false while an earlier one is under way, also beyond the overlay's
    // time.
    bool beginSending();
    void endSending();

private:
    bool isSending_ = false;
};

}  // namespace mall
