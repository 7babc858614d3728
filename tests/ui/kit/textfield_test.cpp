#include "ui/kit/textfield.h"
#include "support/loop.h"
#include "support/screen.h"
#include "ui/kit/button.h"
#include "ui/kit/controller.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QWidget>

#include <gtest/gtest.h>

using namespace ui;
using namespace std::chrono_literals;

namespace {

// Writes down what a field asks and tells, and may refuse.
struct Listener : platform::Owner, TextFieldDelegate {
    bool shouldBeginEditing(TextField& field) override
    {
        log << "begin?" + field.placeholder();
        return !refuses;
    }
    void didBeginEditing(TextField& field) override { log << "began" + field.placeholder(); }
    void didEndEditing(TextField& field) override { log << "ended" + field.placeholder(); }
    bool shouldChange(TextField& field, int start, int length, const QString& replacement) override
    {
        log << QString("%1+%2=%3").arg(start).arg(length).arg(replacement);
        if (rewrites)
            field.setText(replacement.toUpper());
        return !refuses && !rewrites;
    }
    bool shouldReturn(TextField& field) override
    {
        field.resignFirstResponder();
        return true;
    }
    QString taken() { return std::exchange(log, {}).join(' '); }

    QStringList log;
    bool refuses = false;
    bool rewrites = false;
};

// An input method looks at the text only when it hears of a change.
struct InputMethod : QObject {
    explicit InputMethod(QWidget& looked) : canvas(looked)
    {
        canvas.show();
        canvas.activateWindow();
        EXPECT_TRUE(until([&] { return QGuiApplication::focusObject() == &canvas; }));
        canvas.installEventFilter(this);
    }
    bool eventFilter(QObject*, QEvent* event) override
    {
        if (event->type() == QEvent::InputMethodQuery)
            isKeptOut = canvas.inputMethodQuery(Qt::ImHints).toInt() & Qt::ImhHiddenText;
        return false;
    }

    QWidget& canvas;
    bool isKeptOut = false;
};

struct TextFields : testing::Test {
    Screen screen;
    Listener listener;
    std::shared_ptr<TextField> field = add("A", QRectF(20, 20, 200, 40));

    std::shared_ptr<TextField> add(const QString& name, const QRectF& frame)
    {
        auto made = screen.window().add<TextField>(frame);
        made->setPlaceholder(name);
        made->setDelegate(&listener);
        return made;
    }
};

}  // namespace

TEST_F(TextFields, AreTypedInThroughTheCanvas)
{
    int changes = 0;
    field->on(Event::EditingChanged, &listener, [&] { ++changes; });
    screen.type("x");
    EXPECT_EQ(field->text(), "");  // not focused yet
    screen.tap(*field);
    screen.type("hello wurld");
    for (int i = 0; i < 3; ++i)
        screen.key(Qt::Key_Left);
    screen.key(Qt::Key_Backspace);
    screen.type("o");
    EXPECT_EQ(field->text(), "hello world");
    EXPECT_EQ(changes, 13);

    screen.key(Qt::Key_A, Qt::ControlModifier);
    screen.key(Qt::Key_X, Qt::ControlModifier);
    EXPECT_EQ(field->text(), "");
    screen.key(Qt::Key_V, Qt::ControlModifier);
    screen.key(Qt::Key_V, Qt::ControlModifier);
    EXPECT_EQ(field->text(), "hello worldhello world");
    screen.key(Qt::Key_Z, Qt::ControlModifier);
    EXPECT_EQ(field->text(), "hello world");
    QGuiApplication::clipboard()->setText("\ntwo\r\nlines\n");
    screen.key(Qt::Key_A, Qt::ControlModifier);
    screen.key(Qt::Key_V, Qt::ControlModifier);
    EXPECT_EQ(field->text(), "two lines");

    field->setKeyboardKind(KeyboardKind::Digits);
    screen.type("a1b2");
    EXPECT_EQ(field->text(), "two lines12");
    changes = 0;
    field->setText("set");
    EXPECT_EQ(changes, 0);
}

TEST_F(TextFields, AskTheirDelegate)
{
    screen.tap(*field);
    EXPECT_EQ(listener.taken(), "begin?A beganA");
    screen.type("aab");
    screen.key(Qt::Key_Left);
    listener.taken();
    screen.type("a");
    EXPECT_EQ(listener.taken(), "2+0=a");
    listener.refuses = true;
    screen.key(Qt::Key_Backspace);
    EXPECT_EQ(listener.taken(), "2+1=");
    screen.key(Qt::Key_A, Qt::ControlModifier);
    screen.type("a");
    EXPECT_EQ(listener.taken(), "0+4=a");
    EXPECT_EQ(field->text(), "aaab");
    EXPECT_EQ(field->editing()->selectedText(), "aaab");  // as it was before the refusal
    listener.refuses = false;

    field->setSecureTextEntry(true);  // what is rewritten counts as typed
    listener.rewrites = true;
    screen.type("q");
    EXPECT_EQ(field->text(), "Q");
    listener.rewrites = false;
    screen.type("r");
    EXPECT_EQ(field->text(), "Qr");

    listener.taken();
    screen.key(Qt::Key_Return);
    EXPECT_EQ(listener.taken(), "endedA");
    EXPECT_FALSE(field->isFirstResponder());
    listener.refuses = true;
    screen.tap(*field);
    EXPECT_FALSE(field->isEditing());
}

TEST_F(TextFields, KeepASecretWhenItIsShownAndHidden)
{
    QGuiApplication::clipboard()->setText("old");
    field->setSecureTextEntry(true);
    screen.tap(*field);
    screen.type("secret");
    screen.key(Qt::Key_A, Qt::ControlModifier);
    screen.key(Qt::Key_C, Qt::ControlModifier);
    EXPECT_EQ(QGuiApplication::clipboard()->text(), "old");
    const QImage hiddenText = screen.picture();
    field->setSecureTextEntry(false);
    EXPECT_EQ(field->text(), "secret");
    EXPECT_NE(screen.picture(), hiddenText);
    field->setSecureTextEntry(true);
    EXPECT_EQ(screen.picture(), hiddenText);
}

TEST_F(TextFields, ReplaceAHiddenTextThatWasFilledIn)
{
    for (const bool isShown : {false, true}) {
        field->setText("old");
        screen.tap(*field);
        field->setSecureTextEntry(!isShown);
        screen.key(Qt::Key_Home);
        screen.type("n");
        field->setSecureTextEntry(true);
        screen.window().endEditing();
        screen.tap(*field);
        screen.key(Qt::Key_End);
        screen.type("ew");
        EXPECT_EQ(field->text(), isShown ? "noldew" : "new");
        screen.window().endEditing();
    }
}

TEST_F(TextFields, HandTheFocusOnAndLeaveWithTheirPage)
{
    QStringList notices;
    const auto keyboard =
        observeKeyboard([&](const KeyboardChange& change) { notices << QString::number(change.height); });
    setKeyboardHeight(200);
    auto page = std::make_shared<Controller>();
    screen.window().setRootController(page);
    auto other = page->view()->add<TextField>(QRectF(20, 100, 200, 40));
    other->setPlaceholder("B");
    other->setDelegate(&listener);

    screen.tap(*field);
    screen.compose("ni");
    screen.tap(*other);
    EXPECT_EQ(field->text(), "ni");  // what was being composed isn't lost
    EXPECT_EQ(listener.taken(), "begin?A beganA 0+0=ni begin?B endedA beganB");
    screen.type("b");
    EXPECT_EQ(other->text(), "b");
    screen.window().setRootController(nullptr);
    EXPECT_EQ(screen.window().firstResponder(), nullptr);
    EXPECT_EQ(listener.taken(), "0+0=b endedB");
    EXPECT_EQ(notices.join(' '), "200 200 0");
    setKeyboardHeight(-1);
}

TEST_F(TextFields, TakeWhatAnInputMethodComposes)
{
    screen.tap(*field);
    screen.type("ab");
    screen.key(Qt::Key_Left);
    const auto cursor = [&] {
        return screen.window().canvas().inputMethodQuery(Qt::ImCursorRectangle).toRect();
    };
    const int before = cursor().x();
    screen.compose("nihao");
    EXPECT_EQ(field->text(), "ab");
    EXPECT_GT(cursor().x(), before + 20);
    screen.save("textfield-composing");
    screen.commit("你好\r\n");  // out of its own clipboard
    EXPECT_EQ(field->text(), "a你好b");
    EXPECT_EQ(listener.taken().section(' ', -1), "1+0=你好");
    screen.commit(" ");
    screen.commit("two\u2028lines\n");
    EXPECT_EQ(field->text(), "a你好 two linesb");
    field->setText("a你好b");
    listener.refuses = true;
    screen.compose("ma");
    screen.commit("吗");
    EXPECT_EQ(field->text(), "a你好b");
    EXPECT_FALSE(field->editing()->isComposing());
}

TEST_F(TextFields, GiveTheInputMethodTheFocus)
{
    const QWidget& canvas = screen.window().canvas();
    const InputMethod method(screen.window().canvas());
    bool takesText = false;
    QObject::connect(qApp, &QGuiApplication::focusObjectChanged, &method, [&](const QObject* focus) {
        takesText = focus == &canvas && canvas.inputMethodQuery(Qt::ImEnabled).toBool();
    });
    screen.tap(*field);
    EXPECT_TRUE(takesText);
}

TEST_F(TextFields, KeepInputMethodsOutOfSecrets)
{
    auto secret = add("B", QRectF(20, 100, 200, 40));
    secret->setSecureTextEntry(true);
    const InputMethod method(screen.window().canvas());
    screen.tap(*secret);
    EXPECT_TRUE(method.isKeptOut);
    secret->setKeyboardKind(KeyboardKind::Ascii);
    EXPECT_TRUE(method.isKeptOut);
    secret->setSecureTextEntry(false);  // by its eye: what is typed is a password all the same
    EXPECT_TRUE(method.isKeptOut);
    screen.tap(*field);
    EXPECT_FALSE(method.isKeptOut);
    screen.compose("ni");
    field->setSecureTextEntry(true);
    EXPECT_TRUE(method.isKeptOut);
    EXPECT_FALSE(field->editing()->isComposing());
    EXPECT_EQ(field->text(), "ni");
}

TEST_F(TextFields, TakeACompositionOnceWhateverIsTouched)
{
    auto next = add("B", QRectF(20, 100, 200, 40));
    auto button = screen.window().add<Button>(QRectF(20, 200, 200, 40));
    QString seen;
    button->onTap(&listener, [&] { seen = field->text(); });
    field->setClearButtonMode(TextField::Shown::Always);
    struct Case {
        const char* name;
        std::function<void()> act;
        QString left = "anib";
    };
    const std::vector<Case> cases = {
        {"the text", [&] { screen.tap(QPointF(150, 40)); }},
        {"the next field", [&] { screen.tap(*next); }},
        {"a button", [&] { screen.tap(*button); }},
        {"the clear button", [&] { screen.tap(QPointF(206, 40)); }, ""},
        {"Return", [&] { screen.key(Qt::Key_Return); }},
        {"nothing, but another text is set", [&] { field->setText("new"); }, "new"},
    };
    for (const auto& one : cases) {
        SCOPED_TRACE(one.name);
        field->setText("ab");
        screen.tap(*field);
        field->editing()->moveCursor(1, false);
        screen.compose("ni");
        one.act();
        screen.compose("");
        screen.commit("ni");  // some input methods hand it over when they are reset
        EXPECT_EQ(field->text(), one.left);
        EXPECT_EQ(next->text(), "");
        next->becomeFirstResponder();
        screen.compose("ni");
        screen.commit("ni");
        EXPECT_EQ(next->text(), "ni");  // this one is new
        next->setText("");
        screen.wait(1s);
    }
    EXPECT_EQ(seen, "anib");
}

TEST_F(TextFields, SelectUnderAFingerAlsoWhenTurned)
{
    field->setTransform(QTransform().rotate(90));  // about (120, 40): text runs down from y = -60
    field->setCenter(QPointF(120, 240));           // … from y = 140
    field->setText("first second");
    screen.tap(QPointF(120, 150));
    ASSERT_TRUE(field->isEditing());
    EXPECT_LT(field->editing()->cursor(), 3);
    const auto cursor = screen.window().canvas().inputMethodQuery(Qt::ImCursorRectangle).toRectF();
    EXPECT_GT(cursor.width(), cursor.height());
    screen.wait(1s);
    screen.tap(QPointF(120, 210));
    screen.tap(QPointF(120, 210));
    EXPECT_EQ(field->editing()->selectedText(), "second");
    screen.wait(1s);
    screen.drag(QPointF(120, 141), QPointF(120, 330));
    EXPECT_EQ(field->editing()->selectedText(), "first second");
    screen.save("textfield-turned");
}

TEST_F(TextFields, EndOnReturnForWhoListens)
{
    field->setDelegate(nullptr);
    field->setReturnKeyNeedsText(true);
    screen.tap(*field);
    screen.type("x");
    screen.key(Qt::Key_Return);
    EXPECT_TRUE(field->isEditing());
    int exits = 0;
    field->on(Event::EndedOnExit, &listener, [&] { ++exits; });
    field->setText("");
    screen.key(Qt::Key_Return);
    EXPECT_EQ(exits, 0);
    field->setText("x");
    screen.key(Qt::Key_Return);
    EXPECT_EQ(exits, 1);
    EXPECT_FALSE(field->isEditing());
}

TEST_F(TextFields, LookLikeThis)
{
    field->setBorderStyle(TextField::Border::Rounded);
    field->setClearButtonMode(TextField::Shown::WhileEditing);
    auto icon = std::make_shared<View>(QRectF(0, 0, 40, 40));
    icon->setBackgroundColor(QColor(0x40, 0xA9, 0xF4));
    struct Look {
        QString text, placeholder;
        std::function<void(TextField&)> change;
    };
    const std::vector<Look> looks = {
        {"", "主机访问密码", [](TextField& f) { f.setBorderStyle(TextField::Border::Rounded); }},
        {"secret", "", [](TextField& f) { f.setSecureTextEntry(true); }},
        {"客厅的灯 Living room", "", [&](TextField& f) { f.setLeftView(icon), f.setLeftPadding(8); }},
        {"居中", "", [](TextField& f) { f.setTextAlignment(Qt::AlignHCenter); }},
        {"", "right", [](TextField& f) { f.setTextAlignment(Qt::AlignRight); }},
        {"A text that is much too long for its field", "", [](TextField&) {}},
        {"26 °C", "", [](TextField& f) { f.setFontSize(30, 0, 2); }},
    };
    double y = 80;
    for (const auto& look : looks) {
        auto made = add(look.placeholder, QRectF(20, y, 200, 40));
        made->setBorderStyle(TextField::Border::Line);
        made->setText(look.text);
        look.change(*made);
        y += 50;
    }
    screen.tap(*field);
    screen.type("A text that is much too long");
    field->editing()->select(20, 4);
    screen.save("textfield");
    screen.tap(QPointF(206, 40));
    EXPECT_EQ(field->text(), "");
    EXPECT_TRUE(field->isEditing());
}
