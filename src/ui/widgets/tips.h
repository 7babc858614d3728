#pragma once

#include "ui/kit/button.h"

namespace ui {

// Stands in the place of an empty list. Only its button takes touches, so the list below can still be pulled.
class KRDataTipView : public View {
public:
    enum Style { Unset = 0, NoData = 1, Buy = 2, NoNetwork = 4 };

    // The title and the button belong to the style Buy. A new tip replaces the old one.
    static void showInView(View& host, Style style, const QString& title = {}, platform::Task block = {});
    static void hideInView(View& host);

    KRDataTipView(const QRectF& frame, Style style, const QString& title, platform::Task block);

    std::shared_ptr<View> hitTest(QPointF point) override;
    void layoutSubviews() override;

private:
    std::shared_ptr<ImageView> picture_;
    std::shared_ptr<Label> text_;
    std::shared_ptr<Button> button_;
};

// A small menu that hangs below the right button of the top bar. It finds its place and size by itself.
class KRPopoverView : public View {
public:
    explicit KRPopoverView(const QRectF& frame = {});

    // Adds a row that calls the target: addItemWithTarger(this, &Page::share, "分享").
    template <class Target, class Action>
    void addItemWithTarger(Target* target, Action action, const QString& title)
    {
        addItem(title)->on(Event::UpInside, target, action);
    }

    void paint(QPainter& painter) override;
    void layoutSubviews() override;

protected:
    void didMoveToSuperview() override { fit(); }

private:
    std::shared_ptr<Button> addItem(const QString& title);
    void fit();

    std::vector<std::shared_ptr<Button>> items_;
};

}  // namespace ui
