#pragma once

#include <QImage>

#include <functional>

// Pictures of the web and of cameras. A few of their bytes could ask for gigabytes or for minutes, so they
// are looked at before any decoder sees them.
namespace ui {

// A JPEG, PNG or GIF picture, upright and as large as `fit` answers for its size. None when that answers
// nothing, or when the picture asks for more than real ones do. On any thread.
QImage readOutsidePicture(const QByteArray& bytes, const std::function<QSize(QSize)>& fit);

}  // namespace ui
