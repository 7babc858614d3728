#include "simulator/peers/household.h"
#include "simulator/simulator.h"

#include <QJsonArray>

namespace simulator {

namespace {

// A frame of the data folder with the drawing and the words of these goods in its gaps.
QByteArray pictureOf(const QJsonValue& goods, const QString& frame)
{
    const auto drawing = QString::fromUtf8(dataFile("mall/" + goods["art"].toString() + ".svg")).trimmed();
    auto picture = QString::fromUtf8(dataFile("mall/frames/" + frame));
    for (const QString gap : {"name", "description", "message", "color"})
        picture.replace('{' + gap + '}', goods[gap].toString());
    return picture.replace("{first}", goods["steps"][0].toString())
        .replace("{second}", goods["steps"][1].toString())
        .replace("{art}", drawing.section('\n', 1, -2))  // without its own first and last line
        .toUtf8();
}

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

        for (const QJsonValue goods : dataObject("mall.json")["goods"].toArray()) {
            for (const QString frame : {"icon.svg", "banner.svg", "steps.svg", "detail.svg", "demo.svg"}) {
                const QString path = "/pictures/" + goods["id"].toString() + '/' + frame;
                home.https().on(path, [=](const WebRequest&, const WebCaller& caller) {
                    caller.answer({pictureOf(goods, frame), "image/svg+xml"});
                });
            }
        }
    }
};

const AddPeer<Shop> shop;

}  // namespace

}  // namespace simulator
