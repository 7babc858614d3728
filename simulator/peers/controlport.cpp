#include "simulator/peers/controlport.h"

#include "simulator/peers/cloudapi.h"
#include "simulator/peers/household.h"
#include "simulator/peers/whereabouts.h"
#include "simulator/simulator.h"

#include <QNetworkDatagram>

namespace simulator {

namespace {

constexpr int takesDatagrams = 4;  // bit of a hub's abilities
constexpr size_t answersRemembered = 64;
const QString commandPath = QStringLiteral("/v1/datapoint/publish");

enum : int { Confirmable = 0, Acknowledgement = 2, Post = 0x02, UriPath = 11, UriQuery = 15 };

// A request as RFC 7252 writes it. Texts may be split into several options or stand in one.
struct Datagram {
    int type = 0;
    int code = 0;
    QByteArray messageId;
    QByteArray token;
    QString path;
    QByteArray query;
    QByteArray payload;
};

class Reader {
public:
    explicit Reader(QByteArray bytes) : bytes_(std::move(bytes)) {}

    QByteArray take(qsizetype count)
    {
        isWhole_ = isWhole_ && count <= bytes_.size();
        const auto taken = isWhole_ ? bytes_.left(count) : QByteArray();
        bytes_.remove(0, taken.size());
        return taken;
    }
    QByteArray rest() { return std::exchange(bytes_, {}); }
    int byte()
    {
        const auto taken = take(1);
        return taken.isEmpty() ? 0 : quint8(taken[0]);
    }
    // A delta or a length, of which four bits have been read.
    int extended(int nibble)
    {
        if (nibble == 13)
            return byte() + 13;
        if (nibble == 14) {
            const int high = byte();
            return (high << 8 | byte()) + 269;
        }
        isWhole_ = isWhole_ && nibble != 15;
        return nibble;
    }
    bool isWhole() const { return isWhole_; }
    bool isEmpty() const { return bytes_.isEmpty(); }

private:
    QByteArray bytes_;
    bool isWhole_ = true;
};

std::optional<Datagram> read(const QByteArray& bytes)
{
    Reader reader(bytes);
    Datagram read;
    const int first = reader.byte();
    read.type = first >> 4 & 3;
    read.code = reader.byte();
    read.messageId = reader.take(2);
    read.token = reader.take(first & 15);
    int number = 0;
    while (reader.isWhole() && !reader.isEmpty()) {
        const int option = reader.byte();
        if (option == 0xff) {
            read.payload = reader.rest();
            break;
        }
        number += reader.extended(option >> 4);
        const auto value = reader.take(reader.extended(option & 15));
        if (number == UriPath)
            read.path += (value.startsWith('/') ? "" : "/") + QString::fromUtf8(value);
        else if (number == UriQuery)
            read.query += '&' + (value.startsWith('?') ? value.mid(1) : value);
    }
    if (first >> 6 != 1 || !reader.isWhole())
        return std::nullopt;
    return read;
}

// 4.04 for 404.
char codeOf(int status)
{
    return char(status / 100 << 5 | status % 100);
}

}  // namespace

ControlPort::ControlPort(Simulator& home, Hub& hub)
    : hub_(hub), household_(home.shared<Household>()), phone_(home.shared<Whereabouts>())
{
    const QHostAddress address(hub.address);
    posts_.on(commandPath,
              [this](const WebRequest& request, const WebCaller& caller) { hearPost(request, caller); });
    if (posts_.listen(address, hub.controlPort) == 0)
        qFatal("The hub %s has no address of its own", qPrintable(hub.id));
    if (hub.ability & takesDatagrams) {
        datagrams_.bind(address, hub.controlPort);
        QObject::connect(&datagrams_, &QUdpSocket::readyRead, &datagrams_, [this] { hearDatagrams(); });
    }
}

void ControlPort::spoil(const QJsonObject& fault)
{
    fault_ = fault;
    for (const auto& send : std::exchange(held_, {}))
        send();
}

void ControlPort::hearDatagrams()
{
    while (datagrams_.hasPendingDatagrams()) {
        const auto datagram = datagrams_.receiveDatagram();
        const auto request = read(datagram.data());
        if (phone_.away || !request || request->type != Confirmable || counts("lose"))
            continue;
        const auto address = datagram.senderAddress();
        const auto port = quint16(datagram.senderPort());
        const auto send = [=, this](const QByteArray& bytes) {
            answer([=, this] { datagrams_.writeDatagram(bytes, address, port); });
        };
        // A repeated command is answered again, not carried out again.
        const auto before = std::find_if(answered_.begin(), answered_.end(), [&](const Answered& one) {
            return one.address == address && one.port == port && one.messageId == request->messageId;
        });
        if (before != answered_.end()) {
            send(before->answer);
            continue;
        }
        int status = 404;
        if (request->path == commandPath)
            status =
                request->code == Post ? carryOut("coap", fieldsOf(request->query), request->payload) : 405;
        const char head[] = {char(1 << 6 | Acknowledgement << 4 | request->token.size()), codeOf(status)};
        const auto bytes = QByteArray(head, sizeof head) + request->messageId + request->token;
        answered_.push_back({address, port, request->messageId, bytes});
        if (answered_.size() > answersRemembered)
            answered_.pop_front();
        send(bytes);
    }
}

void ControlPort::hearPost(const WebRequest& request, const WebCaller& caller)
{
    if (phone_.away || counts("lose"))
        return;
    CloudRequest form;
    readForm(request.header["content-type"], request.body, form);
    const int status = carryOut("http", form.fields, form.files["dp_data"]);
    answer([=] { caller.answer({"{}", "application/json", status == 204 ? 200 : status}); });
}

int ControlPort::carryOut(const QString& way, const QMap<QString, QString>& fields, const QByteArray& command)
{
    QJsonObject heard{{"way", way}, {"command", QString::fromUtf8(command)}};
    for (auto field = fields.begin(); field != fields.end(); ++field)
        heard[field.key()] = field.value();
    commands_.append(heard);
    if (fault_.contains("refuse"))
        return fault_["refuse"].toInt();
    const auto* endPoint = hub_.endPoint(fields["ep_id"]);
    if (fields["access_id"] != hub_.accessId || !endPoint)
        return 404;
    if (!endPoint->online)
        return 503;
    return household_.command(hub_.accessId, endPoint->id, fields["dp_id"].toInt(), command) ? 204 : 404;
}

// Whether a fault that is to happen some times happens now.
bool ControlPort::counts(const QString& fault)
{
    const int left = fault_[fault].toInt();
    fault_[fault] = std::max(0, left - 1);
    return left > 0;
}

void ControlPort::answer(std::function<void()> send)
{
    if (counts("loseAnswers"))
        return;
    if (fault_["hold"].toBool())
        held_.push_back(std::move(send));
    else if (fault_.contains("delay"))
        platform::after(this, platform::Ms(fault_["delay"].toInt()), std::move(send));
    else
        send();
}

ControlPorts::ControlPorts(Simulator& home) : home_(home)
{
    for (const auto& hub : home.shared<Household>().hubs())
        if (!hub->address.isEmpty())
            open(*hub);

    const auto onPort = [&](const QString& name,
                            std::function<QJsonValue(ControlPort&, const QJsonObject&)> call) {
        home.control().onLater(name, [=, this](const QJsonObject& arguments, const Control::Answer& answer) {
            const auto port = ports_.find(arguments["hub"].toString());
            if (port == ports_.end())
                return answer.fault("There is no such hub on the home network");
            answer(call(*port->second, arguments));
        });
    };
    onPort("spoilCommands", [](ControlPort& port, const QJsonObject& fault) {
        port.spoil(fault);
        return true;
    });
    onPort("commands", [](ControlPort& port, const QJsonObject&) { return port.takeCommands(); });
}

void ControlPorts::open(Hub& hub)
{
    ports_[hub.id] = std::make_unique<ControlPort>(home_, hub);
}

namespace {

class OpenPorts : public Peer {
public:
    explicit OpenPorts(Simulator& home) { home.shared<ControlPorts>(); }
};

const AddPeer<OpenPorts> openPorts;

}  // namespace

}  // namespace simulator
