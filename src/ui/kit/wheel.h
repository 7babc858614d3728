#pragma once

#include "platform/registration.h"
#include "ui/kit/control.h"
#include "ui/kit/delegate.h"

namespace ui {

class WheelPicker;

// Says what a picker's wheels hold and hears what the user chose.
class WheelSource {
public:
    virtual ~WheelSource() = default;
    virtual int numberOfColumns(WheelPicker& picker) = 0;
    virtual int numberOfRows(WheelPicker& picker, int column) = 0;
    // 0 takes an equal share of what the other columns leave.
    virtual double widthOfColumn(WheelPicker&, int /*column*/) { return 0; }
    virtual double heightOfRows(WheelPicker&, int /*column*/) { return 40; }
    // Fills a row, in a view that has left this wheel when there is one. The view keeps its frame within the
    // row; without a size it takes the whole row. Unless this is overridden, rows are labels with the titles
    // below.
    virtual std::shared_ptr<View> viewForRow(WheelPicker& picker, int row, int column,
                                             const std::shared_ptr<View>& reused);
    virtual QString titleForRow(WheelPicker&, int /*row*/, int /*column*/) { return {}; }
    // The user has turned a wheel and it has come to rest. From here selectRow() may move it on to the same
    // value elsewhere: that is how a wheel of many copies never ends.
    virtual void didSelectRow(WheelPicker&, int /*row*/, int /*column*/) {}
};

// Wheels side by side, each with one row chosen: the one in the band across the middle. Rows fade into the
// background colour. Sends ValueChanged once the user's choice has come to rest; a touch elsewhere brings it
// to rest at once. What is set from code is silent. A column of one row is a word, which belongs to the wheel
// before it.
class WheelPicker : public Control {
public:
    explicit WheelPicker(const QRectF& frame = {});
    ~WheelPicker() override;

    void setSource(Delegate<WheelSource> source);
    // Asks the source anew; chosen rows stay where they still exist.
    void reload();
    void reloadColumn(int column);

    int numberOfColumns();
    // The row in the band, or on its way there from code; while the user turns the wheel, the one nearest to
    // it. -1 for an empty or unknown column.
    int selectedRow(int column);
    bool isTurning() const;  // by the user, and not yet at rest
    void selectRow(int row, int column, bool animated = false);

    void setLineColor(const QColor& color);  // above and below the chosen rows
    QRectF bandRect() const;

    // The wheel that stands there or left of there, or else the first one.
    std::shared_ptr<View> hitTest(QPointF point) override;
    void paintOver(QPainter& painter) override;
    void layoutSubviews() override;

private:
    class Wheel;

    void load();
    using View::wheel;
    Wheel* wheel(int column);
    void comeToRest();

    Delegate<WheelSource> source_;
    std::vector<std::shared_ptr<Wheel>> wheels_;
    platform::Registration landing_;
    QColor line_;
    bool loaded_ = false;
};

}  // namespace ui
