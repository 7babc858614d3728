#include "devices/air/aircleanerview.h"

#include "ui/kit/colors.h"

namespace devices::air {

using namespace ui;

namespace {

constexpr double panelHeight = 256, bottomHeight = 48, ringSide = 104, keySide = 46;
constexpr int lowFilterLife = 10;

const QColor inactive = rgb(0x065a85);  // as the dim pictures

// A button has a dim and a lit picture for each value of its data point.
struct KeyKind {
    CleanerPoint point;
    const char* caption;
    QStringList dim, lit;
    int (*value)(const CleanerState&);      // index in these lists; any other shows the first dim picture
    bool CleanerState::* option = nullptr;  // it is lit only while this is on, too
};

int single(const CleanerState&)
{
    return 0;
}

const KeyKind keyKinds[] = {
    {Power,
     "电源",
     {"01-2", "01"},
     {"12", "12"},
     [](const CleanerState& now) { return int(now.online == true); }},
    {Mode,
     "模式",
     {"02", "06", "07"},
     {"13", "14", "15"},
     [](const CleanerState& now) { return int(cleanerModes.indexOf(now.level)); }},
    {FanSpeed,
     "风速",
     {"03", "032", "033", "034", "035"},
     {"16", "17", "18", "19", "20"},
     [](const CleanerState& now) { return now.fanspeed >= 2 && now.fanspeed <= 5 ? now.fanspeed - 1 : 0; }},
    {UvLamp, "紫外灯", {"04"}, {"21"}, single, &CleanerState::uv},
    {Anion, "负离子", {"05"}, {"22"}, single, &CleanerState::anion},
};

}  // namespace

Image cleanerPicture(const QString& name)
{
    return Image::named(QStringLiteral("K【空气净化器】$") + name);
}

CleanerGauge::CleanerGauge(const QRectF& frame, const QString& unit) : View(frame)
{
    const double side = width(), middle = side / 2;
    ring_ = addPicture({.frame = {0, 0, side, side}});
    tens_ = addPicture({.frame = {middle - 24, middle - 20, 22, 40}, .name = cleanerPicture("数字空")});
    ones_ = addPicture({.frame = {middle + 2, middle - 20, 22, 40}, .name = cleanerPicture("数字空")});
    number_ =
        addLabel({.frame = {14, middle - 29, side - 28, 54}, .align = Qt::AlignCenter, .shrinks = true});
    auto narrow = font(42);
    narrow.setStretch(QFont::SemiCondensed);
    number_->setFont(narrow);
    percentageLb_ =
        addLabel({.frame = {0, side - 32, side, 16}, .text = unit, .size = 13, .align = Qt::AlignCenter});
    caption_ = addLabel({.frame = {0, side + 4, side, 20}, .size = 14, .align = Qt::AlignCenter});
}

void CleanerGauge::show(const std::optional<QString>& figure, const QString& caption, const QColor& color)
{
    ring_->setImage(cleanerPicture(figure ? "装饰圈" : "装饰圈离线"));
    tens_->setHidden(figure.has_value());
    ones_->setHidden(figure.has_value());
    number_->setHidden(!figure);
    number_->setText(figure.value_or(QString()));
    number_->setTextColor(color);
    caption_->setText(caption);
    for (const auto& label : {percentageLb_, caption_})
        label->setTextColor(figure ? look::white : inactive);
}

AirCleanerView::AirCleanerView(const QRectF& frame) : KRDeviceView(frame)
{
    allLineView();
    uiConfig();
    redraw({});
}

void AirCleanerView::allLineView()
{
    const auto acStateView = addView({.frame = {0, barHeight, width(), panelHeight}, .fill = look::blue});
    pm_ = acStateView->add<CleanerGauge>(QRectF(width() / 2 - 18 - ringSide, 8, ringSide, ringSide + 24), "");
    filter_ = acStateView->add<CleanerGauge>(QRectF(width() / 2 + 18, 8, ringSide, ringSide + 24), "%");
    status_ = acStateView->addLabel({.frame = {10, 142, width() - 20, 26},
                                     .size = 14,
                                     .color = look::white,
                                     .align = Qt::AlignCenter,
                                     .shrinks = true});

    const double step = (width() - 10) / std::size(keyKinds);
    double x = 5;
    for (const auto& kind : keyKinds) {
        auto& key = keys_[kind.point];
        key.button = acStateView->addButton({.frame = {x + (step - keySide) / 2, 178, keySide, keySide}});
        key.button->setTouchMargins({0, 0, 0, 22});  // its name, too
        key.caption = acStateView->addLabel(
            {.frame = {x, 228, step, 18}, .text = kind.caption, .size = 12, .align = Qt::AlignCenter});
        x += step;
    }
}

void AirCleanerView::uiConfig()
{
    const auto timeSwitchView =
        addView({.frame = {0, height() - bottomHeight, width(), bottomHeight}, .fill = look::sheetRow});
    timeSwitchView->setStaysAtBottom(true);
    timeSwitchView->addLine({0, 0, width(), 0.5});
    tsBtn_ = timeSwitchView->addButton({.frame = {width() / 2 - 65, 2, 130, 44},
                                        .title = "定时预约",
                                        .picture = cleanerPicture("按钮定时预约")});
    chartBtn_ = timeSwitchView->addButton(
        {.frame = {width() - 54, 2, 44, 44}, .picture = cleanerPicture("按钮数据")});
}

QRectF AirCleanerView::listFrame() const
{
    return QRectF(QPointF(0, barHeight + panelHeight), QPointF(width(), height() - bottomHeight));
}

void AirCleanerView::redraw(const CleanerState& state)
{
    const bool on = state.isOn();
    const auto known = [on](const QString& figure) {
        return on && !figure.isEmpty() ? std::optional(figure) : std::nullopt;
    };
    const bool isWorn = state.agePer && *state.agePer <= lowFilterLife;
    pm_->show(known(state.pmStr), "PM2.5");
    filter_->show(known(state.agePer ? QString::number(*state.agePer) : QString()),
                  on && isWorn ? "建议更换滤网" : "滤网寿命", isWorn ? look::remark : look::white);

    const bool countsDown = on && !state.timeOff.isEmpty();
    status_->setHidden(state.online != false && !countsDown);
    status_->setText(countsDown ? QStringLiteral("设备在%1后关闭").arg(state.timeOff)
                                : QStringLiteral("设备离线"));
    if (countsDown)
        status_->setFont(boldFont(18), int(status_->text().indexOf(state.timeOff)),
                         int(state.timeOff.size()));

    for (const auto& kind : keyKinds) {
        const auto& key = keys_.at(kind.point);
        const bool isLit = on && (!kind.option || state.*kind.option);
        key.button->setSelected(isLit);
        const auto picture =
            cleanerPicture("按钮" + (isLit ? kind.lit : kind.dim).value(kind.value(state), kind.dim[0]));
        key.button->setImage(picture);
        key.button->setImage(picture, State::Disabled);
        key.button->setEnabled(kind.point == Power ? state.online == true && state.power
                                                   : on && !state.underWay.contains(kind.point));
        key.caption->setTextColor(isLit ? look::white : inactive);
    }
}

}  // namespace devices::air
