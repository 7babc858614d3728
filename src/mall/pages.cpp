#include "mall/pages.h"

#include "mall/hotmallvc.h"
#include "ui/kit/pages.h"

namespace mall {

void registerPages()
{
    ui::registerPagesWith<HotMallVC::Argument, HotMallVC>();
    ui::registerPagesToCome({"KRGoodslistVC", "MyOrderListVC", "MyBillsListVC"});
}

}  // namespace mall
