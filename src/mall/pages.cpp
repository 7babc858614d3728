#include "mall/pages.h"

#include "mall/goodslistvc.h"
#include "mall/hotmallvc.h"
#include "mall/orderlistvc.h"
#include "ui/kit/pages.h"

namespace mall {

void registerPages()
{
    ui::registerPages<KRGoodslistVC>();
    ui::registerPagesWith<HotMallVC::Argument, HotMallVC>();
    // Whether it shows the paid orders, as it does without an argument.
    const QString orders = QStringLiteral("MyOrderListVC");
    ui::registerPage(orders, [=](const std::any& given) {
        ui::checkArgument(orders, given, typeid(bool));
        const auto* paid = std::any_cast<bool>(&given);
        return std::make_shared<MyOrderListVC>(!paid || *paid);
    });
}

}  // namespace mall
