#include "simulator/peers/ircodes.h"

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

// The head of a common remote control's signal, then bits that depend on the control and the key.
constexpr auto airConditioner =
    "delay:300\r\n"
    "repeatcount:1\r\n"
    "repeatdelay:40\r\n"
    "head:1:9000;0:4500\r\n"
    "tail:1:560\r\n"
    "log1:1:560;0:1690\r\n"
    "log0:1:560;0:560\r\n"
    "FORMAT:HEX\r\n"
    "SEQUENCE:NORMAL\r\n"
    "RESERVED:A5\r\n"
    "POWER:ON=1;OFF=0\r\n"
    "MODE:AUTO=0;COOL=1;HEAT=2;DEH=3;AIRNESS=4\r\n"
    "TEMP:16=0;17=1;18=2;19=3;20=4;21=5;22=6;23=7;24=8;25=9;26=A;27=B;28=C;29=D;30=E\r\n"
    "FAN:AUTO=0;LOW=1;MEDIUM=2;HIGH=3\r\n"
    "XOR1:\r\n";
constexpr auto checked =
    "POWER:ON=1;OFF=0\r\n"
    "MODE:AUTO=0;COOL=1;HEAT=2;DEH=3;AIRNESS=4\r\n"
    "FAN:AUTO=0;LOW=1;MEDIUM=2;HIGH=3\r\n";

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
        add("ac.txt", airConditioner);
        add("xor1.txt", checked);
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
        for (const QString name : {"Test", "Confirm"})
            files.emplace_back(QStringLiteral("scan_protocol/protocol/%1/%2.bin").arg(id, name),
                               codeOf(id, name));
    return zipped(files);
}

}  // namespace simulator
