#include "linkage/ui/pages.h"

#include "ui/kit/pages.h"

namespace linkage {

void registerPages()
{
    ui::registerPagesToCome({"SLLinkageListVC", "KRModeListVC"});
}

}  // namespace linkage
