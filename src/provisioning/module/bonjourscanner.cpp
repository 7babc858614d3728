#include "provisioning/module/bonjourscanner.h"

#include "platform/notifications.h"
#include "platform/preferences.h"
#include "provisioning/trace.h"

namespace provisioning {
namespace {

bool passes(const QString& id, const QString& preference)
{
    const auto wanted = platform::preferences().text(preference);
    return wanted.isEmpty() || wanted == id;
}

}  // namespace

BonjourScanner::BonjourScanner()
{
    valid_ = platform::observe(pingDeviceOK, [this](const platform::Notice& notice) {
        onGetValid(std::any_cast<Record>(notice.object));
    });
    invalid_ = platform::observe(pingDeviceFailed, [this](const platform::Notice& notice) {
        onGetInvalid(std::any_cast<Record>(notice.object));
    });
}

void BonjourScanner::onGetValid(const Record& record)
{
    if (serviceBrowser_ && !isForOmniResult_ && resolved_.contains(record))
        platform::notify(bonjourScannedADevice, record);
}

void BonjourScanner::onGetInvalid(const Record& record)
{
    if (resolved_.removeAll(record) > 0)
        missed_ << record->name;
}

void BonjourScanner::scan(bool forOmniResult)
{
    trace("Start Scan...", Tag::Bonjour);
    isForOmniResult_ = forOmniResult;
    scanned_.clear();
    const platform::BonjourBrowser::Listener listener{
        .found =
            [this](const QString& name) {
                trace(QStringLiteral("Find a service [%1] to resolve.").arg(name), Tag::Bonjour);
                scanned_ << name;
                serviceBrowser_->resolve(name);
            },
        .announced =
            [this](const QString& name) {
                if (missed_.removeAll(name) > 0 && scanned_.contains(name))
                    serviceBrowser_->resolve(name);
            },
        .removed =
            [this](const QString& name) {
                trace("Remove a found service.", Tag::Bonjour);
                scanned_.removeAll(name);
            },
        .resolved = [this](const auto& service) { netServiceDidResolveAddress(service); },
        .notResolved =
            [this](const QString& name, const QString& error) {
                trace("Resolve a service err " + error, Tag::Bonjour);
                if (scanned_.contains(name))
                    serviceBrowser_->resolve(name);
            }};
    serviceBrowser_.reset();
    serviceBrowser_ = std::make_unique<platform::BonjourBrowser>("_zedavar._tcp", "local", listener);
}

void BonjourScanner::resetScanner()
{
    scanned_.clear();
    missed_.clear();
    resolved_.clear();
}

void BonjourScanner::createFakeDevices()
{
    for (int i = 0; i < 5; ++i)
        platform::notify(bonjourScannedADevice, NetServiceInfo::createRandomOne());
}

void BonjourScanner::netServiceDidResolveAddress(const platform::BonjourService& service)
{
    if (!serviceBrowser_)
        return;
    if (isForOmniResult_)
        return dealWithOmniResult(service);
    if (!service.name.contains('@'))
        return;
    const auto record = std::make_shared<NetServiceInfo>();
    record->name = service.name;
    record->type = service.type + service.domain;
    record->domain = service.hostName + ':' + QString::number(service.port);
    record->macAddress = convertStringToMACAddress(service.name.section('@', 1, 1));
    record->address = service.address.toString();
    record->sVersion = service.text["version"];
    record->vid = service.text["sw_vid"];
    record->pid = service.text["sw_pid"];
    record->typeName = typeNameOf(record->vid, record->pid);
    record->lanIP = service.text["lan_ip"];
    record->omniResult = service.text["omi_result"];

    const auto novelty = checkIfDuplicated(record);
    if (novelty == Known)
        return trace("Get depulicated service mac=" + record->macAddress, Tag::Bonjour);
    if (!passes(record->vid, "VendorID") || !passes(record->pid, "ProductID"))
        return;
    trace("Get one -> " + record->description(), Tag::Bonjour);
    if (novelty == New)
        resolved_ << record;
    record->startPing();
}

BonjourScanner::Novelty BonjourScanner::checkIfDuplicated(const Record& record)
{
    const auto known = std::ranges::find(resolved_, record->macAddress, &NetServiceInfo::macAddress);
    if (known == resolved_.end())
        return New;
    if ((*known)->sVersion == record->sVersion)
        return Known;
    platform::notify(bonjourRemoveDevice, std::exchange(*known, record));
    return Renewed;
}

void BonjourScanner::dealWithOmniResult(const platform::BonjourService& service)
{
    const auto first = resolved_.value(0);
    if (first && first->name == service.name && platform::integerOf(service.text["omi_result"]) == 2)
        platform::notify(bonjourGetOmniResult, first);
}

}  // namespace provisioning
