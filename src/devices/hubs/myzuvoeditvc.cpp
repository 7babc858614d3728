#include "devices/hubs/myzuvoeditvc.h"

#include "devices/hubs/epeditvc.h"
#include "devices/hubs/manners.h"
#include "home/datacache.h"
#include "home/notices.h"
#include "linkage/upkeep.h"
#include "model/userdefault.h"
#include "platform/notifications.h"
#include "screens/hubvisit.h"
#include "screens/namelimit.h"
#include "screens/question.h"
#include "ui/kit/forms.h"
#include "ui/kit/toast.h"
#include "ui/widgets/readingnotice.h"

namespace devices {

using namespace ui;

MyZuvoEditView::MyZuvoEditView(const QRectF& frame) : PrepareGatewayAddView(frame)
{
    fakeNavigationBar().titleLabel().setText(QStringLiteral("编辑"));
    save_ = addButton({.frame = {20, formBottom + 4, 280, 40},
                       .title = "保存",
                       .background = "S【Ostrel管理】$保存按钮.png",
                       .pressedBackground = "S【Ostrel管理】$保存按钮_h.png"});
    constexpr double barTop = formBottom + 56, tableTop = barTop + 28;
    addPicture({.frame = {0, barTop, 320, 28},
                .name = "W【我的Ostrel】&Ostrel编辑设备栏标题.png",
                .mode = ContentMode::Stretch});
    count_ = addLabel({.frame = {20, barTop, 280, 28}, .size = 13});
    table_ = add<TableView>(QRectF(0, tableTop, 320, height() - tableTop));
    table_->setGrowsWithParent(true);
    table_->setRowHeight(hubRowHeight);
    table_->setBackgroundColor(Qt::transparent);
    table_->setSeparatorColor({});
    table_->setShowsVerticalScrollIndicator(false);
    setZuvoNum(0);
}

void MyZuvoEditView::setZuvoNum(int count)
{
    count_->setText(QStringLiteral("该主机下已连接%1个设备").arg(count));
}

void MyZuvoEditVC::loadView()
{
    setView(std::make_shared<MyZuvoEditView>(wholeScreen()));
    form().tableView().setDataSource(this);
}

void MyZuvoEditVC::viewDidLoad()
{
    filledIn_ = storedPassword();
    form().gatewayNameTF().setText(zuvo_->alias());
    form().gatewayPwdTF().setText(filledIn_);
    form().loadStatus(zuvo_->appId);
    form().saveButton().onTap(this, &MyZuvoEditVC::saveButtonClick);
    form().fakeNavigationBar().leftButton().onTap(this, &MyZuvoEditVC::goBack);
    screens::keepNameLimit(form().gatewayNameTF());
    changeUnclear_ = platform::observe(home::changeUnclear, [this](const auto&) { rereading_.readSoon(); });
    readDevices();  // those that the hub brings along may be from earlier, or not have come yet
}

void MyZuvoEditVC::viewWillAppear(bool)
{
    form().fakeNavigationBar().setIsLightContent(true);
    showDevices();  // one may have been renamed
}

QString MyZuvoEditVC::storedPassword() const
{
    return model::ZDUserDefault::sharedDefault().gwPwdForGwId(zuvo_->gwId);
}

void MyZuvoEditVC::readDevices()
{
    zuvo_->searchDevices(guard(rereading_.next(), [this](const cloud::Answer&) {
        if (!rereading_.mayDraw())
            return;
        if (faceOf(*zuvo_) != shown_)
            showDevices();
        ReadingNotice::update(form().tableView(), zuvo_->hasCurrentDevices, [this] { readDevices(); });
        rereading_.ended(zuvo_->hasCurrentDevices);
    }));
}

void MyZuvoEditVC::showDevices()
{
    shown_ = faceOf(*zuvo_);
    form().setZuvoNum(int(zuvo_->devices.size()));
    form().tableView().reloadData();
}

std::shared_ptr<TableViewCell> MyZuvoEditVC::cellForRow(TableView& table, const IndexPath& path)
{
    const auto cell = table.reusableCell<MyZuvoCell>("gatewayEditCell");
    cell->setDevice(zuvo_->devices[path.row]);
    std::vector<SwipeButton> buttons{{"修改", look::editing}};
    if (!zuvo_->gwEnabled())  // a Wi-Fi device is its own hub, and is deleted as that
        buttons.push_back({"删除", look::deletion});
    cell->setRightButtons(buttons);
    cell->setSwipeDelegate(this);
    return cell;
}

void MyZuvoEditVC::saveButtonClick()
{
    const auto refuse = [this](const char* why) { makeToast(*view(), QString::fromUtf8(why)); };
    const QString name = form().gatewayNameTF().text(), password = form().gatewayPwdTF().text();
    if (name.isEmpty() || password.isEmpty())
        return refuse("请输入内容");
    if (!screens::limitName(form().gatewayNameTF()))
        return;
    if (password.size() > 32)
        return refuse("输入的密码最多为32个字符");
    if (password.size() < 6)
        return refuse("输入的密码不能少于6个字符");
    if (form().isPasswordTooLong())
        return;
    view()->endEditing();
    if (!saving_.isUnderWay())
        commitModify(name, password);
}

void MyZuvoEditVC::commitModify(const QString& name, const QString& password)
{
    // Who leaves the field alone wants the hub's password to stay, also when the page has filled in an old
    // one.
    const auto key = password == filledIn_ ? std::nullopt : std::optional(password);
    const auto update = [=, this](home::HubDone done) { zuvo_->updateAlias(name, key, std::move(done)); };
    constexpr int connectionAndChange = 15 + 30;
    const screens::HubVisit how{.seconds = connectionAndChange, .timeOut = {}, .failure = "信息修改失败"};
    const auto answered = [=, this, saving = saving_.begin()](const screens::HubOutcome& outcome) {
        if (!outcome.ok)
            return saving.end();
        filledIn_ = key.value_or(storedPassword());
        form().gatewayPwdTF().setText(filledIn_);
        model::ZDUserDefault::sharedDefault().setGwPwd(filledIn_, zuvo_->gwId);
        makeToast(outcome.gateway ? QStringLiteral("信息更新成功") : QStringLiteral("信息同步失败"));
        outcome.gateway ? tellCloud(*outcome.gateway, outcome.formerAccessId, saving) : saving.end();
    };
    screens::visitHub(*this, zuvo_->gwId, how, update, answered);
}

void MyZuvoEditVC::tellCloud(const Gateway& gateway, const QString& formerAccessId, const Waiting& saving)
{
    const auto found = [this](const cloud::Answer&) {
        platform::notify(home::hubPasswordChanged, zuvo_);
        goBack();
    };
    const auto told = [=, this, appId = gateway.gwAppId](const cloud::Answer& answer) {
        if (!answer.isAccepted())
            return saving.end();  // the user has been told why
        if (!appId.isEmpty())
            zuvo_->appId = appId;
        zuvo_->searchDevices(saving.until(guard(found)));
    };
    // The cloud may have heard of an earlier change since the page was opened.
    if (const auto listed = home::KRDataCache::sharedInstance().zuvoWithGwId(zuvo_->gwId))
        zuvo_->appId = listed->appId;
    linkage::hubChanged(zuvo_->appId, gateway);
    linkage::hubChanged(formerAccessId, gateway);  // which it may have got from another phone
    zuvo_->synWithGateway(gateway, guard(told));
}

void MyZuvoEditVC::swipeButtonTapped(SwipeCell& cell, int index)
{
    const auto device = static_cast<MyZuvoCell&>(cell).device();
    cell.hideButtons();
    if (index == editButton)
        pushPage(std::make_shared<EPEditVC>(device));
    else
        screens::askWhether({}, whileAlive([=, this] { deleteDevice(device); }));
}

void MyZuvoEditVC::deleteDevice(const EndPoint& device)
{
    const auto answered = [=, this, write = rereading_.write()](const screens::HubOutcome& outcome) {
        if (!outcome.ok)
            return;
        zuvo_->dropDevice(device->epId());
        showDevices();
        if (outcome.isLate && returnBlock_)
            returnBlock_(zuvo_);
    };
    screens::deleteEndPoint(*this, device, {.seconds = 0}, answered);
}

void MyZuvoEditVC::goBack()
{
    if (returnBlock_)
        returnBlock_(zuvo_);
    leave(*this);
}

}  // namespace devices
