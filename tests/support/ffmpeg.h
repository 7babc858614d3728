#pragma once

#include <QProcess>

namespace testing_support {

// What FFmpeg's own tool writes; nothing when it fails.
inline QByteArray ffmpeg(const QString& arguments, const QByteArray& input = {})
{
    QProcess tool;
    tool.setProcessChannelMode(QProcess::ForwardedErrorChannel);
    tool.start("ffmpeg", QProcess::splitCommand("-v error -y " + arguments));
    tool.write(input);
    tool.closeWriteChannel();
    return tool.waitForFinished(120000) && tool.exitCode() == 0 ? tool.readAll() : QByteArray();
}

}  // namespace testing_support
