#pragma once

#include <QByteArray>
#include <QString>

namespace simulator {

// A picture that is always the same for a name, as JPEG.
QByteArray pictureNamed(const QString& name);

}  // namespace simulator
