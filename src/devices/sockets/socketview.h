#pragma once

#include "devices/base/krdeviceview.h"

namespace devices {

// A metering socket: its picture with the switch, the energy since the last reset and four readings. Below
// them is room for its bookings.
class MeteringSocketView : public KRDeviceView {
public:
    enum Reading { Energy, Current, Voltage, Power };

    explicit MeteringSocketView(const QRectF& frame);

    ui::Button& timingBtn() { return *timing_; }
    ui::Button& shareBtn() { return *share_; }
    ui::Button& switchBtn() { return *switch_; }
    ui::Button& restBtn() { return *reset_; }
    ui::ImageView& socketPicture() { return *socket_; }
    QRectF roomBelow() const;

    void setPicture(const char* name) { socket_->setImage(ui::Image::named(name)); }
    void setSwitchShown(bool shown);
    // Each of these shows dashes, or no warning, for nothing.
    void setReading(Reading reading, std::optional<double> value, int decimals = 2);
    void setSinceReset(std::optional<double> kWh);
    void setLeakage(std::optional<double> milliamperes);
    bool warnsOfLeakage() const { return !warning_->isHidden(); }

private:
    std::shared_ptr<ui::View> band_;
    std::shared_ptr<ui::ImageView> socket_;
    std::shared_ptr<ui::Button> timing_, share_, switch_, reset_;
    std::shared_ptr<ui::Label> off_, on_, warning_, leakage_, sinceReset_;
    std::array<std::shared_ptr<ui::Label>, 4> readings_;
};

}  // namespace devices
