#include "app/tiles.h"

#include "model/devicetypes.h"
#include "ui/kit/forms.h"

namespace app {

using ui::Image;

Tile::Tile(const QRectF& icon, const QRectF& caption)
{
    icon_ = contentView().addPicture({.frame = icon});
    caption_ = contentView().addLabel(
        {.frame = caption, .size = 12, .align = Qt::AlignCenter, .lines = 2, .shrinks = true});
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
    background_ = contentView().addPicture({.frame = {QPointF(), size}, .mode = ui::ContentMode::Stretch});
    contentView().sendToBack(*background_);
    setPressed(false);
    offline_ = contentView().addPicture({.frame = {62, 6, 22, 22}, .name = "A【安全中心】$断线提示.png"});
}

void DeviceTile::setPressed(bool pressed)
{
    background_->setImage(Image::named(pressed ? "主页瓦块背景_h.png" : "主页瓦块背景.png"));
}

void DeviceTile::show(const home::KRDeviceInfo& device)
{
    icon().setImage(Image::named(model::deviceIconNameForEpType(device.epType.toInt(), device.online)));
    caption().setText(device.alias());
    caption().setTextColor(device.online ? ui::look::text : ui::look::softText);
    offline_->setHidden(device.online);
}

ModeTile::ModeTile() : Tile(QRectF(6.5, 11, 45, 45), QRectF(1, 59, 56, 24))
{
    mark_ = contentView().addPicture({.frame = icon().frame(), .name = "main_mode_select.png"});
}

void ModeTile::show(const model::KRMode& mode, bool isCurrent)
{
    icon().setImage(Image::named(mode.icon()));
    caption().setText(mode.isDefault() ? mode.name() : mode.desc);
    caption().setTextColor(isCurrent ? ui::look::blue : ui::look::text);
    mark_->setHidden(!isCurrent);
}

}  // namespace app
