#pragma once

#include "home/device.h"
#include "mall/mallpage.h"

namespace mall {

using MGDeviceListView = ui::TableView;

// Lets the user choose another device of the same kind for a service. The marked one is told when the page is
// left, whichever way.
class MGDeviceListVC : public MallPage, public ui::TableDataSource, public ui::TableDelegate {
public:
    using Block = std::function<void(const home::EPDevice& chosen)>;

    MGDeviceListVC(const home::EPDevice& device, Block block);

    void viewDidLoad() override;
    void viewWillDisappear(bool animated) override;

    int numberOfRowsInSection(ui::TableView&, int) override { return int(devices_.size()); }
    std::shared_ptr<ui::TableViewCell> cellForRow(ui::TableView& table, const ui::IndexPath& path) override;
    void didSelectRow(ui::TableView& table, const ui::IndexPath& path) override;

private:
    Block block_;
    home::Devices devices_;
    int selectRow_ = -1;
};

}  // namespace mall
