#include "mall/pages.h"

#include "ui/kit/pages.h"

namespace mall {

void registerPages()
{
    ui::registerPagesToCome({"KRGoodslistVC", "MyOrderListVC", "MyBillsListVC"});
}

}  // namespace mall
