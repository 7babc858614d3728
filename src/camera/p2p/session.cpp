#include "camera/p2p/session.h"

namespace p2p {

namespace {

constexpr Ms endOfRunTime = 2ms;
constexpr Ms silenceTime = 40ms;
constexpr Ms aliveTime = 1s;
constexpr int mostUnansweredAlives = 7;
constexpr Ms shortestRead = 10ms;

}  // namespace

Session::Session(std::unique_ptr<Socket> socket, st_P2P_SessionInfo info)
    : socket_(std::move(socket)),
      info_(std::move(info)),
      transfer_([this](const Message& message) { socket_->send(message, info_.RemoteAddr); }),
      receiver_([this] { P2P_thread_recv_DRW(); }),
      sender_([this] { P2P_thread_send_DRW(); })
{
}

int Session::send(int channel, QByteArrayView bytes)
{
    const std::lock_guard lock(mutex_);
    if (state() == Success)
        run([&] { transfer_.write(channel, bytes); });
    work_.notify_one();
    return state() == Success ? int(bytes.size()) : state();
}

int Session::read(int channel, char* into, int& length, Ms timeOut)
{
    std::unique_lock lock(mutex_);
    const int wanted = std::exchange(length, 0);
    if (state() != Success && (state() != ClosedByRemote || !transfer_.canRead(channel)))
        return state();
    const bool inTime = readable_[channel].wait_for(lock, std::max(timeOut, shortestRead), [&] {
        length += transfer_.read(channel, into + length, wanted - length);
        return length == wanted || state() != Success;
    });
    if (state() == ClosedByCaller || state() == OutOfMemory || (state() != Success && length == 0))
        return state();
    return inTime && timeOut >= shortestRead ? Success : TimeOut;
}

int Session::query(int channel, std::uint32_t* unsent, std::uint32_t* unread)
{
    const std::lock_guard lock(mutex_);
    if (state() == Success && unsent)
        *unsent = std::uint32_t(transfer_.unsent(channel));
    if (state() == Success && unread)
        *unread = std::uint32_t(transfer_.unread(channel));
    return state();
}

bool Session::isDrained()
{
    const std::lock_guard lock(mutex_);
    return state() == Success && transfer_.isDrained();
}

int Session::check(st_P2P_SessionInfo& info)
{
    const std::lock_guard lock(mutex_);
    if (state() == Success) {
        info = info_;
        info.ConnectTime = std::uint32_t((platform::now() - readySince_) / 1s);
    }
    return state();
}

void Session::close(bool drain)
{
    {
        std::unique_lock lock(mutex_);
        closedByCaller_ = true;
        for (auto& readable : readable_)
            readable.notify_all();
        drained_.wait(lock, [&] { return !drain || endReason_ != Success || transfer_.isDrained(); });
        end(ClosedByCaller);
    }
    const std::lock_guard lock(closing_);
    if (!socket_)
        return;
    receiver_.join();
    sender_.join();
    socket_->send({MSG_CLOSE}, info_.RemoteAddr);
    socket_.reset();
}

void Session::end(Result reason)
{
    if (endReason_ != Success)
        return;
    endReason_ = reason;
    socket_->wake();
    work_.notify_all();
    drained_.notify_all();
    for (auto& readable : readable_)
        readable.notify_all();
}

void Session::run(const std::function<void()>& step)
{
    try {
        step();
    } catch (const std::bad_alloc&) {
        end(OutOfMemory);
    }
}

void Session::P2P_thread_send_DRW()
{
    const auto ended = [this] { return endReason_ != Success; };
    const auto start = RealClock::now();
    auto nextAlive = start;
    std::unique_lock lock(mutex_);
    while (!ended()) {
        if (RealClock::now() >= nextAlive) {
            socket_->send({MSG_ALIVE}, info_.RemoteAddr);
            nextAlive = RealClock::now() + aliveTime;
        }
        run([this] { transfer_.cycle(); });
        // Cycles without work are left out. The others stay 10 ms apart, so that acknowledgements gather: the
        // camera sends more at a time only when it gets long lists of them.
        work_.wait_until(lock, nextAlive, [&] { return ended() || transfer_.hasWork(); });
        const auto cycles = (RealClock::now() - start) / Transfer::cycleTime;
        work_.wait_until(lock, start + (cycles + 1) * Transfer::cycleTime, ended);
    }
}

// A run of packets is acknowledged as soon as it is over. Our next cycle would be too late for the camera's
// next run whenever its cycles and ours lie close together.
void Session::P2P_thread_recv_DRW()
{
    auto quietSince = RealClock::now();
    bool inRun = false;
    for (;;) {
        const auto end = quietSince + (inRun ? endOfRunTime : silenceTime);
        const auto received = socket_->receive(std::chrono::ceil<Ms>(end - RealClock::now()));
        const std::lock_guard lock(mutex_);
        if (endReason_ != Success)
            return;
        if (received && received->from == info_.RemoteAddr) {
            run([&] { take(received->message); });
            inRun = inRun || received->message.type == MSG_DRW;
            quietSince = RealClock::now();
        } else if (RealClock::now() >= end && std::exchange(inRun, false)) {
            run([this] { transfer_.sendPendingAcks(); });
        } else if (RealClock::now() >= end) {
            noticeSilence();
            quietSince = RealClock::now();
        }
    }
}

void Session::take(const Message& message)
{
    const bool isData = message.type == MSG_DRW || message.type == MSG_DRW_ACK;
    if (isData)
        nextSilenceAlive_ = 0ms;
    if (isData || message.type == MSG_ALIVE || message.type == MSG_ALIVE_ACK)
        aliveCounter_ = 0;
    const bool hadWork = transfer_.hasWork();
    if (!transfer_.take(message))
        return end(ClosedByRemote);
    if (!hadWork && transfer_.hasWork())
        work_.notify_one();
    if (closedByCaller_)
        drained_.notify_all();
    for (int channel = 0; message.type == MSG_DRW && channel < channelCount; ++channel)
        if (transfer_.canRead(channel))
            readable_[channel].notify_all();
}

// A leap of the clock counts as one keep-alive only: a camera can't miss what it wasn't asked.
void Session::noticeSilence()
{
    if (platform::now() < nextSilenceAlive_)
        return;
    nextSilenceAlive_ = platform::now() + aliveTime;
    socket_->send({MSG_ALIVE}, info_.RemoteAddr);
    if (++aliveCounter_ < mostUnansweredAlives)
        return;
    qCDebug(diagnostics, "Session is timeout!!, Due to time out ");
    end(ClosedByTimeOut);
}

}  // namespace p2p
