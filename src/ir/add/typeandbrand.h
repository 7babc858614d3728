#pragma once

#include "ir/add/addpage.h"
#include "ui/kit/gridview.h"
#include "ui/kit/pagedots.h"

namespace ir {

// The first question: which kind of appliance?
class IRDeviceTypeVC : public IRAddPage, public ui::GridDataSource, public ui::GridDelegate {
public:
    explicit IRDeviceTypeVC(Device transmitter) : IRAddPage(std::move(transmitter)) {}

    void viewDidLoad() override;

private:
    int numberOfItems(ui::GridView&) override { return int(currentData_.size()); }
    std::shared_ptr<ui::GridCell> cellForItem(ui::GridView& grid, int index) override;
    void didTapItem(ui::GridView& grid, int index) override;

    QList<Type> currentData_;
};

// The second: of which brand? Nine stand on a page.
class IRDeviceBrandVC : public IRAddPage, public ui::GridDataSource, public ui::GridDelegate {
public:
    IRDeviceBrandVC(Device transmitter, Type type);

    void viewDidLoad() override;

private:
    int numberOfItems(ui::GridView&) override { return int(currentData_.size()); }
    std::shared_ptr<ui::GridCell> cellForItem(ui::GridView& grid, int index) override;
    void didTapItem(ui::GridView& grid, int index) override;
    void didScroll(ui::ScrollView& grid) override;

    Type type_;
    QList<Brand> currentData_;
    std::shared_ptr<ui::PageDots> pageControl_;
};

}  // namespace ir
