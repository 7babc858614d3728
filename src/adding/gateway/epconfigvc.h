#pragma once

#include "adding/steps/configstep.h"
#include "home/zuvomodel.h"
#include "platform/flow.h"
#include "ui/widgets/combox.h"

namespace adding {

// The user's hubs that are at home and take end points. A hub that was just added by its code is among them
// once it has told its access id and the account has its id; hubPasswordChanged is sent then.
home::Hubs hubsForEndPoints();
QString nameOf(const home::ZuvoModel& hub);  // its alias, or else its id

using EPConfigView = StepView;

// Names the end point whose serial is the parameter, and adds it to one of the user's hubs at home.
class EPConfigVC : public ConfigStep, public ui::KRComBoxDelegate {
public:
    void viewDidLoad() override;
    void viewWillAppear(bool animated) override;
    void viewWillDisappear(bool animated) override;

    void selectAtIndex(int index, ui::KRCombox&) override { selectedZuvo_ = localGwArray_.value(index); }
    void tapAction(bool open) override;

private:
    struct Attempt;

    QString devNumber() const { return param<QString>(); }
    void leftButtonClick() override { exit(); }
    void showGatewayCombox();
    void bgButtonClick();
    void addDev();
    platform::Flow<home::HubAnswer> addThrough(QString gwId, QString name);

    std::shared_ptr<ui::TextField> devNameField_;
    std::shared_ptr<ui::Button> zuvoBgButton_;
    std::shared_ptr<ui::KRCombox> combox_;  // from the first hub on
    home::Hubs localGwArray_;
    std::shared_ptr<home::ZuvoModel> selectedZuvo_;
    platform::Newest taps_;
    std::weak_ptr<Attempt> attempt_;
    platform::Registration identified_;
};

}  // namespace adding
