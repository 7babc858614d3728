#include "devices/hubs/krdeviceupdatevc.h"

#include "cloud/data/datasdk.h"
#include "devices/hubs/firmware.h"
#include "devices/hubs/krlowenergyupdatevc.h"
#include "home/commonhandle.h"
#include "home/datacache.h"
#include "model/devicetypes.h"
#include "platform/gather.h"
#include "ui/kit/forms.h"
#include "ui/kit/toast.h"
#include "ui/widgets/alerts.h"
#include "ui/widgets/geometry.h"
#include "ui/widgets/readingnotice.h"

namespace devices {
namespace {

using namespace ui;

enum VersionType { ofHub = 0, ofHubToo = 1, ofEndPoint = 2 };
constexpr int installing = 3;

EndPoint entryOf(const home::ZuvoModel& hub, const std::shared_ptr<Version>& version)
{
    const auto entry = std::make_shared<home::KRDeviceInfo>();
    entry->gwId = hub.gwId;
    entry->appId = hub.appId;
    entry->setEpId(version->verEpId);
    entry->version = version;
    if (version->verType == ofHub) {
        entry->setAlias(hub.alias());
        entry->ability = hub.ability;
    }
    return entry;
}

// Only a hub on the home network tells whether there is a newer firmware.
bool isHeard(const QString& gwId)
{
    return KovraConfigSDK::sharedConfigSDK().getBroadcastWithId(gwId) != nullptr;
}

struct Face {
    QString icon, title;
};

Face faceOf(const home::KRDeviceInfo& entry)
{
    const auto hubIcon = [](int ability) {
        return ability & home::hasEndPoints ? "S【Ostrel管理】$Ostrel图标.png" : "wifi.png";
    };
    const int type = entry.version->verType;
    const bool isOffer = entry.version->verCode != 0;
    const QString title = entry.alias().isEmpty() ? entry.gwId : entry.alias();
    if (isOffer && (type == ofHub || type == ofHubToo)) {
        const auto heard = KovraConfigSDK::sharedConfigSDK().getBroadcastWithId(entry.gwId);
        return {hubIcon(heard ? heard->gwAbility : 0), heard ? heard->gwAlias : QStringLiteral("主机")};
    }
    if (type == ofHub)
        return {hubIcon(entry.ability), title};
    const auto known = isOffer && type != ofEndPoint
                           ? nullptr
                           : home::KRDataCache::sharedInstance().getDeviceWithEpId(entry.epId());
    const bool isNamed = entry.alias() != entry.epId();  // by the cloud; a hub tells no names
    return {model::deviceListIconNameForEpType(known ? known->epType.toInt() : 0, known && known->online),
            known && !isNamed ? known->alias() : title};
}

}  // namespace

KRDeviceUpdateCell::KRDeviceUpdateCell()
{
    deviceImageView_ = addPicture({.frame = {12, 6, 32, 32}});
    titleLabel_ = addLabel({.frame = {54, 0, 170, 44}, .size = 14, .color = Qt::black, .shrinks = true});
    versionLabel_ = addLabel({.frame = {226, 0, 80, 44},
                              .size = 14,
                              .color = look::gray,
                              .align = Qt::AlignRight,
                              .shrinks = true});
    updateSign_ = addPicture({.frame = {272, 0, 44, 44}, .mode = ContentMode::Center, .hidden = true});
}

void KRDeviceUpdateCell::show(const QString& icon, const QString& title, const Version& version)
{
    deviceImageView_->setImage(Image::named(icon));
    titleLabel_->setText(title);
    versionLabel_->setText(version.verCurrent);
    versionLabel_->setHidden(version.verCode != 0);
    updateSign_->setHidden(version.verCode == 0);
    updateStatus(version.verCode != 0 && version.upgradeStatus == installing);
}

void KRDeviceUpdateCell::updateStatus(bool isUpgrading)
{
    stopRotating(*updateSign_);
    updateSign_->setImage(Image::named(isUpgrading ? "upgrade_flash.png" : "Y【用户管理】$更新.png"));
    if (isUpgrading)
        rotate360DegreeWithTime(*updateSign_, 2);
}

KRDeviceUpdateView::KRDeviceUpdateView(const QRectF& frame) : KRFakeNavigationView(frame)
{
    fakeNavigationBar().titleLabel().setText(QStringLiteral("固件更新"));
    table_ = add<TableView>(bounds().adjusted(0, barHeight, 0, 0), TableView::Style::Grouped);
    table_->setGrowsWithParent(true);
    table_->setBackgroundColor(look::formGround);
    table_->setShowsVerticalScrollIndicator(false);
    table_->setSectionFooterHeight(10);
}

void KRDeviceUpdateVC::loadView()
{
    setView(std::make_shared<KRDeviceUpdateView>(wholeScreen()));
    list().tableView().setDataSource(this);
    list().tableView().setDelegate(this);
}

void KRDeviceUpdateVC::viewDidLoad()
{
    list().fakeNavigationBar().leftButton().onTap(this, &KRDeviceUpdateVC::gobackView);
    rereading_.isBusy = [this] { return questions_ > 0; };
    showRows();
    versionData();
}

void KRDeviceUpdateVC::viewWillAppear(bool)
{
    list().fakeNavigationBar().setIsLightContent(true);
    home::KRCommonHandle::sharedClient().setBlock(this, [this](const home::Broadcasts&) { hubsHeard(); });
    if (std::exchange(isBehindUpgrade_, false))
        rereading_.readSoon();
}

void KRDeviceUpdateVC::viewWillDisappear(bool)
{
    home::KRCommonHandle::sharedClient().unSetBlock(this);
}

// Reading

void KRDeviceUpdateVC::read(bool mayAsk)
{
    home::KRDataCache::sharedInstance().gateWay_list(
        guard(rereading_.next(), [=, this](const auto& found, const cloud::Answer& answer) {
            hubsAreOld_ = !found || answer.isStored;
            const auto hubs = home::KRDataCache::sharedInstance().gateway_list();
            const auto answered =
                platform::gather(int(hubs.size()),
                                 guard(rereading_.current(), [this] { rereading_.ended(!isMissingSome()); }));
            for (const auto& hub : hubs) {
                const bool isAnnounced = announcesUpgrade(*hub);
                firmware_[hub->appId].wasAnnounced = isAnnounced;
                isAnnounced ? connectToGwWithVersion(hub, mayAsk, answered)
                            : askCloud(hub, !mayAsk, answered);
            }
            showRows();
        }));
}

// A search may find a hub that wasn't heard before, or that has been upgraded meanwhile.
void KRDeviceUpdateVC::hubsHeard()
{
    showRows();  // the note above them tells of hubs that aren't heard
    const auto isUpgrading = [](const EndPoint& entry) { return entry->version->upgradeStatus != 0; };
    const auto hasNews = [this](const Hub& hub) {
        const auto firmware = firmware_.constFind(hub->appId);
        return firmware != firmware_.cend() && firmware->wasAnnounced != announcesUpgrade(*hub);
    };
    if (isUpgradeSuccess_ || std::ranges::any_of(updateArray_, isUpgrading) ||
        std::ranges::any_of(home::KRDataCache::sharedInstance().gateway_list(), hasNews))
        rereading_.readSoon();
}

void KRDeviceUpdateVC::connectToGwWithVersion(const Hub& hub, bool mayAsk, const platform::Task& done)
{
    const bool asks = mayAsk && !notToAsk_.contains(hub->appId);
    if (asks)
        notToAsk_ += hub->appId;
    questions_ += asks;
    const screens::HubVisit how{.seconds = 0, .asks = asks ? QList<int>{event_status_2} : QList<int>()};
    const auto read = [hub](home::HubDone done) { readVersions(hub->gwId, std::move(done)); };
    const auto take = guard(rereading_.current(), [=, this](const std::shared_ptr<Gateway>& gateway) {
        auto& firmware = firmware_[hub->appId];
        firmware.isRead = true;
        firmware.isFromHub = gateway != nullptr;
        firmware.failed = !gateway || gateway->gwVersions.empty();  // a hub always has a version of its own
        if (gateway) {
            firmware.entries.clear();
            for (const auto& version : gateway->gwVersions)
                firmware.entries += entryOf(*hub, version);
        }
        showRows();
        done();
    });
    screens::visitHub(*this, hub->gwId, how, read, [=, this](const screens::HubOutcome& outcome) {
        questions_ -= asks;
        if (asks && !outcome.cancelled)
            notToAsk_.remove(hub->appId);
        take(outcome.gateway);
    });
}

// The hub's rows change once, when all its devices have been asked for. A quiet try ends where the cloud
// couldn't even list the hubs.
void KRDeviceUpdateVC::askCloud(const Hub& hub, bool isQuiet, const platform::Task& done)
{
    auto& firmware = firmware_[hub->appId];
    firmware.isFromHub = false;
    firmware.entries.removeIf([](const EndPoint& entry) { return entry->version->verCode != 0; });
    if (isQuiet && hubsAreOld_)
        return done();
    hub->searchDevices(guard(rereading_.current(), [=, this](const cloud::Answer&) {
        const auto entries = std::make_shared<home::Devices>();
        const auto add = [&](const QString& epId, int type) {
            const auto version = std::make_shared<Version>();
            version->verEpId = epId;
            version->verType = type;
            *entries += entryOf(*hub, version);
        };
        if (hub->ability & home::hasEndPoints)
            add({}, ofHub);
        for (const auto& device : std::as_const(hub->devices)) {
            add(device->epId(), ofEndPoint);
            entries->last()->setAlias(device->alias());
        }
        const auto show = [=, this](bool areFresh) {
            const auto unread = entries->removeIf([](const EndPoint& entry) { return !entry->version; });
            firmware_[hub->appId] = {.entries = *entries,
                                     .isRead = true,
                                     .failed = unread > 0 || !areFresh || !hub->hasCurrentDevices};
            showRows();
            done();
        };
        const auto answered = platform::gather(int(entries->size()), guard(rereading_.current(), show));
        for (const auto& entry : home::Devices(*entries)) {
            const auto take = [=](const cloud::Answer& answer) {
                if (answer.object())
                    entry->version->verCurrent = platform::textOf(answer.json["ver_sw"]);
                else
                    entry->version.reset();
                answered(!answer.isStored);
            };
            auto& sdk = cloud::ZuvoDataSDK::sharedDataSDK();
            if (entry->version->verType == ofHub)
                sdk.getDeviceInfo(hub->appId, take);
            else
                sdk.getEndpointInfo(hub->appId, entry->epId(), take);
        }
    }));
}

// The table

bool KRDeviceUpdateVC::isMissingSome() const
{
    return hubsAreOld_ ||
           std::ranges::any_of(home::KRDataCache::sharedInstance().gateway_list(),
                               [this](const Hub& hub) { return firmware_.value(hub->appId).failed; });
}

void KRDeviceUpdateVC::showRows()
{
    updateArray_.clear();
    versionArray_.clear();
    bool isOneUnread = !home::KRDataCache::sharedInstance().knowsHubs(), isOneAway = false;
    const bool failed = isMissingSome();
    for (const auto& hub : home::KRDataCache::sharedInstance().gateway_list()) {
        const auto firmware = firmware_.value(hub->appId);
        isOneUnread |= !firmware.isRead || (!firmware.isFromHub && announcesUpgrade(*hub));
        isOneAway |= !firmware.isFromHub && !isHeard(hub->gwId);
        for (const auto& entry : firmware.entries)
            (entry->version->verCode != 0 ? updateArray_ : versionArray_) += entry;
    }
    if (failed)
        note_ = "   有设备的固件版本获取失败";
    else if (!updateArray_.isEmpty() || isOneUnread)
        note_.clear();
    else
        note_ = isOneAway ? "   有主机不在同一网络中，无法检查其更新" : "   所有设备固件已是最新";
    ReadingNotice::update(list().tableView(), !failed, [this] {
        notToAsk_.clear();
        versionData();
    });
    QJsonArray rows{note_};
    for (const auto* section : {&updateArray_, &versionArray_}) {
        rows += int(section->size());
        for (const auto& entry : *section) {
            const auto [icon, title] = faceOf(*entry);
            const auto& version = *entry->version;
            rows += QJsonArray{icon, title, version.verCurrent, version.verCode, version.upgradeStatus};
        }
    }
    if (std::exchange(shown_, rows) != rows)
        list().tableView().reloadData();
}

std::shared_ptr<TableViewCell> KRDeviceUpdateVC::cellForRow(TableView& table, const IndexPath& path)
{
    const auto& entry = *rowsOf(path.section)[path.row];
    const auto [icon, title] = faceOf(entry);
    const auto cell = table.reusableCell<KRDeviceUpdateCell>("firmware");
    cell->show(icon, title, *entry.version);
    return cell;
}

double KRDeviceUpdateVC::heightForHeader(TableView&, int section)
{
    return section == Versions && !note_.isEmpty() ? 40 : 0;
}

std::shared_ptr<View> KRDeviceUpdateVC::viewForHeader(TableView& table, int section)
{
    if (heightForHeader(table, section) == 0)
        return nullptr;
    const auto label = std::make_shared<Label>();
    dress(*label, {.text = note_, .size = 14});
    return label;
}

// Upgrading

void KRDeviceUpdateVC::didSelectRow(TableView& table, const IndexPath& path)
{
    table.deselectRow(path);
    const auto entry = rowsOf(path.section)[path.row];
    if (path.section == Versions && !firmware_.value(entry->appId).isFromHub && !isHeard(entry->gwId))
        makeToast(*view(), QStringLiteral("请将手机网络切换到与主机同一网络环境中"));
    else if (path.section == Versions)
        ZuvoLoadingView::showInView(*Window::key(), ZuvoLoadingView::Newest, 2);
    else if (entry->version->upgradeStatus == installing)
        makeToast(*view(), QStringLiteral("版本升级中..."));
    else
        confirmUpgrade(entry);
}

void KRDeviceUpdateVC::confirmUpgrade(const EndPoint& entry)
{
    const auto& version = *entry->version;
    const auto alert = std::make_shared<ZuvoAlertView>();
    alert->titleMessage().setText(
        QStringLiteral("升级到最新固件版本%1? (当前版本%2)").arg(version.verString, version.verCurrent));
    alert->subMutiMessage().setText(version.verDesc);
    alert->setIsModal(true);
    alert->showInView(*Window::key(), {}, whileAlive([=, this] {
        if (entry->version->energy == 1)
            openUpgrade(entry);
        else
            connectToGwWithUpgrade(entry);
    }));
}

void KRDeviceUpdateVC::openUpgrade(const EndPoint& entry)
{
    pushPage(std::make_shared<KRLowEnergyUpdateVC>(entry));
    isBehindUpgrade_ = true;
}

void KRDeviceUpdateVC::connectToGwWithUpgrade(const EndPoint& entry)
{
    upgradeFirmware(*this, entry, [this, write = rereading_.write()](const screens::HubOutcome& outcome) {
        const bool wasSent = outcome.ok || outcome.event == event_upgrade_refused || outcome.event == 0;
        if (wasSent)
            isUpgradeSuccess_ = outcome.ok;
    });
}

}  // namespace devices
