#pragma once

#include "platform/typename.h"
#include "ui/kit/controller.h"

// Pages by name. Each room has one registerPages() with its table of names, which main calls.
namespace ui {

using PageMaker = std::function<std::shared_ptr<Controller>(const std::any& argument)>;

void registerPage(const QString& name, PageMaker maker);
bool hasPage(const QString& name);
// A new page, made with the argument when it takes one, like a device. A name without a class gives a plain
// page with that title.
std::shared_ptr<Controller> makePage(const QString& name, const std::any& argument = {});

using platform::shortName;

// Classes under their own names: registerPages<KRHomeVC, KRMineVC>().
template <class... Pages>
void registerPages()
{
    (registerPage(shortName(typeid(Pages)), [](const std::any&) { return std::make_shared<Pages>(); }), ...);
}

// Classes whose pages take an argument of this type, an empty one when none is given.
template <class Argument, class... Pages>
void registerPagesWith()
{
    const auto add = []<class Page>(std::type_identity<Page>) {
        registerPage(shortName(typeid(Page)), [](const std::any& given) {
            const auto* argument = std::any_cast<Argument>(&given);
            return std::make_shared<Page>(argument ? *argument : Argument());
        });
    };
    (add(std::type_identity<Pages>()), ...);
}

}  // namespace ui
