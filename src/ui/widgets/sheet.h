#pragma once

#include "ui/kit/button.h"
#include "ui/kit/textfield.h"

#include <QJsonObject>

namespace ui {

// What all popups from the lower edge stand on. It is as large as the screen and dims the page a little; a
// panel slides in from below. A touch beside the panel closes it, unless it is modal. While it closes it
// still keeps touches from the page, and answers none of them.
class Sheet : public View {
public:
    View& popUpBgView() { return *panel_; }
    bool isModal() const { return modal_; }
    virtual void setIsModal(bool modal) { modal_ = modal; }
    // How much of the page it darkens, from 0 to 1.
    void setDimming(double part) { hudView_->setBackgroundColor(rgb(0, part)); }

    // Closes it from code, as the user would; a popup may tell the two apart.
    virtual void closeView() { closeButtonClick(); }

    void layoutSubviews() override;
    std::shared_ptr<View> hitTest(QPointF point) override;
    void touchesBegan(Touch& touch) override { touched(touch); }
    void touchesMoved(Touch&) override {}
    void touchesEnded(Touch& touch) override { touched(touch); }
    void touchesCancelled(Touch&) override {}

    // The whole key window.
    static QRectF screen();

protected:
    // closesOn is the phase in which a touch beside the panel closes the sheet.
    Sheet(const QRectF& frame, const QColor& panelColor, Touch::Phase closesOn = Touch::Phase::Ended);

    // Adds the sheet on top of the host's other children. The host keeps it alive while it is shown.
    void show(View& host, bool animated);
    void fadeIn();
    // Begins to close it. False when that has begun before: then there is nothing left to answer.
    bool fadeOut();
    virtual void closeButtonClick() { fadeOut(); }

    virtual double panelHeight() const = 0;
    // The popup rises while the field is edited. Its return key takes the keyboard away.
    void riseWith(TextField& field);

private:
    void touched(const Touch& touch);
    void rise();
    void sink();
    void setRise(double points);

    std::shared_ptr<View> hudView_, panel_;
    platform::Registration keyboard_;
    double rise_ = 0;
    Touch::Phase closesOn_;
    bool modal_ = false;
    bool closing_ = false;
};

// The base of dialogs: a white panel with a title's strip and a close button. Whoever overrides
// layoutSubviews() calls it first and then places what the panel holds.
class ZuvoDialogBaseView : public Sheet {
public:
    // Gets what the dialog found out; empty when that is nothing.
    using CloseBlock = std::function<void(const QJsonObject& result)>;

    explicit ZuvoDialogBaseView(const QRectF& frame = screen());

    Button& closeButton() { return *close_; }
    View& horizontalLine() { return *line_; }
    void setCloseBlock(CloseBlock block) { closeBlock_ = std::move(block); }
    void showInView(View& host, bool animated = true) { show(host, animated); }

    // Modal hides the close button, for good.
    void setIsModal(bool modal) override;
    void layoutSubviews() override;

protected:
    // For those that report when they close.
    const CloseBlock& closeBlock() const { return closeBlock_; }
    double panelHeight() const override { return 140; }

private:
    std::shared_ptr<View> line_;
    std::shared_ptr<Button> close_;
    CloseBlock closeBlock_;
};

// The buttons along the lower edge of a panel: one to leave, one to go on, or only the second.
class ChoiceBar : public View {
public:
    static constexpr double high = 40;

    explicit ChoiceBar(const QString& sure = QStringLiteral("确定"),
                       const QString& cancel = QStringLiteral("取消"));

    Button& cancelButton() { return *cancel_; }
    Button& sureButton() { return *sure_; }
    // Along the lower edge of the panel that holds it.
    void place();
    void layoutSubviews() override;

private:
    std::shared_ptr<Button> cancel_, sure_;
    std::shared_ptr<View> above_, verticalLine_;
};

}  // namespace ui
