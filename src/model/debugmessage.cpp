#include "model/debugmessage.h"

#include "platform/files.h"
#include "platform/mainloop.h"

#include <QDateTime>
#include <QFileInfo>
#include <QLocale>

#include <cstdio>

namespace model {
namespace {

QString logPath()
{
    return platform::documentsFolder() + "/dbg.log";
}

}  // namespace

DebugMessage& DebugMessage::sharedInstance()
{
    static DebugMessage log;
    return log;
}

void DebugMessage::writeDebugMessage(const QString& message, Tag tag, std::source_location where)
{
    static constexpr const char* tags[] = {"<BONJOUR>",  "<SmartConfig>", "<HTTP>",
                                           "<RESPONSE>", "<UI_ACT>",      "<OTHER>"};
    const QString time = QLocale().toString(QDateTime::currentDateTime(), QLocale::ShortFormat);
    const QString line = time + ' ' + tags[tag] + ':' + message + " @" + QString::number(where.line()) +
                         where.function_name() + '\n';
    std::fputs(line.toUtf8().constData(), stderr);
    platform::post([this, line] {
        if (view_)
            view_(line);
    });
}

QString DebugMessage::checkAndCreateFile()
{
    const QString path = logPath();
    const QFileInfo log(path);
    if (log.exists() && log.lastModified().date() == QDate::currentDate())
        return path;
    return platform::writeFile(path, {}) ? path : QString();
}

QString DebugMessage::createAttchFileForMail()
{
    const auto content = platform::readFile(logPath());
    const QString copy = platform::documentsFolder() + "/dbgcpy.log";
    return content && platform::writeFile(copy, *content) ? copy : QString();
}

}  // namespace model
