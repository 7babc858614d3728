#include "ui/widgets/prompts.h"
#include "support/screen.h"

#include <gtest/gtest.h>

using namespace ui;
using namespace std::chrono_literals;

namespace {

struct Prompts : testing::Test {
    Prompts() { page->setBackgroundColor(QColor(0xf2, 0xf4, 0xf6)); }
    ~Prompts() override { setKeyboardHeight(-1); }

    template <class Prompt>
    std::shared_ptr<Prompt> shown()
    {
        auto prompt = std::make_shared<Prompt>();
        prompt->showInView(
            *page, [this] { log << "cancel"; }, [this](const QString& text) { log << "sure:" + text; });
        screen.wait(1s);
        return prompt;
    }

    Screen screen;
    std::shared_ptr<View> page = screen.window().add<View>(QRectF(0, 0, 320, 568));
    QStringList log;
};

}  // namespace

TEST_F(Prompts, WifiPasswordRisesWithTheKeyboard)
{
    auto prompt = shown<KRPwdAlertView>();
    prompt->titleMessage().setText("我的家 5G");
    EXPECT_EQ(prompt->popUpBgView().frame(), QRectF(0, 418, 320, 150));
    EXPECT_EQ(prompt->textField().frame(), QRectF(20, 19.5, 280, 35));
    screen.save("wifipassword");

    screen.tap(QPointF(60, 490));
    screen.wait(300ms);
    EXPECT_EQ(prompt->frame(), QRectF(0, -200, 320, 568));
    screen.type("geheim");
    screen.save("wifipassword-typing");
    EXPECT_EQ(screen.window().hitTest(QPointF(160, 500)), prompt) << "the page stays out of reach";
    setKeyboardHeight(260);
    screen.wait(300ms);
    EXPECT_EQ(prompt->frame().y(), -260) << "never below the keyboard";
    screen.key(Qt::Key_Return);
    screen.wait(300ms);
    EXPECT_EQ(prompt->frame(), QRectF(0, 0, 320, 568));

    EXPECT_TRUE(prompt->textField().isSecureTextEntry());
    screen.tap(prompt->textField().rightButton());
    EXPECT_FALSE(prompt->textField().isSecureTextEntry());
    screen.save("wifipassword-shown");
    screen.tap(prompt->textField().rightButton());
    EXPECT_TRUE(prompt->textField().isSecureTextEntry());
    screen.tap(prompt->sureButton());
    EXPECT_EQ(log, QStringList("sure:geheim"));
}

TEST_F(Prompts, WifiPasswordCancelsOrTakesAnEmptyText)
{
    const std::tuple<const char*, QPointF, QString> taps[] = {{"sure", {240, 548}, "sure:"},
                                                              {"cancel", {80, 548}, "cancel"},
                                                              {"beside the panel", {160, 100}, "cancel"},
                                                              {"beside the field", {8, 490}, ""},
                                                              {"the title", {160, 430}, ""}};
    for (const auto& [name, place, answer] : taps) {
        log.clear();
        auto prompt = shown<KRPwdAlertView>();
        screen.tap(place);
        EXPECT_EQ(log.join(' '), answer) << name;
        prompt->closeView();
        screen.wait(1s);
    }
}

TEST_F(Prompts, TextSheetAnswersByClosing)
{
    std::optional<QJsonObject> answer;
    for (const QString text : {"", "客厅"}) {
        auto sheet = std::make_shared<ZuvoTextFieldView>();
        sheet->textField().setText(text);
        sheet->setCloseBlock([&](const QJsonObject& result) { answer = result; });
        sheet->showInView(*page);
        screen.wait(1s);
        screen.save("textsheet");
        answer.reset();
        screen.tap(sheet->closeButton());
        ASSERT_TRUE(answer);
        EXPECT_EQ(*answer, text.isEmpty() ? QJsonObject() : QJsonObject({{"string", text}}));
        screen.wait(1s);
    }
}

TEST_F(Prompts, HubPasswordStandsAboveEverything)
{
    auto dialog = std::make_shared<ZuvoDialog>();
    const auto ask = [&](int ability) {
        log.clear();
        dialog->setGwAbility(ability);
        dialog->showInView([this] { log << "cancel"; },
                           [this](const QString& text) { log << "sure:" + text; });
        screen.wait(1s);
        EXPECT_EQ(screen.window().subviews().back(), dialog);
    };
    dialog->messageLabel().setText("客厅的主机");
    ask(1);
    screen.tap(dialog->textField());
    screen.type("abc");
    screen.save("hubpassword");
    EXPECT_TRUE(dialog->textField().isSecureTextEntry());
    screen.tapText("显示字符");
    EXPECT_FALSE(dialog->textField().isSecureTextEntry());
    screen.tap(QPointF(160, 180));  // on the card
    EXPECT_TRUE(log.isEmpty());
    screen.tap(QPointF(230, 284));
    screen.tap(QPointF(230, 284));
    EXPECT_EQ(log, QStringList("sure:abc"));
    screen.wait(1s);
    EXPECT_EQ(dialog->superview(), nullptr);

    for (const QPointF place : {QPointF(90, 284), QPointF(280, 114), QPointF(160, 500)}) {
        ask(3);
        screen.tap(place);
        EXPECT_EQ(log, QStringList("cancel")) << place.x();
        screen.wait(1s);
    }
}
