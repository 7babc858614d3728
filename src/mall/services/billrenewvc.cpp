#include "mall/services/billrenewvc.h"

#include "linkage/upkeep.h"
#include "mall/goodspublic.h"
#include "mall/goodsrow.h"
#include "ui/kit/toast.h"

namespace mall {

using namespace ui;

namespace {

class KRBillRenewCell : public TableViewCell {
public:
    KRBillRenewCell()
        : goods(contentView().add<GoodsRow>(GoodsRow::Renewal)),
          selectButton(addChoiceMark(contentView(), {wide - 54, 0, 44, GoodsRow::high}))
    {
        setSelectionStyle(Selection::None);
        contentView().setBackgroundColor(look::rowGround);
    }

    const std::shared_ptr<GoodsRow> goods;
    const std::shared_ptr<Button> selectButton;
};

class KRBillRenewHeader : public View {
public:
    KRBillRenewHeader() : View({0, 0, wide, 30})
    {
        addLabel({.frame = {15, 0, wide - 30, 30},
                  .text = "*以下服务可以续费到当前服务中",
                  .size = 10,
                  .color = look::detail});
    }
};

// The services to choose from, and the two ways to renew.
class KRBillRenewView : public View {
public:
    explicit KRBillRenewView(const QRectF& frame) : View(frame)
    {
        tableView = addTable(*this, add<KRBillRenewHeader>()->height(), 44);
        tableView->setRowHeight(GoodsRow::high);
        tableView->setSeparatorColor(look::listLine);
        const auto bar = addBottomBar(*this, 44, look::white);
        renewButton = bar->addButton({.frame = {0, 0, wide / 2, 44}, .title = "续费", .color = look::step});
        payButton = bar->addButton(
            {.frame = {wide / 2, 0, wide / 2, 44}, .title = "购买", .color = look::otherAnswer});
        bar->addLine({wide / 2, 0, 1, 44}, look::formLine);
        bar->addLine({0, 0, wide, 1}, look::formLine);
    }

    std::shared_ptr<TableView> tableView;
    std::shared_ptr<Button> renewButton, payButton;
};

}  // namespace

void KRBillRenewVC::viewDidLoad()
{
    setUp(QStringLiteral("服务续费"));
    const auto content = addFilling<KRBillRenewView>(*view(), barHeight, 0);
    content->tableView->setDataSource(this);
    content->tableView->setDelegate(this);
    content->renewButton->onTap(this, &KRBillRenewVC::renewButtonClick);
    content->payButton->onTap(this, &KRBillRenewVC::payButtonClick);
}

std::shared_ptr<TableViewCell> KRBillRenewVC::cellForRow(TableView& table, const IndexPath& path)
{
    const auto& bill = usableBills_[path.row];
    const auto cell = table.reusableCell<KRBillRenewCell>("KRBillRenewCell");
    cell->goods->show({KRGoodsPublic::goodsSmallPicHandle(bill.spu.smallPic), bill.goodsName,
                       bill.spu.description(), priceText(centsOf(bill.spu.price))});
    cell->selectButton->setSelected(compareBill(bill));
    return cell;
}

void KRBillRenewVC::didSelectRow(TableView& table, const IndexPath& path)
{
    table.deselectRow(path);
    if (const auto id = usableBills_[path.row].billingId; !selectedBills_.removeOne(id))
        selectedBills_ += id;
    table.reloadData();
}

void KRBillRenewVC::renewButtonClick()
{
    if (selectedBills_.isEmpty())
        return makeToast(QStringLiteral("请至少选中一个服务才能续费"));
    if (sending_.isUnderWay())
        return;
    const auto answered = [this](const cloud::Answer& answer) {
        if (answer.isConfirmed()) {
            popPage();
            removeFromParent();  // also from below a camera's page: the chosen services are used up
        } else {
            sayRefusal(answer.json);
        }
        // It may have been done, though the answer was lost, or one of them has gone.
        linkage::serviceRenewed(currentBill_.billingId);
        watcher_.ended(true);
    };
    userSDK().renewGoodsWithUserToken(userToken(), currentBill_.billingId, selectedBills_, {},
                                      sending_.begin(*view()).until(guard(answered)));
}

}  // namespace mall
