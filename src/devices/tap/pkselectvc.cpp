#include "devices/tap/pkselectvc.h"

#include "devices/base/listicon.h"
#include "platform/gather.h"
#include "ui/kit/toast.h"
#include "ui/widgets/loadingview.h"

namespace devices::tap {

using namespace ui;
using cloud::Answer;

namespace {

// Numbers the switches of one end point: "客厅开关(开关2)".
void modifyDevice(const Devices& points)
{
    for (int number = 0; const auto& point : points)
        point->desc += QStringLiteral("%1)").arg(++number);
}

}  // namespace

// The view and its rows

PKSelectView::PKSelectView(const QRectF& frame, const QString& title) : KRFakeNavigationView(frame)
{
    setBackgroundColor(look::white);
    fakeNavigationBar().titleLabel().setText(title);
    tableView_ = add<TableView>();
    tableView_->setRowHeight(rowHeight);
    noDataView_ = addPicture({.name = "V【TQ7Pellik版】$执行列表为空.png"});
    why_ = addLabel({.size = 14, .color = look::softText, .align = Qt::AlignCenter});
    sureButton_ = addButton({.size = 16, .fill = look::white});
    line_ = addLine({}, look::pale);
    noData(true);
}

void PKSelectView::noData(bool isEmpty, const QString& why)
{
    tableView_->setHidden(isEmpty);
    noDataView_->setHidden(!isEmpty);
    why_->setHidden(!isEmpty);
    why_->setText(why);
}

void PKSelectView::layoutSubviews()
{
    KRFakeNavigationView::layoutSubviews();
    tableView_->setFrame(0, barHeight, width(), height() - barHeight - 60);
    noDataView_->setCenter(tableView_->center());
    why_->setFrame(0, noDataView_->frame().bottom(), width(), 30);
    line_->setFrame(0, height() - 60, width(), 0.5);
    sureButton_->setFrame(0, height() - 60, width(), 60);
}

PKSelectCell::PKSelectCell(bool hasCommand)
{
    setSelectionStyle(Selection::None);
    selectButton_ = addButton(
        {.picture = "V【TQ7Pellik版】$控件选框2.png", .selected = "V【TQ7Pellik版】$控件选框1.png"});
    deviceImageView_ = addPicture({.frame = {hasCommand ? 50.0 : 15.0, 14, 32, 32}});
    deviceLabel_ = addLabel({.size = 12, .shrinks = true});
    cmdButton_ = addButton({.hidden = !hasCommand});
    dressAsSwitch(*cmdButton_);
}

void PKSelectCell::layoutSubviews()
{
    TableViewCell::layoutSubviews();
    const double left = deviceImageView_->frame().right() + 10;
    selectButton_->setFrame(cmdButton_->isHidden() ? width() - 52 : 4, 8, 44, 44);
    deviceLabel_->setFrame(left, 10, width() - 68 - left, 40);
    cmdButton_->setFrame(width() - 64, 8, 56, 44);
}

// What both choosers do

PKSelectVC::PKSelectVC(const QString& title, Device sensor, const QList<StoredActions>& stored)
    : sensor_(std::move(sensor)), targets_(stored.begin(), stored.end())
{
    setTitle(title);
}

void PKSelectVC::loadView()
{
    setView(std::make_shared<PKSelectView>(wholeScreen(), title()));
}

void PKSelectVC::viewDidLoad()
{
    selectView().tableView().setDataSource(this);
    selectView().tableView().setDelegate(this);
    selectView().fakeNavigationBar().leftButton().onTap(this, &PKSelectVC::leftButtonClick);
    selectView().sureButton().onTap(this, &PKSelectVC::sureButtonClick);
    redraw();
    loading_ = Waiting(*view());
    PKTapPublic::epList(guard([this](const std::optional<Devices>& endPoints, const Answer& answer) {
        if (!endPoints || !answer.isAccepted())
            PKTapPublic::errorTip(answer);
        if (endPoints)
            return offer(*endPoints);
        loading_.end();
        selectView().noData(true, QStringLiteral("设备列表加载失败"));
    }));
}

void PKSelectVC::viewWillAppear(bool)
{
    selectView().fakeNavigationBar().setIsLightContent(false);
}

void PKSelectVC::addRows(const Devices& items, bool isLast)
{
    rows_ += items;
    if (rows_.isEmpty() && !isLast)
        return;
    loading_.end();
    selectView().noData(rows_.isEmpty(), QStringLiteral("没有可以执行的设备"));
    redraw();
}

void PKSelectVC::redraw()
{
    selectView().sureButton().setTitle(QStringLiteral("确认（已选中%1项）").arg(chosenCount()));
    selectView().tableView().reloadData();
}

std::shared_ptr<PKSelectCell> PKSelectVC::cellOf(int row, bool hasCommand)
{
    const auto cell = selectView().tableView().reusableCell<PKSelectCell>(
        hasCommand ? "selectDpCell" : "selectEpCell", hasCommand);
    cell->deviceImageView().setImage(listIconOf(*rows_[row]));
    cell->selectButton().setTag(row);
    cell->cmdButton().setTag(row);
    cell->selectButton().on(Event::UpInside, this, &PKSelectVC::boxClick);
    return cell;
}

void PKSelectVC::boxClick(Button& box)
{
    selectButtonClick(box.tag());
}

void PKSelectVC::didSelectRow(TableView& table, const IndexPath& path)
{
    table.deselectRow(path, false);
    selectButtonClick(path.row);
}

void PKSelectVC::sayNoCommand(bool isUnread)
{
    makeToast(*view(),
              isUnread ? QStringLiteral("读取设备命令失败") : QStringLiteral("该设备没有可用的开关命令"));
}

void PKSelectVC::leftButtonClick()
{
    if (hasTried_ && unfinishedBlock)
        unfinishedBlock();
    popPage();
}

void PKSelectVC::sureButtonClick()
{
    if (saving_.isUnderWay())
        return;
    const WaitForm form{.seconds = 30, .timeOut = "操作失败了", .saysOnlyWhileSeen = true};
    if (awaitedCommands_ > 0) {
        savesWhenChosen_.emplace(*view(), form);
        return;
    }
    hasTried_ = true;
    const auto done = saving_.begin(*view(), form).until(guard([this](bool allOk) { saved(allOk); }));
    QList<PKTapPublic::Change> changes;
    for (const auto& target : targets_)
        changes += {target.which, chosenFor(target.which), &target};
    PKTapPublic::storeTapLinkages(*sensor_, changes,
                                  [answered = platform::gather(int(changes.size()), done)](
                                      const linkage::Saved& result) { answered(result.ok); });
}

Waiting PKSelectVC::awaitCommand()
{
    ++awaitedCommands_;
    return Waiting(*view());
}

void PKSelectVC::commandCame(bool isChosen)
{
    if (!isChosen)
        savesWhenChosen_.reset();
    if (--awaitedCommands_ == 0 && std::exchange(savesWhenChosen_, {}))
        sureButtonClick();
}

void PKSelectVC::saved(bool ok)
{
    if (!ok && navigationController())
        return;  // it stays for another try
    if (const auto& block = ok ? rulesBlock : unfinishedBlock)
        block();
    popPage();
    removeFromParent();  // also from below a camera's page
}

// End points

// After a save that has failed by half, the "off" half may be missing or name other end points.
PKSelectEpVC::PKSelectEpVC(Device sensor, const StoredActions& onRule, const StoredActions& offRule)
    : PKSelectVC(QStringLiteral("选择执行设备"), std::move(sensor), {onRule, offRule}),
      chosen_{onRule.actions, offHalfFor(onRule.actions, offRule.actions)}
{
}

void PKSelectEpVC::offer(const Devices& endPoints)
{
    auto rows = endPoints;
    PKTapPublic::parseEpUnion(rows, chosen_.epOpenArray);
    addRows(rows, true);
}

bool PKSelectEpVC::isTicked(const QString& epId) const
{
    return awaited_.contains(epId) || placeIn(chosen_.epOpenArray, epId) >= 0;
}

std::shared_ptr<TableViewCell> PKSelectEpVC::cellForRow(TableView&, const IndexPath& path)
{
    const auto cell = cellOf(path.row, false);
    cell->deviceLabel().setText(rows_[path.row]->alias());
    cell->selectButton().setSelected(isTicked(rows_[path.row]->epId()));
    return cell;
}

void PKSelectEpVC::selectButtonClick(int row)
{
    const auto endPoint = rows_[row];
    const auto epId = endPoint->epId();
    if (const auto place = placeIn(chosen_.epOpenArray, epId); place >= 0) {
        chosen_.epOpenArray.removeAt(place);
        chosen_.epCloseArray.removeAt(place);
    } else if (!awaited_.remove(epId)) {
        awaited_ += epId;
        const auto take = [=, this](const std::optional<OnAndOff>& commands, const Answer&) {
            const bool isWanted = awaited_.remove(epId),
                       isFound = commands && !commands->epOpenArray.isEmpty();
            if (isWanted && isFound) {
                chosen_.epOpenArray += commands->epOpenArray;
                chosen_.epCloseArray += commands->epCloseArray;
            } else if (isWanted) {
                sayNoCommand(!commands);
            }
            redraw();
            commandCame(isFound || !isWanted);
        };
        PKTapPublic::factoryEpDevice(*endPoint, awaitCommand().until(guard(take)));
    }
    redraw();
}

// Data points

PKSelectDpVC::PKSelectDpVC(Device sensor, const StoredActions& stored)
    : PKSelectVC(QStringLiteral("选择并设置执行命令"), std::move(sensor), {stored}),
      stored_(stored.actions),
      chosen_(linkage::devicesOf(stored.actions))
{
}

void PKSelectDpVC::offer(const Devices& endPoints)
{
    awaited_.resize(size_t(endPoints.size()));
    auto place = awaited_.begin();
    for (const auto& endPoint : endPoints) {
        const auto take = [this, rows = place++](const std::optional<Devices>& points, const Answer&) {
            if (!points)
                sayNoCommand(true);
            *rows = points.value_or(Devices());
            modifyDevice(**rows);
            showAnswered();
        };
        PKTapPublic::parseSwitchDp(*endPoint, guard(take));
    }
    if (endPoints.isEmpty())
        showAnswered();
}

// The rows keep the order of the end points, and none moves under the finger.
void PKSelectDpVC::showAnswered()
{
    for (; !awaited_.empty() && awaited_.front(); awaited_.pop_front())
        addRows(*awaited_.front(), false);
    if (!awaited_.empty())
        return;
    PKTapPublic::parseDpUnion(rows_, stored_);
    addRows({}, true);
}

qsizetype PKSelectDpVC::placeOf(const home::KRDeviceInfo& point) const
{
    const auto found = std::ranges::find_if(chosen_, [&](const Device& chosen) {
        return chosen->dpid == point.dpid && home::isSameId(chosen->epId(), point.epId());
    });
    return found == chosen_.end() ? -1 : found - chosen_.begin();
}

std::shared_ptr<TableViewCell> PKSelectDpVC::cellForRow(TableView&, const IndexPath& path)
{
    const auto cell = cellOf(path.row, true);
    const auto chosen = chosen_.value(placeOf(*rows_[path.row]));
    cell->deviceLabel().setText(rows_[path.row]->desc);
    cell->selectButton().setSelected(chosen != nullptr);
    cell->cmdButton().setSelected(chosen && switchesOn(*chosen));
    cell->cmdButton().on(Event::UpInside, this, &PKSelectDpVC::cmdButtonClick);
    return cell;
}

void PKSelectDpVC::selectButtonClick(int row)
{
    const auto place = placeOf(*rows_[row]);
    if (place < 0)
        return selectButtonYesWithIndex(row, false);
    chosen_.removeAt(place);
    redraw();
}

void PKSelectDpVC::cmdButtonClick(Button& knob)
{
    selectButtonYesWithIndex(knob.tag(), !knob.wasSelected());
}

void PKSelectDpVC::selectButtonYesWithIndex(int row, bool on)
{
    const auto point = rows_[row];
    const auto take = [=, this](const std::optional<SwitchCommand>& command, const Answer& answer) {
        if (!command)
            sayNoCommand(!answer.object());
        else if (const auto place = placeOf(*point); place >= 0)
            chosen_[place] = command->applied(*point, on);
        else
            chosen_ += command->applied(*point, on);
        redraw();
        commandCame(command.has_value());
    };
    PKTapPublic::parseCmd(*point, awaitCommand().until(guard(take)));
}

Groups PKSelectDpVC::chosenFor(const TapLinkage&) const
{
    Groups groups;
    PKTapPublic::groupDp(chosen_, groups);
    return groups;
}

}  // namespace devices::tap
