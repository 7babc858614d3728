#pragma once

#include "devices/base/controlpage.h"
#include "devices/base/krdeviceview.h"
#include "ui/kit/scrollview.h"
#include "ui/kit/slider.h"

namespace devices {

// The robot's state on a blue band, and below it its controls, section by section.
class SweepRobotView : public KRDeviceView {
public:
    explicit SweepRobotView(const QRectF& frame);

    void swWorkState(qint64 mode);  // its name; an unknown one changes nothing

    std::shared_ptr<ui::Label> wmContentLb, wsContentLb, syncLb;
    RadioGroup modes, directions, functions, collisions;  // with the values that the robot knows them by
    std::shared_ptr<ui::Button> centerBtn, uvBtn, clockRow;
    std::shared_ptr<ui::Slider> areaSl;

private:
    void addHeader();
    ui::View& addSection(double height, const QString& caption = {}, double captionY = 10);
    void addModes(ui::View& section);
    void addPad(ui::View& section);
    void addArea(ui::View& section);
    void addBookings(ui::View& section);

    std::shared_ptr<ui::ScrollView> scroll_;
};

}  // namespace devices
