#pragma once

#include "ui/kit/button.h"
#include "ui/kit/controller.h"

namespace ui {

// A page with a simple top bar: its title, and a way back when there is one.
class PlainPage : public Controller {
public:
    explicit PlainPage(const QString& title) { setTitle(title); }

    void viewDidLoad() override;
    void viewWillAppear(bool animated) override;

    // The room below the bar.
    View& content() { return *content_; }

private:
    void back();

    std::shared_ptr<View> content_;
    std::shared_ptr<Button> back_;
};

}  // namespace ui
