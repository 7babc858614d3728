#pragma once

#include "devices/air/cleanerstate.h"
#include "devices/base/krdeviceview.h"
#include "ui/kit/forms.h"

#include <map>

namespace devices::air {

// One of the air cleaner's pictures, by the end of its name.
ui::Image cleanerPicture(const QString& name);

// A figure in a ring, with its caption below.
class CleanerGauge : public ui::View {
public:
    CleanerGauge(const QRectF& frame, const QString& unit);

    // Without a figure it is dimmed and shows two dashes.
    void show(const std::optional<QString>& figure, const QString& caption,
              const QColor& color = ui::look::white);
    ui::Label& numberLabel() { return *number_; }

private:
    std::shared_ptr<ui::ImageView> ring_, tens_, ones_;
    std::shared_ptr<ui::Label> number_, percentageLb_, caption_;
};

// The air cleaner: a blue panel with its readings and buttons, room for the bookings, and a bar below.
class AirCleanerView : public KRDeviceView {
public:
    explicit AirCleanerView(const QRectF& frame);

    void redraw(const CleanerState& state);

    ui::Button& button(CleanerPoint point) { return *keys_.at(point).button; }
    CleanerGauge& pmGauge() { return *pm_; }
    CleanerGauge& filterGauge() { return *filter_; }
    ui::Button& tsBtn() { return *tsBtn_; }
    ui::Button& chartBtn() { return *chartBtn_; }
    QRectF listFrame() const;

private:
    struct Key {
        std::shared_ptr<ui::Button> button;
        std::shared_ptr<ui::Label> caption;
    };

    void allLineView();  // the panel
    void uiConfig();     // the bar below

    std::shared_ptr<CleanerGauge> pm_, filter_;
    std::shared_ptr<ui::Label> status_;
    std::map<CleanerPoint, Key> keys_;
    std::shared_ptr<ui::Button> tsBtn_, chartBtn_;
};

}  // namespace devices::air
