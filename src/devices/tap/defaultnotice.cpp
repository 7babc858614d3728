#include "devices/tap/defaultnotice.h"

#include "devices/tap/pktappublic.h"

namespace devices::tap {
namespace {

linkage::NoticeRule ofSensor(linkage::NoticeRule rule)
{
    rule.message.prepend("%1");
    rule.triggle_mode = "LT";
    return rule;
}

}  // namespace

DefaultNotice::DefaultNotice(const std::shared_ptr<const home::EPDevice>& sensor, linkage::NoticeRule rule,
                             const model::PreferenceByUser<bool>& switchedOff, std::function<void()> changed)
    : notices_(sensor, {ofSensor(std::move(rule))}), switchedOff_(switchedOff), epId_(sensor->epId())
{
    notices_.changed = std::move(changed);
    notices_.failedOn = notices_.failedOff = QStringLiteral("操作失败了");
}

void DefaultNotice::searchRule()
{
    switchedOff_(PKTapPublic::phoneNum(), epId_) ? notices_.read() : notices_.turn(true);
}

void DefaultNotice::toggle()
{
    if (isBusy())
        return notices_.changed();
    if (isUnknown())
        return searchRule();
    if (isOn())
        switchedOff_.set(true, PKTapPublic::phoneNum(), epId_);  // also when the rule can't be deleted
    notices_.turn(!isOn());
}

}  // namespace devices::tap
