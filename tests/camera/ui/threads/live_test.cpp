// Run under the thread sanitizer, too.
#include "camera/ui/camerapages.h"
#include "support/sound.h"

#include <QDeadlineTimer>

using namespace camera;

namespace {

using LiveThreads = CameraPages;

TEST_F(LiveThreads, SurviveOpeningBackgroundAndClosingDuringTheFirstFrames)
{
    const OwnSound sound;
    auto& main = openCamera();
    model::ZDUserDefault::sharedDefault().setCameraResorution(1, userPhone, did);
    int liveRounds = 0;
    for (int round = 0; round < 200; ++round) {
        ASSERT_TRUE(until([&] { return main.online(); })) << round;
        screen.tap(*mainView().liveBtn);
        wait(500ms);
        ASSERT_EQ(pageName(), "CMLiveVC") << round;
        const std::weak_ptr live = std::static_pointer_cast<CMLiveVC>(page().shared_from_this());
        auto& view = pageView<CMLiveView>();

        // At once, some milliseconds later, or with the first picture and all that can run beside it.
        if (round % 4 == 3) {
            // Once in thousands of links the camera answers nothing, and the page needs time to make another.
            ASSERT_TRUE(sees([&] { return live.lock()->isLive(); })) << round;
            ++liveRounds;
            for (const auto& button : {view.regulator_sound, view.sender_video, view.sender_snapshot})
                screen.tap(*button);
        } else {
            const QDeadlineTimer moment(round % 4 * (1 + round / 8));
            until([&] { return moment.hasExpired(); });
        }
        toBackground();
        toForeground();
        if (round % 3 == 0)
            ASSERT_TRUE(until([&] { return main.online(); })) << round;
        screen.tap(*view.sender_close);
        wait(500ms);
        ASSERT_EQ(pageName(), "CMEventListVC") << round;
        ASSERT_TRUE(until([&] { return live.expired(); })) << round;
    }
    EXPECT_TRUE(streams({}));
    EXPECT_EQ(PicPathManagement().GetTotalNumByID(did), liveRounds);
    // Most recordings ended before their first picture.
    EXPECT_TRUE(until([&] {
        const auto files = platform::filesIn(inDocuments(did)).filter(".rec");
        return files.size() < liveRounds && files.size() == RecPathManagement().GetTotalNumByID(did);
    }));
    tapBack();
    EXPECT_TRUE(sees([&] { return steer()["sessions"] == 0; }));
}

}  // namespace
