#pragma once

#include "ui/kit/control.h"
#include "ui/kit/imageview.h"
#include "ui/kit/label.h"

namespace ui {

// What a button looks like may differ for each combination of these: State::Selected | State::Highlighted.
enum class State { Normal = 0, Highlighted = 1, Selected = 2, Disabled = 4 };
constexpr State operator|(State a, State b)
{
    return State(int(a) | int(b));
}

// A control with a picture, a title and a background. A state without a title, colour or picture of its own
// shows that of Selected, for a selected button, or else of Normal. A pressed button without a picture for
// that darkens.
class Button : public Control {
public:
    explicit Button(const QRectF& frame = {});

    void setTitle(const QString& title, State state = State::Normal) { set(&Look::title, title, state); }
    void setTitleColor(const QColor& color, State state = State::Normal) { set(&Look::color, color, state); }
    void setImage(const Image& image, State state = State::Normal) { set(&Look::image, image, state); }
    void setBackgroundImage(const Image& image, State state = State::Normal)
    {
        set(&Look::background, image, state);
    }
    // What it shows in a state.
    QString title(State state) const { return value(&Look::title, state); }
    QColor titleColor(State state) const { return value(&Look::color, state); }
    Image image(State state) const { return value(&Look::image, state); }
    Image backgroundImage(State state) const { return value(&Look::background, state); }
    QString title() const { return title(state()); }
    State state() const;

    // Font, lines and shrinking are set here; text and colour follow the state.
    Label& titleLabel() { return *title_; }
    ImageView& imageView() { return *image_; }

    // The picture stands left of the title and both are centred, unless these say otherwise.
    void setContentAlignment(Qt::Alignment alignment) { change(alignment_, alignment); }
    void setContentInsets(const QMarginsF& insets) { change(contentInsets_, insets); }
    // Whether it darkens while it is pressed.
    void setDarkens(bool darkens) { change(darkens_, darkens); }

    QSizeF sizeThatFits(QSizeF room) const override;
    void paint(QPainter& painter) override;

protected:
    // Where picture and title go inside the content's room.
    virtual QRectF imageRect(const QRectF& room) const;
    virtual QRectF titleRect(const QRectF& room) const;
    void stateChanged() override { arrange(); }
    void boundsChanged(const QRectF&) override { arrange(); }
    // Shows the present state, at once: a button's look never waits for layout.
    void arrange();

private:
    template <class T>
    using Values = std::array<std::optional<T>, 8>;
    struct Look {
        Values<QString> title;
        Values<QColor> color;
        Values<Image> image, background;
    };
    template <class T>
    void set(Values<T> Look::* values, const T& value, State state)
    {
        (look_.*values)[size_t(state)] = value;
        arrange();
    }
    template <class T>
    T value(Values<T> Look::* values, State state) const
    {
        const auto& own = (look_.*values)[size_t(state)];
        const auto& selected = (look_.*values)[size_t(state) & size_t(State::Selected)];
        return own ? *own : selected ? *selected : (look_.*values)[0].value_or(T());
    }
    template <class T>
    void change(T& value, const T& to)
    {
        value = to;
        arrange();
    }
    class Title;
    bool darkensNow(const Values<Image>& values) const;
    QSizeF titleSize(double width) const;
    QRectF place(QSizeF size, const QRectF& room, double before, double after) const;

    Look look_;
    std::shared_ptr<Label> title_;
    std::shared_ptr<ImageView> image_;
    QMarginsF contentInsets_;
    Qt::Alignment alignment_ = Qt::AlignCenter;
    bool darkens_ = true;
    bool arranging_ = false;
};

}  // namespace ui
