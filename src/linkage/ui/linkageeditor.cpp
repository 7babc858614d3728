#include "linkage/ui/linkageeditor.h"

#include "linkage/rulemodemanager.h"
#include "linkage/ui/chooser.h"
#include "model/devicetypes.h"
#include "ui/kit/toast.h"
#include "ui/widgets/loadingview.h"

namespace linkage {

using namespace ui;

SLLinkageDetailVC::SLLinkageDetailVC(int ruleId) : draft_{.source = sources::user, .ruleId = ruleId} {}

void SLLinkageDetailVC::viewDidLoad()
{
    KRNavigationController::viewDidLoad();
    setUpEditor("保存");
    titleField().setPlaceholder("自定义名称");
    const QRectF header(0, 0, view()->width(), 64);
    conditionHeader_ = std::make_shared<SLLinkageDetailHeaderView>(header, Purpose::Conditions);
    actionHeader_ = std::make_shared<SLLinkageDetailHeaderView>(header, Purpose::Commands);
    conditionHeader_->addButton().onTap(this, &SLLinkageDetailVC::conditionAdd);
    actionHeader_->addButton().onTap(this, &SLLinkageDetailVC::actionAdd);
    serve(detailView().tableView(), this);
    draft_.ruleId != 0 ? load(true) : refresh();
}

void SLLinkageDetailVC::readRecord(Finished done)
{
    // Without the types a save would lose the trigger mode that a shaker needs, and the camera of the push.
    const auto lacksType = [](const Device& device) {
        return device->epType.isEmpty() && device->appId != timeAccessId;
    };
    const auto isLocked = [=](const StoredLinkage& stored) {
        const auto draft = draftOf(stored);
        return std::ranges::any_of(stored.conditions() + stored.actions(), lacksType) ||
               mayNameWrongHubs(draft.rule) || mayNameWrongHubs(draft.mode);
    };
    readLinkage(draft_.ruleId,
                guard([=, this](const std::optional<StoredLinkage>& stored, const auto& answer) {
                    if (stored && !areDevicesKnown_ && isLocked(*stored))
                        return done(false, cloud::Answer::failure("设备列表读取失败，请稍后再试"));
                    if (stored) {
                        draft_ = draftOf(*stored);
                        titleField().setText(stored->rule.desc);
                        SLLinkagePublic::groupDp(stored->conditions(), conditions_);
                        storedTime_ = recordsOf(conditions_, home::timeEpId);
                        SLLinkagePublic::groupDp(stored->actions(), actions_);
                        isAlert_ = std::ranges::any_of(stored->hiddenModeIds(), [&](int id) {
                            return !stored->modes[id].alerts.value(0).message.isEmpty();
                        });
                        refresh();
                    }
                    done(stored.has_value(), answer);
                }));
}

// The table

void SLLinkageDetailVC::updateIfThen()
{
    detailView().ifButton().setSelected(!conditions_.isEmpty());
    detailView().thenButton().setSelected(!actions_.isEmpty());
}

void SLLinkageDetailVC::refresh()
{
    updateIfThen();
    conditionHeader_->setCount(int(conditions_.size()), devicesOf(conditions_).size() > 1);
    actionHeader_->setCount(int(actions_.size()));
    detailView().tableView().reloadData();
}

int SLLinkageDetailVC::numberOfRowsInSection(TableView&, int section)
{
    const auto purpose = purposeOf(section);
    // A linkage may do no more than tell of its conditions.
    const bool hasPushRow = purpose == Purpose::Commands && !(conditions_.isEmpty() && actions_.isEmpty());
    return int(groupsFor(purpose).size()) + hasPushRow;
}

std::shared_ptr<TableViewCell> SLLinkageDetailVC::cellForRow(TableView& table, const IndexPath& path)
{
    const auto purpose = purposeOf(path.section);
    const auto& groups = groupsFor(purpose);
    if (path.row == groups.size()) {
        auto row = table.reusableCell<SLLinkageAlertCell>("alertCell");
        row->titleLabel().setText("是否推送本条联动");
        row->setSelect(isAlert_);
        return row;
    }
    auto row = table.reusableCell<LinkageGroupCell>("linkageGroupCell");
    if (purpose == Purpose::Conditions)
        row->setCondictionInfo(groups[path.row].devices);
    else
        row->setActionInfo(groups[path.row].devices);
    row->delButton().setTag(int(qHash(groups[path.row].epId)));  // a double tap deletes no other row
    row->delButton().onTap(this, &SLLinkageDetailVC::cellDel);
    return row;
}

void SLLinkageDetailVC::didSelectRow(TableView& table, const IndexPath& path)
{
    table.deselectRow(path);
    const auto purpose = purposeOf(path.section);
    if (!mayChange())
        return;
    if (path.row < groupsFor(purpose).size())
        return edit(purpose, groupsFor(purpose)[path.row].devices.first());
    alertHandle();
}

// Changes

void SLLinkageDetailVC::alertHandle()
{
    isAlert_ = !isAlert_;
    refresh();
}

void SLLinkageDetailVC::add(Purpose purpose)
{
    if (!mayChange())
        return;
    pushPage(std::make_shared<SLAddConditionVC>(purpose, groupsFor(purpose),
                                                whileAlive([this, purpose](const Groups& groups) {
                                                    groupsFor(purpose) = groups;
                                                    refresh();
                                                })));
}

void SLLinkageDetailVC::edit(Purpose purpose, const Device& record)
{
    const auto changed = [this] { refresh(); };
    if (purpose == Purpose::Conditions && record->appId == timeAccessId)
        return choice_.openTime(groupsFor(purpose), changed);
    if (const auto device = asCached(record); !device->epType.isEmpty())
        return choice_.open(device, purpose, groupsFor(purpose), changed);
    const auto cached = cachedDevice(record->epId());
    if (!cached)
        return;
    lookUpDevice(*cached, guard([=, this](const Device& found) {
        if (!found)
            return makeToast("获取信息失败");
        cached->epType = QString::number(found->epType.toInt());
        choice_.open(cached, purpose, groupsFor(purpose), changed);
    }));
}

void SLLinkageDetailVC::cellDel(Button& button)
{
    const auto path = detailView().tableView().indexPathForCell(button);
    if (!path || !mayChange())
        return;
    groupsFor(purposeOf(path->section)).removeAt(path->row);
    refresh();
}

// Saving

bool SLLinkageDetailVC::conditionValid()
{
    const auto& groups = conditions_;
    const auto onlyTime = groups.size() == 1 ? timeOf(*groups.first().devices.first()) : std::nullopt;
    const bool isOnlyPeriod = onlyTime && onlyTime->isKnown() && onlyTime->section() == TimePeriod;
    const char* fault = groups.isEmpty()                ? "请选择智慧联动条件"
                        : titleField().text().isEmpty() ? "请输入智慧联动名字"
                        : isOnlyPeriod                  ? "定时段联动，需要增加其他设备做为条件"
                                                        : nullptr;
    if (fault)
        makeToast(fault);
    return !fault;
}

QString SLLinkageDetailVC::triggleMode(const Groups& conditions)
{
    return triggerModeFor(devicesOf(conditions));
}

// A tap on the push opens the first camera among the tasks.
cloud::Mode_Content_Alert SLLinkageDetailVC::alert()
{
    Device camera;
    for (const auto& record : devicesOf(actions_))
        if (const auto device = asCached(record); !camera && device->epType.toInt() == model::liveCameraType)
            camera = device;
    return {.message = titleField().text() + "联动被触发", .type = 2, .extras = epInfosExtras(camera.get())};
}

void SLLinkageDetailVC::saveClick()
{
    if (!maySave() || !conditionValid())
        return;
    auto draft = draft_;
    draft.editor = this;
    draft.isTipError = true;
    draft.mode.actions = SLLinkagePublic::device2modeContentAction(devicesOf(actions_));
    draft.mode.alerts.clear();
    if (isAlert_)
        draft.mode.alerts += alert();
    draft.rule.desc = titleField().text();
    draft.rule.trigger_mode = triggleMode(conditions_);
    draft.rule.condition.clear();
    for (const auto& record : devicesOf(conditions_))
        draft.rule.condition += conditionOf(*record);

    // Whoever chooses a time gets a new record of it.
    const auto time = recordsOf(conditions_, home::timeEpId);
    draft.isTimeNew = time != storedTime_;

    const auto answered = [this, time](const Saved& saved) {
        tellIfLeft();
        if (!saved.ok)
            return;
        storedTime_ = time;
        // A page that is covered by now stays open, and its next save changes this linkage.
        draft_.ruleId = saved.ruleId;
        popPage();
    };
    const auto waiting = saving_.begin(*view(), {.seconds = 30, .timeOut = "保存智慧联动超时"});
    save(draft, waiting.until(guard(answered)));
}

}  // namespace linkage
