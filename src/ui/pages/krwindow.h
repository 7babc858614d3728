#pragma once

#include "ui/kit/window.h"

namespace ui {

// The application's one window, always the key one: host of overlays, notices and popups.
class KRWindow : public Window {
public:
    static const std::shared_ptr<KRWindow>& sharedWindow();
};

}  // namespace ui
