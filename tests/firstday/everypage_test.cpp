#include "app/tiles.h"
#include "home/datacache.h"
#include "support/application.h"
#include "ui/kit/tablecell.h"
#include "ui/pages/jjnavigationcontroller.h"
#include "ui/widgets/loadingview.h"

namespace {

class FurnishedHome : public ApplicationTest {
protected:
    // The page that a tap has opened ends its loading, has nothing to complain of, and says this.
    void expectPageWith(const QString& text)
    {
        ASSERT_EQ(stack().viewControllers().size(), 2u);
        for (int step = 0; step < 2; ++step) {  // a page reads in steps: a status, then the values
            settle();
            wait(1s);
        }
        EXPECT_TRUE(sees([&] { return all<ui::ZuvoLoadingView>().isEmpty(); }));
        if (shows("知道了"))
            tap("知道了");
        EXPECT_TRUE(reads(text));
        EXPECT_EQ(toasts().join('|').toStdString(), "");
    }
    void expectWayBack()
    {
        const auto closed = page().weak_from_this();
        tapBack();
        ASSERT_EQ(pageName(), "KRMainVC");
        EXPECT_TRUE(sees([&] { return closed.expired(); }));
    }
};

TEST_F(FurnishedHome, EveryTileLeadsToItsDevice)
{
    startAtHome();
    const auto devices = home::KRDataCache::sharedInstance().endpoint_all();
    ASSERT_GT(devices.size(), 30);
    for (int index = 0; index < devices.size(); ++index) {
        const auto& device = *devices[index];
        SCOPED_TRACE(device.alias().toStdString());
        auto& grid = *all<ui::GridView>().last();
        const double top = index / 3 * app::DeviceTile::size.height();
        grid.setContentOffset({0, std::min(top, grid.maximumOffset().y())});
        ASSERT_NO_FATAL_FAILURE(tap(device.alias()));
        ASSERT_NO_FATAL_FAILURE(expectPageWith(device.alias()));
        picture("tile " + device.alias());
        ASSERT_NO_FATAL_FAILURE(expectWayBack());
    }
}

TEST_F(FurnishedHome, EveryRowOfMineLeadsToItsPage)
{
    const std::pair<QString, QString> rows[] = {{"我的设备", "客厅主机"},   {"智慧联动", "开门亮灯"},
                                                {"情景模式", "回家"},       {"我的订单", "订单编号"},
                                                {"我的服务", "自定义联动"}, {"设置", "退出登录"}};
    startAtHome();
    tap("我的");
    EXPECT_EQ(all<ui::TableViewCell>().size(), std::ssize(rows));
    for (const auto& [row, text] : rows) {
        SCOPED_TRACE(row.toStdString());
        tap(row);
        ASSERT_NO_FATAL_FAILURE(expectPageWith(text));
        ASSERT_NO_FATAL_FAILURE(expectWayBack());
    }
}

}  // namespace
