#include "linkage/ui/modetables.h"

#include "devices/base/listicon.h"
#include "model/text.h"
#include "ui/kit/forms.h"

namespace linkage {

using namespace ui;

namespace {

auto isFor(const QString& epId)
{
    return
        [epId](const cloud::Mode_Content_Action& action) { return model::isSameId(action.dest.ep_id, epId); };
}

}  // namespace

ModeMemberCell::ModeMemberCell(const QRectF& nameFrame, const QString& name)
{
    setGround(*this, "列表背景120.png");
    select_ = addButton({.frame = {5, 5, 40, 40}, .picture = "选中3.png", .selected = "选中3_h.png"});
    name_ = addLabel({.frame = nameFrame, .text = name, .shrinks = true});
}

// Devices

KRDeviceCell::KRDeviceCell() : ModeMemberCell({80, 10, 180, 30}, "未知设备")
{
    iconView_ = addPicture({.frame = {40, 9, 32, 32}, .name = "deviceIcon.png"});
    arrow_ = addPicture({.name = "列表下一步.png"});
}

void KRDeviceCell::setDevice(const home::KRDeviceInfo& device)
{
    nameLabel().setText(device.alias());
    iconView_->setImage(devices::listIconOf(device));
}

void KRDeviceCell::layoutSubviews()
{
    TableViewCell::layoutSubviews();
    arrow_->setFrame(width() - 20, 19, 6, 12);
}

KRDeviceTable::KRDeviceTable(const QRectF& frame) : TableView(frame)
{
    setRowHeight(52);
    setSeparatorColor({});
    serve(*this, this);
}

void KRDeviceTable::setDeviceDic(const QMap<QString, Devices>& deviceDic)
{
    sections_ = deviceDic.keys();
    devices_ = deviceDic.values();
    reloadData();
}

void KRDeviceTable::setActions(const Actions& actions)
{
    actions_ = actions;
    reloadData();
}

std::optional<cloud::Mode_Content_Action> KRDeviceTable::findActionWithDevice(
    const home::EPDevice& device) const
{
    const auto found = findActionsWithEpId(device.epId());
    return found.isEmpty() ? std::nullopt : std::optional(found.first());
}

Actions KRDeviceTable::findActionsWithEpId(const QString& epId) const
{
    Actions found;
    std::ranges::copy_if(actions_, std::back_inserter(found), isFor(epId));
    return found;
}

std::shared_ptr<View> KRDeviceTable::viewForHeader(TableView&, int section)
{
    auto header = std::make_shared<View>(QRectF(0, 0, width(), 25));
    header->setBackgroundColor(look::gray);
    header->addLabel(
        {.frame = {14, 0, width() - 28, 25}, .text = sections_[section], .size = 13, .color = look::white});
    return header;
}

std::shared_ptr<TableViewCell> KRDeviceTable::cellForRow(TableView&, const IndexPath& path)
{
    const auto& device = *devices_[path.section][path.row];
    auto row = reusableCell<KRDeviceCell>("rmDevCell");
    row->setDevice(device);
    const bool isChosen = findActionWithDevice(device).has_value();
    row->setChoosen(isChosen);
    row->selectBtn().setTag(isChosen);  // a double tap that drops it doesn't open its editor
    row->selectBtn().onTap(this, &KRDeviceTable::chooseDevice);
    return row;
}

void KRDeviceTable::didSelectRow(TableView&, const IndexPath& path)
{
    if (const auto device = devices_[path.section][path.row]; block_)
        block_(device, path);
}

void KRDeviceTable::chooseDevice(Button& button)
{
    const auto path = indexPathForCell(button);
    if (!path)
        return;
    if (actions_.removeIf(isFor(devices_[path->section][path->row]->epId())) > 0)
        reloadData();  // other sections may list it, too
    else
        didSelectRow(*this, *path);
}

// Linkages

KRLinkageCell::KRLinkageCell() : ModeMemberCell({55, 10, 200, 30}, "联动名称")
{
    switch_ = addButton({.picture = "开关关.png", .selected = "开关开.png"});
    switch_->setTouchMargins({10, 16, 20, 16});
}

void KRLinkageCell::layoutSubviews()
{
    TableViewCell::layoutSubviews();
    switch_->setFrame(width() - 60, 15, 40, 20);
}

KRLinkageTable::KRLinkageTable(const QRectF& frame) : TableView(frame)
{
    setRowHeight(52);
    setBounces(false);
    setSeparatorColor({});
    serve(*this, this);
}

cloud::Mode_Content_Rule* KRLinkageTable::findMode_content_rule(const cloud::Rule_With_Mode& rule)
{
    const auto found =
        std::ranges::find(mode_content.rules, rule.rule_id, &cloud::Mode_Content_Rule::rule_id);
    return found != mode_content.rules.end() ? &*found : nullptr;
}

std::shared_ptr<TableViewCell> KRLinkageTable::cellForRow(TableView&, const IndexPath& path)
{
    const auto& rule = rules[path.row];
    const auto* entry = findMode_content_rule(rule);
    auto row = reusableCell<KRLinkageCell>("lkCell");
    row->nameLabel().setText(rule.desc);
    row->setChoosen(entry != nullptr);
    row->switchBtn().setSelected(rule.property.enable);
    row->switchBtn().setTag(path.row);
    row->switchBtn().onTap(this, &KRLinkageTable::enableRule);
    row->selectBtn().setTag(path.row);
    row->selectBtn().onTap(this, &KRLinkageTable::chooseRule);
    return row;
}

void KRLinkageTable::chooseRule(Button& button)
{
    const auto& rule = rules[button.tag()];
    if (const auto* entry = findMode_content_rule(rule))
        mode_content.rules.removeAt(entry - mode_content.rules.constData());
    else
        mode_content.rules.append({rule.rule_id, rule.desc, rule.property});
    reloadRow({0, button.tag()});
}

void KRLinkageTable::enableRule(Button& button)
{
    auto& rule = rules[button.tag()];
    button.setSelected(!button.isSelected());
    rule.property.enable = button.isSelected();
    if (auto* entry = findMode_content_rule(rule))
        entry->property = rule.property;
}

}  // namespace linkage
