#pragma once

#include "cloud/user/usersdk.h"
#include "ui/kit/keyboard.h"
#include "ui/pages/krnavigationcontroller.h"
#include "ui/widgets/loadingview.h"
#include "ui/widgets/zuvotextfield.h"

namespace account {

enum class Input { Phone, Code, Password, OldPassword, NewPassword };

// What one form of the account differs in from the others.
struct FormLook {
    QString title;
    QList<Input> inputs;  // from above
    QString submit;
    QString idle, ready;  // colours of its button, until all is filled in and from then on
};

// A form of the account: fields one below the other, and a button that sends them. It says what is wrong
// with them before it asks the cloud.
class AccountForm : public ui::KRNavigationController, public ui::TextFieldDelegate {
public:
    explicit AccountForm(const FormLook& look);

    ui::ZuvoTextField& field(Input input) const { return *fields_[size_t(look_.inputs.indexOf(input))]; }
    ui::Button& submitButton() const { return *submit_; }
    ui::Button& codeButton() const { return *code_; }  // of forms with a check code

    void viewDidLoad() override;
    bool shouldChange(ui::TextField&, int start, int length, const QString& replacement) override;
    bool shouldReturn(ui::TextField& field) override;

protected:
    QString text(Input input) const;
    // Sends what has been filled in.
    virtual void submit() = 0;

    // Asks the cloud, with the page covered meanwhile. A failure is shown to the user by itself.
    using Operation = std::function<void(cloud::Done)>;
    void ask(const Operation& operation, std::function<void(const QJsonObject& reply)> done,
             std::function<void(const cloud::Answer& answer)> failed = {});
    bool isAsking() const { return asking_.isUnderWay(); }

    // Where the fields begin, and what stands around them.
    virtual double top() const { return 20; }
    ui::ScrollView& content() const { return *content_; }
    double bottom() const;  // of the button

private:
    std::shared_ptr<ui::ZuvoTextField> makeField(Input input);
    void makeCodeButton(ui::TextField& field);
    QString fault() const;
    void submitTapped();
    void showWhetherReady();
    void eyeTapped(ui::Button& eye);
    void codeTapped();
    void countDown(int seconds);

    FormLook look_;
    std::shared_ptr<ui::ScrollView> content_;
    std::vector<std::shared_ptr<ui::ZuvoTextField>> fields_;
    std::shared_ptr<ui::Button> submit_, code_;
    std::optional<ui::KeyboardInset> keyboard_;
    ui::SingleWait asking_;
};

}  // namespace account
