#pragma once

#include "account/sharesheets.h"
#include "devices/sensors/kickquiltviews.h"
#include "devices/sensors/shakerlistener.h"
#include "ui/widgets/rereading.h"

namespace devices {

struct KickRating {
    int percent, stars;
};
KickRating ratingOfKicks(int count);

// Only HotShakerVC::kickquilt() opens this, and nothing calls that.
// Counts how often a shaker on a child's quilt is moved, and rates the night. A run is kept in the
// preferences, so it goes on while the page is closed: what was missed is taken from the cloud's history.
class KickQuiltVC : public ui::Controller, public ShakerListener, public account::ShareListener {
public:
    using ShakerListener::ShakerListener;

    int shakeCount() const { return shakeCount_; }

    void loadView() override;
    void viewDidLoad() override;
    void viewWillAppear(bool animated) override;
    void viewWillDisappear(bool animated) override;
    void shareEnded(account::ShareTarget target, bool sent) override;

private:
    // Runs are stored under these.
    QString countStoreKey() const { return 'T' + device()->epId(); }
    QString startStoreKey() const { return 'C' + device()->epId(); }

    void popViewController() { popPage(); }
    void quickTip();
    void startCount();
    void goToCountView();
    void checkKickRecord();
    void countFromHistory(bool tellsFailure);
    void didSubscribeNotify() override { rereading_.readSoon(); }
    void shakerDidReport(const QJsonObject& report) override;
    void setShakeCount(int count);
    void storeCount();
    void finishCount();
    void showPopView();
    void hidePop() { sharePopView_->setHidden(true); }
    void shareToWeixin() { shareTo(account::ShareTarget::WeixinFriend); }
    void shareToFriends() { shareTo(account::ShareTarget::WeixinMoments); }
    void shareTo(account::ShareTarget target);

    int shakeCount_ = 0;
    ui::Rereading rereading_{*this, [this] { countFromHistory(false); }, ui::Rereading::LeftToPage};
    std::shared_ptr<KickCountView> countView_;
    std::shared_ptr<KickResultView> resultView_;
    std::shared_ptr<account::SharePopView> sharePopView_;
};

}  // namespace devices
