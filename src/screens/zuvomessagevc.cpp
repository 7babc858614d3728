#include "screens/zuvomessagevc.h"

#include "cloud/data/datasdk.h"
#include "cloud/data/error.h"
#include "linkage/commands.h"
#include "model/dates.h"
#include "model/text.h"
#include "platform/gather.h"
#include "platform/notifications.h"
#include "platform/timeofday.h"
#include "screens/openpage.h"
#include "ui/pages/jjnavigationcontroller.h"
#include "ui/widgets/readingnotice.h"

#include <QDateTime>

namespace screens {

using namespace ui;

namespace {

cloud::ZuvoDataSDK& sdk()
{
    return cloud::ZuvoDataSDK::sharedDataSDK();
}

// What a record says, in the words of conditions and actions.
QString textOf(QJsonObject record, home::KRDeviceInfo point, const std::optional<model::KRSchema>& schema)
{
    record.remove(QStringLiteral("timestamp"));
    record.remove(QStringLiteral("name"));
    point.dpCommand = platform::textOf(record);
    point.method.clear();
    return linkage::commandText(point, schema);
}

}  // namespace

ZuvoMessageVC::ZuvoMessageVC()
{
    shakerChange_ = platform::observe(shakerChange, [this](const platform::Notice& notice) {
        if (const auto* device = std::any_cast<std::shared_ptr<home::KRDeviceInfo>>(&notice.object))
            deviceChanged(*device);
    });
}

ZuvoMessageVC::ZuvoMessageVC(const std::shared_ptr<home::KRDeviceInfo>& device, Type type)
    : device_(device), type_(type)
{
}

void ZuvoMessageVC::viewDidLoad()
{
    KRTableVC::viewDidLoad();
    const bool isMainPage = type_ == Main;
    setUpBar("消息", isMainPage ? Logo : Back, isMainPage ? Add : NoRight);
    // Else an empty list would say that nothing ever happened.
    topBar().setNote(QStringLiteral("最近12小时"));
    auto table = std::make_shared<TableView>(QRectF(0, 2, view()->width(), view()->height() - barHeight));
    table->setDataSource(this);
    table->setDelegate(this);
    table->setAllowsSelection(false);
    table->setSeparatorInset(46);
    header_ = table->add<RefreshHeader>([this] { refresh(); });
    list().tableView = table;
    list().retry = [this] { header_->beginRefreshing(); };
    addSubView(table);
}

void ZuvoMessageVC::viewWillAppear(bool animated)
{
    KRTableVC::viewWillAppear(animated);
    sdk().setNotifyDelegate(this);
    refresh();
}

void ZuvoMessageVC::viewDidDisappear(bool animated)
{
    KRTableVC::viewDidDisappear(animated);
    sdk().unsetNotifyDelegate(this);
}

void ZuvoMessageVC::navLeft()
{
    if (type_ == Page)
        KRTableVC::navLeft();
    else if (type_ == Tab)
        JJNavigationController::sharedInstance().pop();
}

void ZuvoMessageVC::navRight()
{
    if (type_ == Main)
        openAddingList();
}

void ZuvoMessageVC::setDevice(const std::shared_ptr<home::KRDeviceInfo>& device)
{
    if (std::exchange(device_, device) == device)
        return;
    messages_.clear();
    shown_.clear();
    rereading_.next();  // what is on its way is about the previous device
    rereading_.ended(false);
}

void ZuvoMessageVC::deviceChanged(const std::shared_ptr<home::KRDeviceInfo>& device)
{
    setDevice(device);
    list().dataSource.clear();
    if (list().tableView)
        list().tableView->reloadData();
    refresh();
}

bool ZuvoMessageVC::refresh()
{
    const bool reachable = KRTableVC::refresh();
    fetch(reachable);  // without a network it finds what was read before
    return reachable;
}

void ZuvoMessageVC::fetch(bool tellsFailure)
{
    const auto show = guard(rereading_.next(), [this](bool areCurrent) { showMessages(areCurrent); });
    const auto joined = platform::gather(device_ ? int(dpArray_.size()) : 0, show);
    if (!device_)
        return;
    for (const int dpId : dpArray_)
        fetchPoint(dpId, tellsFailure, joined);
}

void ZuvoMessageVC::fetchPoint(int dpId, bool tellsFailure, const std::function<void(bool isCurrent)>& done)
{
    const auto now = platform::timeOfDay();
    auto point = *device_;
    point.dpid = dpId;
    const auto take = guard(rereading_.current(), [=, this](const cloud::Answer& answer,
                                                            const std::optional<model::KRSchema>& schema) {
        if (const auto records = answer.list()) {
            auto& messages = messages_[dpId];
            messages.clear();
            for (const auto& record : *records)
                messages.append({platform::textOf(record[QStringLiteral("timestamp")]),
                                 textOf(record.toObject(), point, schema)});
        } else if (tellsFailure) {
            cloud::ZuvoError::httpFailureWithInfo(answer.json);  // what was shown before stays
        }
        done(answer.list() && !answer.isStored);
    });
    sdk().listRecordDetailDatapointData(
        point.appId, point.epId(), dpId, model::cloudTime(now.addSecs(-12 * 3600)), model::cloudTime(now),
        [take, point](const cloud::Answer& records) {
            linkage::SLLinkagePublic::dpInfo(
                point, [take, records](const auto& schema, const cloud::Answer&) { take(records, schema); });
        });
}

void ZuvoMessageVC::showMessages(bool areCurrent)
{
    if (header_)
        header_->endRefreshing();
    list().isCurrent = areCurrent;
    QList<Message> all;
    for (const int dpId : dpArray_)
        all += messages_.contains(dpId) ? messages_[dpId] : QList<Message>();
    std::ranges::stable_sort(all, std::ranges::greater(), &Message::timestamp);
    if (std::exchange(shown_, all) != all || all.isEmpty())
        setDataSource(std::vector<std::any>(all.begin(), all.end()));
    else if (list().tableView)
        ReadingNotice::update(*list().tableView, areCurrent, list().retry);
    rereading_.ended(areCurrent);
}

std::shared_ptr<TableViewCell> ZuvoMessageVC::cellForRow(TableView& table, const IndexPath& path)
{
    const auto& message = std::any_cast<const Message&>(list().dataSource[size_t(path.row)]);
    auto cell = table.reusableCell<TableViewCell>("message", TableViewCell::Style::Subtitle);
    cell->imageView().setImage(Image::named(QStringLiteral("message_row.png")));
    cell->textLabel().setText(message.text);
    cell->detailTextLabel().setText(message.timestamp);
    return cell;
}

void ZuvoMessageVC::didReceiveNotifyMessageAtPointPath(const QString& pointPath, std::optional<int>,
                                                       const QString&, const QString&)
{
    const auto parts = pointPath.split('/');
    if (device_ && parts.size() == 3 && model::isSameId(parts[1], device_->epId()) &&
        dpArray_.contains(parts[2].toInt()))
        rereading_.readSoon(platform::Ms(500));
}

}  // namespace screens
