#pragma once

namespace app {

// The pages that the application begins with, each alone on the stack until it is done: the login page unless
// the login is still valid, then the main tabs.
class APPLaunchMgr {
public:
    static APPLaunchMgr& sharedInstance();

    void start() { showFrom(0); }
    void next() { showFrom(entry_ + 1); }

private:
    void showFrom(int entry);

    int entry_ = 0;
};

}  // namespace app
