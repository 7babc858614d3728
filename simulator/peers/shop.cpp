/*
 * Answers web requests for a shop page with its drawings, and for five pictures of each goods
 * entry in mall.json. The constructor registers all paths on the home's HTTPS server, and the
 * handlers keep copies of what they need, so nothing is stored in the peer itself.
 */
#include "platform/files.h"
#include "simulator/peers/household.h"
#include "simulator/simulator.h"

#include <QDir>
#include <QJsonArray>

namespace simulator {

namespace {

// The pictures of the mall's goods, and the maker's shop on an outside marketplace.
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

        const QDir pictures(PICTURES_FOLDER);
        for (const QJsonValue goods : dataObject("mall.json")["goods"].toArray()) {
            for (const QString frame : {"icon.png", "banner.png", "steps.png", "detail.png", "demo.png"}) {
                const QString path = goods["id"].toString() + '/' + frame;
                // The paths are fixed at the start, but the file is opened at each request, so a
                // picture painted later is found without a restart. Until then its path answers
                // 404.
                home.https().on("/pictures/" + path, [=](const WebRequest&, const WebCaller& caller) {
                    const auto picture = platform::readFile(pictures.filePath(path));
                    caller.answer(picture ? WebAnswer{*picture, "image/png"}
                                          : WebAnswer{"Not here", "text/plain", 404});
                });
            }
        }
    }
};

const AddPeer<Shop> shop;

}  // namespace

}  // namespace simulator
