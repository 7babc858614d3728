#pragma once

#include "ui/kit/button.h"
#include "ui/kit/textfield.h"

namespace ui {

// The field of all forms: white, with room at its right end for a small hint and a button, like the one that
// shows a password.
class ZuvoTextField : public TextField {
public:
    explicit ZuvoTextField(const QRectF& frame = {});

    // Hidden, it leaves its room to the text.
    Label& rightLabel() { return *label_; }
    Button& rightButton() { return *button_; }
    View& zuvoRightView() { return *side_; }

    void layoutSubviews() override;

private:
    std::shared_ptr<View> side_;
    std::shared_ptr<Label> label_;
    std::shared_ptr<Button> button_;
};

}  // namespace ui
