#include "linkage/ui/rows.h"

#include "home/zuvomodel.h"

namespace linkage {

using namespace ui;

Device asCached(const Device& device)
{
    const auto cached = cachedDevice(device->epId());
    return cached && !cached->epType.isEmpty() ? cached : device;
}

void lookUpDevice(const home::KRDeviceInfo& device, std::function<void(const Device& found)> done)
{
    const auto hub = std::make_shared<home::ZuvoModel>();
    hub->appId = device.appId;
    hub->online = true;  // else all its end points would count as off line
    hub->searchDevices([hub, done, epId = device.epId()](const cloud::Answer&) {
        const auto found = std::ranges::find(hub->devices, epId, &home::KRDeviceInfo::epId);
        done(found != hub->devices.end() ? *found : nullptr);
    });
}

void setGround(TableViewCell& row, const QString& picture, const QString& pressed)
{
    row.setSelectionStyle(pressed.isEmpty() ? TableViewCell::Selection::None
                                            : TableViewCell::Selection::Default);
    row.setBackgroundView(std::make_shared<ImageView>(Image::named(picture)));
    if (!pressed.isEmpty())
        row.setSelectedBackgroundView(std::make_shared<ImageView>(Image::named(pressed)));
}

std::shared_ptr<TableView> addTable(View& page, double top, double rowHeight, const QColor& ground)
{
    auto table = std::make_shared<TableView>(QRectF(0, top, page.width(), page.height() - top));
    table->setGrowsWithParent(true);
    table->setRowHeight(rowHeight);
    table->setBackgroundColor(ground);
    table->setSeparatorColor({});
    table->setShowsVerticalScrollIndicator(false);
    page.insertSubview(table, 0);
    return table;
}

}  // namespace linkage
