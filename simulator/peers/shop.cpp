#include "simulator/peers/household.h"
#include "simulator/simulator.h"

namespace simulator {

namespace {

// The maker's shop on an outside marketplace: one page and its pictures.
class Shop : public Peer {
public:
    explicit Shop(Simulator& home)
    {
        const auto offer = [&](const QString& path, const QString& file, const char* type) {
            home.https().on(path, [=](const WebRequest&, const WebCaller& caller) {
                caller.answer({dataFile("mall/" + file), type});
            });
        };
        offer("/shop", "shop.html", "text/html; charset=utf-8");
        for (const QString name :
             {"link.svg", "door.svg", "plug.svg", "cloud.svg", "purifier.svg", "gas.svg"})
            offer("/shop/" + name, name, "image/svg+xml");
    }
};

const AddPeer<Shop> shop;

}  // namespace

}  // namespace simulator
