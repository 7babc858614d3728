#pragma once

#include "ui/kit/image.h"

namespace ui
{

// The picture catalogue: a drawing for every name that the screens use.
Image pictureNamed(const QString& name);

}  // namespace ui
