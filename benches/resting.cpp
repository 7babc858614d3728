// What the processor does, in all threads, while nobody touches the home page or a device's page.
#include "benches/athome.h"
#include "benches/report.h"
#include "benches/setup.h"
#include "home/datacache.h"
#include "screens/openpage.h"
#include "ui/pages/jjnavigationcontroller.h"

#include <ctime>
#include <map>

namespace {

using namespace std::chrono_literals;

// In percent of one core.
double useFor(std::chrono::seconds time)
{
    const auto begin = std::clock();
    bench::runFor(time);
    return 100.0 * double(std::clock() - begin) / CLOCKS_PER_SEC / double(time.count());
}

}  // namespace

int main(int argc, char** argv)
{
    bench::SetUp setUp(argc, argv);
    bench::startAtHome();
    bench::runFor(2s);
    bench::reportAtMost("processor on the resting home page", {useFor(20s), "%"}, 1);

    auto& stack = ui::JJNavigationController::sharedInstance();
    std::map<std::string, double> uses;  // one device for each kind of page
    for (const auto& device : home::Devices(home::KRDataCache::sharedInstance().endpoint_all())) {
        const auto page = screens::pageOfDevice(device);
        const auto name = page->className().toStdString();
        if (uses.contains(name))
            continue;
        stack.push(page, false);
        bench::runFor(2500ms);  // it reads its status and its values
        uses[name] = useFor(5s);
        if (argc > 1)
            bench::reportAtMost("resting " + name, {uses[name], "%"}, 1);
        ui::KRWindow::sharedWindow()->showOnlyRootPage();
        stack.popToMain(false);
    }
    const auto& [name, use] = *std::ranges::max_element(uses, {}, [](const auto& one) { return one.second; });
    bench::reportAtMost("busiest of " + std::to_string(uses.size()) + " resting: " + name, {use, "%"}, 1);
}
