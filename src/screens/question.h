#pragma once

#include "home/device.h"
#include "platform/mainloop.h"

namespace screens {

// "取消" or "确定" over the window. Without a question, the usual one whether to delete. With a camera among
// what is deleted it tells what becomes of its recordings.
void askWhether(const QString& question, platform::Task sure, const home::Devices& deleted = {});

}  // namespace screens
