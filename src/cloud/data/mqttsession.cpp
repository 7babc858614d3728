#include "cloud/data/mqttsession.h"

#include "platform/keptconnections.h"
#include "platform/latelibrary.h"

#include <QHostInfo>
#include <QNetworkProxy>
#include <QRandomGenerator>

#include <csignal>
#include <mutex>

#include <mosquitto.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/socket.h>

namespace cloud {
namespace {

using namespace std::chrono_literals;

constexpr int keepAlive = 60;
constexpr auto patience = 15s;  // with a broker that doesn't answer
constexpr int mostPayload = 64 << 10;

QByteArray newClientId()
{
    constexpr char letters[] = "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789";
    QByteArray id(5, ' ');
    for (auto& letter : id)
        letter = letters[QRandomGenerator::global()->bounded(62)];
    return id;
}

void makeReady()
{
    static std::once_flag isReady;
    std::call_once(isReady, [] {
        LIBMOSQUITTO(mosquitto_lib_init)();
        std::signal(SIGPIPE, SIG_IGN);  // the library may write to a broker that has gone
    });
}

// The broker's pings show only after two minutes that a line has died without a word. Until then pages would
// call a device safe that isn't. So the system asks an idle line for a sign of life, often enough that some
// may be lost.
void askForLife(int socket)
{
    constexpr int on = 1, idle = 10, between = 2;  // seconds
    ::setsockopt(socket, SOL_SOCKET, SO_KEEPALIVE, &on, sizeof on);
    ::setsockopt(socket, IPPROTO_TCP, TCP_KEEPIDLE, &idle, sizeof idle);
    ::setsockopt(socket, IPPROTO_TCP, TCP_KEEPINTVL, &between, sizeof between);
}

// Whether the line is dead, or the broker hangs. The system would notice a dead line later, most of all when
// something of ours was on its way. The library would wait another minute for a hanging broker's answer to a
// ping.
bool isDead(int socket)
{
    tcp_info line{};
    socklen_t size = sizeof line;
    return ::getsockopt(socket, IPPROTO_TCP, TCP_INFO, &line, &size) == 0 &&
           line.tcpi_state == TCP_ESTABLISHED &&
           (std::min(line.tcpi_last_data_recv, line.tcpi_last_ack_recv) >= 20000 ||  // milliseconds
            line.tcpi_last_data_recv >= (keepAlive + 15) * 1000);
}

KR_NotifySession::Event eventOf(int result)
{
    switch (result) {
        case MOSQ_ERR_CONN_LOST:
            return KR_NotifySession::Closed;
        case MOSQ_ERR_PROTOCOL:
        case MOSQ_ERR_MALFORMED_PACKET:
        case MOSQ_ERR_MALFORMED_UTF8:
        case MOSQ_ERR_PAYLOAD_SIZE:
            return KR_NotifySession::ProtocolError;
        default:
            return KR_NotifySession::Error;
    }
}

}  // namespace

KR_NotifySession::KR_NotifySession(
    const QString& host, int port, std::function<void(Event event)> connectBlock,
    std::function<void(const QString& topic, const QByteArray& payload)> received,
    std::function<void()> subscribed)
    : connectBlock_(std::move(connectBlock)),
      received_(std::move(received)),
      subscribed_(std::move(subscribed)),
      client_(nullptr, LIBMOSQUITTO(mosquitto_destroy))
{
    makeReady();
    client_.reset(LIBMOSQUITTO(mosquitto_new)(newClientId(), true, this));
    LIBMOSQUITTO(mosquitto_int_option)(client_.get(), MOSQ_OPT_PROTOCOL_VERSION, MQTT_PROTOCOL_V31);
    // The library calls these from within its own steps, where it must not be ended: they are told later.
    LIBMOSQUITTO(mosquitto_connect_callback_set)
    (client_.get(), [](mosquitto*, void* session, int refusal) {
        auto* self = static_cast<KR_NotifySession*>(session);
        platform::post(self, [=] { self->tell(refusal == 0 ? Connected : Refused); });
    });
    LIBMOSQUITTO(mosquitto_message_callback_set)
    (client_.get(), [](mosquitto*, void* session, const mosquitto_message* message) {
        auto* self = static_cast<KR_NotifySession*>(session);
        if (message->payloadlen > mostPayload)  // no report is so long, and reading it would stop the pages
            return;
        const QByteArray payload(static_cast<const char*>(message->payload), message->payloadlen);
        platform::post(self, [=, topic = QString::fromUtf8(message->topic)] {
            const auto received = self->received_;  // which may end the session
            received(topic, payload);
        });
    });
    LIBMOSQUITTO(mosquitto_subscribe_callback_set)
    (client_.get(), [](mosquitto*, void* session, int, int, const int*) {
        auto* self = static_cast<KR_NotifySession*>(session);
        platform::post(self, [=] {
            const auto subscribed = self->subscribed_;  // which may end the session
            if (--self->unconfirmed_ == 0 && subscribed)
                subscribed();
        });
    });
    // Looked up here, since the library would stop the main loop until the name server answers.
    QHostInfo::lookupHost(host, &lookUp_, [=, this](const QHostInfo& found) {
        const auto all = found.addresses();
        if (all.isEmpty())
            return handle(MOSQ_ERR_EAI);
        if (all.size() == 1)
            connectTo(all.first(), port);
        else
            tryNext(all, port);
    });
    platform::after(this, patience, [this] {
        if (state_ == State::Connecting)
            tell(Error);
    });
}

void KR_NotifySession::DeleteLater::operator()(QSocketNotifier* notifier) const
{
    notifier->setEnabled(false);
    notifier->deleteLater();
}

void KR_NotifySession::DeleteLater::operator()(QTcpSocket* trial) const
{
    trial->disconnect();
    trial->deleteLater();
}

KR_NotifySession::~KR_NotifySession()
{
    readable_.reset();
    writable_.reset();
    LIBMOSQUITTO(mosquitto_disconnect)(client_.get());
}

// The library tries one address only, and some lead nowhere, as the IPv6 of many homes. So the first that
// answers is taken. Each has a moment before the next is tried, too.
void KR_NotifySession::tryNext(QList<QHostAddress> addresses, int port)
{
    const auto address = addresses.takeFirst();
    auto* trial = trials_.emplace_back(new QTcpSocket).get();
    trial->setProxy(QNetworkProxy::NoProxy);
    QObject::connect(trial, &QTcpSocket::connected, &lookUp_, [=, this] {
        platform::cancel(nextTrial_);
        trials_.clear();
        connectTo(address, port);
    });
    QObject::connect(trial, &QTcpSocket::errorOccurred, &lookUp_, [=, this] {
        std::erase_if(trials_, [trial](const auto& one) { return one.get() == trial; });
        if (trials_.empty() && !platform::isWaiting(nextTrial_))
            handle(MOSQ_ERR_CONN_REFUSED);
    });
    if (!addresses.isEmpty())
        nextTrial_ = platform::after(this, 250ms, [=, this] { tryNext(addresses, port); });
    trial->connectToHost(address, quint16(port));
}

void KR_NotifySession::connectTo(const QHostAddress& address, int port)
{
    if (state_ != State::Connecting)
        return;
    handle(
        LIBMOSQUITTO(mosquitto_connect_async)(client_.get(), address.toString().toLatin1(), port, keepAlive));
    platform::every(this, 1s, [this] {
        if (!isDead(LIBMOSQUITTO(mosquitto_socket)(client_.get())))
            return handle(LIBMOSQUITTO(mosquitto_loop_misc)(client_.get()));
        platform::forgetConnections();  // those of HTTP may be dead, too, and what was missed is read next
        tell(Closed);
    });
}

void KR_NotifySession::subscribe(const QString& topic)
{
    const int result = LIBMOSQUITTO(mosquitto_subscribe)(client_.get(), nullptr, topic.toUtf8(), 1);
    unconfirmed_ += result == MOSQ_ERR_SUCCESS;
    handle(result == MOSQ_ERR_INVAL ? MOSQ_ERR_SUCCESS : result);  // a bad topic does no harm to the others
}

void KR_NotifySession::unsubscribe(const QString& topic)
{
    const int result = LIBMOSQUITTO(mosquitto_unsubscribe)(client_.get(), nullptr, topic.toUtf8());
    handle(result == MOSQ_ERR_INVAL ? MOSQ_ERR_SUCCESS : result);
}

void KR_NotifySession::handle(int result)
{
    watch();
    if (result > MOSQ_ERR_SUCCESS)
        platform::post(this, [=, this] { tell(eventOf(result)); });
}

// A session ends with the first bad news.
void KR_NotifySession::tell(Event event)
{
    if (state_ == State::Ended)
        return;
    state_ = event == Connected ? State::Connected : State::Ended;
    if (state_ == State::Ended)
        platform::cancelAll(this);
    const auto connectBlock = connectBlock_;  // which may end the session
    connectBlock(event);
}

void KR_NotifySession::watch()
{
    const int socket = LIBMOSQUITTO(mosquitto_socket)(client_.get());
    if (socket < 0) {
        readable_.reset();
        writable_.reset();
        return;
    }
    if (!readable_) {
        askForLife(socket);
        readable_.reset(new QSocketNotifier(socket, QSocketNotifier::Read));
        writable_.reset(new QSocketNotifier(socket, QSocketNotifier::Write));
        QObject::connect(readable_.get(), &QSocketNotifier::activated, &lookUp_,
                         [this] { handle(LIBMOSQUITTO(mosquitto_loop_read)(client_.get(), 1)); });
        QObject::connect(writable_.get(), &QSocketNotifier::activated, &lookUp_,
                         [this] { handle(LIBMOSQUITTO(mosquitto_loop_write)(client_.get(), 1)); });
    }
    writable_->setEnabled(LIBMOSQUITTO(mosquitto_want_write)(client_.get()));
}

}  // namespace cloud
