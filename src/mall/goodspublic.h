#pragma once

#include "cloud/user/account.h"
#include "mall/records.h"

// What the mall's pages share.
namespace mall {

using cloud::userSDK;
using cloud::userToken;
QString presentUser();  // the phone number; nothing when nobody is logged in

namespace KRGoodsPublic {

// The address in a picture's description, and those in a list of them. Both may come as JSON text.
QString goodsSmallPicHandle(const QJsonValue& description);
QStringList goodsPicHandle(const QJsonValue& list);
bool isConnectionAvailable();

}  // namespace KRGoodsPublic

// Of a picture whose "pixel" reads "750*1334", when it is shown so wide. Nothing for any other text.
std::optional<double> pictureHeight(const QJsonValue& description, double width);

// A refusal may say that the login has ended, but the mall's codes may also have a meaning of their own. So
// the user's service is asked, and if it says the same, the login page comes.
void checkLogin(const QJsonValue& refusal);
// Tells why the mall hasn't done something: in its own words, or else that it wasn't reached.
void sayRefusal(const QJsonValue& reply);
// Whether the line names what is to be bought; says so when it doesn't.
bool canBeOrdered(const ZMallOrder& line);
QList<cloud::ZMallOrderInfo> generateGoodsList(const QList<ZMallOrder>& lines);
// Makes an order in the cloud. Its id is empty when that failed, which has been said.
void createOrder(const QList<ZMallOrder>& lines, std::function<void(const QString& orderId)> done,
                 bool isRenewal = false);

}  // namespace mall
