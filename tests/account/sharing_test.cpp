#include "account/sharesheets.h"
#include "support/screen.h"
#include "ui/pages/jjnavigationcontroller.h"

#include <gtest/gtest.h>

using namespace account;
using namespace std::chrono_literals;

namespace {

QStringList sent;

struct Page : ui::Controller, ShareListener {
    void shareEnded(ShareTarget target, bool sent) override { ended = sent ? int(target) : -1; }
    int ended = -2;
};

struct Clients : ShareClient {
    bool hasWeixin() const override { return weixin; }
    bool hasQQ() const override { return true; }
    void send(const QByteArray& png, const QString& title, ShareTarget target) override
    {
        sent << QStringLiteral("%1 %2 %3").arg(title).arg(int(target)).arg(QImage::fromData(png).width() > 0);
        shareEnded(target, true);
    }
    static inline bool weixin = true;
};

}  // namespace

TEST(Sharing, SendsAPictureWhereTheUserWantsIt)
{
    Screen screen;
    setShareClient(std::make_unique<Clients>());
    sent.clear();
    auto& stack = ui::JJNavigationController::sharedInstance();
    const auto page = std::make_shared<Page>();
    screen.window().setRootController(ui::JJNavigationController::shared());
    stack.setViewControllers({page});
    const auto choose = [&](QPointF place) {
        SHActionView::presentInViewController(nullptr, "用电", plainImage(Qt::red));
        screen.wait(1s);
        screen.save("share");
        screen.tap(place);
        screen.wait(1s);
    };
    const auto views = screen.window().subviews().size();
    choose({40, 500});
    choose({200, 500});
    choose({160, 100});  // beside the sheet
    EXPECT_EQ(screen.window().subviews().size(), views);
    Clients::weixin = false;
    choose({40, 500});  // a notice instead
    EXPECT_EQ(sent, QStringList({"用电 0 1", "用电 2 1"}));
    EXPECT_EQ(page->ended, int(ShareTarget::QQFriend));
    setShareClient(nullptr);
    stack.setViewControllers({std::make_shared<ui::Controller>()});
}

TEST(Sharing, CardHidesByATapAboveIt)
{
    Screen screen;
    auto card = screen.window().add<SharePopView>(QRectF(0, 0, 320, 568));
    int weixin = 0;
    card->weixin().on(ui::Event::UpInside, card.get(), [&] { ++weixin; });
    screen.save("share card");
    screen.tap(card->weixin());
    EXPECT_EQ(weixin, 1);
    EXPECT_FALSE(card->isHidden());
    screen.tap(QPointF(160, 200));
    EXPECT_TRUE(card->isHidden());
}
