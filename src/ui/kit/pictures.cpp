#include "ui/kit/pictures.h"

namespace ui
{

Image pictureNamed(const QString&)
{
    return {};
}

}  // namespace ui
