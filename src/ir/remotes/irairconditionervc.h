#pragma once

#include "ir/remotes/irdevicecontroller.h"

namespace ir {

// The dial of an air conditioner's remote: the mode, and the temperature in two digits.
class TemperatureView : public ui::View {
public:
    explicit TemperatureView(const QRectF& frame);

    int runMode() const { return runMode_; }  // 0 heat, 1 cool, 2 dehumidify, 3 fan, 4 automatic
    void setRunMode(int position);
    qint64 temperature() const { return temperature_; }
    void setTemperature(qint64 degrees);

private:
    std::shared_ptr<ui::ImageView> mode_, tens_, units_;
    int runMode_ = 1;
    qint64 temperature_ = 0;
};

// The dial with the modes around it, the temperature keys, and the fan speeds.
class IRAirConditionerView : public IRDeviceView {
public:
    explicit IRAirConditionerView(const QRectF& frame);

    void show(const IRAirCondition& state);
    void setSliderPosition(int position);  // of a mode; any other leaves the marker where it is

    Key power, temperature_down, temperature_up;
    std::array<Key, 5> modeKeys;  // in the order of the dial's positions
    std::array<Key, 4> fanKeys;   // from the slowest, then automatic
    std::shared_ptr<TemperatureView> temperatureView;
    std::shared_ptr<ui::ImageView> slider;
};

// The remote of an air conditioner. Each key sends the whole state, which is kept for the next time, even
// when the sending has failed: the next key sends all of it again. Only the power goes back when its command
// was refused, since its key would do the opposite.
class IRAirConditionerVC : public IRDeviceController {
public:
    using IRDeviceController::IRDeviceController;

    void loadView() override;
    void viewDidLoad() override;
    void viewWillAppear(bool animated) override;
    void viewWillDisappear(bool animated) override;

private:
    IRAirConditionerView& keys() { return static_cast<IRAirConditionerView&>(*view()); }
    QString getACId() const;
    void takeRecordedKeys();
    void synViewWithACDevice();
    void setTempValue(qint64 degrees);

    void powerOnOff();
    void chooseMode(int position);
    void temperature_plus() { changeTemperature(+1, "TEMPUP"); }
    void temperature_minus() { changeTemperature(-1, "TEMPDOWN"); }
    bool hasTemperature();  // to set, in this mode
    void changeTemperature(int by, const QString& key);
    void windLevel(int level);
    QByteArray dataFromCmdProtocols();
    QByteArray codeAt(int degrees) const;  // of the state, with this temperature
    void sendCommandWithKey(const QString& key);

    IRAirCondition device_;
    int keys_ = 0;                       // how many were pressed; each has its number
    int answeredKey_ = 0, sentKey_ = 0;  // the newest that was answered, and the newest that was sent
    QString sentPower_;                  // as the air conditioner was told last
};

}  // namespace ir
