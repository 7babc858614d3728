#include "ir/pages.h"

#include "ui/kit/pages.h"

namespace ir {

void registerPages()
{
    ui::registerPagesToCome({"IRSensorVC", "IRSetTopBoxVC", "IRTelevisionVC", "IRAirConditionerVC"});
}

}  // namespace ir
