#include "platform/line.h"

#include <linux/genetlink.h>
#include <linux/nl80211.h>
#include <linux/wireless.h>
#include <sys/ioctl.h>
#include <sys/socket.h>
#include <unistd.h>
#include <cstring>

namespace platform {
namespace {

// The kernel tells of its drivers in parts, each with its length and kind before it.
using Parts = std::map<int, QByteArray>;

Parts partsOf(const QByteArray& bytes)
{
    Parts parts;
    nlattr head{};
    for (qsizetype at = 0; at + NLA_HDRLEN <= bytes.size(); at += NLA_ALIGN(head.nla_len)) {
        std::memcpy(&head, bytes.constData() + at, sizeof head);
        if (head.nla_len < NLA_HDRLEN)
            break;
        parts[head.nla_type & NLA_TYPE_MASK] = bytes.mid(at + NLA_HDRLEN, head.nla_len - NLA_HDRLEN);
    }
    return parts;
}

template <class Number>
QByteArray bytesOf(Number number)
{
    return {reinterpret_cast<const char*>(&number), sizeof number};
}

// Lists what a family of drivers knows. The answer is ready when send() returns.
QList<Parts> ask(int socket, quint16 family, quint8 command, const QByteArray& part = {})
{
    constexpr int headSize = NLMSG_HDRLEN + GENL_HDRLEN;
    const nlmsghdr head{quint32(headSize + part.size()), family, NLM_F_REQUEST | NLM_F_DUMP, 0, 0};
    const auto question = bytesOf(head) + bytesOf(genlmsghdr{command, 0, 0}) + part;
    ::send(socket, question.constData(), size_t(question.size()), 0);
    QList<Parts> answers;
    alignas(nlmsghdr) char bytes[32768];
    for (ssize_t left; (left = ::recv(socket, bytes, sizeof bytes, MSG_DONTWAIT)) > 0;) {
        for (auto* one = reinterpret_cast<nlmsghdr*>(bytes); NLMSG_OK(one, left);
             one = NLMSG_NEXT(one, left)) {
            if (one->nlmsg_type == family && one->nlmsg_len >= headSize)
                answers += partsOf({reinterpret_cast<char*>(one) + headSize, int(one->nlmsg_len) - headSize});
        }
    }
    return answers;
}

// Of the networks that are heard, the one that was joined.
QByteArray joinedNetwork(int socket, int interface)
{
    const auto asked =
        bytesOf(nlattr{NLA_HDRLEN + sizeof interface, NL80211_ATTR_IFINDEX}) + bytesOf(interface);
    for (auto& family : ask(socket, GENL_ID_CTRL, CTRL_CMD_GETFAMILY)) {
        if (family[CTRL_ATTR_FAMILY_NAME] != QByteArray("nl80211", 8))
            continue;
        quint16 id = 0;
        std::memcpy(&id, family[CTRL_ATTR_FAMILY_ID].constData(), sizeof id);
        for (auto& heard : ask(socket, id, NL80211_CMD_GET_SCAN, asked)) {
            auto network = partsOf(heard[NL80211_ATTR_BSS]);
            // The first element is the network's name: its kind, its length, then the text.
            const auto told = network[NL80211_BSS_INFORMATION_ELEMENTS];
            if (network[NL80211_BSS_STATUS] == bytesOf(quint32(NL80211_BSS_STATUS_ASSOCIATED)) &&
                told.startsWith('\0'))
                return told.mid(2, quint8(told[1]));
        }
    }
    return {};
}

}  // namespace

QString Line::wifiName() const
{
    char name[IW_ESSID_MAX_SIZE + 1] = {};
    iwreq request{};
    request.u.essid = {name, IW_ESSID_MAX_SIZE, 0};
    qstrncpy(request.ifr_name, QNetworkInterface::interfaceNameFromIndex(interface).toLatin1(), IFNAMSIZ);
    int socket = ::socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0);
    const bool isTold = ::ioctl(socket, SIOCGIWESSID, &request) == 0;
    ::close(socket);
    if (isTold)
        return QString::fromUtf8(name);
    // Drivers of Wi-Fi 7 don't answer that any more.
    socket = ::socket(AF_NETLINK, SOCK_RAW | SOCK_CLOEXEC, NETLINK_GENERIC);
    const auto joined = joinedNetwork(socket, interface);
    ::close(socket);
    return QString::fromUtf8(joined);
}

}  // namespace platform
