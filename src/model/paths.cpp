#include "model/paths.h"

#include <QStringList>

namespace model {

QString nodeAtIndex(const QString& path, qsizetype index)
{
    const auto nodes = path.split('/');
    return nodes.value(nodes.size() - 1 - index);
}

QString replaceNodeAtIndex(const QString& path, qsizetype index, const QString& node)
{
    auto nodes = path.split('/');
    if (index < 0 || index >= nodes.size())
        return {};
    nodes[nodes.size() - 1 - index] = node;
    return nodes.join('/');
}

QString removeNodeAtIndex(const QString& path, qsizetype index)
{
    auto nodes = path.split('/');
    if (index < 0 || index >= nodes.size())
        return {};
    nodes.removeAt(nodes.size() - 1 - index);
    return nodes.join('/');
}

QString appendSubPath(const QString& path, const QString& subPath)
{
    if (path.endsWith('/') && subPath.startsWith('/'))
        return path.chopped(1) + subPath;
    return path.endsWith('/') || subPath.startsWith('/') ? path + subPath : path + '/' + subPath;
}

QString stringByTrimmingLastPathSufix(const QString& path)
{
    return path.endsWith('/') ? path.chopped(1) : path;
}

QString fileName(const QString& path)
{
    const QString last = nodeAtIndex(path, 0);
    return last.contains('.') ? last : QString();
}

QString simplePath(const QString& path)
{
    return fileName(path).isNull() ? path : removeNodeAtIndex(path, 0);
}

bool isImageName(const QString& name)
{
    return name.endsWith(".png") || name.endsWith(".jpg");
}

QString stringByTrimmingSufixName(const QString& name)
{
    return name.left(name.lastIndexOf('.'));  // -1 takes all
}

QString stringByAddingFileName(const QString& name, const QString& extension)
{
    return name.contains('.') ? name : name + '.' + extension;
}

QString sectionWithIndex(const QString& name, qsizetype index)
{
    return name.split('_').value(index);
}

QString addSection(const QString& name, const QString& section)
{
    return section.isNull() ? name : name + '_' + section;
}

QString stringbyTrimmingSeparator(const QString& name)
{
    auto sections = name.split('_');
    sections.removeAll("(null)");
    return sections.join(QString());
}

}  // namespace model
