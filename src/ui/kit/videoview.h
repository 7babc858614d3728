#pragma once

#include "ui/kit/imageview.h"

namespace ui {

// A picture of a video, cheap to copy: all its luma bytes row by row, then a quarter as many of U, then of V.
struct YuvPicture {
    QByteArray bytes;
    int width = 0;
    int height = 0;

    bool isWhole() const
    {
        return width > 0 && height > 0 && width % 2 == 0 && height % 2 == 0 &&
               bytes.size() / 3 * 2 >= qsizetype(width) * height;
    }
};

// Shows the newest picture of a video, stretched to its bounds unless another mode is set. It takes no
// touches.
class VideoView : public View {
public:
    explicit VideoView(const QRectF& frame = {});

    const YuvPicture& picture() const { return picture_; }
    void setPicture(YuvPicture picture);  // one that isn't whole shows nothing
    void setContentMode(ContentMode mode);

    void paint(QPainter& painter) override;

private:
    YuvPicture picture_;
    ContentMode mode_ = ContentMode::Stretch;
    QImage pixels_;  // made when the picture is painted, so one that is never seen costs nothing
    bool converted_ = false;
};

}  // namespace ui
