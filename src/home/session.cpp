#include "home/session.h"

#include <utility>

namespace home {
namespace {

std::function<void(bool)>& sessionEnd()
{
    static std::function<void(bool)> end;
    return end;
}

}  // namespace

void endSession(bool forced)
{
    if (const auto& end = sessionEnd())
        end(forced);
}

void setSessionEnd(std::function<void(bool forced)> end)
{
    sessionEnd() = std::move(end);
}

}  // namespace home
