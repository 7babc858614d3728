#include "morning.h"

TEST_P(Morning, ListsWhatWasBoughtMeanwhile)
{
    const struct {
        const char *page, *reading, *goods, *name;
    } lists[] = {{"MyOrderListVC", "/list_orders", "106", "宝宝踢被提醒"},
                 {"MyBillsListVC", "/list_bills", "109", "节能管家"}};
    for (const auto& [page, reading, goods, name] : lists) {
        SCOPED_TRACE(page);
        openPage(page);
        sleep({.change = [&, id = goods] { home.call("order", {{"goods", id}, {"paid", true}}); },
               .isSeen = [&, text = name] { return shows(text); },
               .reading = reading});
    }
}
