#include "linkage/ui/fieldcell.h"

#include "platform/log.h"
#include "screens/timeviews.h"
#include "ui/kit/forms.h"

namespace linkage {

using namespace ui;

FieldButton::FieldButton(const QRectF& frame) : StatusButton(frame)
{
    setBackgroundImage(Image::named("Z【智能策略】$下拉按钮.png"));
    setCornerRadius(5);
    value_ = addLabel({.size = 12, .color = look::white, .shrinks = true});
}

void FieldButton::layoutSubviews()
{
    value_->setFrame(7, (height() - 25) / 2, 50, 25);
}

Combox::Combox(const QRectF& frame) : FieldButton(frame)
{
    onTap(this, &Combox::comboxPopup);
}

void Combox::setValue(const QString& value)
{
    value_ = value;
    setText(value_ + unit_);
}

void Combox::setUnit(const QString& unit)
{
    unit_ = unit;
    setText(value_ + unit_);
}

void Combox::comboxPopup()
{
    screens::chooseOne(unit_, values_, value_, whileAlive([this](const QString& value) {
                           setValue(value);
                           LOG("self.value:" + value);
                       }));
}

CDTableViewCell::CDTableViewCell()
{
    setGround(*this, "zuvo_cell.png");
    ckBox_ = add<CheckBox>();
    ckBox_->setUserInteractionEnabled(false);
    name_ = addLabel({.size = 16, .shrinks = true});
    value_ = add<FieldButton>();
    value_->setTouchMargins({10, 12, 10, 12});
}

void CDTableViewCell::changeBtnImg(bool isRadio)
{
    if (isRadio)
        ckBox_->changeRadiobuttonImg();
    else
        ckBox_->changeCboxImg();
}

void CDTableViewCell::show(const PointChoice& point)
{
    ckBox_->setSelected(point.isTicked);
    name_->setText(point.field().desc);
    value_->setHidden(point.field().isTrigger());
    value_->setText(point.text.isEmpty() ? "请选择" : point.text);
}

void CDTableViewCell::layoutSubviews()
{
    TableViewCell::layoutSubviews();
    ckBox_->setFrame(5, (height() - 45) / 2, 45, 45);
    name_->setFrame(50, (height() - 30) / 2, 120, 30);
    value_->setFrame(width() - 90, (height() - 35) / 2, 80, 35);
}

}  // namespace linkage
