#include "ui/kit/button.h"

#include "ui/kit/font.h"

namespace ui {

// Tells its button when the font or the like was changed.
class Button::Title : public Label {
public:
    explicit Title(Button& button) : button_(button) {}

protected:
    void textChanged() override
    {
        Label::textChanged();
        if (superview() == &button_)
            button_.arrange();
    }

private:
    Button& button_;
};

Button::Button(const QRectF& frame)
    : Control(frame), title_(std::make_shared<Title>(*this)), image_(std::make_shared<ImageView>())
{
    look_.color[0] = Qt::white;
    title_->setAlignment(Qt::AlignHCenter);
    addSubview(image_);
    addSubview(title_);
}

State Button::state() const
{
    return (isHighlighted() ? State::Highlighted : State::Normal) |
           (isSelected() ? State::Selected : State::Normal) | (isEnabled() ? State::Normal : State::Disabled);
}

bool Button::darkensNow(const Values<Image>& values) const
{
    return darkens_ && isHighlighted() && !values[size_t(state())];
}

QSizeF Button::titleSize(double width) const
{
    const QSizeF size = title_->sizeThatFits(QSizeF(std::max(1.0, width), 0));
    return QSizeF(std::min(size.width(), std::max(0.0, width)), size.height());
}

// Lays a part of the content, with its neighbours' widths before and after it.
QRectF Button::place(QSizeF size, const QRectF& room, double before, double after) const
{
    const auto along = [](double rest, bool start, bool end) { return start ? 0 : end ? rest : rest / 2; };
    const double whole = before + size.width() + after;
    const double x = along(room.width() - whole, alignment_ & Qt::AlignLeft, alignment_ & Qt::AlignRight);
    const double y =
        along(room.height() - size.height(), alignment_ & Qt::AlignTop, alignment_ & Qt::AlignBottom);
    return QRectF(room.topLeft() + QPointF(x + before, y), size);
}

QRectF Button::imageRect(const QRectF& room) const
{
    QSizeF size = image_->image().size();
    const QSizeF most = room.size().expandedTo(QSizeF(0, 0));
    if (size.width() > most.width() || size.height() > most.height())
        size.scale(most, Qt::KeepAspectRatio);
    return place(size, room, 0, titleSize(room.width() - size.width()).width());
}

QRectF Button::titleRect(const QRectF& room) const
{
    const double picture = imageRect(room).width();
    const QSizeF size = titleSize(room.width() - picture);
    return place(QSizeF(size.width(), std::min(size.height(), room.height())), room, picture, 0);
}

void Button::arrange()
{
    if (arranging_)
        return;
    arranging_ = true;
    const auto now = state();
    if (const auto text = title(now); text != title_->text())  // setText() drops the looks of its parts
        title_->setText(text);
    title_->setTextColor(titleColor(now));
    image_->setImage(image(now));
    image_->setDarkened(darkensNow(look_.image));
    const QRectF room = bounds().marginsRemoved(contentInsets_);
    image_->setFrame(imageRect(room));
    title_->setFrame(titleRect(room));
    setNeedsDisplay();
    arranging_ = false;
}

QSizeF Button::sizeThatFits(QSizeF) const
{
    const QSizeF picture = image_->image().size();
    const QSizeF text = title_->sizeThatFits(QSizeF());
    const QSizeF content(std::max(0.0, picture.width()) + text.width(),
                         std::max(picture.height(), text.height()));
    const QSizeF all = content.grownBy(contentInsets_);
    return all.expandedTo(backgroundImage(state()).size());
}

void Button::paint(QPainter& painter)
{
    const auto background = backgroundImage(state());
    if (!background.isNull())
        (darkensNow(look_.background) ? background.darkened() : background).draw(painter, shownBounds());
}

}  // namespace ui
