#include "home/inturn.h"

#include "home/commonhandle.h"
#include "model/login.h"
#include "platform/gather.h"
#include "platform/reset.h"

#include <deque>
#include <map>

namespace home {
namespace {

// How long the next command waits for an answer to the one before. If the packet that opens a connection is
// lost, the system sends it again after a second, and the next command must not overtake it. Away from home
// the line may be slow, and the next command may find an open connection while the first still opens its own.
constexpr platform::Ms patienceAtHome = 1500ms, patienceAway = 3s;

// The commands to one data point. The first has left, and stays until its turn ends.
struct Line {
    std::deque<std::function<void(platform::Task answered)>> commands{};
    platform::Ms patience{};
    platform::TimerId turn = 0;
    QByteArray code{};  // that all of them send; none if they differ, or if one hasn't left yet
};

// By the path of the data point.
std::map<QString, Line>& lines()
{
    static std::map<QString, Line> all = [] {
        platform::atReset([] {
            for (const auto& [point, line] : std::exchange(lines(), {}))
                platform::cancel(line.turn);
        });
        return std::map<QString, Line>();
    }();
    return all;
}

void endTurn(const QString& point);

void beginTurn(const QString& point)
{
    auto& line = lines()[point];
    const auto turn = line.turn = platform::after(nullptr, line.patience, [=] { endTurn(point); });
    const auto leave = line.commands.front();
    leave([=] {
        if (platform::isWaiting(turn))  // else the next one has left already
            endTurn(point);
    });
}

void endTurn(const QString& point)
{
    auto& line = lines()[point];
    platform::cancel(line.turn);
    line.commands.pop_front();
    if (line.commands.empty())
        lines().erase(point);
    else
        beginTurn(point);
}

}  // namespace

void sendInTurn(const EPDevice& device, int dpId, Send send, cloud::Done done, platform::Task leaves,
                const QByteArray& code)
{
    const auto point = QStringLiteral("%1/%2/%3").arg(device.appId, device.epId()).arg(dpId).toLower();
    auto& line = lines()[point];
    line.patience = KRCommonHandle::localBroadcastWithGwId(device.gwId) ? patienceAtHome : patienceAway;
    // What follows from a command is for the user who gave it, who may have logged out since.
    const auto leave = [=, asker = model::Login::atWork()](const platform::Task& answered) {
        const model::Login::Work forAsker(asker);
        if (leaves)
            leaves();
        send([=](cloud::Answer answer) {
            const model::Login::Work work(asker);
            answer.ok = answer.isAccepted();
            if (done)
                done(answer);
            answered();
        });
    };
    // The same code again leaves now. It has a turn all the same, so that what follows waits for its answer.
    if (!code.isEmpty() && code == line.code) {
        const auto end = std::make_shared<platform::Task>();
        const auto turnAndAnswer = platform::gather(2, [end] { (*end)(); });
        line.commands.push_back([=](const platform::Task& answered) {
            *end = answered;
            turnAndAnswer();
        });
        return leave(turnAndAnswer);
    }
    line.code = line.commands.empty() ? code : QByteArray();
    line.commands.push_back(leave);
    if (line.commands.size() == 1)
        beginTurn(point);
}

void afterCommands(platform::Task task)
{
    const auto turnCame = platform::gather(int(lines().size()), [=, asker = model::Login::atWork()] {
        const model::Login::Work forAsker(asker);
        task();
    });
    for (auto& [point, line] : lines()) {
        line.code.clear();
        line.commands.push_back([=](const platform::Task& answered) {
            turnCame();
            answered();
        });
    }
}

}  // namespace home
