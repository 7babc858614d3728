#include "mall/goodsrow.h"

#include "mall/mallpage.h"
#include "ui/kit/imageloader.h"

namespace mall {

using namespace ui;

namespace {

struct Text {
    QRectF frame{};
    double size = 12;
    QColor color = Qt::black;
    Qt::Alignment align = Qt::AlignLeft;
};

struct Frames {
    QRectF picture;
    Text name, options, price, quantity{};
};

const Frames& framesFor(GoodsRow::Place place)
{
    static const Frames frames[] = {{.picture = {5, 12, 50, 50},
                                     .name = {{60, 10, 160, 30}},
                                     .options = {{60, 40, 190, 20}, 10, look::detail},
                                     .price = {{wide - 90, 10, 80, 30}, 12, look::price, Qt::AlignRight},
                                     .quantity = {{wide - 60, 40, 50, 20}, 10, look::detail, Qt::AlignRight}},
                                    {.picture = {5, 5, 60, 60},
                                     .name = {{80, 5, 150, 20}, 15},
                                     .options = {{80, 25, 120, 20}, 12, look::aside},
                                     .price = {{80, 45, 150, 20}, 15, Qt::red},
                                     .quantity = {{wide - 170, 25, 80, 20}, 15, look::aside, Qt::AlignRight}},
                                    {.picture = {5, 10, 50, 50},
                                     .name = {{60, 5, 160, 20}},
                                     .options = {{60, 25, 190, 20}, 10, look::detail},
                                     .price = {{57, 45, 80, 20}, 12, look::price}}};
    return frames[place];
}

}  // namespace

void loadGoodsPicture(ImageView& view, const QString& address)
{
    loadImage(view, address, Image::named("F【服务购买】占位符1.png"));
}

std::shared_ptr<ImageView> addGoodsPicture(View& host, const QRectF& frame, double radius)
{
    auto picture = host.addPicture({.frame = frame, .name = "F【服务购买】服务图标1.png"});
    picture->setCornerRadius(radius);
    picture->setClipsToBounds(true);
    return picture;
}

std::shared_ptr<View> addFreeMark(View& row)
{
    auto mark = row.addPicture(
        {.frame = {wide - 32, 0, 32, 32}, .name = "F【服务购买】图标免费.png", .hidden = true});
    mark->addLabel({.frame = {8, 4, 26, 14},
                    .text = "免费",
                    .size = 9,
                    .color = look::white,
                    .align = Qt::AlignCenter})
        ->setTransform(QTransform().rotate(45));
    return mark;
}

std::shared_ptr<Button> addChoiceMark(View& row, const QRectF& frame)
{
    auto mark = row.addButton(
        {.frame = frame, .picture = "F【服务购买】按钮选中0.png", .selected = "F【服务购买】按钮选中1.png"});
    mark->setUserInteractionEnabled(false);
    return mark;
}

GoodsRow::GoodsRow(Place place) : View({0, 0, wide, high})
{
    setUserInteractionEnabled(false);
    const auto label = [this](const Text& text) {
        return addLabel({.frame = text.frame,
                         .size = text.size,
                         .color = text.color,
                         .align = text.align,
                         .shrinks = true});
    };
    const auto& frames = framesFor(place);
    goodsImageView_ = addGoodsPicture(*this, frames.picture);
    goodsTitle_ = label(frames.name);
    goodsDesc_ = label(frames.options);
    goodsPriceLabel_ = label(frames.price);
    goodsNumLabel_ = label(frames.quantity);
}

void GoodsRow::show(const Content& content)
{
    loadGoodsPicture(*goodsImageView_, content.picture);
    goodsTitle_->setText(content.name);
    goodsDesc_->setText(content.options);
    goodsPriceLabel_->setText(content.price);
    goodsNumLabel_->setText(content.quantity.isEmpty() ? QString() : 'x' + content.quantity);
}

}  // namespace mall
