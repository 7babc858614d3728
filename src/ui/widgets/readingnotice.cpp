#include "ui/widgets/readingnotice.h"

#include "ui/kit/forms.h"
#include "ui/kit/touches.h"

namespace ui {
namespace {

constexpr double high = 44;

}  // namespace

void ReadingNotice::update(ScrollView& list, bool isCurrent, platform::Task retry, const QString& title)
{
    std::shared_ptr<ReadingNotice> notice;
    for (const auto& view : list.subviews()) {
        if (const auto standing = std::dynamic_pointer_cast<ReadingNotice>(view))
            notice = standing;
    }
    if (!notice && !isCurrent)
        notice = list.add<ReadingNotice>(std::move(retry));
    if (notice) {
        notice->setTitle(title);
        if (notice->isHidden() != isCurrent)
            popupOpened(*notice);
        notice->setHidden(isCurrent);
    }
}

ReadingNotice::ReadingNotice(platform::Task retry)
{
    dress(*this, ButtonForm{.size = 14, .color = look::blue, .fill = look::paleBlue, .hidden = true});
    setBackgroundColor(look::paleBlue);  // rows would show through the edge of the button's picture
    doubt_ = addLabel(
        {.text = "内容可能不全或不是最新", .size = 11, .color = look::softText, .align = Qt::AlignCenter});
    onTap(this, std::move(retry));
}

// It comes and goes by itself. A finger that was on its way then touches neither it nor the row below it.
std::shared_ptr<View> ReadingNotice::hitTest(QPointF point)
{
    const bool hasJustGone = isHidden() && isTooEarlyFor(*this, false);
    return hasJustGone && pointInside(point) ? shared_from_this() : Button::hitTest(point);
}

// The last row can be scrolled above it. That room stays when the notice goes, or a list at its end would
// move.
void ReadingNotice::didMoveToSuperview()
{
    if (auto* list = dynamic_cast<ScrollView*>(superview())) {
        list->addFollower(this);
        list->setContentInset(list->contentInset() + QMarginsF(0, 0, 0, high));
        follow(*list);
    }
}

void ReadingNotice::follow(const ScrollView& list)
{
    const bool hasRows = list.contentSize().height() > 0;
    doubt_->setHidden(!hasRows);
    setContentInsets({0, 0, 0, hasRows ? 16.0 : 0.0});
    setFrame(0, list.bounds().bottom() - high, list.width(), high);
    doubt_->setFrame(0, 24, width(), 16);
}

}  // namespace ui
