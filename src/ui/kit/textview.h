#pragma once

#include "ui/kit/colors.h"
#include "ui/kit/keyboard.h"
#include "ui/kit/scrollview.h"
#include "ui/kit/text.h"
#include "ui/kit/textediting.h"

namespace ui {

// A text of several lines, to be read or typed, which scrolls when it is higher than the view.
class TextView : public ScrollView, private EditedText {
public:
    explicit TextView(const QRectF& frame = {}, const QString& text = {});

    const QString& text() const { return text_; }
    void setText(const QString& text);
    const QFont& font() const { return style_.font; }
    void setFont(const QFont& font) { set(style_.font, font); }
    const QColor& textColor() const { return color_; }
    void setTextColor(const QColor& color) { set(color_, color); }
    Qt::Alignment textAlignment() const { return style_.alignment; }
    void setTextAlignment(Qt::Alignment alignment) { set(style_.alignment, alignment); }
    void setLineSpacing(double points) { set(style_.lineSpacing, points); }
    void setPadding(const QMarginsF& padding) { set(padding_, padding); }
    // On unless switched off.
    bool isEditable() const { return editable_; }
    void setEditable(bool editable);

    using EditedText::editing;
    using EditedText::isEditing;

    QSizeF sizeThatFits(QSizeF room) const override;
    void paint(QPainter& painter) override;
    void touchesEnded(Touch& touch) override;
    bool canBecomeFirstResponder() const override;
    void didBecomeFirstResponder() override;
    void didResignFirstResponder() override;
    void keyboardEvent(QEvent& event) override;
    QVariant inputMethodQuery(Qt::InputMethodQuery query) const override { return askEditing(query); }

protected:
    void boundsChanged(const QRectF& old) override;

private:
    template <class T>
    void set(T& value, const T& to)
    {
        value = to;
        changed();
    }
    bool mayEdit(int, int, const QString&) override { return true; }
    void edited(const QString& text) override;
    void cursorChanged(bool moved) override;

    void changed();
    const SetText& setting() const;
    int positionAt(QPointF point) const;
    QRectF cursorRect() const override;
    QRectF textRect() const override { return bounds(); }
    bool moveByLines(const QKeyEvent& key);

    QString text_;
    TextStyle style_;
    QColor color_ = Qt::black;
    QMarginsF padding_{5, 8, 5, 8};
    bool editable_ = true;
    mutable std::optional<SetText> setting_;
};

}  // namespace ui
