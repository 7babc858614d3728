#pragma once

#include "gateway/protocol/mainctr.h"
#include "support/home.h"
#include "support/loop.h"

#include <QTcpServer>
#include <QTcpSocket>
#include <QUdpSocket>

#include <gtest/gtest.h>

#include <mutex>

// A hub played by the test: it announces itself and answers on a TCP port.
class HubPeer {
public:
    HubPeer(const char* address, const char* id) : id(id), address_(address)
    {
        simulator::onSide(simulator::Side::Cloud, [this] {
            server_.listen(QHostAddress(address_));
            udp_.bind(QHostAddress(address_), 0);
        });
        QObject::connect(&server_, &QTcpServer::newConnection, &server_, [this] {
            line = server_.nextPendingConnection();
            ++connections;
            QObject::connect(line, &QTcpSocket::readyRead, line, [this] { read(); });
        });
    }

    void broadcast(const QByteArray& datagram, quint16 port)
    {
        udp_.writeDatagram(datagram, QHostAddress("10.77.0.255"), port);
    }

    void announce()
    {
        message all(gatewaybroadcast);
        all.gateway_id = id;
        all.gateway_sn = "sn";
        all.alias = "Home";
        all.ip = address_;
        all.config_port = server_.serverPort();
        all.control_port = 5683;
        broadcast(frame(all), 12713);
    }

    static QByteArray frame(const message& message, std::uint8_t version = packet_version_session)
    {
        bytes data;
        EXPECT_EQ(ParserPacketVersion(message, data, version), 0);
        return {reinterpret_cast<const char*>(data.data()), qsizetype(data.size())};
    }

    static byte_view view(const QByteArray& data)
    {
        return {reinterpret_cast<const std::uint8_t*>(data.constData()), size_t(data.size())};
    }

    message reply(message_type type, int status = 0) const
    {
        message result(type);
        result.gateway_id = id;
        result.eui = "E1";
        result.name = "Lamp";
        result.mark = "L";
        result.status = status;
        return result;
    }

    void send(const message& message) { line->write(frame(message)); }

    // Waits for the next request, which is to be of this type.
    message take(message_type type)
    {
        EXPECT_TRUE(until([this] { return !received.empty(); })) << type;
        if (received.empty())
            return message(0);
        const auto first = received.front();
        received.erase(received.begin());
        EXPECT_EQ(first.type, type);
        return first;
    }

    void stopListening() { server_.close(); }

    const std::string id;
    QTcpSocket* line = nullptr;
    int connections = 0;
    std::vector<message> received;

private:
    void read()
    {
        buffer_ += line->readAll();
        packet_header header;
        while (ParserPacketHeader(view(buffer_), header) == 0 && buffer_.size() >= 12 + header.length) {
            received.push_back(*ParserMessage(view(buffer_).subspan(12, size_t(header.length))));
            buffer_.remove(0, 12 + header.length);
        }
    }

    const char* address_;
    QTcpServer server_;
    QUdpSocket udp_;
    QByteArray buffer_;
};

struct RaisedEvent {
    int number = 0;
    std::string gateway_id = {}, data = {};

    bool operator==(const RaisedEvent&) const = default;
};

inline std::ostream& operator<<(std::ostream& out, const RaisedEvent& event)
{
    return out << event.number << ' ' << event.gateway_id << ' ' << event.data;
}

// A main controller of the test's own, on a clock that the test moves.
class GatewayTest : public testing::Test {
protected:
    GatewayTest() { mainctr_set_event_callback(ctr, note, this); }
    ~GatewayTest() override { EXPECT_EQ(mainctr_release(ctr), 0); }

    std::vector<RaisedEvent> events()
    {
        const std::lock_guard guard(mutex_);
        return std::exchange(events_, {});
    }

    RaisedEvent next()
    {
        const auto some = [this] {
            const std::lock_guard guard(mutex_);
            return !events_.empty();
        };
        if (!until(some))
            return {};
        const std::lock_guard guard(mutex_);
        const auto first = events_.front();
        events_.erase(events_.begin());
        return first;
    }

    // Lets the finder hear some hubs.
    void find(std::initializer_list<HubPeer*> hubs)
    {
        EXPECT_EQ(mainctr_search(ctr), 0);
        EXPECT_EQ(next().number, event_search_started);
        for (auto* hub : hubs) {
            hub->announce();
            EXPECT_EQ(next().number, event_hub_found);
        }
    }

    void connect(HubPeer& hub)
    {
        EXPECT_EQ(mainctr_gateway_connect(ctr, hub.id.c_str()), 0);
        EXPECT_EQ(next(), (RaisedEvent{event_connected, hub.id}));
        EXPECT_TRUE(until([&] { return hub.line; }));
    }

    void hello(HubPeer& hub)
    {
        EXPECT_EQ(mainctr_gateway_hello(ctr, hub.id.c_str(), "password"), 0);
        EXPECT_EQ(hub.take(gatewayquery).key, "password");
        auto reply = hub.reply(gatewayqueryresponse);
        reply.session_key = "session";
        reply.alias = "Home";
        hub.send(reply);
        EXPECT_EQ(next(), (RaisedEvent{event_hello_accepted, hub.id}));
        EXPECT_EQ(hub.take(endpointlistrequest).session_key, "session");
    }

    platform::HandClock clock;
    mainctr* ctr = mainctr_new(12713);

private:
    static void note(mainctr*, void* user, int event, const char* id, const char* data, const found_hub* hub)
    {
        auto* self = static_cast<GatewayTest*>(user);
        const std::lock_guard guard(self->mutex_);
        self->events_.push_back({event, id ? id : "", hub ? hub->gwId : data ? data : ""});
    }

    std::mutex mutex_;
    std::vector<RaisedEvent> events_;
};
