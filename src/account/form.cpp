#include "account/form.h"

#include "cloud/data/error.h"
#include "model/text.h"
#include "ui/kit/forms.h"
#include "ui/kit/scrollview.h"
#include "ui/kit/toast.h"
#include "ui/widgets/loadingview.h"
#include "ui/widgets/styles.h"

#include <QRegularExpression>

namespace account {

using namespace ui;

namespace {

constexpr double side = 20, high = 40, gap = 10;
constexpr int secondsBetweenCodes = 60;

struct InputLook {
    QString hint;
    KeyboardKind keyboard;
    bool secret;
};

const InputLook& lookOf(Input input)
{
    static const std::map<Input, InputLook> looks = {
        {Input::Phone, {QStringLiteral("手机号"), KeyboardKind::Phone, false}},
        {Input::Code, {QStringLiteral("短信验证码"), KeyboardKind::Digits, false}},
        {Input::Password, {QStringLiteral("密码"), KeyboardKind::Ascii, true}},
        {Input::OldPassword, {QStringLiteral("原密码"), KeyboardKind::Ascii, true}},
        {Input::NewPassword, {QStringLiteral("新密码"), KeyboardKind::Ascii, true}},
    };
    return looks.at(input);
}

bool isMobileNumber(const QString& text)
{
    static const QRegularExpression number(QStringLiteral("^1[0-9]{10}$"));
    return number.match(text).hasMatch();
}

}  // namespace

AccountForm::AccountForm(const FormLook& look) : look_(look)
{
    setTitle(look.title);
}

void AccountForm::viewDidLoad()
{
    KRNavigationController::viewDidLoad();
    setUpBar(title());
    view()->setBackgroundColor(look::ground);
    const double width = view()->width();
    content_ = std::make_shared<ScrollView>(QRectF(0, barHeight, width, view()->height() - barHeight));
    content_->recognise<TapGesture>([this](Gesture&) { view()->endEditing(); });
    content_->setGrowsWithParent(true);
    view()->addSubview(content_);

    double y = top();
    const auto place = [&](const std::shared_ptr<View>& next) {
        next->setFrame(side, y, width - 2 * side, high);
        content_->addSubview(next);
        y += high + gap;
    };
    for (const auto input : look_.inputs) {
        fields_.push_back(makeField(input));
        place(fields_.back());
    }
    fields_.back()->setReturnKey(ReturnKey::Go);
    y += gap;
    submit_ = buttonWithColor(look_.idle);
    dress(*submit_, {.title = look_.submit, .size = 16, .color = look::white});
    submit_->onTap(this, &AccountForm::submitTapped);
    place(submit_);
    content_->setContentSize(QSizeF(width, y + gap));
    keyboard_.emplace(content_);
}

double AccountForm::bottom() const
{
    return submit_->frame().bottom();
}

// Numbers are copied as "(+86) 138-0000-0000", often between invisible marks, or typed in wide digits.
QString AccountForm::text(Input input) const
{
    static const QRegularExpression marks(QStringLiteral("[\\s\\p{Cf}\\p{Pd}−().]"));
    static const QRegularExpression country(QStringLiteral("^(\\+|00)?86(?=.{11}$)"));
    const auto& typed = field(input).text();
    if (lookOf(input).secret)
        return typed;
    return typed.normalized(QString::NormalizationForm_KC).remove(marks).remove(country);
}

std::shared_ptr<ZuvoTextField> AccountForm::makeField(Input input)
{
    const auto& look = lookOf(input);
    auto field = std::make_shared<ZuvoTextField>();
    field->setPlaceholder(look.hint);
    field->setFont(font(15));
    field->setKeyboardKind(look.keyboard);
    field->setReturnKey(ReturnKey::Next);
    field->setDelegate(this);
    field->on(Event::EditingChanged, this, &AccountForm::showWhetherReady);
    field->rightLabel().setHidden(true);
    if (input == Input::Code)
        makeCodeButton(*field);
    else if (!look.secret)
        field->setRightView(nullptr);
    if (look.secret) {
        field->setSecureTextEntry(true);
        auto& eye = field->rightButton();
        eye.setImage(Image::named("F【Ostrel引导】$密码不可见.png"));
        eye.setImage(Image::named("F【Ostrel引导】$密码可见.png"), State::Selected);
        eye.onTap(this, &AccountForm::eyeTapped);
    }
    return field;
}

void AccountForm::eyeTapped(Button& eye)
{
    eye.setSelected(!eye.isSelected());
    for (const auto& field : fields_) {
        if (&field->rightButton() == &eye)
            field->setSecureTextEntry(!eye.isSelected());
    }
}

void AccountForm::makeCodeButton(TextField& field)
{
    auto end = std::make_shared<View>(QRectF(0, 0, 105, high));
    end->addLine({0, 10, 1, high - 20});
    code_ = end->addButton({.frame = {1, 0, 104, high}, .size = 14});
    code_->setTitleColor(look::softText, State::Disabled);  // it still tells the time
    code_->onTap(this, &AccountForm::codeTapped);
    field.setRightView(end);
    countDown(0);
}

void AccountForm::codeTapped()
{
    if (!isMobileNumber(text(Input::Phone)))
        return makeToast(QStringLiteral("请输入正确的手机号"));
    ask([phone = text(Input::Phone)](
            auto done) { cloud::ZuvoUserSDK::sharedUserSDK().get_mobile_checknum(phone, done); },
        [this](const QJsonObject&) {
            makeToast(QStringLiteral("验证码已发送"));
            countDown(secondsBetweenCodes);
        });
}

void AccountForm::countDown(int seconds)
{
    code_->setEnabled(seconds == 0);
    code_->setTitle(seconds ? QStringLiteral("%1秒后重发").arg(seconds) : QStringLiteral("获取验证码"));
    if (seconds)
        platform::after(this, 1s, [this, seconds] { countDown(seconds - 1); });
}

bool AccountForm::shouldChange(TextField&, int, int, const QString& replacement)
{
    return !model::containsChinese(replacement);
}

bool AccountForm::shouldReturn(TextField& field)
{
    const auto here = std::ranges::find_if(fields_, [&](const auto& other) { return other.get() == &field; });
    if (here == fields_.end() || here + 1 == fields_.end())
        submitTapped();
    else
        (*(here + 1))->becomeFirstResponder();
    return false;
}

// What keeps the form from being sent.
QString AccountForm::fault() const
{
    for (const auto input : look_.inputs) {
        if (text(input).isEmpty())
            return QStringLiteral("请输入%1").arg(lookOf(input).hint);
        if (input == Input::Phone && !isMobileNumber(text(input)))
            return QStringLiteral("请输入正确的手机号");
        if (model::containsChinese(text(input)))
            return QStringLiteral("%1不能包含中文").arg(lookOf(input).hint);
    }
    return {};
}

void AccountForm::showWhetherReady()
{
    setColor(*submit_, fault().isEmpty() ? look_.ready : look_.idle);
}

void AccountForm::submitTapped()
{
    if (isAsking())
        return;
    if (const auto text = fault(); !text.isEmpty())
        return makeToast(text);
    view()->endEditing();
    submit();
}

void AccountForm::ask(const Operation& operation, std::function<void(const QJsonObject&)> done,
                      std::function<void(const cloud::Answer&)> failed)
{
    if (isAsking())
        return;
    const auto answered = [done = std::move(done), failed = std::move(failed)](const cloud::Answer& answer) {
        if (answer.isAccepted())
            return done(answer.json.toObject());  // often there is nothing to say
        if (failed)
            failed(answer);
        cloud::ZuvoError::httpFailureWithInfo(answer.json);
    };
    operation(asking_.begin(*view()).until(guard(answered)));
}

}  // namespace account
