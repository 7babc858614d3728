#pragma once

#include "adding/steps/configstep.h"
#include "provisioning/smartconfig/transmitter.h"
#include "ui/widgets/zuvotextfield.h"

namespace adding {

// The home's Wi-Fi, as the user has entered it.
struct WifiEntry {
    QString ssid{}, pwd{};
};

// Said of a name or pass phrase that the sender has no room for.
inline constexpr auto wifiTooLong = "wifi名称或密码过长";
// Said when a sender can't start.
inline constexpr auto wifiNotSent = "发送wifi信息失败";

// Hides the text of a field, and lets the button at its end reveal it.
void hideBehindEye(ui::ZuvoTextField& field);

using GWOnlineView = StepView;

// The form for the name and pass phrase of the home's Wi-Fi.
class WifiEntryStep : public ConfigStep {
public:
    struct Look {
        QString picture = QStringLiteral("S【摄像头引导】$1.jpg");
        QString tip = QStringLiteral("输入无线密码，并点击扫描添加。");
        QString button = QStringLiteral("添加");
        QColor buttonColor = Qt::black;
    };

    explicit WifiEntryStep(Look look) : look_(std::move(look)) {}
    void viewDidLoad() override;

    ui::ZuvoTextField& ssidTF() { return *ssidTF_; }
    ui::ZuvoTextField& pwdTF() { return *pwdTF_; }

protected:
    WifiEntry entry() const { return {ssidTF_->text(), pwdTF_->text()}; }
    // Shows the home's Wi-Fi when it isn't the one that was shown last; else what was typed stays.
    void showWifi(const QString& name);
    virtual void beginButtonClick() = 0;

private:
    std::shared_ptr<ui::ZuvoTextField> addField(double top, const QString& hint);
    void hideKeyBoard() { view()->endEditing(); }
    void keepClearOfKeyboard(double keyboardHeight);

    Look look_;
    std::shared_ptr<ui::ZuvoTextField> ssidTF_, pwdTF_;
    QString shownWifi_;
    platform::Registration keyboard_;
};

// The form of the flows whose next step does the sending. It follows the phone to another Wi-Fi.
class GWOnlineVC : public WifiEntryStep {
public:
    explicit GWOnlineVC(provisioning::Transmitter::Way way, Look look = {})
        : WifiEntryStep(std::move(look)), way_(way)
    {
    }

    void viewDidAppear(bool animated) override;
    void viewWillDisappear(bool) override { network_.reset(); }

private:
    void beginButtonClick() override;

    provisioning::Transmitter::Way way_;
    platform::Registration network_;
};

}  // namespace adding
