#pragma once

#include "ui/kit/navigationcontroller.h"

namespace ui {

// The application's one stack, always the root of the window. It knows the ways back to the main tabs, whose
// page is found by its class name, "KRMainVC". Without that page on the stack these ways do nothing.
class JJNavigationController : public NavigationController {
public:
    static JJNavigationController& sharedInstance();
    static const std::shared_ptr<JJNavigationController>& shared();

    // While set, only the pages it accepts can be pushed: late answers open nothing behind a login.
    void setAccepts(std::function<bool(const Controller&)> accepts) { accepts_ = std::move(accepts); }
    void push(const std::shared_ptr<Controller>& page, bool animated = true) override;

    // The topmost page of that class, or none.
    Controller* existViewController(const QString& className) const;

    void popToMain(bool animated = true);
    void popToSeivice(bool animated = true);
    void popToMyBill(bool animated = true);
    void popToMyOrderUnPaid(bool animated = true);
    void popToMyOrderPaid(bool animated = true);

private:
    bool showTab(int index, bool animated);
    void openFromMine(const QString& page, const std::any& argument, bool animated);

    std::function<bool(const Controller&)> accepts_;
};

}  // namespace ui
