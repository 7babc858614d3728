#pragma once

#include "devices/base/krdeviceview.h"
#include "ui/kit/gridview.h"
#include "ui/kit/pagedots.h"

namespace ir {

// The transmitter with what it measures, and below it the pages of its remotes.
class IRSensorView : public devices::KRDeviceView {
public:
    static constexpr int remotesOnAPage = 6;
    static constexpr QSizeF itemSize{320.0 / 3, 85};

    // A value in a ring that is green when all is well.
    struct Reading {
        void show(const QString& text, bool isWell) const;

        QString name;  // in the names of its pictures
        std::shared_ptr<ui::ImageView> imageView;
        std::shared_ptr<ui::Label> label;
    };

    explicit IRSensorView(const QRectF& frame);

    void layoutSubviews() override;
    void showTemperature(const QJsonValue& degrees);
    void showHumidity(qint64 percent);
    void showAirQuality(qint64 grade);

    Reading temp, airQuality, wet;
    std::shared_ptr<ui::GridView> gridView;
    std::shared_ptr<ui::PageDots> pageControl;
    std::shared_ptr<ui::Button> addIRButton;

private:
    Reading addReading(const QString& name, const QRectF& ring, const QRectF& value, double size);

    std::shared_ptr<ui::ImageView> ground_, transmitter_;
};

}  // namespace ir
