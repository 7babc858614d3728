/*
 * Brings phones and cameras together, directly or over a relay. The servers look up the camera
 * that a message names, tell the asker how it stands, and if it is online set both sides going
 * towards each other. For the relay way, offerRelay first opens a port with a magic word of its
 * own; a server then passes that port's address and word to the camera, and the port joins the two
 * ends that show the word.
 */
#include "simulator/cameras/rendezvous.h"

#include "simulator/cameras/camera.h"
#include "simulator/network.h"

namespace simulator {

using namespace p2p;

namespace {

constexpr std::uint16_t relayPort = 32110;
constexpr size_t meetingsKept = 64;
constexpr size_t relaysListed = 8;  // the eighth is a phone's last resort; here all are the same

}  // namespace

Rendezvous::Rendezvous(Line& line, const std::vector<std::unique_ptr<Camera>>& cameras)
    : line_(line),
      cameras_(cameras),
      relay_(line, {hostOf(relayAddress), relayPort}, std::bind_front(&Rendezvous::offerRelay, this))
{
    // The listener looks its port up by index with each message, because the port doesn't exist
    // yet when the listener is made.
    for (size_t i = 0; i < servers_.size(); ++i)
        servers_[i] = std::make_unique<LinkPort>(
            line, Address{hostOf(rendezvousAddresses[i]), serverPort},
            [this, i](const Message& message, Address from) { serve(*servers_[i], message, from); });
}

Camera* Rendezvous::cameraWith(const st_P2P_DeviceId& id) const
{
    const auto found = std::ranges::find(cameras_, id, &Camera::id);
    return found == cameras_.end() ? nullptr : found->get();
}

RequestResult Rendezvous::resultFor(const st_P2P_DeviceId& id) const
{
    if (const auto* camera = cameraWith(id))
        return camera->hub().online ? DeviceOnline : DeviceOffline;
    const auto hasPrefix = [&id](const auto& camera) { return camera->id().Prefix == id.Prefix; };
    // An unknown id counts as UnknownId if some camera shares its prefix, else as UnknownPrefix.
    return std::ranges::any_of(cameras_, hasPrefix) ? UnknownId : UnknownPrefix;
}

void Rendezvous::serve(LinkPort& server, const Message& message, Address from)
{
    const auto result = resultFor(message.id);
    // Stays null for a camera that is offline, so the asker then gets the result but no address,
    // and the camera hears nothing.
    auto* camera = result == DeviceOnline ? cameraWith(message.id) : nullptr;
    switch (message.type) {
        case MSG_HELLO:
            return server.send({.type = MSG_HELLO_ACK, .address = from}, from);
        case MSG_P2P_REQ:
            server.send({.type = MSG_P2P_REQ_ACK, .result = result}, from);
            if (camera) {
                // Both sides are given the other's address, so that each can send to the other.
                camera->punchTowards(from);
                server.send({.type = MSG_PUNCH_TO, .address = camera->address()}, from);
            }
            return;
        case MSG_LIST_REQ1:
            return server.send({.type = MSG_LIST_REQ_ACK, .relays = {relaysListed, relay_.address()}}, from);
        case MSG_RLY_REQ:
            server.send({.type = MSG_RLY_REQ_ACK, .result = result}, from);
            if (camera) {
                // The address and word are those the asker sent; camera and asker get the same
                // pair and so meet at one port.
                camera->joinRelay(message.address, message.magicWord);
                server.send({.type = MSG_RLY_TO, .address = message.address, .magicWord = message.magicWord},
                            from);
            }
            return;
        default:
            return;
    }
}

void Rendezvous::offerRelay(const Message& message, Address from)
{
    if (message.type == MSG_RLY_HELLO)
        relay_.send({MSG_RLY_HELLO_ACK}, from);
    if (message.type != MSG_RLY_PORT)
        return;
    // Words count up and the map is sorted by them, so the first entry is the oldest meeting. The
    // 65th closes the first, even if it is still in use.
    if (meetings_.size() >= meetingsKept)
        meetings_.erase(meetings_.begin());
    const auto port = openMeeting(++lastWord_).address().port;
    relay_.send({.type = MSG_RLY_PORT_ACK, .magicWord = lastWord_, .relayPort = port}, from);
}

LinkPort& Rendezvous::openMeeting(std::uint32_t magicWord)
{
    // The meeting lives inside the port's listener and goes when the port is erased. Its port is
    // found by the word, as it is made only after the listener.
    const auto join = [this, magicWord, meeting = Meeting()](const Message& message, Address from) mutable {
        auto& port = *meetings_.at(magicWord);
        auto& [phone, camera] = meeting.ends;
        const bool shows = message.type == MSG_RLY_PKT;
        // The role is an index into the two ends, so it must be checked before it is used.
        if (shows && message.magicWord == magicWord && message.role < meeting.ends.size()) {
            meeting.ends[message.role] = from;
            meeting.id = message.id;
        }
        // Nothing passes until both ends have shown themselves, nor from a third address.
        if (!phone.host || !camera.host || (from != phone && from != camera))
            return;
        if (!shows)
            return port.send(message, from == phone ? camera : phone);
        // An end that shows the word again makes both get MSG_RLY_RDY again, which helps if the
        // first was lost.
        for (const auto end : {camera, phone})
            port.send({.type = MSG_RLY_RDY, .id = meeting.id}, end);
    };
    // No port is named, so the system picks a free one; offerRelay reads it back from the port's
    // address.
    return *(meetings_[magicWord] = std::make_unique<LinkPort>(line_, Address{relay_.address().host}, join));
}

}  // namespace simulator
