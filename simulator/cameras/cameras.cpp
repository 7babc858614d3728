/*
 * Builds the home's cameras from cameras.json and lets web requests and control calls reach them.
 * The constructor ties each entry to a hub, then registers the firmware route and the calls; after
 * that the work is done in those callbacks. They share the list of cameras, the line and the
 * newest firmware version, so a call that changes one of these affects what later requests get.
 * Calls about a single camera go through onCamera, which picks it and answers.
 */
#include "simulator/cameras/cameras.h"

#include "platform/json.h"
#include "simulator/network.h"
#include "simulator/peers/whereabouts.h"
#include "simulator/simulator.h"

#include <QtEndian>

namespace simulator {

namespace {

constexpr int alarmCode = 0x6040;

// One word, or with a sensor's name the whole record.
QByteArray alarmOf(const QJsonObject& call)
{
    // The name starts at byte 20 and is cut to 75 bytes, so it ends at byte 94 at the latest and
    // the record's last byte stays zero.
    QByteArray body(call.contains("sensor") ? 96 : 4, '\0');
    qToLittleEndian(quint32(call["value"].toInt(1)), body.data());
    if (const auto name = call["sensor"].toString().toUtf8().left(75); !name.isEmpty())
        body.replace(20, name.size(), name);
    return body;
}

struct CameraPeer : Peer {
    explicit CameraPeer(Simulator& home) { home.shared<Cameras>(); }
};

const AddPeer<CameraPeer> cameras;

}  // namespace

// The members are initialized in the order of their declaration, which matters here: rendezvous_
// and search_ refer to line_ and cameras_, and newestFirmware_ is read from data_. The list is
// still empty then; rendezvous_ keeps a reference to it and so finds cameras that are added later.
Cameras::Cameras(Simulator& home)
    : home_(home),
      data_(dataObject("cameras.json")),
      rendezvous_(line_, cameras_),
      search_(line_, {0, p2p::lanSearchPort},
              [this](const p2p::Message& message, p2p::Address from) {
                  for (const auto& camera : cameras_)
                      if (message.type == p2p::MSG_LAN_BROADCAST)
                          camera->hearSearch(from);
              }),
      newestFirmware_(data_["newestFirmware"].toString())
{
    for (const auto& entry : data_["cameras"].toArray()) {
        auto* hub = home.shared<Household>().hubWithId(entry[u"hub"].toString());
        if (!hub)
            qFatal("cameras.json names a hub that the home doesn't have");
        add(*hub, entry.toObject());
    }
    serveFirmware();
    addControls();
}

Camera& Cameras::add(Hub& hub)
{
    // Counts the cameras of cameras.json too: with two present, the new one is HOMECAM-3-NEWLY.
    return add(hub, {{"did", QStringLiteral("HOMECAM-%1-NEWLY").arg(cameras_.size() + 1)}});
}

Camera& Cameras::add(Hub& hub, const QJsonObject& entry)
{
    // The list holds pointers, so a Camera stays where it is, and references to it stay good, when
    // the list grows.
    return *cameras_.emplace_back(std::make_unique<Camera>(home_, *this, hub, entry));
}

bool Cameras::phoneIsAway() const
{
    return home_.shared<Whereabouts>().away;
}

QJsonObject Cameras::firmware() const
{
    // The empty object makes the web service answer 404 and a camera refuse to download.
    if (newestFirmware_.isEmpty())
        return {};
    return {{"name", newestFirmware_},
            {"download_server", cloudAddress},
            {"download_file", "/camera/files/" + newestFirmware_ + ".bin"}};
}

// /camera/firmware/VERSION/cn
void Cameras::serveFirmware()
{
    home_.https().on("/camera/firmware/", [this](const WebRequest& request, const WebCaller& caller) {
        // Of "/camera/firmware/1.2/cn" this keeps "1.2". Questions that get a 404 are recorded as
        // well.
        firmwareQuestions_.append(request.path.section('/', 3, -2));
        const bool found = request.path.endsWith("/cn") && !firmware().isEmpty();
        caller.answer(
            {.body = found ? platform::writeJson(firmware()) : QByteArray(), .status = found ? 200 : 404});
    });
}

// Calls that name a camera as a device, or by "did"; without a name they mean the first.
void Cameras::onCamera(const QString& name, std::function<QJsonValue(Camera&, const QJsonObject&)> operation)
{
    // Either a fitting hub or a fitting "did" is enough, and the first such camera gets the call.
    // Returning from the loop keeps it to one answer per call; the fault is also what an unnamed
    // call gets while there are no cameras.
    home_.control().onLater(name, [this, operation](const QJsonObject& call, const Control::Answer& answer) {
        const bool named = call.contains("hub") || call.contains("did") || call.contains("device");
        for (const auto& camera : cameras_)
            if (!named || call["hub"] == camera->hub().id ||
                p2p::st_P2P_DeviceId::fromText(call["did"].toString().toStdString()) == camera->id())
                return answer(operation(*camera, call));
        answer.fault("There is no such camera");
    });
}

void Cameras::addControls()
{
    onCamera("camera", [](Camera& camera, const QJsonObject& call) {
        camera.steer(call);
        return camera.state();
    });
    onCamera("cameraRequests", [](Camera& camera, const QJsonObject&) { return camera.takeRequests(); });
    onCamera("cameraAlarm", [](Camera& camera, const QJsonObject& call) {
        for (auto* viewer : camera.viewers())
            viewer->tell(Viewer::Alarms, alarmCode, alarmOf(call));
        return int(camera.viewers().size());
    });
    onCamera("cameraSends", [](Camera& camera, const QJsonObject& call) {
        // The hex digits come first, then the zeros: "0102" with 3 zeros gives 01 02 00 00 00.
        const auto bytes =
            QByteArray::fromHex(call["hex"].toString().toLatin1()) + QByteArray(call["zeros"].toInt(), '\0');
        for (auto* viewer : camera.viewers())
            viewer->end().streams().write(std::clamp(call["channel"].toInt(), 0, p2p::channelCount - 1),
                                          bytes);
        return int(camera.viewers().size());
    });
    onCamera("cameraCloses", [](Camera& camera, const QJsonObject&) {
        camera.closeSessions();
        return true;
    });
    home_.control().on("forceRelay", [this](const QJsonObject& call) {
        return relayIsForced_ = call["forced"].toBool(true);
    });
    home_.control().on("cameraLine", [this](const QJsonObject& call) {
        // A value that is left out becomes 0, so each call replaces all four faults and an empty
        // one ends them.
        line_.set({platform::Ms(call["delay"].toInt()), call["loss"].toDouble(), call["doubling"].toDouble(),
                   call["reordering"].toDouble()});
        return true;
    });
    home_.control().on("cameraFirmware", [this](const QJsonObject& call) {
        // Without a version the present one stays. The answer hands over the questions gathered
        // since the last such call and empties the list.
        newestFirmware_ = call["version"].toString(newestFirmware_);
        return std::exchange(firmwareQuestions_, {});
    });
}

}  // namespace simulator
