#include "mall/goodslistvc.h"

#include "mall/goodsinfovc.h"
#include "mall/goodspublic.h"
#include "mall/goodsrow.h"
#include "ui/kit/imageloader.h"
#include "ui/pages/krwindow.h"

namespace mall {

using namespace ui;

KRGoodsCell::KRGoodsCell()
{
    auto& row = contentView();
    const double foot = high - 30;
    row.addLine({0, high - 1, wide, 1});
    picture_ = addGoodsPicture(row, {6, 6, 56, 56}, 6.6);
    freeMark_ = addFreeMark(row);
    name_ = row.addLabel({.frame = {74, 10, 210, 20}, .size = 14, .color = Qt::black});
    price_ = row.addLabel({.frame = {74, foot, 80, 20}, .size = 14, .color = Qt::red, .shrinks = true});
    listPrice_ =
        row.addLabel({.frame = {160, foot, 80, 20}, .size = 12, .color = look::aside, .shrinks = true});
    sales_ = row.addLabel(
        {.frame = {wide - 92, foot, 80, 20}, .size = 12, .color = look::aside, .align = Qt::AlignRight});
}

void KRGoodsCell::setGoodsItem(const GoodsSummary& goodsItem)
{
    if (const auto address = KRGoodsPublic::goodsSmallPicHandle(goodsItem.smallPic); address.isEmpty())
        loadImage(*picture_, address, Image::named("F【服务购买】服务图标1.png"));
    else
        loadGoodsPicture(*picture_, address);
    freeMark_->setHidden(goodsItem.isFree != 0);
    name_->setText(goodsItem.name);
    showFigures(goodsItem, *price_, *listPrice_, *sales_);
}

void KRGoodslistVC::viewDidLoad()
{
    constexpr double tabBar = 52;
    setUp(QStringLiteral("智慧服务"), look::formGround, NoLeft);
    const std::shared_ptr<KRGoodslistView> table = addTable(*view(), barHeight, tabBar);
    table->setRowHeight(KRGoodsCell::high);
    table->setShowsVerticalScrollIndicator(false);
    table->setDataSource(this);
    table->setDelegate(this);
    const auto take = [this](const QJsonArray& entries, bool) {
        goods_.clear();
        for (const QJsonValue entry : entries)
            goods_ += platform::fromJson<GoodsSummary>(entry);
    };
    pager_.emplace(*this, table,
                   Pager::Rules{.ask = [](auto page, auto done) { userSDK().goods_list(page, done); },
                                .member = "list_goods",
                                .take = take,
                                .covered = KRWindow::sharedWindow().get()});
}

void KRGoodslistVC::viewWillAppear(bool animated)
{
    MallPage::viewWillAppear(animated);
    if (pager_->needsReading())
        pager_->readSoon();
}

std::shared_ptr<TableViewCell> KRGoodslistVC::cellForRow(TableView& table, const IndexPath& path)
{
    const auto cell = table.reusableCell<KRGoodsCell>("KRGoodslistVC");
    cell->setGoodsItem(goods_[path.row]);
    return cell;
}

void KRGoodslistVC::didSelectRow(TableView& table, const IndexPath& path)
{
    table.deselectRow(path);
    pushPage(std::make_shared<KRGoodsInfoVC>(goods_[path.row].goodsID));
}

}  // namespace mall
