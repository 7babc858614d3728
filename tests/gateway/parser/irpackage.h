#pragma once

#include "gateway/parser/protocol.h"
#include "platform/settings.h"

#include <QDir>
#include <QFile>
#include <QJsonArray>
#include <QTemporaryDir>

// A code package as the cloud's library makes it: a folder of scrambled files.
class IrPackage {
public:
    using Files = std::vector<std::pair<QString, QByteArray>>;

    explicit IrPackage(const Files& files = {})
    {
        for (const auto& [name, content] : files)
            add(name, content);
    }

    void add(const QString& name, const QByteArray& plain)
    {
        QDir(folder_.path()).mkpath(QFileInfo(name).path());
        QFile file(path(name));
        if (!file.open(QIODevice::WriteOnly) || file.write(scrambled(plain)) != plain.size())
            qFatal("the package can't be written");
    }
    QString path(const QString& name) const { return folder_.filePath(name); }

    // The code in hexadecimal digits, or "none".
    QByteArray code(const std::vector<std::pair<QByteArray, QByteArray>>& pairs) const
    {
        parser::command command;
        for (const auto& [name, value] : pairs)
            parser::command_set(command, name, value);
        const auto code = parser::protocol_parse_command(folder_.path(), command);
        return code ? code->toHex() : QByteArray("none");
    }

private:
    static QByteArray scrambled(const QByteArray& plain)
    {
        const auto order = platform::setting("ir.bitOrder").toArray();
        QByteArray stored(plain.size(), '\0');
        for (qsizetype i = 0; i < plain.size(); ++i)
            for (int bit = 0; bit < 8; ++bit)
                stored[i] = char(stored[i] | (plain[i] >> order[bit].toInt() & 1) << bit);
        return stored;
    }

    QTemporaryDir folder_;
};
