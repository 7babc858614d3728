/*
 * Makes pages from registered names and checks that the argument reaches the page and that the
 * page goes by the name it was asked for. A wrong name or argument is reported as a failure of the
 * running test, yet the program goes on.
 */
#include "ui/kit/pages.h"
#include "support/screen.h"
#include "ui/kit/navigationcontroller.h"

#include <gtest/gtest-spi.h>
#include <gtest/gtest.h>

using namespace ui;
using namespace std::chrono_literals;

namespace {

struct SLFirstVC : Controller {};

struct SLLampVC : Controller {
    explicit SLLampVC(const QString& device) : device(device) {}
    QString device;
};

}  // namespace

TEST(PagesByName, AreMadeWithTheirArgument)
{
    registerPages<SLFirstVC>();
    registerPagesWith<QString, SLLampVC>();
    // The same class under a second name: className() must then give the registered name, not that
    // of the class.
    registerPage("SLBrandVC", [](const std::any&) { return std::make_shared<SLFirstVC>(); });
    const auto device = [](const std::any& argument) {
        return dynamic_cast<SLLampVC&>(*makePage("SLLampVC", argument)).device;
    };
    EXPECT_EQ(device(QString("lamp")), "lamp");
    EXPECT_EQ(device({}), "");
    // An argument of the wrong type is reported, and the page is made as if it had been given
    // none.
    EXPECT_NONFATAL_FAILURE(EXPECT_EQ(device(5), ""), "was given int");
    for (const auto* name : {"SLFirstVC", "SLBrandVC"}) {
        const auto page = makePage(name);
        EXPECT_TRUE(std::dynamic_pointer_cast<SLFirstVC>(page));
        EXPECT_EQ(page->className(), name);
    }
    EXPECT_EQ(std::make_shared<SLFirstVC>()->className(), "SLFirstVC");
}

TEST(PagesByName, AnUnknownNameIsAMistakeAndNoDeadEnd)
{
    Screen screen;
    const auto root = std::make_shared<SLFirstVC>();
    auto stack = std::make_shared<NavigationController>(root);
    screen.window().setRootController(stack);
    EXPECT_FALSE(hasPage("SLMissingVC"));
    std::shared_ptr<Controller> page;
    EXPECT_NONFATAL_FAILURE(page = makePage("SLMissingVC"), "No room has entered");
    // Whatever came back for the unknown name, pushing it must leave the root on top.
    stack->push(page);
    screen.wait(1s);
    EXPECT_EQ(stack->topViewController(), root.get());
}
