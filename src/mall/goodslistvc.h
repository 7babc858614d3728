#pragma once

#include "mall/mallpage.h"
#include "mall/pager.h"
#include "mall/records.h"

namespace mall {

class KRGoodsCell : public ui::TableViewCell {
public:
    static constexpr double high = 68.2;

    KRGoodsCell();
    void setGoodsItem(const GoodsSummary& goodsItem);

private:
    std::shared_ptr<ui::ImageView> picture_;
    std::shared_ptr<ui::View> freeMark_;
    std::shared_ptr<ui::Label> name_, price_, listPrice_, sales_;
};

using KRGoodslistView = ui::TableView;

// The mall's tab: all that it offers.
class KRGoodslistVC : public MallPage, public ui::TableDataSource, public ui::TableDelegate {
public:
    void viewDidLoad() override;
    void viewWillAppear(bool animated) override;

    int numberOfRowsInSection(ui::TableView&, int) override { return int(goods_.size()); }
    std::shared_ptr<ui::TableViewCell> cellForRow(ui::TableView& table, const ui::IndexPath& path) override;
    void didSelectRow(ui::TableView& table, const ui::IndexPath& path) override;

private:
    QList<GoodsSummary> goods_;
    std::optional<Pager> pager_;
};

}  // namespace mall
