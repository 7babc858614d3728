#include "devices/tap/pkactionsvc.h"

#include "cloud/user/account.h"
#include "home/datacache.h"
#include "linkage/newhubs.h"
#include "model/devicetypes.h"
#include "platform/gather.h"
#include "screens/shop.h"
#include "ui/kit/toast.h"
#include "ui/kit/window.h"
#include "ui/widgets/alerts.h"
#include "ui/widgets/readingnotice.h"

namespace devices::tap {

using namespace ui;
using cloud::Answer;
using linkage::StoredLinkage;
using model::ZDUserDefault;

namespace {

// The data points of the first switch that is seen to have two. Only when all have answered is it known that
// there is none.
void isContain2DpSwitch(const Devices& switchEp, cloud::Found<Devices> done)
{
    struct Search {
        bool isFound = false;
        std::optional<Answer> failure{};
    };
    const auto search = std::make_shared<Search>();
    const auto answered = platform::gather(int(switchEp.size()), [=] {
        if (!search->isFound)
            search->failure ? done(std::nullopt, *search->failure) : done(Devices(), {});
    });
    for (const auto& candidate : switchEp) {
        const auto take = [=](const auto& points, const Answer& answer) {
            if (!points)
                search->failure = answer;
            else if (points->size() == 2 && !std::exchange(search->isFound, true))
                done(points, answer);
            answered();
        };
        PKTapPublic::parseDpNum(*candidate, take);
    }
}

QJsonArray recordOf(const QList<StoredLinkage>& linkages)
{
    QJsonArray record;
    for (const auto& one : linkages) {
        record += QJsonArray{one.ruleId, one.enabled, platform::toJson(one.rule)};
        for (const auto& mode : one.modes)
            record += platform::toJson(mode);
    }
    return record;
}

}  // namespace

void PKActionsVC::viewDidLoad()
{
    PKTapBaseVC::viewDidLoad();
    tapView().noDataButton().onTap(this, &PKActionsVC::noDataButtonClick);
    tapView().editButton().onTap(this, &PKActionsVC::editButtonClick);
    rereading_.isBusy = [this] { return isWorking_; };
}

// Reading

void PKActionsVC::ruleInfo()
{
    isWorking_ = true;
    cover_ = ui::Waiting(*view());
    if (turn_)
        return readLinkages();
    linkage::takeTurn(tapLinkage(tapType()).desc(*device()), guard([this](linkage::Turn turn) {
                          turn_ = std::move(turn);
                          readLinkages();
                      }));
}

void PKActionsVC::find(cloud::Found<Linkages> done, linkage::Reply reply, std::function<void()> listed)
{
    QStringList descs;
    for (const auto& which : tapLinkages)
        if (which.taps == tapType())
            descs += which.desc(*device());
    linkage::findLinkages(linkage::describedAs(descs), std::move(done), reply, std::move(listed));
}

void PKActionsVC::readLinkages()
{
    isReading_ = true;
    const auto listed = [this] { cover_.end(); };
    const auto read = [this](const std::optional<Linkages>& found, const Answer& answer) {
        isReading_ = false;
        const bool isFresh = found && !answer.isStored;
        tapView().noDataButton().setSelected(!isFresh);
        if (isFresh || (found && rules_.isEmpty()))  // an earlier reply is better than no rows
            take(*found);
        sayWhetherOld(!isFresh);
        rereading_.ended(isFresh);
        if (isFresh) {
            alignWithSwitch();
            return didRead();
        }
        PKTapPublic::errorTip(found ? cloud::Answer::failure(QStringLiteral("网络请求失败")) : answer);
        rest(false);
    };
    const auto round = rereading_.next();
    find(guard(round, read), linkage::Reply::AlsoStored, guard(round, listed));
}

// What other phones have changed is only shown. What follows from it is stored when the user comes back.
void PKActionsVC::readQuietly()
{
    const auto read = [this](const std::optional<Linkages>& found, const Answer&) {
        if (found && recordOf(*found) != recordOf(rules_))
            take(*found);
        knowsAll_ &= found.has_value();
        tapView().noDataButton().setSelected(!found);
        sayWhetherOld(!found);
        rereading_.ended(found.has_value());
    };
    find(guard(rereading_.next(), read), linkage::Reply::Fresh);
}

// Without rows there is no notice: the button in their place offers to read again.
void PKActionsVC::sayWhetherOld(bool isOld)
{
    ReadingNotice::update(tapView(), !isOld || rowCount() == 0, [this] { ruleInfo(); });
}

void PKActionsVC::take(const QList<StoredLinkage>& linkages)
{
    rules_ = linkages;
    rows_ = stored(1).actions;
    const auto* shown = firstOf(rules_, tapLinkage(tapType()).desc(*device()));
    tapView().enableButton().setSelected(shown && shown->enabled);
    resetContentsize();
}

// A half that is made later starts enabled: it would switch devices while the page says that taps do nothing.
void PKActionsVC::alignWithSwitch()
{
    const bool enabled = tapView().enableButton().isSelected();
    if (stored(1).ruleId != 0 && std::ranges::count(rules_, !enabled, &StoredLinkage::enabled) > 0)
        setEnabled(enabled);
}

StoredActions PKActionsVC::stored(int linkageStatus) const
{
    const auto& which = tapLinkage(tapType(), linkageStatus);
    const auto* first = firstOf(rules_, which.desc(*device()));
    return first ? StoredActions{which, first->ruleId, actionsOf(*first), first->enabled}
                 : StoredActions{which};
}

void PKActionsVC::rest(bool knowsAll)
{
    isWorking_ = false;
    cover_.end();
    turn_.reset();
    knowsAll_ = knowsAll;
    if (std::exchange(wantsChooser_, false) && knowsAll)
        noDataButtonClick();
}

void PKActionsVC::resetContentsize()
{
    tapView().noData(rowCount() == 0);
    tapView().setRows(rowCount());
}

std::shared_ptr<TableViewCell> PKActionsVC::cellForRow(TableView& table, const IndexPath& path)
{
    const auto cell = table.reusableCell<PKTapCell>("PKTapCell");
    cell->actionLabel().setText(QStringLiteral("打开或关闭"));
    cell->setActionInfo(rows_[path.row].devices, tapType());
    return cell;
}

// Touches

void PKActionsVC::noDataButtonClick()
{
    if (!isOnTop())
        return;
    if (isWorking_ || !knowsAll_) {
        wantsChooser_ = true;
        if (isWorking_)
            cover_ = ui::Waiting(*view());
        else
            ruleInfo();
        return;
    }
    const auto chooser = makeChooser();
    chooser->rulesBlock = whileAlive([this] { didSave(); });
    chooser->unfinishedBlock = whileAlive([this] { ruleInfo(); });
    pushPage(chooser);  // presented, it would go with what is chosen when a push is tapped
}

std::shared_ptr<PKSelectVC> PKActionsVC::makeChooser()
{
    return std::make_shared<PKSelectDpVC>(device(), stored(1));
}

void PKActionsVC::enableButtonClick()
{
    setEnabled(!tapView().enableButton().isSelected());
}

void PKActionsVC::setEnabled(bool enable)
{
    QList<cloud::Mode_Content_Rule> rules;
    for (const auto& one : rules_)
        rules.append({.rule_id = one.ruleId, .desc = one.rule.desc, .property = {enable}});
    const auto take = [=, this, write = rereading_.write()](const Answer& answer) {
        buttonEnable();
        if (answer.isConfirmed()) {
            tapView().enableButton().setSelected(enable);
            for (auto& one : rules_)
                one.enabled = enable;
        } else {
            PKTapPublic::errorTip(answer);
        }
        if (isReading_)
            readLinkages();  // what is on its way may be from before
        else if (!answer.isConfirmed())
            rereading_.readSoon();  // it may be done all the same, or the rules are gone
    };
    buttonDisable();
    cloud::userSDK().rule_property_modify(cloud::userToken(), rules, guard(take));
}

// Two and three taps

struct PKPairVC::Kind {
    QList<int> types;  // of the device that gets the default pair
    bool needsTwoGangs;
    int offeredType;
    const char* offeredName;
    // Set once a pair has been stored: there is no default after that.
    const model::PreferenceByUser<bool>& isSetUp;

    static const Kind& of(int taps)
    {
        const auto& store = ZDUserDefault::sharedDefault();
        static const Kind two{{model::wallSwitchType, model::scenePanelType},
                              true,
                              model::wallSwitchType,
                              "二路开关",
                              store.pellik2TapForUser};
        const QList<int> curtains{model::curtainTypeB, model::curtainTypeA, model::curtainTypeC,
                                  model::curtainMotorType};
        static const Kind three{curtains, false, model::curtainTypeC, "电动窗帘", store.pellik3TapForUser};
        return taps == 2 ? two : three;
    }
};

PKPairVC::PKPairVC(int tapType) : PKActionsVC(tapType), kind_(Kind::of(tapType)) {}

void PKPairVC::didRead()
{
    isFakeDevice_ = false;
    resetContentsize();
    if (!std::exchange(isOpening_, false)) {
        if (stored(0).ruleId != 0)  // no default takes the place of what has been chosen
            kind_.isSetUp.set(true, phoneNum(), device()->epId());
        return rest(true);
    }
    if (stored(1).ruleId != 0 || kind_.isSetUp(phoneNum(), device()->epId()))
        return levelHalves();
    findDefaultDevice();
}

// After a save of which one half was refused, taps would switch one device on and another off.
void PKPairVC::levelHalves()
{
    const auto on = stored(1), off = stored(0);
    const bool isLoneOff = on.ruleId == 0;
    if (isLoneOff ? off.actions.isEmpty() || !off.enabled : isLevel({on.actions, off.actions}))
        rest(true);
    else if (isLoneOff)
        storeHalf(1, switched(off.actions, true), [this] { didSave(); });
    else
        storeHalf(0, offHalfFor(on.actions, off.actions), [this] { ruleInfo(); });
}

void PKPairVC::findDefaultDevice()
{
    auto candidates = home::KRDataCache::sharedInstance().endpoint_all();
    candidates.removeIf([this](const Device& one) { return !kind_.types.contains(one->epType.toInt()); });
    // What hangs at another hub may be in another home, and isn't switched unasked. A hub goes on listing
    // what has left it.
    const auto moved = linkage::movedDevices();
    auto hub = device()->appId;
    linkage::replaceHub(hub, device()->epId(), moved);
    const auto isElsewhere = [&](const Device& one) {
        auto present = one->appId;
        return linkage::replaceHub(present, one->epId(), moved) || present != hub;
    };
    const bool hasOthers = candidates.removeIf(isElsewhere) > 0;
    const auto take = guard([=, this](const std::optional<Devices>& found, const Answer& answer) {
        if (found && !found->isEmpty())
            return makeDefaultPair(*found->first());
        if (!found)
            PKTapPublic::errorTip(answer);
        isFakeDevice_ = found && !hasOthers;
        resetContentsize();
        rest(true);
    });
    kind_.needsTwoGangs ? isContain2DpSwitch(candidates, take) : take(candidates, Answer());
}

// The "on" half comes last: as long as it is missing, the next opening tries again.
void PKPairVC::makeDefaultPair(const home::KRDeviceInfo& endPoint)
{
    const auto take = [this](const std::optional<OnAndOff>& pair, const Answer& answer) {
        if (!pair)
            PKTapPublic::errorTip(answer);
        if (!pair || pair->epOpenArray.isEmpty())
            return rest(true);
        storeHalf(0, pair->epCloseArray,
                  [this, on = pair->epOpenArray] { storeHalf(1, on, [this] { didSave(); }); });
    };
    PKTapPublic::factoryEpDevice(endPoint, guard(take));
}

void PKPairVC::storeHalf(int linkageStatus, const Groups& actions, platform::Task then)
{
    PKTapPublic::storeTapLinkage(
        *device(), tapLinkage(tapType(), linkageStatus), actions, nullptr,
        guard([=, this](const linkage::Saved& saved) { saved.ok ? then() : rest(false); }));
}

void PKPairVC::didSave()
{
    kind_.isSetUp.set(true, phoneNum(), device()->epId());
    ruleInfo();
}

std::shared_ptr<PKSelectVC> PKPairVC::makeChooser()
{
    return std::make_shared<PKSelectEpVC>(device(), stored(1), stored(0));
}

void PKPairVC::enableButtonClick()
{
    if (isOffering())
        return makeToast(QStringLiteral("还没有创建联动哦"));
    PKActionsVC::enableButtonClick();
}

std::shared_ptr<TableViewCell> PKPairVC::cellForRow(TableView& table, const IndexPath& path)
{
    if (!isOffering())
        return PKActionsVC::cellForRow(table, path);
    const auto cell = table.reusableCell<PKTapFakeDataCell>("PKTapFakeDataCell");
    cell->epImageView().setImage(Image::named(model::deviceListIconNameForEpType(kind_.offeredType, false)));
    cell->epNameLabel().setText(kind_.offeredName);
    return cell;
}

void PKPairVC::didSelectRow(TableView& table, const IndexPath& path)
{
    table.deselectRow(path);
    if (isOffering())
        offerShop();
}

void PKPairVC::offerShop()
{
    const auto alert = std::make_shared<ZuvoAlertView>();
    alert->titleMessage().setText(QStringLiteral("还没有设备哦"));
    alert->subTitleMessage().setText(QStringLiteral("是否进入Tarmio天猫旗舰店进行购买"));
    alert->cancelButton().setTitle(QStringLiteral("取消"));
    alert->sureButton().setTitle(QStringLiteral("确认"));
    alert->showInView(*Window::key(), {}, &screens::gotoTmall);
}

}  // namespace devices::tap
