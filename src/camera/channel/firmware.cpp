#include "camera/channel/firmware.h"

#include "cloud/data/jsonrequest.h"
#include "model/paths.h"
#include "platform/json.h"
#include "platform/settings.h"

namespace camera {
namespace {

using namespace std::chrono_literals;

// The text with every run of digits so padded that plain comparing orders it by its number.
QString comparable(const QString& version, qsizetype digits)
{
    static const QRegularExpression piece("([0-9]+)|[^0-9]+");
    QString text;
    for (const auto& match : piece.globalMatch(version))
        text += match.captured().rightJustified(match.hasCaptured(1) ? digits : 0, '0');
    return text;
}

}  // namespace

bool Firmware::isNewerThan(const QString& version) const
{
    constexpr qsizetype longest = 128;  // far more than a camera can tell
    return comparable(name.left(longest), longest) > comparable(version.left(longest), longest);
}

void fetchNewestFirmware(const QString& sysVer, std::function<void(const std::optional<Firmware>&)> done)
{
    if (sysVer == "." || sysVer == "..")  // no escape keeps these from leading elsewhere
        return platform::post([done] { done({}); });
    const QString path = "firmware/" + QString::fromLatin1(platform::percentEncoded(sysVer)) + "/cn";
    const auto url = model::appendSubPath(platform::settingText("camera.firmware"), path);
    cloud::KRJsonRequest::jsonFromPath(url, [done = std::move(done)](bool ok, const QJsonValue& json) {
        using platform::textOf;
        if (!ok || !json.isObject())
            return done({});
        done(Firmware{textOf(json["name"]), textOf(json["download_server"]), textOf(json["download_file"])});
    });
}

void KRCameraPublic::newVersion(std::function<void(bool)> retBlock)
{
    waiting_.push_back(std::move(retBlock));
    if (waiting_.size() > 1)
        return;
    const auto giveUp = [self = shared_from_this()] { self->answer(false); };
    firmware_.reset();
    if (getCameraStatus())
        silence_ = platform::after(this, 10s, giveUp);
    else
        platform::post(giveUp);
}

bool KRCameraPublic::getCameraStatus()
{
    return m_P2PChannelMgt && m_P2PChannelMgt->SetStatusDelegate(cameraID, this) &&
           m_P2PChannelMgt->SetSystemParams(cameraID, getStatus);
}

void KRCameraPublic::P2PCameraStatusSysver(const QString& sysver, const QString&, const QString&)
{
    if (!platform::isWaiting(silence_))
        return;
    fetchNewestFirmware(sysver, [self = shared_from_this(), sysver](const std::optional<Firmware>& newest) {
        self->firmware_ = newest;
        self->answer(newest && newest->isNewerThan(sysver));
    });
    platform::cancel(silence_);
}

void KRCameraPublic::answer(bool isNewer)
{
    for (const auto& retBlock : std::exchange(waiting_, {})) {
        if (retBlock)
            retBlock(isNewer);
    }
}

}  // namespace camera
