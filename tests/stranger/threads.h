#pragma once

#include <QDir>

namespace stranger {

// How many threads the application has started: those of Qt and of the web engine have other names.
inline int threads()
{
    const auto nameOf = [](const QString& task) {
        QFile file(task + "/comm");
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    };
    const auto ours = nameOf("/proc/self");
    return int(std::ranges::count_if(QDir("/proc/self/task").entryInfoList(QDir::Dirs | QDir::NoDotAndDotDot),
                                     [&](const QFileInfo& task) { return nameOf(task.filePath()) == ours; }));
}

}  // namespace stranger
