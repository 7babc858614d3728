#include "devices/base/kpltimeview.h"

#include "devices/base/bookingeditor.h"
#include "ui/kit/forms.h"
#include "ui/widgets/geometry.h"

namespace devices {

std::shared_ptr<ui::Button> addSegment(ui::View& row, const QString& title, const QString& picture)
{
    return row.addButton({.title = title,
                          .size = 14,
                          .color = ui::look::blue,
                          .selectedColor = ui::look::white,
                          .background = picture,
                          .selectedBackground = QString(picture + "_h")});
}

KPLTimeView::KPLTimeView(const QRectF& frame) : SLLinkageTimeView(frame)
{
    setSectionType(linkage::TimePoint);
    timing_ = addSegment(*this, "定时", "K【凯普乐插座】按钮定时");
    delayTime_ = addSegment(*this, "倒计时", "K【凯普乐插座】按钮倒计时");
    tip_ = addPicture({});
    delete_ = addDeleteTimeButton(*this);
    setIsTiming(true);
}

void KPLTimeView::setIsTiming(bool isTiming)
{
    timing_->setSelected(isTiming);
    delayTime_->setSelected(!isTiming);
    tip_->setImage(
        ui::Image::named(isTiming ? "K【凯普乐插座】图示定时器.png" : "K【凯普乐插座】图示倒计时.png"));
    setNeedsLayout();
}

void KPLTimeView::setIsOnlyTiming(bool isOnly)
{
    timing_->setHidden(isOnly);
    delayTime_->setHidden(isOnly);
    tip_->setHidden(isOnly);
    setNeedsLayout();
}

void KPLTimeView::layoutSubviews()
{
    KRFakeNavigationView::layoutSubviews();
    timing_->setFrame(width() / 2 - 72, 74, 72, 30);
    delayTime_->setFrame(width() / 2, 74, 72, 30);
    pickerView().setFrame(0, isOnlyTiming() ? 84 : ui::bottom(*timing_) + 10, width(), 180);
    multiPickerView().setFrame(pickerView().frame());
    tableView().setFrame(0, ui::bottom(pickerView()), width(), isTiming() ? 105 : 60);
    delete_->setFrame(0, height() - 40, width(), 40);
    // The picture doesn't grow with a tall screen, and is left out where it would be a speck.
    const double tipTop = ui::bottom(tableView()) + 5;
    const double room = (delete_->isHidden() ? height() : ui::top(*delete_)) - 10 - tipTop;
    const double high = room < 60 ? 0 : std::min(room, 160.0);
    tip_->setFrame(0, tipTop + (room - high) / 2, width(), high);
}

}  // namespace devices
