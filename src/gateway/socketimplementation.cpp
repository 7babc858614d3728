#include "gateway/socketimplementation.h"

#include <QHostAddress>
#include <QNetworkDatagram>
#include <QNetworkProxy>
#include <QTcpSocket>
#include <QUdpSocket>

#include <algorithm>

namespace {

// Tells who wants to hear it; the listener may be replaced meanwhile.
template <typename Listener, typename... What>
void tell(Listener listener, const What&... what)
{
    if (listener)
        listener(what...);
}

QUdpSocket& udpOf(QAbstractSocket& socket)
{
    return static_cast<QUdpSocket&>(socket);
}

}  // namespace

void SocketImplementation::Later::operator()(QAbstractSocket* socket) const
{
    socket->disconnect();
    socket->abort();
    socket->deleteLater();  // it may be the one that is calling us
}

SocketImplementation::SocketImplementation(const QString& name, quint16 port, int kind)
    : name_(name), port_(port), kind_(kind)
{
    if (kind == socket_tcp)
        socket_.reset(new QTcpSocket);
    else
        socket_.reset(new QUdpSocket);
    socket_->setProxy(QNetworkProxy::NoProxy);  // hubs are at home
}

SocketImplementation::~SocketImplementation() = default;

int SocketImplementation::start()
{
    if (!socket_)
        return 1;
    if (std::exchange(started_, true))
        return 0;
    auto* socket = socket_.get();
    if (kind_ == socket_udp) {
        QObject::connect(socket, &QIODevice::readyRead, [this] { receiveDatagrams(); });
        result_ = socket->bind(QHostAddress::AnyIPv4, port_, QAbstractSocket::DontShareAddress) ? 0 : -1;
        if (result_ != 0) {
            started_ = false;
            tell(onRead, -1, QByteArray());
        }
        return result_ == 0 ? 0 : 1;
    }
    QObject::connect(socket, &QAbstractSocket::connected, [this] { connected(); });
    QObject::connect(socket, &QIODevice::readyRead, [this] { receiveStream(); });
    QObject::connect(socket, &QAbstractSocket::errorOccurred, [this] {
        if (!connected_)
            return failToConnect();
        receiveStream();  // what came before the end
        if (std::exchange(connected_, false))
            tell(onRead, 1, QByteArray());
    });
    platform::after(this, std::chrono::seconds(20), [this] { failToConnect(); });
    socket->connectToHost(name_, port_, QIODevice::ReadWrite, QAbstractSocket::IPv4Protocol);
    return 0;
}

void SocketImplementation::connected()
{
    platform::cancelAll(this);
    connected_ = true;
    socket_->setSocketOption(QAbstractSocket::LowDelayOption, 1);  // requests are small
    tell(onStatus, socket_connected);
}

void SocketImplementation::failToConnect()
{
    platform::cancelAll(this);
    result_ = -1;
    socket_.reset();
    tell(onStatus, socket_connect_failed);
}

void SocketImplementation::close()
{
    platform::cancelAll(this);
    if (socket_) {
        onRead = nullptr;
        onWritten = nullptr;
        connected_ = false;
        socket_.reset();
    }
    tell(onStatus, socket_was_closed);
}

void SocketImplementation::setReadLength(int length)
{
    readLength_ = std::clamp(length, 1, socket_object::capacity);
}

void SocketImplementation::receiveStream()
{
    held_ += socket_->readAll();
    while (connected_ && held_.size() >= readLength_) {
        const QByteArray data = held_.left(readLength_);
        held_.remove(0, readLength_);
        tell(onRead, 0, data);
    }
}

void SocketImplementation::receiveDatagrams()
{
    while (socket_ && udpOf(*socket_).hasPendingDatagrams()) {
        const auto data = udpOf(*socket_).receiveDatagram().data();
        if (!data.isEmpty())
            tell(onRead, 0, data);
    }
}

int SocketImplementation::send(const QByteArray& data)
{
    bool sent = false;
    if (kind_ == socket_tcp) {
        sent = connected_ && socket_->write(data) == data.size();
    } else if (socket_) {
        const bool everyone = name_.isEmpty() || name_ == QLatin1String("255.255.255.255");
        const QHostAddress peer = everyone ? QHostAddress(QHostAddress::Broadcast) : QHostAddress(name_);
        sent = udpOf(*socket_).writeDatagram(data, peer, port_) == data.size();
    }
    tell(onWritten, sent ? 0 : 1);
    return sent ? 0 : 1;
}
