#include <QDir>
#include <QFile>
#include <QGuiApplication>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QPainter>
#include <QSvgRenderer>

namespace {

QByteArray read(const QString& path)
{
    QFile file(path);
    if (!file.open(QFile::ReadOnly))
        qFatal("%s can't be read", qPrintable(path));
    return file.readAll();
}

// A frame with the drawing and the words of these goods in its gaps.
QByteArray filled(QString frame, const QString& drawing, const QJsonObject& goods)
{
    for (const QString gap : {"name", "description", "message", "color"})
        frame.replace('{' + gap + '}', goods[gap].toString());
    return frame.replace("{first}", goods["steps"][0].toString())
        .replace("{second}", goods["steps"][1].toString())
        .replace("{art}", drawing.trimmed().section('\n', 1, -2))  // without its own first and last line
        .toUtf8();
}

}  // namespace

// Paints the pictures of the simulated mall, as a shop's web pages have them: DATA FOLDER
int main(int argc, char** argv)
{
    const QGuiApplication application(argc, argv);
    const QDir data(application.arguments().value(1)), folder(application.arguments().value(2));
    const auto goods = QJsonDocument::fromJson(read(data.filePath("mall.json"))).object()["goods"].toArray();
    for (const QJsonValue entry : goods) {
        const QString id = entry["id"].toString(), art = entry["art"].toString();
        const auto drawing = QString::fromUtf8(read(data.filePath("mall/" + art + ".svg")));
        folder.mkpath(id);
        for (const auto& frame : QDir(data.filePath("mall/frames")).entryInfoList({"*.svg"})) {
            const auto text = QString::fromUtf8(read(frame.filePath()));
            QSvgRenderer renderer(filled(text, drawing, entry.toObject()));
            QImage picture(renderer.defaultSize(), QImage::Format_RGB32);
            QPainter painter(&picture);
            renderer.render(&painter);
            painter.end();
            if (!picture.save(folder.filePath(id + '/' + frame.completeBaseName() + ".png")))
                qFatal("A picture can't be written");
        }
    }
}
