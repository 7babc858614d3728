#pragma once

#include "camera/channel/threads.h"

namespace camera {

// Reads a reply or an alarm, on the thread that received it, and answers what there is to tell of it, if
// anything.
Mailbox::News ProcessCommand(int code, const QByteArray& body);

}  // namespace camera
