#pragma once

#include "ui/kit/forms.h"

// The pieces of which the mall's rows are made.
namespace mall {

// Shows the picture of goods, and a placeholder until it is there.
void loadGoodsPicture(ui::ImageView& view, const QString& address);
std::shared_ptr<ui::ImageView> addGoodsPicture(ui::View& host, const QRectF& frame, double radius = 6);
// The ribbon in a row's upper right corner.
std::shared_ptr<ui::View> addFreeMark(ui::View& row);
// The round mark of a choice; the touch is its row's.
std::shared_ptr<ui::Button> addChoiceMark(ui::View& row, const QRectF& frame);

// Goods with their options, price and quantity, wherever they are listed.
class GoodsRow : public ui::View {
public:
    static constexpr double high = 70;
    enum Place { Confirmation, OrderList, Renewal };
    struct Content {
        QString picture{}, name{}, options{}, price{}, quantity{};
    };

    explicit GoodsRow(Place place);
    void show(const Content& content);

private:
    std::shared_ptr<ui::ImageView> goodsImageView_;
    std::shared_ptr<ui::Label> goodsTitle_, goodsDesc_, goodsPriceLabel_, goodsNumLabel_;
};

}  // namespace mall
