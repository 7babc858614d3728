#pragma once

#include "ui/kit/button.h"
#include "ui/kit/wheel.h"

#include <QDate>

namespace ui {

// Wheels for year, month and day. Sends ValueChanged after the user's choices.
class DatePicker : public WheelPicker, public WheelSource {
public:
    explicit DatePicker(const QRectF& frame = {});

    QDate date();
    void setDate(const QDate& date);  // silent

    int numberOfColumns(WheelPicker&) override { return 3; }
    int numberOfRows(WheelPicker&, int column) override;
    QString titleForRow(WheelPicker&, int row, int column) override;
    void didSelectRow(WheelPicker&, int row, int column) override;

private:
    int days_ = 31;  // of the chosen month
};

// A date with buttons to take it or leave it. The owner listens to them.
class VPDatePicker : public View {
public:
    explicit VPDatePicker(const QRectF& frame = QRectF(0, 0, 320, 261));

    Button& cancelButton() { return *cancel_; }
    Button& sureButton() { return *sure_; }
    DatePicker& picker() { return *picker_; }

private:
    std::shared_ptr<Button> cancel_, sure_;
    std::shared_ptr<DatePicker> picker_;
};

}  // namespace ui
