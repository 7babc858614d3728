#include "ui/widgets/alerts.h"

#include "ui/kit/forms.h"
#include "ui/widgets/geometry.h"

namespace ui {
namespace {

const QColor messageColor = rgb(0xA1A1A1);
constexpr double messageInset = 18;  // beside the turning picture

// Puts the text into the middle of its place when that is higher.
void placeMessage(DialogMessage& message, const QRectF& place)
{
    message.setFrame(place);
    const double room = place.height() - message.heightIn(place.width());
    message.setPadding(QMarginsF(0, std::max(0.0, std::floor(room / 2)), 0, 0));
    message.setScrollEnabled(room < 0);
}

void run(const platform::Task& block)
{
    if (block)
        block();
}

}  // namespace

// DialogMessage

DialogMessage::DialogMessage()
{
    setFont(ui::font(14));
    setTextColor(messageColor);
    setTextAlignment(Qt::AlignHCenter);
    setEditable(false);
    setPadding({});
    setBackgroundColor(Qt::transparent);
}

double DialogMessage::heightIn(double width) const
{
    return text().isEmpty() ? 0 : std::ceil(textSize(text(), font(), width).height());
}

// ZuvoAlertView

ZuvoAlertView::ZuvoAlertView(const QRectF& frame) : ZuvoDialogBaseView(frame)
{
    auto& panel = popUpBgView();
    horizontalLine().setHidden(true);
    title_ =
        panel.addLabel({.text = "是否删除当前项目", .align = Qt::AlignCenter, .lines = 2, .shrinks = true});
    subTitle_ =
        panel.addLabel({.size = 14, .color = messageColor, .align = Qt::AlignCenter, .shrinks = true});
    message_ = panel.add<DialogMessage>();
    buttons_ = panel.add<ChoiceBar>();
    cancelButton().on(Event::UpInside, this, &ZuvoAlertView::closeButtonClick);
    sureButton().on(Event::UpInside, this, &ZuvoAlertView::sureButtonClick);
}

void ZuvoAlertView::showInView(View& host, platform::Task cancelBlock, platform::Task sureBlock)
{
    cancelBlock_ = std::move(cancelBlock);
    sureBlock_ = std::move(sureBlock);
    show(host, true);
}

void ZuvoAlertView::adjustHeight()
{
    setNeedsLayout();
    layoutIfNeeded();
}

double ZuvoAlertView::panelHeight() const
{
    return std::max(140.0, std::min(message_->heightIn(width() - 40), DialogMessage::highest) + 120);
}

void ZuvoAlertView::layoutSubviews()
{
    ZuvoDialogBaseView::layoutSubviews();
    const QRectF place(20, 55, width() - 40, panelHeight() - 100);
    title_->setFrame(40, 15, width() - 80, 35);
    subTitle_->setFrame(place);
    placeMessage(*message_, place);
    message_->setHidden(message_->text().isEmpty());
    buttons_->place();
}

void ZuvoAlertView::closeButtonClick()
{
    if (fadeOut())
        run(cancelBlock_);
}

void ZuvoAlertView::sureButtonClick()
{
    if (fadeOut())
        run(sureBlock_);
}

// OneButtonSheet

OneButtonSheet::OneButtonSheet(const QRectF& frame, const QString& sure) : ZuvoDialogBaseView(frame)
{
    horizontalLine().setHidden(true);
    closeButton().setHidden(true);
    message_ = popUpBgView().add<DialogMessage>();
    buttons_ = popUpBgView().add<ChoiceBar>(sure, QString());
    sureButton().on(Event::UpInside, this, &OneButtonSheet::sureButtonClick);
}

void OneButtonSheet::showInView(View& host, platform::Task sureBlock)
{
    sureBlock_ = std::move(sureBlock);
    show(host, true);
}

void OneButtonSheet::adjustHeight()
{
    setNeedsLayout();
    layoutIfNeeded();
}

void OneButtonSheet::layoutSubviews()
{
    ZuvoDialogBaseView::layoutSubviews();
    buttons_->place();
}

void OneButtonSheet::sureButtonClick()
{
    if (fadeOut())
        run(sureBlock_);
}

// ZuvoSingleAlertView

ZuvoSingleAlertView::ZuvoSingleAlertView(const QRectF& frame) : OneButtonSheet(frame, QStringLiteral("确定"))
{
    setIsModal(true);
    subMutiMessage().setTextColor(look::text);
}

double ZuvoSingleAlertView::panelHeight() const
{
    return std::max(120.0, std::min(subMutiMessage().heightIn(width() - 40), DialogMessage::highest) + 80);
}

void ZuvoSingleAlertView::layoutSubviews()
{
    OneButtonSheet::layoutSubviews();
    placeMessage(subMutiMessage(), QRectF(20, 20, width() - 40, panelHeight() - 70));
}

// ZuvoBgAlertView

ZuvoBgAlertView::ZuvoBgAlertView(const QRectF& frame) : OneButtonSheet(frame, QStringLiteral("运行到后台"))
{
    auto& panel = popUpBgView();
    sureButton().setTitleColor(look::text);
    picture_ = panel.add<ImageView>(QRectF(), Image::named(QStringLiteral("Y【用户管理】$旋转.png")));
    picture_->setContentMode(ContentMode::Fit);
    rotate360DegreeWithTime(*picture_, 2);
    subTitle_ =
        panel.addLabel({.size = 14, .color = messageColor, .align = Qt::AlignCenter, .shrinks = true});
    subMutiMessage().setTextAlignment(Qt::AlignLeft);
    subMutiMessage().setPadding(QMarginsF(messageInset, 6, 0, 0));
    subMutiMessage().setScrollEnabled(false);
}

void ZuvoBgAlertView::adjustHeight()
{
    layoutIfNeeded();
    const double across = subTitle_->width();
    textHeight_ = subMutiMessage().heightIn(across - messageInset);
    if (textHeight_ == 0 && !subTitle_->text().isEmpty())
        textHeight_ = std::ceil(textSize(subTitle_->text(), font(14), across).height());
    textHeight_ = std::min(textHeight_, DialogMessage::highest);
    OneButtonSheet::adjustHeight();
}

double ZuvoBgAlertView::panelHeight() const
{
    return std::floor(textHeight_ + 120);
}

void ZuvoBgAlertView::layoutSubviews()
{
    OneButtonSheet::layoutSubviews();
    const double across = width() - 90;
    picture_->setFrame(40, 30, 30, 30);
    subTitle_->setFrame(60, 30, across, 30);
    subMutiMessage().setFrame(60, 30, across, textHeight_ + 25);
    subMutiMessage().setHidden(subMutiMessage().text().isEmpty());
    if (textHeight_ >= DialogMessage::highest)
        subMutiMessage().setScrollEnabled(true);
}

void ZuvoBgAlertView::sureButtonClick()
{
    stopRotating(*picture_);
    OneButtonSheet::sureButtonClick();
}

}  // namespace ui
