#include "ui/kit/pages.h"

#include "ui/kit/plainpage.h"

#include <cxxabi.h>

namespace ui {
namespace {

QHash<QString, PageMaker>& makers()
{
    static QHash<QString, PageMaker> all;
    return all;
}

}  // namespace

void registerPage(const QString& name, PageMaker maker)
{
    makers()[name] = std::move(maker);
}

bool hasPage(const QString& name)
{
    return makers().contains(name);
}

std::shared_ptr<Controller> makePage(const QString& name, const std::any& argument)
{
    const auto maker = makers().value(name);
    auto page = maker ? maker(argument) : std::make_shared<PlainPage>(name);
    page->setClassName(name);
    return page;
}

QString shortName(const std::type_info& type)
{
    int fault = 0;
    const std::unique_ptr<char, decltype(&std::free)> whole(
        abi::__cxa_demangle(type.name(), nullptr, nullptr, &fault), &std::free);
    const auto name = QString::fromLatin1(whole ? whole.get() : type.name());
    return name.mid(name.lastIndexOf(':') + 1);
}

}  // namespace ui
