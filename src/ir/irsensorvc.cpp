#include "ir/irsensorvc.h"

#include "cloud/data/error.h"
#include "ir/add/typeandbrand.h"
#include "ir/library/codepackages.h"
#include "platform/json.h"
#include "platform/log.h"
#include "screens/question.h"
#include "ui/kit/forms.h"
#include "ui/kit/toast.h"
#include "ui/widgets/loadingview.h"

namespace ir {

using namespace ui;

namespace {

enum Point { Temperature = 2, Humidity = 3, AirQuality = 4 };

auto recordedWith(const ElecDeivce& remote)
{
    return [&remote](const Action& action) { return belongsTo(action, remote); };
}

}  // namespace

void IRSensorVC::setCmdActions(const devices::CmdActions& actions)
{
    KRDevicePage::setCmdActions(actions);
    controlMode_ = false;
}

void IRSensorVC::viewDidLoad()
{
    KRDevicePage::viewDidLoad();
    setDataPoints({Temperature, Humidity, AirQuality});
    auto& page = deviceView();
    page.gridView->setDataSource(this);
    page.gridView->setDelegate(this);
    page.gridView->setAllowsEditing(controlMode_);
    page.addIRButton->setHidden(!controlMode_);
    page.addIRButton->onTap(this, &IRSensorVC::addIRButtonClick);
}

void IRSensorVC::viewWillAppear(bool animated)
{
    KRDevicePage::viewWillAppear(animated);
    loadRemotes();
    for (const auto& action : cmdActions())
        markRemoteOf(action);
    resetContent();
    deviceView().gridView->setEditing(false, false);
    deviceView().gridView->reloadData();
}

void IRSensorVC::goBack()
{
    if (!controlMode_ && delegate && isOnTop())
        delegate->deviceDidSetCmdlist(*this, cmdActions());
    popPage();
}

void IRSensorVC::updateDpCmd(const QJsonObject& value, int dpId)
{
    if (dpId == Temperature && value.contains("temp"))
        deviceView().showTemperature(value["temp"]);
    else if (dpId == Humidity && value.contains("humidty"))
        deviceView().showHumidity(platform::integerOf(value["humidty"]));
    else if (dpId == AirQuality)
        deviceView().showAirQuality(platform::integerOf(value["air_quality"]));
}

// The grid

void IRSensorVC::loadRemotes()
{
    const auto remotes = ElecDeivce::selectWithEpid(device()->epId());
    if (!remotes)
        makeToast(QStringLiteral("获取信息失败"));  // the page isn't in the window yet
    currentData_.clear();
    for (const auto& remote : remotes.value_or(QList<ElecDeivce>()))
        currentData_ += {remote};
}

void IRSensorVC::markRemoteOf(const Action& action)
{
    const auto entry =
        std::ranges::find_if(currentData_, [&](const Entry& one) { return belongsTo(action, one.remote); });
    if (entry != currentData_.end())
        entry->isMarked = true;
    else if (const auto remote = virtualRemoteOf(action))
        currentData_ += {*remote, true, action};
}

int IRSensorVC::numberOfPages() const
{
    return int(currentData_.size() - 1) / IRSensorView::remotesOnAPage + 1;
}

int IRSensorVC::numberOfItems(GridView&)
{
    return numberOfPages() * IRSensorView::remotesOnAPage;
}

std::shared_ptr<GridCell> IRSensorVC::cellForItem(GridView& grid, int index)
{
    constexpr double wide = IRSensorView::itemSize.width();
    auto cell = grid.reusableCell("remote");
    auto& content = cell->contentView();
    content.removeAllSubviews();
    cell->setAllowsEditing(index < currentData_.size());
    if (index >= currentData_.size()) {
        content.addPicture({.frame = {wide / 2 - 25, 17, 50, 50}, .name = "ir_device_type_0.png"});
        return cell;
    }
    const auto& [remote, isMarked, foreign] = currentData_[index];
    cell->setDeleteBadge(Image::named("ir_device_del.png"), {wide - 35, -5});
    const auto icon =
        content.addPicture({.frame = {wide / 2 - 25, 5, 50, 50},
                            .name = QStringLiteral("ir_device_type_%1.png").arg(kindNumber(remote.type))});
    icon->setAlpha(remote.isVirtual ? look::disabledOpacity : 1);
    content.addLabel({.frame = {0, 55, wide, 30},
                      .text = remote.brand + remote.type,
                      .size = 12,
                      .align = Qt::AlignCenter,
                      .shrinks = true});
    if (!controlMode_) {
        const auto check = content.addButton({.frame = {wide - 40, 0, 40, 40},
                                              .picture = "选中3.png",
                                              .selected = "选中3_h.png",
                                              .tag = index});
        check->setContentAlignment(Qt::AlignRight | Qt::AlignTop);
        check->setSelected(isMarked);
        check->onTap(this, &IRSensorVC::selectDevice);
    }
    return cell;
}

void IRSensorVC::didScroll(ScrollView& grid)
{
    deviceView().pageControl->setCurrentPage(qRound(grid.contentOffset().x() / grid.width()));
}

// Adding, opening and deleting

void IRSensorVC::addIRButtonClick()
{
    const auto chooseKind = [this] { pushPage(std::make_shared<IRDeviceTypeVC>(device())); };
    if (CodePackage::scan().isPresent())
        return chooseKind();
    const Waiting waiting(*view(),
                          {.seconds = 40, .timeOut = "下载红外扫描协议超时", .saysOnlyWhileSeen = true});
    CodePackage::scan().fetch(waiting.until(guard([=](const cloud::Answer& answer) {
        answer.ok ? chooseKind() : cloud::ZuvoError::httpFailureWithInfo(answer.json);
    })));
}

void IRSensorVC::didTapItem(GridView&, int index)
{
    if (index >= currentData_.size())
        return;
    const auto remote = currentData_[index].remote;
    if (isOnThisPhone(remote))
        CodePackage::control(remote.protocol).whenPresent(guard([=, this] { openRemote(remote); }));
}

void IRSensorVC::didTapEmptySpace(GridView&)
{
    LOG("Tap on empty space");
}

void IRSensorVC::openRemote(const ElecDeivce& remote)
{
    const auto page = IRDeviceController::pageOf({device(), remote});
    if (!page)
        return;
    if (!controlMode_) {
        page->setCmdAction(specificAction(remote));
        page->completion =
            whileAlive([=, this](const std::optional<Action>& action) { updateCmdActions(remote, action); });
    }
    pushPage(page);
}

void IRSensorVC::deleteItem(GridView& grid, int index)
{
    const auto sure = [=, this, &grid] {
        if (index >= currentData_.size())
            return;
        if (!currentData_[index].remote.remove())
            return makeToast(*view(), QStringLiteral("删除失败"));
        currentData_.removeAt(index);
        grid.removeItem(index);
        resetContent();
        if (currentData_.isEmpty())
            grid.setEditing(false);
    };
    screens::askWhether({}, whileAlive(sure));
}

void IRSensorVC::touchesBegan(Touch& touch)
{
    auto& grid = *deviceView().gridView;
    if (const auto touched = touch.view(); !touched || !touched->isInside(grid))
        grid.setEditing(false);
}

// Actions

bool IRSensorVC::isOnThisPhone(const ElecDeivce& remote)
{
    if (remote.isVirtual)
        makeToast(*view(), QStringLiteral("不是本地的遥控器，不能编辑哦"));
    return !remote.isVirtual;
}

// Taking a mark away removes the action. Only a remote's own page makes one, so an empty mark leads there. A
// remote that isn't on this phone has no page, and gets back the action that it came with.
void IRSensorVC::selectDevice(Button& check)
{
    if (check.tag() >= currentData_.size())
        return;
    auto& [remote, isMarked, foreign] = currentData_[check.tag()];
    if (!check.wasSelected() && !foreign)
        return didTapItem(*deviceView().gridView, check.tag());
    isMarked = !check.wasSelected();
    check.setSelected(isMarked);
    updateCmdActions(remote, isMarked ? foreign : std::nullopt);
}

Action IRSensorVC::specificAction(const ElecDeivce& remote)
{
    const auto found = std::ranges::find_if(cmdActions(), recordedWith(remote));
    return found == cmdActions().end() ? Action() : *found;
}

void IRSensorVC::updateCmdActions(const ElecDeivce& remote, const std::optional<Action>& action)
{
    auto& actions = cmdActions();
    // A remote that was deleted and added anew takes its own place, or both would press the power key.
    for (const auto& entry : currentData_) {
        if (action && !remote.isVirtual && entry.foreign && entry.foreign->cmd == action->cmd)
            actions.removeIf(recordedWith(entry.remote));
    }
    if (!action)
        actions.removeIf(recordedWith(remote));
    else if (const auto old = std::ranges::find_if(actions, recordedWith(remote)); old != actions.end())
        *old = *action;
    else
        actions += *action;
}

}  // namespace ir
