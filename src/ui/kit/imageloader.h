#pragma once

#include "ui/kit/image.h"

#include <functional>

namespace ui {

class ImageView;

// Shows a picture of the web in an image view. The placeholder shows at once and stays for an empty address
// or a failure. A view has one load: a later one ends the earlier, whose callbacks then stay silent. Pictures
// are kept in memory and on disk, within bounds.
void loadImage(ImageView& view, const QString& address, const Image& placeholder = {},
               std::function<void(const Image&)> done = {},
               std::function<void(const QString& reason)> failed = {});
// Lets go of the pictures in memory.
void forgetLoadedImages();

}  // namespace ui
