#pragma once

#include "devices/base/krdevsettingvc.h"
#include "ui/widgets/loadingview.h"

namespace devices {

// The settings of a curtain motor. It is unbound before it is removed from its hub, unless it is off line.
class JLMSettingVC : public KRDevSettingVC, public cloud::KRNotifyCallbackDelegate, private DeviceListener {
public:
    explicit JLMSettingVC(Device motor) : KRDevSettingVC(std::move(motor)), watch_(device(), *this) {}

    void viewDidLoad() override;
    void viewWillAppear(bool animated) override;
    void viewWillDisappear(bool animated) override;
    void didReceiveNotifyMessageAtPointPath(const QString& pointPath, std::optional<int> type,
                                            const QString& command, const QString& message) override;
    void didSubscribeNotify() override { watch_.didSubscribeNotify(); }
    void didLoseNotify() override { watch_.didLoseNotify(); }
    std::shared_ptr<const void> hold() const override { return KRDevSettingVC::hold(); }

protected:
    ui::Menu rows() override;
    void delDevice() override;
    void realDelete() override;

private:
    struct Setting {
        int dpId;
        QString key;
        std::optional<bool> on = {};  // unknown until the motor has told it
    };

    SCRowData switchRow(const QString& title, Setting& setting);
    SCRowData commandRow(const QString& title, int dpId, const QString& key, const QString& told);
    void publish(int dpId, const QJsonObject& command, std::function<void(bool ok)> done);
    void updateDpCmd(const QJsonObject& command, int dpId) override;
    void watchChanged() override;
    void reset();
    void unbind();
    void endUnbinding();

    Setting handAuto_{8, "hand_auto"}, slowStart_{10, "slowstart"};
    const std::array<Setting*, 2> switches_{&handAuto_, &slowStart_};  // which the motor tells
    DeviceWatch watch_;
    bool isUnbinding_ = false;  // the motor is deleted only if it confirms the unbinding meanwhile
    platform::TimerId unbindingLimit_ = 0;
    ui::Waiting waitingForMotor_;
    ui::SingleWait commanding_;
};

}  // namespace devices
