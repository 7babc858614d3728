#include "ui/widgets/loadingview.h"
#include "platform/notifications.h"
#include "support/screen.h"
#include "ui/kit/button.h"
#include "ui/kit/toast.h"
#include "ui/widgets/topbar.h"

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

    const Waiting waiting(*page, {.patience = 1s});
    screen.wait(900ms);
    EXPECT_EQ(screen.picture(1), before);
    screen.wait(300ms);
    EXPECT_NE(screen.picture(1), before);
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

TEST_F(Loading, LeavesTheHostsTopBarFree)
{
    const auto bar = page->add<TopBar>(QRectF(0, 0, 320, TopBar::high));
    const auto button = page->add<Button>(QRectF(0, 100, 320, 44));
    bar->leftButton().on(Event::UpInside, page.get(), [&] { log << "back"; });
    button->on(Event::UpInside, page.get(), [&] { log << "tapped"; });
    const Waiting waiting(*page);
    screen.wait(1s);
    screen.tap(*button);
    screen.tap(bar->leftButton());
    EXPECT_EQ(log, QStringList("back"));
}

TEST_F(Loading, AWaitIsSaidToBeOverOnlyWhenItsTimeRunsOut)
{
    const auto listening = platform::observe(
        toastShown, [this](const platform::Notice& toast) { log << std::any_cast<QString>(toast.object); });
    {
        const Waiting waiting(*page, {.seconds = 5, .timeOut = "answered"});
        screen.wait(4s);
    }
    const Waiting late(
        *page, {.seconds = 60, .timeOut = "late", .type = ZuvoLoadingView::Cleaning, .timedOut = [this] {
                    log << "called";
                }});
    screen.wait(59s);
    EXPECT_TRUE(log.isEmpty() && screen.find("清理中，请稍后..."));
    screen.wait(2s);
    EXPECT_EQ(log, QStringList({"late", "called"}));
    EXPECT_TRUE(page->subviews().empty());

    log.clear();
    const Waiting seen(*page, {.seconds = 5, .timeOut = "seen", .saysOnlyWhileSeen = true});
    screen.wait(5s);
    page->removeFromSuperview();
    const Waiting unseen(*page, {.seconds = 5, .timeOut = "unseen", .saysOnlyWhileSeen = true});
    screen.wait(5s);
    const Waiting elsewhere(*page, {.seconds = 5, .timeOut = "elsewhere"});
    screen.wait(5s);
    EXPECT_EQ(log, QStringList({"seen", "elsewhere"}));
}

TEST_F(Loading, StandsUntilTheLastRequestIsAnsweredOrDropped)
{
    const auto isCovered = [this] {
        screen.wait(300ms);
        return !page->subviews().empty();
    };
    SingleWait saving;
    EXPECT_FALSE(saving.isUnderWay());
    const auto send = [&](const WaitForm& form) {
        return std::function<void(int)>(saving.begin(*page, form).until([&](int answer) {
            log << QString::number(answer) + (saving.isUnderWay() ? "!" : "");
        }));
    };
    auto first = send({.seconds = 60, .type = ZuvoLoadingView::Upgrading});
    auto second = send({.seconds = 10});
    EXPECT_TRUE(screen.find("加载中，请稍后...") && !screen.find("升级中，请稍后..."));
    const auto copy = second;
    second(2);
    EXPECT_TRUE(isCovered() && screen.find("升级中，请稍后..."));
    first = nullptr;  // never answered
    EXPECT_FALSE(isCovered());
    EXPECT_EQ(log, QStringList("2"));

    auto third = send({.seconds = 1});
    screen.wait(2s);
    EXPECT_TRUE(!isCovered() && saving.isUnderWay());
    auto fourth = send({.seconds = 30});
    third(3);  // takes nobody else's overlay
    EXPECT_TRUE(isCovered());
    page->removeFromSuperview();
    page.reset();
    fourth(4);
    EXPECT_FALSE(saving.isUnderWay());
    EXPECT_EQ(log, QStringList({"2", "3!", "4"}));
}
