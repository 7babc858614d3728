#include "ui/kit/plainpage.h"

#include "ui/kit/font.h"
#include "ui/kit/look.h"
#include "ui/kit/navigationcontroller.h"
#include "ui/kit/window.h"

namespace ui {
namespace {

constexpr double barHeight = 64;

// An arrow to the left, also where the catalogue has no pictures.
class BackArrow : public Drawing {
public:
    QSizeF size() const override { return QSizeF(40, 40); }
    void draw(QPainter& painter, const QRectF& rect) const override
    {
        painter.save();
        painter.setPen(QPen(look::text, 2, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
        const QPointF tip = rect.center() - QPointF(5, 0);
        painter.drawPolyline(QPolygonF{tip + QPointF(8, -8), tip, tip + QPointF(8, 8)});
        painter.restore();
    }
};

}  // namespace

void PlainPage::viewDidLoad()
{
    const double width = view()->width();
    auto bar = view()->add<View>(QRectF(0, 0, width, barHeight));
    bar->setBackgroundColor(QColor(0xf8, 0xf9, 0xfa));
    bar->add<View>(QRectF(0, barHeight - 0.5, width, 0.5))->setBackgroundColor(look::line);
    auto title = bar->add<Label>(QRectF(60, 20, width - 120, 44), this->title());
    title->setFont(boldFont(17));
    title->setTextColor(look::text);
    title->setAlignment(Qt::AlignCenter);
    title->setShrinksToFit();
    back_ = bar->add<Button>(QRectF(0, 22, 40, 40));
    back_->setImage(Image(std::make_shared<BackArrow>()));
    back_->on(Event::UpInside, this, &PlainPage::back);
    content_ = std::make_shared<View>(QRectF(0, barHeight, width, view()->height() - barHeight));
    view()->insertSubview(content_, 0);
}

void PlainPage::viewWillAppear(bool)
{
    auto* stack = navigationController();
    back_->setHidden(!presentingViewController() &&
                     (!stack || stack->viewControllers().front().get() == this));
    if (auto* window = Window::key())
        window->setStatusBar(Window::StatusBar::Dark);
}

void PlainPage::back()
{
    auto* stack = navigationController();
    if (stack && stack->viewControllers().size() > 1)
        stack->pop();
    else
        dismiss();
}

}  // namespace ui
