#include "linkage/ui/valuesheets.h"

#include "linkage/ui/rows.h"
#include "ui/kit/forms.h"
#include "ui/widgets/buttons.h"

namespace linkage {

using namespace ui;

namespace {

std::shared_ptr<Button> addRadioMark(View& host, const QRectF& frame = {})
{
    auto mark = host.add<CheckBox>(frame);
    mark->changeRadiobuttonImg();
    return mark;
}

}  // namespace

std::shared_ptr<Label> addSheetTitle(ZuvoDialogBaseView& sheet)
{
    return sheet.popUpBgView().addLabel({.frame = {20, 0, sheet.width() - 70, 40}, .shrinks = true});
}

// ZuvoSliderView

ZuvoSliderView::ZuvoSliderView(const QRectF& frame, bool compares) : ZuvoDialogBaseView(frame)
{
    auto& panel = popUpBgView();
    title_ = addSheetTitle(*this);
    for (const auto& sign : compares ? QStringList{">", "=", "<"} : QStringList()) {
        const double x = 20 + 80 * double(marks_.size());
        const auto mark = marks_[sign] = addRadioMark(panel, {x, 45, 40, 40});
        mark->setTouchMargins({0, 0, 40, 0});  // with its sign
        mark->onTap(this, [this, sign] { setMethod(sign); });
        panel.addLabel({.frame = {x + 40, 44, 40, 40}, .text = sign, .size = 20});
    }
    setMethod("=");

    const double top = compares ? 90 : 50;
    value_ = panel.addLabel({.frame = {0, top, width(), 40},
                             .text = "0",
                             .size = 20,
                             .bold = true,
                             .color = rgb(0x43AAED),
                             .align = Qt::AlignCenter});
    slider_ = panel.add<Slider>(QRectF(10, top + 45, width() - 20, 30));
    slider_->setMinimumTrackImage(Image::named("Z【智能策略】$滑条1.png").stretchable({7, 0, 7, 0}));
    slider_->setMaximumTrackImage(Image::named("Z【智能策略】$滑条3.png").stretchable({7, 0, 7, 0}));
    slider_->setThumbImage(Image::named("Z【智能策略】$滑块.png"));
    slider_->on(Event::ValueChanged, this, &ZuvoSliderView::sliderValueChanged);
    setRange(0, 100);
}

void ZuvoSliderView::setRange(double minimum, double maximum)
{
    slider_->setMaximumValue(maximum);
    slider_->setMinimumValue(minimum);
    sliderValueChanged();
}

void ZuvoSliderView::setValue(double value)
{
    slider_->setValue(value);
    sliderValueChanged();
}

void ZuvoSliderView::setUnitStr(const QString& unit)
{
    unitStr_ = unit;
    sliderValueChanged();
}

void ZuvoSliderView::setMethod(const QString& method)
{
    if (!marks_.contains(method))
        return;
    method_ = method;
    for (const auto& [sign, mark] : marks_.asKeyValueRange())
        mark->setSelected(sign == method);
}

void ZuvoSliderView::sliderValueChanged()
{
    value_->setText(QString::number(int(slider_->value())) + unitStr_);
}

void ZuvoSliderView::closeButtonClick()
{
    if (!fadeOut() || !closeBlock())
        return;
    QJsonObject result{{"value", int(slider_->value())}};
    if (!method_.isEmpty())
        result["method"] = method_;
    closeBlock()(result);
}

// ZuvoFactorView

ZuvoFactorCell::ZuvoFactorCell()
{
    setBackgroundColor(Qt::transparent);
    title_ = addLabel({.size = 16, .shrinks = true});
    status_ = addRadioMark(*this);
    status_->setUserInteractionEnabled(false);
}

void ZuvoFactorCell::layoutSubviews()
{
    TableViewCell::layoutSubviews();
    title_->setFrame(20, 5, width() - 70, height() - 10);
    status_->setFrame(width() - 50, 5, 40, height() - 10);
}

ZuvoFactorView::ZuvoFactorView(const QRectF& frame, const QStringList& options)
    : ZuvoDialogBaseView(frame), dataArray_(options)
{
    popUpBgView().setFrame(0, 0, width(), panelHeight());
    title_ = addSheetTitle(*this);
    // Half a row shows that there are more.
    table_ = addTable(popUpBgView(), 40, options.size() > 4 ? 38 : 44, Qt::transparent);
    serve(*table_, this);
}

double ZuvoFactorView::panelHeight() const
{
    return dataArray_.isEmpty() ? 100 : std::min(210.0, 40 + 44 * double(dataArray_.size()));
}

void ZuvoFactorView::setSelectedData(const QString& text)
{
    selectedData_ = text;
    table_->reloadData();
    if (const auto row = dataArray_.indexOf(text); row >= 0)
        table_->scrollToRow({0, int(row)}, TableView::Position::None, false);
}

std::shared_ptr<TableViewCell> ZuvoFactorView::cellForRow(TableView& table, const IndexPath& path)
{
    auto row = table.reusableCell<ZuvoFactorCell>("factorCell");
    row->titleLabel().setText(dataArray_[path.row]);
    row->statusButton().setSelected(dataArray_[path.row] == selectedData_);
    return row;
}

void ZuvoFactorView::didSelectRow(TableView& table, const IndexPath& path)
{
    table.deselectRow(path);
    setSelectedData(dataArray_[path.row]);
}

void ZuvoFactorView::closeButtonClick()
{
    if (fadeOut() && closeBlock())
        closeBlock()(selectedData_.isEmpty() ? QJsonObject() : QJsonObject{{"factor", selectedData_}});
}

}  // namespace linkage
