#include "ui/kit/keyboard.h"

#include "platform/settings.h"
#include "ui/kit/scrollview.h"
#include "ui/kit/window.h"

#include <QGuiApplication>
#include <QInputMethod>
#include <QInputMethodEvent>
#include <QWidget>
#include <QWindow>

namespace ui {
namespace {

constexpr Ms rise = 250ms;

struct Keyboard {
    Window* window = nullptr;  // where it is up
    std::weak_ptr<View> field;
    double height = 0;
    double set = -1;
    bool followsPhone = false;
} keyboard;

constexpr Ms latestCommit = 1000ms;

struct Taken {
    QString text;
    Ms time{};
    bool isEnding = false;
} taken;

double heightOnPhone(Window& window)
{
    const QRectF place = QGuiApplication::inputMethod()->keyboardRectangle();
    if (place.isEmpty())
        return 0;
    const QWidget& canvas = window.canvas();
    const int top = canvas.mapFrom(canvas.window(), place.topLeft().toPoint()).y();
    return std::max(0, canvas.height() - top) * window.width() / canvas.width();
}

double heightIn(Window& window)
{
    if (keyboard.set >= 0)
        return keyboard.set;
    const double phone = heightOnPhone(window);
    return phone > 0 ? phone : platform::settingInteger("phone.keyboardHeight");
}

void tell(const QString& name)
{
    platform::notify(name, KeyboardChange{keyboard.height, rise});
}

void heightMayHaveChanged()
{
    if (!keyboard.window)
        return;
    const double height = heightIn(*keyboard.window);
    if (height != std::exchange(keyboard.height, height))
        tell(keyboardWillChange);
}

void followPhone()
{
    if (std::exchange(keyboard.followsPhone, true))
        return;
    auto* phone = QGuiApplication::inputMethod();
    QObject::connect(phone, &QInputMethod::keyboardRectangleChanged, phone, heightMayHaveChanged);
}

}  // namespace

platform::Registration observeKeyboard(std::function<void(const KeyboardChange&)> observer)
{
    const auto hear = [observer = std::move(observer)](const platform::Notice& notice) {
        observer(std::any_cast<const KeyboardChange&>(notice.object));
    };
    using Registrations = std::vector<platform::Registration>;
    auto all = std::make_shared<Registrations>();
    for (const auto& name : {keyboardWillShow, keyboardWillHide, keyboardWillChange})
        all->push_back(platform::observe(name, hear));
    return platform::Registration([all] { all->clear(); });
}

double keyboardHeight()
{
    return keyboard.height;
}

void setKeyboardHeight(double height)
{
    keyboard.set = height;
    heightMayHaveChanged();
}

void keyboardFollows(Window& window)
{
    const auto field = window.firstResponder() ? window.firstResponder()->shared_from_this() : nullptr;
    if (!field && keyboard.window != &window)
        return;
    followPhone();
    const bool wasUp = keyboard.window != nullptr;
    const bool moved = keyboard.field.lock() != field;
    keyboard.window = field ? &window : nullptr;
    keyboard.field = field;
    keyboard.height = field ? heightIn(window) : 0;
    // To an input method the canvas is one object, which has had the focus all along but takes text only now.
    // So the input method is told of the focus again, or it wouldn't learn where to show its words.
    if (auto* onDesktop = window.canvas().window()->windowHandle(); onDesktop && field && !wasUp)
        Q_EMIT onDesktop->focusObjectChanged(&window.canvas());
    auto* phone = QGuiApplication::inputMethod();
    phone->update(Qt::ImQueryAll);
    phone->setVisible(field != nullptr);
    if (!field)
        tell(keyboardWillHide);
    else if (!wasUp)
        tell(keyboardWillShow);
    else if (moved)
        tell(keyboardWillChange);
}

void keyboardForgets(const Window& window)
{
    if (keyboard.window != &window)
        return;
    keyboard.window = nullptr;
    keyboard.field.reset();
    keyboard.height = 0;
}

void inputMethodFollows()
{
    QGuiApplication::inputMethod()->update(Qt::ImQueryInput);
}

void endComposition(const QString& text)
{
    taken = {text, platform::now(), true};
    QGuiApplication::inputMethod()->reset();
    taken.isEnding = false;
}

bool isTakenAlready(const QInputMethodEvent& event)
{
    if (taken.isEnding)
        return true;
    if (!event.preeditString().isEmpty())
        taken = {};  // the next composition has begun
    const QString& text = event.commitString();
    const bool isLate = !text.isEmpty() && text == taken.text && platform::now() - taken.time < latestCommit;
    if (isLate)
        taken = {};
    return isLate;
}

Qt::InputMethodHints hintsOf(KeyboardKind kind)
{
    switch (kind) {
        case KeyboardKind::Text:
            return Qt::ImhNone;
        case KeyboardKind::Ascii:
            return Qt::ImhLatinOnly | Qt::ImhNoAutoUppercase | Qt::ImhNoPredictiveText;
        case KeyboardKind::Punctuation:
            return Qt::ImhPreferNumbers;
        case KeyboardKind::Url:
            return Qt::ImhUrlCharactersOnly | Qt::ImhNoAutoUppercase;
        case KeyboardKind::Digits:
            return Qt::ImhDigitsOnly;
        case KeyboardKind::Phone:
            return Qt::ImhDialableCharactersOnly;
        case KeyboardKind::Email:
            return Qt::ImhEmailCharactersOnly | Qt::ImhNoAutoUppercase;
        case KeyboardKind::Decimal:
            return Qt::ImhFormattedNumbersOnly;
    }
    return Qt::ImhNone;
}

bool offers(KeyboardKind kind, const QString& text)
{
    const auto consistsOf = [&](QStringView more) {
        return std::ranges::all_of(text, [&](QChar c) {
            return (c >= '0' && c <= '9') || c < ' ' || c == QChar(0x7f) || more.contains(c);
        });
    };
    switch (kind) {
        case KeyboardKind::Digits:
            return consistsOf(u"");
        case KeyboardKind::Phone:
            return consistsOf(u"+*#,;");
        case KeyboardKind::Decimal:
            return consistsOf(u".");
        default:
            return true;
    }
}

Qt::EnterKeyType enterKeyOf(ReturnKey key)
{
    switch (key) {
        case ReturnKey::Return:
            return Qt::EnterKeyDefault;
        case ReturnKey::Go:
            return Qt::EnterKeyGo;
        case ReturnKey::Next:
            return Qt::EnterKeyNext;
        case ReturnKey::Search:
            return Qt::EnterKeySearch;
        case ReturnKey::Send:
            return Qt::EnterKeySend;
        case ReturnKey::Done:
            return Qt::EnterKeyDone;
    }
    return Qt::EnterKeyDefault;
}

KeyboardLift::KeyboardLift(const std::shared_ptr<View>& view, double margin)
    : view_(view),
      margin_(margin),
      keyboard_(observeKeyboard([this](const KeyboardChange& change) { update(change.time); }))
{
}

void KeyboardLift::update(Ms time)
{
    const auto view = view_.lock();
    auto* window = view ? view->window() : nullptr;
    if (!window || !view->superview())
        return;
    if (view->center() != center_)
        lift_ = {};
    const QPointF place = view->center() - lift_;
    const QTransform toWindow = view->superview()->toWindow();
    const QPointF lifted = toWindow.map(view->center()) - toWindow.map(place);
    const QRectF area = view->toWindow().mapRect(view->bounds()).translated(-lifted);
    const double covered = area.bottom() + margin_ - (window->height() - keyboardHeight());
    const double up = keyboardHeight() > 0 ? std::clamp(covered, 0.0, std::max(0.0, area.top())) : 0;
    const auto back = toWindow.inverted();
    lift_ = back.map(QPointF(0, -up)) - back.map(QPointF());
    center_ = place + lift_;
    animate(time, [&] { view->setCenter(center_); });
}

KeyboardInset::KeyboardInset(const std::shared_ptr<ScrollView>& view)
    : view_(view), keyboard_(observeKeyboard([this](const KeyboardChange&) { update(); }))
{
}

void KeyboardInset::update()
{
    const auto view = view_.lock();
    auto* window = view ? view->window() : nullptr;
    if (!window)
        return;
    window->layoutIfNeeded();
    const double bottom = view->toWindow().mapRect(view->bounds()).bottom();
    const double covered =
        keyboardHeight() > 0 ? std::max(0.0, bottom - window->height() + keyboardHeight()) : 0;
    auto inset = view->contentInset();
    inset.setBottom(inset.bottom() + covered - std::exchange(added_, covered));
    view->setContentInset(inset);
    auto* field = window->firstResponder();
    if (field && field != view.get() && field->isInside(*view))
        view->scrollToRect(field->convertTo(*view, field->bounds()).adjusted(0, -8, 0, 8));
}

}  // namespace ui
