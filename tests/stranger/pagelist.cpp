#include "stranger/pagelist.h"

#include <QDirIterator>
#include <QFile>
#include <QMultiHash>
#include <QRegularExpression>

namespace stranger {

QStringList pageClasses()
{
    const QRegularExpression declaration(R"(\bclass (\w+)(?: final)?\s*:\s*public (?:\w+::)*(\w+))");
    QMultiHash<QString, QString> derived;
    for (QDirIterator files(ROOMS_FOLDER, {"*.h", "*.cpp"}, QDir::Files, QDirIterator::Subdirectories);
         files.hasNext();) {
        QFile file(files.next());
        if (file.fileName().startsWith(ROOMS_FOLDER "/ui/") && !file.fileName().contains("/ui/pages/"))
            continue;
        file.open(QIODevice::ReadOnly);
        for (const auto& match : declaration.globalMatch(QString::fromUtf8(file.readAll())))
            derived.insert(match.captured(2), match.captured(1));
    }
    QStringList pages;
    for (QStringList open{"Controller", "TabController"}; !open.isEmpty();) {
        const auto name = open.takeLast();
        open += derived.values(name);
        if (!derived.contains(name))
            pages += name;
    }
    pages.sort();
    return pages;
}

}  // namespace stranger
