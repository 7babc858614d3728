#include "app/settingscheck.h"

#include "platform/files.h"
#include "platform/settings.h"

#include <QJsonArray>
#include <QUrl>

#include <algorithm>

namespace app {
namespace {

enum Kind { Text, Address, SafeAddress, Hex, Number, Port, Flag, Certificates, BitOrder };
enum Need { Fatal, Wanted, Optional };

struct Row {
    const char* key;
    Kind kind;
    Need need = Wanted;
};

constexpr Row rows[] = {
    {"developer.key", Text, Fatal},
    {"developer.secret", Text, Fatal},
    {"cloud.user", Address, Fatal},
    {"cloud.data", Address, Fatal},
    {"cloud.mall", SafeAddress},
    {"cloud.help", Address, Optional},
    {"mqtt.host", Text},
    {"mqtt.port", Port},
    {"certificates", Certificates, Optional},
    {"hub.password", Text},
    {"hub.accessPointPassword", Text},
    {"module.user", Text},
    {"module.password", Text},
    {"deviceKeys.wificast", Hex},
    {"deviceKeys.camera", Hex},
    {"camera.servers", Text},
    {"camera.serverMask.table", Hex},
    {"camera.serverMask.start", Hex},
    {"camera.scrambler.table", Hex},
    {"camera.scrambler.start", Hex},
    {"camera.scrambler.check", Hex},
    {"camera.firmware", Address},
    {"ir.bitOrder", BitOrder},
    {"shop.page", Address},
    {"shop.browser", Address},
    {"payment.partner", Text},
    {"payment.seller", Text},
    {"payment.scheme", Text},
    {"payment.showUrl", Text},
    {"payment.simulated", Address, Optional},
    {"outdoors.weather", Address, Optional},
    {"outdoors.pm25", Address, Optional},
    {"outdoors.token", Text, Optional},
    {"sharing.weixin", Text, Optional},
    {"sharing.qq", Text, Optional},
    {"service.telephone", Text, Optional},
    {"desk", Text, Optional},
    {"phone.wifiName", Text, Optional},
    {"phone.latitude", Number, Optional},
    {"phone.longitude", Number, Optional},
    {"phone.city", Text, Optional},
    {"phone.model", Text, Optional},
    {"phone.name", Text, Optional},
    {"phone.systemName", Text, Optional},
    {"phone.systemVersion", Text, Optional},
    {"phone.applicationId", Text, Optional},
    {"phone.pushToken", Text, Optional},
    {"phone.ownCamera", Flag, Optional},
    {"phone.keyboardHeight", Number, Optional},
};

bool isHex(const QString& text)
{
    const auto isDigit = [](QChar c) { return QStringLiteral("0123456789abcdefABCDEF").contains(c); };
    return text.size() % 2 == 0 && std::ranges::all_of(text, isDigit);
}

bool isBitOrder(const QJsonArray& order)
{
    QList<int> bits;
    for (const QJsonValue bit : order)
        bits += bit.toInt(-1);
    std::ranges::sort(bits);
    return bits == QList<int>{0, 1, 2, 3, 4, 5, 6, 7};
}

QString missedByCertificates(const QJsonValue& names)
{
    if (!names.isArray())
        return QStringLiteral("a list of files");
    for (int i = 0; i < names.toArray().size(); ++i) {
        const auto file = platform::settingPath(QStringLiteral("certificates.%1").arg(i));
        if (!platform::readFile(file).value_or(QByteArray()).contains("-----END CERTIFICATE-----"))
            return QStringLiteral("a list of files with certificates (PEM): %1 can't be read or has none")
                .arg(file);
    }
    return {};
}

// What a value should be, or nothing when it is that.
QString missed(const QJsonValue& value, Kind kind)
{
    const auto unless = [](bool fits, const char* wanted) { return fits ? QString() : QString(wanted); };
    const auto text = value.toString();
    switch (kind) {
        case Text:
            return unless(value.isString(), "a text");
        case Address:
        case SafeAddress: {
            const QUrl url(text, QUrl::StrictMode);
            const bool isWeb = url.scheme() == u"https" || (url.scheme() == u"http" && kind == Address);
            return unless(url.isValid() && isWeb && !url.host().isEmpty(),
                          kind == Address ? "an address (https://…)" : "HTTPS (https://…) to be safe");
        }
        case Hex:
            return unless(!text.isEmpty() && isHex(text), "a text of hexadecimal digits");
        case Number:
            return unless(value.isDouble(), "a number");
        case Port:
            return unless(value.toInt() > 0 && value.toInt() < 65536, "a port number");
        case Flag:
            return unless(value.isBool(), "true or false");
        case Certificates:
            return missedByCertificates(value);
        case BitOrder:
            return unless(isBitOrder(value.toArray()), "a list of the numbers 0 to 7");
    }
    return {};
}

}  // namespace

SettingFaults checkSettings()
{
    SettingFaults faults;
    for (const auto& row : rows) {
        const auto value = platform::setting(row.key);
        const bool isEmpty = value.isUndefined() || value.isNull() || value == QJsonValue(QString());
        if (isEmpty && row.need == Optional)
            continue;
        const auto wanted = isEmpty ? QStringLiteral("is missing") : missed(value, row.kind);
        if (!wanted.isEmpty())
            (row.need == Fatal ? faults.fatal : faults.others) +=
                QStringLiteral("the setting \"%1\" %2").arg(row.key, isEmpty ? wanted : "must be " + wanted);
    }
    return faults;
}

}  // namespace app
