#pragma once

#include "devices/base/krdeviceview.h"

namespace devices {

// The bar below the door: the notices on the left, the way to the messages on the right.
class GMSegment : public ui::View {
public:
    explicit GMSegment(const QRectF& frame);

    ui::Button& noticeHalf() { return *halves_[0]; }
    ui::View& bell() { return *left_icon_; }
    ui::Button& messageHalf() { return *halves_[1]; }
    void setOn(std::optional<bool> on);  // nothing: the cloud hasn't told
    void setMessage(const QString& message) { right_sublabel_->setText(message); }
    ui::View& dot() { return *dot_; }  // hidden, and hidden again by a tap on its half

private:
    std::shared_ptr<ui::Label> addTexts(double x, const QString& title, double size);

    std::shared_ptr<ui::Button> halves_[2];
    std::shared_ptr<ui::ImageView> left_icon_, dot_;
    std::shared_ptr<ui::Label> left_sublabel_, right_sublabel_;
};

// A door whose right leaf slides aside. It is veiled while it is off line, or nobody knows how it stands.
class GateMagnetismView : public KRDeviceView {
public:
    enum InstallPosition { Window = 0, Door = 1 };

    explicit GateMagnetismView(const QRectF& frame = {});

    GMSegment& segment() { return *segment_; }
    ui::View& gm_door_right() { return *gm_door_right_; }
    bool open() const { return open_; }
    void setOpen(bool open);
    void setOnline(bool online);
    void setIsKnown(bool known);
    void setInstallPosition(InstallPosition position);

    void layoutSubviews() override;

private:
    void showVeil();

    std::shared_ptr<GMSegment> segment_;
    std::shared_ptr<ui::ImageView> gm_background_, gm_foreground_, gm_door_left_, gm_door_right_;
    std::shared_ptr<ui::Label> veil_;
    bool open_ = false, online_ = true, isKnown_ = false;
};

}  // namespace devices
