// A camera's pages on the simulated home: how soon the live picture comes, and whether anything holds up the
// main loop while they open, stream and close.
#include "benches/athome.h"
#include "benches/report.h"
#include "benches/setup.h"
#include "camera/ui/events/cmeventlistvc.h"
#include "camera/ui/live/cmlivevc.h"
#include "home/datacache.h"
#include "screens/openpage.h"
#include "ui/pages/jjnavigationcontroller.h"
#include "ui/pages/krwindow.h"

#include <QElapsedTimer>
#include <QTimer>
#include <QWidget>

namespace {

using namespace std::chrono_literals;
using bench::runFor;
using bench::runUntil;

// A timer is due every millisecond: what lies between two of its calls has held up the loop.
class Stalls {
public:
    Stalls()
    {
        QObject::connect(&timer_, &QTimer::timeout, [this] {
            longest_ = std::max(longest_, double(since_.nsecsElapsed()) / 1e6);
            since_.start();
        });
        timer_.setTimerType(Qt::PreciseTimer);
        timer_.start(1);
        since_.start();
    }
    double takeLongest() { return std::exchange(longest_, 0); }

private:
    QTimer timer_;
    QElapsedTimer since_;
    double longest_ = 0;
};

void tap(const ui::View& view)
{
    for (const auto phase : {ui::Touch::Phase::Began, ui::Touch::Phase::Ended})
        ui::KRWindow::sharedWindow()->touch(phase, view.toWindow().map(view.bounds().center()));
}

}  // namespace

int main(int argc, char** argv)
{
    bench::SetUp setUp(argc, argv);
    for (const auto* guide : {"camera_show", "camera_mirror_show"})
        model::ZDUserDefault::sharedDefault().guidStr.set(true, guide);
    bench::startAtHome();
    auto& stack = ui::JJNavigationController::sharedInstance();

    // The first round makes the databases and loads FFmpeg. Who starts a thread meanwhile has to wait.
    std::vector<double> waits, stalls;
    Stalls loop;
    for (int round = 0; round < 4; ++round) {
        stack.push(
            screens::pageOfDevice(home::KRDataCache::sharedInstance().getDeviceWithEpType(10090003).at(0)));
        auto& main = dynamic_cast<camera::CMEventListVC&>(*stack.topViewController());
        runUntil([&] { return main.online() && !main.dataSource().empty(); });
        runFor(1s);
        waits.push_back(bench::medianTime(1, [&] {
                            tap(*static_cast<camera::CMEventListView&>(*main.view()).liveBtn);
                            runUntil([&] {
                                return dynamic_cast<camera::CMLiveVC&>(*stack.topViewController()).isLive();
                            });
                            ui::KRWindow::sharedWindow()->canvas().repaint();
                        }).number);
        auto& live = dynamic_cast<camera::CMLiveVC&>(*stack.topViewController()).liveView();
        tap(*live.sender_video);
        tap(*live.sender_snapshot);
        runFor(5s);
        tap(*live.sender_close);
        runFor(1s);
        main.goBack();
        runFor(1s);
        stalls.push_back(loop.takeLongest());
    }
    bench::reportAtMost("from the tap on live to the first picture", {std::ranges::max(waits), "ms"}, 1000);
    bench::reportAtMost("longest stall with a camera's pages, first time", {stalls[0], "ms"}, 200);
    std::ranges::sort(stalls.begin() + 1, stalls.end());
    bench::reportAtMost("longest stall later, median of three", {stalls[2], "ms"}, 50);
}
