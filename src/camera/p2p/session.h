#pragma once

#include "camera/p2p/socket.h"
#include "camera/p2p/transfer.h"

#include <condition_variable>
#include <mutex>
#include <thread>

namespace p2p {

// An open session: its socket, its streams, and the two threads that serve them. Operations answer a Result.
class Session {
public:
    Session(std::unique_ptr<Socket> socket, st_P2P_SessionInfo info);
    ~Session() { close(false); }

    int send(int channel, QByteArrayView bytes);
    int read(int channel, char* into, int& length, Ms timeOut);
    int query(int channel, std::uint32_t* unsent, std::uint32_t* unread);
    bool isDrained();
    int check(st_P2P_SessionInfo& info);
    // When it returns, the threads have ended and the socket is closed. Several may call it at once.
    void close(bool drain);

private:
    void P2P_thread_send_DRW();
    void P2P_thread_recv_DRW();

    // These need the lock.
    int state() const { return closedByCaller_ ? ClosedByCaller : endReason_; }
    void end(Result reason);
    void run(const std::function<void()>& step);  // ends the session when memory runs out
    void take(const Message& message);
    void noticeSilence();

    std::unique_ptr<Socket> socket_;
    const st_P2P_SessionInfo info_;
    const Ms readySince_ = platform::now();

    std::mutex mutex_;
    std::condition_variable work_;
    std::condition_variable drained_;
    std::array<std::condition_variable, channelCount> readable_;
    Transfer transfer_;
    bool closedByCaller_ = false;
    Result endReason_ = Success;  // anything else stops the threads
    Ms nextSilenceAlive_{0};
    int aliveCounter_ = 0;  // keep-alives without an answer

    std::mutex closing_;
    std::thread receiver_;
    std::thread sender_;
};

}  // namespace p2p
