#include "devices/sensors/thinfraredvc.h"

#include "linkage/crontime.h"
#include "ui/kit/animation.h"
#include "ui/kit/forms.h"
#include "ui/widgets/geometry.h"

namespace devices {

using namespace ui;

namespace {

constexpr int delayPoint = 4, alarmPoint = 5;

struct Level {
    int value;
    double knobX;
    const char* name;
};
constexpr Level scale[] = {
    {0, 25, "低"}, {7, 83, "一般"}, {15, 139, "标准"}, {23, 195, "高"}, {31, 251, "更高"}};

}  // namespace

THInfraredView::THInfraredView(const QRectF& frame) : KRDeviceView(frame)
{
    const auto bgImage = addPicture({.frame = {10, 75, 300, 390}, .name = "滕海背景面板.png"});
    bgImage->setUserInteractionEnabled(true);
    const auto caption = [&](const QRectF& frame, const QString& text, double size = 12) {
        return bgImage->addLabel({.frame = frame, .text = text, .size = size, .color = look::tipText});
    };
    const auto button = [&](const QRectF& frame, const char* picture, const char* selected) {
        return bgImage->addButton({.frame = frame, .picture = picture, .selected = selected});
    };
    stateIcon = bgImage->add<AlarmSign>(
        QRectF(0, 0, 300, 129),
        AlarmSign::Look{"滕海安全图标.png", "滕海警报图标.png", "滕海离线图标.png", {180, 45, 90, 34}});
    stateIcon->caption().setFont(font(24));
    stateIcon->caption().setTextColor(look::white);

    powerBtn = button({20, 135, 70, 47}, "滕海开关off.png", "滕海开关on.png");
    powerBtn->setTouchMargins({0, 0, 0, 28});  // its name, too
    caption({32, 180, 70, 30}, "电源开关");
    dayBtn = button({120, 135, 72, 46}, "滕海白天状态按钮.png", "滕海白天状态按钮_h.png");
    nightBtn = button({192, 135, 72, 46}, "滕海夜晚状态按钮.png", "滕海夜晚状态按钮_h.png");
    caption({170, 180, 70, 30}, "工作模式");

    bgImage->addPicture({.frame = {0, 210, 300, 2}, .name = "滕海分割线.png"});
    caption({115, 210, 80, 30}, "感应器灵敏度", 10);
    bgImage->addPicture({.frame = {20, 230, 260, 68}, .name = "滕海灵敏滑条.png"});
    double x = 15;
    for (const auto& level : scale) {
        levels.choices.push_back({level.value, bgImage->addButton({.frame = {x, 230, 56, 40}})});
        levels.choices.back().button->setTouchMargins({0, 0, 0, 25});
        caption({level.knobX - 14.5, 272, 50, 20}, level.name)->setAlignment(Qt::AlignCenter);
        x += 56;
    }
    sliderImageView = bgImage->addPicture({.frame = {25, 240, 21, 28}, .name = "滕海灵敏滑块.png"});

    bgImage->addPicture({.frame = {0, 305, 300, 2}, .name = "滕海分割线.png"});
    bgImage->addPicture({.frame = {20, 315, 115, 46}, .name = "滕海计时器.png"});
    setTimeBtn = bgImage->addButton({.frame = {20, 315, 115, 46}});
    setTimeBtn->setTouchMargins({0, 0, 0, 26});
    timeLabel = caption({70, 323, 80, 30}, "00:00", 17);
    caption({45, 357, 80, 30}, "延时计时器");
    caption({150, 323, 80, 30}, "之后启动")->setTextColor(Qt::black);
    bgImage->addPicture({.frame = {210, 315, 70, 48}, .name = "滕海继电器灯亮.png"});
    caption({228, 357, 80, 30}, "继电器");

    // On a low screen it covers the panel's last row whole.
    picker = add<CountDownPicker>(QRectF(0, height() - (height() < 568 ? 100 : 130), 320, 100));
    picker->setBackgroundColor(look::pressed);
    picker->setStaysAtBottom(true);
    picker->setHidden(true);
}

void THInfraredView::showSensitivity(qint64 value)
{
    if (value > std::rbegin(scale)->value)
        return;
    const auto above = std::ranges::upper_bound(scale + 1, std::end(scale), value, {}, &Level::value);
    animate(200ms, [&] { setLeft(*sliderImageView, above[-1].knobX); });
}

void THInfraredVC::viewDidLoad()
{
    using enum ControlRow::Kind;
    KRDeviceVC::viewDidLoad();
    auto& page = deviceView();
    setSign(*page.stateIcon, alarmPoint);
    setControls({
        {1, "workmode", Change, {{{false, page.dayBtn}, {true, page.nightBtn}}}},
        {2, "power", Toggle, {{{true, page.powerBtn}}}},
        {3, "sensitivity", Keys, page.levels,
         [&](auto value) { page.showSensitivity(platform::integerOf(value)); }},
        {delayPoint,
         "delaytime",
         Report,
         {},
         [this](auto seconds) {
             const auto told = std::chrono::minutes(platform::integerOf(seconds) / 60);
             if (isSending(delayPoint) || told == delay_)  // the wheels are ahead, or being turned
                 return;
             deviceView().picker->setDuration(told);
             showDelay(told);
         }},
        {alarmPoint,
         "iralarm",
         Report,
         {},
         [&](auto isSafe) { page.stateIcon->setIsSecurity(platform::boolOf(isSafe)); }},
    });
    // Some sensors never tell their delay, which is no reason for a mark.
    setDataPoints({1, 2, 3, alarmPoint});
    updateDp(delayPoint);
    page.setTimeBtn->onTap(this, &THInfraredVC::setTimeView);
    page.picker->on(Event::ValueChanged, this, &THInfraredVC::datePickerDateChanged);
}

// The others are read again after each gap; this one goes along.
void THInfraredVC::lastDataFetched(int, int)
{
    if (!isCurrent(delayPoint))
        updateDp(delayPoint);
}

void THInfraredVC::setTimeView()
{
    auto& picker = *deviceView().picker;
    picker.setHidden(!picker.isHidden());
}

void THInfraredVC::touchesBegan(Touch& touch)
{
    if (auto& picker = *deviceView().picker; !picker.frame().contains(touch.location(*view())))
        picker.setHidden(true);
}

void THInfraredVC::datePickerDateChanged()
{
    showDelay(deviceView().picker->duration());
    send(delayPoint, {{"delaytime", int(delay_.count() * 60)}}, {}, [this] { showAgain(delayPoint); });
}

void THInfraredVC::showDelay(std::chrono::minutes delay)
{
    delay_ = delay;
    deviceView().timeLabel->setText(linkage::clockText(int(delay.count() / 60), int(delay.count() % 60)));
}

}  // namespace devices
