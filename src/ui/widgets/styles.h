#pragma once

#include "ui/kit/button.h"

// Ready looks for the kit's own controls.
namespace ui {

// The large button of a form: "blue", "gray", "green" or "white".
std::shared_ptr<Button> buttonWithColor(const QString& color);
void setColor(Button& button, const QString& color);

// A picture of which only the middle half stretches, so that what is drawn near its edges keeps its shape.
Image resizableImage2(const QString& name);

// Shows a text struck through in light grey, like an old price.
void setStrikethroughText(Label& label, const QString& text);

}  // namespace ui
