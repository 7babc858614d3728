#include "ui/kit/pages.h"

#include "platform/mistake.h"
#include "platform/registry.h"
#include "platform/reset.h"
#include "ui/kit/pagenames.h"
#include "ui/kit/plainpage.h"

namespace ui {
namespace {

struct Pages {
    platform::Registry<std::shared_ptr<Controller>(const std::any&)> makers;
    QStringList toCome;
};

Pages& pages()
{
    static Pages all = [] {
        platform::atReset([] { pages() = {}; });
        return Pages();
    }();
    return all;
}

}  // namespace

void registerPage(const QString& name, PageMaker maker)
{
    pages().makers.add(name, std::move(maker));
}

void registerPagesToCome(const QStringList& names)
{
    for (const auto& name : names) {
        if (hasPage(name))
            platform::mistake(QStringLiteral("The page %1 exists, but is listed as still to come").arg(name));
    }
    pages().toCome += names;
}

bool hasPage(const QString& name)
{
    return pages().makers.contains(name);
}

std::shared_ptr<Controller> makePage(const QString& name, const std::any& argument)
{
    if (!hasPage(name) && !pages().toCome.contains(name))
        platform::mistake(QStringLiteral("No room has entered a page named %1").arg(name));
    auto page = pages().makers.make(name, argument);
    if (!page)
        page = std::make_shared<PlainPage>(name);
    page->setClassName(name);
    return page;
}

QStringList pageNames()
{
    auto names = pages().makers.names();
    names.sort();
    return names;
}

void checkArgument(const QString& page, const std::any& given, const std::type_info& taken)
{
    if (given.has_value() && given.type() != taken) {
        platform::mistake(QStringLiteral("The page %1 takes %2 and was given %3")
                              .arg(page, shortName(taken), shortName(given.type())));
    }
}

}  // namespace ui
