#include "simulator/gate.h"

#include <QTcpSocket>

#include <deque>

namespace simulator {

QJsonObject Faults::json() const
{
    return {{"delay", double(delay.count())},
            {"hold", hold},
            {"cutAfter", cutAfter},
            {"garble", garble},
            {"pieces", pieces},
            {"refuse", refuse}};
}

Faults Faults::of(const QJsonObject& json)
{
    return {platform::Ms(json["delay"].toInt()),
            json["hold"].toBool(),
            json["cutAfter"].toInt(-1),
            json["garble"].toBool(),
            json["pieces"].toInt(),
            json["refuse"].toBool()};
}

// A caller's socket and the one to the server behind the gate. Each way is a queue whose last entry is empty
// when its sender has ended.
class Gate::Connection : public platform::Owner {
public:
    Connection(QTcpSocket* caller, quint16 target, const Faults& faults) : faults_(faults), caller_(caller)
    {
        server_->connectToHost(QHostAddress::LocalHost, target);
        join(caller_.get(), server_.get(), questions_);
        join(server_.get(), caller_.get(), answers_);
    }

    void release()
    {
        platform::cancelAll(this);
        if (faults_.hold)
            return;
        while (!questions_.empty())
            passOne(server_.get(), questions_);
        while (!answers_.empty())
            passOne(caller_.get(), answers_);
    }

    int waiting() const { return int(questions_.size() + answers_.size()); }

    bool isOver() const
    {
        return caller_->state() == QAbstractSocket::UnconnectedState &&
               server_->state() == QAbstractSocket::UnconnectedState;
    }

private:
    using Pieces = std::deque<QByteArray>;
    struct Later {
        void operator()(QTcpSocket* socket) const
        {
            socket->disconnect();
            socket->abort();
            socket->deleteLater();
        }
    };
    using Socket = std::unique_ptr<QTcpSocket, Later>;

    void join(QTcpSocket* from, QTcpSocket* to, Pieces& way)
    {
        from->setSocketOption(QAbstractSocket::LowDelayOption, 1);
        QObject::connect(from, &QTcpSocket::readyRead, from,
                         [=, this, &way] { take(from->readAll(), to, way); });
        QObject::connect(from, &QTcpSocket::stateChanged, from,
                         [=, this, &way](QAbstractSocket::SocketState state) {
                             if (state != QAbstractSocket::UnconnectedState)
                                 return;
                             if (from->bytesAvailable())
                                 take(from->readAll(), to, way);
                             take({}, to, way);
                         });
    }

    void take(const QByteArray& all, QTcpSocket* to, Pieces& way)
    {
        const auto most = &way == &answers_ && faults_.pieces > 0 ? faults_.pieces : all.size();
        qsizetype at = 0;
        do
            takeOne(all.mid(at, most), to, way);
        while ((at += most) < all.size());
    }

    void takeOne(const QByteArray& piece, QTcpSocket* to, Pieces& way)
    {
        way.push_back(piece);
        if (faults_.hold)
            return;
        if (faults_.delay.count() == 0)
            passOne(to, way);
        else
            platform::after(this, faults_.delay, [=, this, &way] {
                if (!way.empty())  // an end that comes during a release passes with it
                    passOne(to, way);
            });
    }

    void passOne(QTcpSocket* to, Pieces& way)
    {
        auto piece = std::move(way.front());
        way.pop_front();
        bool last = piece.isEmpty();
        if (&way == &answers_ && !last) {
            if (faults_.garble)
                for (auto& byte : piece)
                    byte ^= 0x55;
            answered_ += piece.size();
            if (faults_.cutAfter >= 0 && answered_ >= faults_.cutAfter) {
                piece.chop(std::min(piece.size(), answered_ - faults_.cutAfter));
                last = true;
            }
        }
        if (to->state() == QAbstractSocket::UnconnectedState || to->state() == QAbstractSocket::ClosingState)
            return;
        to->write(piece);
        if (&way == &answers_ && faults_.pieces > 0)
            to->flush();
        if (last)
            to->disconnectFromHost();
    }

    const Faults& faults_;
    Pieces questions_, answers_;
    qsizetype answered_ = 0;
    Socket caller_;
    Socket server_{new QTcpSocket};
};

Gate::Gate(const QHostAddress& address, quint16 port, quint16 target)
    : address_(address), port_(port), target_(target)
{
    QObject::connect(&server_, &QTcpServer::newConnection, &server_, [this] {
        std::erase_if(connections_, [](const auto& connection) { return connection->isOver(); });
        while (auto* caller = server_.nextPendingConnection()) {
            caller->setParent(nullptr);
            connections_.push_back(std::make_shared<Connection>(caller, target_, faults_));
        }
    });
    listen();
}

Gate::~Gate() = default;

void Gate::listen()
{
    if (server_.listen(address_, port_))
        port_ = server_.serverPort();
}

void Gate::set(const Faults& faults)
{
    faults_ = faults;
    if (faults_.refuse) {
        server_.close();
        drop();
    } else if (!server_.isListening()) {
        listen();
    }
    for (const auto& connection : connections_)
        connection->release();
}

int Gate::waiting() const
{
    int pieces = 0;
    for (const auto& connection : connections_)
        pieces += connection->waiting();
    return pieces;
}

void Gate::drop()
{
    connections_.clear();
}

}  // namespace simulator
