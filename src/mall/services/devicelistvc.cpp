#include "mall/services/devicelistvc.h"

#include "home/datacache.h"
#include "screens/shop.h"
#include "ui/widgets/tips.h"

namespace mall {

using namespace ui;

namespace {

class MGDeviceListCell : public TableViewCell {
public:
    MGDeviceListCell()
    {
        setSelectionStyle(Selection::None);
        auto& row = contentView();
        row.setBackgroundColor(look::rowGround);
        lbl_title_ = row.addLabel({.frame = {20, 3, 250, 25}, .size = 16});
        lbl_subTitle_ = row.addLabel({.frame = {20, 25, 250, 20}, .size = 12});
        row.addLine({0, 47, wide, 1}, look::plain);
    }

    void show(const home::EPDevice& device, bool isMarked)
    {
        lbl_title_->setText(device.alias());
        lbl_subTitle_->setText(device.epId());
        for (const auto& label : {lbl_title_, lbl_subTitle_})
            label->setTextColor(isMarked ? look::served : Qt::black);
    }

private:
    std::shared_ptr<Label> lbl_title_, lbl_subTitle_;
};

}  // namespace

MGDeviceListVC::MGDeviceListVC(const home::EPDevice& device, Block block)
    : block_(std::move(block)),
      devices_(home::KRDataCache::sharedInstance().getDeviceWithEpType(device.epType.toInt()))
{
    // Two hubs may list it.
    const auto present = home::KRDataCache::sharedInstance().getDeviceWithEpId(device.epId());
    const auto appId = device.appId.isEmpty() && present ? present->appId : device.appId;
    for (int row = 0; row < devices_.size(); ++row) {
        if (devices_[row]->epId() == device.epId() && devices_[row]->appId == appId)
            selectRow_ = row;
    }
}

void MGDeviceListVC::viewDidLoad()
{
    setUp(QStringLiteral("管理"));
    const std::shared_ptr<MGDeviceListView> table = addTable(*view(), barHeight);
    table->setRowHeight(48);
    table->setBounces(false);
    table->setShowsVerticalScrollIndicator(false);
    table->setDataSource(this);
    table->setDelegate(this);
    table->reloadData();
    if (devices_.isEmpty())
        KRDataTipView::showInView(*table, KRDataTipView::Buy, QStringLiteral("暂无设备"),
                                  &screens::gotoTmall);
    else if (selectRow_ >= 0)
        table->scrollToRow({0, selectRow_}, TableView::Position::Top, false);
}

void MGDeviceListVC::viewWillDisappear(bool animated)
{
    MallPage::viewWillDisappear(animated);
    if (selectRow_ >= 0)
        block_(*devices_[selectRow_]);
}

std::shared_ptr<TableViewCell> MGDeviceListVC::cellForRow(TableView& table, const IndexPath& path)
{
    const auto cell = table.reusableCell<MGDeviceListCell>("MGDeviceListCell");
    cell->show(*devices_[path.row], path.row == selectRow_);
    return cell;
}

void MGDeviceListVC::didSelectRow(TableView& table, const IndexPath& path)
{
    selectRow_ = path.row;
    table.reloadData();
    popPage();
}

}  // namespace mall
