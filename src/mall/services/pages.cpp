#include "mall/services/pages.h"

#include "mall/services/billslistvc.h"
#include "ui/kit/pages.h"

namespace mall {

void registerServicePages()
{
    ui::registerPages<MyBillsListVC>();
}

}  // namespace mall
