#pragma once

#include "ui/kit/pages.h"

namespace adding {

// Enters one of the shared steps under the name that it has in a flow, with what it is made from.
template <class Step, class... Arguments>
void registerStep(const QString& name, Arguments... arguments)
{
    ui::registerPage(name, [=](const std::any&) { return std::make_shared<Step>(arguments...); });
}

}  // namespace adding
