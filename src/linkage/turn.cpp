#include "linkage/turn.h"

#include "cloud/user/account.h"
#include "platform/mainloop.h"

#include <map>

namespace linkage {
namespace {

using cloud::userToken;

struct Running {
    ~Running()
    {
        for (auto& next : waiting)
            platform::post(std::move(next));
    }
    std::vector<platform::Task> waiting;
};

}  // namespace

void takeTurn(const QString& subject, std::function<void(Turn)> work, std::function<void()> dropped)
{
    static std::map<QString, std::weak_ptr<Running>> turns;
    std::erase_if(turns, [](const auto& entry) { return entry.second.expired(); });
    const auto user = model::Login::atWork().user;  // whose login may be renewed meanwhile
    auto& place = turns[user + ' ' + subject];
    if (const auto running = place.lock()) {
        return running->waiting.push_back([=] {
            if (user == model::Login::atWork().user && !userToken().isEmpty())
                takeTurn(subject, work, dropped);
            else if (dropped)
                dropped();
        });
    }
    const auto turn = std::make_shared<Running>();
    place = turn;
    work(turn);
}

}  // namespace linkage
