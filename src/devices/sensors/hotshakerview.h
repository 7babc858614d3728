#pragma once

#include "ui/kit/button.h"
#include "ui/widgets/animationview.h"

namespace devices {

// A shaker, asleep or armed, above the panel with its switch.
class HotShakerView : public ui::View {
public:
    explicit HotShakerView(const QRectF& frame);

    ui::Button& switcher() { return *switcher_; }
    bool defenceOpen() const { return switcher_->isSelected(); }
    void setDefenceOpen(bool armed);
    void showUnknown();  // until the next setDefenceOpen()
    void openPannel();   // slides it onto the lower edge

    void layoutSubviews() override;

private:
    std::shared_ptr<ui::ImageView> egg_;
    std::shared_ptr<ui::Label> caption_;
    std::shared_ptr<ui::JJAnimationView> panel_;
    std::shared_ptr<ui::Button> switcher_;
};

// Lies over the shaker's page from an alarm until the user resets it.
class ShakerResetView : public ui::View {
public:
    ShakerResetView(const QRectF& frame, const QString& alertDesc);

    void raise();  // with the present date and time
    void reset() { setHidden(true); }

private:
    std::shared_ptr<ui::Label> wrapLabel(double y, QSizeF size, double fontSize, const QString& text = {});

    std::shared_ptr<ui::Label> lbl_day_, lbl_time_;
};

}  // namespace devices
