#pragma once

#include "ui/kit/view.h"

namespace ui {

class Controller;

// The place where one page is seen until another takes its turn. It sizes the pages, slides them and tells
// both. A change asked for while another one is under way waits for its turn, so that each page hears of
// every coming and going, and in order.
class Stage : public View {
public:
    enum class Slide { None, Forward, Back, Up, Down };

    explicit Stage(const QRectF& frame = {});

    const std::shared_ptr<Controller>& page() const { return page_; }
    // Done runs in a later turn, when the new page stands.
    void show(const std::shared_ptr<Controller>& page, Slide slide = Slide::None, platform::Task done = {});
    // Ends a slide at once.
    void settle();

    void layoutSubviews() override;

private:
    class Sheet;
    struct Turn {
        std::shared_ptr<Controller> page;
        Slide slide;
    };

    Controller* owner() const;
    void begin(const Turn& turn);
    void move(Slide slide);
    void finish();

    std::shared_ptr<Controller> page_, leaving_;
    std::shared_ptr<Sheet> sheet_, leavingSheet_;
    std::optional<Turn> next_;
    std::vector<platform::Task> done_;
    int slides_ = 0;
    bool changing_ = false;  // pages are being told
    bool sliding_ = false;
};

}  // namespace ui
