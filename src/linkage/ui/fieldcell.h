#pragma once

#include "linkage/ui/pointchoices.h"
#include "ui/widgets/buttons.h"

namespace linkage {

// Shows a value, and that a tap offers others.
class FieldButton : public ui::StatusButton {
public:
    explicit FieldButton(const QRectF& frame = {});

    QString text() const { return value_->text(); }
    void setText(const QString& text) { value_->setText(text); }
    void layoutSubviews() override;

private:
    std::shared_ptr<ui::Label> value_;
};

// The same with a unit and a list of its own.
class Combox : public FieldButton {
public:
    explicit Combox(const QRectF& frame = {});

    const QString& value() const { return value_; }
    void setValue(const QString& value);
    void setUnit(const QString& unit);  // the list's title, too
    void setValues(const QStringList& values) { values_ = values; }

private:
    void comboxPopup();

    QString value_, unit_;
    QStringList values_;
};

// A data point in the generic editor: its tick, its name and its value. It only shows the choice.
class CDTableViewCell : public ui::TableViewCell {
public:
    CDTableViewCell();

    void show(const PointChoice& point);
    void changeBtnImg(bool isRadio);
    QString name() const { return name_->text(); }
    bool select() const { return ckBox_->isSelected(); }
    FieldButton& valueBtn() { return *value_; }
    void layoutSubviews() override;

private:
    std::shared_ptr<ui::CheckBox> ckBox_;
    std::shared_ptr<ui::Label> name_;
    std::shared_ptr<FieldButton> value_;
};

}  // namespace linkage
