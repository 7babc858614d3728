/*
 * Supplies the names of pages, and what is needed to open them, from three sources. The class list
 * is read out of the application's source text, the arguments come from the devices and hubs in
 * the data cache, and the flow pages from the flows' own definitions. The cache has to be filled
 * before furtherPages() is called, since a page whose hub or device isn't found there is left out.
 */
#include "stranger/pagelist.h"

#include "adding/steps/configprocessmgr.h"
#include "gateway/models.h"
#include "home/datacache.h"
#include "ir/remotes/irdevicecontroller.h"
#include "mall/hotmallvc.h"

#include <QDirIterator>
#include <QFile>
#include <QMultiHash>
#include <QRegularExpression>

namespace stranger {
namespace {

using adding::Flow;

void forEachStep(const std::function<void(Flow, const adding::FlowDefinition::Step&)>& visit)
{
    // Counts through the enumeration, so its values must run from 0 without gaps and
    // DrevoConfigMgr must stay the last; a flow added behind it would not be visited.
    for (int flow = 0; flow <= int(Flow::DrevoConfigMgr); ++flow) {
        for (const auto& step : adding::definitionOf(Flow(flow)).steps)
            visit(Flow(flow), step);
    }
}

}  // namespace

QStringList pageClasses()
{
    // Captures the class and its first base, which must be public, without namespaces: "class
    // HotMallVC final : public ui::Controller" gives HotMallVC under Controller.
    const QRegularExpression declaration(R"(\bclass (\w+)(?: final)?\s*:\s*public (?:\w+::)*(\w+))");
    QMultiHash<QString, QString> derived;
    for (QDirIterator files(ROOMS_FOLDER, {"*.h", "*.cpp"}, QDir::Files, QDirIterator::Subdirectories);
         files.hasNext();) {
        QFile file(files.next());
        // Of the ui folder only the pages count; classes declared elsewhere in it are not entered.
        if (file.fileName().startsWith(ROOMS_FOLDER "/ui/") && !file.fileName().contains("/ui/pages/"))
            continue;
        file.open(QIODevice::ReadOnly);
        for (const auto& match : declaration.globalMatch(QString::fromUtf8(file.readAll())))
            derived.insert(match.captured(2), match.captured(1));
    }
    QStringList pages;
    // Walks down from the two bases. A name that others derive from is replaced by those, so with
    // B derived from A and A from Controller, only B is listed.
    for (QStringList open{"Controller", "TabController"}; !open.isEmpty();) {
        const auto name = open.takeLast();
        open += derived.values(name);
        if (!derived.contains(name))
            pages += name;
    }
    pages.sort();
    return pages;
}

QMap<QString, std::any> furtherPages()
{
    const auto& cache = home::KRDataCache::sharedInstance();
    // std::any gives back only the exact type that was put in, here an int, a bool or an Argument,
    // so each value must have the type its page asks for. Empty braces mean no argument.
    QMap<QString, std::any> pages{
        {"CCConfigCameraVC", 10090003},
        {"HotMallVC", mall::HotMallVC::Argument{nullptr, 0}},
        {"KRDeviceUpdateVC", {}},
        {"KRGuideHelloVC", {}},
        {"PrepareGatewayVC", {}},
        {"SLLinkageListVC", true},  // as the bought service opens it, with the editor
        {"ZuvoMiniGWStep1VC", {}}};
    if (const auto hub = cache.zuvoWithGwId("A0B1C2D30001"))
        pages.insert({{"MyZuvoEditVC", hub}, {"OneKeyWaitingVC", hub->gwId}});
    if (const auto socket = cache.getDeviceWithEpId("00124b0000000009")) {
        for (const auto* name : {"EPEditVC", "HeaterVC", "KRDeviceVC", "KRDevSettingVC"})
            pages[name] = socket;
    }
    if (const auto shaker = cache.getDeviceWithEpId("00124b000000000f")) {
        pages.insert({{"KickQuiltVC", shaker},
                      {"ShakeCounterVC", shaker},
                      {"MultiHotShakerVC", home::Devices{shaker, shaker}}});
    }
    if (const auto transmitter = cache.getDeviceWithEpId("00124b000000000c")) {
        const auto remote = [&](const QString& type, const QString& codes) {
            return ir::IRDeviceController::Remote{
                transmitter, {.type = type, .brand = "青岚", .protocol = codes, .epid = transmitter->epId()}};
        };
        pages.insert({{"IRTelevisionVC", remote("电视", "2010001")},
                      {"IRAirConditionerVC", remote("空调", "3010103")},
                      {"IRSetTopBoxVC", remote("机顶盒", "01020001")}});
    }
    return pages;
}

QStringList flowSteps()
{
    QStringList names;
    forEachStep([&](Flow, const auto& step) { names += step.page; });
    // The first mention counts, as in openFlowStep(), which takes the first flow that has the
    // page.
    names.removeDuplicates();
    return names;
}

void openFlowStep(const QString& name, ui::Controller& from)
{
    const auto found = std::make_shared<Gateway>();
    found->gwId = "A0B1C2D30001";
    found->gwAppId = "5d1f0a6c7b2e4f01";
    std::shared_ptr<adding::ConfigProcessMgr> flow;
    forEachStep([&](Flow kind, const auto& step) {
        if (flow || name != step.page)
            return;
        flow = adding::ConfigProcessMgr::startConfig(kind, from);
        // A sub-step is reached through the step before it: the flow goes to that one's role, then
        // one sub-step on. This needs the steps to lie side by side in memory, the visitor to get
        // a reference and no copy, and no flow to begin with a sub-step.
        flow->stepToItem(step.isSubStep ? std::prev(&step)->role : step.role, found);
        if (step.isSubStep)
            flow->subStepNext();
    });
}

}  // namespace stranger
