#pragma once

#include "ui/demo/plainpage.h"
#include "ui/kit/keyboard.h"
#include "ui/kit/scrollview.h"

namespace demo {

// A page of examples, one below the other.
class Examples : public PlainPage {
public:
    using Fill = void (*)(Examples&);
    Examples(const QString& title, Fill fill) : PlainPage(title), fill_(fill) {}

    void viewDidLoad() override;

    void heading(const QString& text);
    // The example at the right end of a line, its name at the left.
    template <class View>
    std::shared_ptr<View> line(const QString& name, const std::shared_ptr<View>& view)
    {
        addLine(name, view);
        return view;
    }
    // The example in the whole width.
    template <class View>
    std::shared_ptr<View> block(const std::shared_ptr<View>& view)
    {
        addBlock(view);
        return view;
    }
    // The same without room before the next one, like the rows of a list.
    template <class View>
    std::shared_ptr<View> stack(const std::shared_ptr<View>& view)
    {
        addBlock(view, 0);
        return view;
    }
    // A blue button across the page.
    void action(const QString& title, std::function<void()> tapped);
    // A grey text that tells what happened last.
    std::shared_ptr<ui::Label> note(const QString& text);
    // Lives as long as the page, like the source of a list.
    template <class Thing>
    std::shared_ptr<Thing> keep(const std::shared_ptr<Thing>& thing)
    {
        kept_.push_back(thing);
        return thing;
    }

private:
    void addLine(const QString& name, const std::shared_ptr<ui::View>& view);
    void addBlock(const std::shared_ptr<ui::View>& view, double room = 10);
    void grow(double height);

    Fill fill_;
    std::shared_ptr<ui::ScrollView> column_;
    std::unique_ptr<ui::KeyboardInset> keyboard_;
    std::vector<std::shared_ptr<void>> kept_;
    double end_ = 0;
};

// What the pages show.
void texts(Examples& page);
void pictures(Examples& page);
void icons(Examples& page);
void buttons(Examples& page);
void controls(Examples& page);
void charts(Examples& page);
void fields(Examples& page);
void wheels(Examples& page);
void rows(Examples& page);
void swipes(Examples& page);
void refreshing(Examples& page);
void grids(Examples& page);
void notices(Examples& page);
void movement(Examples& page);
void touches(Examples& page);
void paging(Examples& page);
void questions(Examples& page);
void waits(Examples& page);
void choices(Examples& page);
void bars(Examples& page);
void tips(Examples& page);
void dropdowns(Examples& page);
void times(Examples& page);
void marks(Examples& page);
void cells(Examples& page);
void shapes(Examples& page);

}  // namespace demo
