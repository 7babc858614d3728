#include "mall/goodsshowvc.h"

#include "mall/goodspublic.h"
#include "ui/kit/imageloader.h"

namespace mall {

using namespace ui;

void MyGoodsShowVC::viewDidLoad()
{
    setUp(QStringLiteral("服务演示"));
    imgScV_ = addFilling<ScrollView>(*view(), barHeight, 0);
    showImg_ = imgScV_->addPicture({.frame = imgScV_->bounds()});
    getImgInfo();
}

void MyGoodsShowVC::getImgInfo()
{
    const auto pictures = platform::arrayOf(pics_);
    const QJsonValue last = pictures.isEmpty() ? QJsonValue() : pictures.last();
    const auto described = KRGoodsPublic::goodsSmallPicHandle(last);
    const auto address = described.isEmpty() ? last.toString() : described;
    const auto height = pictureHeight(platform::objectOf(last), wide);
    if (height)
        setPictureHeight(*height);
    const auto waiting = address.isEmpty() ? Waiting() : Waiting(*view());
    const auto arrived = whileAlive([=, this](const Image& image) {
        if (!height && image.size().width() > 0)
            setPictureHeight(wide * image.size().height() / image.size().width());
    });
    loadImage(*showImg_, address, Image::named("F【服务购买】占位符2.png"), waiting.until(arrived),
              waiting.untilAnswered());
}

void MyGoodsShowVC::setPictureHeight(double height)
{
    showImg_->setFrame(0, 0, wide, height);
    imgScV_->setContentSize({wide, height});
}

}  // namespace mall
