#include "ir/remotes/irairconditionervc.h"

#include "platform/json.h"
#include "ui/kit/forms.h"
#include "ui/kit/toast.h"

namespace ir {

using namespace ui;

namespace {

struct Mode {
    const char* name;
    int temperature;  // with which it starts; 0 in the modes that have none to set
    const char *caption, *keyPicture, *dialPicture;
    QPointF key, marker;
};

const Mode modes[] = {{"HEAT", 30, "制热", "制热", "显示加热", {24, 150}, {65, 150}},
                      {"COOL", 24, "制冷", "制冷", "显示制冷", {62, 243}, {95, 205}},
                      {"DEH", 0, "除湿", "加湿", "显示除湿", {140, 268}, {140, 220}},
                      {"AIRNESS", 0, "送风", "送风", "显示吹风", {218, 243}, {188, 203}},
                      {"AUTO", 0, "自动", "自动", "显示自动", {256, 150}, {215, 150}}};
constexpr int automatic = 4;

struct FanSpeed {
    const char *name, *caption, *picture;
};

const FanSpeed fanSpeeds[] = {{"LOW", "低风", "微风"},
                              {"MEDIUM", "中风", "小风"},
                              {"HIGH", "高风", "中风"},
                              {"AUTO", "自动风", "风速自动"}};

// The state as an action's description holds it.
const std::pair<const char*, QString IRAirCondition::*> recorded[] = {{"power", &IRAirCondition::powerOn},
                                                                      {"mode", &IRAirCondition::model},
                                                                      {"temp", &IRAirCondition::temp},
                                                                      {"fan", &IRAirCondition::fan},
                                                                      {"key", &IRAirCondition::key}};

Image picture(const QString& part)
{
    return Image::named(QStringLiteral("S【设备控制】空调-%1.png").arg(part));
}

const IRDeviceView::Key& withPictures(const IRDeviceView::Key& key, const QString& name, State other)
{
    key->setBackgroundImage(picture(name));
    key->setBackgroundImage(picture(name + (other == State::Selected ? "开" : "按下")), other);
    return key;
}

constexpr int lowest = 18, highest = 30;  // degrees

void limitTemperature(IRAirCondition& state)
{
    state.minTemp = QString::number(lowest);
    state.maxTemp = QString::number(highest);
}

bool hasLimits(const IRAirCondition& state)
{
    return !state.minTemp.isEmpty() && !state.maxTemp.isEmpty();
}

}  // namespace

// TemperatureView

TemperatureView::TemperatureView(const QRectF& frame) : View(frame)
{
    setUserInteractionEnabled(false);
    mode_ = addPicture({.frame = {0, 0, 160, 160}, .name = picture("显示制冷")});
    tens_ = addPicture({.frame = {35, 55, 40, 60}, .name = picture("温度1")});
    units_ = addPicture({.frame = {70, 55, 40, 60}, .name = picture("温度1")});
    addPicture({.frame = {110, 90, 20, 20}, .name = picture("度")});
}

void TemperatureView::setRunMode(int position)
{
    runMode_ = position;
    if (position >= 0 && position < std::ssize(modes))
        mode_->setImage(picture(modes[position].dialPicture));
}

void TemperatureView::setTemperature(qint64 degrees)
{
    const auto digit = [](qint64 value) {
        return value >= 0 && value <= 9 ? picture(QStringLiteral("温度%1").arg(value)) : Image();
    };
    temperature_ = degrees;
    units_->setImage(digit(degrees % 10));
    tens_->setImage(degrees >= 10 ? digit(degrees / 10) : Image());
}

// IRAirConditionerView

IRAirConditionerView::IRAirConditionerView(const QRectF& frame) : IRDeviceView(frame)
{
    power = addPowerKey(*body, {30, 80, 40, 40});
    temperatureView = body->add<TemperatureView>(QRectF(80, 90, 180, 180));
    slider = body->addPicture({.frame = {215, 150, 40, 40}, .name = picture("滑动块")});
    for (size_t i = 0; const auto& mode : modes) {
        const auto key = addKey(*body, {mode.key, QSizeF(40, 40)}, mode.caption);
        modeKeys[i++] = withPictures(key, mode.keyPicture, State::Selected);
    }
    temperature_down = withPictures(addKey(*body, {38, 346, 84, 46}), "下", State::Highlighted);
    body->addLabel({.frame = {122, 346, 76, 46},
                    .text = "温度",
                    .size = 16,
                    .color = look::white,
                    .align = Qt::AlignCenter});
    temperature_up = withPictures(addKey(*body, {198, 346, 84, 46}), "上", State::Highlighted);
    for (size_t i = 0; const auto& speed : fanSpeeds) {
        const auto key = addKey(*body, {38 + 64 * double(i), 414, 52, 44}, speed.caption);
        fanKeys[i++] = withPictures(key, speed.picture, State::Selected);
    }
}

void IRAirConditionerView::show(const IRAirCondition& state)
{
    int position = automatic;
    for (int i = 0; i < std::ssize(modes); ++i) {
        modeKeys[size_t(i)]->setSelected(state.model == modes[i].name);
        if (state.model == modes[i].name)
            position = i;
    }
    for (size_t i = 0; i < fanKeys.size(); ++i)
        fanKeys[i]->setSelected(state.fan == fanSpeeds[i].name);
    power->setSelected(state.powerOn == "ON");
    temperatureView->setRunMode(position);
    temperatureView->setTemperature(state.temp.toLongLong());
    temperatureView->setAlpha(power->isSelected() ? 1 : 0.25);
    setSliderPosition(position);
    for (const auto& key : {temperature_down, temperature_up})
        key->setAlpha(modes[position].temperature ? 1 : look::disabledOpacity);
}

void IRAirConditionerView::setSliderPosition(int position)
{
    if (position >= 0 && position < std::ssize(modes))
        slider->setFrame({modes[position].marker, QSizeF(40, 40)});
}

// IRAirConditionerVC

void IRAirConditionerVC::loadView()
{
    setView(std::make_shared<IRAirConditionerView>(wholeScreen()));
}

void IRAirConditionerVC::viewDidLoad()
{
    IRDeviceController::viewDidLoad();
    keys().power->onTap(this, &IRAirConditionerVC::powerOnOff);
    keys().temperature_up->onTap(this, &IRAirConditionerVC::temperature_plus);
    keys().temperature_down->onTap(this, &IRAirConditionerVC::temperature_minus);
    for (int i = 0; const auto& key : keys().modeKeys)
        key->onTap(this, [this, position = i++] { chooseMode(position); });
    for (int i = 0; const auto& key : keys().fanKeys)
        key->onTap(this, [this, level = i++] { windLevel(level); });
}

void IRAirConditionerVC::viewWillAppear(bool)
{
    device_ = {};
    if (!controlMode()) {
        takeRecordedKeys();
    } else if (const auto stored = IRAirCondition::selectWithId(getACId())) {
        device_ = *stored;
    } else {
        device_.setElecId(getACId());
        device_.insert();
        chooseMode(automatic);
    }
    sentPower_ = device_.powerOn;
    synViewWithACDevice();
}

void IRAirConditionerVC::viewWillDisappear(bool)
{
    if (controlMode()) {
        device_.update();
        return;
    }
    if (keys_ == 0) {  // only looked at, it changes nothing in the scene
        if (recordedKeys().isEmpty())
            makeToast("没有按键，未添加动作");  // though some keys are lit
        return;
    }
    QJsonObject state;
    for (const auto& [name, field] : recorded)
        state[name] = device_.*field;
    record(state, dataFromCmdProtocols());
}

QString IRAirConditionerVC::getACId() const
{
    return deviceInfo()->epId() + QString::number(elecDevice().uniqueId);
}

void IRAirConditionerVC::takeRecordedKeys()
{
    const auto state = recordedKeys();
    for (const auto& [name, field] : recorded) {
        if (const auto value = platform::textOf(state[name]); !value.isEmpty())
            device_.*field = value;
    }
    limitTemperature(device_);
}

void IRAirConditionerVC::synViewWithACDevice()
{
    setTempValue(device_.temp.toInt());
    keys().show(device_);
}

void IRAirConditionerVC::setTempValue(qint64 degrees)
{
    if (hasLimits(device_))
        degrees = std::min(std::max(degrees, device_.minTemp.toLongLong()), device_.maxTemp.toLongLong());
    device_.temp = QString::number(degrees);
}

void IRAirConditionerVC::powerOnOff()
{
    device_.powerOn = keys().power->wasSelected() ? "OFF" : "ON";
    sendCommandWithKey(device_.powerOn);
}

void IRAirConditionerVC::chooseMode(int position)
{
    const auto& mode = modes[position];
    const bool isNew = std::exchange(device_.model, mode.name) != mode.name;  // else only sent once more
    limitTemperature(device_);
    setTempValue(isNew && mode.temperature ? mode.temperature : device_.temp.toInt());
    sendCommandWithKey(device_.model);
}

bool IRAirConditionerVC::hasTemperature()
{
    return modes[keys().temperatureView->runMode()].temperature != 0;
}

void IRAirConditionerVC::changeTemperature(int by, const QString& key)
{
    if (!hasTemperature())
        return;
    setTempValue(device_.temp.toLongLong() + by);
    sendCommandWithKey(key);
}

void IRAirConditionerVC::windLevel(int level)
{
    device_.fan = fanSpeeds[level].name;
    sendCommandWithKey(device_.fan);
}

// Where the temperature doesn't matter, the nearest one that has a code stands in for that of the dial; of
// two, the lower.
QByteArray IRAirConditionerVC::dataFromCmdProtocols()
{
    const int shown = device_.temp.toInt();
    auto code = codeAt(shown);
    if (hasTemperature() && device_.key != "OFF")
        return code;
    for (int by = 1; code.isEmpty() && by <= highest - lowest; ++by) {
        for (const int degrees : {shown - by, shown + by})
            if (code.isEmpty() && degrees >= lowest && degrees <= highest)
                code = codeAt(degrees);
    }
    return code;
}

QByteArray IRAirConditionerVC::codeAt(int degrees) const
{
    parser::command command;
    const auto set = [&](const char* name, const QString& value) {
        command_set(command, name, value.toUtf8());
    };
    set("KEY", device_.key);
    set("FAN", device_.fan);
    set("MODE", device_.model);
    set("TEMP", QString::number(degrees));
    set("POWER", device_.powerOn);
    if (hasLimits(device_)) {
        set("MINTEMP", device_.minTemp);
        set("MAXTEMP", device_.maxTemp);
    }
    return codeOf(command);
}

void IRAirConditionerVC::sendCommandWithKey(const QString& key)
{
    device_.key = key;
    if (!controlMode() && key != "OFF")
        device_.powerOn = "ON";  // who sets a degree wants it to run
    synViewWithACDevice();
    const auto answered = [=, this, number = ++keys_, power = device_.powerOn](bool mayHaveBeenSent) {
        if (mayHaveBeenSent && number > sentKey_) {  // a late answer may be that to an earlier key
            sentKey_ = number;
            sentPower_ = power;
        }
        answeredKey_ = std::max(answeredKey_, number);
        if (answeredKey_ == keys_ && device_.powerOn != sentPower_) {  // else the newest key's answer tells
            device_.powerOn = sentPower_;
            synViewWithACDevice();
            // The remote may have been opened again, and have sent another key.
            if (auto stored = IRAirCondition::selectWithId(getACId()); stored && stored->key == device_.key) {
                stored->powerOn = sentPower_;
                stored->update();
            }
        }
    };
    publish(dataFromCmdProtocols(), guard(answered));
    if (controlMode())
        device_.update();  // the application may be ended with this page open
}

}  // namespace ir
