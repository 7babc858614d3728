#include "model/phone.h"

#include "platform/display.h"
#include "platform/files.h"

#include <QCryptographicHash>
#include <QGuiApplication>
#include <QNetworkInterface>
#include <QRegularExpression>
#include <QScreen>
#include <QUuid>

namespace model {
namespace {

constexpr double unknown = -1;

// A value in kB from one of the system's tables.
double memoryOf(const QString& table, const QString& name)
{
    QFile file(table);
    if (!file.open(QIODevice::ReadOnly))
        return unknown;
    const auto found = QRegularExpression(name + ":\\s+(\\d+) kB").match(QString::fromLatin1(file.readAll()));
    return found.hasMatch() ? found.captured(1).toDouble() / 1024 : unknown;
}

}  // namespace

QString macaddress()
{
    const auto all = QNetworkInterface::allInterfaces();
    const auto wanted = platform::phone().network->address();
    for (const auto& interface : all) {
        const auto addresses = interface.addressEntries();
        for (const auto& entry : addresses) {
            if (entry.ip() == wanted)
                return interface.hardwareAddress().toUpper();
        }
    }
    return {};
}

QString md5Digest(const QString& text)
{
    return QString::fromLatin1(QCryptographicHash::hash(text.toUtf8(), QCryptographicHash::Md5).toHex())
        .toUpper();
}

QString ssid()
{
    const QString address = macaddress();
    return address.isEmpty() ? QString() : md5Digest(address);
}

QString uuid()
{
    return QUuid::createUuid().toString(QUuid::WithoutBraces).toUpper();
}

double availableMemory()
{
    return memoryOf("/proc/meminfo", "MemAvailable");
}

double usedMemory()
{
    return memoryOf("/proc/self/status", "VmRSS");
}

QSizeF screenSize()
{
    const auto* screen = QGuiApplication::primaryScreen();
    return screen ? QSizeF(screen->size()) * screen->devicePixelRatio() : QSizeF();
}

int screenClass(bool tablet, double height)
{
    if (tablet)
        return 5;
    return height <= 480 ? 1 : height <= 960 ? 2 : 3;
}

QSizeF screenSizeForOrientation()
{
    return platform::Display::shared().size();
}

void call(const QString& number)
{
    auto& links = *platform::phone().links;
    if (!links.canDial() || !links.dial(number))
        platform::Display::shared().alert("提示", "您的设备不能打电话", "好的,知道了");
}

}  // namespace model
