#include "devices/sensors/hottabshow.h"

#include "devices/sensors/multihotshakervc.h"
#include "screens/zuvomessagevc.h"
#include "ui/kit/forms.h"
#include "ui/kit/navigationcontroller.h"
#include "ui/kit/pages.h"

namespace devices::HotTabShow {

using namespace ui;
using screens::ZuvoMessageVC;

namespace {

constexpr double barHeight = 60;

void customizeTabBarForController(KRPageTabBarController& tabs)
{
    const std::pair<QString, QString> looks[] = {{"mine", "我的"}, {"message", "消息"}, {"mall", "商城"}};
    for (const auto& item : tabs.tabBar().items()) {
        const auto& [stem, title] = looks[item->tag()];
        item->setImages(Image::named(stem + "_h.png"), Image::named(stem + ".png"));
        item->setTitle(title);
        item->setTitleColors(look::step, look::detail);
    }
}

std::shared_ptr<Controller> firstPage(HotShakerVC::Type type, const home::Devices& shakers,
                                      const Device& last)
{
    if (type == HotShakerVC::InCentre)
        return std::make_shared<MultiHotShakerVC>(shakers);
    return std::make_shared<HotShakerVC>(last, type);
}

}  // namespace

std::shared_ptr<KRPageTabBarController> initWithType(HotShakerVC::Type type, const home::Devices& deviceInfo)
{
    const Device last = deviceInfo.isEmpty() ? nullptr : deviceInfo.last();
    const auto messages = std::make_shared<ZuvoMessageVC>(
        last, type == HotShakerVC::Tab ? ZuvoMessageVC::Tab : ZuvoMessageVC::Main);
    messages->setDpArray({HotShakerVC::movePoint, HotShakerVC::doubleTapPoint});

    const auto tabs = std::make_shared<KRPageTabBarController>();
    tabs->tabBar().backgroundView().addPicture(
        {.frame = {0, 0, 320, barHeight}, .name = "hot_tab_bg.png", .mode = ContentMode::Stretch});
    tabs->setViewControllers(
        {std::make_shared<NavigationController>(firstPage(type, deviceInfo, last)),
         std::make_shared<NavigationController>(messages),
         std::make_shared<NavigationController>(makePage("HotMallVC", std::pair(last, int(type))))});
    tabs->tabBar().setHeight(barHeight);
    customizeTabBarForController(*tabs);
    tabs->setSelectedIndex(0);
    return tabs;
}

}  // namespace devices::HotTabShow
