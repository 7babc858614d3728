#include "linkage/ui/newmode.h"

#include "cloud/user/account.h"
#include "home/datacache.h"
#include "linkage/records.h"
#include "linkage/ui/rows.h"

namespace linkage {

using cloud::Answer;
using cloud::Found;
using cloud::Mode_Content;
using cloud::userSDK;
using cloud::userToken;
using home::KRDataCache;

namespace {

// The cloud may hand a command back in another form, so these aren't compared.
bool isSameScene(const Mode_Content& one, const Mode_Content& other)
{
    const auto isSameAction = [](const auto& a, const auto& b) {
        return home::isSameId(a.dest.ep_id, b.dest.ep_id) && a.dest.dp_id == b.dest.dp_id;
    };
    return one.desc == other.desc && std::ranges::equal(one.actions, other.actions, isSameAction);
}

}  // namespace

void NewMode::store(const Mode_Content& content, Stored done)
{
    if (lost_.isEmpty()) {
        for (const auto& mode : KRDataCache::sharedInstance().modes_named())
            earlier_ += mode.modeId.toInt();
        return build(content, done);
    }
    findLost([=, self = shared_from_this()](const std::optional<int>& modeId, const Answer& answer) {
        if (!modeId)
            return done(0, answer);
        if (*modeId == 0)
            return self->build(content, done);
        updateMode(content.desc, *modeId, content, [=](const Answer& rewritten) {
            if (!rewritten.isConfirmed() && !rewritten.isRefused())
                self->lost_ += content;
            done(rewritten.isConfirmed() ? *modeId : 0, rewritten);
        });
    });
}

void NewMode::build(const Mode_Content& content, const Stored& done)
{
    buildMode(content, [=, self = shared_from_this()](const Answer& answer) {
        const int modeId = answer.isConfirmed() ? int(platform::integerOf(answer.json["mode_id"])) : 0;
        if (modeId == 0 && !answer.isRefused())
            self->lost_ += content;
        done(modeId, answer);
    });
}

void NewMode::findLost(const Found<int>& done)
{
    KRDataCache::sharedInstance().modesNamed(
        [=, self = shared_from_this()](const std::optional<home::Modes>& modes, const Answer& answer) {
            if (!modes || answer.isStored)
                return done(std::nullopt, freshOnly(answer));
            QList<int> candidates;
            for (const auto& mode : *modes) {
                if (!self->earlier_.contains(mode.modeId.toInt()) &&
                    std::ranges::count(self->lost_, mode.desc, &Mode_Content::desc) > 0)
                    candidates += mode.modeId.toInt();
            }
            self->findAmong(candidates, done);
        });
}

// The name alone isn't enough: another phone may have made such a scene.
void NewMode::findAmong(QList<int> modeIds, const Found<int>& done)
{
    if (modeIds.isEmpty())
        return done(0, {});
    const int modeId = modeIds.takeLast();
    userSDK().query_mode(
        userToken(), modeId,
        [=, self = shared_from_this()](const std::optional<Mode_Content>& stored, const Answer& answer) {
            if (!stored || answer.isStored)
                done(std::nullopt, freshOnly(answer));
            else if (std::ranges::any_of(self->lost_, std::bind_front(isSameScene, *stored)))
                done(modeId, answer);
            else
                self->findAmong(modeIds, done);
        });
}

}  // namespace linkage
