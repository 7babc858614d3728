#include "ui/widgets/readingnotice.h"

#include "ui/kit/forms.h"

namespace ui {
namespace {

constexpr double high = 44;

void addInset(ScrollView& list, double top)
{
    list.setContentInset(list.contentInset() + QMarginsF(0, top, 0, 0));
}

}  // namespace

void ReadingNotice::update(ScrollView& list, bool isCurrent, platform::Task retry, const QString& title)
{
    std::shared_ptr<ReadingNotice> notice;
    for (const auto& view : list.subviews()) {
        if (const auto standing = std::dynamic_pointer_cast<ReadingNotice>(view))
            notice = standing;
    }
    if (isCurrent && notice) {
        notice->removeFromSuperview();
        addInset(list, -high);
    } else if (!isCurrent) {
        if (!notice)
            notice = list.add<ReadingNotice>(std::move(retry));
        notice->setTitle(title);
    }
}

ReadingNotice::ReadingNotice(platform::Task retry)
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
        addInset(*list, high);
        follow(*list);
    }
}

// It goes with the rows, but leaves room for the sign of a refresh, which turns right above them.
void ReadingNotice::follow(const ScrollView& list)
{
    const bool hasRows = list.contentSize().height() > 0;
    doubt_->setHidden(!hasRows);
    setContentInsets({0, 0, 0, hasRows ? 16.0 : 0.0});
    setFrame(0, std::min(list.contentOffset().y(), list.minimumOffset().y()), list.width(), high);
    doubt_->setFrame(0, 24, width(), 16);
}

}  // namespace ui
