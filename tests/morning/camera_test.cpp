#include "camera/ui/events/cmeventlistvc.h"
#include "camera/ui/videolist/krvideolistvc.h"
#include "model/userdefault.h"
#include "morning.h"

namespace {

// The pages of cameras, which take pictures and clips into the cloud at night.
class CameraMorning : public Morning {
protected:
    CameraMorning() { model::ZDUserDefault::sharedDefault().guidStr.set(true, "camera_show"); }

    void store(const QString& camera, int point, const QString& file)
    {
        home.call("change", {{"accessId", device(camera)->appId},
                             {"endPoint", device(camera)->epId()},
                             {"point", point},
                             {"value", file}});
    }
};

INSTANTIATE_TEST_SUITE_P(TheFirstReading, CameraMorning, testing::Bool(),
                         [](const auto& fails) { return fails.param ? "Fails" : "Succeeds"; });

}  // namespace

TEST_P(CameraMorning, ListsTheNightsPictures)
{
    auto& page = openDevice<camera::CMEventListVC>("门口摄像头");
    screen.drag({160, 400}, {160, 350}, 2s);
    sleep({.change = [this] { store("门口摄像头", 5, "20160501033000-night.jpg"); },
           .isSeen =
               [&] {
                   return std::ranges::count(page.dataSource(), "20160501033000-night.jpg",
                                             &camera::CMRecord::source) == 1;
               },
           .reading = "/list_data"});
}

TEST_P(CameraMorning, ListsTheNightsClips)
{
    openDevice("车库摄像头");
    auto& table = *pageView<camera::KRVideoListView>().tableView;
    const int clips = table.numberOfRows(0);
    sleep({.change = [this] { store("车库摄像头", 3, "20160501033000-night.mp4"); },
           .isSeen = [&] { return table.numberOfRows(0) == clips + 1; },
           .reading = "/list_data"});
}

TEST_P(CameraMorning, KnowsTheCardInTheSettings)
{
    openDevice("门口摄像头");
    ASSERT_TRUE(sees([this] { return tapRight(), pageName() == "KRCAMSettingVC"; }));
    settle();
    sleep({.change = [this] { change("门口摄像头", 7, {{"tf_status", "null"}}); },
           .isSeen = [this] { return shows("TF卡未插入"); },
           .reading = "/get_last"});
}
