#include "ui/widgets/alerts.h"
#include "support/screen.h"
#include "ui/kit/gesture.h"
#include "ui/widgets/autodialog.h"
#include "ui/widgets/prompts.h"

#include <gtest/gtest.h>

using namespace ui;
using namespace std::chrono_literals;

namespace {

const QPointF besidePanel(160, 100);

struct Alerts : testing::Test {
    Alerts() { page->setBackgroundColor(QColor(0xf2, 0xf4, 0xf6)); }

    template <class Sheet>
    std::shared_ptr<Sheet> make()
    {
        return std::make_shared<Sheet>();
    }
    auto noting(const QString& what)
    {
        return [this, what] { log << what; };
    }

    Screen screen;
    std::shared_ptr<View> page = screen.window().add<View>(QRectF(0, 0, 320, 568));
    QStringList log;
};

}  // namespace

TEST_F(Alerts, SlideInAndOutAndAnswerOnce)
{
    auto alert = make<ZuvoAlertView>();
    alert->titleMessage().setText("是否删除该设备？");
    alert->subTitleMessage().setText("删除后需要重新添加");
    alert->showInView(*page, noting("cancel"), noting("sure"));
    EXPECT_EQ(page->subviews().back(), alert);
    EXPECT_EQ(alert->shownAlpha(), 0);
    EXPECT_NEAR(alert->shownTransform().m11(), 1.06, 1e-9);
    EXPECT_EQ(alert->popUpBgView().shownCenter().y(), 568 + 70);
    screen.wait(200ms);
    EXPECT_EQ(alert->shownAlpha(), 1);
    EXPECT_TRUE(alert->shownTransform().isIdentity());
    EXPECT_EQ(alert->popUpBgView().frame(), QRectF(0, 428, 320, 140));
    screen.save("alertview");

    screen.wait(300ms);             // it takes no touch sooner
    screen.tap(QPointF(160, 440));  // on the panel itself
    EXPECT_TRUE(log.isEmpty());
    const QPointF sure(240, 548);
    screen.tap(sure);
    EXPECT_EQ(log, QStringList("sure")) << "at once, while it closes";
    EXPECT_EQ(alert->shownAlpha(), 1) << "it waits a moment";
    screen.tap(sure);
    screen.tap(besidePanel);
    alert->closeView();
    screen.wait(280ms);
    EXPECT_EQ(alert->superview(), nullptr);
    EXPECT_EQ(log, QStringList("sure"));
}

// Whatever slides or fades in takes touches at its final place, where a double tap's second half may land.
TEST_F(Alerts, OfAllKindsLoseTheSecondHalfOfADoubleTap)
{
    const std::function<void()> openers[] = {
        [&] { make<ZuvoAlertView>()->showInView(*page, noting("no"), noting("yes")); },
        [&] {
            const auto card = screen.window().add<ZuvoAutoDialog>();
            card->whichBgAction(ZuvoAutoDialog::Message);
            card->setBackWarningTitle("是否放弃该预约的设置？");
            card->setReturnRightBtnAction(noting("yes"));
            card->loadUiConfig();
        },
        [&] { make<ZuvoDialog>()->showInView(noting("no"), [&](const QString&) { log << "yes"; }); }};
    const QPointF sure[] = {{240, 548}, {240, 543}, {230, 284}};
    std::function<void()> open;
    page->recognise<TapGesture>([&](Gesture&) { open(); });
    for (int kind = 0; kind < 3; ++kind) {
        SCOPED_TRACE(kind);
        open = openers[kind];
        log.clear();
        screen.tap(sure[kind]);
        screen.wait(400ms);
        screen.tap(sure[kind]);
        screen.wait(1s);
        EXPECT_TRUE(log.isEmpty());
        screen.tap(sure[kind]);
        screen.wait(1s);
        EXPECT_EQ(log, QStringList("yes"));
    }
}

TEST_F(Alerts, FindTheKeyboardGoneAndStayAtTheLowerEdge)
{
    auto field = page->add<TextField>(QRectF(20, 100, 280, 40));
    field->becomeFirstResponder();
    auto alert = make<ZuvoAlertView>();
    alert->showInView(screen.window());
    EXPECT_FALSE(field->isEditing()) << "its keyboard would cover the question";
    screen.wait(1s);
    screen.window().setFrame(0, 0, 320, 700);
    screen.window().layoutIfNeeded();
    EXPECT_EQ(alert->popUpBgView().frame(), QRectF(0, 560, 320, 140));
}

TEST_F(Alerts, ClosingAQuestionCancelsItUnlessItIsModal)
{
    const std::pair<const char*, std::function<void(ZuvoAlertView&)>> ways[] = {
        {"button", [&](auto& alert) { screen.tap(alert.cancelButton()); }},
        {"close button", [&](auto& alert) { screen.tap(alert.closeButton()); }},
        {"beside", [&](auto&) { screen.tap(besidePanel); }},
        {"code", [&](auto& alert) { alert.closeView(); }}};
    for (const auto& [name, close] : ways) {
        log.clear();
        auto alert = make<ZuvoAlertView>();
        alert->showInView(*page, noting("cancel"), noting("sure"));
        screen.wait(1s);
        close(*alert);
        EXPECT_EQ(log, QStringList("cancel")) << name;
        screen.wait(1s);
        EXPECT_EQ(alert->superview(), nullptr) << name;
    }

    auto alert = make<ZuvoAlertView>();
    alert->setIsModal(true);
    alert->showInView(*page, noting("cancel"), noting("sure"));
    screen.wait(1s);
    log.clear();
    screen.tap(besidePanel);
    screen.tap(QPointF(300, 448));  // where the close button was
    EXPECT_TRUE(log.isEmpty());
    alert->setIsModal(false);
    EXPECT_TRUE(alert->closeButton().isHidden());
    screen.tap(besidePanel);
    EXPECT_EQ(log, QStringList("cancel"));
}

TEST_F(Alerts, GrowWithTheirMessage)
{
    const QString message = QString("升级过程中请不要断开主机的电源，也不要关闭手机的无线网络。").repeated(2);
    auto alert = make<ZuvoAlertView>();
    alert->titleMessage().setText("发现新的固件版本");
    alert->showInView(*page);
    screen.wait(1s);
    alert->subMutiMessage().setText(message);
    alert->adjustHeight();
    const double text = alert->subMutiMessage().heightIn(280);
    EXPECT_GT(text, 50);
    EXPECT_EQ(alert->popUpBgView().frame(), QRectF(0, 568 - 120 - text, 320, text + 120));
    screen.save("alertview-message");
    alert->subMutiMessage().setText(message.repeated(10));
    alert->adjustHeight();
    EXPECT_EQ(alert->popUpBgView().height(), 320);
    EXPECT_TRUE(alert->subMutiMessage().isScrollEnabled());
    alert->closeView();
    screen.wait(1s);

    auto single = make<ZuvoSingleAlertView>();
    single->subMutiMessage().setText("一氧化碳浓度过高，请立即开窗通风！");
    single->showInView(*page, noting("sure"));
    screen.wait(1s);
    EXPECT_EQ(single->popUpBgView().height(), 120);
    screen.save("alertview-single");
    screen.tap(besidePanel);
    EXPECT_TRUE(log.isEmpty());
    screen.tap(single->sureButton());
    EXPECT_EQ(log, QStringList("sure"));
}

TEST_F(Alerts, AWaitMayGoOnInTheBackground)
{
    auto wait = make<ZuvoBgAlertView>();
    wait->subTitleMessage().setText("正在恢复出厂设置，请稍候...");
    wait->showInView(*page, noting("background"));
    screen.wait(1s);
    EXPECT_EQ(wait->popUpBgView().frame(), QRectF(0, 448, 320, 120));
    EXPECT_EQ(wait->subTitleMessage().frame(), QRectF(60, 30, 230, 30));
    screen.save("waitnotice");
    screen.tap(besidePanel);
    screen.wait(1s);
    EXPECT_TRUE(log.isEmpty());
    EXPECT_EQ(wait->superview(), nullptr);

    wait = make<ZuvoBgAlertView>();
    wait->subMutiMessage().setText(QString("正在恢复出厂设置，请稍候。").repeated(40));
    wait->showInView(*page, noting("background"));
    wait->adjustHeight();
    EXPECT_EQ(wait->popUpBgView().height(), 320);
    EXPECT_TRUE(wait->subMutiMessage().isScrollEnabled());
    screen.wait(1s);
    screen.save("waitnotice-long");
    screen.tap(wait->sureButton());
    EXPECT_EQ(log, QStringList("background"));
    EXPECT_TRUE(wait->tipImageView().shownTransform().isIdentity());
}
