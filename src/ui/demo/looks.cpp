// Texts, pictures and charts.
#include "ui/demo/examples.h"
#include "ui/kit/activity.h"
#include "ui/kit/colors.h"
#include "ui/kit/font.h"
#include "ui/kit/imageview.h"
#include "ui/kit/look.h"
#include "ui/kit/plot.h"
#include "ui/kit/ring.h"

namespace demo {
namespace {

// A small landscape in which stretching and cutting are easy to see.
class Landscape : public ui::Drawing {
public:
    QSizeF size() const override { return QSizeF(80, 50); }
    void draw(QPainter& painter, const QRectF& rect) const override
    {
        // Paired with restore() at the end, so the shift and scale do not reach whatever is drawn
        // next.
        painter.save();
        painter.translate(rect.topLeft());
        // Lets the shapes below use fixed coordinates of 80 by 50 for any rectangle. In one of 160
        // by 50 the factors are 2 and 1, and the round sun becomes an ellipse 32 wide and 16 high.
        painter.scale(rect.width() / 80, rect.height() / 50);
        painter.setPen(Qt::NoPen);
        painter.fillRect(QRectF(0, 0, 80, 50), ui::rgb(0xBFE6F8));
        painter.setBrush(ui::look::yellow);
        painter.drawEllipse(QPointF(60, 14), 8, 8);
        painter.setBrush(ui::rgb(0x7CC47F));
        painter.drawPolygon(QPolygonF{{0, 50}, {0, 36}, {22, 18}, {52, 50}});
        painter.setBrush(ui::rgb(0x4E9F5B));
        painter.drawPolygon(QPolygonF{{30, 50}, {58, 28}, {80, 42}, {80, 50}});
        painter.restore();
    }
};

// A speech bubble whose corners must stay round however far it is stretched.
class Bubble : public ui::Drawing {
public:
    QSizeF size() const override { return QSizeF(30, 30); }
    void draw(QPainter& painter, const QRectF& rect) const override
    {
        painter.setPen(QPen(ui::look::blue, 2));
        painter.setBrush(ui::look::paleBlue);
        // The pen is 2 wide and centred on the outline, so moving in by 1 keeps the whole stroke
        // inside the rectangle.
        painter.drawRoundedRect(rect.adjusted(1, 1, -1, -1), 12, 12);
    }
};

// Gives a label of full width with the usual font and colour; callers then override what their
// sample is about.
std::shared_ptr<ui::Label> text(Examples& page, const QString& words, double height = 24)
{
    auto label = page.block(std::make_shared<ui::Label>(QRectF(0, 0, 0, height), words));
    label->setFont(ui::font(15));
    label->setTextColor(ui::look::text);
    return label;
}

}  // namespace

void texts(Examples& page)
{
    page.heading("字号与字重");
    text(page, "十二号：客厅的灯已打开")->setFont(ui::font(12));
    text(page, "十七号：客厅的灯已打开")->setFont(ui::font(17));
    text(page, "粗体：客厅的灯已打开")->setFont(ui::boldFont(17));

    page.heading("对齐");
    text(page, "靠左")->setAlignment(Qt::AlignLeft);
    text(page, "居中")->setAlignment(Qt::AlignCenter);
    text(page, "靠右")->setAlignment(Qt::AlignRight);

    page.heading("放不下时：截断、截中间、缩小、换行");
    const QString longText = "卧室空调将在今晚十一点自动关闭，明早七点再次打开，温度二十六度。";
    text(page, longText);
    text(page, longText)->setLineBreak(ui::LineBreak::Middle);
    text(page, longText)->setShrinksToFit(0.5);
    // Given 60 instead of 24 in height, to leave room for the wrapped lines.
    auto lines = text(page, longText, 60);
    lines->setNumberOfLines(0);
    lines->setLineSpacing(4);

    page.heading("部分着色、删除线");
    auto parts = text(page, "温度 26 度，原价 99 元，查看详情");
    // The numbers are start and length in this very text, counted from 0: 3, 2 is "26", 8, 7 is
    // "原价 99 元" and 16, 4 is "查看详情". Changing the words means counting again.
    parts->setTextColor(ui::look::orange, 3, 2);
    parts->setFont(ui::boldFont(20), 3, 2);
    parts->setStruck(8, 7);
    parts->setTextColor(ui::look::blue, 16, 4);
}

void pictures(Examples& page)
{
    const ui::Image landscape(std::make_shared<Landscape>());
    // The place has other proportions than the picture, 130 by 60 against 80 by 50, so that the
    // modes differ. A scale of 1.2 shows all of it at 96 by 60; covering the place takes 1.625 and
    // makes it 81.25 high, and clipping cuts off the rest.
    const auto show = [&](const QString& name, ui::ContentMode mode) {
        auto view = std::make_shared<ui::ImageView>(QRectF(0, 0, 130, 60), landscape);
        view->setContentMode(mode);
        view->setClipsToBounds(true);
        view->setBorder(1, ui::look::line);
        page.line(name, view);
    };
    page.heading("同一张图片在同样大小的位置");
    show("拉伸", ui::ContentMode::Stretch);
    show("适应", ui::ContentMode::Fit);
    show("填充", ui::ContentMode::Fill);
    show("居中", ui::ContentMode::Center);

    page.heading("只拉伸中间");
    // Margins of 14 hold the whole corner, which is 1 of inset and 12 of radius, and leave a
    // middle of 2 out of 30 to be stretched.
    const auto bubble = ui::Image(std::make_shared<Bubble>()).stretchable(QMarginsF(14, 14, 14, 14));
    page.block(std::make_shared<ui::ImageView>(QRectF(0, 0, 0, 44), bubble));

    page.heading("平铺、圆角、遮罩、半透明");
    // The four samples are placed by hand, 66 wide at steps of 75, so they need 291 of the row's
    // width.
    auto row = page.block(std::make_shared<ui::View>(QRectF(0, 0, 0, 70)));
    auto tiled = row->add<ui::View>(QRectF(0, 0, 66, 66));
    tiled->setBackgroundPattern(landscape);
    auto round = row->add<ui::ImageView>(QRectF(75, 0, 66, 66), landscape);
    round->setContentMode(ui::ContentMode::Fill);
    round->setClipsToBounds(true);
    // Half of 66, which turns the square into a circle.
    round->setCornerRadius(33);
    round->setBorder(2, ui::look::blue);
    auto masked = row->add<ui::ImageView>(QRectF(150, 0, 66, 66), landscape);
    QPainterPath diamond;
    // Given in the view's own coordinates; the first point is repeated to close the outline.
    diamond.addPolygon(QPolygonF{{33, 0}, {66, 33}, {33, 66}, {0, 33}, {33, 0}});
    masked->setMask(diamond);
    row->add<ui::ImageView>(QRectF(225, 0, 66, 66), landscape)->setAlpha(0.4);
}

void icons(Examples& page)
{
    const std::pair<const char*, QStringList> groups[] = {
        {"顶栏",
         {"按钮返回", "更多按钮", "标题栏添加按钮", "K【凯普乐插座】按钮分享", "F【服务购买】按钮筛选"}},
        {"标签栏，上下两种状态", {"home", "mall", "mine", "", "", "home_h", "mall_h", "mine_h"}},
        {"设备，在线与离线",
         {"device_type_10040000_1", "device_type_10050000_1", "device_type_10090000_1",
          "device_type_10070000_1", "device_type_100000008_1", "device_type_10040000_0",
          "device_type_10050000_0", "device_type_10090000_0", "device_type_10070000_0",
          "device_type_100000008_0"}},
        {"情景模式",
         {"zuvo_main_interface_home_small", "zuvo_main_interface_leave_small",
          "zuvo_main_interface_travel_small", "zuvo_main_interface_sleep_small",
          "zuvo_main_interface_getup_small"}},
    };
    constexpr int across = 5;
    constexpr double cell = 58;
    for (const auto& [name, pictures] : groups) {
        page.heading(name);
        // Rounds up, so a last row that is not full still gets its height: 8 pictures make (8 + 4)
        // / 5 = 2 rows, 5 make 1.
        const auto lines = (pictures.size() + across - 1) / across;
        auto grid = page.block(std::make_shared<ui::View>(QRectF(0, 0, across * cell, double(lines) * cell)));
        for (int i = 0; i < int(pictures.size()); ++i) {
            // The remainder and the whole-number division are done before the multiplication by
            // cell: picture 7 is in column 2 of row 1, at 116, 58.
            const QRectF place(i % across * cell, i / across * cell, cell, cell);
            grid->add<ui::ImageView>(place, ui::Image::named(pictures[i]))
                ->setContentMode(ui::ContentMode::Center);
        }
    }
}

void charts(Examples& page)
{
    page.heading("一周用电");
    auto plot = page.block(std::make_shared<ui::CurvePlot>(QRectF(0, 0, 0, 120)));
    plot->setValues({3.2, 4.1, 2.4, 5.6, 4.8, 6.3, 3.9});
    plot->setLineColor(ui::look::blue);

    page.heading("进度环");
    // The width is given, so block() centres the ring instead of stretching it across the page.
    auto ring = page.block(std::make_shared<ui::ProgressRing>(QRectF(0, 0, 90, 90)));
    ring->setProgress(0.65);
    // The ring itself holds the current value, so nothing else needs counting: 0.65 goes to 0.9,
    // and anything above 0.9 starts again at 0.1. The plain pointer keeps the handler from owning
    // the ring.
    page.action("换一个进度", [ring = ring.get()] {
        ring->setProgress(ring->progress() > 0.9 ? 0.1 : ring->progress() + 0.25, true);
    });
}

}  // namespace demo
