#include "camera/p2p/connector.h"

#include "camera/p2p/masks.h"

namespace p2p {

namespace {

constexpr Ms tickTime = 100ms;
constexpr int lanSearchTicks = 14;
constexpr int relayTicks = 60;
constexpr int detectTicks = 50;
constexpr size_t lastResortRelay = 7;  // its place in a server's list
constexpr size_t mostWaitingSends = 256;

int directTicks(int flags)
{
    const int seconds = (flags & NoDirectPhase) >> 1;
    return seconds == 0 ? 45 : seconds == 15 ? 0 : seconds * 10;
}

}  // namespace

Connector::Connector(Socket& socket, const Servers& servers, std::uint32_t lanHost, st_P2P_DeviceId wanted,
                     std::stop_token stop)
    : socket_(socket), servers_(servers), wanted_(std::move(wanted)), stop_(std::move(stop))
{
    session_.Skt = socket.descriptor();
    session_.MyLocalAddr = {lanHost, socket.localAddress().port};
    session_.MyWanAddr = {0, session_.MyLocalAddr.port};
    session_.DID = wanted_.text();
}

int Connector::connect(int flags)
{
    const std::stop_callback wakeUp(stop_, [this] { socket_.wake(); });
    servers_.tell(socket_, {MSG_HELLO});
    if (flags == OnlineDetectOnly)
        return detectOnline();
    directPhase(flags);
    if (!(flags & NoRelay))
        relayPhase();
    if (bSessionReady_)  // a camera that answers is there, whatever a server thinks
        return Success;
    if (stop_.stop_requested())
        return ConnectBroken;
    return refusal() < 0 ? refusal() : TimeOut;
}

int Connector::refusal() const
{
    switch (p2pReqResult_.value_or(DeviceOnline)) {
        case DeviceOnline:
            return Success;
        case UnknownId:
            qCDebug(diagnostics, "Invalid ID");
            return InvalidId;
        case DeviceOffline:
            return NotOnline;
        case UnknownPrefix:
            qCDebug(diagnostics, "Invalid prefix of DID");
            return InvalidPrefix;
        default:
            return InvalidParameter;
    }
}

// "Not online" isn't the last word: another server may know better.
bool Connector::isOver() const
{
    const bool answered = p2pReqResult_ && p2pReqResult_ != DeviceOffline;
    return bSessionReady_ || stop_.stop_requested() ||
           (answered && (flagOnLineDetectOnly_ || p2pReqResult_ != DeviceOnline));
}

int Connector::detectOnline()
{
    flagOnLineDetectOnly_ = true;
    requestCamera();
    for (int budget = detectTicks; budget > 0 && !isOver(); budget -= p2pReqResult_ ? 8 : 1)
        tick();
    if (stop_.stop_requested())
        return ConnectBroken;
    return p2pReqResult_ ? refusal() : TimeOut;
}

void Connector::directPhase(int flags)
{
    for (int i = flags & LanSearch ? -lanSearchTicks : 0; i < directTicks(flags) && !isOver();) {
        if (i < 0 && i % 2 == 0)
            socket_.broadcast({MSG_LAN_BROADCAST}, lanSearchPort);
        if (i >= 0 && i % 5 == 0)
            requestCamera();
        i += p2pReqResult_ ? 2 : 1;
        tick();
    }
}

void Connector::relayPhase()
{
    rlyReqResult_ = Relay::AskingServers;
    std::optional<Relay> previous;
    for (int budget = relayTicks; budget > 0 && !isOver() && p2pReqResult_ != DeviceOffline; --budget) {
        if (relayRetry_ > 0 && ++relayRetry_ % 10 == 5) {
            qCDebug(diagnostics, " 1st try failed, go Relay Server only...");
            rlyReqResult_ = Relay::AskingServers;
        }
        if (budget % 3 == 0)
            actOnRelay(previous);
        tick();
    }
}

// Repeats the step that has brought no answer since the last time.
void Connector::actOnRelay(std::optional<Relay>& previous)
{
    const bool stuck = previous == rlyReqResult_;
    if (rlyReqResult_ == Relay::AskingServers)
        servers_.tell(socket_, {.type = MSG_LIST_REQ1, .id = wanted_});
    else if (stuck && rlyReqResult_ == Relay::Answered)
        socket_.send({MSG_RLY_PORT}, rlyAddr_);
    else if (stuck && rlyReqResult_ == Relay::Requested)
        requestRelay();
    else if (stuck && rlyReqResult_ == Relay::Acknowledged)
        rlyReqResult_ = Relay::Requested;
    previous = rlyReqResult_;
}

void Connector::requestCamera()
{
    servers_.tell(socket_, {.type = MSG_P2P_REQ, .id = wanted_, .address = session_.MyLocalAddr});
}

void Connector::requestRelay()
{
    socket_.send({.type = MSG_RLY_REQ, .id = wanted_, .address = rlyAddr_, .magicWord = magicWord_},
                 p2pAddr_);
}

void Connector::tick()
{
    tickEnd_ += tickTime;
    while (!isOver()) {
        const auto untilNextSend = sendWhatIsDue();
        if (platform::now() >= tickEnd_)
            return;
        if (const auto received = socket_.receiveUntil(tickEnd_, untilNextSend))
            take(received->message, received->from);
    }
}

void Connector::take(const Message& message, Address from)
{
    if (comesFromServer(message.type) && !servers_.include(from))
        return;
    const Message punch{.type = MSG_PUNCH_PKT, .id = wanted_};
    switch (message.type) {
        case MSG_HELLO_ACK:
            session_.MyWanAddr = message.address;
            return;
        case MSG_DEV_LGN_ACK:
        case MSG_DEV_LGN_ACK_CRC:
            return takeLogin(message);
        case MSG_P2P_REQ_ACK:
            if (p2pReqResult_.value_or(DeviceOffline) == DeviceOffline)
                p2pReqResult_ = message.result;
            return;
        case MSG_PUNCH_TO:
            if (!flagOnLineDetectOnly_)
                sendFourTimes(punch, message.address);
            return;
        case MSG_PUNCH_PKT:
            if (!flagOnLineDetectOnly_ && message.id == wanted_)
                socket_.send(punch, from);
            return;
        case MSG_P2P_RDY:
        case MSG_RLY_RDY:
            if (!flagOnLineDetectOnly_ && message.id == wanted_) {
                bSessionReady_ = true;
                session_.RemoteAddr = from;
                session_.ConnectionMode = message.type == MSG_RLY_RDY;
            }
            return;
        default:
            if (!flagOnLineDetectOnly_)
                takeRelayMessage(message, from);
    }
}

void Connector::takeRelayMessage(const Message& message, Address from)
{
    for (const auto relay : message.relays)
        listedRelays_.insert(relay.host);
    // A server without relays leaves it to the others.
    if (message.type == MSG_LIST_REQ_ACK && rlyReqResult_ == Relay::AskingServers &&
        greetRelays(message.relays)) {
        rlyReqResult_ = Relay::Listed;
        p2pAddr_ = from;
    } else if (message.type == MSG_RLY_HELLO_ACK && rlyReqResult_ <= Relay::Listed &&
               listedRelays_.contains(from.host)) {
        rlyReqResult_ = Relay::Answered;
        rlyAddr_ = from;
        socket_.send({MSG_RLY_PORT}, from);
    } else if (message.type == MSG_RLY_PORT_ACK && rlyReqResult_ == Relay::Answered &&
               from.host == rlyAddr_.host) {
        rlyReqResult_ = Relay::Requested;
        rlyAddr_.port = message.relayPort;
        magicWord_ = message.magicWord;
        requestRelay();
    } else if (message.type == MSG_RLY_REQ_ACK) {
        rlyReqResult_ = Relay::Acknowledged;
        relayRetry_ = std::max(relayRetry_, 1);
    } else if (message.type == MSG_RLY_TO && (servers_.include(from) || listedRelays_.contains(from.host))) {
        // To anybody else the answer would give away the camera's id, and so the way to its login.
        sendFourTimes({.type = MSG_RLY_PKT, .id = wanted_, .magicWord = message.magicWord}, message.address);
    }
}

// A login is a camera's affair; a phone only takes note of it.
void Connector::takeLogin(const Message& message)
{
    const auto plain = message.type == MSG_DEV_LGN_ACK ? QByteArray(1, char(message.result))
                                                       : Scrambler().unscramble(message.rest);
    if (plain && !plain->isEmpty())
        qCDebug(diagnostics, "LoginResult %d", std::int8_t(plain->at(0)));
    else
        qCDebug(diagnostics, "CRC Error!! MSG_DEV_LGN_ACK_CRC, WanAddr= %s:%d",
                session_.MyWanAddr.hostText().c_str(), session_.MyWanAddr.port);
}

bool Connector::greetRelays(const std::vector<Address>& relays)
{
    const bool firstTry = relayRetry_ == 0;
    for (size_t i = 0; i < relays.size(); ++i) {
        if (!firstTry && i != lastResortRelay)
            continue;
        sendLater(firstTry && i >= lastResortRelay ? 100ms : 0ms, {MSG_RLY_HELLO}, relays[i]);
    }
    return relays.size() > (firstTry ? 0 : lastResortRelay);
}

void Connector::sendLater(Ms delay, const Message& message, Address to)
{
    if (later_.size() < mostWaitingSends)
        later_.emplace(RealClock::now() + delay, std::pair(message, to));
}

void Connector::sendFourTimes(const Message& message, Address to)
{
    for (int i = 0; i < 4; ++i)
        sendLater(i * 10ms, message, to);
}

Ms Connector::sendWhatIsDue()
{
    for (; !later_.empty(); later_.erase(later_.begin())) {
        const auto& [time, send] = *later_.begin();
        if (const auto left = std::chrono::ceil<Ms>(time - RealClock::now()); left > 0ms)
            return left;
        socket_.send(send.first, send.second);
    }
    return 2 * tickTime;
}

}  // namespace p2p
