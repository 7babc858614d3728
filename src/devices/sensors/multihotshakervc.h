#pragma once

#include "home/device.h"
#include "ui/kit/controller.h"
#include "ui/kit/gridview.h"

namespace devices {

// One shaker in the security centre.
class ShakerTile : public ui::GridCell {
public:
    enum Mode { Motion = 0, Privacy = 1 };
    enum Status { Charging = 0, Charged = 1 };

    ShakerTile();

    void setMode(Mode mode);
    void setStatus(Status status) { battery_->setHidden(status != Charging); }
    bool online() const { return offline_->isHidden(); }
    void setOnline(bool online);
    QString name() const { return caption_->text(); }
    void setName(const QString& name) { caption_->setText(name); }

private:
    std::shared_ptr<ui::ImageView> mode_, battery_, icon_, offline_;
    std::shared_ptr<ui::Label> caption_;
};

// The dashboard of the security centre, with room for the tiles below it. All that it says is fixed.
class MultiHotShakerView : public ui::View {
public:
    explicit MultiHotShakerView(const QRectF& frame);

    ui::ScrollView& scrollView() { return *scroll_; }
    ui::Button& btn_user() { return *back_; }  // the way back
    ui::Button& btn_more() { return *more_; }

private:
    std::shared_ptr<ui::ScrollView> scroll_;
    std::shared_ptr<ui::Button> back_, more_;
};

// No page of the application opens this: shakers have tiles on the home page, see app/tiles.h.
// The security centre: a tile for each shaker, which opens its page.
class MultiHotShakerVC : public ui::Controller, public ui::GridDataSource, public ui::GridDelegate {
public:
    explicit MultiHotShakerVC(home::Devices shakers) : shakerArray_(std::move(shakers)) {}

    MultiHotShakerView& centreView() { return static_cast<MultiHotShakerView&>(*view()); }

    void loadView() override;
    void viewDidLoad() override;
    void viewWillAppear(bool animated) override;

    int numberOfItems(ui::GridView&) override { return int(shakerArray_.size()) + 1; }
    std::shared_ptr<ui::GridCell> cellForItem(ui::GridView& grid, int index) override;
    void didTapItem(ui::GridView&, int index) override;

private:
    void navLeft();
    void setupGridView();

    home::Devices shakerArray_;
};

}  // namespace devices
