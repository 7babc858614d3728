#pragma once

#include <QImage>
#include <QMarginsF>
#include <QPainter>
#include <QString>

#include <memory>

namespace ui {

// Something that can draw itself into a rectangle, sharply at any scale.
class Drawing {
public:
    virtual ~Drawing() = default;
    virtual QSizeF size() const = 0;
    virtual void draw(QPainter& painter, const QRectF& rect) const = 0;
    // For what is made of pixels already.
    virtual const QImage* pixels() const { return nullptr; }
    // Whether it is no more than a few areas of one colour each.
    virtual bool isFlat() const { return false; }
};

class View;

// A picture: cheap to copy, with a size in points. A missing one draws nothing.
class Image {
public:
    Image() = default;
    explicit Image(const QImage& pixels, double scale = 1);
    explicit Image(std::shared_ptr<const Drawing> drawing) : drawing_(std::move(drawing)) {}

    // A picture of the bundle by its name, with or without extension. An empty name gives nothing; so does
    // one that nobody has drawn, but that is a fault (pictures.h): ask first where a name comes from outside.
    static Image named(const QString& name);
    static bool exists(const QString& name);
    // One point of a colour, to be stretched; nothing without one.
    static Image filled(const QColor& color);
    // What a view shows with all it holds, as large as its bounds.
    static Image of(View& view, double scale = 2);

    bool isNull() const { return drawing_ == nullptr; }
    QSizeF size() const { return drawing_ ? drawing_->size() : QSizeF(); }
    void draw(QPainter& painter, const QRectF& rect) const;
    // The same picture, stretched only between its caps.
    Image stretchable(const QMarginsF& caps) const;
    Image stretchable() const;  // from its middle
    Image scaledTo(QSizeF size) const;
    // The picture as it looks under a finger.
    Image darkened() const;
    QImage pixels(double scale = 2) const;

    friend bool operator==(const Image&, const Image&) = default;

private:
    void drawPlain(QPainter& painter, const QRectF& rect, double scale) const;
    void drawPieces(QPainter& painter, const QRectF& rect, double scale) const;

    std::shared_ptr<const Drawing> drawing_;
    QMarginsF caps_;
    bool darkened_ = false;
};

}  // namespace ui
