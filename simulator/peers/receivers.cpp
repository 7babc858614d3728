#include "simulator/peers/receivers.h"

#include <linux/filter.h>
#include <linux/if_ether.h>
#include <linux/if_packet.h>
#include <net/if.h>
#include <netinet/in.h>
#include <openssl/evp.h>
#include <sys/socket.h>
#include <unistd.h>

namespace simulator {

namespace {

constexpr int destination = 16;  // in an IP header
constexpr int ipHeader = 20;

int openPacketSocket()
{
    const int socket = ::socket(AF_PACKET, SOCK_DGRAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0);
    sock_filter onlyGroups[] = {
        BPF_STMT(BPF_LD | BPF_B | BPF_ABS, destination),
        BPF_STMT(BPF_ALU | BPF_AND | BPF_K, 0xf0),
        BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, 0xe0, 0, 1),
        BPF_STMT(BPF_RET | BPF_K, ipHeader),  // nothing of the content
        BPF_STMT(BPF_RET | BPF_K, 0),
    };
    const sock_fprog filter{std::size(onlyGroups), onlyGroups};
    sockaddr_ll cable{};
    cable.sll_family = AF_PACKET;
    cable.sll_protocol = htons(ETH_P_IP);
    cable.sll_ifindex = int(if_nametoindex("home"));
    if (socket < 0 || setsockopt(socket, SOL_SOCKET, SO_ATTACH_FILTER, &filter, sizeof filter) != 0 ||
        bind(socket, reinterpret_cast<const sockaddr*>(&cable), sizeof cable) != 0)
        qFatal("Nobody can listen to the cable: %s", strerror(errno));
    return socket;
}

const unsigned char* bytesOf(const QByteArray& bytes)
{
    return reinterpret_cast<const unsigned char*>(bytes.constData());
}

QByteArray decrypted(const QByteArray& cipher, const QByteArray& key)
{
    const std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)> context(EVP_CIPHER_CTX_new(),
                                                                                  EVP_CIPHER_CTX_free);
    QByteArray plain(cipher.size() + 16, 0);
    int size = 0;
    if (key.size() >= 16 &&
        EVP_DecryptInit_ex(context.get(), EVP_aes_128_ecb(), nullptr, bytesOf(key), nullptr) &&
        EVP_CIPHER_CTX_set_padding(context.get(), 0))
        EVP_DecryptUpdate(context.get(), reinterpret_cast<unsigned char*>(plain.data()), &size,
                          bytesOf(cipher), int(cipher.size()));
    return plain.left(size);
}

QByteArray wpaKey(const QByteArray& name, const QByteArray& password)
{
    QByteArray key(32, 0);
    PKCS5_PBKDF2_HMAC_SHA1(password.constData(), int(password.size()), bytesOf(name), int(name.size()), 4096,
                           32, reinterpret_cast<unsigned char*>(key.data()));
    return key;
}

}  // namespace

Antenna::Antenna(std::function<void(const Overheard&)> hear)
    : hear_(std::move(hear)), notifier_(openPacketSocket(), QSocketNotifier::Read)
{
    QObject::connect(&notifier_, &QSocketNotifier::activated, &notifier_, [this] { listen(); });
}

Antenna::~Antenna()
{
    notifier_.setEnabled(false);
    close(int(notifier_.socket()));
}

void Antenna::listen()
{
    // More than the socket holds; a sender without pauses would never let go.
    constexpr int mostAtOnce = 2000;
    std::array<quint8, ipHeader> head;
    for (int i = 0; i < mostAtOnce && recv(int(notifier_.socket()), head.data(), ipHeader, 0) == ipHeader;
         ++i) {
        const auto* to = &head[destination];
        hear_({{to[0], to[1], to[2], to[3]}, head[2] << 8 | head[3]});
    }
}

void Pieces::take(int number, int value)
{
    if (const auto known = values_.find(number); known != values_.end() && known->second != value)
        clear();
    values_[number] = value;
}

std::optional<std::vector<int>> Pieces::first(int count) const
{
    std::vector<int> values;
    for (auto piece = values_.begin(); int(values.size()) < count; ++piece) {
        if (piece == values_.end() || piece->first != int(values.size()))
            return {};
        values.push_back(piece->second);
    }
    return values;
}

std::optional<Wifi> LengthReceiver::hear(const Overheard& datagram)
{
    constexpr int markerValue = 200, asStation = 9;
    constexpr std::array<quint8, 4> markerGroups[] = {{224, 99, 104, 110}, {224, 110, 101, 108}};
    const auto& to = datagram.group;
    for (const size_t i : {0, 1})
        if (to == markerGroups[i])
            markers_[i] = datagram.length;
    if (to[0] != 224 || to[1] != 115 || to[2] != 105)
        return {};
    pieces_.take(to[3], datagram.length);
    const auto head = pieces_.first(1);
    if (!head || markers_[0] == 0 || markers_[0] != markers_[1])
        return {};
    const int zero = markers_[0] - markerValue;
    const auto lengths = pieces_.first(head->front() - zero + 1);
    if (!lengths)
        return {};
    pieces_.clear();

    // The count, the mode, then the name and the pass phrase, each behind its length.
    QByteArray message;
    for (const int length : *lengths)
        message += char(length - zero);
    if (message.size() < 4 || message[1] != asStation)
        return {};
    const auto name = message.mid(3, quint8(message[2])), rest = message.mid(3 + name.size());
    if (rest.isEmpty() || quint8(rest[0]) != rest.size() - 1)
        return {};
    return Wifi{QString::fromUtf8(name), QString::fromUtf8(rest.mid(1))};
}

std::optional<Wifi> GroupReceiver::hear(const Overheard& datagram)
{
    constexpr int firstMark = 18, firstPiece = 21, headPieces = 5;
    const auto& to = datagram.group;
    if (to[0] != 234 || to[1] < firstMark)
        return {};
    // Frames of another version are sent with another length than the first mark.
    if (to[1] < firstPiece && to[1] == to[2] && to[2] == to[3] &&
        (to[1] == firstMark || datagram.length == preamble_[0]))
        preamble_[to[1] - firstMark] = datagram.length;
    if (to[1] < firstPiece || std::ranges::count(preamble_, datagram.length) != 3)
        return {};
    pieces_.take(to[1] - firstPiece, to[2] << 8 | to[3]);
    const auto head = pieces_.first(headPieces);
    const auto pairs = head ? pieces_.first(headPieces + (((*head)[3] >> 8) + 15) / 16 * 8) : head;
    if (!pairs)
        return {};
    pieces_.clear();

    QByteArray frame;
    for (const int pair : *pairs)
        frame.append(char(pair >> 8)).append(char(pair));
    if (std::exchange(lastFrame_, frame) != frame)
        lastWifi_ = open(frame);
    return lastWifi_;
}

// Target, plain length, kind of authentication, the lengths of name and pass phrase, then the cipher.
std::optional<Wifi> GroupReceiver::open(const QByteArray& frame) const
{
    constexpr int wpa = 2;
    if (!frame.startsWith(QByteArray(6, '\xff')) || frame[7] != wpa)
        return {};
    const auto plain = decrypted(frame.mid(10), key_);
    const auto name = plain.left(quint8(frame[8])), password = plain.mid(name.size(), quint8(frame[9]));
    QByteArray expected = name + password;
    if (!password.isEmpty())
        expected += "\x01\x20" + wpaKey(name, password);
    if (expected.size() != quint8(frame[6]) || expected.leftJustified(plain.size(), 0) != plain)
        return {};
    return Wifi{QString::fromUtf8(name), QString::fromUtf8(password)};
}

}  // namespace simulator
