#include "ui/widgets/autodialog.h"
#include "support/screen.h"

#include <gtest/gtest.h>

using namespace ui;
using namespace std::chrono_literals;

namespace {

struct AutoDialog : testing::Test {
    // Settles once it has slid in, in the order that is asked for.
    void show(bool addFirst = true)
    {
        if (addFirst)
            screen.window().addSubview(dialog);
        dialog->loadUiConfig();
        if (!addFirst)
            screen.window().addSubview(dialog);
        screen.wait(1s);
    }
    auto noting(const QString& what)
    {
        return [this, what] { log << what + (dialog->superview() ? " too early" : ""); };
    }

    Screen screen;
    std::shared_ptr<ZuvoAutoDialog> dialog = std::make_shared<ZuvoAutoDialog>();
    QStringList log;
};

const std::vector<ZuvoAutoDialog::Hub> hubs{{"A1", "客厅的主机"}, {"B2", "书房的主机"}};

}  // namespace

TEST_F(AutoDialog, AnswersAMessageWhenItIsGone)
{
    dialog->whichBgAction(ZuvoAutoDialog::Message);
    dialog->setBackWarningTitle("您还没有保存，确定放弃当前的设置吗？");
    dialog->setLeftButtonTitle("取消", Qt::black);
    dialog->setRightButtonTitle("放弃", QColor(0x00, 0xb6, 0xff));
    dialog->setReturnLeftBtnAction(noting("left"));
    dialog->setReturnRightBtnAction(noting("right"));
    show();
    screen.save("autodialog-message");
    screen.tap(QPointF(160, 100));
    screen.wait(1s);
    EXPECT_TRUE(dialog->superview());
    screen.tap(QPointF(240, 540));
    screen.tap(QPointF(80, 540));
    EXPECT_TRUE(log.isEmpty());
    screen.wait(1s);
    EXPECT_EQ(log, QStringList("right"));
}

TEST_F(AutoDialog, LetsAHubBeChosen)
{
    dialog->showMyZuvo(hubs, [this](const QString& gwId) { noting(gwId)(); });
    show(false);
    const QPointF first(100, 568 - 50 - 70), second(300, 568 - 50 - 20), sure(240, 540);
    screen.tap(first);
    screen.tap(first);
    screen.tap(sure);
    screen.wait(1s);
    EXPECT_TRUE(dialog->superview()) << "nothing is chosen";
    screen.tap(first);
    screen.tap(second);
    screen.wait(3s);
    screen.save("autodialog-hubs");
    screen.tap(sure);
    screen.wait(1s);
    EXPECT_EQ(log, QStringList("B2"));
}

TEST_F(AutoDialog, SaysWhenThereIsNoHub)
{
    dialog->showMyZuvo({}, [this](const QString&) { log << "chosen"; });
    show();
    screen.save("autodialog-none");
    screen.tap(QPointF(160, 540));
    screen.wait(1s);
    EXPECT_EQ(dialog->superview(), nullptr);
    EXPECT_TRUE(log.isEmpty());
}

TEST(HubRow, ShowsTheHubAndPassesEveryTapOn)
{
    Screen screen;
    auto row = std::make_shared<ZuvoAutoDialogTableViewCell>();
    row->setFrame(0, 100, 320, 45);
    screen.window().addSubview(row);
    EXPECT_EQ(row->veName().text(), "主机");
    EXPECT_EQ(row->veName().frame(), QRectF(25, 0, 220, 45));
    EXPECT_EQ(row->selectedImg().frame(), QRectF(290, 13, 17, 17));
    std::vector<qint64> taps;
    row->setRow(3);
    row->setSelectedAction([&](qint64 index) { taps.push_back(index); });
    screen.tap(row->veName());
    screen.tap(row->selectedImg());
    EXPECT_EQ(taps, (std::vector<qint64>{3, 3}));
}
