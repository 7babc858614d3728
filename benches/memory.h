#pragma once

#include <QFile>

namespace bench {

// What a process holds in MiB: what is only its own, or "Rss" for all.
inline double memoryOf(qint64 process, const char* kind = "Private_")
{
    QFile file(QStringLiteral("/proc/%1/smaps_rollup").arg(process));
    double sum = 0;
    if (file.open(QFile::ReadOnly)) {
        for (const auto& line : file.readAll().split('\n')) {
            if (line.startsWith(kind))
                sum += line.simplified().split(' ').value(1).toDouble();
        }
    }
    return sum / 1024;
}

}  // namespace bench
