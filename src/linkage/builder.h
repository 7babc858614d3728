// No page of the application uses this: linkages are written by linkage/writer.h and rulemodemanager.h.
#pragma once

#include "linkage/writer.h"

// A linkage on one end point, put together piece by piece and sent whole or condition by condition.
namespace linkage {

struct LKCondition {
    enum Method { Equal, Less, Greater };

    QString cmd{};
    int dpID = 0;
    int method = Equal;

    static LKCondition conditionWithCmd(const QString& cmd, int dpID, int method = Equal)
    {
        return {cmd, dpID, method};
    }
};

struct LKAction {
    QString cmd{};
    int dpID = 0;
    std::optional<double> delayTime = -1;

    static LKAction actionWithCmd(const QString& cmd, int dpID, std::optional<double> delayTime = {})
    {
        return {cmd, dpID, delayTime};
    }
};

struct LKAlert {
    QString message{};
    int type = 2;
    QString sound = "default";
    QJsonObject extras = epInfosExtras(nullptr);

    static LKAlert alertWithMessage(const QString& message, const QString& sound,
                                    const home::EPDevice* device = nullptr)
    {
        return {.message = message, .sound = sound, .extras = epInfosExtras(device)};
    }
    cloud::Mode_Content_Alert revertToSDKModel() const { return {message, type, sound, extras}; }
};

struct Linkage {
    std::shared_ptr<const home::EPDevice> device{};
    std::optional<LKAlert> alert{};
    QList<LKCondition> conditions{};
    QList<LKAction> actions{};
    int triggleMode = 0;  // 0: when the conditions come true; else with every report that meets them
    QString desc{};

    static Linkage linkageWithDevice(std::shared_ptr<const home::EPDevice> device)
    {
        return {.device = std::move(device)};
    }
    void addCondition(const LKCondition& condition) { conditions += condition; }
    void addAction(const LKAction& action) { actions += action; }
};

struct NamedLinkage {
    QList<LKAction> actions{};
    QList<LKAlert> alerts{};
};

namespace LinkageAPI {
// The answer's JSON has "mode_id" beside what the cloud said of the rule. Fails without a device.
void createLinkage(const Linkage& linkage, Written done);
// Only the rules: their modes stay.
void deleteLinkages(const QList<int>& ruleIds, Finished done);
void deleteLinkageByID(int ruleId, Finished done);
}  // namespace LinkageAPI

// Creates a rule and a mode for each condition. If one fails, all are deleted. A run goes on without this
// object.
class AnnoLinkage : public Linkage {
public:
    using Ended = std::function<void(bool ok)>;
    explicit AnnoLinkage(Linkage linkage = {}) : Linkage(std::move(linkage)) {}

    void createSerial(Ended done = {});
    void createConcurrent(Ended done = {});
    // Deletes what the last run has made; one that is still going fails.
    void deleteAnonLinkages();
    void cancel() { deleteAnonLinkages(); }
    void resetParams() { run_.reset(); }  // what the last run has made stays for good

private:
    class Run;
    std::shared_ptr<Run> run_;
};

namespace LKCreater {
void createNamed(Linkage linkage, Written done);
void createAnnomity(const Linkage& linkage, AnnoLinkage::Ended done);
}  // namespace LKCreater

}  // namespace linkage
