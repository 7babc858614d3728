#include "ui/widgets/selectsheets.h"

#include "ui/kit/font.h"
#include "ui/kit/look.h"

namespace ui {
namespace {

constexpr double rowHeight = 44;
constexpr double titleHeight = 40;
constexpr double gap = 5;

constexpr QColor chosenColor = look::orange;

}  // namespace

// ZuvoSelectBaseView

ZuvoSelectBaseView::ZuvoSelectBaseView(const QRectF& frame, const QStringList& options, CloseBlock closeBlock)
    : Sheet(frame, look::sheetGround), options_(options), closeBlock_(std::move(closeBlock))
{
    popUpBgView().setClipsToBounds(true);
    title_ = popUpBgView().add<Label>();
    title_->setBackgroundColor(look::sheetRow);
    title_->setFont(font(15));
    title_->setTextColor(look::text);
    title_->setAlignment(Qt::AlignCenter);
    table_ = popUpBgView().add<TableView>();
    table_->setBackgroundColor(Qt::white);
    table_->setRowHeight(rowHeight);
    table_->setShowsVerticalScrollIndicator(false);
    table_->setShowsHorizontalScrollIndicator(false);
    table_->setDataSource(this);
    table_->setDelegate(this);
}

double ZuvoSelectBaseView::wholeHeight() const
{
    return options_.isEmpty() ? size().empty : double(options_.size()) * rowHeight + size().beside;
}

double ZuvoSelectBaseView::panelHeight() const
{
    return std::min(wholeHeight(), size().highest);
}

void ZuvoSelectBaseView::layoutSubviews()
{
    Sheet::layoutSubviews();
    title_->setFrame(0, 0, width(), titleHeight);
    // There is a gap below the title where the panel has room for it, so that the last row is never cut.
    const double top = std::min(titleHeight + gap, size().beside - size().below);
    table_->setFrame(0, top, width(), panelHeight() - top - size().below);
    table_->setScrollEnabled(wholeHeight() > size().highest);
}

void ZuvoSelectBaseView::report(const QStringList& chosen)
{
    if (fadeOut() && closeBlock_)
        closeBlock_(chosen);
}

// ZuvoSingleSelectView

void ZuvoSingleSelectView::setSelectedData(const QString& text)
{
    selected_ = text;
    tableView().reloadData();
}

std::shared_ptr<TableViewCell> ZuvoSingleSelectView::cellForRow(TableView& table, const IndexPath& path)
{
    auto cell = table.reusableCell(QStringLiteral("singleSelectCell"));
    const auto& option = dataArray()[path.row];
    cell->textLabel().setText(option);
    cell->textLabel().setTextColor(option == selected_ ? chosenColor : QColor(Qt::black));
    return cell;
}

void ZuvoSingleSelectView::didSelectRow(TableView& table, const IndexPath& path)
{
    table.deselectRow(path, false);
    setSelectedData(dataArray()[path.row]);
    chooseButtonClick();
}

// ZuvoMultiSelectCell

ZuvoMultiSelectCell::ZuvoMultiSelectCell()
{
    title_ = contentView().add<Label>();
    title_->setFont(font(16));
    title_->setTextColor(look::text);
    title_->setShrinksToFit();
    status_ = contentView().add<Button>();
    status_->setImage(Image::named(QStringLiteral("K【空气净化器】$按钮选框未选中.png")));
    status_->setImage(Image::named(QStringLiteral("K【空气净化器】$按钮选框选中.png")), State::Selected);
    status_->setUserInteractionEnabled(false);
}

void ZuvoMultiSelectCell::layoutSubviews()
{
    TableViewCell::layoutSubviews();
    title_->setFrame(20, 5, width() - 70, height() - 10);
    status_->setFrame(width() - 50, 5, 40, height() - 10);
}

// ZuvoMultiSelectView

ZuvoMultiSelectView::ZuvoMultiSelectView(const QRectF& frame, const QStringList& options,
                                         CloseBlock closeBlock)
    : ZuvoSelectBaseView(frame, options, std::move(closeBlock))
{
    buttons_ = popUpBgView().add<ChoiceBar>();
    buttons_->setBackgroundColor(Qt::white);
    cancelButton().on(Event::UpInside, this, &ZuvoMultiSelectView::closeButtonClick);
    sureButton().on(Event::UpInside, this, &ZuvoMultiSelectView::sureButtonClick);
}

void ZuvoMultiSelectView::setSelectedData(const QStringList& texts)
{
    selected_ = texts;
    tableView().reloadData();
}

void ZuvoMultiSelectView::layoutSubviews()
{
    ZuvoSelectBaseView::layoutSubviews();
    buttons_->place();
}

std::shared_ptr<TableViewCell> ZuvoMultiSelectView::cellForRow(TableView& table, const IndexPath& path)
{
    auto cell = table.reusableCell<ZuvoMultiSelectCell>(QStringLiteral("multiSelectCell"));
    const auto& option = dataArray()[path.row];
    const bool ticked = selected_.contains(option);
    cell->titleLabel().setText(option);
    cell->titleLabel().setTextColor(ticked ? chosenColor : QColor(Qt::black));
    cell->statusButton().setSelected(ticked);
    return cell;
}

void ZuvoMultiSelectView::didSelectRow(TableView& table, const IndexPath& path)
{
    const auto option = dataArray()[path.row];
    if (selected_.removeAll(option) == 0)
        selected_.append(option);
    table.reloadData();
}

}  // namespace ui
