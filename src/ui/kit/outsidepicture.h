#pragma once

#include <QImage>

#include <functional>

// Pictures of the web and of cameras. A few of their bytes could ask for gigabytes or for minutes, so they
// are looked at before any decoder sees them.
namespace ui {

// A JPEG, PNG or GIF picture, upright and as large as `fit` answers for its size. None when that answers
// nothing, or when the picture asks for more than real ones do. On any thread.
QImage readOutsidePicture(const QByteArray& bytes, const std::function<QSize(QSize)>& fit);

// Each frame header of a JPEG picture makes room for all its pixels, and each scan is a pass over them. Real
// pictures have one header and one scan, or some ten. Such bytes elsewhere are rare.
inline bool isUsualJpeg(QByteArrayView jpeg)
{
    int found = 0;
    for (auto at = jpeg.indexOf('\xFF'); at >= 0 && at + 1 < jpeg.size(); at = jpeg.indexOf('\xFF', at + 1))
        found += QByteArrayView("\xC0\xC1\xC2\xC3\xF7\xDA").contains(jpeg[at + 1]);
    return found <= 64;
}

}  // namespace ui
