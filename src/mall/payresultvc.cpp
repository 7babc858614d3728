#include "mall/payresultvc.h"

#include "ui/kit/pages.h"
#include "ui/pages/jjnavigationcontroller.h"

namespace mall {

using namespace ui;

namespace {

struct Look {
    const char *title, *picture, *text, *left, *right;
    unsigned color;
};
constexpr Look success{
    "付款成功", "F【服务购买】购买成功", "恭喜您成功购买了服务，现在去体验吧", "继续购买", "去体验",
    0x00ABED};
constexpr Look failure{"付款失败", "F【服务购买】购买失败", "不好意思，您未支付成功", "稍后再试", "继续支付",
                       0xFF9100};

const QString orderList = QStringLiteral("MyOrderListVC");

JJNavigationController& stack()
{
    return JJNavigationController::sharedInstance();
}

// False when no such page is on the stack.
bool returnTo(const QString& name, bool animated)
{
    const auto* page = stack().existViewController(name);
    if (page)
        stack().popTo(*page, animated);
    return page != nullptr;
}

}  // namespace

void KRGoodsPayResultVC::viewDidLoad()
{
    const auto& shown = payResult_ ? success : failure;
    setUp(shown.title);
    const QRectF picture(80, 112, wide - 160, (wide - 160) * 285 / 332);
    const QRectF left(30, picture.bottom() + 60, wide / 2 - 30, 48);
    view()->addPicture({.frame = picture, .name = shown.picture});
    view()->addLabel({.frame = {0, picture.bottom() + 22, wide, 21},
                      .text = shown.text,
                      .color = Qt::black,
                      .align = Qt::AlignCenter});
    const auto later = view()->addButton(
        {.frame = left, .title = shown.left, .size = 20, .color = look::idle, .fill = look::white});
    later->setBorder(0.5, look::idle);
    later->onTap(this, &KRGoodsPayResultVC::leftBtnClick);
    view()
        ->addButton({.frame = left.translated(left.width(), 0),
                     .title = shown.right,
                     .size = 20,
                     .fill = rgb(shown.color)})
        ->onTap(this, &KRGoodsPayResultVC::rightBtnClick);
}

void KRGoodsPayResultVC::leftBtnClick()
{
    if (isOnTop() && (payResult_ || !returnTo(orderList, true)))
        stack().popToSeivice();
}

void KRGoodsPayResultVC::rightBtnClick()
{
    if (!isOnTop())
        return;
    if (payResult_)
        stack().popToMyBill();
    else if (!returnTo(orderList, true))
        stack().popToMyOrderUnPaid();
}

void KRGoodsPayResultVC::navLeft()
{
    if (payResult_)
        stack().popToMain(false);
    else if (!returnTo(QStringLiteral("KRGoodsInfoVC"), false) && !returnTo(orderList, false))
        pushPage(makePage(orderList), false);
}

}  // namespace mall
