#pragma once

#include <QString>

// Paths and file names as texts. Nodes are what stands between slashes, counted from the end; sections are
// what stands between underscores, counted from the front.
namespace model {

QString nodeAtIndex(const QString& path, qsizetype index);
QString replaceNodeAtIndex(const QString& path, qsizetype index, const QString& node);
QString removeNodeAtIndex(const QString& path, qsizetype index);

// Both join with exactly one slash.
QString appendSubPath(const QString& path, const QString& subPath);
inline QString appendSuperPath(const QString& path, const QString& superPath)
{
    return appendSubPath(superPath, path);
}
QString stringByTrimmingLastPathSufix(const QString& path);  // without a last slash

QString fileName(const QString& path);    // nothing when the last node has no "."
QString simplePath(const QString& path);  // the folder of a file
inline bool isDirectory(const QString& path)
{
    return !path.contains('.');
}
bool isImageName(const QString& name);  // a png or jpg
QString stringByTrimmingSufixName(const QString& name);
QString stringByAddingFileName(const QString& name, const QString& extension);  // unless it has one

QString sectionWithIndex(const QString& name, qsizetype index);
QString addSection(const QString& name, const QString& section);
QString stringbyTrimmingSeparator(const QString& name);

}  // namespace model
