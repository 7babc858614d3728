#include "platform/reset.h"

#include <vector>

namespace platform {
namespace {

auto& resets()
{
    static std::vector<std::function<void()>> all;
    return all;
}

}  // namespace

void atReset(std::function<void()> forget)
{
    resets().push_back(std::move(forget));
}

void resetAll()
{
    const auto all = resets();  // one may wake another singleton
    for (auto forget = all.rbegin(); forget != all.rend(); ++forget)
        (*forget)();
}

}  // namespace platform
