#include "camera/ui/live/cmliveview.h"

#include "camera/ui/sideways.h"
#include "ui/kit/forms.h"

namespace camera {

using ui::Image;
using ui::State;

namespace {

constexpr double topHigh = 65, bottomHigh = 80, settingsWide = 65;
constexpr QSizeF signSize(46, 46);
constexpr QColor barColor(51, 51, 51, 204);

void setSign(ui::Button& button, const QString& name, State state = State::Normal)
{
    button.setImage(Image::named(name), state);
    button.setImage(Image::named(name + "_h"), state | State::Highlighted);
}

std::shared_ptr<ui::Button> addSign(ui::View& bar, const QString& name, bool isSwitch = false)
{
    auto button = bar.addButton({.selected = isSwitch ? name + "_h" : QString()});
    setSign(*button, name);
    return button;
}

}  // namespace

CMLiveView::CMLiveView(const QRectF& frame) : View(frame)
{
    playView = addPicture({});
    playView->setBackgroundColor(ui::look::detail);
    playView->setUserInteractionEnabled(true);
    notice_ = playView->addLabel({.size = 16,
                                  .color = Qt::white,
                                  .align = Qt::AlignCenter,
                                  .fill = QColor(0, 0, 0, 160),
                                  .hidden = true});
    addBars();
    for (auto [button, side] :
         {std::pair{&camera_left, "左"}, {&camera_right, "右"}, {&camera_up, "上"}, {&camera_down, "下"}}) {
        const auto name = cloudPicture("方向控制") + side;
        *button = addButton({.picture = name, .pressed = name + "按下", .hidden = true});
    }
    addTips();
    presetPopView = add<CMPresetPopView>();
    presetPopView->setHidden(true);
    setter_pop->onTap(this, &CMLiveView::settingBarHideOrNot);
    sender_preset->onTap(this, &CMLiveView::presetPopHideOrNot);
}

void CMLiveView::addBars()
{
    topBar = addPicture({});
    topBar->setBackgroundColor(barColor);
    topBar->setUserInteractionEnabled(true);
    setter_pop = addSign(*topBar, "setting");
    regulator_sound = addSign(*topBar, "sound");
    setSign(*regulator_sound, "sound_close", State::Selected);
    rotater_up = addSign(*topBar, "rotate_ud", true);
    rotater_lf = addSign(*topBar, "rotate_lr", true);
    sender_close = addSign(*topBar, "close");

    bottomBar = addPicture({.name = cloudPicture("底"), .mode = ui::ContentMode::Stretch});
    bottomBar->setUserInteractionEnabled(true);
    sender_video =
        bottomBar->addButton({.picture = cloudPicture("录制"), .selected = cloudPicture("录制按下")});
    sender_audio =
        bottomBar->addButton({.picture = cloudPicture("话筒关按下"), .selected = cloudPicture("话筒开")});
    sender_snapshot =
        bottomBar->addButton({.picture = cloudPicture("拍照"), .pressed = cloudPicture("拍照按下")});

    settingBar = addView({.fill = barColor, .hidden = true});
    settingBar->setTouchMargins({0, 0, 110, 0});  // for the open menu
    turner_lf = addSign(*settingBar, "mirror_lr", true);
    turner_up = addSign(*settingBar, "mirror_ud", true);
    sender_preset = addSign(*settingBar, "star");
    resorution = settingBar->add<ui::STMenuButton>();
    resorution->setBackgroundColor(QColor(24, 24, 24, 200));
    resorution->setCornerRadius(signSize.width() / 2);
    resorution->setTitleColor(Qt::white);
    resorution->titleLabel().setFont(ui::font(14));
}

// Both tips are built upright, and turned as a whole.
void CMLiveView::addTips()
{
    videoTipView = addView({.fill = QColor(255, 255, 255, 230), .radius = 13, .hidden = true});
    videoTipView->addPicture({.frame = {8, 5.5, 15, 15}, .name = cloudPicture("录像时间显示")});
    videoTipView->addLabel(
        {.frame = {24, 0, 42, 26}, .text = "REC", .size = 16, .color = Qt::red, .align = Qt::AlignCenter});

    audioTipView = addView({.fill = QColor(0, 0, 0, 140), .radius = 10, .hidden = true});
    audioTipView->addPicture({.frame = {30, 16, 60, 60}, .name = cloudPicture("话筒运作")});
    const auto talking = audioTipView->addLabel({.frame = {0, 82, 120, 24},
                                                 .text = "摄像头通话中",
                                                 .size = 14,
                                                 .color = Qt::white,
                                                 .align = Qt::AlignCenter,
                                                 .lines = 10});
    talking->setShadow(Qt::black);
}

// Places

void CMLiveView::layoutSubviews()
{
    const auto middle = bounds().center();
    constexpr double edge = 33;
    layoutPicture();
    layoutBars();
    placeTurned(*camera_left, signSize, {edge, middle.y()}, 0);
    placeTurned(*camera_right, signSize, {width() - edge, middle.y()}, 0);
    placeTurned(*camera_up, signSize, {middle.x(), edge}, 0);
    placeTurned(*camera_down, signSize, {middle.x(), height() - edge}, 0);
    placeTurned(*videoTipView, {72, 26}, {width() - 28, height() - bottomHigh - 50});
    placeTurned(*audioTipView, {120, 116}, middle);
    const auto size = presetPopView->bounds().size();
    placeTurned(*presetPopView, size,
                {settingsWide + 16 + size.height() / 2, topHigh + sender_preset->center().y()});
}

void CMLiveView::layoutPicture()
{
    placeTurned(*playView, bounds().size().transposed(), bounds().center());
    notice_->setFrame(playView->bounds());
    if (video_)
        video_->setFrame(ui::placeOf(videoSize_, playView->bounds(), ui::ContentMode::Fit));
}

void CMLiveView::layoutBars()
{
    topBar->setFrame(0, 0, width(), topHigh);
    const double first = 15 + signSize.width() / 2, step = (width() - 2 * first) / 4;
    int index = 0;
    for (const auto& [button, turn] : {std::pair{setter_pop, -90},
                                       {regulator_sound, 90},
                                       {rotater_up, 90},
                                       {rotater_lf, 90},
                                       {sender_close, 0}})
        placeTurned(*button, signSize, {first + step * index++, topHigh / 2}, turn);

    bottomBar->setFrame(0, height() - bottomHigh, width(), bottomHigh);
    sender_video->setFrame(20, 16, 48, 48);
    sender_audio->setFrame(width() / 2 - 37, 3, 74, 74);
    sender_snapshot->setFrame(width() - 68, 16, 48, 48);

    settingBar->setFrame(0, topHigh, settingsWide, height() - topHigh - bottomHigh);
    index = 0;
    for (const auto& [button, turn] :
         {std::pair{turner_lf, 0}, {turner_up, 180}, {sender_preset, 90}, {resorution, 90}})
        placeTurned(*button, signSize, {settingsWide / 2, settingBar->height() * (index++ + 0.5) / 4}, turn);
}

// What it shows

void CMLiveView::showVideo(const std::shared_ptr<ui::View>& video, QSize pixels)
{
    if (video != video_) {
        video_ = video;
        video_->setBackgroundColor(Qt::black);
        playView->setBackgroundColor(Qt::black);
        playView->insertSubview(video_, 0);
    }
    videoSize_ = pixels;
    layoutPicture();
}

void CMLiveView::setNotice(const QString& text)
{
    notice_->setText(text);
    notice_->setHidden(text.isEmpty());
}

void CMLiveView::setHideDirectControl(bool hides)
{
    for (const auto& button : {camera_left, camera_right, camera_up, camera_down})
        button->setHidden(hides);
    if (gesturEnabledChanged)
        gesturEnabledChanged(hides);
}

void CMLiveView::settingBarHideOrNot()
{
    settingBar->setHidden(!settingBar->isHidden());
    setSign(*setter_pop, settingBar->isHidden() ? "setting" : "arrow");
    if (settingBar->isHidden()) {
        presetPopView->setHidden(true);
        resorution->fold();
    }
}

void CMLiveView::presetPopHideOrNot()
{
    presetPopView->setHidden(!presetPopView->isHidden());
    presetPopView->endEditing();
    if (!presetPopView->isHidden())
        resorution->fold();
}

// A tap on the picture, clear of where the top bar and the settings stand.

void CMLiveView::touchesBegan(ui::Touch& touch)
{
    const auto place = touch.location(*playView);
    const auto touched = touch.view();
    tapStart_.reset();
    if (place.x() > 80 && place.y() < 240 && touched && !touched->isInside(*presetPopView) &&
        !touched->isInside(*bottomBar))
        tapStart_ = place.x();
}

void CMLiveView::touchesEnded(ui::Touch& touch)
{
    const auto start = std::exchange(tapStart_, std::nullopt);
    if (!start || std::abs(touch.location(*playView).x() - *start) >= 20)
        return;
    if (!settingBar->isHidden())
        settingBarHideOrNot();
    bottomBar->setHidden(!bottomBar->isHidden());
    topBar->setHidden(!topBar->isHidden());
    presetPopView->setHidden(true);
    setHideDirectControl(!hideDirectControl());
}

}  // namespace camera
