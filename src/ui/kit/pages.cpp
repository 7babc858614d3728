#include "ui/kit/pages.h"

#include "platform/registry.h"
#include "ui/kit/plainpage.h"

namespace ui {
namespace {

auto& registry()
{
    static platform::Registry<std::shared_ptr<Controller>(const std::any&)> pages;
    return pages;
}

}  // namespace

void registerPage(const QString& name, PageMaker maker)
{
    registry().add(name, std::move(maker));
}

bool hasPage(const QString& name)
{
    return registry().contains(name);
}

std::shared_ptr<Controller> makePage(const QString& name, const std::any& argument)
{
    auto page = registry().make(name, argument);
    if (!page)
        page = std::make_shared<PlainPage>(name);
    page->setClassName(name);
    return page;
}

}  // namespace ui
