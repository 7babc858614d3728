#pragma once

#include "platform/registration.h"
#include "ui/pages/krnavigationcontroller.h"
#include "ui/widgets/menutable.h"

namespace app {

// "我的": the way to everything the user owns, and to the settings.
class KRMineVC : public ui::KRNavigationController {
public:
    void viewDidLoad() override;
    void viewWillAppear(bool animated) override;

    // The linkages have an entry while there are some, or may be.
    void recount();

    ui::TableView& table() { return *table_; }

private:
    ui::Menu menu();

    std::shared_ptr<ui::MenuTable> table_;
    platform::Registration linkages_;
    bool mayHaveLinkages_ = false;  // they couldn't be read
};

}  // namespace app
