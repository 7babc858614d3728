#include "linkage/records.h"

#include "cloud/user/account.h"
#include "linkage/newhubs.h"

#include <map>

namespace linkage {
namespace {

using cloud::Answer;
using cloud::Done;
using cloud::userSDK;
using cloud::userToken;

// What the user does to a record while somebody writes it. All new ones are one.
struct Saves {
    int begun = 0, underWay = 0;
    Write last{};  // that the cloud has taken
    std::vector<platform::Task> waiting{};
};

std::shared_ptr<Saves> savesOf(std::optional<Kind> kind, int id = 0)
{
    static std::map<std::pair<std::optional<Kind>, int>, std::weak_ptr<Saves>> all;
    std::erase_if(all, [](const auto& entry) { return entry.second.expired(); });
    auto& place = all[{kind, id}];
    auto saves = place.lock();
    if (!saves)
        place = saves = std::make_shared<Saves>();
    return saves;
}

void whenSaved(Saves& saves, platform::Task then)
{
    if (saves.underWay == 0)
        return then();
    saves.waiting.push_back([then = std::move(then), login = model::Login::atWork()] {
        const model::Login::Work work(login);
        then();
    });
}

void save(const std::shared_ptr<Saves>& saves, const Write& write, const Done& done)
{
    ++saves->begun;
    ++saves->underWay;
    write([=](const Answer& answer) {
        if (answer.isConfirmed())
            saves->last = write;
        if (--saves->underWay == 0)
            for (const auto& next : std::exchange(saves->waiting, {}))
                next();
        done(answer);
    });
}

template <class Content>
Content withPresentHubs(Content content)
{
    replaceHubs(content, movedDevices());
    return content;
}

class Rewriting : public std::enable_shared_from_this<Rewriting> {
public:
    Rewriting(std::shared_ptr<Saves> saves, std::function<void(Looked)> look, std::function<void(bool)> done)
        : saves_(std::move(saves)), look_(std::move(look)), done_(std::move(done))
    {
    }

    void start()
    {
        whenSaved(*saves_, [this, self = shared_from_this()] {
            look_([this, self, begun = saves_->begun](bool ok, const Write& send) {
                if (saves_->begun != begun)
                    start();  // what was read may be from before
                else if (ok && send)
                    write(send);
                else
                    done_(ok);
            });
        });
    }

private:
    // Of two requests that were on their way together, nobody knows which came last: the user's comes again.
    void write(const Write& send)
    {
        saves_->last = {};
        send([this, self = shared_from_this(), begun = saves_->begun](const Answer& answer) {
            if (saves_->begun == begun)
                return done_(answer.isConfirmed());
            whenSaved(*saves_, [this, self, ok = answer.isConfirmed()] {
                if (const auto last = saves_->last)
                    write(last);
                else
                    done_(ok);
            });
        });
    }

    const std::shared_ptr<Saves> saves_;
    const std::function<void(Looked)> look_;
    const std::function<void(bool)> done_;
};

}  // namespace

void buildRule(const QString& source, const cloud::Rule_Content& rule, Done done)
{
    const auto write = [source, rule = withPresentHubs(rule)](const Done& written) {
        userSDK().build_rule(userToken(), source, rule, written);
    };
    save(savesOf({}), write, done);
}

void updateRule(int ruleId, const cloud::Rule_Content& rule, Done done)
{
    const auto write = [ruleId, rule = withPresentHubs(rule)](const Done& written) {
        userSDK().update_rule(userToken(), ruleId, rule, written);
    };
    save(savesOf(Kind::Rule, ruleId), write, done);
}

void buildMode(const cloud::Mode_Content& mode, Done done)
{
    const auto write = [mode = withPresentHubs(mode)](const Done& written) {
        userSDK().build_mode(userToken(), mode, written);
    };
    save(savesOf({}), write, done);
}

void updateMode(const QString& desc, int modeId, const cloud::Mode_Content& mode, Done done)
{
    const auto write = [desc, modeId, mode = withPresentHubs(mode)](const Done& written) {
        userSDK().mode_modify(userToken(), desc, modeId, mode, written);
    };
    save(savesOf(Kind::Mode, modeId), write, done);
}

void rewrite(Kind kind, int id, std::function<void(Looked looked)> look, std::function<void(bool ok)> done)
{
    std::make_shared<Rewriting>(savesOf(kind, id), std::move(look), std::move(done))->start();
}

void whenBuilt(platform::Task then)
{
    whenSaved(*savesOf({}), std::move(then));
}

}  // namespace linkage
