#include "ir/add/typeandbrand.h"

#include "ir/add/irdevicemodelvc.h"
#include "ir/library/codepackages.h"

namespace ir {

using namespace ui;

namespace {

constexpr QSizeF brandTile(320.0 / 3, 90);
constexpr int brandsOnAPage = 9;

QString iconOf(const Type& type)
{
    return IRDeviceAddPublic::typeImageNameWithId(type.type_id.toInt());
}

std::shared_ptr<GridCell> emptyTile(GridView& grid)
{
    auto tile = grid.reusableCell("tile");
    tile->contentView().removeAllSubviews();
    return tile;
}

}  // namespace

// IRDeviceTypeVC

void IRDeviceTypeVC::viewDidLoad()
{
    currentData_ = IRDeviceAddPublic::supportType(Type::allTypes());
    auto& page = *view();
    for (int row = 1; row <= (currentData_.size() + 2) / 3; ++row) {
        page.addPicture({.frame = {10, 105.0 * row + 70, 300, 1},
                         .name = "ir_device_add_seperateline.png",
                         .mode = ContentMode::Stretch});
    }
    const auto grid = page.add<GridView>(QRectF(0, 68, page.width(), page.height() - 68));
    grid->setGrowsWithParent(true);
    grid->setItemSize({60, 60});
    grid->setSpacing(50);
    grid->setEdgeInsets({20, 20, 20, 20});
    grid->setShowsVerticalScrollIndicator(false);
    grid->setDataSource(this);
    grid->setDelegate(this);
}

std::shared_ptr<GridCell> IRDeviceTypeVC::cellForItem(GridView& grid, int index)
{
    const auto& type = currentData_[index];
    auto tile = emptyTile(grid);
    tile->contentView().addPicture({.frame = {8, 0, 45, 25}, .name = iconOf(type)});
    addText(tile->contentView(),
            {.frame = {0, 25, 60, 35}, .text = type.type_value, .size = 12, .bold = true});
    return tile;
}

void IRDeviceTypeVC::didTapItem(GridView&, int index)
{
    pushPage(std::make_shared<IRDeviceBrandVC>(device(), currentData_[index]));
}

// IRDeviceBrandVC

IRDeviceBrandVC::IRDeviceBrandVC(Device transmitter, Type type)
    : IRAddPage(std::move(transmitter), QStringLiteral("添加%1遥控器").arg(type.type_value)),
      type_(std::move(type))
{
}

void IRDeviceBrandVC::viewDidLoad()
{
    currentData_ = Brand::brandsWithType(type_.type_value);
    auto& page = *view();
    const double middle = page.width() / 2;
    page.addPicture(
        {.frame = {middle - 25, 62.5, 50, 35}, .name = iconOf(type_), .mode = ContentMode::Center});
    addText(page, {.frame = {middle - 25, 87.5, 50, 35}, .text = type_.type_value, .size = 12});
    addText(page, {.frame = {middle - 50, 112.5, 100, 25},
                   .text = QStringLiteral("共有%1种品牌").arg(currentData_.size()),
                   .size = 12});
    page.addPicture({.frame = {0, 137.5, page.width(), 1},
                     .name = "ir_device_seperateline.png",
                     .mode = ContentMode::Stretch});

    pageControl_ = page.add<PageDots>(QRectF(0, page.height() - 40, page.width(), 20));
    pageControl_->setStaysAtBottom(true);
    pageControl_->setUserInteractionEnabled(false);
    pageControl_->setCurrentColor(look::white);
    pageControl_->setOtherColor(look::gray);
    pageControl_->setNumberOfPages(int(currentData_.size() - 1) / brandsOnAPage + 1);

    const auto grid = page.add<GridView>(QRectF(0, 150, page.width(), 300), GridView::Arrangement::Pages);
    grid->setItemSize(brandTile);
    grid->setShowsHorizontalScrollIndicator(false);
    grid->setDataSource(this);
    grid->setDelegate(this);
}

std::shared_ptr<GridCell> IRDeviceBrandVC::cellForItem(GridView& grid, int index)
{
    auto tile = emptyTile(grid);
    addText(tile->contentView(), {.frame = {9, brandTile.height() / 2 - 26, brandTile.width() - 18, 52},
                                  .text = currentData_[index].brand_value,
                                  .size = 14,
                                  .bold = true,
                                  .fill = QColor(255, 255, 255, 30),
                                  .radius = 8});
    return tile;
}

void IRDeviceBrandVC::didTapItem(GridView&, int index)
{
    pushPage(std::make_shared<IRDeviceModelVC>(device(), type_, currentData_[index]));
}

void IRDeviceBrandVC::didScroll(ScrollView& grid)
{
    pageControl_->setCurrentPage(qRound(grid.contentOffset().x() / grid.width()));
}

}  // namespace ir
