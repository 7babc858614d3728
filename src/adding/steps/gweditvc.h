#pragma once

#include "adding/steps/binding.h"
#include "adding/steps/configstep.h"
#include "ui/widgets/zuvotextfield.h"

namespace adding {

// Shows name and access password of the device that was reached (its std::shared_ptr<Gateway> is the
// parameter), and binds it to the user's account.
class GWEditVC : public ConfigStep, public ui::TextFieldDelegate {
public:
    enum Afterwards { EndFlow, NextStep };

    explicit GWEditVC(const QString& picture, Afterwards afterwards = EndFlow)
        : picture_(picture), afterwards_(afterwards)
    {
    }

    void viewDidLoad() override;
    void viewWillAppear(bool animated) override;
    void viewWillDisappear(bool) override { visit_.drop(); }

    ui::ZuvoTextField& nameTF() { return *name_; }
    ui::ZuvoTextField& pwdTF() { return *password_; }

private:
    std::shared_ptr<Gateway> gateway() const { return param<std::shared_ptr<Gateway>>(); }
    std::shared_ptr<ui::ZuvoTextField> addField(double top, const QString& hint);
    bool shouldBeginEditing(ui::TextField&) override { return false; }
    void finishButtonClick();
    void answered(bool ok, const cloud::Answer& answer, bool hasLeft);

    QString picture_;
    Afterwards afterwards_;
    std::shared_ptr<ui::ZuvoTextField> name_, password_;
    Binding binding_;
    platform::Newest visit_;
};

}  // namespace adding
