#pragma once

#include "adding/steps/configstep.h"

namespace adding {

using ConfigPrepareView = StepView;

// Shows what to do with the new device, and goes on when the user has done it.
class ConfigPrepareVC : public ConfigStep {
public:
    struct Look {
        QString title = QStringLiteral("准备");
        QString picture{};
        QString detail{};  // two lines
        bool isDetailSmall = false;
        QString button = QStringLiteral("开始");
    };

    explicit ConfigPrepareVC(Look look) : look_(std::move(look)) {}
    void viewDidLoad() override;

protected:
    virtual void next() { stepNext(); }

private:
    Look look_;
};

}  // namespace adding
