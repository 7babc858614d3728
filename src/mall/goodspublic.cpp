#include "mall/goodspublic.h"

#include "platform/phone.h"
#include "ui/kit/toast.h"

namespace mall {

using platform::textOf;

QString presentUser()
{
    const auto& store = model::ZDUserDefault::sharedDefault();
    return store.userToken().isEmpty() ? QString() : store.userName();
}

QString KRGoodsPublic::goodsSmallPicHandle(const QJsonValue& description)
{
    return platform::objectOf(description).value("url").toString();
}

QStringList KRGoodsPublic::goodsPicHandle(const QJsonValue& list)
{
    QStringList addresses;
    for (const QJsonValue entry : platform::arrayOf(list)) {
        if (entry["url"].isString())
            addresses += entry["url"].toString();
    }
    return addresses;
}

bool KRGoodsPublic::isConnectionAvailable()
{
    return platform::phone().network->reachability() != platform::Reachability::None;
}

std::optional<double> pictureHeight(const QJsonValue& description, double width)
{
    const auto sides = description["pixel"].toString().split('*');
    if (sides.size() != 2)
        return {};
    const double ratio = sides[1].toDouble() / sides[0].toDouble();
    return ratio > 0 && ratio < 1000 ? std::optional(ratio * width) : std::nullopt;
}

void checkLogin(const QJsonValue& refusal)
{
    if (cloud::ZuvoError::endsLogin(refusal))
        userSDK().search_gw(userToken(), [](const auto&, const auto&) {});
}

void sayRefusal(const QJsonValue& reply)
{
    checkLogin(reply);
    for (const char* member : {"description", "msg"}) {
        if (const auto text = reply[QLatin1String(member)].toString(); !text.isEmpty())
            return ui::makeToast(text);
    }
    ui::makeToast(QStringLiteral("网络请求失败"));
}

bool canBeOrdered(const ZMallOrder& line)
{
    if (line.goodsID.isEmpty())
        ui::makeToast(QStringLiteral("商品信息获取失败，无法购买"));
    else if (line.skuId.isEmpty())
        ui::makeToast(QStringLiteral("所选规格暂时无法购买"));
    return !line.goodsID.isEmpty() && !line.skuId.isEmpty();
}

QList<cloud::ZMallOrderInfo> generateGoodsList(const QList<ZMallOrder>& lines)
{
    QList<cloud::ZMallOrderInfo> goodsList;
    for (const auto& line : lines)
        goodsList.append(
            {line.goodsID, QString::number(line.num), textOf(double(line.currentPrice) / 100), line.skuId});
    return goodsList;
}

void createOrder(const QList<ZMallOrder>& lines, std::function<void(const QString&)> done, bool isRenewal)
{
    userSDK().buy_goods(
        userToken(), generateGoodsList(lines), [=, done = std::move(done)](const cloud::Answer& answer) {
            const auto orderId = answer.object() ? textOf(answer.json["result"]["orderId"]) : QString();
            // When the answer was lost, there may be an order. Who buys is sent to look for it, or else he
            // might pay two. Who renews orders anew: the lost one, paid from the list of orders, would buy
            // another service.
            if (answer.mayYetBeDone && !isRenewal)
                ui::makeToast(QStringLiteral("订单可能已提交，请先查看“我的订单”"), ui::ToastPlace::Bottom,
                              std::chrono::seconds(5));
            else if (!answer.isConfirmed())
                sayRefusal(answer.json);
            else if (orderId.isEmpty())
                ui::makeToast(QStringLiteral("无法获取到订单id"));
            done(orderId);
        });
}

}  // namespace mall
