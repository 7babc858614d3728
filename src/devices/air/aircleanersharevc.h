#pragma once

#include "devices/base/krdevicevc.h"
#include "ui/pages/krnavigationcontroller.h"

namespace devices::air {

// How good the air indoors is, and the curve of the air cleaner's latest run: a page to show to friends.
class AirCleanerShareViewController : public ui::KRNavigationController {
public:
    // The reading is empty when the cleaner has told none.
    AirCleanerShareViewController(Device cleaner, QString pmNumStr, bool power);

    void viewDidLoad() override;

private:
    void uiConfig();
    void getLastTime();
    void getGraphInfo(const QDateTime& start, const QDateTime& end);
    void showCurve(const QJsonArray& records);
    void showNoCurve(bool hasFailed);
    void shareBtnAction();

    Device device_;
    QString pmNumStr_;
    bool power_;
    QRectF curveFrame_;
    std::shared_ptr<ui::Label> none_;
    std::shared_ptr<ui::Button> retry_;
};

}  // namespace devices::air
