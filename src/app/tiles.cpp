#include "app/tiles.h"

#include "model/devicetypes.h"
#include "ui/kit/font.h"
#include "ui/kit/look.h"

namespace app {

using ui::Image;
using ui::ImageView;

Tile::Tile(const QRectF& icon, const QRectF& caption)
{
    icon_ = contentView().add<ImageView>(icon);
    caption_ = contentView().add<ui::Label>(caption);
    caption_->setFont(ui::font(12));
    caption_->setTextColor(ui::look::text);
    caption_->setAlignment(Qt::AlignCenter);
}

void Tile::touchesBegan(ui::Touch& touch)
{
    setPressed(true);
    GridCell::touchesBegan(touch);
}

void Tile::touchesEnded(ui::Touch& touch)
{
    setPressed(false);
    GridCell::touchesEnded(touch);
}

void Tile::touchesCancelled(ui::Touch& touch)
{
    setPressed(false);
    GridCell::touchesCancelled(touch);
}

DeviceTile::DeviceTile() : Tile(QRectF(15, 12, 60, 60), QRectF(6, 78, 78, 18))
{
    background_ = std::make_shared<ImageView>(QRectF(QPointF(), size));
    contentView().insertSubview(background_, 0);
    setPressed(false);
    offline_ = contentView().add<ImageView>(QRectF(62, 6, 22, 22),
                                            Image::named(QStringLiteral("A【安全中心】$断线提示.png")));
}

void DeviceTile::setPressed(bool pressed)
{
    static const Image looks[] = {Image::named(QStringLiteral("主页瓦块背景.png")),
                                  Image::named(QStringLiteral("主页瓦块背景_h.png"))};
    background_->setImage(looks[pressed]);
}

void DeviceTile::show(const home::KRDeviceInfo& device)
{
    icon().setImage(Image::named(model::deviceIconNameForEpType(device.epType.toInt(), device.online)));
    caption().setText(device.alias());
    caption().setTextColor(device.online ? ui::look::text : ui::look::softText);
    offline_->setHidden(device.online);
}

ModeTile::ModeTile() : Tile(QRectF(6.5, 11, 45, 45), QRectF(1, 62, 56, 18))
{
    mark_ =
        contentView().add<ImageView>(icon().frame(), Image::named(QStringLiteral("main_mode_select.png")));
}

void ModeTile::show(const model::KRMode& mode, bool isCurrent)
{
    icon().setImage(Image::named(mode.icon()));
    caption().setText(mode.isDefault() ? mode.name() : mode.desc);
    caption().setTextColor(isCurrent ? ui::look::blue : ui::look::text);
    mark_->setHidden(!isCurrent);
}

}  // namespace app
