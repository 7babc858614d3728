#include "linkage/ui/pages.h"

#include "linkage/ui/linkagelist.h"
#include "linkage/ui/modelist.h"
#include "ui/kit/pages.h"

namespace linkage {

void registerPages()
{
    ui::registerPagesWith<bool, SLLinkageListVC>();
    ui::registerPages<KRModeListVC>();
}

}  // namespace linkage
