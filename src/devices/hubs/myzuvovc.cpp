#include "devices/hubs/myzuvovc.h"

#include "cloud/data/error.h"
#include "devices/hubs/epeditvc.h"
#include "devices/hubs/manners.h"
#include "devices/hubs/myzuvoeditvc.h"
#include "home/commonhandle.h"
#include "home/datacache.h"
#include "home/notices.h"
#include "linkage/upkeep.h"
#include "model/userdefault.h"
#include "platform/gather.h"
#include "platform/notifications.h"
#include "screens/deletebutton.h"
#include "screens/hubvisit.h"
#include "screens/question.h"
#include "ui/kit/look.h"
#include "ui/kit/toast.h"
#include "ui/widgets/readingnotice.h"

namespace devices {
namespace {

using namespace std::chrono_literals;
using namespace ui;
using home::isSameHub;
using model::isSameId;

std::vector<SwipeButton> swipeButtons(bool edits, bool deletes)
{
    const auto* pencil = edits ? "F【Ostrel管理】$修改按钮.png" : "F【Ostrel管理】$不能修改.png";
    std::vector<SwipeButton> buttons{{{}, look::editing, Image::named(pencil)}};
    if (deletes)
        buttons.push_back(screens::deleteButton());
    return buttons;
}

}  // namespace

void MyZuvoVC::viewDidLoad()
{
    KRTableVC::viewDidLoad();
    setUpBar(QStringLiteral("我的设备"));
    list().tableView =
        std::make_shared<TableView>(QRectF(0, 2, view()->width(), view()->height() - barHeight));
    table().setDataSource(this);
    table().setDelegate(this);
    table().setRowHeight(hubRowHeight);
    table().setSeparatorColor({});
    table().setBackgroundColor(look::homeGround);
    addSubView(list().tableView);
    list().retry = [this] { update(); };

    notices_.push_back(platform::observe(home::deviceRenamed, [this](const platform::Notice& notice) {
        if (const auto* device = std::any_cast<EndPoint>(&notice.object))
            deviceChangeAlias(*device);
    }));
    notices_.push_back(platform::observe(home::hubPasswordChanged, [this](const platform::Notice& notice) {
        if (const auto* hub = std::any_cast<Hub>(&notice.object))
            zuvoChangePwdAlias(*hub);
    }));
    notices_.push_back(
        platform::observe(home::changeUnclear, [this](const auto&) { rereading_.readSoon(); }));
    update();
    rereading_.readEachMinute();  // nobody tells when a hub or a device goes off line or comes back
    home::KRCommonHandle::sharedClient().setBlock(this, [this](const auto& heard) { hubsHeard(heard); });
}

void MyZuvoVC::navLeft()
{
    home::KRCommonHandle::sharedClient().unSetBlock(this);
    leave(*this);
}

// Who has asked for it sees at once what is known, and the end points of each hub as they come. Otherwise the
// rows change once, when all is read.
void MyZuvoVC::read(bool isAskedByUser)
{
    const auto take = [=, this](const auto& found, const cloud::Answer& answer) {
        const auto hubs = home::KRDataCache::sharedInstance().gateway_list();
        const bool isListCurrent = found && !answer.isStored;
        if (isAskedByUser) {
            if (!found && hubs.empty())
                cloud::ZuvoError::httpFailureWithInfo(answer.json);
            showHubs(hubs, isListCurrent);
        }
        const auto show = [=, this](bool areDevicesCurrent) {
            if (!rereading_.mayDraw())
                return;
            showHubs(hubs, isListCurrent && areDevicesCurrent);
            rereading_.ended(isListCurrent && areDevicesCurrent);
        };
        const auto answered = platform::gather(int(hubs.size()), guard(rereading_.current(), show));
        for (const auto& hub : hubs)  // the end points that they bring along are from earlier
            hub->searchDevices(guard(rereading_.current(), [=, this](const cloud::Answer&) {
                if (isAskedByUser && rereading_.mayDraw())
                    reloadHub(*hub);
                answered(hub->hasCurrentDevices);
            }));
    };
    home::KRDataCache::sharedInstance().gateWay_list(guard(rereading_.next(), take));
}

void MyZuvoVC::showHubs(const home::Hubs& hubs, bool areCurrent)
{
    std::vector<std::any> rows;
    bool isNew = hubs.isEmpty() || hubs.size() != numberOfSections(table());
    for (const auto& hub : hubs) {
        Listed entry{.hub = hub};
        const int section = sectionOf(*hub);
        if (section >= 0) {  // only a search of the home network changes "islocal"
            hub->islocal = listed(section).hub->islocal;
            entry.disagreements = listed(section).disagreements;
        } else {
            hub->islocal = KovraConfigSDK::sharedConfigSDK().getBroadcastWithId(hub->gwId) != nullptr;
        }
        entry.face = faceOf(*hub);
        entry.isShownLocal = hub->islocal;
        isNew |= section != int(rows.size()) || listed(section).face != entry.face;
        rows.emplace_back(std::move(entry));
    }
    list().isCurrent = areCurrent;
    if (!isNew)
        return ReadingNotice::update(table(), areCurrent, list().retry);
    for (const auto& hub : hubs) {
        if (openHub_ && isSameHub(*openHub_, *hub))
            openHub_ = hub;
    }
    show(std::move(rows));
}

void MyZuvoVC::show(std::vector<std::any> hubs)
{
    // The tip in an empty list can't be read on the usual ground.
    table().setBackgroundColor(hubs.empty() ? look::ground : look::homeGround);
    setDataSource(std::move(hubs));
}

int MyZuvoVC::sectionOf(const home::ZuvoModel& hub)
{
    for (int section = 0; section < numberOfSections(table()); ++section) {
        if (isSameHub(*listed(section).hub, hub))
            return section;
    }
    return -1;
}

void MyZuvoVC::reloadSection(int section)
{
    auto& entry = listed(section);
    entry.face = faceOf(*entry.hub);
    table().reloadSections({section});
}

void MyZuvoVC::reloadHub(const home::ZuvoModel& hub)
{
    if (const int section = sectionOf(hub); section >= 0)
        reloadSection(section);
}

// The table

int MyZuvoVC::numberOfRowsInSection(TableView&, int section)
{
    const auto& hub = listed(section).hub;
    return hub == openHub_ ? 1 + int(hub->devices.size()) : 1;
}

std::shared_ptr<TableViewCell> MyZuvoVC::cellForRow(TableView& table, const IndexPath& path)
{
    const auto& hub = listed(path.section).hub;
    if (path.row > 0) {
        const auto cell = table.reusableCell<MyZuvoCell>("device");
        cell->setDevice(hub->devices[path.row - 1]);
        cell->setRightButtons(swipeButtons(hub->islocal, hub->islocal && hub->ability & home::hasEndPoints));
        cell->setSwipeDelegate(this);
        return cell;
    }
    const auto head = table.reusableCell<MyZuvoHeadView>("hub");
    head->setZuvo(hub);
    head->setOpen(hub == openHub_);
    head->setRightButtons(swipeButtons(hub->islocal && hub->online, true));
    head->setSwipeDelegate(this);
    return head;
}

void MyZuvoVC::didSelectRow(TableView&, const IndexPath& path)
{
    const auto hub = listed(path.section).hub;
    if (path.row > 0 || (hub->devices.isEmpty() && hub != openHub_))
        return;
    openHub_ = hub == openHub_ ? nullptr : hub;
    reloadTable();
}

void MyZuvoVC::swipeWillChange(SwipeCell& cell, bool open)
{
    const auto before = std::exchange(swiped_, {}).lock();
    if (before && before.get() != &cell)
        static_cast<SwipeCell&>(*before).hideButtons();
    if (open)
        swiped_ = cell.weak_from_this();
}

void MyZuvoVC::swipeButtonTapped(SwipeCell& cell, int index)
{
    const auto path = table().indexPathForCell(cell);
    if (!path)
        return;
    const auto hub = listed(path->section).hub;
    const auto* row = dynamic_cast<MyZuvoCell*>(&cell);
    cell.hideButtons();
    if (!row && index == deleteButton)
        screens::askWhether(QStringLiteral("是否删除当前设备"), whileAlive([=, this] { deleteHub(hub); }),
                            hub->devices);
    else if (!hub->islocal)
        makeToast(*view(), QStringLiteral("手机和设备不在同一路由，无法编辑"));
    else if (!row)
        editHub(hub);
    else if (index == editButton)
        pushPage(std::make_shared<EPEditVC>(row->device()));
    else
        screens::askWhether({}, whileAlive([=, this, device = row->device()] { deleteDevice(hub, device); }));
}

// What the buttons do

void MyZuvoVC::editHub(const Hub& hub)
{
    if (!hub->online)
        return makeToast(*view(), QStringLiteral("设备离线，无法操作！"));
    const auto page = std::make_shared<MyZuvoEditVC>(hub);
    page->setReturnBlock(whileAlive([this](const Hub& edited) { reloadHub(*edited); }));
    pushPage(page);
}

void MyZuvoVC::deleteHub(const Hub& hub)
{
    const auto answered = [=, this, write = rereading_.write()](bool deleted) {
        if (deleted)
            return hubDeleted(hub);
        makeToast(*view(), QStringLiteral("删除失败"));
    };
    const Waiting waiting(*view(), {.seconds = 30, .timeOut = "操作超时"});
    linkage::deleteHub(*hub, waiting.until(guard(answered)));
}

void MyZuvoVC::hubDeleted(const Hub& hub)
{
    platform::notify(home::hubDeleted, hub->online ? std::any(hub) : std::any());
    auto others = list().dataSource;
    std::erase_if(others, [&](const std::any& entry) {
        return isSameHub(*std::any_cast<const Listed&>(entry).hub, *hub);
    });
    show(std::move(others));
    model::ZDUserDefault::sharedDefault().setGwPwd({}, hub->gwId);  // back to the password of a new hub
    home::KRDataCache::sharedInstance().gateWay_list([](const auto&, const cloud::Answer&) {});
}

void MyZuvoVC::deleteDevice(const Hub& hub, const EndPoint& device)
{
    const auto answered = [=, this, write = rereading_.write()](const screens::HubOutcome& outcome) {
        const int section = outcome.ok ? sectionOf(*hub) : -1;
        if (section < 0)
            return;
        listed(section).hub->dropDevice(device->epId());  // the list may have been read anew meanwhile
        reloadSection(section);
    };
    screens::deleteEndPoint(*this, device, {}, answered);
}

// What changes elsewhere

// One search may miss a hub, so it takes two in a row to change what is shown.
void MyZuvoVC::hubsHeard(const home::Broadcasts& heard)
{
    if (heard.isEmpty())
        return;
    for (int section = 0; section < numberOfSections(table()); ++section) {
        auto& entry = listed(section);
        auto& hub = *entry.hub;
        const bool isHeard =
            std::ranges::any_of(heard, [&](const auto& one) { return isSameId(one->gwId, hub.gwId); });
        entry.disagreements = isHeard == hub.islocal ? 0 : entry.disagreements + 1;
        if (entry.disagreements == 2) {
            hub.islocal = isHeard;
            entry.disagreements = 0;
        }
        if (entry.isShownLocal != hub.islocal && !table().hasOpenRow()) {  // else after a later search
            entry.isShownLocal = hub.islocal;
            reloadSection(section);
        }
    }
}

// A device that is its own hub has one name for both. A hub that isn't found had no id when the list was
// read, so the list is read again.
void MyZuvoVC::zuvoChangePwdAlias(const Hub& changed)
{
    bool isListed = false;
    for (int section = 0; section < numberOfSections(table()); ++section) {
        auto& hub = *listed(section).hub;
        if (!isSameId(hub.gwId, changed->gwId))
            continue;
        isListed = true;
        hub.setAlias(changed->alias());
        if (hub.gwEnabled() && !hub.devices.isEmpty())
            hub.devices.last()->setAlias(changed->alias());
        reloadSection(section);
    }
    if (!isListed)
        rereading_.readSoon();
}

void MyZuvoVC::deviceChangeAlias(const EndPoint& changed)
{
    for (int section = 0; section < numberOfSections(table()); ++section) {
        auto& hub = *listed(section).hub;
        for (const auto& device : std::as_const(hub.devices)) {
            if (!isSameId(device->epId(), changed->epId()))
                continue;
            device->setAlias(changed->alias());
            if (hub.gwEnabled())
                hub.setAlias(changed->alias());
            return reloadSection(section);
        }
    }
}

}  // namespace devices
