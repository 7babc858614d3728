#include "platform/settings.h"

#include "platform/files.h"
#include "platform/json.h"

#include <QDir>
#include <QMutex>

#include <cstdio>

namespace platform {
namespace {

struct Loaded {
    QMutex lock;
    QString folder;
    QJsonObject values;
    bool tried = false;
};

Loaded& loaded()
{
    static auto* loaded = new Loaded;
    return *loaded;
}

QStringList levels(const QString& key)
{
    return key.split('.');
}

// Puts the values in place of the keys that texts refer to; answers the position of one that doesn't exist,
// or -1.
qsizetype resolve(QString& text, const QJsonValue& values)
{
    const auto isOfKey = [](QChar c) { return c.isLetterOrNumber() || c == '_' || c == '.'; };
    for (qsizetype at = 0; (at = text.indexOf(u"${", at)) >= 0;) {
        const auto rest = QStringView(text).sliced(at + 2);
        const QStringView key(rest.begin(), std::ranges::find_if_not(rest, isOfKey));
        if (key.isEmpty() || !rest.sliced(key.size()).startsWith('}')) {
            at += 2;
            continue;
        }
        const auto value = valueAt(values, levels(key.toString()));
        if (!value.isString() && !value.isDouble())
            return at;
        QString inserted = QString::fromUtf8(writeJson(value));
        if (value.isString())
            inserted = inserted.mid(1).chopped(1);  // its quotes
        text.replace(at, key.size() + 3, inserted);
        at += inserted.size();
    }
    return -1;
}

Loaded& ready()
{
    if (!loaded().tried) {
        if (const auto fault = loadSettings(); !fault.isEmpty())
            std::fprintf(stderr, "%s\n", qUtf8Printable(fault));
    }
    return loaded();
}

}  // namespace

QString loadSettings(const QString& path)
{
    QString file = path.isEmpty() ? qEnvironmentVariable("SMARTHOME_SETTINGS") : path;
    if (file.isEmpty())
        file = resource(QStringLiteral("settings.json"));
    loaded().tried = true;
    if (file.isEmpty())
        return QStringLiteral("settings.json: no such file among the resources");
    const auto content = readFile(file);
    if (!content)
        return file + QStringLiteral(": can't be read");

    const auto at = [&file](int line, const QString& fault) {
        return QStringLiteral("%1:%2: %3").arg(file).arg(line).arg(fault);
    };
    JsonFault fault;
    const auto plain = parseJson(*content, &fault);
    if (fault.line > 0)
        return at(fault.line, fault.text);
    if (!plain.isObject())
        return at(1, QStringLiteral("the settings must be one object"));
    QString text = QString::fromUtf8(*content);
    if (const auto unknown = resolve(text, plain); unknown >= 0)
        return at(int(text.left(unknown).count('\n')) + 1,
                  QStringLiteral("refers to a key that has no value"));

    QMutexLocker locked(&loaded().lock);
    loaded().values = parseJson(text).toObject();
    loaded().folder = QFileInfo(file).absolutePath();
    return {};
}

QJsonValue setting(const QString& key)
{
    auto& settings = ready();
    QMutexLocker locked(&settings.lock);
    return valueAt(settings.values, levels(key));
}

QString settingText(const QString& key)
{
    return textOf(setting(key));
}

int settingInteger(const QString& key)
{
    return int(integerOf(setting(key)));
}

QString settingPath(const QString& key)
{
    const auto name = settingText(key);
    return name.isEmpty() ? name : QDir::cleanPath(QDir(ready().folder).filePath(name));
}

void changeSetting(const QString& key, const QJsonValue& value)
{
    auto& settings = ready();
    QMutexLocker locked(&settings.lock);
    setValueAt(settings.values, levels(key), value);
}

QByteArray trustedCertificates()
{
    QByteArray certificates;
    const auto names = setting(QStringLiteral("certificates")).toArray();
    for (const auto& name : names) {
        const auto content = readFile(QDir(ready().folder).filePath(name.toString())).value_or(QByteArray());
        if (content.contains("-----END CERTIFICATE-----"))  // a file may just be being written
            certificates += content + '\n';
    }
    return certificates;
}

}  // namespace platform
