#include "ui/kit/pages.h"

#include "platform/mainloop.h"
#include "platform/mistake.h"
#include "platform/registry.h"
#include "platform/reset.h"
#include "ui/kit/pagenames.h"

namespace ui {
namespace {

using Pages = platform::Registry<std::shared_ptr<Controller>(const std::any&)>;

struct UnknownPage : Controller {
    void viewDidAppear(bool) override
    {
        platform::after(this, platform::Ms(0), [this] { popPage(); });
    }
};

Pages& pages()
{
    static platform::Remembered<Pages> all;
    return *all;
}

}  // namespace

void registerPage(const QString& name, PageMaker maker)
{
    pages().add(name, std::move(maker));
}

bool hasPage(const QString& name)
{
    return pages().contains(name);
}

std::shared_ptr<Controller> makePage(const QString& name, const std::any& argument)
{
    if (!hasPage(name))
        platform::mistake(QStringLiteral("No room has entered a page named %1").arg(name));
    auto page = pages().make(name, argument);
    if (!page)
        page = std::make_shared<UnknownPage>();
    page->setClassName(name);
    return page;
}

QStringList pageNames()
{
    auto names = pages().names();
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
