#pragma once

#include "platform/notifications.h"
#include "ui/kit/animation.h"

#include <Qt>

#include <functional>

class QInputMethodEvent;

// The keyboard on the screen. It is up while a view of the window has the focus. A phone says how much it
// covers; on a desktop that is nothing, unless the setting "phone.keyboardHeight" names a height.
namespace ui {

class ScrollView;
class View;
class Window;

// Told through the notification centre; the notice's object is a KeyboardChange.
inline const QString keyboardWillShow = QStringLiteral("KeyboardWillShow");
inline const QString keyboardWillHide = QStringLiteral("KeyboardWillHide");
// The height is another one, or another field is being edited.
inline const QString keyboardWillChange = QStringLiteral("KeyboardWillChange");

struct KeyboardChange {
    double height;  // what it will cover of the window, from below
    Ms time;        // how long that takes
};

// Hears all three notices.
[[nodiscard]] platform::Registration observeKeyboard(std::function<void(const KeyboardChange&)> observer);
// What the keyboard covers of the window at present.
double keyboardHeight();
// From now on it is this high, whatever the phone and the settings say; a negative height ends that.
void setKeyboardHeight(double height);

// The window tells where its focus went.
void keyboardFollows(Window& window);
void keyboardForgets(const Window& window);
// A text tells that its cursor moved, so that the input method's list of words stands beside it.
void inputMethodFollows();
// Ends a composition whose text so far the field has taken, or has dropped with its old text. Some input
// methods commit it all the same, at once or a moment later, when another field may have the focus.
void endComposition(const QString& taken);
// Whether the event commits a text that endComposition() was told of, and is to be ignored.
bool isTakenAlready(const QInputMethodEvent& event);

enum class KeyboardKind { Text, Ascii, Punctuation, Url, Digits, Phone, Email, Decimal };
Qt::InputMethodHints hintsOf(KeyboardKind kind);
// Whether a keyboard of this kind has keys for the text.
bool offers(KeyboardKind kind, const QString& text);

enum class ReturnKey { Return, Go, Next, Search, Send, Done };
Qt::EnterKeyType enterKeyOf(ReturnKey key);

// Keeps a view, like a popup's panel, clear of the keyboard for as long as this value lives: lifts the view
// when it would be covered and puts it back afterwards.
class KeyboardLift {
public:
    explicit KeyboardLift(const std::shared_ptr<View>& view, double margin = 0);
    KeyboardLift(const KeyboardLift&) = delete;
    // For a view that is shown or laid out anew while the keyboard is up.
    void update(Ms time = 0ms);

private:
    std::weak_ptr<View> view_;
    double margin_;
    QPointF lift_;    // how far the view stands from its own place
    QPointF center_;  // where update() has put it; if it is elsewhere, it was laid out anew
    platform::Registration keyboard_;
};

// Lets a scroll view, like a table with a form, scroll clear of the keyboard for as long as this value lives,
// and scrolls the edited field into sight.
class KeyboardInset {
public:
    explicit KeyboardInset(const std::shared_ptr<ScrollView>& view);
    KeyboardInset(const KeyboardInset&) = delete;
    void update();

private:
    std::weak_ptr<ScrollView> view_;
    double added_ = 0;  // to the view's own inset
    platform::Registration keyboard_;
};

}  // namespace ui
