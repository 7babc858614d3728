#pragma once

#include "ui/kit/control.h"

namespace ui {

// Draws one path: filled, stroked, and with a picture or a gradient inside. Only the inside of the path takes
// touches. The constructors of the shapes get their places in the parent's coordinates, and the frame
// follows.
class STShapeView : public Control {
public:
    static constexpr double margin = 2;

    explicit STShapeView(const QRectF& frame = {}) : Control(frame) {}

    const QPainterPath& path() const { return path_; }  // in the view's own coordinates
    void setPath(const QPainterPath& path) { set(path_, path); }
    QRectF shapeFrame() const { return path_.boundingRect(); }

    void setFillColor(const QColor& color) { set(fillColor_, color); }
    void setStrokeColor(const QColor& color) { set(strokeColor_, color); }
    void setStrokeWidth(double width) { set(strokeWidth_, width); }
    void setImage(const Image& image) { set(image_, image); }
    // Two or more colours cover the fill. The points are parts of the view's size; a radial gradient grows
    // from the first to the distance of the second.
    void setGradient(const QGradientStops& colors, QPointF start, QPointF end, bool radial = false);

    bool pointInside(QPointF point) const override;
    void paint(QPainter& painter) override;

protected:
    // The path as it lies in the parent, in a box that the frame surrounds.
    void place(const QPainterPath& path, const QRectF& box);

private:
    template <class T>
    void set(T& value, const T& to)
    {
        value = to;
        setNeedsDisplay();
    }

    QPainterPath path_;
    QColor fillColor_ = Qt::white;
    QColor strokeColor_ = Qt::darkGray;
    Image image_;
    QGradientStops gradient_;
    QPointF gradientStart_, gradientEnd_;
    double strokeWidth_ = 0;
    bool radial_ = false;
};

// Angles are degrees, from the right, clockwise.
class STFanView : public STShapeView {
public:
    STFanView(QPointF center, double radius, double startAngle, double endAngle);
};

// A negative radius cuts the corners out.
class STRoundRectView : public STShapeView {
public:
    STRoundRectView(const QRectF& frame, double radius);
};

class STEllipseView : public STShapeView {
public:
    explicit STEllipseView(const QRectF& frame);
};

class STPolygonView : public STShapeView {
public:
    explicit STPolygonView(const QPolygonF& vertexs);
    const QPolygonF& vertexs() const { return vertices_; }

private:
    QPolygonF vertices_;
};

// All sides have the same length; the first corner stands at the angle.
class STRGLPolygonView : public STPolygonView {
public:
    STRGLPolygonView(QPointF center, double length, double angle, int sides);
};

class STDiamondView : public STPolygonView {
public:
    explicit STDiamondView(const QRectF& frame, double rotation = 0);
};

// It takes no touches.
class STRingView : public STShapeView {
public:
    STRingView(QPointF center, double innerRadius, double outerRadius);

    QPointF ringCenter() const { return shapeFrame().center(); }
    double inndrRadious() const { return innerPathRef_.boundingRect().width() / 2; }
    double outterRadiuos() const { return shapeFrame().width() / 2; }
    const QPainterPath& innerPathRef() const { return innerPathRef_; }  // the hole
    bool pointInside(QPointF) const override { return false; }

private:
    QPainterPath innerPathRef_;
};

// A knob on the lower half of a ring. Let go, it rests on the nearest of five places, counted from the left,
// and sends ValueChanged if that is another one than before.
class CircleSlider : public STRingView {
public:
    CircleSlider(QPointF center, double innerRadius, double outerRadius);

    View& slider() { return *knob_; }
    int position() const { return position_; }
    void setPosition(int position);
    // The place at which a knob that is let go at this point comes to rest.
    int findTheNearestPosition(QPointF point) const;

    bool pointInside(QPointF point) const override;
    bool keepsDrag(QPointF) const override { return dragging_; }
    void touchesBegan(Touch& touch) override;
    void touchesMoved(Touch& touch) override;
    void touchesEnded(Touch& touch) override;
    void touchesCancelled(Touch& touch) override;

private:
    QPointF placeOf(int position) const;

    std::shared_ptr<View> knob_;
    int position_ = 0;
    bool dragging_ = false;
};

}  // namespace ui
