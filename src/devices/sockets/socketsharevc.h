#pragma once

#include "devices/base/krdevicevc.h"
#include "devices/sockets/socketbrand.h"
#include "platform/timeofday.h"
#include "ui/pages/krnavigationcontroller.h"
#include "ui/widgets/rereading.h"

namespace devices {

// What a metering socket has counted today, this week or this month, and what that has cost: the difference
// of the newest and the oldest reading in the cloud's history.
class SocketShareVC : public ui::KRNavigationController {
public:
    enum Period { Day, Week, Month };

    SocketShareVC(Device device, const SocketBrand& brand) : device_(std::move(device)), brand_(brand) {}

    // The midnight from which a period is counted. Weeks begin on Monday.
    static QDateTime startOf(Period period, const QDateTime& now);

    void viewDidLoad() override;

private:
    struct Bill {
        double kWh = 0, yuan = 0;
    };
    struct Window {
        QString start, end;
    };

    void uiConfig();
    void addRows(ui::View& sheet);
    double addPraise(ui::View& sheet);  // answers where it ends
    void choose(Period period);
    void showBill(const std::optional<Bill>& bill);
    void followClock();
    void getLastTime(bool isQuiet = false);
    void getGraphInfo(const Window& window);                   // the newest reading
    void getEndTimeInfo(qint64 newest, const Window& window);  // then the oldest
    void readCounter(const Window& window, char order, std::function<void(qint64 counter)> found);
    void takeCounters(qint64 oldest, qint64 newest);
    void ended(bool isCurrent);

    Device device_;
    const SocketBrand& brand_;
    Period period_ = Day;
    std::array<Bill, 3> bills_{};  // the last result of each period
    QDateTime time_ = platform::timeOfDay();
    ui::Rereading rereading_{*this, [this] { getLastTime(true); }};
    bool isQuiet_ = false;  // the user isn't told if the request under way fails
    std::array<std::shared_ptr<ui::Button>, 3> periodButtons_;
    std::array<std::shared_ptr<ui::Label>, 4> titles_;
    std::shared_ptr<ui::Label> totalElectricNum_, totalCostNum_;
    std::shared_ptr<ui::ScrollView> myBillView_;
};

using KPLWifiSocketShareVC = SocketShareVC;
using PCSocketShareVC = SocketShareVC;

}  // namespace devices
