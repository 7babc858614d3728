#pragma once

#include "model/schema.h"
#include "ui/kit/slider.h"
#include "ui/kit/switch.h"
#include "ui/kit/textfield.h"
#include "ui/widgets/combox.h"

#include <map>

namespace devices {

using KRSwitch = ui::Switch;
using KRSlider = ui::Slider;
using KRTextField = ui::TextField;
using KRTrigger = ui::Button;

// A card that works one data point from nothing but its description in the cloud: a row with a control for
// each field.
class KRDPView : public ui::View, public ui::TextFieldDelegate, public ui::KRComBoxDelegate {
public:
    using Commit = std::function<void(const QJsonObject& command)>;

    // "Commit" is called with each command that the user gives.
    KRDPView(int dpID, const model::KRSchema& schema, Commit commit);

    std::shared_ptr<ui::View> controlFor(const QString& key) const;
    bool showsValues() const;  // some fields are only sent
    void show(const QJsonObject& values);
    void takeBack(const QJsonObject& command);  // what else the user has set or typed stays

    bool pointInside(QPointF point) const override;
    bool shouldReturn(ui::TextField& field) override;
    void selectAtIndex(int index, ui::KRCombox& box) override;
    void tapAction(bool open) override;

private:
    struct Row {
        std::shared_ptr<ui::View> control{};
        std::shared_ptr<ui::Label> number{};  // beside a slider
        bool takesTexts = false;              // a factor that came as the text of its level
    };

    void addField(const model::KRField& field, bool writable);
    Row makeRow(const model::KRField& field, const QRectF& place);
    void booleanChange(const KRSwitch& control);
    void valueChange(const KRSlider& slider);
    void stringChange(const KRTextField& field);
    void comboxItemChange(const ui::KRCombox& box, int index);
    void triggerEffect(const KRTrigger& trigger);
    void commitChangeWithParams(const ui::View& control, const QJsonValue& value);
    static void show(Row& row, const QJsonValue& value);

    Commit commit_;
    bool isReadable_;
    std::map<QString, Row> fieldMap_;  // by the fields' keys
    QJsonObject shown_;
    double stamp_ = 40;  // the lower edge of the last row
};

}  // namespace devices
