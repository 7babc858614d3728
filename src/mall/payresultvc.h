#pragma once

#include "mall/mallpage.h"

namespace mall {

// Says whether a purchase was paid, and leads on from there.
class KRGoodsPayResultVC : public MallPage {
public:
    explicit KRGoodsPayResultVC(bool payResult) : payResult_(payResult) {}

    void viewDidLoad() override;
    void navLeft() override;

private:
    void leftBtnClick();
    void rightBtnClick();

    bool payResult_;
};

}  // namespace mall
