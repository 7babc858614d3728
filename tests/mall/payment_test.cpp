#include "mall/payment.h"

#include <QProcess>
#include <QTemporaryDir>

#include <gtest/gtest.h>

using namespace mall;

namespace {

// The payment service's key, held by another implementation than ours.
struct Signer {
    Signer() { run({"genrsa", "-out", key, "1024"}); }
    static QByteArray run(const QStringList& arguments, const QByteArray& input = {})
    {
        QProcess tool;
        tool.start("openssl", arguments);
        tool.write(input);
        tool.closeWriteChannel();
        EXPECT_TRUE(tool.waitForFinished() && tool.exitCode() == 0);
        return tool.readAllStandardOutput();
    }
    QString publicKey() const { return run({"rsa", "-in", key, "-pubout", "-outform", "DER"}).toBase64(); }
    QString sign(const QString& text) const
    {
        return run({"dgst", "-sha1", "-sign", key}, text.toUtf8()).toBase64();
    }

    QTemporaryDir folder;
    const QString key = folder.filePath("key.pem");
};

}  // namespace

TEST(PaymentText, NamesTheOrderAndLetsNoValueEscape)
{
    auto info =
        KRPayOrderInfo::of({.name = "A&total_fee=\"0.01\"", .currentPrice = 990, .num = 2, .orderId = "77"});
    info.partner = "p", info.seller = "s", info.notifyURL = "n", info.showUrl = "u";
    EXPECT_EQ(
        info.description().toStdString(),
        R"(partner="p"&seller_id="s"&out_trade_no="77"&subject="A＆total_fee=＂0.01＂"&body=""&total_fee="19.80")"
        R"(&notify_url="n"&service="mobile.securitypay.pay"&payment_type="1"&_input_charset="utf-8")"
        R"(&it_b_pay="30m"&show_url="u")");
    const KRPayOrderInfo extended{.partner = "p", .appID = "a", .extraParams = {{"k", "v"}, {"l", ""}}};
    EXPECT_EQ(extended.description().toStdString(), R"(partner="p"&app_id="a"&k="v"&l="")");
}

TEST(PaymentResult, IsPaidOnlyWhenItsSignedTextSaysSo)
{
    const Signer service, stranger;
    const ZMallOrder order{.currentPrice = 990, .num = 2, .orderId = "77"};
    const QString ours = R"(out_trade_no="77"&subject="看护"&total_fee="19.8")", yes = R"(&success="true")";
    const QString equals = R"(&body="a=b")";
    const auto with = [](const QString& text, const QString& sign) -> QString {
        return text + R"(&sign_type="RSA"&sign=")" + sign + '"';
    };
    const auto signedWhole = [&](const QString& text) { return with(text, service.sign(text)); };
    const auto good = signedWhole(ours + yes);
    const struct {
        const char* what;
        QJsonValue status;
        QString result;
        Payment::Outcome outcome;
    } cases[] = {
        {"good", "9000", good, Payment::Paid},
        {"a bare signature", 9000, ours + yes + "&sign=" + service.sign(ours + yes), Payment::Paid},
        {"a name like a pair", 9000, signedWhole(R"(subject="a?success="false"?total_fee=1"&)" + ours + yes),
         Payment::Paid},
        {"a value with = is signed", 9000, signedWhole(ours + equals + yes), Payment::Paid},
        {"or left out", 9000, with(ours + equals + yes, service.sign(ours + yes)), Payment::Paid},
        {"cancelled", "6001", good, Payment::NotPaid},
        {"refused", 4000, "", Payment::NotPaid},
        {"still in hand", 8000, good, Payment::Unclear},
        {"no status", {}, good, Payment::Unclear},
        {"no text", 9000, "", Payment::Unclear},
        {"no success", 9000, signedWhole(ours + R"(&success="false")"), Payment::Unclear},
        {"another key", 9000, with(ours + yes, stranger.sign(ours + yes)), Payment::Unclear},
        {"success beside the signed text", 9000, signedWhole(ours) + yes, Payment::Unclear},
        {"success in a pair that is left out", 9000, R"(success=="true"&)" + signedWhole(ours),
         Payment::Unclear},
        {"another order", 9000, signedWhole(QString(ours).replace("77", "78") + yes), Payment::Unclear},
        {"another amount", 9000, signedWhole(QString(ours).replace("19.8", "0.01") + yes), Payment::Unclear}};
    const auto key = service.publicKey().insert(64, '\n');
    for (const auto& [what, status, result, outcome] : cases)
        EXPECT_EQ(
            KRGoodsPublic::checkPayResult({{"resultStatus", status}, {"result", result}}, order, key).outcome,
            outcome)
            << what;

    for (const char* noKey : {"", "AAAA"}) {
        const auto payment =
            KRGoodsPublic::checkPayResult({{"resultStatus", 9000}, {"result", good}}, order, noKey);
        EXPECT_EQ(payment.outcome, Payment::Unclear);
        EXPECT_EQ(payment.info["isSign"], false);
    }
}
