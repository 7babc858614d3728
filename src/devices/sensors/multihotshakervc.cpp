#include "devices/sensors/multihotshakervc.h"

#include "devices/sensors/hotshakervc.h"
#include "platform/notifications.h"
#include "screens/zuvomessagevc.h"
#include "ui/kit/colors.h"
#include "ui/kit/forms.h"
#include "ui/kit/tabcontroller.h"

namespace devices {

using namespace ui;

namespace {

constexpr QRectF tile(0, 0, 90, 106);
constexpr double gridTop = 350;

void addBackground(GridCell& cell)
{
    cell.contentView().addPicture({.frame = tile, .name = "主页瓦块背景.png"})->setCornerRadius(8);
}

}  // namespace

ShakerTile::ShakerTile()
{
    addBackground(*this);
    auto& content = contentView();
    mode_ = content.addPicture({.frame = {0, 0, 24, 24}});
    battery_ = content.addPicture({.frame = {60, 0, 30, 20}, .name = "A【安全中心】$设备充电提示.png"});
    icon_ = content.addPicture({.frame = {15, 23, 60, 60}});
    caption_ = content.addLabel({.frame = {10, 76, 70, 30},
                                 .size = 12,
                                 .color = look::detail,
                                 .align = Qt::AlignCenter,
                                 .shrinks = true});
    offline_ = content.addPicture(
        {.frame = tile, .name = "A【安全中心】$断线提示.png", .mode = ContentMode::Center});
    offline_->setBackgroundColor(rgb(0xFFFFFF, 0.3));
    offline_->setCornerRadius(8);
    setMode(Motion);
    setStatus(Charged);
    setOnline(false);
}

void ShakerTile::setMode(Mode mode)
{
    mode_->setImage(
        Image::named(mode == Motion ? "A【安全中心】$爆品运动模式.png" : "A【安全中心】$爆品隐私模式.png"));
}

void ShakerTile::setOnline(bool online)
{
    offline_->setHidden(online);
    icon_->setImage(
        Image::named(online ? "A【安全中心】$Tessor图标72.png" : "A【安全中心】$Tessor离线图标72.png"));
}

MultiHotShakerView::MultiHotShakerView(const QRectF& frame) : View(frame)
{
    const auto pattern = Image::named("Z【Tessor警报】$布防背景图案平铺.png");
    setBackgroundPattern(pattern);
    scroll_ = add<ScrollView>(bounds());
    scroll_->setGrowsWithParent(true);
    scroll_->setShowsVerticalScrollIndicator(false);

    scroll_->addPicture({.frame = {86.5, 85, 147, 147}, .name = "A【安全中心】$圆盘刻度.png"});
    scroll_->addPicture({.frame = {115, 113.5, 90, 90}, .name = "A【安全中心】$布防等级.png"});
    scroll_->addLabel({.frame = {110, 128.5, 100, 60},
                       .text = "5",
                       .size = 36,
                       .bold = true,
                       .color = look::white,
                       .align = Qt::AlignCenter});
    double y = 252;
    for (const char* line : {"防盗安全", "消防安全", "隐私安全"})
        scroll_->addLabel(
            {.frame = {24, std::exchange(y, y + 30), 80, 30}, .text = line, .color = look::white});
    // The logo ends where the tiles begin.
    scroll_->addPicture({.frame = {173, gridTop - 33, 123, 20}, .name = "A【安全中心】$安全中心logo.png"})
        ->addLabel({.frame = {63, 0, 60, 20}, .text = "安全中心", .size = 14, .color = look::white});

    const auto bar = addView({.frame = {0, 0, width(), 64}});
    bar->setBackgroundPattern(pattern);
    back_ = bar->addButton({.frame = {0, 20, 44, 44}, .picture = "title_back", .pressed = "title_back_h"});
    bar->addLabel({.frame = {85, 27, 150, 30},
                   .text = "安全防御",
                   .size = 17,
                   .color = look::white,
                   .align = Qt::AlignCenter});
    more_ = bar->addButton({.frame = {270, 20, 44, 44},
                            .picture = "A【安全中心】$按钮更多白色.png",
                            .pressed = "A【安全中心】$按钮更多白色_h.png"});
}

void MultiHotShakerVC::loadView()
{
    setView(std::make_shared<MultiHotShakerView>(wholeScreen()));
}

void MultiHotShakerVC::viewDidLoad()
{
    setupGridView();
    centreView().btn_user().onTap(this, &MultiHotShakerVC::navLeft);
    centreView().btn_more().onTap(this, [] { addDevice(); });
}

void MultiHotShakerVC::viewWillAppear(bool)
{
    Window::key()->setStatusBar(Window::StatusBar::Dark);
}

void MultiHotShakerVC::navLeft()
{
    if (tabController())
        tabController()->popPage();
    else
        popPage();
}

void MultiHotShakerVC::setupGridView()
{
    const int furtherRows = (int(shakerArray_.size()) - 1) / 3;
    auto& scroll = centreView().scrollView();
    const auto grid =
        scroll.add<GridView>(QRectF(0, gridTop, view()->width(), furtherRows * tile.height() + 312));
    grid->setBackgroundColor(QColor::fromRgbF(0.9f, 0.9f, 0.9f));
    grid->setItemSize(tile.size());
    grid->setSpacing(12);
    grid->setEdgeInsets({12, 12, 12, 12});
    grid->setBounces(false);
    grid->setDataSource(this);
    grid->setDelegate(this);
    scroll.setContentSize({view()->width(), gridTop + (furtherRows + 2) * tile.height()});
}

std::shared_ptr<GridCell> MultiHotShakerVC::cellForItem(GridView&, int index)
{
    if (index == shakerArray_.size()) {
        const auto cell = std::make_shared<GridCell>();
        addBackground(*cell);
        cell->contentView().addPicture(
            {.frame = {13.5, 15.9, 63, 74.2}, .name = "A【安全中心】$添加按钮.png"});
        return cell;
    }
    const auto cell = std::make_shared<ShakerTile>();
    cell->setOnline(shakerArray_[index]->online);
    cell->setStatus(ShakerTile::Charging);
    cell->setName(shakerArray_[index]->alias());
    return cell;
}

void MultiHotShakerVC::didTapItem(GridView&, int index)
{
    if (index == shakerArray_.size())
        return;
    pushPage(std::make_shared<HotShakerVC>(shakerArray_[index], HotShakerVC::InCentre));
    platform::notify(screens::shakerChange, shakerArray_[index]);
}

}  // namespace devices
