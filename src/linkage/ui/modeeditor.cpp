#include "linkage/ui/modeeditor.h"

#include "cloud/user/account.h"
#include "home/datacache.h"
#include "linkage/newhubs.h"
#include "linkage/records.h"
#include "model/room.h"
#include "model/text.h"
#include "ui/kit/busysign.h"
#include "ui/kit/toast.h"

namespace linkage {

using namespace ui;
using cloud::Answer;
using cloud::Mode_Content_Action;
using cloud::userSDK;
using cloud::userToken;
using home::KRDataCache;

namespace {

QStringList roomNames()
{
    QStringList names;
    for (const auto& room : model::KRRoom::selectAll().value_or(std::vector<model::KRRoom>()))
        names += room.roomName;
    if (!names.isEmpty())
        return names;
    model::KRRoom first;
    first.roomId = "00001";
    first.roomName = "设备状态";
    first.insert();
    return {first.roomName};
}

// Puts the new actions in the place of the old ones, and keeps the scene's order: an unchanged action stays
// where it is, and a changed one takes the place of an old one for its data point, which may have several.
// What is left over comes last.
Actions replaced(const Actions& all, const auto& isOld, Actions newOnes)
{
    const auto isSame = [](const Mode_Content_Action& one, const Mode_Content_Action& other) {
        return one.dest.dp_id == other.dest.dp_id && one.cmd == other.cmd;
    };
    const auto isKept = [&](const Mode_Content_Action& one) {
        return std::ranges::any_of(all, [&](const auto& old) { return isOld(old) && isSame(one, old); });
    };
    Actions result;
    for (const auto& action : all) {
        const auto isIts = [&](const Mode_Content_Action& one) {
            return isSame(one, action) || (one.dest.dp_id == action.dest.dp_id && !isKept(one));
        };
        if (!isOld(action))
            result += action;
        else if (const auto its = std::ranges::find_if(newOnes, isIts); its != newOnes.end())
            result += newOnes.takeAt(its - newOnes.begin());
    }
    return result + newOnes;
}

}  // namespace

void KRModeModifyVC::viewDidLoad()
{
    KRNavigationController::viewDidLoad();
    setUpEditor("确定");
    titleField().setText(isNew() ? "新增模式" : mode_.isDefault() ? mode_.name() : mode_.desc);
    if (mode_.isDefault()) {
        titleField().setUserInteractionEnabled(false);
        titleField().setBackground({});
    }
    devTable_ =
        view()->add<KRDeviceTable>(QRectF(0, barHeight, view()->width(), view()->height() - barHeight));
    devTable_->setGrowsWithParent(true);
    devTable_->setBackgroundColor(look::formGround);
    devTable_->setBlock([this](const Device& device, const IndexPath&) { edit(device); });
    showRoomDevices();
    if (!isNew())
        load(false);
}

// Devices don't know their rooms: each room lists them all.
void KRModeModifyVC::showRoomDevices()
{
    auto devices = KRDataCache::sharedInstance().endpoint_all();
    devices.removeIf([](const Device& device) { return !isOffered(*device, Purpose::Commands); });
    QMap<QString, Devices> rooms;
    for (const auto& name : roomNames())
        rooms[name] = devices;
    devTable_->setDeviceDic(rooms);
}

void KRModeModifyVC::readRecord(Finished done)
{
    const auto take = [this, done](const std::optional<cloud::Mode_Content>& content, const Answer& answer) {
        if (!content || answer.isStored)
            return done(false, answer);
        if (!areDevicesKnown_ && mayNameWrongHubs(*content))
            return done(false, Answer::failure("设备列表读取失败，请稍后再试"));
        setModeActions(*content);
        showRoomDevices();
        if (!areDevicesKnown_)
            makeToast("设备列表读取失败，请稍后再试");
        if (mode_.isDefault() || content->desc == mode_.desc)
            return done(true, answer);
        readName(done);
    };
    userSDK().query_mode(userToken(), mode_.modeId.toInt(), guard(take));
}

// Another phone may have renamed the scene. Its name is that in the list of scenes; its content may hold
// another.
void KRModeModifyVC::readName(const Finished& done)
{
    const auto take = [this, done](const std::optional<home::Modes>& modes, const Answer& answer) {
        const bool isCurrent = modes && !answer.isStored;
        if (const auto place = isCurrent ? modes->indexOf(mode_) : -1; place >= 0)
            titleField().setText(mode_.desc = modes->at(place).desc);
        done(isCurrent, answer);
    };
    KRDataCache::sharedInstance().modesNamed(guard(take));
}

// Drops the actions of end points that no longer exist, unless a hub that couldn't be read may have them.
void KRModeModifyVC::setModeActions(const cloud::Mode_Content& content)
{
    modeContent_ = content;
    replaceHubs(modeContent_, movedDevices());
    auto actions = modeContent_.actions;
    actions.removeIf([this](const Mode_Content_Action& action) {
        return areDevicesKnown_ && !cachedDevice(action.dest.ep_id) && !isOnItsWay(action.dest.ep_id);
    });
    devTable_->setActions(actions);
}

void KRModeModifyVC::edit(const Device& device)
{
    if (!mayChange())
        return;
    const auto isIts = [device](const Mode_Content_Action& action) {
        return model::isSameId(action.dest.ep_id, device->epId());
    };
    Actions present;
    std::ranges::copy_if(devTable_->actions(), std::back_inserter(present), isIts);
    choice_.open(device, Purpose::Commands, present, [this, isIts](const Actions& chosen) {
        devTable_->setActions(replaced(devTable_->actions(), isIts, chosen));
    });
}

// A scene that is taken for a default or a hidden one could never be deleted.
bool KRModeModifyVC::isNameValid()
{
    const auto name = titleField().text();
    const bool isReserved =
        !mode_.isDefault() && (name.contains("default_") || name.startsWith(hiddenModeDesc));
    if (name.isEmpty() || isReserved)
        makeToast(isReserved ? "不能使用该名字，请换一个" : "请输入情景模式名字");
    return !name.isEmpty() && !isReserved;
}

void KRModeModifyVC::navRight()
{
    if (!maySave() || !isNameValid())
        return;
    auto content = modeContent_;
    content.desc = mode_.isDefault() ? mode_.desc : titleField().text();
    content.actions = devTable_->actions();
    content.actions.removeIf([](const Mode_Content_Action& action) { return action.cmd.isEmpty(); });
    const auto saving = saving_.begin();
    showBusy(*topBar().rightButton(), true);
    if (const int modeId = mode_.modeId.toInt(); !isNew()) {
        const auto done = [=, this](const Answer& answer) {
            saved(answer.isConfirmed() ? modeId : 0, answer);
        };
        return updateMode(content.desc, modeId, content, saving.until(guard(done)));
    }
    view()->setUserInteractionEnabled(false);
    platform::after(this, 3s, [this] { touchEnabled(); });
    const auto stored = [this](int modeId, const Answer& answer) { saved(modeId, answer); };
    newMode_->store(content, saving.until(guard(stored)));
}

void KRModeModifyVC::saved(int modeId, const Answer& answer)
{
    tellIfLeft();
    touchEnabled();
    showBusy(*topBar().rightButton(), false);
    if (modeId == 0)
        return say(answer);
    KRDataCache::sharedInstance().modesNamed([](const auto&, const Answer&) {});
    if (!isNew())
        return popPage();
    // A page that is covered by now stays open, and its next save changes this scene.
    mode_.modeId = QString::number(modeId);
    platform::after(this, 300ms, [this] { popPage(); });
}

}  // namespace linkage
