// No page of the application uses this: see adding/gateway/hubsheet.h for found hubs, and krguidvc.h.
#pragma once

#include "adding/gateway/hubsheet.h"

namespace adding {

using HotAddCell = ZuvoGateWayCell;

// Offers the hubs that were found, and below them the ways to add an end point, a mini hub or a camera.
class HotAddView : public HubSheet {
public:
    // Opens it on the key window, or gives the open one a new list. The user's own hubs are left out.
    static void showViewWithData(const home::Broadcasts& data, platform::Task finishBlock = {});
    static void hideView();

    explicit HotAddView(const QRectF& frame);

    void layoutSubviews() override;
    int numberOfSections(ui::TableView&) override { return 2; }
    int numberOfRowsInSection(ui::TableView& table, int section) override;
    std::shared_ptr<ui::TableViewCell> cellForRow(ui::TableView& table, const ui::IndexPath& path) override;
    void didSelectRow(ui::TableView& table, const ui::IndexPath& path) override;

private:
    double panelHeight() const override;
    void setBcArray(const home::Broadcasts& hubs) override;
};

}  // namespace adding
