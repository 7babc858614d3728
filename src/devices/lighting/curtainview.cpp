#include "devices/lighting/curtainview.h"

#include "ui/kit/forms.h"

namespace devices {

CurtainColumn::CurtainColumn(const QRectF& frame) : View(frame)
{
    static const QString names[] = {"窗帘暂停按钮", "窗帘打开按钮", "窗帘关闭按钮"};
    picture_ = addPicture({.frame = {0, 0, 125, 125}, .name = "窗帘打开.png"});
    double top = 175;
    for (const auto move : curtainMoves) {
        const auto& name = names[size_t(move)];
        buttons_[size_t(move)] =
            addButton({.frame = {13, top, 107, 65}, .picture = name, .selected = QString(name + "_h")});
        button(move).setDarkens(false);
        top += 65;
    }
}

void CurtainColumn::showPicture(CurtainMove move)
{
    picture_->setImage(ui::Image::named(move == CurtainMove::Close ? "窗帘关闭.png" : "窗帘打开.png"));
}

CurtainView::CurtainView(const QRectF& frame) : KRDeviceView(frame)
{
    const double top = frame.height() >= 568 ? 105 : 75;
    for (const auto& [which, x] : {std::pair{OneWay, 90}, {Left, 20}, {Right, 180}}) {
        columns_[which] = add<CurtainColumn>(QRectF(x, top, 125, 370));
        column(which).setHidden(true);
    }
}

void CurtainView::setIsTwoWay(bool isTwoWay)
{
    column(OneWay).setHidden(isTwoWay);
    column(Left).setHidden(!isTwoWay);
    column(Right).setHidden(!isTwoWay);
}

}  // namespace devices
