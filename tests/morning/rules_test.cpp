#include "camera/ui/timedpush/krcmtimelistvc.h"
#include "cloud/user/account.h"
#include "devices/appliances/sweeprobottimevc.h"
#include "linkage/bookings.h"
#include "morning.h"

using namespace linkage;

// What another phone of the user has changed.

TEST_P(Morning, ListsBookingsAsTheyAreNow)
{
    const auto book = [this](const QString& name, const QString& tag) {
        saveBooking(*device(name),
                    {.tag = tag, .name = "早班", .time = CronTime::at(7, 5, everyDay), .alert = "看"}, {});
        settle();
    };
    const auto expectReadAnew = [&](const QString& name, const QString& tag) {
        SCOPED_TRACE(name.toStdString());
        sleep({.change = [&] { book(name, tag); },
               .isSeen = [this] { return shows("07:05"); },
               .reading = "/rule/rule_list"});
        tapBack();
    };
    for (const char* name : {"空调插座", "空气净化器"}) {
        openDevice(name);
        expectReadAnew(name, tags::on);
    }
    openPage(std::make_shared<devices::SweepRobotTimeVC>(device("扫地机器人")));
    expectReadAnew("扫地机器人", tags::on);
    openPage(std::make_shared<camera::KRCMTimeListVC>(device("门口摄像头")));
    expectReadAnew("门口摄像头", tags::push);
}

TEST_P(Morning, ListsLinkagesAsTheyAreNow)
{
    openPage("SLLinkageListVC", true);
    sleep({.change =
               [this] {
                   findRules(describedAs({"开门亮灯"}),
                             [](const auto& rules, const auto&) { deleteRules(rules.value()); });
                   settle();
               },
           .isSeen = [this] { return !shows("开门亮灯"); },
           .reading = "/rule/rule_list"});
}

TEST_P(Morning, ListsScenesAsTheyAreNow)
{
    openPage("KRModeListVC");
    sleep({.change =
               [this] {
                   cloud::userSDK().build_mode(cloud::userToken(), {.desc = "看球"}, {});
                   settle();
               },
           .isSeen = [this] { return shows("看球"); },
           .reading = "/mode/mode_list"});
}

TEST_P(Morning, ShowsWhatTapsDoNow)
{
    openDevice("敲敲");
    const auto sensor = device("敲敲");
    sleep({.change =
               [&] {
                   findRules(tapsOf(sensor->epId(), 1),
                             [](const auto& rules, const auto&) { deleteRules(rules.value()); });
                   settle();
               },
           // Two and three taps each have a list of their own, which is read by itself.
           .isSeen = [this] { return !shows("场景面板") && !shows("客厅窗帘"); },
           .reading = "/rule/rule_list"});
}
