#pragma once

#include "simulator/cameras/camera.h"
#include "simulator/cameras/rendezvous.h"

namespace simulator {

// The cameras of the home with all that their maker runs for them: servers, relay and firmware service.
class Cameras {
public:
    explicit Cameras(Simulator& home);

    // Makes a camera of a hub that has joined the home. It gets an id of its own, which its end point tells.
    Camera& add(Hub& hub);

    const QJsonObject& data() const { return data_; }  // cameras.json
    Line& line() { return line_; }
    bool phoneIsAway() const;
    bool relayIsForced() const { return relayIsForced_; }
    QJsonObject firmware() const;  // as the service offers it; empty while it has none

private:
    Camera& add(Hub& hub, const QJsonObject& entry);
    void serveFirmware();
    void addControls();
    void onCamera(const QString& name, std::function<QJsonValue(Camera&, const QJsonObject&)> operation);

    Simulator& home_;
    const QJsonObject data_;
    Line line_;
    std::vector<std::unique_ptr<Camera>> cameras_;
    Rendezvous rendezvous_;
    LinkPort search_;
    bool relayIsForced_ = false;
    QString newestFirmware_;
    QJsonArray firmwareQuestions_;
};

}  // namespace simulator
