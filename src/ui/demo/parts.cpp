// The application's own controls, rows and drawings.
#include "ui/demo/examples.h"
#include "ui/kit/font.h"
#include "ui/kit/look.h"
#include "ui/kit/picturelook.h"
#include "ui/widgets/animationview.h"
#include "ui/widgets/autodialog.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/cells.h"
#include "ui/widgets/clipview.h"
#include "ui/widgets/combox.h"
#include "ui/widgets/datepicker.h"
#include "ui/widgets/drawer.h"
#include "ui/widgets/hostactivity.h"
#include "ui/widgets/menubutton.h"
#include "ui/widgets/selectsheets.h"
#include "ui/widgets/shapes.h"
#include "ui/widgets/timepickers.h"
#include "ui/widgets/waveview.h"

namespace demo {
namespace {

class Qualities : public platform::Owner, public ui::STMenuButtonDelegate {
public:
    int numberOfItems() override { return 3; }
    double heightForItemAtIndex(int) override { return 35; }
    QString titleForItemAtIndex(int index) override { return QStringList{"高清", "标清", "流畅"}[index]; }
    void didSelectSubItemIndex(ui::STMenuButton&, int) override {}
    void menuDidOpen() override {}
};

ui::Image glyph(const QString& name, QSizeF size, double height, const QColor& color, const QColor& fill = {})
{
    ui::PictureLook look;
    look.size = size;
    look.fill = fill;
    look.glyph = name;
    look.color = color;
    look.glyphSize = height;
    return ui::pictureOf(look);
}

std::vector<ui::Image> tabPictures(const QColor& fill, const QColor& color)
{
    const QSizeF size(90, 28);
    return {glyph("cart", size, 18, color, fill), glyph("clock", size, 18, color, fill)};
}

std::shared_ptr<ui::KRCombox> combox(const QRectF& frame, const QStringList& levels, int index)
{
    auto box = std::make_shared<ui::KRCombox>(frame, frame.height() * double(levels.size()));
    box->setLevels(levels);
    box->setLevelIndex(index);
    return box;
}

class Panel : public ui::DrawerContent {
public:
    Panel() : DrawerContent(QRectF(0, 0, 290, 130))
    {
        setBackgroundColor(ui::look::ground);
        setCornerRadius(8);
        tip_ = add<ui::ImageView>(QRectF(135, 4, 20, 14),
                                  glyph("chevron-up", QSizeF(20, 14), 20, ui::look::softText));
        picture_ = add<ui::ImageView>(QRectF(126, 20, 38, 38));
        power_ = add<ui::Button>(picture_->frame());
        auto text = add<ui::Label>(QRectF(0, 80, 290, 20), "更多设置");
        text->setFont(ui::font(14));
        text->setTextColor(ui::look::text);
        text->setAlignment(Qt::AlignCenter);
    }
    ui::Button& powerButton() override { return *power_; }
    ui::ImageView& powerImageView() override { return *picture_; }
    ui::ImageView& upTipImageView() override { return *tip_; }

private:
    std::shared_ptr<ui::Button> power_;
    std::shared_ptr<ui::ImageView> picture_, tip_;
};

std::shared_ptr<ui::View> stage(Examples& page, double height, const QColor& color = ui::look::ground)
{
    auto box = page.block(std::make_shared<ui::View>(QRectF(0, 0, 290, height)));
    box->setBackgroundColor(color);
    box->setCornerRadius(6);
    box->setClipsToBounds(true);
    return box;
}

}  // namespace

void dropdowns(Examples& page)
{
    page.heading("下拉框");
    const QStringList hubs{"客厅的主机", "书房的主机", "车库的主机"};
    page.block(combox(QRectF(0, 0, 290, 46), hubs, 0));
    page.line("风速", combox(QRectF(0, 0, 80, 30), {"低", "中", "高", "自动"}, 3));
    page.heading("展开");
    auto room = page.block(std::make_shared<ui::View>(QRectF(0, 0, 290, 46 * 4)));
    room->add<ui::View>();  // the open list stands above it
    auto open = combox(QRectF(0, 0, 290, 46), hubs, 1);
    room->addSubview(open);
    open->tapAction();
}

void times(Examples& page)
{
    page.heading("一个时间");
    auto one = page.block(std::make_shared<ui::ZuvoPickerView>(QRectF(0, 0, 320, 180)));
    one->selectRow(48 + 7, 0);
    one->selectRow(120 + 30, 2);
    page.heading("一段时间");
    auto range = page.block(std::make_shared<ui::ZuvoMutltiPickerView>(QRectF(0, 0, 320, 180)));
    const std::pair<int, int> rows[] = {{0, 48 + 8}, {2, 120}, {5, 48 + 17}, {7, 120 + 30}};
    for (const auto& [column, row] : rows)
        range->selectRow(row, column);
    page.heading("日期");
    page.block(std::make_shared<ui::VPDatePicker>())->picker().setDate(QDate(2016, 5, 20));
}

void marks(Examples& page)
{
    page.heading("勾选与单选");
    for (const bool selected : {false, true}) {
        auto row = std::make_shared<ui::View>(QRectF(0, 0, 90, 45));
        auto box = row->add<ui::CheckBox>(QRectF(0, 0, 45, 45));
        auto radio = row->add<ui::CheckBox>(QRectF(45, 0, 45, 45));
        radio->changeRadiobuttonImg();
        for (const auto& mark : {box, radio}) {
            mark->setSelected(selected);
            mark->on(ui::Event::UpInside, &page, [](ui::Control& it) { it.setSelected(!it.isSelected()); });
        }
        page.line(selected ? "选中" : "未选中", row);
    }
    page.heading("标签");
    auto tabs = page.line("图片标签", std::make_shared<ui::KRSegment>(QRectF(0, 0, 180, 28)));
    tabs->setImages(tabPictures(Qt::white, ui::look::blue));
    tabs->setHImages(tabPictures(ui::look::blue, Qt::white));
    tabs->setBorder(1, ui::look::blue);
    tabs->setCornerRadius(4);
    tabs->setClipsToBounds(true);
    std::vector<std::shared_ptr<ui::Button>> groups;
    for (const char* name : {"照明", "插座", "安防", "空调", "其他"}) {
        groups.push_back(std::make_shared<ui::Button>());
        groups.back()->setTitle(name);
        groups.back()->titleLabel().setFont(ui::font(14));
        groups.back()->setTitleColor(ui::look::softText);
        groups.back()->setTitleColor(ui::look::blue, ui::State::Selected);
    }
    groups.front()->setSelected(true);
    page.block(std::make_shared<ui::GuideTitleBar>(QRectF(0, 0, 0, 47)))->setButtonArray(groups);

    page.heading("向上打开的菜单");
    auto place = stage(page, 170, ui::rgb(0x4A5560));
    for (const double x : {60.0, 184.0}) {
        auto quality = std::make_shared<ui::STMenuButton>(QRectF(x, 116, 46, 46));
        quality->setBackgroundColor(ui::rgb(0x000000, 0.45));
        quality->setCornerRadius(23);
        quality->titleLabel().setFont(ui::font(13));
        quality->setDelegate(page.keep(std::make_shared<Qualities>()).get());
        quality->addToSuperView(*place);
        quality->setSelectedIndex(1);
        if (x > 100)
            quality->send(ui::Event::UpInside);
    }
}

void shapes(Examples& page)
{
    page.heading("形状");
    auto flat = stage(page, 150);
    const auto show = [&](const std::shared_ptr<ui::STShapeView>& shape, const QColor& color) {
        shape->setFillColor(color);
        flat->addSubview(shape);
        return shape;
    };
    show(std::make_shared<ui::STFanView>(QPointF(40, 40), 28, 180, 300), ui::look::blue);
    show(std::make_shared<ui::STEllipseView>(QRectF(85, 18, 50, 36)), ui::look::green);
    show(std::make_shared<ui::STRingView>(QPointF(185, 38), 14, 26), ui::look::orange);
    show(std::make_shared<ui::STDiamondView>(QRectF(225, 14, 50, 46)), ui::look::violet);
    show(std::make_shared<ui::STRoundRectView>(QRectF(15, 88, 52, 44), 10), ui::look::blue)
        ->setBackgroundColor(Qt::transparent);
    show(std::make_shared<ui::STRoundRectView>(QRectF(84, 88, 52, 44), -10), ui::look::green)
        ->setBackgroundColor(Qt::transparent);
    show(std::make_shared<ui::STRGLPolygonView>(QPointF(185, 110), 26, -90, 6), {})
        ->setGradient({{0, ui::look::yellow}, {1, ui::look::red}}, {0.5, 0}, {0.5, 1});
    auto outlined = show(std::make_shared<ui::STRGLPolygonView>(QPointF(250, 116), 44, -90, 3), Qt::white);
    outlined->setStrokeColor(ui::look::blue);
    outlined->setStrokeWidth(2);

    page.heading("环形滑块");
    auto dial = stage(page, 170);
    auto slider = std::make_shared<ui::CircleSlider>(QPointF(145, 85), 60, 72);
    slider->setFillColor(ui::look::track);
    slider->setPosition(1);
    dial->addSubview(slider);

    page.heading("只圆一部分的角");
    auto clips = stage(page, 64, Qt::white);
    double x = 0;
    for (const int corners : {3, 12, 5, 8, 15}) {
        auto clip = clips->add<ui::KRClipView>(QRectF(x, 4, 50, 50));
        clip->setBackgroundColor(ui::look::blue);
        clip->clipCorner(corners, 14);
        x += 60;
    }

    page.heading("波纹与移动");
    auto water = stage(page, 120, ui::look::blue);
    page.keep(std::make_shared<ui::WaveView>(QRectF(80, 60, 58, 58), *water))->disableUserInteraction();
    auto moving = water->add<ui::JJAnimationView>(QRectF(170, 44, 32, 32));
    moving->setImage(glyph("send", QSizeF(32, 32), 28, Qt::white));
    page.action("移动", [moving = moving.get()] {
        moving->setDuration(0.6);
        moving->moveTo(QPointF(moving->frame().x() > 200 ? 170 : 245, 44));
    });
    page.heading("抽屉与遮罩");
    auto room = stage(page, 200, ui::look::paleBlue);
    room->add<ui::ZKDrawerView>(std::make_shared<Panel>(), 200);
    page.action("忙两秒", [room = room.get()] {
        ui::KRActivity::showToastActivity(*room);
        ui::KRActivity::addHideTimeinterval(2, *room);
    });
}

void cells(Examples& page)
{
    const auto show = [&](const auto& cell, double height) {
        cell->setFrame(0, 0, 320, height);
        page.stack(cell);
        return cell;
    };
    const auto titled = [&](const auto& cell, const QString& text) {
        cell->textLabel().setText(text);
        return show(cell, 44);
    };
    page.heading("订单");
    titled(std::make_shared<ui::JJTableHeadView>(), "订单 20160520");
    for (int row = 0; row < 2; ++row) {
        auto cell = std::make_shared<ui::JJTableViewCell>();
        cell->setRow(row);
        titled(cell, row == 0 ? "智能插座" : "空气净化器滤网");
    }
    titled(std::make_shared<ui::JJTableFooterView>(), "合计 256 元");

    page.heading("开关");
    for (const bool on : {true, false}) {
        auto cell = std::make_shared<ui::TitleSwitchCell>();
        cell->lbl_title().setText(on ? "默认地址" : "需要发票");
        cell->setSwOn(on);
        show(cell, 44);
    }

    page.heading("预约");
    for (const bool on : {true, false}) {
        auto cell = std::make_shared<ui::AirCleanerTimeTableViewCell>();
        cell->timeHourLb().setText(on ? "08:00" : "10:30");
        cell->timemanLb().setText(on ? "上午" : "晚上");
        cell->whichDayPickLb().setText(on ? "周一 周二 周三 周四 周五" : "每天");
        cell->whichState().setText(on ? "开启" : "关闭");
        cell->switchBtn().setSelected(on);
        show(cell, 60);
    }

    page.heading("选择");
    for (const bool chosen : {true, false}) {
        auto cell = std::make_shared<ui::ZuvoMultiSelectCell>();
        cell->titleLabel().setText(chosen ? "周一" : "周二");
        cell->statusButton().setSelected(chosen);
        show(cell, 40);
    }
    for (const bool chosen : {true, false}) {
        auto cell = std::make_shared<ui::ZuvoAutoDialogTableViewCell>();
        cell->fillDevName(chosen ? "客厅的主机" : "书房的主机");
        cell->setSelectOrNoIndex(chosen);
        show(cell, 45);
    }

    page.heading("文字的高低");
    auto row = page.block(std::make_shared<ui::View>(QRectF(0, 0, 290, 60)));
    const char* names[] = {"靠上", "居中", "靠下"};
    for (int i = 0; i < 3; ++i) {
        auto label = row->add<ui::JJLabel>(QRectF(i * 100, 0, 90, 60), names[i]);
        label->setFont(ui::font(14));
        label->setTextColor(ui::look::text);
        label->setAlignment(Qt::AlignCenter);
        label->setVerticalAlignment(std::array{Qt::AlignTop, Qt::AlignVCenter, Qt::AlignBottom}[size_t(i)]);
        label->setBackgroundColor(ui::look::ground);
    }
}

}  // namespace demo
