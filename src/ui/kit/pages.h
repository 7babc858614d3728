#pragma once

#include "platform/typename.h"
#include "ui/kit/controller.h"

// Pages by name. Each room has one registerPages() with its table of names, which main calls.
namespace ui {

using PageMaker = std::function<std::shared_ptr<Controller>(const std::any& argument)>;

void registerPage(const QString& name, PageMaker maker);
bool hasPage(const QString& name);
// A new page, made with the argument when it takes one, like a device. An unknown name is a mistake, and
// gives a page that closes itself.
std::shared_ptr<Controller> makePage(const QString& name, const std::any& argument = {});

using platform::shortName;

// It is a mistake to give a page an argument of another type than the one that it takes.
void checkArgument(const QString& page, const std::any& given, const std::type_info& taken);

// One name, for a class that stands under several; the argument is an empty one when none is given:
//     registerPageWith<int>("SmallVC", [](int count) { return std::make_shared<SizedVC>(small, count); });
template <class Argument, class Make>
void registerPageWith(const QString& name, Make make)
{
    registerPage(name, [=](const std::any& given) -> std::shared_ptr<Controller> {
        checkArgument(name, given, typeid(Argument));
        const auto* argument = std::any_cast<Argument>(&given);
        return make(argument ? *argument : Argument());
    });
}

// Classes under their own names: registerPages<KRHomeVC, KRMineVC>().
template <class... Pages>
void registerPages()
{
    struct Nothing {};
    (registerPageWith<Nothing>(shortName(typeid(Pages)), [](Nothing) { return std::make_shared<Pages>(); }),
     ...);
}

// Classes whose pages take an argument of this type.
template <class Argument, class... Pages>
void registerPagesWith()
{
    (registerPageWith<Argument>(shortName(typeid(Pages)),
                                [](const Argument& argument) { return std::make_shared<Pages>(argument); }),
     ...);
}

}  // namespace ui
