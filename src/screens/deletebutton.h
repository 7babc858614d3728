#pragma once

#include "ui/kit/rowswipe.h"

namespace screens {

// The button of a swiped row that deletes it.
inline ui::SwipeButton deleteButton()
{
    return {{}, ui::look::deletion, ui::Image::named("F【Ostrel管理】$删除按钮.png")};
}

}  // namespace screens
