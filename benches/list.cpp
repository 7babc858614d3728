#include "benches/report.h"
#include "ui/kit/font.h"
#include "ui/kit/tableview.h"
#include "ui/kit/window.h"

#include <QApplication>

using namespace ui;

namespace {

struct List : platform::Owner, TableDataSource, TableDelegate {
    Image picture = Image(
        [] {
            QImage pixels(88, 88, QImage::Format_ARGB32_Premultiplied);
            pixels.fill(QColor(0, 0xaa, 0xee));
            return pixels;
        }(),
        2);
    int made = 0;

    int numberOfRowsInSection(TableView&, int) override { return 1000; }
    std::shared_ptr<TableViewCell> cellForRow(TableView& table, const IndexPath& path) override
    {
        auto cell = table.dequeueReusableCell("row");
        if (!cell) {
            ++made;
            cell = std::make_shared<TableViewCell>(TableViewCell::Style::Subtitle, "row");
            cell->imageView().setImage(picture);
            cell->setAccessoryType(TableViewCell::Accessory::Disclosure);
        }
        cell->textLabel().setText(QStringLiteral("客厅的设备 %1").arg(path.row));
        cell->detailTextLabel().setText(QStringLiteral("在线 · 第%1号").arg(path.row % 7));
        return cell;
    }
    double heightForRow(TableView&, const IndexPath&) override { return 60; }
};

}  // namespace

// One picture of a list of 1,000 rows while it is scrolled, at twice the points.
int main(int argc, char** argv)
{
    QApplication application(argc, argv);
    auto window = std::make_shared<Window>();
    window->makeKeyAndVisible();
    List list;
    auto table = window->add<TableView>(window->bounds());
    table->setDataSource(&list);
    table->setDelegate(&list);
    QImage image(640, 1136, QImage::Format_RGB32);
    const auto paint = [&](auto&& draw) {
        QPainter painter(&image);
        painter.scale(2, 2);
        draw(painter);
    };
    double y = 0;
    const auto ours = bench::medianTime(501, [&] {
        table->setContentOffset(QPointF(0, y += 7));
        paint([&](QPainter& painter) { window->render(painter); });
    });
    // The same drawn by hand, with nothing kept from one picture to the next.
    y = 0;
    const auto plain = bench::medianTime(501, [&] {
        paint([&](QPainter& painter) {
            painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
            painter.fillRect(QRectF(0, 0, 320, 568), Qt::white);
            y += 7;
            for (int row = int(y / 60); row * 60 - y < 568; ++row) {
                const double top = row * 60 - y;
                list.picture.draw(painter, QRectF(15, top + 8, 44, 44));
                painter.setFont(font(16));
                painter.drawText(QRectF(74, top + 8, 210, 24), QStringLiteral("客厅的设备 %1").arg(row));
                painter.setFont(font(12));
                painter.drawText(QRectF(74, top + 34, 210, 18), QStringLiteral("在线 · 第%1号").arg(row % 7));
                painter.fillRect(QRectF(15, top + 59.5, 305, 0.5), Qt::gray);
            }
        });
    });
    bench::report("a picture of a scrolled list of 1,000 rows", ours, "the same drawn by hand", plain);
    bench::report("row views made for it", {double(list.made), ""}, "rows that fit the screen, and two",
                  {std::ceil(568 / 60.0) + 2, ""}, bench::Limit{.most = 1});
}
