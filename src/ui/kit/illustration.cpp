#include "ui/kit/illustration.h"

#include "platform/files.h"
#include "ui/kit/look.h"

#include <QRegularExpression>
#include <QSvgRenderer>

namespace ui {
namespace {

class Illustration : public Drawing {
public:
    explicit Illustration(const QString& text) : renderer_(text.toUtf8()) {}

    bool isValid() const { return renderer_.isValid() && !size().isEmpty(); }
    QSizeF size() const override { return renderer_.viewBoxF().size(); }
    void draw(QPainter& painter, const QRectF& rect) const override
    {
        painter.save();
        painter.setClipRect(rect, Qt::IntersectClip);
        renderer_.render(&painter, rect);
        painter.restore();
    }

private:
    mutable QSvgRenderer renderer_;
};

}  // namespace

std::shared_ptr<const Drawing> readIllustration(const QString& path, const QColor& color, QString& fault)
{
    static const QRegularExpression variable(QStringLiteral(R"(var\(--(\w*)\))"));
    QString text = QString::fromUtf8(platform::readFile(path).value_or(QByteArray()));
    text.replace(QLatin1String("currentColor"), color.name());
    for (auto found = variable.match(text); found.hasMatch(); found = variable.match(text)) {
        const QColor named = look::named(found.captured(1));
        if (!named.isValid()) {
            fault = QStringLiteral("no such colour: %1").arg(found.captured(1));
            return nullptr;
        }
        text.replace(found.captured(), named.name());
    }
    auto drawing = std::make_shared<Illustration>(text);
    if (drawing->isValid())
        return drawing;
    fault = QStringLiteral("is no SVG with a size");
    return nullptr;
}

}  // namespace ui
