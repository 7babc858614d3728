#include "ui/pages/krwindow.h"

namespace ui {

const std::shared_ptr<KRWindow>& KRWindow::sharedWindow()
{
    static const auto window = std::make_shared<KRWindow>();
    return window;
}

}  // namespace ui
