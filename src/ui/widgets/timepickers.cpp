#include "ui/widgets/timepickers.h"

#include "ui/kit/font.h"
#include "ui/kit/look.h"

namespace ui {
namespace {

constexpr int copies = 5;

constexpr TimeWheels::Column oneTime[] = {{24, 60, ""}, {0, 20, "时"}, {60, 60, ""}, {0, 20, "分"}};
constexpr TimeWheels::Column twoTimes[] = {{24, 40, ""},  {0, 20, "时"}, {60, 40, ""},
                                           {0, 20, "分"}, {0, 30, "到"}, {24, 40, ""},
                                           {0, 20, "时"}, {60, 40, ""},  {0, 20, "分"}};

}  // namespace

ZuvoPickerCellView::ZuvoPickerCellView(const QRectF& frame) : View(frame)
{
    title_ = add<Label>();
    title_->setAlignment(Qt::AlignRight);
}

// TimeWheels

TimeWheels::TimeWheels(const QRectF& frame, std::span<const Column> columns)
    : WheelPicker(frame), columns_(columns)
{
    setLineColor(look::timeSign);
    setSource(this);
}

int TimeWheels::numberOfRows(WheelPicker&, int column)
{
    return std::max(1, copies * columns_[size_t(column)].values);
}

std::shared_ptr<View> TimeWheels::viewForRow(WheelPicker&, int row, int column,
                                             const std::shared_ptr<View>& reused)
{
    const auto& [values, width, word] = columns_[size_t(column)];
    auto cell = std::dynamic_pointer_cast<ZuvoPickerCellView>(reused);
    if (!cell) {
        // A word stands a little lower, on the line of the numbers beside it.
        cell = std::make_shared<ZuvoPickerCellView>(QRectF(0, values ? 0 : 1.5, width, 40));
        cell->titleLabel().setFont(font(values ? 16 : 12));
        cell->titleLabel().setTextColor(values ? QColor(Qt::black) : look::timeSign);
    }
    cell->titleLabel().setText(values ? QStringLiteral("%1").arg(row % values, 2, 10, QLatin1Char('0'))
                                      : QString::fromUtf8(word));
    return cell;
}

void TimeWheels::pickerViewLoadedWithComponent(int component, int row)
{
    const int values = columns_[size_t(component)].values;
    if (values)
        selectRow(row % values + copies / 2 * values, component);
}

void TimeWheels::didSelectRow(WheelPicker&, int row, int column)
{
    if (!columns_[size_t(column)].values)
        return;
    pickerViewLoadedWithComponent(column, row);
    if (!isTurning())
        chosen();
}

// The numbers are right-aligned, which leaves a gap before the first. All wheels move left by half of it, so
// that the texts are centred.
void TimeWheels::layoutSubviews()
{
    WheelPicker::layoutSubviews();
    const double room = columns_.front().width - textSize(QStringLiteral("00"), font(16)).width();
    for (const auto& wheel : subviews())
        wheel->setCenter(wheel->center() - QPointF(room / 2, 0));
}

void TimeWheels::paintOver(QPainter& painter)
{
    WheelPicker::paintOver(painter);
    const QRectF band = bandRect();
    painter.fillRect(QRectF(0, band.y(), 5, band.height()), look::timeSign);
}

// ZuvoPickerView

ZuvoPickerView::ZuvoPickerView(const QRectF& frame) : TimeWheels(frame, oneTime) {}

void ZuvoPickerView::chosen()
{
    if (retBlock_)
        retBlock_(value(0), value(2));
}

// ZuvoMutltiPickerView

ZuvoMutltiPickerView::ZuvoMutltiPickerView(const QRectF& frame) : TimeWheels(frame, twoTimes) {}

void ZuvoMutltiPickerView::chosen()
{
    if (retBlock_)
        retBlock_(value(0), value(5), value(2), value(7));
}

}  // namespace ui
