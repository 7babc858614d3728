#pragma once

#include "platform/delegate.h"

namespace ui {

using platform::Delegate;

}  // namespace ui
