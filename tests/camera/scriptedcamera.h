#pragma once

#include "camera/channel/circlebuf.h"
#include "camera/channel/words.h"
#include "camera/p2p/session.h"

namespace testing_support {

// A camera on the home network that says only what it is told to, byte for byte, and nonsense too.
class ScriptedCamera {
public:
    static constexpr auto did = "TEST-000123-ABCDE";
    enum Lane { commands, live, sound, talk, card, alarms };

    ScriptedCamera() : door_(p2p::Socket::open(p2p::lanSearchPort))
    {
        doorman_ = std::jthread([this](std::stop_token stop) {
            const std::stop_callback wake(stop, [this] { door_->wake(); });
            while (!stop.stop_requested()) {
                const auto search = door_->receive(p2p::Ms(1000));
                if (search && search->message.type == p2p::MSG_LAN_BROADCAST)
                    welcome(search->from);
            }
        });
    }

    // All of these mean the newest connection.
    void send(Lane lane, const QByteArray& bytes) { session()->send(lane, bytes); }
    void reply(int code, const QByteArray& body, Lane lane = commands)
    {
        send(lane, camera::words<quint16>({0x0A01, quint16(code), quint16(body.size()), 0}) + body);
    }
    static QByteArray headOf(int type, quint32 milliseconds, quint32 length)
    {
        return camera::words<quint32>(
            {0, quint32(type) | milliseconds % 1000 << 16, milliseconds / 1000, 0, length, 0, 0, 0});
    }
    void show(const camera::Frame& frame, Lane lane = live)
    {
        send(lane, headOf(frame.type, frame.timestamp, quint32(frame.body.size())) + frame.body);
    }
    // One datagram, now and only once; for a lane on which nothing else is sent.
    void sendAtOnce(Lane lane, quint16 index, const QByteArray& payload)
    {
        const std::lock_guard locked(lock_);
        const char head[]{'\xD1', char(lane), char(index >> 8), char(index)};
        line_->send({.type = p2p::MSG_DRW, .rest = QByteArray(head, 4) + payload}, lastPhone_);
    }
    void hangUp() { session()->close(false); }
    quint32 unsent(Lane lane)
    {
        quint32 bytes = 0;
        session()->query(lane, &bytes, nullptr);
        return bytes;
    }

    // Fewer bytes when they don't come in time.
    QByteArray take(Lane lane, int count, p2p::Ms atMost = p2p::Ms(5000))
    {
        QByteArray bytes(count, 0);
        if (count > 0)
            session()->read(lane, bytes.data(), count, atMost);
        return bytes.left(count);
    }
    // The next one, with its head.
    QByteArray takeRequest()
    {
        const auto head = take(commands, 8);
        return head + take(commands, camera::wordAt<quint16>(head, 4));
    }

private:
    void welcome(p2p::Address phone)
    {
        const std::lock_guard locked(lock_);
        if (phone == std::exchange(lastPhone_, phone))
            return;  // it searched once more before it heard the answer
        auto socket = p2p::Socket::open(0);
        line_ = socket.get();
        p2p::st_P2P_SessionInfo info;
        info.RemoteAddr = phone;
        session_ = std::make_shared<p2p::Session>(std::move(socket), info);
        line_->send({.type = p2p::MSG_P2P_RDY, .id = *p2p::st_P2P_DeviceId::fromText(did)}, phone);
    }
    std::shared_ptr<p2p::Session> session()
    {
        const std::lock_guard locked(lock_);
        return session_;
    }

    std::unique_ptr<p2p::Socket> door_;
    std::mutex lock_;
    p2p::Address lastPhone_;
    const p2p::Socket* line_ = nullptr;
    std::shared_ptr<p2p::Session> session_;
    std::jthread doorman_;
};

}  // namespace testing_support
