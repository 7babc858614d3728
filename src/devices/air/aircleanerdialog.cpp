#include "devices/air/aircleanerdialog.h"

#include "ui/kit/forms.h"
#include "ui/kit/window.h"

namespace devices::air {

using namespace ui;

namespace {

constexpr double headHeight = 51, rowHeight = 45;

}  // namespace

ZuvoAirCleanerDialogTableViewCell::ZuvoAirCleanerDialogTableViewCell(Style style,
                                                                     const QString& reuseIdentifier)
    : TableViewCell(style, reuseIdentifier)
{
    setBackgroundColor(look::sheetRow);
    setSelectionStyle(Selection::None);
    which_ = contentView().addLabel({.frame = {15, 0, 45, rowHeight}, .color = Qt::black});
    contentView()
        .addLine({0, rowHeight - 1, Sheet::screen().width(), 1})
        ->setBackgroundColor(look::sheetGround);
}

void ZuvoAirCleanerDialog::present(const QString& title, const QStringList& options, SelectedAction selected)
{
    const auto dialog = std::make_shared<ZuvoAirCleanerDialog>();
    dialog->titleSet(title);
    dialog->whichCell(options);
    dialog->setSelectedAction(std::move(selected));
    dialog->show(*Window::key(), true);
}

ZuvoAirCleanerDialog::ZuvoAirCleanerDialog() : Sheet(screen(), look::sheetGround)
{
    setDimming(0.5);
    auto& panel = popUpBgView();
    panel.setCornerRadius(0);
    panel.setBorder(0, {});
    titleLb_ = panel.addLabel({.frame = {0, 0, width(), rowHeight},
                               .color = Qt::black,
                               .align = Qt::AlignCenter,
                               .fill = look::sheetRow});
    krTabView_ = panel.add<TableView>();
    krTabView_->setRowHeight(rowHeight);
    krTabView_->setSeparatorColor({});
    krTabView_->setScrollEnabled(false);
    krTabView_->setDataSource(this);
    krTabView_->setDelegate(this);
}

void ZuvoAirCleanerDialog::whichCell(const QStringList& options)
{
    airCleanerArray_ = options;
    krTabView_->setFrame(0, headHeight, width(), rowHeight * options.size());
    krTabView_->reloadData();
    setNeedsLayout();
}

double ZuvoAirCleanerDialog::panelHeight() const
{
    return headHeight + rowHeight * airCleanerArray_.size();
}

std::shared_ptr<TableViewCell> ZuvoAirCleanerDialog::cellForRow(TableView& table, const IndexPath& path)
{
    const auto cell = table.reusableCell<ZuvoAirCleanerDialogTableViewCell>("option");
    cell->whichLb().setText(airCleanerArray_[path.row]);
    return cell;
}

void ZuvoAirCleanerDialog::didSelectRow(TableView&, const IndexPath& path)
{
    if (fadeOut() && selectedAction_)
        selectedAction_(path.row);
}

}  // namespace devices::air
