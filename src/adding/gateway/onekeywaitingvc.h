#pragma once

#include "home/hubrequest.h"
#include "ui/kit/controller.h"

#include <QSet>

namespace adding {

// Lets a hub take every new end point in its reach for a while, and counts them.
class OneKeyWaitingVC : public ui::Controller {
public:
    explicit OneKeyWaitingVC(const QString& gwID) : gwID_(gwID) {}

    void viewDidLoad() override;
    void viewWillAppear(bool animated) override;
    void viewWillDisappear(bool animated) override;

private:
    void startTimers();
    void imagePlayer();
    void timerLast();
    void stopProgress();  // a second has passed
    void showProgress(int secondsLeft);
    void showCount();

    void connect();
    void startAutoAddVE(const platform::Newest::Ticket& round, home::HubDone done);
    void autoAddVECallback(const Params& params, int event);
    bool leavesWhenFull();
    void stopAdding();
    void fail(const QString& why);  // leaves when that has been read
    void addOver();
    void continueAddVE();
    void goBack();

    QString gwID_;
    std::shared_ptr<ui::ImageView> imageView_;
    std::shared_ptr<ui::Label> addVENum_;
    std::shared_ptr<ui::View> lineView_;
    std::shared_ptr<home::HubConnection> connection_;
    platform::Newest round_;  // of adding; it ends with every stop
    int whichImg_ = 0;
    int progressIndex_ = 0;  // seconds that are left
    QSet<QString> joined_;   // while the page was seen, by their ids in lower case
    int allAddVE_ = 0;       // what the hub had before
    bool isOver_ = false;    // and the user is asked whether to go on
};

}  // namespace adding
