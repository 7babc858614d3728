#pragma once

#include "mall/records.h"
#include "model/preference.h"

// Paying an order through the payment application. The cloud signs what is to be paid, and publishes the key
// that proves the result; the phone holds no secret of either.
namespace mall {

struct Payment {
    enum Outcome {
        NotBegun,  // the payment application was never asked
        Paid,
        NotPaid,  // cancelled or refused
        Unclear,  // money may have moved, now or at an earlier attempt
    };
    Outcome outcome = NotBegun;
    // Why it didn't begin, the application's result when paid, else "resultStatus", "isSign" and "isSuccess".
    QJsonObject info{};
};

// What the payment service is asked to pay. A field without a text is left out.
struct KRPayOrderInfo {
    QString partner{}, seller{}, tradeNO{}, productName{}, productDescription{}, amount{}, notifyURL{};
    QString service{}, paymentType{}, inputCharset{}, itBPay{}, showUrl{}, rsaDate{}, appID{};
    QMap<QString, QString> extraParams{};

    static KRPayOrderInfo of(const ZMallOrder& order);
    QString description() const;
};

namespace KRGoodsPublic {

// Pays an order that the cloud has; one at a time, and none twice. `mayBegin` is asked at the last moment
// before money can move.
void handlePay(const ZMallOrder& order, std::function<void(const Payment&)> done,
               std::function<bool()> mayBegin = {});

// Whether the user has paid, or may have, so lately that the mall may not have heard of it yet.
bool hasUnsettledPayment();
// Why an order must not be deleted: the user has paid it, or may have, and the mall hasn't heard of it yet,
// or what it has paid for isn't renewed yet. Nothing when it may go.
QString whyToKeep(const QString& orderId, bool isListedAsPaid);
// By user and order: {"billId", "isPaid"} of a renewal that isn't done yet.
const model::MapPreference& openRenewals();

// By "aliPayPublicKey" and "tenPayPublicKey"; nothing when the look-up failed.
using PayKeys = QMap<QString, QString>;
void publicKeyWithPayType(const QStringList& payTypes,
                          std::function<void(const std::optional<PayKeys>&)> done);

// The value of the first pair with that name among name=value&name=value, also behind an address.
QString parseUrlParas(const QString& name, const QString& webaddress);

// What the payment application's result means for this order.
Payment checkPayResult(const QJsonObject& result, const ZMallOrder& order, const QString& publicKey);

}  // namespace KRGoodsPublic
}  // namespace mall
