/*
 * Lays out a page from top to bottom inside a scroll view. Each helper places its view at end_,
 * the lower edge of what is there already, and then calls grow to move that edge and enlarge the
 * scrollable area. The order of calls in a fill function is therefore the order on the page.
 */
#include "ui/demo/examples.h"

#include "ui/kit/font.h"
#include "ui/kit/look.h"

namespace demo {
namespace {

constexpr double margin = 15;

}  // namespace

void Examples::viewDidLoad()
{
    PlainPage::viewDidLoad();
    column_ = content().add<ui::ScrollView>(content().bounds());
    column_->setGrowsWithParent(true);
    column_->setAlwaysBounceVertical(true);
    keyboard_ = std::make_unique<ui::KeyboardInset>(column_);
    // Runs last, because every helper that adds a view needs column_.
    fill_(*this);
}

// The margin is added to the content only, not to end_: a first heading gives end_ 38 and a
// content height of 53.
void Examples::grow(double height)
{
    end_ += height;
    column_->setContentSize(QSizeF(column_->width(), end_ + margin));
}

void Examples::heading(const QString& text)
{
    auto label = column_->add<ui::Label>(QRectF(margin, end_ + 14, column_->width() - 2 * margin, 18), text);
    label->setFont(ui::font(12));
    label->setTextColor(ui::look::softText);
    grow(38);
}

// The view keeps its size: one 60 high makes a line of 70, one 30 high the minimum of 44.
void Examples::addLine(const QString& name, const std::shared_ptr<ui::View>& view)
{
    const double height = std::max(44.0, view->height() + 10);
    auto label = column_->add<ui::Label>(QRectF(margin, end_, 140, height), name);
    label->setFont(ui::font(15));
    label->setTextColor(ui::look::text);
    view->setCenter(QPointF(column_->width() - margin - view->width() / 2, end_ + height / 2));
    column_->addSubview(view);
    grow(height);
}

// A width of zero means the whole column less both margins; any other width is kept and centred.
void Examples::addBlock(const std::shared_ptr<ui::View>& view, double room)
{
    const double width = view->width() > 0 ? view->width() : column_->width() - 2 * margin;
    view->setFrame((column_->width() - width) / 2, end_, width, view->height());
    column_->addSubview(view);
    grow(view->height() + room);
}

void Examples::action(const QString& title, std::function<void()> tapped)
{
    auto button = block(std::make_shared<ui::Button>(QRectF(0, 0, 0, 40)));
    button->setTitle(title);
    button->setTitleColor(Qt::white);
    button->titleLabel().setFont(ui::font(15));
    button->setBackgroundColor(ui::look::blue);
    button->setCornerRadius(5);
    button->on(ui::Event::UpInside, this, std::move(tapped));
}

std::shared_ptr<ui::Label> Examples::note(const QString& text)
{
    auto label = block(std::make_shared<ui::Label>(QRectF(0, 0, 0, 20), text));
    label->setFont(ui::font(13));
    label->setTextColor(ui::look::softText);
    label->setAlignment(Qt::AlignCenter);
    return label;
}

}  // namespace demo
