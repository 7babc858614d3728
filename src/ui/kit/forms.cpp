#include "ui/kit/forms.h"

#include "ui/kit/picturelook.h"

namespace ui {
namespace {

template <class T, class Form>
std::shared_ptr<T> addFormed(View& parent, const Form& form)
{
    auto view = parent.add<T>();
    withoutAnimation([&] { dress(*view, form); });
    return view;
}

// A fill as a background picture, so that it follows the button's state.
Image plate(const QColor& color, double radius)
{
    PictureLook look;
    look.size = QSizeF(2 * radius + 3, 2 * radius + 3);
    look.fill = color;
    look.radius = radius;
    return pictureOf(look).stretchable();
}

void setPictures(Button& button, const ButtonForm& form)
{
    const std::tuple<State, const Picture&, Picture> states[] = {
        {State::Normal, form.picture, form.background},
        {State::Highlighted, form.pressed, form.pressedBackground},
        {State::Selected, form.selected, form.selectedBackground},
        {State::Disabled, form.disabled, {}}};
    for (const auto& [state, picture, background] : states) {
        if (!picture.image.isNull())
            button.setImage(picture.image, state);
        if (!background.image.isNull())
            button.setBackgroundImage(background.image, state);
    }
}

}  // namespace

void dress(View& view, const ViewForm& form)
{
    view.setFrame(form.frame);
    view.setBackgroundColor(form.fill);
    view.setCornerRadius(form.radius);
    if (form.border.isValid())
        view.setBorder(form.borderWidth, form.border);
    if (form.clips)
        view.setClipsToBounds(true);
    view.setHidden(form.hidden);
}

void dress(Label& label, const LabelForm& form)
{
    dress(label,
          ViewForm{.frame = form.frame, .fill = form.fill, .radius = form.radius, .hidden = form.hidden});
    label.setText(form.text);
    label.setFont(form.bold ? boldFont(form.size) : font(form.size));
    label.setTextColor(form.color);
    label.setAlignment(form.align);
    label.setNumberOfLines(form.lines);
    label.setLineSpacing(form.spacing);
    if (form.shrinks)
        label.setShrinksToFit();
}

void dress(ImageView& picture, const PictureForm& form)
{
    const auto& image = form.name.image;
    const bool sized = !form.frame.size().isNull() || image.isNull();
    picture.setFrame(sized ? form.frame : QRectF(form.frame.topLeft(), image.size()));
    picture.setImage(image);
    picture.setContentMode(form.mode);
    picture.setHidden(form.hidden);
}

void dress(Button& button, const ButtonForm& form)
{
    dress(button,
          ViewForm{.frame = form.frame, .radius = form.radius, .border = form.border, .hidden = form.hidden});
    const bool colored = (form.fill.isValid() && form.fill != look::white) || !form.background.image.isNull();
    button.setTag(form.tag);
    button.titleLabel().setFont(font(form.size));
    button.titleLabel().setShrinksToFit();
    button.setTitle(form.title);
    button.setTitleColor(form.color.isValid() ? form.color : colored ? look::white : look::blue);
    if (!colored)
        button.setTitleColor(look::pale, State::Disabled);
    if (!form.selectedTitle.isEmpty())
        button.setTitle(form.selectedTitle, State::Selected);
    if (form.selectedColor.isValid())
        button.setTitleColor(form.selectedColor, State::Selected);
    if (form.fill.isValid()) {
        button.setBackgroundImage(plate(form.fill, form.radius));
        if (colored)
            button.setBackgroundImage(plate(look::pale, form.radius), State::Disabled);
        else
            button.setBackgroundImage(plate(look::pressed, form.radius), State::Highlighted);
    }
    setPictures(button, form);
}

void dress(TextField& field, const FieldForm& form)
{
    dress(field, ViewForm{.frame = form.frame,
                          .fill = form.fill,
                          .radius = form.radius,
                          .border = form.border,
                          .hidden = form.hidden});
    field.setFont(font(form.size));
    field.setTextColor(form.color);
    field.setTextAlignment(form.align | Qt::AlignVCenter);
    field.setKeyboardKind(form.keyboard);
    field.setReturnKey(form.returnKey);
    field.setSecureTextEntry(form.secure);
    field.setClearButtonMode(form.clears ? TextField::Shown::WhileEditing : TextField::Shown::Never);
    field.setLeftPadding(form.padding);
    field.setRightPadding(form.padding);
    field.setPlaceholder(form.placeholder);
    field.setText(form.text);
    if (form.returnKey == ReturnKey::Done)
        field.on(Event::EndedOnExit, &field, [] {});
}

std::shared_ptr<View> View::addView(const ViewForm& form)
{
    return addFormed<View>(*this, form);
}

std::shared_ptr<View> View::addLine(const QRectF& frame, const QColor& color)
{
    auto line = addView({.frame = frame, .fill = color.isValid() ? color : look::line});
    line->setUserInteractionEnabled(false);
    return line;
}

std::shared_ptr<Label> View::addLabel(const LabelForm& form)
{
    return addFormed<Label>(*this, form);
}

std::shared_ptr<ImageView> View::addPicture(const PictureForm& form)
{
    return addFormed<ImageView>(*this, form);
}

std::shared_ptr<Button> View::addButton(const ButtonForm& form)
{
    return addFormed<Button>(*this, form);
}

std::shared_ptr<TextField> View::addField(const FieldForm& form)
{
    return addFormed<TextField>(*this, form);
}

}  // namespace ui
