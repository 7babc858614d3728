#include "ui/kit/busysign.h"

#include "ui/kit/activity.h"
#include "ui/kit/button.h"
#include "ui/kit/look.h"

namespace ui {
namespace {

constexpr Ms patience = 700ms;  // a quicker answer needs no sign
constexpr double side = 18;

// False for a button without a picture or title, which only takes the touches for what others draw there.
bool isSeen(const View& view)
{
    const auto* button = dynamic_cast<const Button*>(&view);
    return !button || !button->title().isEmpty() || !button->image(button->state()).isNull() ||
           !button->backgroundImage(button->state()).isNull();
}

// It brings its own ground, so that it can be seen on every button.
class BusySign : public ActivitySign {
public:
    BusySign() : ActivitySign(QRectF(0, 0, side, side)) {}

    void begin(const void* work)
    {
        if (!works_.contains(work))
            works_[work] = platform::after(this, patience, [this] { appear(); });
    }
    void end(const void* work)
    {
        platform::cancel(works_.take(work));
        if (works_.isEmpty())
            removeFromSuperview();
    }

    void paint(QPainter& painter) override
    {
        painter.setPen(QPen(look::pale, 0.5));
        painter.setBrush(look::white);
        painter.drawEllipse(bounds().adjusted(0.25, 0.25, -0.25, -0.25));
        painter.translate(bounds().center());
        painter.scale(0.75, 0.75);
        painter.translate(-bounds().center());
        ActivitySign::paint(painter);
    }

private:
    // The sign stands over the button's corner; on a small button it stands farther out, to hide less of it.
    // A button that draws nothing shows no corner: there the sign stands in the middle, or it would seem to
    // belong to a neighbour.
    void appear()
    {
        if (const auto* on = superview()) {
            const double inset = std::min(side / 2, std::min(on->width(), on->height()) / 8);
            setCenter(isSeen(*on) ? QPointF(on->width() - inset, inset) : on->bounds().center());
        }
        startAnimating();
    }

    QHash<const void*, platform::TimerId> works_;
};

std::shared_ptr<BusySign> signOn(const View& view)
{
    for (const auto& child : view.subviews()) {
        if (auto sign = std::dynamic_pointer_cast<BusySign>(child))
            return sign;
    }
    return nullptr;
}

}  // namespace

void showBusy(View& on, bool isBusy, const void* work)
{
    const auto sign = signOn(on);
    if (isBusy)
        (sign ? sign : on.add<BusySign>())->begin(work);
    else if (sign)
        sign->end(work);
}

}  // namespace ui
