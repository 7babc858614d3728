#pragma once

#include "account/sharing.h"
#include "ui/widgets/clipview.h"
#include "ui/widgets/sheet.h"

namespace ui {
class Controller;
}

namespace account {

// A round picture with its name below.
class ShareButton : public ui::Button {
public:
    ShareButton(const QString& title, const QString& picture);

protected:
    QRectF imageRect(const QRectF& room) const override;
    QRectF titleRect(const QRectF& room) const override;
};

// Asks where a picture is to go, and sends it there.
class SHActionView : public ui::Sheet {
public:
    static void presentInViewController(const std::shared_ptr<ui::Controller>& page, const QString& title,
                                        const ui::Image& picture);
    SHActionView(const QString& title, const ui::Image& picture);

    void layoutSubviews() override;

protected:
    double panelHeight() const override { return 150; }

private:
    std::shared_ptr<ui::Label> heading_;
    std::vector<std::shared_ptr<ShareButton>> targets_;
};

// A card at the lower edge of a page, shown and hidden with setHidden. Its buttons do what the page wires to
// them; a tap above the card hides it.
class SharePopView : public ui::View {
public:
    explicit SharePopView(const QRectF& frame);

    ui::Button& weixin() { return *weixin_; }
    ui::Button& friends() { return *friends_; }
    ui::Button& cancel() { return *cancel_; }

    void layoutSubviews() override;
    void touchesBegan(ui::Touch&) override {}
    void touchesMoved(ui::Touch&) override {}
    void touchesCancelled(ui::Touch&) override {}
    void touchesEnded(ui::Touch& touch) override;

private:
    std::shared_ptr<ui::KRClipView> card_;
    std::shared_ptr<ShareButton> weixin_, friends_;
    std::shared_ptr<ui::Button> cancel_;
};

}  // namespace account
