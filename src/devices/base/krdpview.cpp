#include "devices/base/krdpview.h"

#include "model/reading.h"
#include "ui/kit/forms.h"

namespace devices {

using ui::Event;
namespace look = ui::look;

constexpr double controlsRight = 296, rowHeight = 44;

KRDPView::KRDPView(int dpID, const model::KRSchema& schema, Commit commit)
    : View({0, 0, 320, 40}), commit_(std::move(commit)), isReadable_(schema.dp_mode != "w")
{
    // The ground has the border, so that an open list covers it where it hangs out of the card.
    addView({.frame = {10, 0, 300, 40}, .fill = look::white, .radius = 3, .border = look::track})
        ->setGrowsWithParent(true);
    addLabel({.frame = {10, 0, 46, 40},
              .text = QString::number(dpID),
              .size = 22,
              .color = ui::look::stampText,
              .align = Qt::AlignCenter});
    addLabel({.frame = {56, 0, controlsRight - 56, 40}, .text = schema.dp_desc, .shrinks = true});
    for (const auto& field : schema.fields)
        addField(field, schema.dp_mode == "rw");
}

void KRDPView::addField(const model::KRField& field, bool writable)
{
    addLine({24, stamp_, controlsRight - 24, 0.5});
    const QRectF place(24, stamp_, controlsRight - 24, rowHeight);
    const Row row = makeRow(field, place);
    const double room = row.control ? row.control->frame().left() - place.left() - 10 : place.width();
    addLabel({.frame = {place.left(), place.top(), room, rowHeight},
              .text = field.key(),
              .size = 18,
              .color = writable ? QColor(Qt::black) : look::gray,
              .shrinks = true});
    if (row.control) {
        row.control->setUserInteractionEnabled(writable);
        row.control->setAlpha(writable ? 1 : look::disabledOpacity);
        fieldMap_[field.key()] = row;
    }
    stamp_ += rowHeight;
    setFrame(frame().x(), frame().y(), width(), stamp_ + 2);
}

KRDPView::Row KRDPView::makeRow(const model::KRField& field, const QRectF& place)
{
    const auto atRight = [&](double width, double height) {
        return QRectF(place.right() - width, place.center().y() - height / 2, width, height);
    };
    if (field.type() == "boolean") {
        const auto control = add<KRSwitch>(atRight(51, 31));
        control->on(Event::ValueChanged, this, [this, &it = *control] { booleanChange(it); });
        return {control};
    }
    if (field.type() == "value") {
        const auto slider = add<KRSlider>(atRight(130, 20).translated(-40, 0));
        slider->setMinimumValue(std::trunc(field.min));
        slider->setMaximumValue(std::trunc(field.max));
        slider->setContinuous(false);
        slider->on(Event::ValueChanged, this, [this, &it = *slider] { valueChange(it); });
        return {slider,
                addLabel({.frame = atRight(36, 30), .size = 15, .align = Qt::AlignRight, .shrinks = true})};
    }
    if (field.type() == "string") {
        const auto text =
            View::addField({.frame = atRight(130, 30), .padding = 4, .radius = 3, .border = look::pale});
        text->setDelegate(this);
        return {text};
    }
    if (field.type() == "factor") {
        const auto box = add<ui::KRCombox>(atRight(80, 30), 100);
        box->setBackgroundColor(look::white);
        box->setLevels(field.levels());
        box->setDelegate(this);
        return {box};
    }
    if (field.type() == "trigger") {
        const auto trigger = addButton(
            {.frame = atRight(50, 30), .picture = "datapoint_trigger", .fill = look::blue, .radius = 4});
        trigger->onTap(this, &KRDPView::triggerEffect);
        return {trigger};
    }
    return {};
}

std::shared_ptr<ui::View> KRDPView::controlFor(const QString& key) const
{
    const auto row = fieldMap_.find(key);
    return row == fieldMap_.end() ? nullptr : row->second.control;
}

bool KRDPView::showsValues() const
{
    const auto shows = [](const auto& entry) {
        return !dynamic_cast<const KRTrigger*>(entry.second.control.get());
    };
    return isReadable_ && std::ranges::any_of(fieldMap_, shows);
}

bool KRDPView::pointInside(QPointF point) const
{
    return View::pointInside(point) || std::ranges::any_of(fieldMap_, [&](const auto& entry) {
               return entry.second.control->frame().contains(point);  // an open list
           });
}

void KRDPView::tapAction(bool open)
{
    if (open && superview())
        superview()->bringToFront(*this);
}

// Commands

bool KRDPView::shouldReturn(ui::TextField& field)
{
    field.resignFirstResponder();
    if (field.text().isEmpty())
        return false;
    stringChange(field);
    return true;
}

void KRDPView::selectAtIndex(int index, ui::KRCombox& box)
{
    comboxItemChange(box, index);
}

void KRDPView::booleanChange(const KRSwitch& control)
{
    commitChangeWithParams(control, control.isOn());
}

void KRDPView::valueChange(const KRSlider& slider)
{
    commitChangeWithParams(slider, std::round(slider.value() * 1e6) / 1e6);
}

void KRDPView::stringChange(const KRTextField& field)
{
    commitChangeWithParams(field, field.text());
}

void KRDPView::triggerEffect(const KRTrigger& trigger)
{
    commitChangeWithParams(trigger, QLatin1String(""));
}

void KRDPView::comboxItemChange(const ui::KRCombox& box, int index)
{
    const bool takesTexts = std::ranges::any_of(fieldMap_, [&](const auto& entry) {
        return entry.second.control.get() == &box && entry.second.takesTexts;
    });
    commitChangeWithParams(box, takesTexts ? QJsonValue(box.levels()[index]) : QJsonValue(index));
}

void KRDPView::commitChangeWithParams(const ui::View& control, const QJsonValue& value)
{
    QJsonObject command;
    for (const auto& [key, row] : fieldMap_) {
        if (row.control.get() == &control)
            command[key] = value;
    }
    commit_(command);
}

// Values

void KRDPView::show(const QJsonObject& values)
{
    shown_ = platform::joined(shown_, values);
    for (auto& [key, row] : fieldMap_) {
        if (values.contains(key))
            show(row, values[key]);
    }
}

void KRDPView::takeBack(const QJsonObject& command)
{
    for (auto& [key, row] : fieldMap_) {
        const auto* text = dynamic_cast<const KRTextField*>(row.control.get());
        if (command.contains(key) && (!text || command[key] == text->text()))
            show(row, shown_[key]);
    }
}

void KRDPView::show(Row& row, const QJsonValue& value)
{
    auto* control = row.control.get();
    if (auto* flag = dynamic_cast<KRSwitch*>(control)) {
        flag->setOn(platform::boolOf(value), true);
    } else if (auto* slider = dynamic_cast<KRSlider*>(control)) {
        slider->setValue(platform::numberOf(value));
        row.number->setText(model::readingText(platform::numberOf(value)));
    } else if (auto* text = dynamic_cast<KRTextField*>(control)) {
        if (!text->isEditing())
            text->setText(platform::textOf(value));
    } else if (auto* box = dynamic_cast<ui::KRCombox*>(control)) {
        bool isNumber = true;
        if (value.isString())
            value.toString().toDouble(&isNumber);
        const auto level = value.isString() ? box->levels().indexOf(value.toString()) : -1;
        row.takesTexts = level >= 0 || !isNumber;
        box->setLevelIndex(int(row.takesTexts ? level : platform::integerOf(value)));
    }
}

}  // namespace devices
