#include "ui/widgets/tips.h"

#include "ui/kit/colors.h"
#include "ui/kit/font.h"
#include "ui/kit/look.h"
#include "ui/kit/paint.h"

namespace ui {
namespace {

constexpr double rowHeight = 44;
constexpr double pointer = 8;

}  // namespace

// KRDataTipView

KRDataTipView::KRDataTipView(const QRectF& frame, Style style, const QString& title, platform::Task block)
    : View(frame)
{
    setGrowsWithParent(true);
    const bool offline = style == NoNetwork;
    picture_ = add<ImageView>(Image::named(offline ? "icon_noWeb.png" : "icon_noData.png"));
    picture_->setContentMode(ContentMode::Fit);
    text_ = add<Label>(QRectF(), offline ? "暂无网络" : style == Buy ? title : QString("暂无数据"));
    text_->setFont(font(14));
    text_->setTextColor(look::softText);
    text_->setAlignment(Qt::AlignCenter);
    text_->setNumberOfLines(0);
    if (style != Buy)
        return;
    button_ = add<Button>();
    button_->setTitle(QStringLiteral("去购买"));
    button_->titleLabel().setFont(font(15));
    button_->setBackgroundColor(look::blue);
    button_->setCornerRadius(4);
    button_->on(Event::UpInside, this, [block = std::move(block)] {
        if (block)
            block();
    });
}

void KRDataTipView::showInView(View& host, Style style, const QString& title, platform::Task block)
{
    hideInView(host);
    const QRectF frame(QPointF(), host.bounds().size());  // a list may be pulled down at this moment
    host.add<KRDataTipView>(frame, style, title, std::move(block));
}

void KRDataTipView::hideInView(View& host)
{
    const auto children = host.subviews();
    for (const auto& child : children) {
        if (dynamic_cast<KRDataTipView*>(child.get()))
            child->removeFromSuperview();
    }
}

std::shared_ptr<View> KRDataTipView::hitTest(QPointF point)
{
    const auto hit = View::hitTest(point);
    return hit.get() == this ? nullptr : hit;
}

void KRDataTipView::layoutSubviews()
{
    const double middle = width() / 2;
    picture_->setFrame(middle - 40, height() / 2 - 100, 80, 80);
    const double high = std::ceil(text_->sizeThatFits(QSizeF(width() - 60, 0)).height());
    text_->setFrame(30, picture_->frame().bottom() + 10, width() - 60, high);
    if (button_)
        button_->setFrame(middle - 50, text_->frame().bottom() + 10, 100, 36);
}

// KRPopoverView

KRPopoverView::KRPopoverView(const QRectF& frame) : View(frame) {}

std::shared_ptr<Button> KRPopoverView::addItem(const QString& title)
{
    auto item = add<Button>();
    item->setTitle(title);
    item->titleLabel().setFont(font(14));
    items_.push_back(item);
    fit();
    return item;
}

void KRPopoverView::fit()
{
    if (const auto* parent = superview())
        setFrame(parent->width() - 140, 64, 130, rowHeight * double(items_.size()) + pointer);
}

void KRPopoverView::layoutSubviews()
{
    for (size_t i = 0; i < items_.size(); ++i)
        items_[i]->setFrame(0, pointer + double(i) * rowHeight, width(), rowHeight);
}

void KRPopoverView::paint(QPainter& painter)
{
    constexpr double tip = 112;  // below the middle of the bar's button
    QPainterPath bubble;
    bubble.addRoundedRect(QRectF(0, pointer, width(), height() - pointer), 4, 4);
    QPainterPath arrow;
    arrow.addPolygon(QPolygonF({{tip - pointer, pointer + 1}, {tip, 0}, {tip + pointer, pointer + 1}}));
    painter.setPen(Qt::NoPen);
    painter.setBrush(rgb(0x333333, 0.9));
    painter.drawPath(bubble.united(arrow));
    for (size_t i = 1; i < items_.size(); ++i)
        fillRect(painter, QRectF(12, pointer + double(i) * rowHeight, width() - 24, 0.5),
                 rgb(0xFFFFFF, 0.15));
}

}  // namespace ui
