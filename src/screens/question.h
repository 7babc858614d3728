#pragma once

#include "platform/mainloop.h"

#include <QString>

namespace screens {

// "取消" or "确定" over the window. Without a question, the usual one whether to delete.
void askWhether(const QString& question, platform::Task sure);

}  // namespace screens
