#pragma once

#include "ui/kit/controller.h"

#include <QMap>
#include <QStringList>

namespace stranger {

// The classes of the application's pages, without those that others are derived from.
QStringList pageClasses();

// Pages by name that no tile, no row of "我的" and no flow begins with, and an argument for each from the
// furnished home. One whose device has been deleted is left out.
QMap<QString, std::any> furtherPages();

// The pages of the flows that add devices. One is opened within its flow, as if the first hub had been found.
QStringList flowSteps();
void openFlowStep(const QString& name, ui::Controller& from);

}  // namespace stranger
