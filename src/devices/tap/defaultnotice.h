#pragma once

#include "linkage/noticeswitch.h"
#include "model/preference.h"

namespace devices::tap {

// A notice of the sensor that is on by default: unless this user has once switched it off on this phone, its
// rule is made when it is found missing.
class DefaultNotice {
public:
    // The rule's message is what follows the sensor's name. Changed is called when the work begins and ends.
    DefaultNotice(const std::shared_ptr<const home::EPDevice>& sensor, linkage::NoticeRule rule,
                  const model::PreferenceByUser<bool>& switchedOff, std::function<void()> changed);

    bool isOn() const { return notices_.isOn(); }
    bool isUnknown() const { return notices_.state() == linkage::NoticeSwitch::Unknown; }
    bool isBusy() const { return notices_.state() == linkage::NoticeSwitch::Busy; }

    void searchRule();  // once for each opening of its page
    void toggle();
    void readAgain(std::function<void(bool isCurrent)> done) { notices_.readAgain(std::move(done)); }

private:
    linkage::NoticeSwitch notices_;
    const model::PreferenceByUser<bool>& switchedOff_;
    QString epId_;
};

}  // namespace devices::tap
