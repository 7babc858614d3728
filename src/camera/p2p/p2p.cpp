#include "camera/p2p/p2p.h"

#include "camera/p2p/connector.h"
#include "camera/p2p/session.h"
#include "platform/settings.h"

#include <atomic>

namespace p2p {

namespace {

constexpr int mostSessions = 256;
constexpr size_t longestIdPart = 7;
constexpr Ms probeLifetime = 24h;
constexpr Ms settlingTime = 110ms;  // that the camera needs between the connect and the first data

using st_P2P_SessionSlot = std::shared_ptr<Session>;  // empty while it connects

// What all sessions share: the servers, the last probe, and the table of handles.
class Library {
public:
    static Library& instance()
    {
        static auto* library = new Library;  // outlives every static that may still close a session
        return *library;
    }

    bool isInitialized() const { return initialized_; }
    const std::string& serverString() const { return serverString_; }  // fixed once initialised

    int initialize(std::string_view serverString)
    {
        const std::lock_guard lock(mutex_);
        if (initialized_)
            return AlreadyInitialized;
        serverString_ = serverString;
        initialized_ = true;
        return Success;
    }

    Probe probe(std::uint16_t port, std::stop_token stop)
    {
        const auto made = probeNetwork(serverString_, port, stop);
        const std::lock_guard lock(mutex_);
        if (made.result == Success) {
            lastProbe_ = made;
            // Names that couldn't be found are asked for again: the phone may have been off line.
            lastResolveTime_ = made.servers.resolved ? std::optional(platform::now()) : std::nullopt;
        }
        return made;
    }

    Probe freshProbe(std::uint16_t port, std::stop_token stop)
    {
        if (const std::lock_guard lock(mutex_);
            lastResolveTime_ && platform::now() < *lastResolveTime_ + probeLifetime)
            return lastProbe_;
        return probe(port, stop);
    }

    void forgetProbe()
    {
        const std::lock_guard lock(mutex_);
        lastResolveTime_.reset();
    }

    int reserve()
    {
        const std::lock_guard lock(mutex_);
        for (int step = 1; step <= mostSessions; ++step)
            if (const int handle = (lastHandle_ + step) % mostSessions; slots_.try_emplace(handle).second)
                return lastHandle_ = handle;
        qCDebug(diagnostics, "Max Number Session(%d) is reached!! ", mostSessions);
        return TooManySessions;
    }

    void fill(int handle, std::shared_ptr<Session> session)
    {
        const std::lock_guard lock(mutex_);
        slots_[handle] = std::move(session);
    }

    // Two threads may close a session. The second must not free its handle: a new connect may have taken it.
    void release(int handle, const std::shared_ptr<Session>& session)
    {
        const std::lock_guard lock(mutex_);
        if (const auto slot = slots_.find(handle); slot != slots_.end() && slot->second == session)
            slots_.erase(slot);
    }

    std::shared_ptr<Session> session(int handle)
    {
        const std::lock_guard lock(mutex_);
        const auto slot = slots_.find(handle);
        return slot == slots_.end() ? nullptr : slot->second;
    }

private:
    std::mutex mutex_;
    std::atomic<bool> initialized_ = false;
    std::string serverString_;
    Probe lastProbe_;
    std::optional<Ms> lastResolveTime_;
    std::map<int, st_P2P_SessionSlot> slots_;  // by handle
    int lastHandle_ = 0;
};

Library& library()
{
    return Library::instance();
}

void settle(std::stop_token stop)
{
    std::mutex mutex;
    std::unique_lock lock(mutex);
    std::condition_variable_any().wait_for(lock, stop, settlingTime, [] { return false; });
}

int connectSlot(int handle, const st_P2P_DeviceId& wanted, int flags, std::uint16_t port,
                std::string_view serverString, std::stop_token stop)
{
    auto probe = library().freshProbe(port, stop);
    if (probe.result != Success)
        return probe.result;
    const bool foreignServers = serverString != library().serverString();
    if (foreignServers)
        probe.servers = Servers::resolve(serverString, stop);
    if (stop.stop_requested())
        return ConnectBroken;
    if (foreignServers && !probe.servers.resolved)
        return NameNotResolved;

    auto socket = Socket::open(port);
    if (!socket)
        return NoSocket;
    Connector connector(*socket, probe.servers, probe.lanHost, wanted, stop);
    const int result = connector.connect(flags);
    if (result != Success || flags == OnlineDetectOnly)
        return result;
    settle(stop);
    library().fill(handle, std::make_shared<Session>(std::move(socket), connector.session()));
    return handle;
}

// The checks with which every call on a session begins.
template <class Operation>
int onSession(int handle, bool argumentsAreGood, Operation operation)
{
    if (!library().isInitialized())
        return NotInitialized;
    if (!argumentsAreGood)
        return InvalidParameter;
    const auto session = library().session(handle);
    return session ? operation(session) : InvalidHandle;
}

bool isChannel(int channel)
{
    return channel >= 0 && channel < channelCount;
}

int closeSession(int handle, bool drain)
{
    return onSession(handle, true, [&](const auto& session) {
        session->close(drain);
        library().release(handle, session);
        return Success;
    });
}

}  // namespace

int P2P_Initialize(std::string_view serverString)
{
    return library().initialize(serverString);
}

int P2P_NetworkDetect(st_P2P_NetworkInfo* info, std::uint16_t port, std::stop_token stop)
{
    if (!library().isInitialized())
        return NotInitialized;
    if (!info)
        return InvalidParameter;
    const auto probe = library().probe(port, stop);
    *info = probe.info;
    return probe.result;
}

void prepare()
{
    P2P_Initialize(platform::settingText("camera.servers").toStdString());
    library().forgetProbe();
}

int P2P_ConnectByDID(std::string_view did, int bEnableLanSearch, std::uint16_t port, std::stop_token stop)
{
    if (!library().isInitialized())
        return NotInitialized;
    const auto id = st_P2P_DeviceId::fromText(did);
    if (!id)
        return InvalidId;
    return P2P_Connect(id->Prefix, int(id->SN), id->CheckCode, bEnableLanSearch, port,
                       library().serverString(), stop);
}

int P2P_Connect(std::string_view prefix, int serialNumber, std::string_view checkCode, int bEnableLanSearch,
                std::uint16_t port, std::string_view serverString, std::stop_token stop)
{
    if (!library().isInitialized())
        return NotInitialized;
    if (prefix.size() > longestIdPart || checkCode.size() > longestIdPart || serialNumber < 0)
        return InvalidId;
    const int handle = library().reserve();
    if (handle < 0)
        return handle;
    const st_P2P_DeviceId wanted{std::string(prefix), std::uint32_t(serialNumber), std::string(checkCode)};
    const int result = connectSlot(handle, wanted, bEnableLanSearch, port, serverString, stop);
    if (result < 0 || bEnableLanSearch == OnlineDetectOnly)
        library().release(handle, nullptr);
    return result;
}

int P2P_Connect_Break(std::stop_source& source)
{
    source.request_stop();
    return library().isInitialized() ? Success : NotInitialized;
}

int P2P_Send(int handle, int channel, const void* data, int length)
{
    return onSession(handle, isChannel(channel) && data && length > 0, [&](const auto& session) {
        return session->send(channel, {static_cast<const char*>(data), length});
    });
}

int P2P_Read(int handle, int channel, void* buffer, int* length, int timeOutMs)
{
    const bool argumentsAreGood = isChannel(channel) && buffer && length && *length > 0;
    const int result = onSession(handle, argumentsAreGood, [&](const auto& session) {
        return session->read(channel, static_cast<char*>(buffer), *length, Ms(timeOutMs));
    });
    if (result == InvalidHandle)
        *length = 0;
    return result;
}

int P2P_Query_Buffer(int handle, int channel, std::uint32_t* unsent, std::uint32_t* unread)
{
    return onSession(handle, isChannel(channel),
                     [&](const auto& session) { return session->query(channel, unsent, unread); });
}

bool isDrained(int handle)
{
    return onSession(handle, true, [&](const auto& session) { return int(session->isDrained()); }) == 1;
}

int P2P_Check(int handle, st_P2P_SessionInfo* info)
{
    return onSession(handle, info != nullptr, [&](const auto& session) { return session->check(*info); });
}

int P2P_Close(int handle)
{
    return closeSession(handle, true);
}

int P2P_ForceClose(int handle)
{
    return closeSession(handle, false);
}

}  // namespace p2p
