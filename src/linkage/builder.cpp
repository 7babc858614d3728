#include "linkage/builder.h"

#include "cloud/user/account.h"

namespace linkage {

using cloud::Answer;
using cloud::userSDK;
using cloud::userToken;

namespace {

Draft draftOf(const Linkage& linkage)
{
    Draft draft{.rule = {.desc = linkage.desc, .trigger_mode = linkage.triggleMode != 0 ? "LT" : "ET"}};
    home::KRDeviceInfo point;
    point.appId = linkage.device->appId;
    point.setEpId(linkage.device->epId());
    if (linkage.alert) {
        draft.mode.alerts += linkage.alert->revertToSDKModel();
        point.desc = linkage.alert->message;
    }
    for (const auto& condition : linkage.conditions) {
        point.dpid = condition.dpID;
        point.dpCommand = condition.cmd;
        point.method = QStringList{"=", "<", ">"}.value(condition.method, "=");
        draft.rule.condition += conditionOf(point);
    }
    for (const auto& action : linkage.actions)
        draft.mode.actions.append({.cmd = action.cmd,
                                   .desc = linkage.device->alias(),
                                   .dest = {point.appId, point.epId(), action.dpID},
                                   .delayTime = action.delayTime.value_or(-1)});
    return draft;
}

}  // namespace

void LinkageAPI::createLinkage(const Linkage& linkage, Written done)
{
    const auto end = [done](Saved saved) {
        if (saved.modeId != 0)
            saved.answer.json = platform::joined(saved.answer.json.toObject(), {{"mode_id", saved.modeId}});
        if (done)
            done(saved);
    };
    if (linkage.device)
        save(draftOf(linkage), end);
    else
        platform::post([end] { end({}); });
}

void LinkageAPI::deleteLinkages(const QList<int>& ruleIds, Finished done)
{
    userSDK().del_rule_list(userToken(), ruleIds, [done](const Answer& answer) {
        if (done)
            done(answer.isConfirmed(), answer);
    });
}

void LinkageAPI::deleteLinkageByID(int ruleId, Finished done)
{
    deleteLinkages({ruleId}, std::move(done));
}

class AnnoLinkage::Run : public std::enable_shared_from_this<Run> {
public:
    Run(Linkage linkage, Ended done) : linkage_(std::move(linkage)), done_(std::move(done)) {}

    void nextCondition(qsizetype passes)
    {
        while (passes-- > 0 && currentIndex_ < linkage_.conditions.size())
            createWithCondition(linkage_.conditions[currentIndex_++]);
        if (open_ == 0)
            end();
    }

    void cancel()
    {
        failed_ = true;
        if (open_ == 0)
            end();
    }

private:
    void createWithCondition(const LKCondition& condition)
    {
        auto single = linkage_;
        single.conditions = {condition};
        ++open_;
        LinkageAPI::createLinkage(single, [this, self = shared_from_this()](const Saved& saved) {
            --open_;
            failed_ |= !saved.ok;
            if (saved.ok && saved.ruleId != 0)
                made_.append({.rule_id = saved.ruleId, .modes = {{saved.modeId, hiddenModeDesc}}});
            nextCondition(failed_ ? 0 : 1);
        });
    }

    void end()
    {
        const auto tell = [done = std::exchange(done_, {}), ok = !failed_] {
            if (done)
                done(ok);
        };
        if (failed_ && !made_.isEmpty())
            deleteRules(std::exchange(made_, {}), [tell](bool, const Answer&) { tell(); });
        else
            tell();
    }

    const Linkage linkage_;
    Ended done_;
    Rules made_;
    qsizetype currentIndex_ = 0;
    int open_ = 0;  // conditions whose rule is being created
    bool failed_ = false;
};

void AnnoLinkage::createSerial(Ended done)
{
    const auto run = run_ = std::make_shared<Run>(*this, std::move(done));
    run->nextCondition(1);
}

void AnnoLinkage::createConcurrent(Ended done)
{
    const auto run = run_ = std::make_shared<Run>(*this, std::move(done));
    run->nextCondition(conditions.size());
}

void AnnoLinkage::deleteAnonLinkages()
{
    if (const auto run = std::exchange(run_, nullptr))
        run->cancel();
}

void LKCreater::createNamed(Linkage linkage, Written done)
{
    linkage.triggleMode = 1;
    LinkageAPI::createLinkage(linkage, std::move(done));
}

void LKCreater::createAnnomity(const Linkage& linkage, AnnoLinkage::Ended done)
{
    AnnoLinkage(linkage).createSerial(std::move(done));
}

}  // namespace linkage
