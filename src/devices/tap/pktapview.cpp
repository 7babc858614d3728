#include "devices/tap/pktapview.h"

#include "cloud/data/datasdk.h"
#include "devices/base/listicon.h"
#include "home/datacache.h"
#include "ui/kit/colors.h"

namespace devices::tap {

using namespace ui;

namespace {

constexpr double scale = 0.88;  // of the header's pictures
constexpr double headerHeight = scale * 288, listTop = 307;

struct Illustration {
    const char* explanation;
    bool isEditable = true;
};

const Illustration& illustrationOf(int taps)
{
    static const Illustration fromTwoOn[] = {{"连续敲击，轮流打开或关闭所选设备"},
                                             {"连续敲击，轮流打开或关闭所选设备"},
                                             {"连续敲击，执行您设置的一组命令"},
                                             {"连续敲击，让手机发出声音", false},
                                             {"连续敲击，执行您设置的一组命令"}};
    return fromTwoOn[std::clamp(taps, 2, 6) - 2];
}

}  // namespace

void dressAsSwitch(Button& button)
{
    button.setImage(Image::named("V【TQ7Pellik版】$控件开关关.png"));
    button.setImage(Image::named("V【TQ7Pellik版】$控件开关关禁用.png"), State::Disabled);
    button.setImage(Image::named("V【TQ7Pellik版】$控件开关开.png"), State::Selected);
    button.setImage(Image::named("V【TQ7Pellik版】$控件开关开禁用.png"), State::Selected | State::Disabled);
}

// The page

PKTapView::PKTapView(const QRectF& frame, int taps) : ScrollView(frame)
{
    const bool isEditable = illustrationOf(taps).isEditable;
    setBackgroundColor(look::formGround);
    setBounces(false);
    setShowsVerticalScrollIndicator(false);
    addHeader(taps);
    addSwitchRow(isEditable);
    addPicture(
        {.frame = {width() / 2 - 14, headerHeight - 0.5, 28, 10}, .name = "V【TQ7Pellik版】$图示箭头.png"});
    tableView_ = add<TableView>(QRectF(0, listTop, width(), 174));
    tableView_->setBackgroundColor(backgroundColor());
    tableView_->setRowHeight(rowHeight);
    tableView_->setScrollEnabled(false);  // it moves with the page
    noDataButton_ = addButton({.title = QStringLiteral("添加动作"),
                               .size = 13,
                               .color = look::blue,
                               .selectedTitle = QStringLiteral("重新加载"),
                               .background = "V【TQ7Pellik版】$按钮触发为空.png",
                               .selectedBackground = "V【TQ7Pellik版】$按钮触发为空_h.png"});
    noDataButton_->setContentInsets({0, 46, 0, 0});
    noData(isEditable);
}

void PKTapView::addHeader(int taps)
{
    const auto headView =
        addView({.frame = {0, 0, width(), headerHeight}, .fill = look::blue, .clips = true});
    const auto tipInfo = headView->addLabel({.frame = {50, 10, width() - 100, 15},
                                             .text = illustrationOf(taps).explanation,
                                             .size = 12,
                                             .color = look::white,
                                             .align = Qt::AlignCenter});
    const auto drevoImageView = headView->addPicture({.name = "V【TQ7Pellik版】$图示Drevo.png"});
    drevoImageView->setFrame((width() - scale * 132) / 2, tipInfo->frame().bottom() + 30, scale * 132,
                             scale * 132);
    const auto hitPicture =
        headView->addPicture({.name = QStringLiteral("V【TQ7Pellik版】$图示%1次敲击.png").arg(taps)});
    hitPicture->setFrame(width() - scale * 180, 5, scale * 180, scale * 250);
    const auto hitWord = headView->addLabel({.text = QStringLiteral("敲击%1次").arg(taps),
                                             .size = 26,
                                             .bold = true,
                                             .color = look::white,
                                             .align = Qt::AlignCenter});
    hitWord->setFrame(40, headerHeight - 12 - scale * 48, scale * 276, scale * 48);
}

void PKTapView::addSwitchRow(bool isEditable)
{
    nextHeadView_ = addView({.frame = {0, headerHeight, width(), scale * 60}, .fill = look::white});
    auto& row = *nextHeadView_;
    row.addLabel({.frame = {20, 6.5, 80, 40},
                  .text = isEditable ? QStringLiteral("DIY设置") : QStringLiteral("开关"),
                  .size = 16,
                  .color = rgb(0x343434)});
    editButton_ = row.addButton({.frame = row.bounds(), .hidden = !isEditable});
    enableButton_ = row.addButton({.frame = {width() - (isEditable ? 64 : 10) - 44, 6.5, 44, 40}});
    dressAsSwitch(*enableButton_);
    row.addPicture({.frame = {width() - 52, 6.5, 40, 40},
                    .name = "V【TQ7Pellik版】$图标下一级.png",
                    .hidden = !isEditable});
    row.addLine({0, row.height() - 0.5, width(), 0.5});
}

void PKTapView::noData(bool isEmpty)
{
    nextHeadView_->setHidden(isEmpty);
    tableView_->setHidden(isEmpty);
    noDataButton_->setHidden(!isEmpty);
}

void PKTapView::setRows(int count)
{
    rows_ = count;
    tableView_->setFrame(0, listTop, width(), rowHeight * count + 100);
    tableView_->reloadData();
    setNeedsLayout();
}

void PKTapView::layoutSubviews()
{
    ScrollView::layoutSubviews();
    setContentSize({width(), std::max(listTop + rowHeight * rows_ + 6, std::floor(height()))});
    noDataButton_->setFrame(width() / 2 - 55, (headerHeight + 10 + height()) / 2 - 55, 110, 110);
}

// The rows

PKTapCell::PKTapCell()
{
    setSelectionStyle(Selection::None);
    epImageView_ = addPicture({.frame = {10, 16, 32, 32}});
    epNameLabel_ = addLabel({.shrinks = true});
    actionLabel_ = addLabel({.size = 10, .color = look::detail, .shrinks = true});
}

void PKTapCell::layoutSubviews()
{
    TableViewCell::layoutSubviews();
    epNameLabel_->setFrame(52, 10, width() - 100, 30);
    actionLabel_->setFrame(52, 30, width() - 100, 25);
}

void PKTapCell::setActionInfo(const Devices& actionInfo, int tapType)
{
    if (actionInfo.isEmpty())
        return;
    filling_.drop();
    auto& first = *actionInfo.first();
    const auto known = home::KRDataCache::sharedInstance().getDeviceWithEpId(first.epId());
    first.epType = known ? known->epType : QString();
    first.online = known && known->online;
    epImageView_->setImage(listIconOf(first));
    epNameLabel_->setText(known ? known->alias() : first.alias());
    if (!known)
        askName(first);
    if (tapType != 4 && tapType != 6)
        return;
    actionLabel_->setText({});
    linkage::SLLinkagePublic::formatConditionInfo(
        actionInfo, guard(filling_.current(), [this](const QString& text) { actionLabel_->setText(text); }));
}

void PKTapCell::askName(const home::EPDevice& device)
{
    const auto take = guard(filling_.current(), [this](const cloud::Answer& answer) {
        if (const auto alias = answer.object().value_or(QJsonObject())["alias"].toString(); !alias.isEmpty())
            epNameLabel_->setText(alias.toUpper());
    });
    cloud::ZuvoDataSDK::sharedDataSDK().getEndpointStatus(device.appId, device.epId(), take);
}

PKTapFakeDataCell::PKTapFakeDataCell()
{
    actionLabel().setText(QStringLiteral("还未购买"));
    buyButton_ = addButton({.title = QStringLiteral("购买"), .color = look::tapSign});
    buyButton_->setUserInteractionEnabled(false);
}

void PKTapFakeDataCell::layoutSubviews()
{
    PKTapCell::layoutSubviews();
    buyButton_->setFrame(width() - 60, 10, 40, 40);
}

}  // namespace devices::tap
