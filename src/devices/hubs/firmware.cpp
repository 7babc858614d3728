#include "devices/hubs/firmware.h"

#include "ui/kit/window.h"

namespace devices {
namespace {

void connectAnd(const Hub& hub, void (home::ZuvoModel::*request)(home::HubDone), const home::HubDone& done)
{
    hub->connectWithBlock(
        [=](const home::HubAnswer& answer) { answer.ok ? (*hub.*request)(done) : done(answer); });
}

}  // namespace

void readVersions(const QString& gwId, home::HubDone done)
{
    const auto hub = std::make_shared<home::ZuvoModel>();
    hub->gwId = gwId;
    connectAnd(hub, &home::ZuvoModel::versionWithBlock, done);
}

void upgradeFirmware(ui::Controller& page, const EndPoint& entry, screens::HubVisited done)
{
    using ui::ZuvoLoadingView;
    const auto hub = home::ZuvoModel::zuvoWithDevice(*entry);
    hub->version = entry->version;
    const screens::HubVisit how{.overlay = ZuvoLoadingView::Upgrading,
                                .seconds = 60,
                                .timeOut = {},
                                .asks = {event_status_2},
                                .texts = {{event_upgrade_refused, "升级失败"}, {0, "升级失败"}},
                                .failure = "主机连接失败"};
    const auto upgrade = [hub](const home::HubDone& ended) {
        connectAnd(hub, &home::ZuvoModel::upgradeWithBlock, ended);
    };
    screens::visitHub(page, hub->gwId, how, upgrade, [done](const screens::HubOutcome& outcome) {
        if (outcome.ok && !outcome.isLate)
            ZuvoLoadingView::showInView(*ui::Window::key(), ZuvoLoadingView::UpgradeBegan, 2);
        done(outcome);
    });
}

}  // namespace devices
