#pragma once

#include "ui/kit/view.h"

#include <QJsonObject>

namespace mall {

// Hangs below the top bar and lets the user narrow the list of services. A touch beside it closes it.
class MyGoodsScreenView : public ui::View {
public:
    using Block = std::function<void(int index, const QJsonObject& filter)>;  // the first option has none

    MyGoodsScreenView(const QRectF& frame, int rowSelected, Block block);

    void touchesBegan(ui::Touch&) override {}
    void touchesEnded(ui::Touch& touch) override;
};

}  // namespace mall
