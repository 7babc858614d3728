#pragma once

#include "ui/kit/view.h"

// Edges and places of a view's frame. A setter changes only its own value: setRight() moves, setWidth()
// stretches.
namespace ui {

inline double left(const View& view)
{
    return view.frame().left();
}
inline double top(const View& view)
{
    return view.frame().top();
}
inline double right(const View& view)
{
    return view.frame().right();
}
inline double bottom(const View& view)
{
    return view.frame().bottom();
}

void setLeft(View& view, double x);
void setTop(View& view, double y);
void setRight(View& view, double x);
void setBottom(View& view, double y);
void setWidth(View& view, double width);
void setHeight(View& view, double height);

// The same for its bounds: the middle of the view stays, and so does what it has scrolled to.
inline double boundsWidth(const View& view)
{
    return view.bounds().width();
}
inline double boundsHeight(const View& view)
{
    return view.bounds().height();
}
void setBoundsWidth(View& view, double width);
void setBoundsHeight(View& view, double height);

// The middle of the view comes to the middle of the container it stands in.
void xAlignIn(View& view, const View& container);
void yAlignIn(View& view, const View& container);
// The middle of the view comes to that of a neighbour.
void xAlignTo(View& view, const View& neighbour);
void yAlignTo(View& view, const View& neighbour);

enum class Side { Left, Right, Top, Bottom };
// Inside a container, so far from its side.
void marginTo(View& view, const View& container, Side side, double distance);
// Beside a neighbour, so far from it.
void distanceTo(View& view, const View& neighbour, Side side, double distance);

// Turns a view about its centre without end, anticlockwise.
void rotate360DegreeWithTime(View& view, int secondsPerTurn);
void stopRotating(View& view);

}  // namespace ui
