#include "account/accountpages.h"
#include "account/loginpage.h"
#include "account/mysetting.h"
#include "home/session.h"
#include "model/userdefault.h"
#include "support/answers.h"
#include "support/application.h"
#include "ui/pages/jjnavigationcontroller.h"
#include "ui/widgets/sheet.h"

using namespace account;

namespace {

constexpr auto phone = "13800000000", password = "home2014";

const model::ZDUserDefault& store()
{
    return model::ZDUserDefault::sharedDefault();
}

// A user in front of the login page of a simulated home.
class AccountPages : public ApplicationTest {
protected:
    void openLogin()
    {
        login = std::make_shared<KRLoginVC>();
        login->setDismissBLock([this](bool done, const std::any&) { entered += done; });
        stack().setViewControllers({login});
        screen.wait(500ms);
    }
    AccountForm& page() { return dynamic_cast<AccountForm&>(*stack().topViewController()); }
    void fill(Input input, const QString& text) { ApplicationTest::fill(page().field(input), text); }
    // Taps the button and waits for the cloud.
    void submit()
    {
        screen.tap(page().submitButton());
        settle();
    }
    void settle()
    {
        ApplicationTest::settle();
        wait(500ms);
    }
    QString codeFor(const QString& number)
    {
        screen.tap(page().codeButton());
        settle();
        return home.call("checkCode", {{"phone", number}}).toString();
    }

    std::shared_ptr<KRLoginVC> login;
    int entered = 0;
};

}  // namespace

TEST_F(AccountPages, LogsInByTypingAndTapping)
{
    openLogin();
    screen.save("login");
    screen.tap(page().submitButton());
    fill(Input::Phone, phone);
    screen.key(Qt::Key_Return);
    screen.type("家");
    EXPECT_EQ(page().field(Input::Password).text(), "") << "no Chinese in passwords";
    EXPECT_TRUE(home.call("requests").toArray().isEmpty()) << "nothing is sent before all is filled in";
    screen.type("wrong");
    EXPECT_TRUE(page().field(Input::Password).isSecureTextEntry());
    ui::setKeyboardHeight(253);
    screen.wait(500ms);
    screen.save("login typed");
    ui::setKeyboardHeight(-1);
    submit();
    screen.save("login refused");
    EXPECT_EQ(entered, 0);
    EXPECT_TRUE(store().userToken().isEmpty());

    page().field(Input::Password).setText("");
    fill(Input::Password, password);
    const auto before = QDateTime::currentSecsSinceEpoch();
    submit();
    EXPECT_EQ(entered, 1);
    EXPECT_TRUE(store().isLoggedIn());
    EXPECT_GT(store().expiredTime().toLongLong(), before + 60);
    EXPECT_EQ(store().userName(), phone);
    EXPECT_EQ(store().userPassword(), password);
}

TEST_F(AccountPages, TakePhoneNumbersAsTheyWereCopied)
{
    openLogin();
    const std::pair<const char*, bool> copied[] = {{"8613800000000", true},
                                                   {"\u202D(+ 86) 138\u20090000.0000\u202C", true},
                                                   {"００８６ １３８－００００−0000\u2028", true},
                                                   {"138+8600000000", false},
                                                   {"+852 13800000000", false},
                                                   {"138*0000*0000", false}};
    for (const auto& [text, isNumber] : copied) {
        page().field(Input::Phone).setText("");
        tap(page().field(Input::Phone));
        screen.commit(text);
        screen.tap(page().submitButton());
        EXPECT_TRUE(toasted(isNumber ? "请输入密码" : "请输入正确的手机号")) << text;
    }
}

TEST_F(AccountPages, TriesTheRememberedPasswordUntilItIsRefused)
{
    store().setUserInfo(phone, password);
    home.setGate("https", simulator::Faults{.refuse = true});
    openLogin();
    settle();
    EXPECT_EQ(entered, 0);
    EXPECT_EQ(store().userPassword(), password) << "nobody has refused it";

    home.setGate("https");
    const std::pair<int, QJsonObject> replies[] = {{503, {{"error_code", 50000}, {"error", "系统繁忙"}}},
                                                   {503, {{"error_code", 10301}, {"error", "系统繁忙"}}},
                                                   {200, {{"user_token", "lost"}, {"token_expired", 0}}}};
    for (const auto& [status, reply] : replies) {
        const auto body = platform::textOf(reply);
        home.call("fault", {{"path", "/login"}, {"status", status}, {"body", body}, {"times", 1}});
        openLogin();
        settle();
        EXPECT_EQ(entered, 0) << qPrintable(body);
        EXPECT_EQ(store().userPassword(), password) << "the cloud was in trouble";
    }
    openLogin();
    settle();
    EXPECT_EQ(entered, 1);

    store().logOut();
    store().setUserInfo(phone, "old");
    openLogin();
    settle();
    EXPECT_EQ(entered, 1);
    EXPECT_EQ(store().userPassword(), "");
    EXPECT_EQ(page().field(Input::Phone).text(), phone);
}

TEST_F(AccountPages, RegistersAndLogsInByItself)
{
    const QString number = "19912345678";  // of a newer range
    openLogin();
    fill(Input::Phone, number);
    fill(Input::Password, "secret1");
    submit();  // as who doesn't know yet that he has to register
    tap(login->registerButton());
    screen.save("register");
    fill(Input::Phone, number);
    const auto code = codeFor(number);
    EXPECT_FALSE(code.isEmpty());
    EXPECT_FALSE(page().codeButton().isEnabled());
    fill(Input::Code, code);
    fill(Input::Password, "secret1");
    screen.save("register filled");
    screen.wait(59s);
    EXPECT_TRUE(page().codeButton().isEnabled());
    submit();
    settle();  // the login page is at work
    EXPECT_EQ(&page(), login.get());
    EXPECT_EQ(entered, 1);
    EXPECT_EQ(store().userName(), number);
}

TEST_F(AccountPages, CanBeLeftWhileTheCloudThinks)
{
    openLogin();
    fill(Input::Password, "typed");
    tap(login->registerButton());
    const auto form = std::dynamic_pointer_cast<AccountForm>(stack().viewControllers().back());
    fill(Input::Phone, "19912345678");
    fill(Input::Code, codeFor("19912345678"));
    fill(Input::Password, "secret1");
    home.call("fault", {{"path", "/user/reg"}, {"hold", true}});
    screen.tap(form->submitButton());
    screen.wait(1s);
    screen.tap(form->leftBtn());
    screen.wait(1s);
    EXPECT_EQ(&page(), login.get());
    store().setUserInfo(phone, password);  // the user logs in meanwhile
    home.call("fault", {{"path", "/user/reg"}});
    EXPECT_TRUE(until([&] { return form.use_count() == 1; })) << "the answer has come";
    EXPECT_EQ(store().userName(), phone);
    EXPECT_EQ(login->field(Input::Password).text(), "typed");
}

TEST_F(AccountPages, GivesANewPasswordToTheForgetfulAndTheCareful)
{
    store().setUserInfo(phone, QLatin1String(""));
    openLogin();
    fill(Input::Phone, "13800000001");  // a slip
    fill(Input::Password, "guessed");
    tap(login->retrieveButton());
    screen.wait(1s);
    screen.save("retrieve password");
    tap(page().field(Input::Phone));
    screen.commit("\u202D+86 138-0000-0000\u202C");  // out of an address book
    fill(Input::Code, codeFor(phone) + "0");
    fill(Input::NewPassword, "second");
    submit();
    EXPECT_EQ(page().className(), "KRRetrievePwdVC") << "a wrong code changes nothing";
    auto& code = page().field(Input::Code);
    code.setText(code.text().chopped(1));
    submit();
    EXPECT_EQ(&page(), login.get());
    EXPECT_EQ(entered, 0) << "the user types it once";
    EXPECT_EQ(page().field(Input::Password).text(), "") << "the one that he had guessed is in his way";
    EXPECT_EQ(page().field(Input::Phone).text(), phone);
    fill(Input::Password, "second");
    submit();
    ASSERT_EQ(entered, 1);

    stack().push(std::make_shared<KRModifyPwdVC>());
    screen.wait(500ms);
    fill(Input::OldPassword, "first");
    fill(Input::NewPassword, "third");
    screen.save("change password");
    submit();
    EXPECT_EQ(store().userPassword(), "second");
    page().field(Input::OldPassword).setText("second");
    submit();
    EXPECT_EQ(store().userPassword(), "third");
    EXPECT_EQ(&page(), login.get());
    const auto answer = answerTo(
        [&](auto done) { cloud::ZuvoUserSDK::sharedUserSDK().login(phone, "third", std::move(done)); });
    EXPECT_TRUE(answer.object());

    // The cloud may agree without a word.
    home.call("fault", {{"path", "/user/update_passwd"}, {"status", 200}, {"body", ""}});
    stack().setViewControllers({std::make_shared<KRRegisterVC>(), std::make_shared<KRModifyPwdVC>()});
    screen.wait(500ms);
    fill(Input::OldPassword, "third");
    fill(Input::NewPassword, "fourth");
    screen.tap(page().submitButton());
    stack().push(std::make_shared<ui::Controller>());  // as when a push is tapped meanwhile
    settle();
    EXPECT_EQ(store().userPassword(), "fourth");
    stack().pop(false);
    EXPECT_EQ(stack().topViewController()->className(), "KRRegisterVC");
}

TEST_F(AccountPages, LogsOutWhenTheUserIsSure)
{
    openLogin();
    fill(Input::Phone, phone);
    fill(Input::Password, password);
    submit();
    const auto token = store().userToken();
    ASSERT_FALSE(token.isEmpty());

    int ended = 0;
    home::setSessionEnd([&](bool forced) { ended += forced ? 100 : 1; });
    const auto settings = std::make_shared<MYSettingVC>();
    stack().setViewControllers({std::make_shared<ui::Controller>(), settings});
    screen.wait(500ms);
    screen.save("settings");
    const auto answer = [&](double x) {
        screen.tap(*settings->table().cellForRow({1, 0}));
        screen.wait(1s);
        screen.save("settings question");
        screen.tap(QPointF(x, screen.window().height() - ui::ChoiceBar::high / 2));
        screen.wait(1s);
    };
    answer(80);
    EXPECT_EQ(ended, 0);
    answer(240);
    EXPECT_EQ(ended, 1);
    EXPECT_TRUE(until([&] { return platform::writeJson(home.call("requests")).contains("/user/logout"); }))
        << "the cloud has to hear of it";
    home::setSessionEnd({});

    screen.tap(*settings->table().cellForRow({0, 1}));
    screen.wait(500ms);
    EXPECT_EQ(page().className(), "KRModifyPwdVC");
}
