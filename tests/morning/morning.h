#pragma once

#include "support/application.h"

// Lists that lie open while the phone sleeps and something changes: awake again, each shows the change by
// itself, and quietly. To add one, write a case in a file of your own beside this one:
//
//     TEST_P(Morning, ListsTheAlarmsOfTheNight)
//     {
//         openDevice("烟雾报警");
//         sleep({.change = [this] { change("烟雾报警", 3, {{"Alarm", true}}); },
//                .isSeen = [this] { return shows("报警"); },
//                .reading = "/datapoint/list_data"});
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
