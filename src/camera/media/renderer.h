#pragma once

#include "ui/kit/controller.h"
#include "ui/kit/videoview.h"

namespace camera {

// Its view shows a camera's video: grey until the first picture, then the newest one, filling it.
class MyGLViewController : public ui::Controller {
public:
    void WriteYUVFrame(ui::YuvPicture picture);
    void loadView() override;
};

}  // namespace camera
