#pragma once

#include <QDateTime>

// Date and time as the user reads them. The clock that measures delays is another one: mainloop.h.
namespace platform {

// Now, in the phone's time zone. From any thread.
QDateTime timeOfDay();

// For tests and the simulator: sets the time of day, which then runs on or stands still.
enum class Hands { Run, Stand };
void setTimeOfDay(const QDateTime& time, Hands hands);
void moveTimeOfDay(qint64 seconds);
void resetTimeOfDay();  // the system's again

}  // namespace platform
