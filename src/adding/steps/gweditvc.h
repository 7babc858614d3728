#pragma once

#include "adding/steps/binding.h"
#include "adding/steps/configstep.h"
#include "ui/widgets/zuvotextfield.h"

namespace adding {

using GWEditView = StepView;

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

    ui::ZuvoTextField& nameTF() { return *nameTF_; }
    ui::ZuvoTextField& pwdTF() { return *pwdTF_; }

private:
    std::shared_ptr<Gateway> gateway() const { return param<std::shared_ptr<Gateway>>(); }
    std::shared_ptr<ui::ZuvoTextField> addField(double top, const QString& hint);
    bool shouldBeginEditing(ui::TextField&) override { return false; }
    void finishButtonClick();
    void answered(bool ok, const cloud::Answer& answer, const Gateway& bound);
    void successToPage() { afterwards_ == NextStep ? stepNext() : exit(); }

    QString picture_;
    Afterwards afterwards_;
    std::shared_ptr<ui::ZuvoTextField> nameTF_, pwdTF_;
    Binding binding_;
};

}  // namespace adding
