#include "devices/air/aircleanerdialog.h"

#include "ui/kit/colors.h"
#include "ui/kit/forms.h"
#include "ui/kit/window.h"

namespace devices::air {

using namespace ui;

namespace {

constexpr double headHeight = 51, rowHeight = 45;
const QColor rowColor = rgb(0xf9f9f9), gapColor = rgb(0xf0f0f0);

}  // namespace

ZuvoAirCleanerDialogTableViewCell::ZuvoAirCleanerDialogTableViewCell(Style style,
                                                                     const QString& reuseIdentifier)
    : TableViewCell(style, reuseIdentifier)
{
    setBackgroundColor(rowColor);
    setSelectionStyle(Selection::None);
    which_ = contentView().addLabel({.frame = {15, 0, 45, rowHeight}, .color = Qt::black});
    contentView().addLine({0, rowHeight - 1, Sheet::screen().width(), 1})->setBackgroundColor(gapColor);
}

void ZuvoAirCleanerDialog::present(const QString& title, const QStringList& options, SelectedAction selected)
{
    std::make_shared<ZuvoAirCleanerDialog>(title, options, std::move(selected))->show(*Window::key(), true);
}

ZuvoAirCleanerDialog::ZuvoAirCleanerDialog(const QString& title, QStringList options, SelectedAction selected)
    : Sheet(screen(), gapColor), options_(std::move(options)), selected_(std::move(selected))
{
    setDimming(0.5);
    auto& panel = popUpBgView();
    panel.setCornerRadius(0);
    panel.setBorder(0, {});
    panel.addLabel({.frame = {0, 0, width(), rowHeight},
                    .text = title,
                    .color = Qt::black,
                    .align = Qt::AlignCenter,
                    .fill = rowColor});
    const auto table = panel.add<TableView>(QRectF(0, headHeight, width(), rowHeight * options_.size()));
    table->setRowHeight(rowHeight);
    table->setSeparatorColor({});
    table->setScrollEnabled(false);
    table->setDataSource(this);
    table->setDelegate(this);
}

double ZuvoAirCleanerDialog::panelHeight() const
{
    return headHeight + rowHeight * options_.size();
}

std::shared_ptr<TableViewCell> ZuvoAirCleanerDialog::cellForRow(TableView& table, const IndexPath& path)
{
    const auto cell = table.reusableCell<ZuvoAirCleanerDialogTableViewCell>("option");
    cell->whichLb().setText(options_[path.row]);
    return cell;
}

void ZuvoAirCleanerDialog::didSelectRow(TableView&, const IndexPath& path)
{
    if (fadeOut() && selected_)
        selected_(path.row);
}

}  // namespace devices::air
