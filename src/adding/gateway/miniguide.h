#pragma once

#include "adding/gateway/wifihandover.h"
#include "platform/notifications.h"
#include "ui/kit/ring.h"

// The guide that brings a mini hub onto the home's Wi-Fi; the popup of found hubs then binds it. Each page
// pushes the next.
namespace adding {

class ZuvoMiniGWStepBaseVC : public ui::Controller {
public:
    void viewWillAppear(bool animated) override;
    void touchesBegan(ui::Touch&) override { view()->endEditing(); }

protected:
    struct Look {
        int dot;  // of five, from 0
        QString text;
        QString button = QStringLiteral("下一步");  // none without a title
        double buttonDrop = 0, dotsDrop = 0;        // they make room for a longer text
    };

    void setUp(const Look& look);  // what all the pages show
    void addCaption(const QRectF& frame, const QString& text, double size);
    ui::Button& skipButton() { return *skipButton_; }
    void skipButtonClick();
    virtual void nextButtonClick() {}

private:
    std::shared_ptr<ui::Button> skipButton_;
};

// Switch it on.
class ZuvoMiniGWStep1VC : public ZuvoMiniGWStepBaseVC {
    void viewDidLoad() override;
    void nextButtonClick() override;

    QString shownWifi_;  // the phone's Wi-Fi when this page last set typed_
    std::shared_ptr<WifiEntry> typed_ = std::make_shared<WifiEntry>();  // kept for another try
};

// Join its access point.
class ZuvoMiniGWStep2VC : public ZuvoMiniGWStepBaseVC {
public:
    explicit ZuvoMiniGWStep2VC(std::shared_ptr<WifiEntry> typed) : typed_(std::move(typed)) {}

private:
    void viewDidLoad() override;
    void nextButtonClick() override;

    std::shared_ptr<WifiEntry> typed_;
};

// Tell it the home's Wi-Fi.
class ZuvoMiniGWStep3VC : public ZuvoMiniGWStepBaseVC {
public:
    ZuvoMiniGWStep3VC(std::shared_ptr<WifiEntry> typed, const QString& miniMac)
        : typed_(std::move(typed)), miniMac_(miniMac)
    {
    }

private:
    void viewDidLoad() override;
    void viewWillDisappear(bool animated) override;
    void nextButtonClick() override;

    std::shared_ptr<WifiEntry> typed_;
    QString miniMac_;
    std::shared_ptr<ui::TextField> wifiSsidTF_, wifiPwdTF_;
    WifiHandOver handOver_;
};

// Wait until it has started anew, and the user has taken it from the popup.
class ZuvoMiniGWStep4VC : public ZuvoMiniGWStepBaseVC {
public:
    explicit ZuvoMiniGWStep4VC(const QString& miniMac) : miniMac_(miniMac) {}

private:
    static constexpr int restartSeconds = 90;

    void viewDidLoad() override;
    void viewDidAppear(bool animated) override;
    void viewDidDisappear(bool animated) override;
    void hubsHeard(const home::Broadcasts& heard);
    void timeChange();
    void progressChange();
    void stopProgress() { platform::cancelAll(this); }
    bool isAmong(const home::Broadcasts& hubs) const;
    void popupEnded(const platform::Notice& notice);

    QString miniMac_;
    std::shared_ptr<ui::ProgressRing> circleView_;
    std::shared_ptr<ui::Label> timeLabel_;
    platform::Registration popupEnded_;
    int time_ = restartSeconds;
    bool isHubFound_ = false;
};

class ZuvoMiniGWStepSuccessVC : public ZuvoMiniGWStepBaseVC {
    void viewDidLoad() override;
};

class ZuvoMiniGWStepFailureVC : public ZuvoMiniGWStepBaseVC {
    void viewDidLoad() override;
    void nextButtonClick() override;
};

}  // namespace adding
