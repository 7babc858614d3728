#pragma once

#include "linkage/rulemodemanager.h"

namespace linkage {

// A device's switch for notices. Its state is in the cloud: on while all its rules are there and in force,
// and have their modes. After a switching whose answer was lost it is unknown until it has been read again.
// It tells the user of failures itself, and what it has begun goes on when its page is gone.
//
//     NoticeSwitch notices_{door, {{.dpId = 1, .cmd = {{"alarm", true}}, .message = "%1打开"}}};
//     notices_.changed = [this] { redraw(); };
//     notices_.read();
class NoticeSwitch : public platform::Owner {
public:
    enum State { Unknown, Off, On, Busy };

    // Without rules it tells whether the device has any notice, and can only be switched off.
    NoticeSwitch(std::shared_ptr<const home::EPDevice> device, QList<NoticeRule> rules);

    State state() const { return isBusy_ ? Busy : known_; }
    bool isOn() const { return known_ == On; }  // as last known, also while busy

    // None of these does anything while it is busy. Each begins with a look at the cloud, and deletes its
    // rules when one of them was switched off elsewhere.
    void read();
    void turn(bool on, std::function<void(bool ok)> done = {});  // makes only what is missing
    void toggle();                                               // a tap: reads while the state is unknown

    // Quietly: it isn't busy meanwhile, and nothing is told but a new state.
    void readAgain(std::function<void(bool isCurrent)> done);

    std::function<void()> changed;
    QString failedOn = QStringLiteral("开启消息通知失败");
    QString failedOff = QStringLiteral("关闭消息通知失败");  // when the cloud gives no reason

private:
    class Work;
    void begin(std::optional<bool> wanted, std::function<void(bool ok)> done);

    std::shared_ptr<const home::EPDevice> device_;
    QList<NoticeRule> rules_;
    State known_ = Unknown;
    bool isBusy_ = false;
    std::vector<std::function<void(bool isCurrent)>> waiting_;  // called when it is no longer busy
};

}  // namespace linkage
