#include "app/moderow.h"

namespace app {

ModeRow::ModeRow(const QRectF& frame, Tapped tapped)
    : GridView(frame, Arrangement::Line), tapped_(std::move(tapped))
{
    setItemSize(ModeTile::size);
    setEdgeInsets(QMarginsF(6, 0, 6, 0));
    setShowsHorizontalScrollIndicator(false);
    setDataSource(this);
    setDelegate(this);
}

void ModeRow::setModes(const home::Modes& modes)
{
    modes_ = modes;
    setBackgroundColor(modes.isEmpty() ? Qt::transparent : Qt::white);
    reloadData();
}

void ModeRow::setCurrent(const QString& modeId)
{
    if (std::exchange(current_, modeId) != modeId)
        reloadData();
}

std::shared_ptr<ui::GridCell> ModeRow::cellForItem(ui::GridView& grid, int index)
{
    auto cell = grid.reusableCell<ModeTile>(QStringLiteral("mode"));
    cell->show(modes_[index], modes_[index].modeId == current_);
    return cell;
}

void ModeRow::didTapItem(ui::GridView&, int index)
{
    tapped_(modes_[index]);
}

}  // namespace app
