#pragma once

#include <compare>
#include <cstdint>
#include <stop_token>
#include <string>
#include <string_view>

// The link to a camera: it is found by its id on the home network, through the rendezvous servers or through
// a relay, and eight reliable byte streams are carried to it over UDP. Every function may be called from any
// thread; those that say so block, and are not for the main loop.
//
// Time-outs (of the probe, a connect, a silent camera) follow the running clock. The pace of the wire and the
// wait of a read are real time, so that data flow while a test holds the clock.
namespace p2p {

// What all functions answer; 0 and more is success.
enum Result : int {
    Success = 0,
    NotInitialized = -1,
    AlreadyInitialized = -2,
    TimeOut = -3,
    InvalidId = -4,
    InvalidParameter = -5,
    NotOnline = -6,
    NameNotResolved = -7,
    InvalidPrefix = -8,
    InvalidHandle = -11,
    ClosedByRemote = -12,
    ClosedByTimeOut = -13,
    ClosedByCaller = -14,
    TooManySessions = -17,
    NoSocket = -18,
    ConnectBroken = -19,
    OutOfMemory = -20,
};

constexpr int channelCount = 8;

// An IPv4 end point; a.b.c.d has a in the highest byte.
struct Address {
    std::uint32_t host = 0;
    std::uint16_t port = 0;

    std::string hostText() const;
    auto operator<=>(const Address&) const = default;
};

struct st_P2P_NetworkInfo {
    bool internet = false;
    bool namesResolved = true;
    bool serverHello = false;
    int NATType = 0;  // 0 unknown, 1 lets other ports answer, 2 the same port for all, 3 a port for each
    std::string MyLanIP = "0.0.0.0";
    std::string MyWanIP = "0.0.0.0";
};

struct st_P2P_SessionInfo {
    int Skt = -1;
    Address RemoteAddr;
    Address MyLocalAddr;
    Address MyWanAddr;
    std::uint32_t ConnectTime = 0;  // seconds since the session became ready
    std::string DID;
    std::uint8_t role = 0;            // 0: client
    std::uint8_t ConnectionMode = 0;  // 0 direct, 1 through a relay
};

// The bits of `bEnableLanSearch`. Bits 1 to 4 are the length of the direct phase in seconds (0: 4.5, 15:
// none).
enum ConnectFlags : int { LanSearch = 0x01, NoDirectPhase = 0x1E, NoRelay = 0x20, OnlineDetectOnly = 0x7F };

int P2P_Initialize(std::string_view serverString);
// Asks the servers how they see the phone. Blocks for up to 7 seconds, or until it is stopped.
int P2P_NetworkDetect(st_P2P_NetworkInfo* info, std::uint16_t port, std::stop_token stop = {});
// For the main loop, before a camera is started. Initialises with the servers of the settings, and has the
// next connect ask them anew how they see the phone.
void prepare();

// Answers the handle of a new session. Blocks until then, for up to 12 seconds after the probe.
int P2P_ConnectByDID(std::string_view did, int bEnableLanSearch, std::uint16_t port,
                     std::stop_token stop = {});
int P2P_Connect(std::string_view prefix, int serialNumber, std::string_view checkCode, int bEnableLanSearch,
                std::uint16_t port, std::string_view serverString, std::stop_token stop = {});
// Every connect that holds a token of this source, now or later, ends with ConnectBroken, unless it has
// already found the camera.
int P2P_Connect_Break(std::stop_source& source);

// Never blocks. Answers the length.
int P2P_Send(int handle, int channel, const void* data, int length);
// Waits for `*length` bytes, and sets it to the number that came: there may be some even when the answer is
// TimeOut or an end of the session, and fewer with Success when the camera is lost. Returns at once when the
// session ends, so the time-out may be long.
int P2P_Read(int handle, int channel, void* buffer, int* length, int timeOutMs);
int P2P_Query_Buffer(int handle, int channel, std::uint32_t* unsent, std::uint32_t* unread);
bool isDrained(int handle);  // the camera has all that was written
int P2P_Check(int handle, st_P2P_SessionInfo* info);
// Blocks until the camera has all that was written, or is given up. A session that has ended by itself keeps
// its handle until it is closed.
int P2P_Close(int handle);
int P2P_ForceClose(int handle);  // returns at once

}  // namespace p2p
