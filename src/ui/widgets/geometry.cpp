#include "ui/widgets/geometry.h"

namespace ui {
namespace {

const QString rotation = QStringLiteral("rotationAnimation");

template <class Change>
void changeFrame(View& view, Change change)
{
    QRectF frame = view.frame();
    change(frame);
    view.setFrame(frame);
}

}  // namespace

void setLeft(View& view, double x)
{
    changeFrame(view, [&](QRectF& frame) { frame.moveLeft(x); });
}

void setTop(View& view, double y)
{
    changeFrame(view, [&](QRectF& frame) { frame.moveTop(y); });
}

void setRight(View& view, double x)
{
    changeFrame(view, [&](QRectF& frame) { frame.moveRight(x); });
}

void setBottom(View& view, double y)
{
    changeFrame(view, [&](QRectF& frame) { frame.moveBottom(y); });
}

void setWidth(View& view, double width)
{
    changeFrame(view, [&](QRectF& frame) { frame.setWidth(width); });
}

void setHeight(View& view, double height)
{
    changeFrame(view, [&](QRectF& frame) { frame.setHeight(height); });
}

void setBoundsWidth(View& view, double width)
{
    view.setBounds({view.bounds().topLeft(), QSizeF(width, boundsHeight(view))});
}

void setBoundsHeight(View& view, double height)
{
    view.setBounds({view.bounds().topLeft(), QSizeF(boundsWidth(view), height)});
}

void xAlignIn(View& view, const View& container)
{
    view.setCenter(QPointF(container.width() / 2, view.center().y()));
}

void yAlignIn(View& view, const View& container)
{
    view.setCenter(QPointF(view.center().x(), container.height() / 2));
}

void xAlignTo(View& view, const View& neighbour)
{
    view.setCenter(QPointF(neighbour.center().x(), view.center().y()));
}

void yAlignTo(View& view, const View& neighbour)
{
    view.setCenter(QPointF(view.center().x(), neighbour.center().y()));
}

void marginTo(View& view, const View& container, Side side, double distance)
{
    switch (side) {
        case Side::Left:
            return setLeft(view, distance);
        case Side::Right:
            return setRight(view, container.width() - distance);
        case Side::Top:
            return setTop(view, distance);
        case Side::Bottom:
            return setBottom(view, container.height() - distance);
    }
}

void distanceTo(View& view, const View& neighbour, Side side, double distance)
{
    switch (side) {
        case Side::Left:
            return setRight(view, left(neighbour) - distance);
        case Side::Right:
            return setLeft(view, right(neighbour) + distance);
        case Side::Top:
            return setBottom(view, top(neighbour) - distance);
        case Side::Bottom:
            return setTop(view, bottom(neighbour) + distance);
    }
}

void rotate360DegreeWithTime(View& view, int secondsPerTurn)
{
    view.turnEndlessly(rotation, -std::chrono::seconds(secondsPerTurn));
}

void stopRotating(View& view)
{
    view.stopTurning(rotation);
}

}  // namespace ui
