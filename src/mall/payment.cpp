#include "mall/payment.h"

#include "account/paying.h"
#include "mall/goodspublic.h"
#include "model/userdefault.h"
#include "platform/guard.h"
#include "platform/latelibrary.h"
#include "platform/reset.h"
#include "platform/settings.h"
#include "platform/timeofday.h"

#include <QDateTime>
#include <QRegularExpression>

#include <openssl/err.h>
#include <openssl/evp.h>
#include <openssl/pem.h>

namespace mall {
namespace {

using KRGoodsPublic::parseUrlParas;
using KRGoodsPublic::PayKeys;

const QString alipay = QStringLiteral("1"), alipayKey = QStringLiteral("aliPayPublicKey");
constexpr int succeeded = 9000, cancelled = 6001, refused = 4000;
constexpr std::chrono::minutes timeToPay{30};
constexpr std::chrono::seconds timeToSettle = 2 * timeToPay;  // by then the mall knows of the money

// Nothing in a value may end it or begin another pair.
QString harmless(QString text)
{
    return text.replace('"', u'＂').replace('&', u'＆');
}

QString unquoted(QString text)
{
    if (text.startsWith('"'))
        text.remove(0, 1);
    if (text.endsWith('"'))
        text.chop(1);
    return text;
}

// RSA with SHA-1; signature and key come in Base64.
bool isSignedBy(QString publicKey, const QString& content, const QString& sign)
{
    constexpr int lineLength = 76;
    publicKey.remove('\n').remove('\r');
    QByteArray pem = "-----BEGIN PUBLIC KEY-----\n";
    for (qsizetype at = 0; at < publicKey.size(); at += lineLength)
        pem += publicKey.mid(at, lineLength).toLatin1() + '\n';
    pem += "-----END PUBLIC KEY-----\n";

    const std::shared_ptr<BIO> source(LIBCRYPTO(BIO_new_mem_buf)(pem.constData(), int(pem.size())),
                                      LIBCRYPTO(BIO_free));
    const std::shared_ptr<EVP_PKEY> key(
        LIBCRYPTO(PEM_read_bio_PUBKEY)(source.get(), nullptr, nullptr, nullptr), LIBCRYPTO(EVP_PKEY_free));
    const std::shared_ptr<EVP_MD_CTX> context(LIBCRYPTO(EVP_MD_CTX_new)(), LIBCRYPTO(EVP_MD_CTX_free));
    const auto signature = QByteArray::fromBase64(sign.toLatin1()), text = content.toUtf8();
    const auto bytes = [](const QByteArray& of) { return reinterpret_cast<const uchar*>(of.constData()); };
    const bool holds = key && LIBCRYPTO(EVP_PKEY_is_a)(key.get(), "RSA") &&
                       LIBCRYPTO(EVP_DigestVerifyInit)(context.get(), nullptr, LIBCRYPTO(EVP_sha1)(), nullptr,
                                                       key.get()) == 1 &&
                       LIBCRYPTO(EVP_DigestVerify)(context.get(), bytes(signature), size_t(signature.size()),
                                                   bytes(text), size_t(text.size())) == 1;
    LIBCRYPTO(ERR_clear_error)();  // or the next secure connection of this thread would find it
    return holds;
}

// The part of a result that its signature proves: the plain pairs, or all that stands before the signature.
std::optional<QString> verifiedText(const QString& result, const QString& publicKey)
{
    const auto sign = unquoted(parseUrlParas("sign", result));
    auto pairs = result.split('&');
    pairs.removeIf([](const QString& pair) {
        return pair.count('=') != 1 || pair.startsWith("sign=") || pair.startsWith("sign_type=");
    });
    for (const QString& content : {QString(pairs.join('&')), result.left(result.indexOf("&sign_type="))}) {
        if (!sign.isEmpty() && isSignedBy(publicKey, content, sign))
            return content;
    }
    return {};
}

bool namesAnotherOrder(const QString& text, const ZMallOrder& order)
{
    const auto number = parseUrlParas("out_trade_no", text), amount = parseUrlParas("total_fee", text);
    return (!number.isEmpty() && unquoted(number) != order.orderId) ||
           (!amount.isEmpty() && centsOf(unquoted(amount)) != order.amount());
}

// By user and order. The mall hears of the money later than the phone does, and lists the order as open until
// then.
const model::PreferenceByUser<bool>& paidOrders()
{
    static const model::PreferenceByUser<bool> paid("paidOrders");
    return paid;
}

// By user and order, in seconds since 1970: when the order was handed to the payment application, unless that
// has said that no money moved. The answer may never come, and the program may have ended meanwhile.
const model::PreferenceByUser<qint64>& begunPayments()
{
    static const model::PreferenceByUser<qint64> begun("begunPayments");
    return begun;
}

qint64 now()
{
    return platform::timeOfDay().toSecsSinceEpoch();
}

// Whether the mall may still hear of money from an earlier attempt.
bool isUnsettled(const QString& user, const QString& orderId)
{
    return std::abs(now() - begunPayments()(user, orderId)) < timeToSettle.count();
}

// The one payment that is under way, and the keys.
class Till : public platform::Owner {
public:
    static Till& shared()
    {
        static Till till;
        return till;
    }

    bool isBusy() const { return done_ != nullptr; }
    void pay(const ZMallOrder& order, std::function<void(const Payment&)> done,
             std::function<bool()> mayBegin)
    {
        order_ = order;
        user_ = presentUser();
        begunBefore_ = begunPayments().entry({user_, order_.orderId});
        done_ = std::move(done);
        mayBegin_ = std::move(mayBegin);
        KRGoodsPublic::publicKeyWithPayType(
            {alipay}, step([this](const std::optional<PayKeys>& found) {
                if (!found)
                    return end({.info = {{"msg", "信息获取失败，请再次尝试"}}});
                sign(found->value(alipayKey));
            }));
    }

    PayKeys keys;

private:
    Till()
    {
        platform::atReset([this] {
            keys.clear();
            done_ = nullptr;
            user_.clear();
            end({});
        });
    }

    template <class Function>
    platform::Guarded<Till, Function> step(Function function)
    {
        return platform::guard(this, payment_.current(), std::move(function));
    }

    void sign(const QString& publicKey)
    {
        const auto text = KRPayOrderInfo::of(order_).description();
        userSDK().pay_signature(userToken(), alipay, text, step([=, this](const cloud::Answer& answer) {
                                    const auto signature = answer.json["result"]["signature"].toString();
                                    if (!answer.isAccepted() || signature.isEmpty())
                                        return end({.info = answer.json.toObject()});
                                    if (mayBegin_ && !mayBegin_())
                                        return end({});
                                    const auto encoded =
                                        QString::fromLatin1(platform::percentEncoded(signature));
                                    handOver(text + "&sign=\"" + encoded + "\"&sign_type=\"RSA\"", publicKey);
                                }));
    }

    void handOver(const QString& signedText, const QString& publicKey)
    {
        mayBePaid_ = isUnsettled(user_, order_.orderId);
        begunPayments().set(now(), user_, order_.orderId);
        platform::after(this, timeToPay, [this] { end({Payment::Unclear}); });
        account::alipayClient().payOrder(
            signedText, platform::settingText("payment.scheme"),
            step([=, this](const std::optional<QVariantMap>& result) {
                if (!result)
                    return end({.info = {{"msg", "此设备上没有支付宝，无法付款"}}});
                end(KRGoodsPublic::checkPayResult(QJsonObject::fromVariantMap(*result), order_, publicKey));
            }));
    }

    void end(Payment payment)
    {
        payment_.drop();
        platform::cancelAll(this);
        mayBegin_ = nullptr;
        if (payment.outcome == Payment::Paid)
            paidOrders().set(true, user_, order_.orderId);
        // That no money moved this time doesn't tell what became of an earlier attempt.
        if (payment.outcome == Payment::NotBegun || payment.outcome == Payment::NotPaid)
            begunPayments().setEntry({user_, order_.orderId}, begunBefore_);
        if (payment.outcome == Payment::NotPaid && mayBePaid_)
            payment.outcome = Payment::Unclear;
        if (const auto done = std::exchange(done_, nullptr))
            done(payment);
    }

    ZMallOrder order_;
    QString user_;            // who pays it
    QJsonValue begunBefore_;  // when it was last handed over without a clear answer
    bool mayBePaid_ = false;  // an earlier attempt may have moved the money
    std::function<void(const Payment&)> done_;
    std::function<bool()> mayBegin_;
    platform::Newest payment_;
};

}  // namespace

KRPayOrderInfo KRPayOrderInfo::of(const ZMallOrder& order)
{
    return {.partner = platform::settingText("payment.partner"),
            .seller = platform::settingText("payment.seller"),
            .tradeNO = order.orderId,
            .productName = harmless(order.name),
            .productDescription = harmless("" + order.skuDesc),
            .amount = yuanText(order.amount()),
            .notifyURL = platform::settingText("cloud.mall") + "/pays/pay_async_notify",
            .service = "mobile.securitypay.pay",
            .paymentType = "1",
            .inputCharset = "utf-8",
            .itBPay = QStringLiteral("%1m").arg(timeToPay.count()),
            .showUrl = platform::settingText("payment.showUrl")};
}

QString KRPayOrderInfo::description() const
{
    const std::pair<const char*, const QString&> fields[] = {
        {"partner", partner},          {"seller_id", seller},
        {"out_trade_no", tradeNO},     {"subject", productName},
        {"body", productDescription},  {"total_fee", amount},
        {"notify_url", notifyURL},     {"service", service},
        {"payment_type", paymentType}, {"_input_charset", inputCharset},
        {"it_b_pay", itBPay},          {"show_url", showUrl},
        {"sign_date", rsaDate},        {"app_id", appID}};
    QStringList pairs;
    for (const auto& [key, value] : fields) {
        if (!value.isNull())
            pairs += QLatin1String(key) + "=\"" + value + '"';
    }
    for (const auto& key : extraParams.keys())
        pairs += key + "=\"" + extraParams[key] + '"';
    return pairs.join('&');
}

void KRGoodsPublic::handlePay(const ZMallOrder& order, std::function<void(const Payment&)> done,
                              std::function<bool()> mayBegin)
{
    const auto info = KRPayOrderInfo::of(order);
    const char* fault = info.partner.isEmpty() || info.seller.isEmpty() ? "合作者id为空"
                        : order.orderId.isEmpty()                       ? "商品信息为空"
                        : paidOrders()(presentUser(), order.orderId)    ? "该订单已付款，请勿重复支付"
                        : Till::shared().isBusy()                       ? "上一笔支付尚未结束，请稍候"
                                                                        : nullptr;
    if (fault)
        done({.info = {{"msg", fault}}});
    else
        Till::shared().pay(order, std::move(done), std::move(mayBegin));
}

const model::MapPreference& KRGoodsPublic::openRenewals()
{
    static const model::MapPreference kept("openRenewals");
    return kept;
}

bool KRGoodsPublic::hasUnsettledPayment()
{
    const auto user = presentUser();
    return std::ranges::any_of(begunPayments().entry({user}).toObject().keys(),
                               std::bind_front(isUnsettled, user));
}

QString KRGoodsPublic::whyToKeep(const QString& orderId, bool isListedAsPaid)
{
    const auto user = presentUser();
    if (isListedAsPaid)
        return openRenewals().entry({user, orderId}).isObject()
                   ? QStringLiteral("该订单的续费尚未完成\n请打开“我的服务”后再删除")
                   : QString();
    if (paidOrders()(user, orderId))
        return QStringLiteral("该订单已付款，等待商城确认，不能删除");
    if (isUnsettled(user, orderId))
        return QStringLiteral("该订单的支付结果尚未确认，请稍后再删除");
    return {};
}

void KRGoodsPublic::publicKeyWithPayType(const QStringList& payTypes,
                                         std::function<void(const std::optional<PayKeys>&)> done)
{
    auto& keys = Till::shared().keys;
    if (keys.contains(alipayKey))
        return done(keys);
    userSDK().payPublicKeyWithToken(
        userToken(), payTypes.join(','), [&keys, done](const cloud::Answer& answer) {
            if (!answer.object()) {
                checkLogin(answer.json);
                return done({});
            }
            for (const QJsonValue entry : answer.json["result"].toArray()) {
                const auto type = platform::integerOf(entry["payType"]);
                if (const auto key = entry["publicKey"].toString();
                    !key.isEmpty() && (type == 1 || type == 2))
                    keys[type == 1 ? alipayKey : QStringLiteral("tenPayPublicKey")] = key;
            }
            done(keys);
        });
}

QString KRGoodsPublic::parseUrlParas(const QString& name, const QString& webaddress)
{
    // An address ends at its question mark; a later one belongs to a value.
    const QRegularExpression pair("(?:^(?:[^?&=]*\\?)?|&)" + QRegularExpression::escape(name) + "=+([^&]*)",
                                  QRegularExpression::CaseInsensitiveOption);
    return pair.match(webaddress).captured(1);
}

Payment KRGoodsPublic::checkPayResult(const QJsonObject& result, const ZMallOrder& order,
                                      const QString& publicKey)
{
    const auto status = platform::integerOf(result["resultStatus"]);
    const auto text = verifiedText(result["result"].toString(), publicKey);
    const bool isSuccess = text && parseUrlParas("success", *text) == "\"true\"";
    if (status == succeeded && isSuccess && !namesAnotherOrder(*text, order))
        return {Payment::Paid, result};
    return {status == cancelled || status == refused ? Payment::NotPaid : Payment::Unclear,
            {{"resultStatus", status}, {"isSign", text.has_value()}, {"isSuccess", isSuccess}}};
}

}  // namespace mall
