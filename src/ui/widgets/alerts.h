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

// What the sheets with a message and one button stand on.
class OneButtonSheet : public ZuvoDialogBaseView {
public:
    DialogMessage& subMutiMessage() const { return *message_; }
    Button& sureButton() { return buttons_->sureButton(); }

    void showInView(View& host, platform::Task sureBlock = {});
    // Fits the sheet to a message that was set while it is shown.
    virtual void adjustHeight();
    // Whoever overrides it calls it first.
    void layoutSubviews() override;

protected:
    OneButtonSheet(const QRectF& frame, const QString& sure);
    virtual void sureButtonClick();

private:
    std::shared_ptr<DialogMessage> message_;
    std::shared_ptr<ChoiceBar> buttons_;
    platform::Task sureBlock_;
};

// A notice that only its button closes.
class ZuvoSingleAlertView : public OneButtonSheet {
public:
    explicit ZuvoSingleAlertView(const QRectF& frame = screen());
    void layoutSubviews() override;

protected:
    double panelHeight() const override;
};

// Tells what is being waited for. The user may leave the wait by its button, or just close it.
class ZuvoBgAlertView : public OneButtonSheet {
public:
    explicit ZuvoBgAlertView(const QRectF& frame = screen());

    ImageView& tipImageView() { return *picture_; }
    // One line, or else the message of several lines in the same place.
    Label& subTitleMessage() { return *subTitle_; }

    void adjustHeight() override;
    void layoutSubviews() override;

protected:
    double panelHeight() const override;
    void sureButtonClick() override;

private:
    std::shared_ptr<ImageView> picture_;
    std::shared_ptr<Label> subTitle_;
    double textHeight_ = 0;
};

}  // namespace ui
