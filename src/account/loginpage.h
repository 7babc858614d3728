#pragma once

#include "account/form.h"
#include "ui/widgets/rereading.h"

namespace account {

// Where the application begins without a valid login. It tries the remembered phone number and password by
// itself, again and again while the cloud can't be reached, and calls its dismissBLock once the user is in.
// These tries don't cover the page, and their answers count only while nobody uses it.
class KRLoginVC : public AccountForm {
public:
    KRLoginVC();

    ui::Button& registerButton() const { return *register_; }
    ui::Button& retrieveButton() const { return *retrieve_; }

    void viewDidLoad() override;
    void viewDidAppear(bool animated) override;
    void viewWillDisappear(bool animated) override;
    void didBeginEditing(ui::TextField& begun) override;
    void didEndEditing(ui::TextField&) override { use_.reset(); }
    bool shouldChange(ui::TextField& field, int start, int length, const QString& replacement) override;

protected:
    void submit() override;
    double top() const override { return 250; }

private:
    std::shared_ptr<ui::Button> makeLink(const QString& title, double x, const QString& page);
    void showRemembered();
    void noteTyping();
    void tryRemembered();
    void answered(const QString& name, const QString& password, const cloud::Answer& answer);
    void loggedIn(const QString& name, const QString& password, const QJsonObject& reply);

    std::shared_ptr<ui::Button> register_, retrieve_;
    QString remembered_;  // the phone number that was put into the field
    ui::SingleWait trying_;
    ui::Rereading tries_{*this, [this] { tryRemembered(); }, ui::Rereading::LeftToPage};
    std::shared_ptr<const void> use_;  // by somebody who types, or has opened another page
    platform::TimerId pause_ = 0;
    bool toldFailure_ = false;
    bool isOver_ = false;  // the user is in, or was refused what he has typed
};

}  // namespace account
