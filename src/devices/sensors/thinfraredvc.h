#pragma once

#include "devices/base/controlpage.h"
#include "devices/sensors/alarmviews.h"
#include "ui/kit/countdownpicker.h"

namespace devices {

class THInfraredView : public KRDeviceView {
public:
    explicit THInfraredView(const QRectF& frame);

    void showSensitivity(qint64 value);  // the knob goes to the level in which it falls

    std::shared_ptr<AlarmSign> stateIcon;
    std::shared_ptr<ui::Button> powerBtn, dayBtn, nightBtn, setTimeBtn;
    RadioGroup levels;  // from low to higher
    std::shared_ptr<ui::ImageView> sliderImageView;
    std::shared_ptr<ui::Label> timeLabel;
    std::shared_ptr<ui::CountDownPicker> picker;
};

// A motion sensor that switches a relay. Its "iralarm" is true while all is well.
class THInfraredVC : public AlarmPage<ControlPage<THInfraredView>> {
public:
    using AlarmPage::AlarmPage;

    void viewDidLoad() override;
    void touchesBegan(ui::Touch& touch) override;

private:
    void lastDataFetched(int, int) override;
    void setTimeView();
    void datePickerDateChanged();
    void showDelay(std::chrono::minutes delay);

    std::chrono::minutes delay_{};
};

}  // namespace devices
