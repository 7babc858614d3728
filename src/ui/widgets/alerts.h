#pragma once

#include "ui/kit/textview.h"
#include "ui/widgets/sheet.h"

namespace ui {

// A text of a dialog that may have several lines. It is only read, and scrolls when it is too high.
class DialogMessage : public TextView {
public:
    static constexpr double highest = 200;

    DialogMessage();
    // What the text needs in this width; 0 without a text.
    double heightIn(double width) const;
};

// A question with two buttons. Closing it otherwise is the same as "cancel".
class ZuvoAlertView : public ZuvoDialogBaseView {
public:
    explicit ZuvoAlertView(const QRectF& frame = screen());

    Label& titleMessage() { return *title_; }
    // One line below the title, or else a text of several lines in the same place.
    Label& subTitleMessage() { return *subTitle_; }
    DialogMessage& subMutiMessage() { return *message_; }
    Button& cancelButton() { return buttons_->cancelButton(); }
    Button& sureButton() { return buttons_->sureButton(); }

    void showInView(View& host, platform::Task cancelBlock = {}, platform::Task sureBlock = {});
    // Fits the sheet to a message that was set while it is shown.
    void adjustHeight();
    void layoutSubviews() override;

protected:
    void closeButtonClick() override;
    double panelHeight() const override;

private:
    void sureButtonClick();

    std::shared_ptr<Label> title_, subTitle_;
    std::shared_ptr<DialogMessage> message_;
    std::shared_ptr<ChoiceBar> buttons_;
    platform::Task cancelBlock_, sureBlock_;
};

// A notice with one button, which is the only way to close it.
class ZuvoSingleAlertView : public ZuvoDialogBaseView {
public:
    explicit ZuvoSingleAlertView(const QRectF& frame = screen());

    DialogMessage& subMutiMessage() { return *message_; }
    Button& sureButton() { return buttons_->sureButton(); }

    void showInView(View& host, platform::Task sureBlock = {});
    void adjustHeight();
    void layoutSubviews() override;

protected:
    double panelHeight() const override;

private:
    void sureButtonClick();

    std::shared_ptr<DialogMessage> message_;
    std::shared_ptr<ChoiceBar> buttons_;
    platform::Task sureBlock_;
};

// Tells what is being waited for. The user may leave the wait by its button, or just close it.
class ZuvoBgAlertView : public ZuvoDialogBaseView {
public:
    explicit ZuvoBgAlertView(const QRectF& frame = screen());

    ImageView& tipImageView() { return *picture_; }
    // One line, or else a text of several lines in the same place.
    Label& subTitleMessage() { return *subTitle_; }
    DialogMessage& subMutiMessage() { return *message_; }
    Button& sureButton() { return buttons_->sureButton(); }

    void showInView(View& host, platform::Task sureBlock = {});
    // Fits the sheet to the message.
    void adjustHeight();
    void layoutSubviews() override;

protected:
    double panelHeight() const override;

private:
    void sureButtonClick();

    std::shared_ptr<ImageView> picture_;
    std::shared_ptr<Label> subTitle_;
    std::shared_ptr<DialogMessage> message_;
    std::shared_ptr<ChoiceBar> buttons_;
    platform::Task sureBlock_;
    double textHeight_ = 0;
};

}  // namespace ui
