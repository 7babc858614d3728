// From the start of the process to the first picture, and what the process holds then: the whole application
// beside a plain Qt window.
#include "benches/athome.h"
#include "benches/memory.h"
#include "benches/report.h"
#include "benches/setup.h"
#include "platform/files.h"

#include <random>

namespace {

template <class Number>
Number median(std::vector<Number> values)
{
    std::ranges::sort(values);
    return values[values.size() / 2];
}

// Which of FFmpeg and the web engine a process has loaded.
int heavyLibrariesOf(qint64 process)
{
    QFile file(QStringLiteral("/proc/%1/maps").arg(process));
    const auto maps = file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
    if (!maps.contains("libQt6Core"))
        qFatal("The libraries of the process can't be read");
    return maps.contains("libavcodec") + maps.contains("libQt6WebEngine");
}

struct Starts {
    QString program;
    QStringList arguments = {};
    QString documents = {};
    bool awaitsDevices = false;
    std::vector<double> times = {}, memories = {};
    int heavyLibraries = 0;

    void add()
    {
        QProcess process;
        auto environment = QProcessEnvironment::systemEnvironment();
        environment.insert("SMARTHOME_DOCUMENTS", documents);
        environment.insert("AWAITS_DEVICES", awaitsDevices ? "1" : "");
        // The user's own key store is left alone.
        environment.insert("DBUS_SESSION_BUS_ADDRESS", "disabled:");
        process.setProcessEnvironment(environment);
        times.push_back(bench::medianTime(1, [&] {
                            process.start(PROGRAMS_FOLDER "/" + program, arguments);
                            while (!process.readAllStandardOutput().contains("painted")) {
                                if (!process.waitForReadyRead(20000))
                                    qFatal("No picture from %s (%s, %d): %s", qPrintable(program),
                                           qPrintable(process.errorString()), process.exitCode(),
                                           process.readAllStandardError().constData());
                            }
                        }).number);
        memories.push_back(bench::memoryOf(process.processId(), "Rss"));
        heavyLibraries = std::max(heavyLibraries, heavyLibrariesOf(process.processId()));
        process.kill();
        process.waitForFinished();
    }
    bench::Value time() const { return {median(times), "ms"}; }
    bench::Value memory() const { return {median(memories), "MiB"}; }
};

}  // namespace

int main(int argc, char** argv)
{
    bench::SetUp setUp(argc, argv);
    bench::logIn();

    const QTemporaryDir nobody;
    const auto documents = platform::documentsFolder();
    const QStringList settings{"--settings", setUp.simulated().settingsFile()};
    Starts plain{"start_plain"};
    Starts signedOut{"start_whole", settings, nobody.path()};
    Starts signedIn{"start_whole", settings, documents};
    Starts loaded{"start_whole", settings, documents, true}, large = loaded;
    // In turns, so that all meet the same load; and mixed, since a start is slower after a larger program's
    // end.
    std::array turn{&plain, &signedOut, &signedIn, &loaded};
    std::mt19937 random;
    for (int i = 0; i < 101; ++i) {
        std::ranges::shuffle(turn, random);
        for (auto* starts : turn)
            starts->add();
    }
    const auto window = "a plain Qt window, with its network";
    const bench::Limit limit{.most = 1.6};  // one machine tells 1.42, another 1.5
    bench::report("start to the first picture, signed out", signedOut.time(), window, plain.time(), limit);
    bench::report("start to the first picture, signed in", signedIn.time(), window, plain.time(), limit);
    bench::report("start to the home page with its devices", loaded.time(), window, plain.time());
    bench::report("memory at the first picture", signedIn.memory(), window, plain.memory());

    setUp.simulated().call("addHubs", {{"hubs", 1}, {"endPointsEach", 169}});
    for (int i = 0; i < 3; ++i)
        large.add();
    bench::reportAtMost("memory at the home page with 200 devices", large.memory(), 80);
    bench::report("of FFmpeg and the web engine, loaded by then", {double(large.heavyLibraries), ""}, "both",
                  {2, ""}, bench::Limit{.most = 0});
}
