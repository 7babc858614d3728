#pragma once

#include <memory>

class QWidget;

namespace ui {

class Window;

// The one widget: it paints the window's tree, scaled as a whole to its own width, and hands on mouse, touch,
// keys and input methods.
std::unique_ptr<QWidget> makeCanvas(Window& window);
// Called when Window::isSideways() has changed.
void turnCanvas(QWidget& canvas);

}  // namespace ui
