#include "ui/widgets/loadingview.h"
#include "platform/notifications.h"
#include "support/screen.h"
#include "ui/kit/button.h"
#include "ui/kit/toast.h"

#include <gtest/gtest.h>

using namespace ui;
using namespace std::chrono_literals;

namespace {

struct Loading : testing::Test {
    auto noting(const QString& what)
    {
        return [this, what](bool timedOut) { log << what + (timedOut ? " in time" : " hidden"); };
    }

    Screen screen;
    std::shared_ptr<View> page = screen.window().add<View>(QRectF(0, 0, 320, 568));
    QStringList log;
};

}  // namespace

TEST_F(Loading, CoversItsHostOnceUntilItIsHidden)
{
    auto button = page->add<Button>(QRectF(0, 20, 44, 44));
    button->on(Event::UpInside, button.get(), [&] { log << "tapped"; });
    ZuvoLoadingView::hideInView(*page);
    ZuvoLoadingView::showInView(*page, ZuvoLoadingView::Upgrading, 60, noting("first"));
    ZuvoLoadingView::showInView(*page, ZuvoLoadingView::Loading, 1, noting("second"));
    screen.tap(*button);
    screen.wait(30s);
    screen.save("loading");
    EXPECT_TRUE(log.isEmpty());

    ZuvoLoadingView::hideInView(*page);
    EXPECT_EQ(log, QStringList("first hidden"));
    ZuvoLoadingView::showInView(*page, ZuvoLoadingView::UpgradeBegan, 2, noting("next"));
    screen.wait(2s);
    EXPECT_EQ(log, QStringList({"first hidden", "next in time"}));
    screen.wait(1s);
    screen.tap(*button);
    EXPECT_EQ(log.back(), "tapped");
    EXPECT_EQ(page->subviews().size(), 1u);
}

TEST_F(Loading, DoesNotFlashWhenTheAnswerComesAtOnce)
{
    const auto before = screen.picture(1);
    ZuvoLoadingView::showInView(*page);
    screen.wait(150ms);
    ZuvoLoadingView::hideInView(*page);
    screen.wait(100ms);
    EXPECT_EQ(screen.picture(1), before);
}

TEST_F(Loading, EndsByItselfAndWithItsHost)
{
    ZuvoLoadingView::showInView(*page);
    screen.wait(15s + 300ms);
    EXPECT_TRUE(page->subviews().empty());
    ZuvoLoadingView::showInView(*page, ZuvoLoadingView::WasReset, 0, noting("reset"));
    screen.wait(29s);
    screen.save("loading-done");
    EXPECT_TRUE(log.isEmpty());
    screen.wait(1s);
    EXPECT_EQ(log, QStringList("reset in time"));

    ZuvoLoadingView::showInView(*page, ZuvoLoadingView::Loading, 1, noting("lost"));
    page->removeFromSuperview();
    page.reset();
    screen.wait(5s);
    EXPECT_EQ(log.size(), 1);
}

TEST_F(Loading, AWaitIsSaidToBeOverOnlyWhenItsTimeRunsOut)
{
    const auto listening = platform::observe(
        toastShown, [this](const platform::Notice& toast) { log << std::any_cast<QString>(toast.object); });
    coverWhileWaiting(*page, {.seconds = 5, .timeOut = "answered"});
    screen.wait(4s);
    ZuvoLoadingView::hideInView(*page);
    coverWhileWaiting(*page, {.seconds = 60, .timeOut = "late", .type = ZuvoLoadingView::Cleaning});
    screen.wait(59s);
    EXPECT_TRUE(log.isEmpty() && screen.find("清理中，请稍后..."));
    screen.wait(2s);
    EXPECT_EQ(log, QStringList("late"));
    EXPECT_TRUE(page->subviews().empty());

    coverWhileWaiting(*page, {.seconds = 5, .timeOut = "seen", .saysOnlyWhileSeen = true});
    screen.wait(5s);
    page->removeFromSuperview();
    coverWhileWaiting(*page, {.seconds = 5, .timeOut = "unseen", .saysOnlyWhileSeen = true});
    screen.wait(5s);
    coverWhileWaiting(*page, {.seconds = 5, .timeOut = "elsewhere"});
    screen.wait(5s);
    EXPECT_EQ(log, QStringList({"late", "seen", "elsewhere"}));
}
