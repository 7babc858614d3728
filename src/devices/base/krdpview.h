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
// each field. It sends its commands through the cloud.
class KRDPView : public ui::View, public ui::TextFieldDelegate, public ui::KRComBoxDelegate {
public:
    using Complete = std::function<void(KRDPView& card)>;

    // "Complete" is called once, when the rows are built; never for a data point that has no fields.
    KRDPView(const QString& appID, const QString& epID, int dpID, Complete complete);
    void load();  // asks for the description, then for the value

    QString pointPath() const;  // as in notifications
    std::shared_ptr<ui::View> controlFor(const QString& key) const;
    void setSchema(const model::KRSchema& schema);
    void updateDataPointInfo();  // reads the last value
    void updateAtPointPath(const QString& pointPath, const QJsonValue& command);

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
    void show(const QJsonObject& values);
    static void show(Row& row, const QJsonValue& value);

    QString appID_, epID_;
    int dpID_;
    Complete completeBlock_;
    std::map<QString, Row> fieldMap_;  // by the fields' keys
    QJsonObject told_;                 // since the last value was asked for, and newer than that
    double stamp_ = 40;                // the lower edge of the last row
};

}  // namespace devices
