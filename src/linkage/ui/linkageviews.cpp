#include "linkage/ui/linkageviews.h"

#include "cloud/data/datasdk.h"
#include "devices/base/listicon.h"
#include "linkage/commands.h"
#include "linkage/crontime.h"
#include "ui/kit/forms.h"
#include "ui/widgets/topbar.h"

namespace linkage {

using namespace ui;
using cloud::Answer;
using home::KRDeviceInfo;

namespace {

constexpr double hintHeight = 134.4;

void setRowGround(TableViewCell& row)
{
    setGround(row, "Z【智能策略】$条件执行设备列表背景添加背景.png",
              "Z【智能策略】$条件执行设备列表背景添加背景_h.png");
}

}  // namespace

SLLinkageDetailView::SLLinkageDetailView(const QRectF& frame)
    : TablePageView(frame, TopBar::high + hintHeight, 64, look::homeGround)
{
    const QRectF ifThenBg(0, TopBar::high, width(), hintHeight);
    addPicture({.frame = ifThenBg, .name = "Z【智能策略】$提示栏背景.png", .mode = ContentMode::Stretch});
    const auto hint = [&](const QString& picture, const QString& caption, double x) {
        auto button = View::addButton(
            {.frame = {0, 0, 58.8, 91}, .picture = picture + ".png", .selected = picture + "_h.png"});
        button->setCenter({x, ifThenBg.center().y()});
        button->setUserInteractionEnabled(false);
        button->addLabel({.frame = {0, 71, 58.8, 20}, .text = caption, .size = 13, .align = Qt::AlignCenter});
        return button;
    };
    if_ = hint("Z【智能策略】$条件提示", "如果", width() / 4);
    then_ = hint("Z【智能策略】$执行提示", "就执行", width() * 3 / 4);
    arrow_ = addButton({.frame = {0, 0, 11.2, 5.6}, .background = "Z【智能策略】$动画箭头2.png"});
    arrow_->setCenter({width() / 2, ifThenBg.top() + ifThenBg.height() * 0.4});
}

SLLinkageDetailHeaderView::SLLinkageDetailHeaderView(const QRectF& frame, Purpose purpose)
    : View(frame), isAction_(purpose == Purpose::Commands)
{
    add_ = View::addButton({.frame = {0, 0, width(), 64},
                            .background = "Z【智能策略】$条件执行添加背景.png",
                            .pressedBackground = "Z【智能策略】$条件执行添加背景_h.png"});
    addLabel({.frame = {60, 5, 150, 35},
              .text = isAction_ ? "步骤二：添加执行任务" : "步骤一：设置启动条件",
              .size = 14,
              .color = Qt::black,
              .shrinks = true});
    detailLabel_ =
        addLabel({.frame = {60, 35, 150, 20}, .size = 10, .color = rgb(0x616161), .shrinks = true});
    addPicture({.frame = {0, height() - 4, width(), 4},
                .name = "Z【智能策略】$条件执行列表投影.png",
                .mode = ContentMode::Stretch});
}

void SLLinkageDetailHeaderView::setCount(int count, bool areJoined)
{
    const QString some = isAction_ ? "%1个设备成为执行任务" : "%1个设备成为条件";
    if (count == 0)
        detailLabel_->setText(isAction_ ? "您还没有设置任何执行任务" : "您还没有设置任何启动条件");
    else
        detailLabel_->setText(some.arg(count) + (areJoined ? "，须同时满足" : ""));
}

// The rows

LinkageGroupCell::LinkageGroupCell()
{
    setRowGround(*this);
    delete_ = addButton({.frame = {0, 10, 44, 44},
                         .picture = "Z【智能策略】$条件执行删除按钮.png",
                         .pressed = "Z【智能策略】$条件执行删除按钮_h.png"});
    addPicture({.frame = {49, 11, 42, 42}, .name = "Z【智能策略】$设备图标背景.png"});
    icon_ = addPicture({.frame = {54, 16, 32, 32}});
    name_ = addLabel({.size = 14, .shrinks = true});
    detail_ = addLabel({.size = 10, .color = look::detail, .shrinks = true});
}

void LinkageGroupCell::layoutSubviews()
{
    TableViewCell::layoutSubviews();
    name_->setFrame(96, 10, width() - 100, 30);
    detail_->setFrame(96, 30, width() - 100, 25);
}

void LinkageGroupCell::setCondictionInfo(const home::Devices& records)
{
    if (records.isEmpty())
        return;
    if (const auto& first = *records.first(); first.appId == timeAccessId)
        showTime(first);
    else
        showDevice(records, !first.appId.isEmpty());
}

void LinkageGroupCell::setActionInfo(const home::Devices& records)
{
    if (!records.isEmpty())
        showDevice(records, true);
}

void LinkageGroupCell::showDevice(const home::Devices& records, bool mayAsk)
{
    const auto ticket = filling_.next();
    const auto& first = *records.first();
    detail_->setText({});
    const auto cached = cachedDevice(first.epId());
    name_->setText(cached ? cached->alias() : first.alias());
    icon_->setImage(devices::listIconOf(cached ? *cached : KRDeviceInfo()));
    if (!cached && mayAsk)
        askAbout(first);
    // The records are the editor's, and describing them changes them.
    home::Devices copies;
    for (const auto& record : records)
        copies += std::make_shared<KRDeviceInfo>(*record);
    SLLinkagePublic::formatConditionInfo(
        copies, guard(ticket, [this](const QString& text) { detail_->setText(text); }));
}

void LinkageGroupCell::showTime(const KRDeviceInfo& record)
{
    filling_.next();  // answers about the device that was shown before come too late
    const auto time = timeOf(record).value_or(CronTime());
    const auto days = SLLinkagePublic::weekDescForCronTime(time);
    icon_->setImage(Image::named("Z【智能联动】$图标时间.png"));
    name_->setText(SLLinkagePublic::timeDescForCronTime(time));
    detail_->setText(
        QString("%1(%2)").arg(days.isEmpty() ? dayText(time) : days, time.isWeekly() ? "重复" : "单次"));
}

void LinkageGroupCell::askAbout(const KRDeviceInfo& record)
{
    cloud::ZuvoDataSDK::sharedDataSDK().getEndpointStatus(
        record.appId, record.epId(), guard(filling_.current(), [this](const Answer& answer) {
            if (const auto alias = answer.object().value_or(QJsonObject()).value("alias").toString();
                !alias.isEmpty())
                name_->setText(alias.toUpper());
            else if (answer.isRefusedForGood())
                name_->setText(QStringLiteral("该设备已删除"));
        }));
    lookUpDevice(record, guard(filling_.current(), [this](const Device& found) { epInfo_ = found; }));
}

SLLinkageAlertCell::SLLinkageAlertCell()
{
    setRowGround(*this);
    ckBox_ = add<CheckBox>(QRectF(10, 10, 45, 45));
    ckBox_->setUserInteractionEnabled(false);
    title_ = addLabel({.frame = {55, 10, 120, 44}, .size = 14});
}

}  // namespace linkage
