#pragma once

#include "ui/kit/textfield.h"
#include "ui/widgets/fakenavigationbar.h"

namespace screens {

// A hub's picture, its name and its access password.
class PrepareGatewayAddView : public ui::KRFakeNavigationView {
public:
    explicit PrepareGatewayAddView(const QRectF& frame = {});

    ui::TextField& gatewayNameTF() { return *name_; }
    ui::TextField& gatewayPwdTF() { return *password_; }
    ui::Button& showPwdButton() { return *showPassword_; }

    int signal() const { return signal_; }
    void setSignal(int signal) { signal_ = signal; }
    int gwAbility() const { return ability_; }
    void setGwAbility(int ability);  // chooses the picture
    // Says so when the hub has no room for the password.
    bool isPasswordTooLong();
    // Asks the cloud for the hub's signal and ability; when that fails, the form stays as it is.
    void loadStatus(const QString& accessId);

    void touchesBegan(ui::Touch&) override { endEditing(); }

protected:
    static constexpr double formBottom = 314;

private:
    void showPwdButtonClick();

    std::shared_ptr<ui::ImageView> picture_;
    std::shared_ptr<ui::TextField> name_, password_;
    std::shared_ptr<ui::Button> showPassword_;
    int signal_ = 0;
    int ability_ = 0;
};

}  // namespace screens
