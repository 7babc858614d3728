#pragma once

#include "devices/base/krdeviceview.h"

namespace devices {

// The bar below the door: the notices on the left, the way to the messages on the right.
class GMSegment : public ui::View {
public:
    explicit GMSegment(const QRectF& frame);

    ui::Button& noticeHalf() { return *halves_[0]; }
    ui::Button& messageHalf() { return *halves_[1]; }
    void setOn(std::optional<bool> on);  // nothing: the cloud hasn't told
    void setMessage(const QString& message) { message_->setText(message); }
    ui::View& dot() { return *dot_; }  // hidden, and hidden again by a tap on its half

private:
    std::shared_ptr<ui::Label> addTexts(double x, const QString& title, double size);

    std::shared_ptr<ui::Button> halves_[2];
    std::shared_ptr<ui::ImageView> bell_, dot_;
    std::shared_ptr<ui::Label> state_, message_;
};

// A door whose right leaf slides aside.
class GateMagnetismView : public KRDeviceView {
public:
    enum InstallPosition { Window = 0, Door = 1 };

    explicit GateMagnetismView(const QRectF& frame = {});

    GMSegment& segment() { return *segment_; }
    ui::View& gm_door_right() { return *doorRight_; }
    bool open() const { return open_; }
    void setOpen(bool open);
    void setOnline(bool online);
    void setInstallPosition(InstallPosition position);

    void layoutSubviews() override;

private:
    std::shared_ptr<GMSegment> segment_;
    std::shared_ptr<ui::ImageView> background_, foreground_, doorLeft_, doorRight_;
    std::shared_ptr<ui::View> offline_;
    bool open_ = false;
};

}  // namespace devices
