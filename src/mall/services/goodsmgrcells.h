#pragma once

#include "home/device.h"
#include "ui/kit/forms.h"
#include "ui/kit/tableview.h"

// What the page that manages a service shows.
namespace mall {

// The table, which keeps clear of the keyboard, and the button below it.
class MyGoodsMgrView : public ui::View {
public:
    explicit MyGoodsMgrView(const QRectF& frame);

    const std::shared_ptr<ui::TableView> tableView;
    std::shared_ptr<ui::Button> doneButton;

private:
    ui::KeyboardInset keyboard_;
};

// A kind of device that the service needs, and the user's that fills the place.
class MyGoodsMgrCell : public ui::TableViewCell {
public:
    MyGoodsMgrCell();
    void show(const home::EPDevice& device, const QString& whenMissing, const QString& role);

private:
    std::shared_ptr<ui::Label> kind_, alias_, id_;
};

// The caption of the push text, or its field.
class LabelOrTFCell : public ui::TableViewCell {
public:
    LabelOrTFCell();
    void setTitle(const QString& title);
    void setTfplaceholder(const QString& placeholder, const QString& text,
                          std::function<void(const QString&)> changed);

private:
    void showField(bool shown);
    void edited();

    std::shared_ptr<ui::Label> title_;
    std::shared_ptr<ui::TextField> field_;
    std::shared_ptr<ui::View> underline_, lineAbove_;
    std::function<void(const QString&)> changed_;
};

}  // namespace mall
