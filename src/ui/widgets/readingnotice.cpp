#include "ui/widgets/readingnotice.h"

#include "ui/kit/forms.h"

namespace ui {
namespace {

constexpr double high = 44;

}  // namespace

void ReadingNotice::update(ScrollView& list, bool isCurrent, platform::Task retry, const QString& title,
                           Place place)
{
    std::shared_ptr<ReadingNotice> notice;
    for (const auto& view : list.subviews()) {
        const auto standing = std::dynamic_pointer_cast<ReadingNotice>(view);
        if (standing && standing->place_ == place)
            notice = standing;
    }
    if (isCurrent && notice) {
        notice->removeFromSuperview();
        notice->makeRoom(list, -high);
    } else if (!isCurrent) {
        if (!notice)
            notice = list.add<ReadingNotice>(place, std::move(retry));
        notice->setTitle(title);
    }
}

ReadingNotice::ReadingNotice(Place place, platform::Task retry) : place_(place)
{
    dress(*this, ButtonForm{.size = 14, .color = look::blue, .fill = look::paleBlue});
    doubt_ = addLabel({.text = "以下内容可能不全或不是最新",
                       .size = 11,
                       .color = look::softText,
                       .align = Qt::AlignCenter});
    onTap(this, std::move(retry));
}

void ReadingNotice::didMoveToSuperview()
{
    if (auto* list = dynamic_cast<ScrollView*>(superview())) {
        list->addFollower(this);
        makeRoom(*list, high);
        follow(*list);
    }
}

// A list at its top stays there, also while the sign of a refresh slides away.
void ReadingNotice::makeRoom(ScrollView& list, double height) const
{
    const bool isAbove = place_ == AboveRows;
    const bool isAtTop = list.contentOffset().y() <= list.minimumOffset().y();
    list.setContentInset(list.contentInset() + QMarginsF(0, isAbove ? height : 0, 0, isAbove ? 0 : height));
    if (isAbove && isAtTop && list.contentOffset() != list.minimumOffset() && !list.isDragging())
        list.setContentOffset(list.minimumOffset(), true);
}

// It goes with the rows, but leaves room for the sign of a refresh, which turns right above them.
void ReadingNotice::follow(const ScrollView& list)
{
    const double end = list.contentSize().height();
    const bool doubtsRows = place_ == AboveRows && end > 0;
    doubt_->setHidden(!doubtsRows);
    setContentInsets({0, 0, 0, doubtsRows ? 16.0 : 0.0});
    const double top = std::min(list.contentOffset().y(), list.minimumOffset().y());
    setFrame(0, place_ == AboveRows ? top : end, list.width(), high);
    doubt_->setFrame(0, 24, width(), 16);
}

}  // namespace ui
