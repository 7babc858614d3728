#pragma once

#include <QJsonArray>
#include <QJsonObject>
#include <QRandomGenerator>

#include <map>

namespace simulator {

class Simulator;

// What a user has in the mall: an order or a bought service, with the members that the mall lists.
struct Possession {
    QString owner;
    QJsonObject members;
};

// The goods of the mall, and the users' orders and bought services.
class Mall {
public:
    explicit Mall(Simulator& home);

    const QJsonArray& goods() const { return goods_; }
    QJsonObject goodsWithId(const QString& id) const;

    // Orders the lines {"goods_id", "sku_id", "num"} at the mall's own prices; what is free is paid at once.
    int buy(const QString& owner, const QJsonArray& lines);
    // The goods of the order become services of its owner.
    void pay(Possession& order);

    std::map<int, Possession> orders;
    std::map<int, Possession> bills;

private:
    int furnish(const QJsonValue& order);
    void addBill(const Possession& order, const QJsonObject& line);

    QJsonArray goods_;
    // Each home begins elsewhere: phones remember what they have paid under an earlier one.
    int lastId_ = QRandomGenerator::global()->bounded(100'000'000, 1'000'000'000);
};

constexpr int unpaid = 1, paid = 3;                          // states of orders
constexpr int notActivated = 1, activated = 2, expired = 3;  // states of bought services

}  // namespace simulator
