#pragma once

#include "ui/kit/wheel.h"

namespace ui {

// Hours and minutes of a count-down, up to 23:59. Sends ValueChanged after the user's choices.
class CountDownPicker : public WheelPicker, public WheelSource {
public:
    explicit CountDownPicker(const QRectF& frame = {});

    std::chrono::minutes duration();
    void setDuration(std::chrono::minutes duration, bool animated = false);  // silent

    int numberOfColumns(WheelPicker&) override { return 4; }
    int numberOfRows(WheelPicker&, int column) override;
    double widthOfColumn(WheelPicker&, int column) override;
    std::shared_ptr<View> viewForRow(WheelPicker&, int row, int column,
                                     const std::shared_ptr<View>& reused) override;
    QString titleForRow(WheelPicker&, int row, int column) override;
    void didSelectRow(WheelPicker&, int row, int column) override;
};

}  // namespace ui
