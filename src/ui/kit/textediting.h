#pragma once

#include "platform/mainloop.h"
#include "platform/registration.h"

#include <QTextLayout>
#include <QVariant>

#include <functional>
#include <memory>
#include <optional>

class QInputMethodEvent;
class QKeyEvent;
class QLineEdit;
class QValidator;

namespace ui {

class TextEditing;

// A view whose text can be edited.
class EditedText {
public:
    virtual ~EditedText();

    bool isEditing() const { return editing_ != nullptr; }
    // Cursor, selection and clipboard; none while the view hasn't the focus.
    TextEditing* editing() const { return editing_.get(); }

    // The user is about to replace `length` characters from `start` on. False refuses that.
    virtual bool mayEdit(int start, int length, const QString& replacement) = 0;
    virtual void edited(const QString& text) = 0;
    // Also when only the cursor's blinking asks for a new picture.
    virtual void cursorChanged(bool moved) = 0;
    virtual QRectF cursorRect() const = 0;
    virtual QRectF textRect() const = 0;

protected:
    void beginTyping(const QString& text, bool severalLines);
    bool endTyping();  // false when it had ended
    QVariant askEditing(Qt::InputMethodQuery query) const;

    std::shared_ptr<TextEditing> editing_;  // while the view has the focus
};

// The editing of one text while its view has the focus: a line editor that is never shown takes keys and what
// input methods commit, with selection, clipboard and undo. The view lays the text out and draws it.
class TextEditing : public platform::Owner, public std::enable_shared_from_this<TextEditing> {
public:
    TextEditing(EditedText& owner, const QString& text, bool severalLines);
    ~TextEditing();
    // The view has lost the focus: it hears nothing more.
    void close();

    void setText(const QString& text);  // asks and tells no one
    // What is typed here, for the input method, and whether it is hidden.
    void setHints(Qt::InputMethodHints hints, bool secure = false);

    // Keys and input methods.
    void handle(QEvent& event);
    void insert(const QString& text);
    // A finger or the mouse, at a place of the text.
    void press(int position, int taps);
    void drag(int position);

    int cursor() const;
    void moveCursor(int position, bool selects);
    int selectionStart() const;
    int selectionLength() const;
    QString selectedText() const;
    void select(int start, int length);

    bool isComposing() const { return !preedit_.isEmpty(); }
    // Takes what is being composed as it is.
    void finishComposing();

    // The text as it shows, with what is being composed, and how parts of it look.
    QString shownText() const;
    QList<QTextLayout::FormatRange> shownRanges(const QColor& selection) const;
    int shownCursor() const { return cursor() + preeditCursor_; }
    bool cursorShows() const;
    QVariant query(Qt::InputMethodQuery query) const;

private:
    void perform(const std::function<void()>& change, bool asks = true);
    bool allows(const QString& text, int cursor) const;
    void handleKey(QKeyEvent& key);
    void compose(QInputMethodEvent& event);
    void paste();
    void restartBlinking();

    EditedText* owner_;  // none once closed
    std::unique_ptr<QValidator> guard_;
    std::unique_ptr<QLineEdit> line_;
    QString before_;
    int selectedFrom_ = -1;
    bool asks_ = false;
    std::optional<QString> replaced_;  // set by the view while it was asked
    QString preedit_;
    int preeditCursor_ = 0;
    QList<QTextLayout::FormatRange> preeditFormats_;
    int anchor_ = 0;
    bool severalLines_;
    platform::Ms blinkStart_{0};
    platform::TimerId blink_ = 0;
    platform::Registration landing_;
};

// What shows of a secret.
QString dots(const QString& text);

}  // namespace ui
