#pragma once

#include "ui/kit/colors.h"
#include "ui/kit/control.h"
#include "ui/kit/delegate.h"
#include "ui/kit/keyboard.h"
#include "ui/kit/look.h"
#include "ui/kit/text.h"
#include "ui/kit/textediting.h"

namespace ui {

class TextField;

// Has a say in what a text field does; every operation may be left out.
class TextFieldDelegate {
public:
    virtual ~TextFieldDelegate() = default;
    virtual bool shouldBeginEditing(TextField&) { return true; }
    virtual void didBeginEditing(TextField&) {}
    virtual void didEndEditing(TextField&) {}
    // The user is about to replace `length` characters from `start` on. False refuses that.
    virtual bool shouldChange(TextField&, int /*start*/, int /*length*/, const QString& /*replacement*/)
    {
        return true;
    }
    virtual bool shouldReturn(TextField&) { return true; }
};

// One line of text to be typed. Setting anything from code asks no delegate and sends no event.
class TextField : public Control, private EditedText {
public:
    enum class Border { None, Line, Bezel, Rounded };
    enum class Shown { Never, WhileEditing, UnlessEditing, Always };

    explicit TextField(const QRectF& frame = {});

    void setDelegate(Delegate<TextFieldDelegate> delegate) { delegate_ = delegate; }

    const QString& text() const { return text_; }
    void setText(const QString& text);
    const QString& placeholder() const { return placeholder_; }
    void setPlaceholder(const QString& text) { set(placeholder_, text); }
    void setPlaceholderColor(const QColor& color) { set(placeholderColor_, color); }
    const QFont& font() const { return style_.font; }
    void setFont(const QFont& font) { set(style_.font, font); }
    // Part of the present text in another size.
    void setFontSize(double size, int start, int length);
    const QColor& textColor() const { return textColor_; }
    void setTextColor(const QColor& color) { set(textColor_, color); }
    void setTintColor(const QColor& color) { set(tint_, color); }  // cursor and selection
    Qt::Alignment textAlignment() const { return style_.alignment; }
    void setTextAlignment(Qt::Alignment alignment) { set(style_.alignment, alignment); }
    // Hides what is typed. A text that has been hidden stays a secret when it is shown: no input method
    // composes in it, offers words for it or learns it. Nobody sees where he would change a hidden text, so
    // the first character typed replaces one that code has filled in.
    bool isSecureTextEntry() const { return secure_; }
    void setSecureTextEntry(bool secure);

    void setBorderStyle(Border border) { set(border_, border); }
    void setBackground(const Image& image) { set(background_, image); }
    // A picture of the bundle as the background, stretched from its middle.
    const QString& stretchBG() const { return stretchBG_; }
    void setStretchBG(const QString& picture);
    // Type 0 is a field for names and codes: without corrections, with a clear button and with "done" on the
    // return key. Other types are stored, and change nothing.
    int fieldType() const { return fieldType_; }
    void setFieldType(int type);
    double leftPadding() const { return leftPadding_; }
    double rightPadding() const { return rightPadding_; }
    void setLeftPadding(double points) { set(leftPadding_, points); }
    void setRightPadding(double points) { set(rightPadding_, points); }
    // Views at the ends, which keep their size.
    const std::shared_ptr<View>& leftView() const { return left_.view; }
    void setLeftView(const std::shared_ptr<View>& view, Shown mode = Shown::Always);
    const std::shared_ptr<View>& rightView() const { return right_.view; }
    void setRightView(const std::shared_ptr<View>& view, Shown mode = Shown::Always);
    void setClearButtonMode(Shown mode) { set(clearMode_, mode); }

    KeyboardKind keyboardKind() const { return keyboard_; }
    void setKeyboardKind(KeyboardKind kind);
    void setReturnKey(ReturnKey key) { returnKey_ = key; }
    // The return key does nothing while the field is empty.
    void setReturnKeyNeedsText(bool needs) { returnNeedsText_ = needs; }

    using EditedText::editing;
    using EditedText::isEditing;

    // Where the text stands.
    QRectF textRect() const override;

    void paint(QPainter& painter) override;
    void layoutSubviews() override;
    void touchesBegan(Touch& touch) override;
    void touchesMoved(Touch& touch) override;
    void touchesEnded(Touch& touch) override;
    bool keepsDrag(QPointF) const override { return isEditing(); }  // it selects
    bool canBecomeFirstResponder() const override;
    void didBecomeFirstResponder() override;
    void didResignFirstResponder() override;
    void keyboardEvent(QEvent& event) override;
    QVariant inputMethodQuery(Qt::InputMethodQuery query) const override;

protected:
    void stateChanged() override;

private:
    struct Side {
        std::shared_ptr<View> view;
        Shown mode = Shown::Always;
    };

    template <class T>
    void set(T& value, const T& to)
    {
        value = to;
        setNeedsDisplay();
    }
    bool shows(Shown mode) const;
    void setSide(Side& side, const std::shared_ptr<View>& view, Shown mode);
    QRectF clearRect() const;  // empty while there is no clear button

    bool mayEdit(int start, int length, const QString& replacement) override;
    void edited(const QString& text) override;
    void cursorChanged(bool moved) override;
    void clear();
    void pressReturn();
    void tellHints();

    // The text in its one line, and where that stands.
    SetText setting() const;
    QPointF placeOf(const SetText& text) const;
    int positionAt(QPointF point) const;
    QRectF cursorRect(const SetText& text) const;
    QRectF cursorRect() const override { return cursorRect(setting()); }
    void paintFrame(QPainter& painter) const;
    void paintText(QPainter& painter) const;
    void paintClearButton(QPainter& painter) const;

    Delegate<TextFieldDelegate> delegate_;
    QString text_, placeholder_, stretchBG_;
    TextStyle style_;
    QColor textColor_ = Qt::black;
    QColor placeholderColor_ = look::pale;
    QColor tint_ = look::blue;
    Image background_;
    Side left_, right_;
    double leftPadding_ = 0;
    double rightPadding_ = 0;
    int fieldType_ = 0;
    Border border_ = Border::None;
    Shown clearMode_ = Shown::Never;
    KeyboardKind keyboard_ = KeyboardKind::Text;
    ReturnKey returnKey_ = ReturnKey::Return;
    bool returnNeedsText_ = false;
    bool secure_ = false;
    bool isSecret_ = false;
    bool isFilledIn_ = false;  // the text was set before the user came, and he hasn't changed it

    double scroll_ = 0;    // how far a long text has moved to the left
    bool clears_ = false;  // the finger landed on the clear button
};

}  // namespace ui
