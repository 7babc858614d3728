#include "devices/lighting/zsswitchview.h"

#include "ui/kit/forms.h"
#include "ui/widgets/geometry.h"

namespace devices {
namespace {

constexpr int mostGangs = 4;
constexpr double gangSize = 90, singleGangSize = 135;

// Where the buttons stand, by the number of gangs.
const std::vector<QPointF> places[mostGangs + 1] = {
    {},
    {},  // a single one stands in the middle
    {{42, 207}, {185, 207}},
    {{110, 107}, {42, 253}, {182, 253}},
    {{42, 107}, {185, 107}, {42, 263}, {185, 263}},
};

}  // namespace

ZSSwitchView::ZSSwitchView(const QRectF& frame) : KRDeviceView(frame)
{
    for (int number = 1; number <= mostGangs; ++number) {
        gangs_.push_back(
            {addButton({.picture = "灯光开关off.png", .selected = "灯光开关on.png", .tag = number}),
             addLabel({.text = QStringLiteral("灯光%1").arg(number), .size = 12})});
        gangs_.back().button->setTouchMargins({0, 0, 0, 30});  // its name, too
    }
    setDpList({});
}

ui::Button* ZSSwitchView::gang(int dpId) const
{
    return dpId >= 1 && dpId <= mostGangs ? gangs_[size_t(dpId - 1)].button.get() : nullptr;
}

void ZSSwitchView::setDpList(const QJsonArray& dpList)
{
    dpList_ = dpList;
    const int count = dpList.size() <= mostGangs ? int(dpList.size()) : 0;
    for (const auto& [button, caption] : gangs_) {
        button->setHidden(button->tag() > count);
        caption->setHidden(button->isHidden());
    }
    setNeedsLayout();
}

void ZSSwitchView::layoutSubviews()
{
    KRDeviceView::layoutSubviews();
    if (dpList_.size() == 1) {
        const auto& [button, caption] = gangs_[0];
        button->setFrame(0, 0, singleGangSize, singleGangSize);
        button->setCenter(bounds().center());
        caption->setFrame(72, ui::bottom(*button), 90, 30);
        caption->setAlignment(Qt::AlignCenter);
        ui::xAlignTo(*caption, *button);
    } else if (dpList_.size() <= mostGangs) {
        for (size_t i = 0; i < places[dpList_.size()].size(); ++i) {
            const QPointF place = places[dpList_.size()][i];
            gangs_[i].button->setFrame(QRectF(place, QSizeF(gangSize, gangSize)));
            gangs_[i].caption->setFrame(QRectF(place + QPointF(30, gangSize + 3), QSizeF(60, 20)));
            gangs_[i].caption->setAlignment(Qt::AlignLeft);
        }
    }
}

}  // namespace devices
