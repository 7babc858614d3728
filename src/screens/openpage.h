#pragma once

#include "ui/kit/pages.h"

namespace screens {

// A page by the name of its class. As long as there is no such class, a plain page with this title.
inline std::shared_ptr<ui::Controller> pageNamed(const QString& name, const QString& title,
                                                 const std::any& argument = {})
{
    const auto page = ui::makePage(name, argument);
    if (!ui::hasPage(name))
        page->setTitle(title);
    return page;
}

}  // namespace screens
