#include "model/debugmessage.h"

#include "platform/files.h"
#include "platform/log.h"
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
    static constexpr const char* dbgTags[] = {"<BONJOUR>",  "<SmartConfig>", "<HTTP>",
                                              "<RESPONSE>", "<UI_ACT>",      "<OTHER>"};
    const QString time = QLocale().toString(QDateTime::currentDateTime(), QLocale::ShortFormat);
    const QString line = time + ' ' + dbgTags[tag] + ':' + message + " @" + QString::number(where.line()) +
                         where.function_name() + '\n';
    std::fputs(line.toUtf8().constData(), stderr);
    platform::post([this, line] { writeOnDbgview(line); });
}

void DebugMessage::writeOnDbgview(const QString& line) const
{
    if (msgView_)
        msgView_(line);
}

QString DebugMessage::checkAndCreateFile()
{
    const QString path = logPath();
    const QFileInfo log(path);
    if (log.exists() && log.lastModified().date() == QDate::currentDate())
        return path;
    const bool isMade = platform::writeFile(path, {});
    LOG(QStringLiteral("create file : ") + (isMade ? 'Y' : 'N'));
    return isMade ? path : QString();
}

QString DebugMessage::createAttchFileForMail()
{
    const auto content = platform::readFile(logPath());
    const QString copy = platform::documentsFolder() + "/dbgcpy.log";
    return content && platform::writeFile(copy, *content) ? copy : QString();
}

}  // namespace model
