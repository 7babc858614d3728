// Looking at the mall's goods: how soon a page has its pictures, and what the application holds in the end.
#include "benches/athome.h"
#include "benches/memory.h"
#include "benches/report.h"
#include "benches/setup.h"
#include "mall/goodsinfovc.h"
#include "platform/files.h"
#include "ui/kit/imageview.h"
#include "ui/pages/jjnavigationcontroller.h"

#include <QDir>

#include <map>
#include <ranges>

namespace {

using namespace std::chrono_literals;

QStringList allGoods()
{
    QStringList ids;
    cloud::ZuvoUserSDK::sharedUserSDK().goods_list({1, 100}, [&](const cloud::Answer& answer) {
        for (const QJsonValue goods : answer.json["result"]["list_goods"].toArray())
            ids += goods["id"].toString();
    });
    bench::runUntil([&] { return !ids.isEmpty(); });
    return ids;
}

std::vector<ui::Image> picturesIn(const ui::View& view)
{
    std::vector<ui::Image> pictures;
    if (const auto* own = dynamic_cast<const ui::ImageView*>(&view))
        pictures.push_back(own->image());
    for (const auto& child : view.subviews())
        std::ranges::copy(picturesIn(*child), std::back_inserter(pictures));
    return pictures;
}

bool isPlaceholder(const ui::Image& picture)
{
    static const ui::Image all[] = {ui::Image::named("F【服务购买】占位符1.png"),
                                    ui::Image::named("F【服务购买】占位符2.png"),
                                    ui::Image::named("F【服务购买】占位符22.png")};
    return std::ranges::find(all, picture) != std::end(all);
}

// From the page's opening until all its pictures are there. Then it is looked at down to its end, and left.
double lookAt(const QString& goods)
{
    auto& stack = ui::JJNavigationController::sharedInstance();
    const auto page = std::make_shared<mall::KRGoodsInfoVC>(goods);
    const auto time = bench::medianTime(1, [&] {
        stack.push(page, false);
        const auto bare = picturesIn(*page->view()).size();  // what isn't of the goods
        bench::runUntil([&] {
            const auto pictures = picturesIn(*page->view());
            return pictures.size() > bare && std::ranges::none_of(pictures, isPlaceholder);
        });
    });
    auto& content = page->infoView();
    for (double y = 0; y < content.maximumOffset().y(); y += 60) {
        content.setContentOffset({0, y});
        bench::runFor(20ms);
    }
    stack.popToMain(false);
    return time.number;
}

}  // namespace

int main(int argc, char** argv)
{
    bench::SetUp setUp(argc, argv);
    bench::startAtHome();
    std::map<QString, double> times;  // the best of each, since other programs only ever make it slower
    const auto goods = allGoods();
    for (int round = 0; round < 5; ++round) {
        // All goods are more than the memory keeps, so every picture comes from the cloud anew.
        QDir(platform::documentsFolder() + "/cache/pictures").removeRecursively();
        for (const auto& id : goods) {
            const double time = lookAt(id);
            times[id] = round == 0 ? time : std::min(times[id], time);
        }
    }
    const auto slowest = std::ranges::max(times | std::views::values);
    bench::reportAtMost("all pictures of a goods page, the slowest of " + std::to_string(times.size()),
                        {slowest, "ms"}, 100);
    bench::reportAtMost("memory after five rounds through all goods",
                        {bench::memoryOf(QCoreApplication::applicationPid(), "Rss"), "MiB"}, 160);
}
