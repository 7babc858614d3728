#pragma once

#include "mall/mallpage.h"

#include <QJsonValue>

namespace mall {

// Shows what a service does: the last of its pictures, which are addresses or descriptions.
class MyGoodsShowVC : public MallPage {
public:
    explicit MyGoodsShowVC(const QJsonValue& pics) : pics_(pics) {}

    void viewDidLoad() override;

private:
    void getImgInfo();
    void setPictureHeight(double height);

    QJsonValue pics_;
    std::shared_ptr<ui::ScrollView> imgScV_;
    std::shared_ptr<ui::ImageView> showImg_;
};

}  // namespace mall
