#include "camera/media/renderer.h"

namespace camera {

void MyGLViewController::loadView()
{
    const auto video = std::make_shared<ui::VideoView>(wholeScreen());
    video->setBackgroundColor(QColor::fromRgbF(0.3f, 0.3f, 0.3f));
    setView(video);
}

void MyGLViewController::WriteYUVFrame(ui::YuvPicture picture)
{
    static_cast<ui::VideoView&>(*view()).setPicture(std::move(picture));
}

}  // namespace camera
