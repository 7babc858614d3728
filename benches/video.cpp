// A camera's video: decoding it, the way from the wire to the canvas, and what one live view costs.
#include "benches/memory.h"
#include "benches/report.h"
#include "benches/setup.h"
#include "camera/channel/manager.h"
#include "camera/film.h"
#include "camera/media/decoder.h"
#include "camera/media/renderer.h"
#include "camera/scriptedcamera.h"
#include "support/loop.h"
#include "ui/kit/window.h"

#include <QRegularExpression>
#include <QTemporaryFile>
#include <QTimer>
#include <QWidget>

#include <ctime>

namespace {

using namespace camera;
using namespace testing_support;
using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

void need(bool holds, const char* what)
{
    if (!holds)
        qFatal("%s", what);
}

// The canvas of a phone with the video turned to fill it, as the live page has it.
class LiveView : public platform::Owner, public ChannelListener {
public:
    LiveView(const QString& did, const QString& password)
    {
        const auto& video = renderer_.view();
        video->setFrame(-124, 124, 568, 320);
        video->setTransform(QTransform().rotate(90));
        window_->addSubview(video);
        video->add<Mark>(*this);
        window_->makeKeyAndVisible();
        window_->canvas().show();

        cameras_.owner = this;
        cameras_.Start(did, "admin", password);
        need(until([&] { return isOnline_; }) && cameras_.StartLiveStream(did, 10, 1, this),
             "the camera wasn't reached");
    }

    void P2PStatus(Did, StatusType type, int status) override
    {
        isOnline_ |= type == connectionStatus && status == online;
    }
    void YUVNotify(const YuvPicture& picture, quint32, Did) override
    {
        renderer_.WriteYUVFrame(picture);
        isFresh_ = true;
    }

    int painted = 0;
    Clock::time_point paintedAt;

private:
    // Painted right after the video.
    struct Mark : ui::View {
        explicit Mark(LiveView& live) : View({0, 0, 10, 10}), live(live) {}
        void paint(QPainter&) override
        {
            live.painted += std::exchange(live.isFresh_, false);
            live.paintedAt = Clock::now();
        }
        LiveView& live;
    };

    std::shared_ptr<ui::Window> window_ = std::make_shared<ui::Window>();
    MyGLViewController renderer_;
    CP2PChannelManagement cameras_;
    bool isOnline_ = false, isFresh_ = false;
};

void oneLiveView()
{
    const auto memory = [] { return bench::memoryOf(QCoreApplication::applicationPid(), "Rss"); };
    const double before = memory();
    LiveView live("HOMECAM-000101-DOORS", "888888");
    need(until([&] { return live.painted >= 10; }), "no picture came");
    const auto begin = std::clock();
    QEventLoop loop;
    QTimer::singleShot(5s, &loop, &QEventLoop::quit);
    loop.exec();
    const double share = 100.0 * double(std::clock() - begin) / CLOCKS_PER_SEC / 5;
    bench::report("processor for a live view of 1280 x 720", {share, "%"}, "one core", {100, "%"});
    bench::report("memory with a live view, FFmpeg included", {memory(), "MiB"}, "before it",
                  {before, "MiB"});
}

// Both with one thread, and both hand out every picture as packed YUV. They take turns, and the best of each
// counts: other programs on the machine only ever make a run slower.
void decoding(const std::vector<Frame>& frames)
{
    QTemporaryFile file;
    need(file.open() && file.write(bodiesOf(frames)) > 0 && file.flush(), "no room for the film");
    double ours = std::numeric_limits<double>::infinity(), tools = ours;  // seconds
    for (int turn = 0; turn < 15; ++turn) {
        const auto run = bench::medianTime(1, [&] {
            CH264Decoder decoder;
            for (const auto& frame : frames)
                need(decoder.DecodeFrame(frame.body) && decoder.GetYUVBuffer().isWhole(),
                     "a frame gave no picture");
        });
        ours = std::min(ours, run.number / 1000);
        QProcess tool;
        tool.start("ffmpeg", QProcess::splitCommand("-benchmark -threads 1 -f h264 -i " + file.fileName() +
                                                    " -threads 1 -y -f rawvideo /dev/null"));
        tool.waitForFinished();
        const auto told = QRegularExpression("rtime=([0-9.]+)").match(tool.readAllStandardError());
        need(told.hasMatch(), "FFmpeg's tool doesn't tell its time");
        tools = std::min(tools, told.captured(1).toDouble());  // by its own clock, which leaves out its start
    }
    const auto count = double(frames.size());
    bench::report("decoding 1280 x 720", {count / ours, "/s"}, "FFmpeg's tool", {count / tools, "/s"},
                  bench::Limit{.least = 0.95});
}

void wireToCanvas(const std::vector<Frame>& frames)
{
    ScriptedCamera camera;
    LiveView live(camera.did, "");
    std::vector<double> times;
    quint16 index = 0;
    for (const auto& frame : frames) {
        const auto bytes =
            camera.headOf(frame.type, frame.timestamp, quint32(frame.body.size())) + frame.body;
        Clock::time_point lastDatagram;
        for (qsizetype at = 0; at < bytes.size(); at += 1024) {
            std::this_thread::sleep_for(at == 0 ? 20ms : 100us);  // the pace of a camera, and of its line
            lastDatagram = Clock::now();
            camera.sendAtOnce(camera.live, index++, bytes.mid(at, 1024));
        }
        need(until([&] { return live.painted > int(times.size()); }), "a picture was lost");
        times.push_back(std::chrono::duration<double, std::milli>(live.paintedAt - lastDatagram).count());
    }
    std::ranges::sort(times);
    bench::reportAtMost("from a frame's last datagram to the canvas", {times[times.size() / 2], "ms"}, 10);
}

}  // namespace

int main(int argc, char** argv)
{
    bench::SetUp setUp(argc, argv);
    p2p::prepare();
    oneLiveView();
    const auto frames = film(250, {1280, 720}, 25, "-pix_fmt yuv420p -b:v 2M");
    decoding(frames);
    wireToCanvas(frames);
}
