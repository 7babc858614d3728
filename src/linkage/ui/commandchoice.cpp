#include "linkage/ui/commandchoice.h"

#include "linkage/ui/commonvc.h"
#include "model/devicetypes.h"
#include "model/text.h"
#include "platform/log.h"
#include "screens/openpage.h"
#include "screens/timeeditor.h"

namespace linkage {

bool isOffered(const home::EPDevice& device, Purpose purpose)
{
    const int type = device.epType.toInt();
    return purpose == Purpose::Conditions ? model::isLinkageConditionEpType(type)
                                          : model::isSceneCapableEpType(type);
}

Devices recordsOf(const Groups& groups, const QString& epId)
{
    return groups.value(placeIn(groups, epId)).devices;
}

void removeGroup(Groups& groups, const QString& epId)
{
    groups.removeIf([epId](const Group& group) { return model::isSameId(group.epId, epId); });
}

void CommandChoice::open(const Device& device, Purpose purpose, const Actions& present, Chosen chosen)
{
    if (!isOffered(*device, purpose) || !opener_.isOnTop())
        return;
    if (purpose == Purpose::Conditions || model::isSceneActionCapableEpType(device->epType.toInt()))
        return opener_.pushPage(std::make_shared<CommonVC>(device, purpose, present,
                                                           platform::whileAlive(this, std::move(chosen))));
    const auto page = std::dynamic_pointer_cast<devices::KRDeviceVC>(screens::pageOfDevice(device, 1));
    if (!page)
        return;
    chosen_ = std::move(chosen);
    page->delegate = this;
    page->setCmdActions(present);
    LOG("deviceActions:" +
        platform::textOf(platform::toJson(cloud::Mode_Content{.actions = present})["actions"]));
    opener_.pushPage(page);
}

void CommandChoice::open(const Device& device, Purpose purpose, Groups& groups, platform::Task changed)
{
    const auto present = SLLinkagePublic::device2modeContentAction(recordsOf(groups, device->epId()));
    open(device, purpose, present, [device, &groups, changed](const Actions& actions) {
        const auto records = SLLinkagePublic::modeContentAction2device(actions);
        for (const auto& record : records) {  // the data cache may not know the end point yet
            record->epType = device->epType;
            record->setAlias(device->alias());
        }
        if (records.isEmpty())
            removeGroup(groups, device->epId());
        SLLinkagePublic::groupSingleEp(records, groups);
        changed();
    });
}

void CommandChoice::openTime(Groups& conditions, platform::Task changed)
{
    const auto editor = std::make_shared<screens::SLLinkageTimeVC>();
    if (const auto present = recordsOf(conditions, home::timeEpId).value(0))
        editor->setTimeDesc(present->desc);
    editor->retBlock(platform::whileAlive(this, [&conditions, changed](const Device& timer) {
        SLLinkagePublic::groupSingleEp({timer}, conditions);
        changed();
    }));
    opener_.pushPage(editor);
}

}  // namespace linkage
