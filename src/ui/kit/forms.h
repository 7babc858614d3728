#pragma once

#include "ui/kit/button.h"
#include "ui/kit/font.h"
#include "ui/kit/look.h"
#include "ui/kit/textfield.h"

// What View::addLabel() and its like take. Name only what matters, in the order in which it stands here:
//     state_ = addLabel({.frame = {0, 360, 320, 30}, .size = 18, .align = Qt::AlignCenter});
namespace ui {

// A picture in a form: its name in the catalogue, or the picture itself.
struct Picture {
    Picture() = default;
    Picture(const char* name) : image(Image::named(QString::fromUtf8(name))) {}
    Picture(const QString& name) : image(Image::named(name)) {}
    Picture(const Image& image) : image(image) {}

    Image image;
};

struct ViewForm {
    QRectF frame{};
    QColor fill{};
    double radius = 0;
    QColor border{};
    double borderWidth = 1;
    bool clips = false;
    bool hidden = false;
};

struct LabelForm {
    QRectF frame{};
    QString text{};
    double size = 15;
    bool bold = false;
    QColor color = look::text;
    Qt::Alignment align = Qt::AlignLeft;  // in the middle of its height, unless top or bottom is named too
    int lines = 1;                        // 0 for as many as fit
    double spacing = 0;                   // between the lines
    bool shrinks = false;                 // a long text gets smaller before it is cut
    QColor fill{};
    double radius = 0;
    bool hidden = false;
};

struct PictureForm {
    QRectF frame{};  // without a size it takes the picture's
    Picture name{};
    ContentMode mode = ContentMode::Fit;
    bool hidden = false;
};

struct ButtonForm {
    QRectF frame{};
    QString title{};
    double size = 15;
    QColor color{};  // of the title; without one it is white on a fill or background, and else blue
    QString selectedTitle{};
    QColor selectedColor{};
    Picture picture{};  // keeps its shape, left of the title
    Picture pressed{};
    Picture selected{};
    Picture disabled{};
    Picture background{};  // is stretched over the whole button
    Picture pressedBackground{};
    Picture selectedBackground{};
    QColor fill{};  // darkens under the finger, and pales while the button is disabled
    double radius = 0;
    QColor border{};
    int tag = 0;
    bool hidden = false;
};

struct FieldForm {
    QRectF frame{};
    QString text{};
    QString placeholder{};
    double size = 15;
    QColor color = look::text;
    Qt::Alignment align = Qt::AlignLeft;
    KeyboardKind keyboard = KeyboardKind::Text;
    ReturnKey returnKey = ReturnKey::Done;  // "done" takes the keyboard away
    bool secure = false;
    bool clears = false;  // shows a clear button while it is edited
    double padding = 0;   // on both sides of the text
    QColor fill{};
    double radius = 0;
    QColor border{};
    bool hidden = false;
};

// Gives these looks to a view that exists already, such as one of a class of its own.
void dress(View& view, const ViewForm& form);
void dress(Label& label, const LabelForm& form);
void dress(ImageView& picture, const PictureForm& form);
void dress(Button& button, const ButtonForm& form);
void dress(TextField& field, const FieldForm& form);

}  // namespace ui
