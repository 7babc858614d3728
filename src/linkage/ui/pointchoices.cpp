#include "linkage/ui/pointchoices.h"

#include "model/devicetypes.h"
#include "platform/json.h"
#include "platform/log.h"

namespace linkage {

using cloud::Mode_Content_Action;
using model::KRField;
using platform::textOf;

namespace {

constexpr int motorSpeed = 7;  // goes with whatever else the motor is told

// Makes the field's present value the data point's command.
void takeField(PointChoice& point, const QString& text)
{
    point.text = text;
    point.isChanged = true;
    point.action.cmd = text.isEmpty() ? QString() : point.field().cmd();
    point.action.method = point.field().method;
}

}  // namespace

PointChoices::PointChoices(Device device, Purpose purpose, Actions given)
    : device_(std::move(device)), purpose_(purpose), given_(std::move(given))
{
}

bool PointChoices::isCurtainMotor() const
{
    return device_->epType.toInt() == model::curtainMotorType;
}

bool PointChoices::isExclusive(int dpId) const
{
    const int type = device_->epType.toInt();
    return isCurtainMotor() ? dpId != motorSpeed
                            : type == model::airCleanerType || model::isShakerEpType(type);
}

bool PointChoices::isUsable(const model::KRSchema& schema) const
{
    if (schema.fields.empty() || (!isCondition() && schema.dp_mode != "rw"))
        return false;
    const auto key = schema.fields.front().key();
    if (isCondition() && device_->epType.toInt() == model::liveCameraType)
        return key == "move_detect";
    const auto filter = model::dpList("DeviceDpFilter", device_->epType);
    return filter.isEmpty() || std::find(filter.begin(), filter.end(), QJsonValue(key)) != filter.end();
}

void PointChoices::offer(const model::KRSchema& schema, int place)
{
    const auto isKnown = [&](const PointChoice& point) { return point.schema.dpId == schema.dpId; };
    if (!isUsable(schema) || std::ranges::any_of(points_, isKnown))
        return;
    PointChoice point{schema, place, {.dest = {device_->appId, device_->epId(), schema.dpId}}};
    for (const auto& entry : given_)
        if (entry.dest.dp_id == schema.dpId)
            point.action = entry;
    updateDpCmd(point);
    const auto before =
        std::ranges::count_if(points_, [=](const PointChoice& other) { return other.place < place; });
    points_.insert(before, point);
}

void PointChoices::updateDpCmd(PointChoice& point) const
{
    LOG("actionactionaction:" + textOf(platform::toJson(point.action)));
    const auto command = platform::objectOf(point.action.cmd);
    point.isTicked = !command.isEmpty();
    if (!point.isTicked)
        point.action.cmd = point.field().isTrigger() ? point.field().cmd() : QString();
    for (auto& field : point.schema.fields) {
        const auto value = command[field.key()];
        if (value.isUndefined())
            continue;
        if (field.isFactor()) {
            field.level = field.levelFromReal(value);
            point.text = field.level = field.level.isEmpty() ? textOf(value) : field.level;
        } else if (field.kind() == KRField::Kind::KRValueField) {
            field.method = point.action.method;
            field.value = platform::numberOf(value);
            point.text = numberText(field);
        } else if (field.kind() == KRField::Kind::KRStringField) {
            point.text = field.string = textOf(value);
        }
    }
}

QString PointChoices::numberText(const KRField& field) const
{
    return (isCondition() ? field.method : QString()) + textOf(field.value) + field.unit;
}

PointChoice& PointChoices::pointWithId(int dpId)
{
    return *std::ranges::find(points_, dpId, [](const PointChoice& point) { return point.schema.dpId; });
}

void PointChoices::tick(PointChoice& point)
{
    for (auto& other : points_)
        if (isExclusive(point.schema.dpId) && isExclusive(other.schema.dpId))
            other.isTicked = false;
    point.isTicked = true;
}

void PointChoices::tap(int dpId)
{
    auto& point = pointWithId(dpId);
    if (!isExclusive(dpId)) {
        point.isTicked = !point.isTicked;
        return;
    }
    // A scene may set the motor's speed alone. So a tap on what is chosen beside it clears the choice.
    const bool clears = isCurtainMotor() && point.isTicked;
    tick(point);
    point.isTicked = !clears;
}

// A popup that is closed as it was opened leaves the stored command alone: that may be finer than the popup.

void PointChoices::setNumber(int dpId, int value, const QString& method)
{
    auto& point = pointWithId(dpId);
    auto& field = point.field();
    tick(point);
    if (!point.text.isEmpty() && int(field.value) == value && field.method == method)
        return;
    field.value = value;
    field.method = method;
    takeField(point, numberText(field));
}

void PointChoices::setLevel(int dpId, const QString& level)
{
    auto& point = pointWithId(dpId);
    tick(point);
    if (std::exchange(point.field().level, level) != level)
        takeField(point, level);
}

void PointChoices::setString(int dpId, const QString& text)
{
    auto& point = pointWithId(dpId);
    if (std::exchange(point.field().string, text) != text)
        takeField(point, text);
}

QString PointChoices::withoutValue() const
{
    const auto found = std::ranges::find_if(
        points_, [](const PointChoice& point) { return point.isTicked && point.action.cmd.isEmpty(); });
    return found != points_.end() ? found->field().desc : QString();
}

Actions PointChoices::answer() const
{
    Actions chosen, withoutRow = given_;
    for (const auto& point : points_) {
        const auto isIts = [&](const Mode_Content_Action& entry) {
            return entry.dest.dp_id == point.schema.dpId;
        };
        withoutRow.removeIf(isIts);
        if (!point.isTicked || point.action.cmd.isEmpty())
            continue;
        // Of several entries for a data point, the row shows the last. All of them stay until the user
        // changes that one.
        if (!point.isChanged && std::ranges::count_if(given_, isIts) > 1)
            std::ranges::copy_if(given_, std::back_inserter(chosen), isIts);
        else
            chosen += point.action;
    }
    return chosen + withoutRow;
}

}  // namespace linkage
