#pragma once

#include "mall/records.h"
#include "ui/kit/forms.h"
#include "ui/kit/tablecell.h"

namespace mall {

// A bought service: its state, the days it has left, and its buttons.
class MyBillCell : public ui::TableViewCell {
public:
    static constexpr double high = 125;

    MyBillCell();
    void setBill(const Bill& bill);

    platform::Task demo, renewal;

private:
    std::shared_ptr<ui::ImageView> picture_;
    std::shared_ptr<ui::Label> name_, state_, days_, badge_, lapsed_;
    std::shared_ptr<ui::View> freeMark_, divider_;
    std::shared_ptr<ui::Button> demo_, renewal_;
};

}  // namespace mall
