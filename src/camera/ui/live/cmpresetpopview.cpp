#include "camera/ui/live/cmpresetpopview.h"

#include "ui/kit/forms.h"
#include "ui/widgets/shapes.h"

namespace camera {
namespace {

constexpr QColor accent(128, 187, 229);

QRectF placeOf(int index)
{
    constexpr auto size = CMPresetPopView::slotSize;
    return {QPointF(15 + index % 3 * (size.width() + 10), 15 + index / 3 * (size.height() + 10)), size};
}

}  // namespace

CMPresetPopView::CMPresetPopView(const QRectF& frame) : View(frame)
{
    setBackgroundColor(QColor(17, 17, 17));
    setCornerRadius(5);
    setAlpha(0.7);
    for (int slot = 0; slot < slotCount; ++slot) {
        slots_.push_back(addButton({.frame = placeOf(slot), .tag = firstTag + slot}));
        slots_.back()->setClipsToBounds(true);
        slots_.back()->onTap(this, [this, slot] {
            if (delegate)
                delegate->didSelectAtIndex(*this, slot);
        });
    }
    save_ = addButton({.frame = placeOf(slotCount),
                       .title = "保存",
                       .selectedTitle = "修改",
                       .fill = accent,
                       .radius = 4,
                       .tag = firstTag + slotCount});
    save_->onTap(this, [this] { save_->setSelected(!editModel()); });
}

void CMPresetPopView::addArrowAtPosition(QPointF position)
{
    const auto arrow = add<ui::STRGLPolygonView>(position, 15, 90, 3);
    arrow->setFillColor(backgroundColor());
    arrow->setUserInteractionEnabled(false);
    arrow_ = arrow;
}

void CMPresetPopView::layoutSubviews()
{
    for (int slot = 0; slot < slotCount; ++slot) {
        const auto icon = delegate ? delegate->iconForPopViewAtIndex(slot) : ui::Image();
        const bool isEmpty = icon.isNull();
        auto& button = *slots_[slot];
        button.setBackgroundImage(icon);
        button.setImage(ui::Image::named(isEmpty ? "pre_plus.png" : ""));
        button.setImage(ui::Image::named(isEmpty ? "pre_plus_h.png" : ""), ui::State::Highlighted);
        button.setCornerRadius(isEmpty ? 0 : 2);
        button.setBorder(isEmpty ? 0 : 1, accent);
    }
    if (!arrow_)
        addArrowAtPosition({width() / 2, height() + 4});
}

}  // namespace camera
