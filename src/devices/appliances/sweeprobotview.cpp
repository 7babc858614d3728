#include "devices/appliances/sweeprobotview.h"

#include "ui/kit/colors.h"
#include "ui/kit/forms.h"

namespace devices {

using namespace ui;

namespace {

struct WorkMode {
    int value;
    const char* name;
};
// In the order of their buttons; standing by has none.
constexpr WorkMode standby{1, "待机"};
constexpr WorkMode workModes[] = {{3, "自动"},   {2, "定点"}, {4, "弓字形"},
                                  {5, "多边形"}, {6, "延边"}, {7, "充电"}};

const QColor ground = rgb(0xF7F7F7);

QString pictureName(const QString& name)
{
    return "Z【中原扫地机】" + name;
}

// A round button that can be lit, with its name below.
std::shared_ptr<Button> addChoice(View& section, QPointF place, const QString& name, const QString& caption)
{
    section.addLabel({.frame = {place.x() - 8, place.y() + 60, 70, 16},
                      .text = caption,
                      .size = 13,
                      .color = look::captionText,
                      .align = Qt::AlignCenter});
    auto button = section.addButton({.frame = {place, QSizeF(54, 54)},
                                     .picture = pictureName("按钮" + name),
                                     .selected = pictureName("按钮" + name + "_h")});
    button->setTouchMargins({0, 0, 0, 22});
    return button;
}

}  // namespace

SweepRobotView::SweepRobotView(const QRectF& frame) : KRDeviceView(frame)
{
    addHeader();
    scroll_ = add<ScrollView>(QRectF(0, 184, width(), height() - 184));
    scroll_->setBackgroundColor(ground);
    scroll_->setGrowsWithParent(true);
    const QPointF left(70, 40.5), right(width() - 124, 40.5);

    addModes(addSection(225, "工作模式"));
    addPad(addSection(325));
    auto& functionView = addSection(135, "功能");
    functions = {{{true, addChoice(functionView, left, "标准", "标 准")},
                  {false, addChoice(functionView, right, "静音", "静 音")}}};
    uvBtn = addSection(60, "杀菌", 22.5)
                .addButton({.frame = {width() - 63, 18, 48, 24},
                            .picture = "K【空气净化器】$按钮关",
                            .selected = "K【空气净化器】$按钮开"});
    auto& crashView = addSection(135, "碰撞模式");
    collisions = {{{false, addChoice(crashView, left, "免碰", "免 碰")},
                   {true, addChoice(crashView, right, "缓碰", "缓 碰")}}};
    addArea(addSection(115, "清扫面积"));
    addBookings(addSection(60));
}

void SweepRobotView::addHeader()
{
    const auto band = addView({.frame = {0, 64, width(), 120}, .fill = look::blue});
    band->addLabel({.frame = {12, 10, 66, 20}, .text = "当前状态", .color = look::white});
    syncLb = band->addLabel({.frame = {80, 11, 76, 18},
                             .text = "状态已同步",
                             .size = 12,
                             .color = QColor::fromRgbF(0.01f, 0.54f, 0.75f),
                             .align = Qt::AlignCenter,
                             .fill = look::paleBlue,
                             .radius = 9});
    const auto column = [&](double x, const QString& caption) {
        band->addLabel({.frame = {x, 52, 100, 18}, .text = caption, .size = 12, .color = look::white});
        return band->addLabel({.frame = {x, 74, 120, 22}, .bold = true, .color = look::white});
    };
    wmContentLb = column(12, "工作模式");
    wsContentLb = column(122, "工作状态");
    band->addPicture({.frame = {width() - 33 - 17.5, 51, 35, 18}, .name = pictureName("logo")});
}

View& SweepRobotView::addSection(double height, const QString& caption, double captionY)
{
    const double y = scroll_->contentSize().height();
    const auto section = scroll_->addView({.frame = {0, y, width(), height}});
    if (y > 0)
        scroll_->addLine({0, y - 0.5, width(), 0.5}, look::formLine);
    if (!caption.isEmpty())
        section->addLabel(
            {.frame = {12, captionY - 2, 120, 19}, .text = caption, .color = look::captionText});
    scroll_->setContentSize({width(), y + height});
    return *section;
}

void SweepRobotView::addModes(View& section)
{
    for (int i = 0; const auto& [value, name] : workModes) {
        const QPointF place(30 + i % 4 * ((width() - 276) / 3 + 54), i < 4 ? 37 : 125);
        modes.choices.push_back({value, addChoice(section, place, name, name)});
        ++i;
    }
    modes.choices.push_back({standby.value});
}

void SweepRobotView::swWorkState(qint64 mode)
{
    if (const auto known = std::ranges::find(workModes, mode, &WorkMode::value); known != std::end(workModes))
        wmContentLb->setText(known->name);
    else if (mode == standby.value)
        wmContentLb->setText(standby.name);
}

void SweepRobotView::addPad(View& section)
{
    const auto pad =
        section.addPicture({.frame = {(width() - 225) / 2, 50, 225, 225}, .name = pictureName("背景控制盘")});
    pad->setUserInteractionEnabled(true);
    const auto key = [&](double x, double y, const QString& name) {
        return pad->addButton({.frame = {x, y, 60, 60},
                               .picture = pictureName("按钮" + name),
                               .pressed = pictureName("按钮" + name + "_h")});
    };
    directions = {{{3, key(82.5, 15, "向前")},
                   {4, key(82.5, 150, "向后")},
                   {5, key(15, 82.5, "逆时针")},
                   {6, key(150, 82.5, "顺时针")}}};
    centerBtn = pad->addButton({.frame = {76.5, 76.5, 72, 72},
                                .picture = pictureName("按钮启动"),
                                .pressed = pictureName("按钮启动_h"),
                                .selected = pictureName("按钮暂停")});
    centerBtn->setImage(Image::named(pictureName("按钮暂停_h")), State::Selected | State::Highlighted);
}

void SweepRobotView::addArea(View& section)
{
    areaSl = section.add<Slider>(QRectF(-1, 45, width() + 2, 32));
    areaSl->setMinimumValue(30);
    areaSl->setMaximumValue(120);
    areaSl->setThumbImage(Image::named(pictureName("按钮滑块")));
    for (const double x : {0.0, width() - 15})
        section.addLine({x, 45, 15, 32}, ground);
    const std::pair<const char*, Qt::Alignment> caArr[] = {
        {"30平", Qt::AlignLeft}, {"80平", Qt::AlignCenter}, {"120平", Qt::AlignRight}};
    for (int i = 0; const auto& [text, align] : caArr) {
        section.addLabel({.frame = {15 + i++ * ((width() - 225) / 2 + 65), 83, 65, 13},
                          .text = text,
                          .size = 12,
                          .color = look::captionText,
                          .align = align});
    }
}

void SweepRobotView::addBookings(View& section)
{
    clockRow =
        section.addButton({.frame = section.bounds(), .pressedBackground = Image::filled(look::track)});
    section.addPicture({.frame = {12, 14, 31, 32}, .name = pictureName("图标闹钟")});
    section.addLabel({.frame = {53, 11, 200, 20}, .text = "定时预约"});
    section.addLabel(
        {.frame = {53, 33, 200, 16}, .text = "预约开启和关闭时间", .size = 12, .color = look::softText});
    section.addPicture({.frame = {width() - 38, 16, 28, 28}, .name = pictureName("按钮下一步")});
}

}  // namespace devices
