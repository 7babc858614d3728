#pragma once

#include <QByteArray>

#include <map>
#include <memory>

struct evp_pkey_st;

namespace simulator {

class Simulator;

// A key pair with which payment orders and results are signed.
class PaymentKey {
public:
    QByteArray sign(const QByteArray& content);  // RSA with SHA-1, in Base64
    QByteArray publicKey();                      // in Base64, without marker lines

private:
    evp_pkey_st* key();
    std::shared_ptr<evp_pkey_st> key_;  // made when first used
};

// The mall's key, and those of the payment services by their type.
struct PaymentKeys {
    explicit PaymentKeys(Simulator&) {}

    PaymentKey shop;
    std::map<int, PaymentKey> services;
};

}  // namespace simulator
