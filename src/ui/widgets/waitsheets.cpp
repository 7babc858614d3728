#include "ui/widgets/waitsheets.h"

#include "ui/kit/forms.h"

namespace ui {
namespace {

void place(View& view, QSizeF size, QPointF center)
{
    view.setFrame(QRectF(center - QPointF(size.width() / 2, size.height() / 2), size));
}

}  // namespace

// WaitBar

WaitBar::WaitBar(double part) : part_(part)
{
    setImage(Image::named(QStringLiteral("camera_waiting_bar.png")).stretchable());
    const auto point = Image::named(QStringLiteral("camera_waiting_point.png"));
    progressDot_ = add<ImageView>(QRectF(), point.stretchable(QMarginsF(4, 0, 4, 0)));
}

QRectF WaitBar::place(double part) const
{
    return QRectF(2, 2, std::max(0.0, (width() - 4) * part), 8);
}

void WaitBar::moveTo(double part, Ms time, std::function<void()> done)
{
    part_ = part;
    animate(
        time, [&] { progressDot_->setFrame(place(part)); },
        [done = std::move(done)](bool) {
            if (done)
                done();
        });
}

// Runs when its own size changes, not with every layout around it, so that a long movement isn't cut short.
void WaitBar::layoutSubviews()
{
    progressDot_->setFrame(place(part_));
}

// ZuvoCountBaseView

ZuvoCountBaseView::ZuvoCountBaseView(const QRectF& frame, qint64 seconds)
    : Sheet(frame, Qt::white, Touch::Phase::Began), timeCount_(seconds)
{
}

void ZuvoCountBaseView::showInView(View& host, CloseBlock closeBlock, bool animated)
{
    closeBlock_ = std::move(closeBlock);
    show(host, animated);
}

void ZuvoCountBaseView::close(bool byPage)
{
    if (!fadeOut())
        return;
    platform::cancelAll(this);
    if (closeBlock_)
        closeBlock_(byPage);
}

// ZuvoCountUpView

ZuvoCountUpView::ZuvoCountUpView(const QRectF& frame) : ZuvoCountBaseView(frame, 30)
{
    auto& panel = popUpBgView();
    close_ = panel.add<Button>();
    close_->setImage(Image::named(QStringLiteral("关闭按钮.png")));
    close_->on(Event::UpInside, this, &ZuvoCountUpView::closeButtonClick);
    progressBarBg_ = panel.add<WaitBar>(0);
    timeLabel_ = panel.addLabel({.text = "1秒", .size = 17, .align = Qt::AlignCenter});
    connectDeviceTip1_ =
        panel.addLabel({.text = "已配置", .size = 16, .color = look::gray, .align = Qt::AlignRight});
    devices_ = panel.addLabel(
        {.text = "0", .size = 16, .color = look::step, .align = Qt::AlignCenter, .shrinks = true});
    connectDeviceTip2_ = panel.addLabel({.text = "台设备", .size = 16, .color = look::gray});

    platform::after(this, 100ms, [this] { timeChange(); });
    filling_ = platform::after(this, 200ms, [this] { progressChange(); });
}

void ZuvoCountUpView::progressChange()
{
    progressBarBg_->moveTo(1, std::chrono::seconds(timeCount()));
}

void ZuvoCountUpView::setIsShowCloseButton(bool shows)
{
    showsClose_ = shows;
    if (shows)
        return;
    platform::cancel(filling_);
    for (View* view : std::initializer_list<View*>{close_.get(), connectDeviceTip1_.get(), devices_.get(),
                                                   connectDeviceTip2_.get()})
        view->setHidden(true);
    setNeedsLayout();
}

void ZuvoCountUpView::setProgress(double progress)
{
    const double part = std::clamp(progress, 0.0, 1.0);
    progressBarBg_->moveTo(part, 500ms, whileAlive([this, part] {
                               if (part == 1)
                                   closeButtonClick();
                           }));
}

void ZuvoCountUpView::layoutSubviews()
{
    ZuvoCountBaseView::layoutSubviews();
    const double across = popUpBgView().width(), down = popUpBgView().height();
    close_->setFrame(across - 40, 0, 40, 40);
    place(*timeLabel_, QSizeF(width() - 20, 40), QPointF(across / 2, down / 4));
    place(*progressBarBg_, QSizeF(across - 40, 12), QPointF(across / 2, down / 2));
    const double line = progressBarBg_->frame().bottom() + 20;
    connectDeviceTip1_->setFrame(40, line, across / 2 - 55, 40);
    devices_->setFrame(across / 2 - 15, line, 30, 40);
    connectDeviceTip2_->setFrame(across / 2 + 15, line, across / 2 - 55, 40);
}

void ZuvoCountUpView::timeChange()
{
    timeLabel_->setText(QStringLiteral("%1秒").arg(++currentTime_));
    if (currentTime_ < timeCount())
        platform::after(this, 1s, [this] { timeChange(); });
    else
        closeButtonClick();
}

// ZuvoCountDownView

ZuvoCountDownView::ZuvoCountDownView(const QRectF& frame) : ZuvoCountBaseView(frame, 60)
{
    setIsModal(true);
    auto& panel = popUpBgView();
    progressBarBg_ = panel.add<WaitBar>(1);
    timeLabel_ = panel.addLabel({.size = 16, .color = look::step, .align = Qt::AlignCenter});
    message_ = panel.addLabel({.text = "处理中，请稍候...", .size = 14, .align = Qt::AlignCenter});
    platform::after(this, 200ms, [this] { progressChange(); });
}

void ZuvoCountDownView::progressChange()
{
    progressBarBg_->moveTo(0, std::chrono::seconds(timeCount() + 1));
}

void ZuvoCountDownView::showInView(View& host, CloseBlock closeBlock, bool animated)
{
    ZuvoCountBaseView::showInView(host, std::move(closeBlock), animated);
    openTimer();
}

void ZuvoCountDownView::openTimer()
{
    platform::cancel(timer_);
    timer_ = platform::every(this, 1s, [this] { timeChange(); });
    timeChange();
}

void ZuvoCountDownView::layoutSubviews()
{
    ZuvoCountBaseView::layoutSubviews();
    const double across = popUpBgView().width(), down = popUpBgView().height();
    place(*message_, QSizeF(width() - 20, 40), QPointF(across / 2, down / 4));
    place(*timeLabel_, QSizeF(width() - 20, 40), QPointF(across / 2, down / 2));
    place(*progressBarBg_, QSizeF(across - 40, 12), QPointF(across / 2, down * 3 / 4));
}

void ZuvoCountDownView::timeChange()
{
    timeLabel_->setText(QStringLiteral("%1秒").arg(timeCount()));
    setTimeCount(timeCount() - 1);
    if (timeCount() < 0)
        closeButtonClick();
}

}  // namespace ui
