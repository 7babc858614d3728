#include "platform/mistake.h"

#include "platform/log.h"

namespace platform {
namespace {

auto& mistakeHandler()
{
    static std::function<void(const QString&)> handler = [](const QString& what) { LOG(what); };
    return handler;
}

}  // namespace

void mistake(const QString& what)
{
    mistakeHandler()(what);
}

void setMistakeHandler(std::function<void(const QString& what)> handler)
{
    mistakeHandler() = std::move(handler);
}

}  // namespace platform
