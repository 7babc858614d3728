#pragma once

#include "app/tiles.h"
#include "home/datacache.h"

namespace app {

// The user's modes side by side. The one that was called last is marked.
class ModeRow : public ui::GridView, public ui::GridDataSource, public ui::GridDelegate {
public:
    using Tapped = std::function<void(const model::KRMode& mode)>;
    ModeRow(const QRectF& frame, Tapped tapped);

    void setModes(const home::Modes& modes);
    void setCurrent(const QString& modeId);

    int numberOfItems(ui::GridView&) override { return int(modes_.size()); }
    std::shared_ptr<ui::GridCell> cellForItem(ui::GridView& grid, int index) override;
    void didTapItem(ui::GridView& grid, int index) override;

private:
    home::Modes modes_;
    QString current_;
    Tapped tapped_;
};

}  // namespace app
