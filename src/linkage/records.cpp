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
using platform::answered;
using platform::Flow;

// The user's saves of one record, kept while any is under way or the record is being rewritten. New records
// have no id yet, so they share one of these.
struct Saves {
    int begun = 0, underWay = 0;
    Write last{};  // the last one that the cloud has confirmed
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

platform::Answered<platform::Task> saved(const std::shared_ptr<Saves>& saves)
{
    return answered([=](platform::Task done) { whenSaved(*saves, done); });
}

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

Flow<bool> rewrite(Kind kind, int id, std::function<Flow<Looked>()> look)
{
    const auto saves = savesOf(kind, id);
    Looked looked;
    for (int begun = -1; begun != saves->begun;) {  // read again after a save
        co_await saved(saves);
        begun = saves->begun;
        looked = co_await look();
    }
    if (!looked.ok || !looked.write)
        co_return looked.ok;
    // If the user has saved while this write was under way, nobody knows which of the two the cloud took
    // last. So the user's is sent again.
    for (auto write = looked.write;; write = saves->last) {
        saves->last = {};
        const int begun = saves->begun;
        const auto answer = co_await answered(write);
        if (begun != saves->begun)
            co_await saved(saves);
        if (begun == saves->begun || !saves->last)
            co_return answer.isConfirmed();
    }
}

void whenBuilt(platform::Task then)
{
    whenSaved(*savesOf({}), std::move(then));
}

}  // namespace linkage
