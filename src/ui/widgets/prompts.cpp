#include "ui/widgets/prompts.h"

#include "model/devicetypes.h"
#include "ui/kit/font.h"
#include "ui/kit/look.h"
#include "ui/kit/touches.h"
#include "ui/kit/window.h"
#include "ui/widgets/geometry.h"

namespace ui {
namespace {

void setLook(TextField& field)
{
    field.setStretchBG("C【初始引导】$弹出框输入框.png");
    field.setLeftPadding(10);
    field.setRightPadding(10);
    field.setFont(font(15));
    field.setTextColor(look::text);
    field.setReturnKey(ReturnKey::Done);
}

}  // namespace

// ZuvoTextFieldView

ZuvoTextFieldView::ZuvoTextFieldView(const QRectF& frame) : ZuvoDialogBaseView(frame)
{
    field_ = popUpBgView().add<TextField>();
    setLook(*field_);
    field_->setClearButtonMode(TextField::Shown::WhileEditing);
    riseWith(*field_);
}

void ZuvoTextFieldView::layoutSubviews()
{
    ZuvoDialogBaseView::layoutSubviews();
    field_->setFrame(20, 60, width() - 40, 40);
}

void ZuvoTextFieldView::closeButtonClick()
{
    if (!fadeOut() || !closeBlock())
        return;
    const auto& text = field_->text();
    closeBlock()(text.isEmpty() ? QJsonObject() : QJsonObject{{"string", text}});
}

// KRPwdAlertView

KRPwdAlertView::KRPwdAlertView(const QRectF& frame) : ZuvoDialogBaseView(frame)
{
    auto& panel = popUpBgView();
    closeButton().setHidden(true);
    horizontalLine().setHidden(true);
    buttons_ = panel.add<ChoiceBar>();
    cancelButton().on(Event::UpInside, this, &KRPwdAlertView::cancelButtonClick);
    sureButton().on(Event::UpInside, this, &KRPwdAlertView::sureButtonClick);
    title_ = panel.add<Label>();
    title_->setFont(font(14));
    title_->setTextColor(look::text);
    title_->setAlignment(Qt::AlignCenter);
    title_->setShrinksToFit();
    band_ = panel.add<View>();
    band_->setBackgroundColor(QColor::fromRgbF(0.96f, 0.96f, 0.96f));

    field_ = band_->add<ZuvoTextField>();
    field_->setFont(font(15));
    field_->setSecureTextEntry(true);
    field_->setKeyboardKind(KeyboardKind::Ascii);
    field_->setReturnKey(ReturnKey::Done);
    field_->rightLabel().setText(QStringLiteral("输入wifi密码"));
    auto& eye = field_->rightButton();
    eye.setImage(Image::named(QStringLiteral("F【Ostrel引导】$密码不可见.png")));
    eye.setImage(Image::named(QStringLiteral("F【Ostrel引导】$密码可见.png")), State::Selected);
    eye.setTag(1);
    eye.on(Event::UpInside, this, &KRPwdAlertView::rightButtonClick);
    riseWith(*field_);
}

void KRPwdAlertView::showInView(View& host, const QString& title, platform::Task cancelBlock,
                                SureBlock sureBlock)
{
    const auto prompt = std::make_shared<KRPwdAlertView>();
    prompt->titleMessage().setText(title);
    prompt->showInView(host, std::move(cancelBlock), std::move(sureBlock));
}

void KRPwdAlertView::showInView(View& host, platform::Task cancelBlock, SureBlock sureBlock)
{
    cancelBlock_ = std::move(cancelBlock);
    sureBlock_ = std::move(sureBlock);
    show(host, true);
}

void KRPwdAlertView::layoutSubviews()
{
    ZuvoDialogBaseView::layoutSubviews();
    title_->setFrame(20, 0, width() - 40, 36);
    band_->setFrame(0, 36, width(), panelHeight() - 76);
    field_->setFrame(0, 0, width() - 40, 35);
    xAlignIn(*field_, *band_);
    yAlignIn(*field_, *band_);
    buttons_->place();
}

void KRPwdAlertView::cancelButtonClick()
{
    if (fadeOut() && cancelBlock_)
        cancelBlock_();
}

void KRPwdAlertView::sureButtonClick()
{
    if (fadeOut() && sureBlock_)
        sureBlock_(field_->text());
}

void KRPwdAlertView::rightButtonClick(Button& eye)
{
    eye.setSelected(!eye.isSelected());
    field_->setSecureTextEntry(!eye.isSelected());
}

// ZuvoDialog

ZuvoDialog::ZuvoDialog(const QRectF& frame) : View(frame)
{
    setGrowsWithParent(true);
    setBackgroundColor(rgb(0, 0.1));
    card_ = add<View>(QRectF(0, 0, 280, 210));
    card_->setBackgroundColor(Qt::white);
    card_->setCornerRadius(5);

    picture_ = card_->add<ImageView>(QRectF(20, 15, 40, 40));
    picture_->setContentMode(ContentMode::Fit);
    setGwAbility(0);
    message_ = card_->add<Label>(QRectF(70, 15, 165, 40));
    message_->setFont(font(15));
    message_->setTextColor(look::text);
    auto close = card_->add<Button>(QRectF(240, 0, 40, 40));
    close->setImage(Image::named(QStringLiteral("关闭按钮.png")));
    close->on(Event::UpInside, this, &ZuvoDialog::cancel);

    field_ = card_->add<TextField>(QRectF(20, 65, 240, 40));
    setLook(*field_);
    field_->setPlaceholder(QStringLiteral("主机访问密码"));
    field_->setKeyboardKind(KeyboardKind::Ascii);
    field_->setSecureTextEntry(true);
    field_->on(Event::EndedOnExit, this, [] {});

    auto box = card_->add<Button>(QRectF(12, 110, 40, 40));
    box->setImage(Image::named(QStringLiteral("选中3.png")));
    box->setImage(Image::named(QStringLiteral("选中3_h.png")), State::Selected);
    box->setTouchMargins(QMarginsF(0, 0, 60, 0));  // its name, too
    box->on(Event::UpInside, this, &ZuvoDialog::showCharacters);
    auto hint = card_->add<Label>(QRectF(52, 110, 80, 40), QStringLiteral("显示字符"));
    hint->setFont(font(12));
    hint->setTextColor(look::softText);

    auto buttons = card_->add<ChoiceBar>();
    buttons->place();
    buttons->cancelButton().on(Event::UpInside, this, &ZuvoDialog::cancel);
    buttons->sureButton().on(Event::UpInside, this, &ZuvoDialog::sure);
}

// High enough to stay clear of the keyboard.
void ZuvoDialog::layoutSubviews()
{
    card_->setCenter(QPointF(width() / 2, height() / 2 - 85));
}

void ZuvoDialog::setGwAbility(int ability)
{
    picture_->setImage(Image::named(model::hubPictureName(ability)));
}

void ZuvoDialog::showInView(platform::Task cancelBlock, SureBlock sureBlock)
{
    cancelBlock_ = std::move(cancelBlock);
    sureBlock_ = std::move(sureBlock);
    auto* window = Window::key();
    if (!window)
        return;
    window->endEditing();
    closing_ = false;
    window->addSubview(shared_from_this());
    popupOpened(*this);
    withoutAnimation([this] { setAlpha(0); });
    animate(200ms, [this] { setAlpha(1); });
}

bool ZuvoDialog::fadeOut()
{
    if (std::exchange(closing_, true))
        return false;
    endEditing();
    animate(
        200ms, [this] { setAlpha(0); }, whileAlive([this](bool) {
            if (closing_)
                removeFromSuperview();
        }));
    return true;
}

std::shared_ptr<View> ZuvoDialog::hitTest(QPointF point)
{
    if (closing_)  // swallows a double tap's second half while it fades
        return pointInside(point) ? shared_from_this() : nullptr;
    return View::hitTest(point);
}

void ZuvoDialog::touchesEnded(Touch& touch)
{
    if (touch.view().get() == this && !isMoving())
        cancel();
}

void ZuvoDialog::cancel()
{
    if (fadeOut() && cancelBlock_)
        cancelBlock_();
}

void ZuvoDialog::sure()
{
    if (fadeOut() && sureBlock_)
        sureBlock_(field_->text());
}

void ZuvoDialog::showCharacters(Button& box)
{
    box.setSelected(!box.isSelected());
    field_->setSecureTextEntry(!box.isSelected());
}

}  // namespace ui
