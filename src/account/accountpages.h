#pragma once

#include "account/form.h"

namespace account {

// A new account. The login page then logs in by itself.
class KRRegisterVC : public AccountForm {
public:
    KRRegisterVC();

protected:
    void submit() override;
};

// A new password for those who have forgotten theirs.
class KRRetrievePwdVC : public AccountForm {
public:
    KRRetrievePwdVC();

protected:
    void submit() override;
};

// Another password, for the user who is logged in.
class KRModifyPwdVC : public AccountForm {
public:
    KRModifyPwdVC();

protected:
    void submit() override;
};

// Enters the room's pages under their names.
void registerPages();

}  // namespace account
