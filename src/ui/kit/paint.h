#pragma once

#include <QPainter>

namespace ui {

class View;

// Fills a rectangle. A line of less than a pixel gets a whole one: at its end, for one that ends a row, or at
// its beginning.
enum class LineAt { Begin, End };
void fillRect(QPainter& painter, const QRectF& rect, const QBrush& brush, LineAt at = LineAt::End);

// Draws a tree of views. Used by Window and View::snapshot().
class Painting {
public:
    explicit Painting(QPainter& painter) : painter_(painter) {}

    // World maps the view's own coordinates to pixels; clip is what can be seen, in pixels.
    void paintTree(View& view, const QTransform& world, const QRectF& clip);
    // Whether anything seen moves, so that another picture must follow.
    bool anythingMoves() const { return moves_; }
    // The area, in pixels, of the views that only turn on the spot. While nothing else moves, only that is
    // painted again.
    const QRectF& turning() const { return turning_; }

private:
    void paintContent(View& view, const QRectF& bounds, const QTransform& world, const QRectF& clip);
    void paintBackground(const View& view, const QRectF& bounds);
    void paintFaded(View& view, const QRectF& bounds, const QTransform& world, const QRectF& clip,
                    double alpha);

    QPainter& painter_;
    bool moves_ = false;
    QRectF turning_;
};

namespace motion {
// Asks the key window for further pictures, until it says that there is no need.
void followWithPictures();
}  // namespace motion

}  // namespace ui
