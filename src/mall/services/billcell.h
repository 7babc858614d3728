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
    enum ButtonStyle { DemoAlone = 1, DemoAndRenewal = 2 };
    void setButtonStyle(ButtonStyle style);

    std::shared_ptr<ui::ImageView> goodsImg_;
    std::shared_ptr<ui::Label> goodsName_, goodsState_, goodsDay_, activeBtn_, goodsStyleLb_;
    std::shared_ptr<ui::View> freeGoodsImg_, line2_0_;
    std::shared_ptr<ui::Button> demoBtn_, renewalBtn_;
};

}  // namespace mall
