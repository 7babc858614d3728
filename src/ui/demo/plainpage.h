#pragma once

#include "ui/kit/button.h"
#include "ui/kit/controller.h"

namespace demo {

// A page with a simple top bar: its title, and a way back when there is one.
class PlainPage : public ui::Controller {
public:
    explicit PlainPage(const QString& title) { setTitle(title); }

    void viewDidLoad() override;
    void viewWillAppear(bool animated) override;

    // The room below the bar.
    ui::View& content() { return *content_; }

private:
    std::shared_ptr<ui::View> content_;
    std::shared_ptr<ui::Button> back_;
};

}  // namespace demo
