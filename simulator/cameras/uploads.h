#pragma once

#include <QString>

namespace simulator {

// What a camera has stored in the cloud under a name that begins with its time, "20160503075900-video.mp4": a
// clip of two seconds, or for any other ending a JPEG picture.
QByteArray uploadNamed(const QString& name);

}  // namespace simulator
