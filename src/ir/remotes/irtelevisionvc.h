#pragma once

#include "ir/remotes/irdevicecontroller.h"

namespace ir {

// Power and mute, a disc for volume and channel or for the way through a menu, and the digits.
class IRTelevisionView : public IRDeviceView {
public:
    explicit IRTelevisionView(const QRectF& frame);

    void showMenuKeys(bool inMenu);
    void offerOnlyPower();

    Key power_tv, sound, power_stb;
    Key top, left, centerr, right, bottom;
    Key left_back, right_back;
    std::array<Key, 10> number_buttons;

private:
    void addDisc(QPointF middle);

    std::array<std::shared_ptr<ui::Label>, 2> channelCaptions_;
};

// The remote of a television or a set-top box. An action can hold its power key only.
class IRTelevisionVC : public IRDeviceController {
public:
    using IRDeviceController::IRDeviceController;

    void loadView() override;
    void viewDidLoad() override;
    void viewWillAppear(bool animated) override;
    void viewWillDisappear(bool animated) override;

private:
    IRTelevisionView& keys() { return static_cast<IRTelevisionView&>(*view()); }
    void pullToShowInnerBoard() override;
    void setMenuControl(bool inMenu);
    void number(ui::Button& digit);
    void numberInputTimerEvent();
    QByteArray dataFromCmdKey(const QByteArray& key, const QByteArray& value = "") const;
    void sendCommandWithKey(const QByteArray& key, const QByteArray& value = "") const;

    bool menuControl_ = false;
    qint64 chNumber_ = 0;
    platform::TimerId numberInputTimer_ = 0;
};

using IRSetTopBoxVC = IRTelevisionVC;

}  // namespace ir
