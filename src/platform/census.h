#pragma once

#include <QStringList>

// What is registered at this moment, for tests that look whether anything has been left behind.
namespace platform {

int waitingTimers();
QStringList observedNames();  // once for each listener

}  // namespace platform
