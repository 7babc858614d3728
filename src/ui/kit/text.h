#pragma once

#include <QColor>
#include <QFont>
#include <QGlyphRun>
#include <QPainter>
#include <QTextLayout>

#include <memory>

namespace ui {

enum class LineBreak { Words, Characters, Clip, Head, Middle, Tail };  // the last three put an ellipsis there

struct TextStyle {
    QFont font;
    QList<QTextLayout::FormatRange> ranges;
    Qt::Alignment alignment = Qt::AlignLeft | Qt::AlignVCenter;
    LineBreak lineBreak = LineBreak::Tail;
    int lines = 1;            // 0 for as many as fit
    double lineSpacing = 0;   // between the lines
    double minimumScale = 1;  // how far it may shrink to fit
};

// A text set in lines for a certain room: laid out once, drawn often.
class SetText {
public:
    // A room without width or height has no limit there.
    SetText(const QString& text, const TextStyle& style, QSizeF room);

    QSizeF size() const { return size_ * scale_; }
    QSizeF room() const { return room_; }
    double scale() const { return scale_; }
    bool isCut() const { return cut_; }
    int lineCount() const { return layout_->lineCount(); }
    QString shownText() const { return layout_->text(); }
    const QTextLayout& layout() const { return *layout_; }
    // Ranges with a colour of their own keep it.
    void draw(QPainter& painter, QPointF corner, const QColor& color) const;

private:
    void set(const QString& text, const TextStyle& style, double scale);
    void setLines(const TextStyle& style, int most, double width);
    int linesThatFit(const TextStyle& style, double height) const;
    bool cutLast(const TextStyle& style, double width);
    void place(const TextStyle& style, double width);

    std::unique_ptr<QTextLayout> layout_;
    QList<QGlyphRun> glyphs_;  // of a text with one look, which is faster to draw
    QSizeF room_, size_;
    double scale_ = 1;
    bool cut_ = false;
};

}  // namespace ui
