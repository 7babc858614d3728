#include "devices/air/aircleanersharevc.h"

#include "account/sharesheets.h"
#include "cloud/data/datasdk.h"
#include "cloud/data/history.h"
#include "devices/air/aircleanerview.h"
#include "model/dates.h"
#include "ui/kit/colors.h"
#include "ui/kit/plot.h"
#include "ui/kit/toast.h"

#include <QRandomGenerator>

namespace devices::air {

using namespace ui;
using cloud::Answer;
using cloud::ZuvoDataSDK;
using model::cloudTime;

namespace {

constexpr qint64 anHour = 3600, aDay = 24 * anHour;
const QString newestFirst = QStringLiteral(R"({"real_time": "-"})");

struct Comparison {
    const char* text = "";
    const char* scenery = "";
};

Comparison comparisonFor(const QString& reading, bool isRunning)
{
    static constexpr Comparison landscapes[] = {{"当前仿佛置身内蒙古大草原", "K【空气净化器】$装饰背景图"},
                                                {"当前仿佛置身大理古城", "大理"},
                                                {"当前仿佛置身三亚美景", "三亚"}};
    const auto pm = platform::integerOf(reading);
    if (pm >= 100 && !isRunning)
        return {"为了您的健康，请打开空气净化器"};
    if (pm > 30 || reading.isEmpty())
        return {};
    return landscapes[QRandomGenerator::global()->bounded(int(std::size(landscapes)))];
}

struct Period {
    QDateTime start, end;
};

// Finds the cleaner's latest run in the reports of its power, which come newest first. Of a long run at most
// the last day is shown.
std::optional<Period> latestRun(const QJsonArray& records, bool isRunning, const QDateTime& asked)
{
    std::optional<QDateTime> shareStartTime, shareEndTime;
    for (const QJsonValue record : records) {
        if (shareStartTime && shareEndTime)
            break;
        const auto data = platform::parseJson(record["data"].toString());
        if (data.isUndefined())
            return {};
        auto& moment = platform::boolOf(data["power"]) ? shareStartTime : shareEndTime;
        if (!moment)
            moment = QDateTime::fromString(record["timestamp"].toString(), "yyyy-MM-dd HH:mm:ss");
        if (!moment->isValid())
            return {};
    }
    const auto now = platform::timeOfDay();
    // The page may not know yet whether the cleaner runs: then the newest report tells.
    const auto end = isRunning || shareStartTime > shareEndTime ? asked : shareEndTime.value_or(now);
    const auto start =
        shareStartTime && shareStartTime->secsTo(end) / anHour > 24 ? now.addSecs(-aDay) : shareStartTime;
    return Period{start && *start <= end ? *start : end.addSecs(-aDay), end};
}

QString clockOf(const QJsonValue& record)
{
    return record["name"].toString().section('T', 1).section(':', 0, 1);
}

}  // namespace

AirCleanerShareViewController::AirCleanerShareViewController(Device cleaner, QString pmNumStr, bool power)
    : device_(std::move(cleaner)), pmNumStr_(std::move(pmNumStr)), power_(power)
{
}

void AirCleanerShareViewController::viewDidLoad()
{
    KRNavigationController::viewDidLoad();
    setLeftBtnStyle(Back);
    setIsLightContent(false);
    view()->setBackgroundColor(look::white);
    uiConfig();
    getLastTime();
}

void AirCleanerShareViewController::uiConfig()
{
    const double wide = view()->width(), high = view()->height(), side = wide - 230;
    const auto panel = view()->addView(
        {.frame = {0, barHeight, wide, high - barHeight - 208}, .fill = look::blue, .clips = true});
    const auto addLine = [&](const QRectF& frame, const QString& text, double size) {
        panel->addLabel({.frame = frame,
                         .text = text,
                         .size = size,
                         .color = look::white,
                         .align = Qt::AlignCenter,
                         .shrinks = true});
    };
    const auto comparison = comparisonFor(pmNumStr_, power_);
    const QRectF ring((wide - side) / 2, 30, side, side);
    const QRectF line(0, ring.bottom() + 50, wide, 18);
    if (const double top = panel->height() - 100; top >= line.bottom())  // a short screen has no room for it
        panel->addPicture({.frame = {0, top, wide, 100}, .name = comparison.scenery});
    panel->addPicture({.frame = ring, .name = cleanerPicture("装饰室内pm2.5.png")});
    addLine(ring.adjusted(10, 0, -10, -4), pmNumStr_.isEmpty() ? "--" : pmNumStr_, 40);
    addLine({0, ring.bottom() + 12, wide, 15}, "当前室内", 13);
    addLine(line, comparison.text, 15);

    const auto lastDataLb = view()->addLabel({.frame = {12, panel->frame().bottom() + 12, wide - 24, 15},
                                              .text = "最近一次净化器净化曲线",
                                              .size = 13,
                                              .color = Qt::black});
    curveFrame_ = QRectF(36, lastDataLb->frame().bottom() + 25, wide - 60, 80);
    const QRectF instead(0, curveFrame_.top(), wide, curveFrame_.height());
    none_ = view()->addLabel({.frame = instead,
                              .text = "暂无净化记录",
                              .size = 14,
                              .color = look::softText,
                              .align = Qt::AlignCenter,
                              .hidden = true});
    retry_ =
        view()->addButton({.frame = instead, .title = "曲线加载失败，点击重试", .size = 14, .hidden = true});
    retry_->onTap(this, &AirCleanerShareViewController::getLastTime);

    const auto bottom = view()->addView({.frame = {0, high - 50, wide, 50}, .fill = look::sheetGround});
    bottom->addButton({.frame = {wide / 2 - 48, 7, 96, 36}, .picture = cleanerPicture("按钮分享")})
        ->onTap(this, &AirCleanerShareViewController::shareBtnAction);
}

// The curve

void AirCleanerShareViewController::showNoCurve(bool hasFailed)
{
    retry_->setHidden(!hasFailed);
    none_->setHidden(hasFailed);
}

void AirCleanerShareViewController::getLastTime()
{
    retry_->setHidden(true);
    const auto asked = platform::timeOfDay();
    ZuvoDataSDK::sharedDataSDK().listDeviceInfo(
        device_->appId, device_->epId(), int(Power), cloudTime(asked.addSecs(-30 * aDay)), cloudTime(asked),
        R"({"currentPage":"1","pageSize":"10"})", newestFirst, guard([=, this](const Answer& answer) {
            const auto records = cloud::historyOf(answer);
            if (!records || records->isEmpty())
                return showNoCurve(!records);
            const auto run = latestRun(*records, power_, asked);
            run ? getGraphInfo(run->start, run->end) : showNoCurve(true);
        }));
}

void AirCleanerShareViewController::getGraphInfo(const QDateTime& start, const QDateTime& end)
{
    ZuvoDataSDK::sharedDataSDK().getDeviceMapInfo(
        device_->appId, device_->epId(), int(Pm25), cloudTime(start), cloudTime(end), "gradient",
        R"({"gradientValue": "20%","Frequency": "30"})", newestFirst, guard([this](const Answer& answer) {
            const auto records = cloud::historyOf(answer);
            records && !records->isEmpty() ? showCurve(*records) : showNoCurve(!records);
        }));
}

void AirCleanerShareViewController::showCurve(const QJsonArray& records)
{
    std::vector<double> pmPrr;
    for (const QJsonValue record : records) {
        const auto data = platform::parseJson(record["data"].toString());
        if (data.isUndefined())
            return showNoCurve(true);
        pmPrr.push_back(double(platform::integerOf(data["PM25"])));
    }
    std::ranges::reverse(pmPrr);

    const auto& area = curveFrame_;
    // Its peak is level with the top of the axis.
    const auto graph = view()->add<CurvePlot>(area.adjusted(0, 12, 0, 0));
    graph->setValues(pmPrr);
    graph->setFillColors(rgb(0xffba42), rgb(0x23d8ff));
    view()->addView({.frame = {area.left(), area.top() + 12, 1, area.height() - 12}, .fill = look::blue});
    view()->addView({.frame = {area.left(), area.bottom(), area.width(), 1}, .fill = look::blue});

    const auto addMark = [this](const QRectF& frame, const QString& text) {
        view()->addLabel({.frame = frame,
                          .text = text,
                          .size = 13,
                          .color = look::blue,
                          .align = Qt::AlignCenter,
                          .shrinks = true});
    };
    const auto addTime = [&](int index, const QJsonValue& record) {
        addMark({area.left() + graph->place(index).x() - 37.5, area.bottom() + 3.5, 75, 13}, clockOf(record));
    };
    addTime(0, records.last());
    addTime(int(pmPrr.size()) - 1, records.first());
    addMark({5, area.top() + 12, 30, 13}, QString::number(std::ranges::max(pmPrr), 'f', 0));
}

void AirCleanerShareViewController::shareBtnAction()
{
    if (!account::shareClient().hasWeixin() && !account::shareClient().hasQQ())
        return makeToast(*view(), QStringLiteral("请先安装可分享的app"));
    account::SHActionView::presentInViewController(shared_from_this(), "1111", Image::of(*view()));
}

}  // namespace devices::air
