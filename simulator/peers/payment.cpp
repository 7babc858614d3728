#include "simulator/peers/payment.h"

#include <openssl/evp.h>
#include <openssl/rsa.h>
#include <openssl/x509.h>

namespace simulator {

evp_pkey_st* PaymentKey::key()
{
    // A request waits for this. Finding the primes of a longer key can take seconds on a busy machine.
    constexpr unsigned bits = 1024;
    if (!key_)
        key_.reset(EVP_RSA_gen(bits), &EVP_PKEY_free);
    return key_.get();
}

QByteArray PaymentKey::sign(const QByteArray& content)
{
    const std::unique_ptr<EVP_MD_CTX, void (*)(EVP_MD_CTX*)> context(EVP_MD_CTX_new(), &EVP_MD_CTX_free);
    QByteArray signature(EVP_PKEY_get_size(key()), Qt::Uninitialized);
    auto length = size_t(signature.size());
    if (EVP_DigestSignInit(context.get(), nullptr, EVP_sha1(), nullptr, key()) != 1 ||
        EVP_DigestSign(context.get(), reinterpret_cast<unsigned char*>(signature.data()), &length,
                       reinterpret_cast<const unsigned char*>(content.data()), size_t(content.size())) != 1)
        qFatal("A payment can't be signed");
    return signature.left(qsizetype(length)).toBase64();
}

QByteArray PaymentKey::publicKey()
{
    unsigned char* written = nullptr;
    const int length = i2d_PUBKEY(key(), &written);
    const auto text = QByteArray(reinterpret_cast<char*>(written), std::max(0, length)).toBase64();
    OPENSSL_free(written);
    return text;
}

}  // namespace simulator
