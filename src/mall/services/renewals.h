#pragma once

#include "mall/records.h"
#include "ui/kit/controller.h"

// Renewing a service by an order. The cloud knows the order, but only the phone knows what it is for: that is
// kept from before money can move until the cloud has answered the renewal. All of it goes on without a page.
namespace mall {

// What the list of services hears of a renewal.
struct RenewalWatcher {
    platform::Task waits;
    std::function<void(bool billsMayHaveChanged)> ended;
};

// Lets the user choose options and quantity, and opens the order above that page.
void buyRenewal(ui::Controller& from, const Bill& bill, const RenewalWatcher& watcher);
// Sends anew what isn't done yet, once the mall lists the order as paid. What it refuses then is given up,
// which is said only once: so not where the user doesn't see his services.
void repeatRenewals(const platform::Task& billsMayHaveChanged, bool mayGiveUp = true);

}  // namespace mall
