#include "platform/json.h"
#include "platform/settings.h"
#include "simulator/peers/cloudapi.h"
#include "simulator/peers/mall.h"
#include "simulator/peers/payment.h"
#include "simulator/simulator.h"

namespace simulator {

namespace {

constexpr int alipay = 1;

struct Outcome {
    int status;
    bool charges;
};
const std::map<QString, Outcome> outcomes = {{"paid", {9000, true}},     {"cancelled", {6001, false}},
                                             {"refused", {4000, false}}, {"unclear", {8000, true}},
                                             {"cut", {9000, true}},      {"forged", {9000, false}},
                                             {"other", {9000, false}}};

QString valueIn(const QString& pairs, const QString& name)
{
    return ('&' + pairs).section('&' + name + "=\"", 1).section('"', 0, 0);
}

// Stands for the payment application and the service behind it. It takes an order text that the mall has
// signed, tells the mall of the money, and answers as it is told to.
class PaymentService : public Peer {
public:
    explicit PaymentService(Simulator& home) : mall_(home.shared<Mall>()), keys_(home.shared<PaymentKeys>())
    {
        home.https().on("/payment", [this](const WebRequest& request, const WebCaller& caller) {
            const CloudReply reply(pay(fieldsOf(request.body)["order"]));
            outcome_ == "cut" ? caller.answerHalf(reply) : caller.answer(reply);
        });
        home.control().onLater("payments", [this](const QJsonObject& call, const Control::Answer& answer) {
            if (call.contains("outcome")) {
                if (!outcomes.contains(call["outcome"].toString()))
                    return answer.fault("There is no such outcome");
                outcome_ = call["outcome"].toString();
                charges_ = call["charges"].toBool(outcomes.at(outcome_).charges);
                signsAll_ = call["signsAll"].toBool();
                tellsLater_ = call["later"].toBool();
            }
            answer(std::exchange(charged_, {}));
        });
        home.control().on("signPayment", [this](const QJsonObject& call) {
            const auto type = call["payType"].toInt(alipay);
            return QString::fromLatin1(keys_.services[type].sign(call["content"].toString().toUtf8()));
        });
    }

private:
    // The order that the text names, if the mall has signed it and is still owed just that amount.
    Possession* orderOf(const QString& text, const QString& signature)
    {
        const auto order = mall_.orders.find(valueIn(text, "out_trade_no").toInt());
        if (keys_.shop.sign(text.toUtf8()) != QByteArray::fromPercentEncoding(signature.toLatin1()) ||
            valueIn(text, "partner") != platform::settingText("payment.partner") ||
            order == mall_.orders.end())
            return nullptr;
        const auto& members = order->second.members;
        const auto owed = QString::number(platform::numberOf(members["totalPrice"]), 'f', 2);
        const bool isOwed = members["status"] == unpaid && !untold_.contains(members["id"].toString());
        return isOwed && valueIn(text, "total_fee") == owed ? &order->second : nullptr;
    }

    QJsonObject pay(const QString& signedText)
    {
        auto text = signedText.section("&sign=", 0, 0);
        auto* order = orderOf(text, valueIn(signedText, "sign"));
        if (order && charges_) {
            if (tellsLater_)
                untold_.insert(order->members["id"].toString());
            else
                mall_.pay(*order);
            charged_ += valueIn(text, "total_fee");
        }
        const int status = outcomes.at(order ? outcome_ : "refused").status;
        if (outcome_ == "other")
            text.replace("out_trade_no=\"", "out_trade_no=\"9");
        return {{"resultStatus", QString::number(status)}, {"result", status == 9000 ? resultOf(text) : ""}};
    }

    QString resultOf(const QString& order)
    {
        const QString text = order + "&success=\"true\"";
        auto pairs = text.split('&');
        pairs.removeIf([this](const QString& pair) { return !signsAll_ && pair.count('=') != 1; });
        auto& key = outcome_ == "forged" ? keys_.shop : keys_.services[alipay];
        return text + "&sign_type=\"RSA\"&sign=\"" + key.sign(pairs.join('&').toUtf8()) + '"';
    }

    Mall& mall_;
    PaymentKeys& keys_;
    QString outcome_ = "paid";
    bool charges_ = true, signsAll_ = false, tellsLater_ = false;
    QSet<QString> untold_;  // orders that the mall doesn't know to be paid
    QJsonArray charged_;
};

const AddPeer<PaymentService> service;

}  // namespace

}  // namespace simulator
