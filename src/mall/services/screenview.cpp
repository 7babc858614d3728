#include "mall/services/screenview.h"

#include "mall/mallpage.h"

namespace mall {

using namespace ui;

namespace {

// The option in force is blue.
class MyGoodsScreenCVCell : public Button {
public:
    MyGoodsScreenCVCell(int index, const QString& screenContent, bool isInForce)
    {
        const QColor color = isInForce ? look::paying : look::captionText;
        const QRectF place(10 + index % 3 * (wide - 10) / 3, 10 + index / 3 * 40, (wide - 20) / 3 - 10, 30);
        dress(*this, ButtonForm{.frame = place,
                                .title = screenContent,
                                .size = 13,
                                .color = color,
                                .fill = look::white,
                                .radius = 4,
                                .border = color});
    }
};

}  // namespace

MyGoodsScreenView::MyGoodsScreenView(const QRectF& frame, int rowSelected, Block block) : View(frame)
{
    const std::pair<const char*, QJsonObject> options[] = {{"全部服务", {}},
                                                           {"免费服务", {{"isFree", "0"}}},
                                                           {"收费服务", {{"isFree", "1"}}},
                                                           {"已激活服务", {{"status", "2"}}},
                                                           {"未激活服务", {{"status", "1"}}},
                                                           {"过期服务", {{"status", "3"}}},
                                                           {"未过期服务", {{"status", "1,2"}}}};
    setGrowsWithParent(true);
    const auto screenView = addView({.frame = {0, TopBar::high, wide, 130}, .fill = look::rowGround});
    screenView->addLine({0, 129, wide, 1}, look::pale);
    for (int index = 0; const auto& option : options) {
        const auto cell = screenView->add<MyGoodsScreenCVCell>(index, option.first, index == rowSelected);
        cell->onTap(this, whileAlive([=, this] {
                        block(index, option.second);
                        removeFromSuperview();
                    }));
        ++index;
    }
}

void MyGoodsScreenView::touchesEnded(Touch& touch)
{
    if (touch.view().get() == this)
        removeFromSuperview();
}

}  // namespace mall
