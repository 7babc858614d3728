#pragma once

#include "ui/kit/view.h"

namespace ui {

// What alerts and action sheets stand on: it dims the key window above everything else, takes all touches,
// and is answered once.
class Dialog : public View {
public:
    Dialog();

    // Shows it; nothing happens without a key window.
    void open();
    // Fades it out and gives the answer; later ones don't count.
    void answer(int index);

    void touchesBegan(Touch&) override {}
    void touchesMoved(Touch&) override {}
    void touchesEnded(Touch&) override {}
    void touchesCancelled(Touch&) override {}

protected:
    virtual void answered(int index) = 0;

private:
    bool answered_ = false;
};

}  // namespace ui
