#include "simulator/peers/ircodes.h"

#include "platform/database.h"
#include "platform/files.h"
#include "platform/settings.h"

#include <QCryptographicHash>
#include <QJsonArray>
#include <QRegularExpression>
#include <QTemporaryDir>

#include <minizip/zip.h>

namespace simulator {

namespace {

const auto keys = QStringLiteral(
                      "POWER MUTE OK UP DOWN LEFT RIGHT CHUP CHDOWN VOLUP VOLDOWN EXIT BACK CH0 CH1 CH2 "
                      "CH3 CH4 CH5 CH6 CH7 CH8 CH9")
                      .split(' ');

const QStringList scanKeys = {"Test", "Confirm"};

// The signal of an air conditioner: the head of a common remote control's, the mark of the code set, a digit
// for each of these, which is the place of its value, and a check digit.
const std::pair<QString, QStringList> airState[] = {
    {"KEY", QStringLiteral("ON OFF AUTO COOL HEAT DEH AIRNESS LOW MEDIUM HIGH TEMPUP TEMPDOWN").split(' ')},
    {"POWER", {"OFF", "ON"}},
    {"MODE", {"AUTO", "COOL", "HEAT", "DEH", "AIRNESS"}},
    {"TEMP", QStringLiteral("16 17 18 19 20 21 22 23 24 25 26 27 28 29 30").split(' ')},
    {"FAN", {"AUTO", "LOW", "MEDIUM", "HIGH"}}};
constexpr auto airTimings =
    "delay:300\r\n"
    "repeatcount:1\r\n"
    "repeatdelay:40\r\n"
    "head:1:9000;0:4500\r\n"
    "tail:1:560\r\n"
    "log1:1:560;0:1690\r\n"
    "log0:1:560;0:560\r\n"
    "FORMAT:HEX\r\n"
    "SEQUENCE:NORMAL\r\n";

// One code set ends at 26 degrees.
QByteArray airRules(const QString& id)
{
    QString rules;
    for (const auto& [name, values] : airState) {
        QStringList items;
        for (const auto& value : id.endsWith("3020103") && name == "TEMP" ? values.first(11) : values)
            items += value + '=' + QString::number(items.size(), 16).toUpper();
        rules += name + ':' + items.join(';') + "\r\n";
    }
    return rules.toUtf8();
}

// The files of control packages are stored with the bits of each byte in another order.
QByteArray scrambled(QByteArray plain)
{
    const auto order = platform::setting("ir.bitOrder").toArray();
    for (auto& byte : plain) {
        int stored = 0;
        for (int bit = 0; bit < 8; ++bit)
            stored |= (byte >> order[bit].toInt() & 1) << bit;
        byte = char(stored);
    }
    return plain;
}

QByteArray codeOf(const QString& id, const QString& key)
{
    return QCryptographicHash::hash((id + '/' + key).toUtf8(), QCryptographicHash::Md5);
}

QByteArray markOf(const QString& id)
{
    return codeOf(id, {}).left(4);
}

std::optional<QJsonObject> airStateIn(const QByteArray& signal, const QString& id)
{
    const auto at = signal.indexOf(markOf(id));
    const auto digits = signal.mid(at + markOf(id).size()).toHex();
    if (at < 0 || digits.size() < std::ssize(airState))
        return {};
    QJsonObject state{{"code", id}};
    for (int i = 0; const auto& [name, values] : airState)
        state[name.toLower()] = values.value(digits.mid(i++, 1).toInt(nullptr, 16));
    return state;
}

// The digits of a channel come as one signal: "CH12".
std::optional<QJsonObject> keyIn(QByteArray signal, const QString& id)
{
    QString pressed;
    while (!signal.isEmpty()) {
        const auto known = id.endsWith('3') ? scanKeys : scanKeys + keys;
        const auto key =
            std::ranges::find_if(known, [&](auto& one) { return signal.startsWith(codeOf(id, one)); });
        if (key == known.end())
            return {};
        pressed += pressed.isEmpty() ? *key : key->right(1);
        signal.remove(0, codeOf(id, *key).size());
    }
    return pressed.isEmpty() ? std::nullopt : std::optional(QJsonObject{{"code", id}, {"key", pressed}});
}

}  // namespace

QByteArray zipped(const std::vector<std::pair<QString, QByteArray>>& files)
{
    const QTemporaryDir folder;
    const auto path = folder.filePath("package.zip");
    auto* zip = zipOpen(path.toLocal8Bit(), APPEND_STATUS_CREATE);
    bool whole = zip != nullptr;
    for (const auto& [name, content] : files)
        whole = whole &&
                zipOpenNewFileInZip(zip, name.toUtf8(), nullptr, nullptr, 0, nullptr, 0, nullptr, Z_DEFLATED,
                                    Z_DEFAULT_COMPRESSION) == ZIP_OK &&
                zipWriteInFileInZip(zip, content.data(), unsigned(content.size())) == ZIP_OK &&
                zipCloseFileInZip(zip) == ZIP_OK;
    whole = whole && zipClose(zip, nullptr) == ZIP_OK;
    if (!whole)
        qFatal("A package can't be made");
    return platform::readFile(path).value_or(QByteArray());
}

std::optional<QByteArray> controlPackage(const QString& id)
{
    static const QRegularExpression wanted("^\\w{1,32}$");
    if (!wanted.match(id).hasMatch())
        return {};
    std::vector<std::pair<QString, QByteArray>> files;
    const auto add = [&](const QString& name, const QByteArray& content) {
        files.emplace_back(id + '/' + name, scrambled(content));
    };
    if (id.endsWith('3')) {
        add("config.txt", "AC\r\n");
        add("ac.txt",
            airTimings + ("RESERVED:" + markOf(id).toHex().toUpper()) + "\r\n" + airRules(id) + "XOR1:\r\n");
        add("xor1.txt", airRules(id));
    } else if (id.endsWith('7')) {
        add("config.txt", "RCS\r\n");
        add("rcs.txt", "KEY:ON=1;OFF=2;TEMPUP=3;TEMPDOWN=4");
    } else {
        add("config.txt", "KEYS\r\n");
        for (const auto& key : keys)
            add(key + ".bin", codeOf(id, key));
    }
    return zipped(files);
}

QByteArray scanPackage(const QStringList& ids)
{
    std::vector<std::pair<QString, QByteArray>> files;
    for (const auto& id : ids)
        for (const auto& name : scanKeys)
            files.emplace_back(QStringLiteral("scan_protocol/protocol/%1/%2.bin").arg(id, name),
                               codeOf(id, name));
    return zipped(files);
}

const QStringList& libraryCodeSets()
{
    static const auto ids = [] {
        platform::Database library;
        const auto text = platform::readFile(platform::resource("orlimo.sql"));
        if (!text || !library.open(":memory:") || !library.exec(*text))
            qFatal("The library of infrared codes can't be read");
        QStringList ids;
        for (auto rows = library.query("select protocols_uri from protocols"); rows.next();)
            ids += rows.text(0).size() == 7 ? '0' + rows.text(0) : rows.text(0);
        return ids;
    }();
    return ids;
}

std::optional<QJsonObject> meaningOf(const QByteArray& signal)
{
    for (const auto& id : libraryCodeSets()) {
        if (const auto key = keyIn(signal, id))
            return key;
        if (const auto state = airStateIn(signal, id))
            return state;
    }
    return {};
}

}  // namespace simulator
