#pragma once

#include "ui/widgets/sheet.h"
#include "ui/widgets/zuvotextfield.h"

namespace ui {

// Asks for a text. Closing it is what answers: with {"string": text}, or nothing for an empty field.
class ZuvoTextFieldView : public ZuvoDialogBaseView {
public:
    explicit ZuvoTextFieldView(const QRectF& frame = screen());

    TextField& textField() { return *field_; }
    void layoutSubviews() override;

protected:
    void closeButtonClick() override;

private:
    std::shared_ptr<TextField> field_;
};

// Asks for the password of a Wi-Fi network. Closing it otherwise is the same as "cancel".
class KRPwdAlertView : public ZuvoDialogBaseView {
public:
    using SureBlock = std::function<void(const QString& password)>;

    explicit KRPwdAlertView(const QRectF& frame = screen());
    // Makes one and shows it, with the network's name as its title.
    static void showInView(View& host, const QString& title, platform::Task cancelBlock, SureBlock sureBlock);

    Label& titleMessage() { return *title_; }
    ZuvoTextField& textField() { return *field_; }
    Button& cancelButton() { return buttons_->cancelButton(); }
    Button& sureButton() { return buttons_->sureButton(); }

    void showInView(View& host, platform::Task cancelBlock, SureBlock sureBlock);
    void layoutSubviews() override;

protected:
    void closeButtonClick() override { cancelButtonClick(); }
    double panelHeight() const override { return 150; }

private:
    void cancelButtonClick();
    void sureButtonClick();
    void rightButtonClick(Button& eye);

    std::shared_ptr<Label> title_;
    std::shared_ptr<View> band_;
    std::shared_ptr<ZuvoTextField> field_;
    std::shared_ptr<ChoiceBar> buttons_;
    platform::Task cancelBlock_;
    SureBlock sureBlock_;
};

// Asks for the password of a hub, on a card in the upper half of the screen. A tap beside the card cancels.
class ZuvoDialog : public View {
public:
    using SureBlock = std::function<void(const QString& password)>;

    explicit ZuvoDialog(const QRectF& frame = Sheet::screen());

    // The hub's name.
    Label& messageLabel() { return *message_; }
    TextField& textField() { return *field_; }
    // What the hub can do decides about its picture.
    void setGwAbility(int ability);

    // Over the key window, above whatever stands there.
    void showInView(platform::Task cancelBlock, SureBlock sureBlock);

    void layoutSubviews() override;
    std::shared_ptr<View> hitTest(QPointF point) override;
    void touchesBegan(Touch&) override {}
    void touchesMoved(Touch&) override {}
    void touchesEnded(Touch& touch) override;
    void touchesCancelled(Touch&) override {}

private:
    bool fadeOut();
    void cancel();
    void sure();
    void showCharacters(Button& box);

    std::shared_ptr<View> card_;
    std::shared_ptr<ImageView> picture_;
    std::shared_ptr<Label> message_;
    std::shared_ptr<TextField> field_;
    platform::Task cancelBlock_;
    SureBlock sureBlock_;
    bool closing_ = false;
};

}  // namespace ui
