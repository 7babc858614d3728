#include "devices/air/airstationview.h"

#include "platform/json.h"

namespace devices::air {

using namespace ui;

namespace {

constexpr double tileHeight = 190;

// From the top down.
constexpr Measure measures[] = {
    {.dpId = 4, .key = "aqi", .title = "空气质量指数", .poorFrom = 71, .pollutedFrom = 150},
    {.dpId = 3, .key = "pm25", .title = "pm2.5", .poorFrom = 101, .pollutedFrom = 200},
    {.dpId = 5, .key = "voc", .title = "VOC(如甲醛，液化气)浓度", .poorFrom = 21, .pollutedFrom = 40},
    {.dpId = 2, .key = "temp", .title = "环境温度", .unit = "℃"},
    {.dpId = 1, .key = "rh", .title = "环境湿度", .unit = "%"},
};

const struct {
    const char* word;
    QColor color;
} levels[] = {
    {"", Qt::white}, {"良好", {144, 254, 207}}, {"较差", {251, 212, 153}}, {"污染", {254, 178, 198}}};

std::shared_ptr<Button> addCornerButton(View& page, const QString& picture)
{
    return page.addButton(
        {.frame = {page.width() - 50, 10, 30, 30}, .picture = picture, .pressed = QString(picture + "_h")});
}

}  // namespace

ASTextView::ASTextView(const QRectF& frame, const Measure& measure) : View(frame), measure_(measure)
{
    addLabel({.frame = {20, 10, 160, 20}, .text = measure.title, .size = 12, .color = look::white});
    value_ = addLabel({.frame = {20, 30, 60, 40}, .size = 26, .shrinks = true});
    desc_ = addLabel({.frame = {20, 70, 60, 20}, .size = 12});
    imgV_tip_ = addPicture({.frame = {width() / 2 - 60, height() / 2 - 40, 120, 80}});
    chart_ = addCornerButton(*this, "as_chart");
    show(none, {}, 0, 0);  // nobody knows yet whether it is off line
}

void ASTextView::updateDpCmd(const QJsonObject& report)
{
    if (report.isEmpty())
        offline();
    else
        setValue(platform::integerOf(report[report.keys().last()]));
}

void ASTextView::online()
{
    if (value_->text() == none)
        show(none, {}, 0, 0);
}

void ASTextView::setValue(qint64 value)
{
    if (measure_.unit)
        return show(QString::number(value), measure_.unit, 0, 1);
    const int level = 1 + (value >= measure_.poorFrom) + (value >= measure_.pollutedFrom);
    show(QString::number(value), levels[level].word, level, level);
}

void ASTextView::show(const QString& value, const QString& desc, int level, int picture)
{
    airQuality_ = level;
    value_->setText(value);
    desc_->setText(desc);
    value_->setTextColor(levels[level].color);
    desc_->setTextColor(levels[level].color);
    imgV_tip_->setImage(Image::named(QStringLiteral("%1_%2.png").arg(measure_.key).arg(picture)));
}

ASChartView::ASChartView(const QRectF& frame) : View(frame), text_(addCornerButton(*this, "as_state")) {}

ASChartTextView::ASChartTextView(const QRectF& frame, const Measure& measure) : ScrollView(frame)
{
    setPagingEnabled(true);
    setBounces(false);
    setShowsHorizontalScrollIndicator(false);
    setContentSize({2 * width(), height()});
    text_ = add<ASTextView>(bounds(), measure);
    chart_ = add<ASChartView>(bounds().translated(width(), 0));
    text_->btn_chart().onTap(this, &ASChartTextView::slideToRight);
    chart_->btn_text().onTap(this, &ASChartTextView::slideToLeft);
}

AirStationView::AirStationView(const QRectF& frame) : KRDeviceView(frame)
{
    addPicture({.frame = bounds(), .name = "as_bg.png", .mode = ContentMode::Stretch});
    scroll_ = add<ScrollView>(bounds().adjusted(0, 25, 0, 0));
    scroll_->setShowsVerticalScrollIndicator(false);
    scroll_->setContentSize({width(), 990});
    bringToFront(fakeNavigationBar());

    double y = barHeight;
    for (const auto& measure : measures) {
        if (!tiles_.isEmpty())
            scroll_->addView({.frame = {20, y - 2, width() - 40, 0.6}, .fill = look::detail});
        tiles_[measure.dpId] = scroll_->add<ASChartTextView>(QRectF(0, y, width(), tileHeight), measure);
        y += tileHeight;
    }
}

void AirStationView::updateDpCmd(const QJsonObject& report, int dpId)
{
    if (const auto tile = tiles_.value(dpId))
        tile->textView().updateDpCmd(report);
}

}  // namespace devices::air
