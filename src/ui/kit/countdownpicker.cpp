#include "ui/kit/countdownpicker.h"

#include "ui/kit/font.h"
#include "ui/kit/label.h"
#include "ui/kit/look.h"

namespace ui {
namespace {

struct Column {
    int values;  // a wheel shows them several times over, so that it seems to have no end
    double width;
    const char* unit;
};
constexpr int copies = 5;
constexpr Column columns[] = {{24, 60, ""}, {0, 50, "小时"}, {60, 60, ""}, {0, 50, "分钟"}};

int middle(int column, int value)
{
    const int values = columns[column].values;
    return copies / 2 * values + value % values;
}

}  // namespace

CountDownPicker::CountDownPicker(const QRectF& frame) : WheelPicker(frame)
{
    setSource(this);
    setDuration(std::chrono::minutes(0));
}

std::chrono::minutes CountDownPicker::duration()
{
    return std::chrono::minutes(selectedRow(0) % 24 * 60 + selectedRow(2) % 60);
}

void CountDownPicker::setDuration(std::chrono::minutes duration, bool animated)
{
    const int minutes = int(std::clamp<qint64>(duration.count(), 0, 24 * 60 - 1));
    selectRow(middle(0, minutes / 60), 0, animated);
    selectRow(middle(2, minutes % 60), 2, animated);
}

int CountDownPicker::numberOfRows(WheelPicker&, int column)
{
    return std::max(1, copies * columns[column].values);
}

double CountDownPicker::widthOfColumn(WheelPicker&, int column)
{
    return columns[column].width;
}

std::shared_ptr<View> CountDownPicker::viewForRow(WheelPicker& picker, int row, int column,
                                                  const std::shared_ptr<View>& reused)
{
    auto view = WheelSource::viewForRow(picker, row, column, reused);
    if (auto* label = dynamic_cast<Label*>(view.get()); label && !columns[column].values) {
        label->setFont(font(13));
        label->setTextColor(look::blue);
        label->setAlignment(Qt::AlignLeft | Qt::AlignVCenter);
    }
    return view;
}

QString CountDownPicker::titleForRow(WheelPicker&, int row, int column)
{
    const auto& [values, width, unit] = columns[column];
    return values ? QString::number(row % values) : QString::fromUtf8(unit);
}

void CountDownPicker::didSelectRow(WheelPicker&, int row, int column)
{
    if (columns[column].values)
        selectRow(middle(column, row), column);
}

}  // namespace ui
