#pragma once

#include "platform/registration.h"
#include "ui/pages/krpagetabbarcontroller.h"
#include "ui/widgets/loadingview.h"

namespace cloud {
struct Answer;
}

namespace app {

class KRHomeVC;
class KRMineVC;

// The main tabs: home, mall and the user's own things. It begins the session of whoever has logged in, and
// ends it when the user logs out or the cloud says so.
class KRMainVC : public ui::KRPageTabBarController {
public:
    static const std::shared_ptr<KRMainVC>& shared();
    static KRMainVC& sharedInstance() { return *shared(); }
    KRMainVC();

    KRHomeVC& home() { return *home_; }
    KRMineVC& mine() { return *mine_; }

    void setSelectedIndex(int index) override;
    void viewWillAppear(bool animated) override;
    void viewDidAppear(bool animated) override;

private:
    void beginSession();
    void firstLoadEnded();
    void greetNewUser();
    void endSession(bool forced);
    void loginEnded();
    bool isCovered() const;
    bool renewLogin(const platform::Task& ended);
    void renewed(const QString& former, const cloud::Answer& answer);
    void leave();
    void showUpgrades(int number);

    std::shared_ptr<KRHomeVC> home_;
    std::shared_ptr<KRMineVC> mine_;
    platform::Registration tokenInvalid_;
    ui::SingleWait renewal_;
    std::vector<platform::Task> refused_;  // what waits for the renewal
    QString formerToken_;                  // the token that the last renewal has replaced
    bool inSession_ = false;
    bool mayBeNew_ = false;  // no hub was seen in this session
};

}  // namespace app
