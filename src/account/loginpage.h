#pragma once

#include "account/form.h"

namespace account {

// Where the application begins without a valid login. It tries the remembered phone number and password by
// itself, and calls its dismissBLock once the user is in.
class KRLoginVC : public AccountForm {
public:
    KRLoginVC();

    ui::Button& registerButton() const { return *register_; }
    ui::Button& retrieveButton() const { return *retrieve_; }

    void viewDidLoad() override;
    void viewDidAppear(bool animated) override;

protected:
    void submit() override;
    double top() const override { return 250; }

private:
    std::shared_ptr<ui::Button> makeLink(const QString& title, double x, const QString& page);
    void logIn(const QString& name, const QString& password, bool remembered);
    void loggedIn(const QString& name, const QString& password, const QJsonObject& reply);

    std::shared_ptr<ui::Button> register_, retrieve_;
};

}  // namespace account
