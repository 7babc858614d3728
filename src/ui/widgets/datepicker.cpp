#include "ui/widgets/datepicker.h"

#include "platform/timeofday.h"
#include "ui/kit/colors.h"
#include "ui/kit/font.h"

namespace ui {
namespace {

constexpr int firstYear = 1900, lastYear = 2100;

}  // namespace

DatePicker::DatePicker(const QRectF& frame) : WheelPicker(frame)
{
    setSource(this);
    setDate(platform::timeOfDay().date());
}

QDate DatePicker::date()
{
    const QDate month(firstYear + selectedRow(0), selectedRow(1) + 1, 1);
    return month.addDays(std::min(selectedRow(2), month.daysInMonth() - 1));
}

void DatePicker::setDate(const QDate& date)
{
    if (!date.isValid())
        return;
    days_ = date.daysInMonth();
    reloadColumn(2);
    selectRow(date.year() - firstYear, 0);
    selectRow(date.month() - 1, 1);
    selectRow(date.day() - 1, 2);
}

int DatePicker::numberOfRows(WheelPicker&, int column)
{
    return column == 0 ? lastYear - firstYear + 1 : column == 1 ? 12 : days_;
}

QString DatePicker::titleForRow(WheelPicker&, int row, int column)
{
    return column == 0   ? QStringLiteral("%1年").arg(firstYear + row)
           : column == 1 ? QStringLiteral("%1月").arg(row + 1)
                         : QStringLiteral("%1日").arg(row + 1);
}

void DatePicker::didSelectRow(WheelPicker&, int, int)
{
    if (isTurning())
        return;  // months that pass by don't shorten the days
    days_ = date().daysInMonth();
    reloadColumn(2);  // which keeps to the days of the month
}

VPDatePicker::VPDatePicker(const QRectF& frame) : View(frame)
{
    const auto make = [this](double x, const char* title, const QColor& color) {
        auto button = add<Button>(QRectF(x, 7, 45, 30));
        button->setTitle(title);
        button->titleLabel().setFont(font(15));
        button->setBackgroundColor(color);
        button->setCornerRadius(4);
        return button;
    };
    setBackgroundColor(Qt::white);
    cancel_ = make(10, "取消", Qt::black);
    sure_ = make(265, "确定", rgb(0x53A213));
    picker_ = add<DatePicker>(QRectF(0, 45, 320, 216));
}

}  // namespace ui
