#include "linkage/ui/linkagelist.h"

#include "home/datacache.h"
#include "home/notices.h"
#include "linkage/ui/linkageeditor.h"
#include "platform/notifications.h"
#include "ui/kit/forms.h"
#include "ui/pages/prepareguid.h"
#include "ui/widgets/loadingview.h"
#include "ui/widgets/readingnotice.h"

namespace linkage {

using namespace ui;
using home::KRDataCache;

SLLinkageListCell::SLLinkageListCell()
{
    setGround(*this, "Z【智能策略】$策略列表条目背景.png");
    setClipsToBounds(true);
    icon_ = addPicture({.frame = {10, 14, 32, 32}});
    name_ = addLabel({.size = 16, .shrinks = true});
    power_ = addButton({.picture = "开关关.png", .selected = "开关开.png"});
    power_->setTouchMargins({16, 20, 26, 20});
}

void SLLinkageListCell::layoutSubviews()
{
    SwipeCell::layoutSubviews();
    name_->setFrame(15, height() / 2 - 15, 170, 30);
    power_->setFrame(width() - 70, height() / 2 - 10, 44, 20);
}

SLLinkageListView::SLLinkageListView(const QRectF& frame) : SwipeListView(frame)
{
    empty_ =
        addPicture({.frame = {0, 0, 180, 180}, .name = "Z【智能策略】$智能策略列表为空.png", .hidden = true});
}

SLLinkageListVC::SLLinkageListVC(bool diy)
    : diy_(diy), linkages_([](auto done) { KRDataCache::sharedInstance().linkageNamed(std::move(done)); })
{
}

void SLLinkageListVC::viewDidLoad()
{
    KRNavigationController::viewDidLoad();
    setUpList("智慧联动", diy_ ? Add : Hidden);
    linkages_.changed = [this] {
        tableView().reloadData();
        static_cast<SLLinkageListView&>(*view()).emptyImageView().setHidden(!linkages_.isEmpty());
        ReadingNotice::update(tableView(), !linkages_.isOld(), [this] { ruleList(); });
    };
    PrepareGuid::showLinkageGuid();
}

void SLLinkageListVC::ruleList()
{
    reading_.load(Waiting(*view()).untilAnswered());
}

std::shared_ptr<TableViewCell> SLLinkageListVC::cellForRow(TableView&, const IndexPath& path)
{
    const auto& rule = linkages_.rules()[path.row];
    const bool isBusy = linkages_.isBusy(rule.rule_id);
    auto row = rowWith<SLLinkageListCell>("linkageListCell", screens::deleteButton());
    row->nameLabel().setText(rule.desc);
    auto& power = row->powerButton();
    power.setTag(rule.rule_id);
    power.setSelected(rule.property.enable);
    power.setEnabled(!isBusy);
    power.setAlpha(isBusy ? 0.5 : 1);
    power.onTap(this, &SLLinkageListVC::powerOn);
    return row;
}

void SLLinkageListVC::powerOn(Button& button)
{
    if (!button.isTurnedAlready())
        linkages_.toggle(button.tag());
}

void SLLinkageListVC::deleteTapped(int row)
{
    askToDelete("是否删除当前联动", [this, ruleId = linkages_.rules()[row].rule_id] { remove(ruleId); });
}

void SLLinkageListVC::remove(int ruleId)
{
    if (linkages_.isBusy(ruleId))
        return makeToast("正在处理，请稍后再试");
    const auto deleted = [this, ruleId](bool ok) {
        if (!ok)
            return;
        KRDataCache::sharedInstance().dropRule(ruleId);
        if (linkages_.rules().isEmpty())
            platform::notify(home::lastLinkageDeleted);
    };
    linkages_.remove(ruleId, Waiting(*view()).until(guard(deleted)));
}

void SLLinkageListVC::navRight()
{
    if (diy_)
        openEditor(std::make_shared<SLLinkageDetailVC>());
}

void SLLinkageListVC::didSelectRow(TableView& table, const IndexPath& path)
{
    table.deselectRow(path);
    if (const int ruleId = linkages_.rules()[path.row].rule_id; diy_ && !linkages_.isBusy(ruleId))
        openEditor(std::make_shared<SLLinkageDetailVC>(ruleId));
}

}  // namespace linkage
