#pragma once

#include "home/device.h"
#include "model/mode.h"
#include "ui/kit/gridview.h"

namespace app {

// An item of the home page: a picture above its name. It answers to the finger at once.
class Tile : public ui::GridCell {
public:
    ui::ImageView& icon() { return *icon_; }
    ui::Label& caption() { return *caption_; }

    void touchesBegan(ui::Touch& touch) override;
    void touchesEnded(ui::Touch& touch) override;
    void touchesCancelled(ui::Touch& touch) override;

protected:
    Tile(const QRectF& icon, const QRectF& caption);
    virtual void setPressed(bool pressed) = 0;

private:
    std::shared_ptr<ui::ImageView> icon_;
    std::shared_ptr<ui::Label> caption_;
};

// A device, with a mark while it is off line.
class DeviceTile : public Tile {
public:
    static constexpr QSizeF size{90, 106};

    DeviceTile();
    void show(const home::KRDeviceInfo& device);
    bool isMarkedOffline() const { return !offline_->isHidden(); }

protected:
    void setPressed(bool pressed) override;

private:
    std::shared_ptr<ui::ImageView> background_, offline_;
};

// A mode, with a mark around the one that was called last.
class ModeTile : public Tile {
public:
    static constexpr QSizeF size{58, 90};  // the last one in sight shows that there are more

    ModeTile();
    void show(const model::KRMode& mode, bool isCurrent);
    bool isMarkedCurrent() const { return !mark_->isHidden(); }

protected:
    void setPressed(bool pressed) override { icon().setDarkened(pressed); }

private:
    std::shared_ptr<ui::ImageView> mark_;
};

}  // namespace app
