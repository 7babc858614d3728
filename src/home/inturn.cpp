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

// How soon an infrared code that had to wait follows the same one before it: like quick taps, since a
// transmitter may miss some of those that come all at once.
constexpr platform::Ms pace = 150ms;

// How many of them may be without an answer. There are six connections to a server, and while a transmitter
// is silent, all other devices need one.
constexpr int mostUnanswered = 5;

struct Command {
    std::function<void(platform::Task answered)> send;  // none once it has left
    QByteArray code{};                                  // infrared; none for any other command
    std::weak_ptr<Command> again{};                     // the next one, if it waits with the same code
    bool isAnswered = false;
};

// The commands to one data point. The first has left, and stays until its turn ends.
struct Line {
    std::deque<std::shared_ptr<Command>> commands{};
    platform::Ms patience{};
    platform::TimerId turn = 0;
    std::shared_ptr<int> unanswered = std::make_shared<int>();  // of those that have left
    std::weak_ptr<Command> held{};                              // leaves when fewer are unanswered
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

// A command may leave before its turn, with or after one that sends the same code. It has its turn all the
// same, so that what follows waits for its answer, too.
void leave(const QString& point, const std::shared_ptr<Command>& command)
{
    if (!command || !command->send)  // its turn came first
        return;
    auto& line = lines()[point];
    if (command != line.commands.front() && *line.unanswered >= mostUnanswered) {
        line.held = command;
        return;  // it leaves with the next answer, at the latest in its turn
    }
    ++*line.unanswered;
    if (!command->again.expired())
        platform::after(nullptr, pace, [point, again = command->again] { leave(point, again.lock()); });
    std::exchange(command->send, {})([=, unanswered = line.unanswered] {
        --*unanswered;
        command->isAnswered = true;
        const auto line = lines().find(point);
        if (line == lines().end())
            return;
        const auto held = line->second.held;
        if (line->second.commands.front() == command)
            endTurn(point);
        leave(point, held.lock());
    });
}

void beginTurn(const QString& point)
{
    auto& line = lines()[point];
    line.turn = platform::after(nullptr, line.patience, [=] { endTurn(point); });
    leave(point, std::shared_ptr(line.commands.front()));
}

void endTurn(const QString& point)
{
    auto& line = lines()[point];
    platform::cancel(line.turn);
    do
        line.commands.pop_front();
    while (!line.commands.empty() && line.commands.front()->isAnswered);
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
    const auto sendForAsker = [=, asker = model::Login::atWork()](const platform::Task& answered) {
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
    const auto command = std::make_shared<Command>(sendForAsker, code);
    const auto last = line.commands.empty() ? nullptr : line.commands.back();
    line.commands.push_back(command);
    if (!last)
        return beginTurn(point);
    if (code.isEmpty() || code != last->code)
        return;
    if (last->send)  // it hasn't left
        last->again = command;
    else
        leave(point, command);
}

void afterCommands(platform::Task task)
{
    const auto turnCame = platform::gather(int(lines().size()), [=, asker = model::Login::atWork()] {
        const model::Login::Work forAsker(asker);
        task();
    });
    for (auto& [point, line] : lines()) {
        line.commands.push_back(std::make_shared<Command>([=](const platform::Task& answered) {
            turnCame();
            answered();
        }));
    }
}

}  // namespace home
