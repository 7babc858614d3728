#include "devices/sockets/socketsharevc.h"

#include "cloud/data/datasdk.h"
#include "cloud/data/history.h"
#include "cloud/user/account.h"
#include "devices/base/kpltimeview.h"
#include "devices/sockets/socketsettingvc.h"
#include "model/dates.h"
#include "platform/log.h"
#include "ui/kit/forms.h"
#include "ui/kit/scrollview.h"
#include "ui/widgets/geometry.h"
#include "ui/widgets/readingnotice.h"

namespace devices {

using namespace ui;

namespace {

constexpr struct {
    const char *button, *inTitles;
} periodNames[] = {{"日", "当日"}, {"周", "本周"}, {"月", "本月"}};

constexpr struct {
    const char *title, *unit;
    QColor color;
    double top;
} billRows[] = {{"累计电量", "kWh", look::blue, 8},
                {"节约电量", "kWh", look::remark, 42},
                {"累计费用", "元", look::blue, 92},
                {"节约费用", "元", look::remark, 126}};

void addDivider(View& sheet, double y, const char* picture = "Line 2")
{
    sheet.addPicture({.frame = {15, y, 290, 1}, .name = picture, .mode = ContentMode::Stretch});
}

}  // namespace

// The page

void SocketShareVC::viewDidLoad()
{
    KRNavigationController::viewDidLoad();
    setUpBar(device_->alias(), Back, Share);
    view()->setBackgroundColor(look::sheetGround);
    electricityPrice();  // stores the usual price if there is none
    uiConfig();
    choose(Day);
    platform::every(this, 1s, [this] { followClock(); });
    titles_.back()->setText(QStringLiteral("当日节省费用"));
}

void SocketShareVC::uiConfig()
{
    auto& page = *view();
    const auto billImg = page.addPicture({.frame = {0, barHeight, 320, page.height() / 40},
                                          .name = "K【凯普乐插座】装饰锯齿",
                                          .mode = ContentMode::Stretch});
    const auto myBillTilView =
        page.addView({.frame = {0, bottom(*billImg) - 0.5, 320, 52}, .fill = look::white});
    myBillTilView->addLabel(
        {.frame = {15, 10, 145, 30}, .text = "我的用电统计单", .size = 18, .color = Qt::black});
    for (const auto period : {Day, Week, Month}) {
        const QString name = periodNames[period].button;
        auto& button =
            *(periodButtons_[period] = addSegment(*myBillTilView, name, "K【凯普乐插座】按钮" + name));
        button.setFrame(161 + 48 * period, 10, 48, 30);
        button.onTap(this, [this, period] { choose(period); });
    }
    addDivider(*myBillTilView, 50, "Line 1");

    const double top = bottom(*myBillTilView) - 0.5;
    myBillView_ = page.add<ScrollView>(QRectF(0, top, 320, page.height() - top));
    myBillView_->setGrowsWithParent(true);
    myBillView_->setBackgroundColor(look::white);
    addRows(*myBillView_);
    const bool isTooShort = addPraise(*myBillView_) > myBillView_->height() + 30;
    myBillView_->setContentSize({320, page.height() + (isTooShort ? 6 : -74)});
}

void SocketShareVC::addRows(View& sheet)
{
    std::vector<std::shared_ptr<Label>> values;
    for (const auto& row : billRows) {
        titles_[values.size()] = sheet.addLabel({.frame = {15, row.top, 140, 34}, .color = Qt::black});
        values.push_back(sheet.addLabel({.frame = {155, row.top, 150, 34},
                                         .text = figure({}, row.unit),
                                         .size = 14,
                                         .color = row.color,
                                         .align = Qt::AlignRight,
                                         .shrinks = true}));
    }
    totalElectricNum_ = values[0];
    totalCostNum_ = values[2];
    addDivider(sheet, 84);
    addDivider(sheet, 168);
}

double SocketShareVC::addPraise(View& sheet)
{
    const auto addSaving = [&sheet](double x, const char* picture, const char* caption) {
        sheet.addPicture({.frame = {x + 56, 182, 48, 48}, .name = picture});
        sheet.addLabel({.frame = {x, 234, 160, 46},
                        .text = caption,
                        .size = 13,
                        .align = Qt::AlignCenter,
                        .lines = 2,
                        .spacing = 3});
    };
    addSaving(0, "K【凯普乐插座】图示炭排放", "相当于减少煤炭焚烧\n--吨");
    addSaving(160, "K【凯普乐插座】图示pm2.5", "相当于减少pm2.5排放\n--kg");
    addDivider(sheet, 288);
    sheet.addPicture({.frame = {83.5, 300, 153, 58}, .name = "K【凯普乐插座】图示奖章"});
    const auto nameStr = QStringLiteral("节能已击败全国--%的用户\n获得节约小能手称号");
    const auto rewardLb = sheet.addLabel({.frame = {0, 362, 320, 64},
                                          .text = nameStr,
                                          .size = 18,
                                          .color = Qt::black,
                                          .align = Qt::AlignCenter,
                                          .lines = 2,
                                          .spacing = 5});
    rewardLb->setTextColor(Qt::red, int(nameStr.size()) - 7, 7);
    return bottom(*rewardLb);
}

void SocketShareVC::choose(Period period)
{
    period_ = period;
    for (const auto& button : periodButtons_)
        button->setSelected(button == periodButtons_[period]);
    for (size_t row = 0; row < titles_.size(); ++row)
        titles_[row]->setText(QString(periodNames[period].inTitles) + billRows[row].title);
    showBill(bills_[period].kWh != 0 ? std::optional(bills_[period]) : std::nullopt);
    getLastTime();
}

void SocketShareVC::showBill(const std::optional<Bill>& bill)
{
    totalElectricNum_->setText(figure(bill ? std::optional(bill->kWh) : std::nullopt, "kWh"));
    totalCostNum_->setText(figure(bill ? std::optional(bill->yuan) : std::nullopt, "元"));
}

// The figures

QDateTime SocketShareVC::startOf(Period period, const QDateTime& now)
{
    const int days = period == Month ? now.date().day() - 1 : period == Week ? now.date().dayOfWeek() - 1 : 0;
    return now.date().addDays(-days).startOfDay();
}

// At midnight the figures are dropped, even if no new ones can be read. During the day they are read again a
// minute after each full hour, when the socket has left its next record.
void SocketShareVC::followClock()
{
    const auto before = std::exchange(time_, platform::timeOfDay());
    const bool isNewDay = before.date() != time_.date();
    if (isNewDay) {
        bills_ = {};
        showBill({});
    }
    if (isNewDay || before.time().hour() != time_.time().hour())
        rereading_.readSoon(isNewDay ? 0min : 1min);
}

void SocketShareVC::getLastTime(bool isQuiet)
{
    followClock();
    isQuiet_ = isQuiet;
    rereading_.next();
    getGraphInfo({model::cloudTime(startOf(period_, time_)), model::cloudTime(time_)});
}

void SocketShareVC::ended(bool isCurrent)
{
    ReadingNotice::update(*myBillView_, isCurrent, [this] { getLastTime(); });
    rereading_.ended(isCurrent);
}

void SocketShareVC::getGraphInfo(const Window& window)
{
    readCounter(window, '-', [=, this](qint64 newest) { getEndTimeInfo(newest, window); });
}

void SocketShareVC::getEndTimeInfo(qint64 newest, const Window& window)
{
    readCounter(window, '+', [=, this](qint64 oldest) { takeCounters(oldest, newest); });
}

// Finds the newest reading of the window for the order '-', and the oldest for '+'. Without one, the figures
// stay as they are.
void SocketShareVC::readCounter(const Window& window, char order, std::function<void(qint64)> found)
{
    const auto take = [this, day = time_.date(), found = std::move(found)](const cloud::Answer& answer) {
        LOG("-----:" + platform::textOf(answer.json));
        if (day != platform::timeOfDay().date())
            return;  // the phone has slept since, and followClock() asks anew
        const auto records = cloud::historyOf(answer);
        if (records && records->isEmpty())
            return ended(true);
        const auto value = platform::parseJson(records.value_or(QJsonArray()).at(0)["data"].toString());
        if (!value.isUndefined())
            return found(brand_.energy.raw(value.toObject()));
        if (isOnTop() && !isQuiet_)
            cloud::say(QStringLiteral("获取用电统计失败"), answer);
        ended(false);
    };
    cloud::ZuvoDataSDK::sharedDataSDK().listDeviceInfo(
        device_->appId, device_->epId(), brand_.energy.dpId, window.start, window.end,
        QStringLiteral(R"({"currentPage":"1","pageSize":"1"})"),
        QStringLiteral(R"({"real_time": "%1"})").arg(order), guard(rereading_.current(), take));
}

void SocketShareVC::takeCounters(qint64 oldest, qint64 newest)
{
    std::optional<Bill> bill;  // none when the counter went back
    if (newest >= oldest) {
        const double kWh = (double(newest) - double(oldest)) / brand_.energy.perUnit;
        bill = Bill{kWh, kWh * float(platform::numberOf(electricityPrice()))};
    }
    bills_[period_] = bill.value_or(Bill());
    showBill(bill);
    ended(true);
}

}  // namespace devices
