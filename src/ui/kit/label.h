#pragma once

#include "ui/kit/text.h"
#include "ui/kit/view.h"

#include <optional>

namespace ui {

// Shows a text of one or more lines. It takes no touches, and a new text never asks for layout.
class Label : public View {
public:
    explicit Label(const QRectF& frame = {}, const QString& text = {});

    const QString& text() const { return text_; }
    void setText(const QString& text);  // ends what was set for parts of the old one
    const QFont& font() const { return style_.font; }
    void setFont(const QFont& font) { set(style_.font, font); }
    const QColor& textColor() const { return color_; }
    void setTextColor(const QColor& color);
    // The text once more, behind itself; an invalid colour for none.
    void setShadow(const QColor& color, QPointF offset = QPointF(0, -1));

    // Left, centre or right; and top or bottom, or the middle when neither is named.
    Qt::Alignment alignment() const { return style_.alignment; }
    void setAlignment(Qt::Alignment alignment) { set(style_.alignment, alignment); }
    int numberOfLines() const { return style_.lines; }
    void setNumberOfLines(int lines) { set(style_.lines, lines); }  // 0 for as many as fit
    void setLineBreak(LineBreak lineBreak) { set(style_.lineBreak, lineBreak); }
    void setLineSpacing(double points) { set(style_.lineSpacing, points); }
    // Lets a long text shrink down to a part of its size before it is cut.
    void setShrinksToFit(double minimumScale = 0.5) { set(style_.minimumScale, minimumScale); }

    // Parts of the present text. A negative length reaches to its end.
    void setTextColor(const QColor& color, int from, int length);
    void setFont(const QFont& font, int from, int length);
    void setStruck(int from = 0, int length = -1);

    // One line takes its own width; several wrap to the room's.
    QSizeF sizeThatFits(QSizeF room) const override;
    void paint(QPainter& painter) override;
    // The text as it is set for the present size.
    const SetText& setting() const;

protected:
    // After a change of what the text looks like or how large it is.
    virtual void textChanged() { setNeedsDisplay(); }

private:
    template <class T>
    void set(T& value, const T& to)
    {
        if (value == to)
            return;
        value = to;
        setting_.reset();
        textChanged();
    }
    void format(int from, int length, const std::function<void(QTextCharFormat&)>& change);

    QString text_;
    TextStyle style_;
    QColor color_ = Qt::black;
    QColor shadowColor_;
    QPointF shadowOffset_;
    mutable std::optional<SetText> setting_;
};

}  // namespace ui
