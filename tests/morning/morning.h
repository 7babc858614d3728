#pragma once

#include "support/application.h"

// Lists that lie open while the phone sleeps and something changes: awake again, each shows the change by
// itself, and quietly. To add one, write a case in a file of your own beside this one:
//
//     TEST_P(Morning, ListsTheOrderOfTheNight)
//     {
//         openPage("MyOrderListVC");
//         sleep({.change = [this] { home.call("order", {{"goods", "106"}, {"paid", true}}); },
//                .isSeen = [this] { return shows("宝宝踢被提醒"); },
//                .reading = "/list_orders"});
//     }
//
// Each case runs twice, the second time with a cloud that refuses the first reading.
class Morning : public ApplicationTest, public testing::WithParamInterface<bool> {
protected:
    struct Night {
        std::function<void()> change;  // in the simulated home; the sleeping phone hears nothing
        std::function<bool()> isSeen;  // then, and not before
        QString reading;               // the end of the path by which the cloud is asked for the list
    };
    void sleep(const Night& night);
};
