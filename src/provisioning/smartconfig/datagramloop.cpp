#include "provisioning/smartconfig/datagramloop.h"

#include "platform/line.h"
#include "provisioning/trace.h"

#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>
#include <condition_variable>
#include <mutex>

namespace provisioning {
namespace {

using namespace std::chrono_literals;

constexpr auto lineLasts = 1s;  // until it is chosen anew

// Sends into the home, wherever other traffic goes: the device listens there, and only there may the pass
// phrase be heard. While there is no such line, nothing is sent.
class Socket {
public:
    ~Socket() { close(); }

    bool send(const Datagram& datagram, quint16 port)
    {
        if (const auto now = std::chrono::steady_clock::now(); now >= nextChoice_) {
            nextChoice_ = now + lineLasts;
            chooseLine();
        }
        if (socket_ < 0)
            return false;
        sockaddr_in to{};
        to.sin_family = AF_INET;
        to.sin_addr.s_addr = htonl(datagram.group);
        to.sin_port = htons(port);
        return ::sendto(socket_, datagram.payload.constData(), size_t(datagram.payload.size()), 0,
                        reinterpret_cast<const sockaddr*>(&to), sizeof to) >= 0;
    }

private:
    void close()
    {
        if (socket_ >= 0)
            ::close(std::exchange(socket_, -1));
    }

    void chooseLine()
    {
        const auto line = platform::bestLine();
        ip_mreqn into{};
        into.imr_ifindex = line && line->leadsHome() ? line->interface : 0;
        if (into.imr_ifindex == 0)
            return close();
        if ((socket_ < 0 && !createSocket()) ||
            ::setsockopt(socket_, IPPROTO_IP, IP_MULTICAST_IF, &into, sizeof into) != 0)
            close();
    }

    bool createSocket()
    {
        socket_ = ::socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0);
        if (socket_ < 0) {
            traceLater("Err to create socket", Tag::SmartConfig);
            return false;
        }
        const int off = 0;
        const timeval longestWait{0, 100'000};  // for a busy radio, since whoever stops waits for the thread
        ::setsockopt(socket_, IPPROTO_IP, IP_MULTICAST_LOOP, &off, sizeof off);
        ::setsockopt(socket_, SOL_SOCKET, SO_SNDTIMEO, &longestWait, sizeof longestWait);
        return true;
    }

    int socket_ = -1;
    std::chrono::steady_clock::time_point nextChoice_;
};

}  // namespace

DatagramLoop::DatagramLoop(std::vector<Datagram> pass, quint16 port, Listener listener)
    : thread_([this, pass = std::move(pass), port, listener = std::move(listener)](std::stop_token stop) {
          Socket socket;
          std::mutex alone;
          std::unique_lock lock(alone);
          std::condition_variable_any alarm;
          while (goesOn_ && !pass.empty()) {
              bool failed = false;
              for (const auto& datagram : pass) {
                  if (!socket.send(datagram, port) && !std::exchange(failed, true) && listener.failed)
                      listener.failed(datagram);
                  alarm.wait_for(lock, stop, datagram.pause, [] { return false; });
                  if (stop.stop_requested())
                      return;
              }
          }
          if (listener.finished)
              listener.finished();
      })
{
}

}  // namespace provisioning
