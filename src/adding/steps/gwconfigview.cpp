#include "adding/steps/gwconfigview.h"

#include "ui/widgets/geometry.h"

namespace adding {
namespace {

using namespace ui;

Image pointPicture(int phase)
{
    return Image::named(QStringLiteral("point-%1.png").arg(phase));
}

}  // namespace

GWConfigView::GWConfigView(const QRectF& frame, const Look& look) : StepView(frame), maxTime_(look.maxTime)
{
    addHeading(look.title);
    switch (look.scene) {
        case Travelling:
            addPicture({.frame = {48, 200, 38, 66}, .name = "camera_config_phone.png"});
            addPoints();
            addPicture({.frame = {218, 203, 54, 59}, .name = look.picture});
            addTip({35, 310, 250, 80}, look.tip);
            break;
        case Centred:
            addPicture({.frame = {47.5, 160, 225, 150}, .name = look.picture});
            addTip({35, 335, 250, 80}, look.tip);
            break;
        case Lights: {
            const double high = std::min(150.0, height() - 380);  // less in a low window, for the count
            addPicture({.frame = {0, 150, 320, high}, .name = look.picture});
            addTip({20, 160 + high, 280, 160}, look.tip, Qt::AlignLeft);
            break;
        }
    }
    beginButton_ = &addBottomButton("取消");
    count_ = addView({.frame = {0, height() - 90, width(), 46}, .hidden = true});
    count_->setStaysAtBottom(true);
    timeLabel_ = count_->addLabel(
        {.frame = {0, 0, width(), 40}, .size = 16, .color = look::step, .align = Qt::AlignCenter});
    progressLine_ = count_->addLine({0, 45, width(), 1}, look::step);
}

void GWConfigView::addPoints()
{
    for (int point = 0; point < 8; ++point) {
        points_.push_back(
            addPicture({.frame = {96.0 + 15 * point, 230, 5, 5}, .name = pointPicture(7 - point)}));
        points_.back()->setTag(7 - point);
    }
}

void GWConfigView::openPointTimer()
{
    if (points_.empty())
        return;
    closePointTimer();
    pointTimer_ = platform::every(this, 100ms, [this] { pointTimeChange(); });
    pointTimeChange();
}

void GWConfigView::pointTimeChange()
{
    for (const auto& point : points_) {
        point->setTag((point->tag() + 1) % 7);
        point->setImage(pointPicture(point->tag()));
    }
}

void GWConfigView::openTimer()
{
    closeTimer();
    showView();
    timeCount_ = maxTime_;
    timer_ = platform::every(this, 1s, [this] { timeChange(); });
    timeChange();
}

void GWConfigView::timeChange()
{
    setWidth(*progressLine_, width() * timeCount_ / maxTime_);
    timeLabel_->setText(QStringLiteral("%1秒").arg(timeCount_));
    if (--timeCount_ >= 0)
        return;
    closeView();
    if (timeOutBlock_)
        timeOutBlock_();
}

void GWConfigView::closeView()
{
    count_->setHidden(true);
    closeTimer();
    closePointTimer();
}

}  // namespace adding
