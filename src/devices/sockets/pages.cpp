#include "devices/sockets/pages.h"

#include "devices/sockets/smartplugvc.h"
#include "devices/sockets/socketvc.h"
#include "ui/kit/pages.h"

namespace devices::sockets {
namespace {

constexpr std::pair<const char*, PlugKind> plugs[] = {
    {"SmartPlugVC", {6, "sw", 4}},
    {"KPLSmartPlugVC", {6, "sw", 4}},
    {"KPLSocketVC", {1, "bool", 0}},
};

constexpr std::pair<const char*, const SocketBrand&> meteringSockets[] = {
    {"KPLWifiSocketVC", kplSocket},
    {"PCSocketVC", pcSocket},
};

template <class Page>
void registerFamily(const auto& family)
{
    for (const auto& member : family) {
        ui::registerPageWith<Device>(member.first, [&member](const Device& device) {
            return std::make_shared<Page>(device, member.second);
        });
    }
}

}  // namespace

void registerPages()
{
    registerFamily<SmartPlugVC>(plugs);
    registerFamily<MeteringSocketVC>(meteringSockets);
}

}  // namespace devices::sockets
