#pragma once

#include "ui/kit/gesture.h"
#include "ui/kit/image.h"
#include "ui/kit/look.h"
#include "ui/kit/view.h"

namespace ui {

// A button behind the right end of a row: a picture or a title of up to two lines.
struct SwipeButton {
    QString title;
    QColor background = look::red;
    Image image = {};
};

// Slides a row to the left to uncover its buttons. Everything in the row moves with it.
class RowSwipe : public platform::Owner {
public:
    explicit RowSwipe(View& row) : row_(row) {}

    // Closes the row; the buttons are made when they are first uncovered.
    void setButtons(std::vector<SwipeButton> buttons);
    bool isOpen() const { return open_; }
    void setOpen(bool open, bool animated = true);
    // The row has another size now.
    void follow();
    // Whether a drag of the finger in this direction is of use.
    bool takesDrag(QPointF way) const;
    void panned(PanGesture& pan);
    // Whether a view belongs to the buttons.
    bool holds(const View& view) const { return panel_ && view.isInside(*panel_); }

    std::function<void(int button)> tapped;
    std::function<void(bool open)> willChange;

private:
    void makePanel();
    void shift(double by);

    View& row_;
    std::vector<SwipeButton> buttons_;
    std::shared_ptr<View> panel_;
    double start_ = 0;
    bool open_ = false;
};

}  // namespace ui
