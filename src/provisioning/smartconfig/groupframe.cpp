#include "provisioning/smartconfig/groupframe.h"

#include "platform/latelibrary.h"
#include "platform/log.h"
#include "provisioning/smartconfig/datagramloop.h"

#include <openssl/evp.h>
#include <numeric>

namespace provisioning {
namespace {

constexpr int blockSize = 16;
constexpr int longestPlainText = 240;  // one byte says how long its cipher is

const unsigned char* in(const QByteArray& bytes)
{
    return reinterpret_cast<const unsigned char*>(bytes.constData());
}

unsigned char* out(QByteArray& bytes)
{
    return reinterpret_cast<unsigned char*>(bytes.data());
}

QByteArray item(char type, const QByteArray& value)
{
    return value.isEmpty() ? value : type + (char(value.size()) + value);
}

QByteArray keyItem(char type, const FrameContent& content)
{
    return content.password.isEmpty() ? QByteArray()
                                      : item(type, preSharedKey(content.password, content.ssid));
}

std::optional<QByteArray> cipherOf(QByteArray plain, const FrameContent& content)
{
    if (plain.size() > longestPlainText)
        return {};
    plain.append((blockSize - plain.size() % blockSize) % blockSize, 0);
    const auto cipher = AES_Encrypt(plain, content.key.left(16));
    return cipher.size() == plain.size() ? std::optional(cipher) : std::nullopt;
}

}  // namespace

QByteArray frameV1(const FrameContent& content)
{
    const QByteArray plain = content.ssid + content.password + keyItem(1, content);
    const auto cipher = cipherOf(plain, content);
    if (!cipher)
        return {};
    return content.target + char(plain.size()) + content.authMode + char(content.ssid.size()) +
           char(content.password.size()) + *cipher;
}

QByteArray frameV4(const FrameContent& content)
{
    const auto cipher =
        cipherOf(item(1, QByteArray(1, content.authMode)) + item(2, content.ssid) +
                     item(3, content.password) + keyItem(5, content) + item(127, content.custom),
                 content);
    if (!cipher)
        return {};
    const char head[] = {4, 0, 12, char(cipher->size()), 0, 0};
    QByteArray frame = content.target + QByteArray(head, sizeof head) + *cipher;
    frame[10] = char(-std::accumulate(frame.cbegin(), frame.cend(), 0));
    return frame;
}

std::vector<quint32> groupsOf(const QByteArray& frame, int preambles)
{
    std::vector<quint32> groups;
    for (int i = 0; i < preambles; ++i)
        for (const quint8 mark : {18, 19, 20})
            groups.push_back(groupOf(234, mark, mark, mark));
    for (int i = 0; i < frame.size(); i += 2)
        groups.push_back(groupOf(234, quint8(21 + i / 2), frame[i], i + 1 < frame.size() ? frame[i + 1] : 0));
    return groups;
}

QByteArray AES_Encrypt(const QByteArray& plain, const QByteArray& key)
{
    if (plain.size() % blockSize != 0) {
        LOG(QStringLiteral("AES_Encrypt: plain block size is %1 bytes, it must be 16 bytes(128 bits).")
                .arg(plain.size()));
        return {};
    }
    const auto* aes = key.size() == 16   ? LIBCRYPTO(EVP_aes_128_ecb)()
                      : key.size() == 24 ? LIBCRYPTO(EVP_aes_192_ecb)()
                      : key.size() == 32 ? LIBCRYPTO(EVP_aes_256_ecb)()
                                         : nullptr;
    if (!aes) {
        LOG(QStringLiteral("AES_Encrypt: key length is %1 bytes, it must be 16, 24, or 32 bytes(128, 192, or "
                           "256 bits).")
                .arg(key.size()));
        return {};
    }
    const std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)> context(
        LIBCRYPTO(EVP_CIPHER_CTX_new)(), LIBCRYPTO(EVP_CIPHER_CTX_free));
    QByteArray cipher(plain.size() + blockSize, 0);
    int size = 0;
    if (!context || !LIBCRYPTO(EVP_EncryptInit_ex)(context.get(), aes, nullptr, in(key), nullptr) ||
        !LIBCRYPTO(EVP_EncryptUpdate)(context.get(), out(cipher), &size, in(plain), int(plain.size())))
        return {};
    return cipher.left(size);
}

QByteArray preSharedKey(const QByteArray& password, const QByteArray& ssid)
{
    QByteArray key(32, 0);
    LIBCRYPTO(PKCS5_PBKDF2_HMAC_SHA1)
    (password.constData(), int(password.size()), in(ssid), int(ssid.size()), 4096, int(key.size()), out(key));
    return key;
}

}  // namespace provisioning
