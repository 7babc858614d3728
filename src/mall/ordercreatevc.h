#pragma once

#include "mall/mallpage.h"
#include "mall/payment.h"

namespace mall {

// Where every order is confirmed and paid. Lines without an order id are ordered first, and only once.
class KROrderCreateVC : public MallPage {
public:
    // For an order that renews a service. `willPay` is called just before money can move, and
    // `payResultBlock` with the outcome, in place of the result page.
    struct Renewal {
        std::function<void(const QString& orderId)> willPay;
        std::function<void(Payment::Outcome, const QString& orderId)> payResultBlock;
    };

    explicit KROrderCreateVC(QList<ZMallOrder> orderArray, std::optional<Renewal> renewal = {})
        : orderArray_(std::move(orderArray)), renewal_(std::move(renewal))
    {
    }

    void viewDidLoad() override;

private:
    Cents calculatePay() const;
    void payButtonClick();
    void payHandle();
    void paymentEnded(const Payment& payment);

    QList<ZMallOrder> orderArray_;
    std::optional<Renewal> renewal_;
    std::shared_ptr<ui::Button> payButton_;
};

}  // namespace mall
