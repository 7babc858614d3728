// The list of a camera's main page: what the phone and the cloud hold, and the way from the one to the other.
#include "camera/ui/apart.h"
#include "camera/ui/events/cmdisplayvc.h"
#include "camera/ui/events/cmeventlistvc.h"
#include "camera/ui/live/cmlivevc.h"
#include "model/paths.h"
#include "platform/files.h"
#include "platform/gather.h"
#include "ui/kit/toast.h"
#include "ui/widgets/loadingview.h"
#include "ui/widgets/readingnotice.h"

namespace camera {

using namespace std::chrono_literals;

namespace {

bool looksTheSame(const CMRecord& one, const CMRecord& other)
{
    return one.isSameInCloud(other) && one.localUrl == other.localUrl;
}

bool isOnPhone(const CMRecord& record)
{
    return platform::sizeOf(platform::insideDocuments(record.localUrl)) > 0;
}

// "STEM_IPCAM_2016-05-01_08:30:00.jpg"
CMRecord localRecord(CMRecord record, const QString& cameraId, const QString& name)
{
    record.time = model::sectionWithIndex(name, 2) + ' ' +
                  model::stringByTrimmingSufixName(model::sectionWithIndex(name, 3));
    record.localUrl = plainPath({cameraId, name});
    record.sampleUrl = plainPath({cameraId, thumbnailName(name)});
    return record;
}

bool makeThumbnail(const CMRecord& record, const QString& file, const QString& sample, QSize screen)
{
    const auto clip = record.isVideo() ? openAtFirstFrame(file, screen.transposed()) : nullptr;
    const auto picture = clip ? clip->currentImage() : record.isImage() ? readPicture(file) : QImage();
    return !picture.isNull() &&
           writeJpeg(sample, picture.scaled(116, 88, Qt::IgnoreAspectRatio, Qt::SmoothTransformation), 70);
}

}  // namespace

// Gathering

void CMEventListVC::refreshLocalData()
{
    knowsLocal_ = media_->m_pPicPathMgt.reSelectAll() && media_->m_pRecPathMgt.reSelectAll();
    if (!knowsLocal_) {
        ui::makeToast(*view(), "本地记录读取失败");
        return showRecords();
    }
    const auto& cameraId = session_->cameraID();
    const auto append = [&](const PathManagement& list, bool isVideo) {
        for (const auto& name : list.GetTotalPicDataListArray(cameraId).value_or(QStringList())) {
            // A recording that has just begun when the power goes is left without content.
            if (auto record = localRecord(CMRecord::of(device()->epId(), isVideo), cameraId, name);
                isOnPhone(record))
                localList_.push_back(std::move(record));
        }
    };
    localList_.clear();
    append(media_->m_pPicPathMgt, false);
    append(media_->m_pRecPathMgt, true);
    readFetched();
    showRecords();
}

void CMEventListVC::refreshRemoteData()
{
    if (!knowsLocal_)
        refreshLocalData();
    if (std::exchange(loading_, true))
        return platform::post(this, [this] { refreshHeader_->endRefreshing(); });
    platform::after(this, 2s, [this] { loadEnable(); });
    readRemote(ui::Waiting(*view()).until([this](const QStringList& failed) {
        showRecords();
        if (failed.isEmpty())
            return;
        loadEnable();
        ui::makeToast(*view(), (failed.size() == 1 ? failed.first() : "云端记录") + "获取失败");
    }));
}

void CMEventListVC::refreshQuietly()
{
    readRemote([this, knewRemote = knowsRemote_](const QStringList&) {
        if (knowsRemote_ != knewRemote || !std::ranges::equal(dataSource_, newestFirst(), looksTheSame))
            showRecords();
    });
}

// The caller hears which kinds couldn't be had, and shows the rest.
void CMEventListVC::readRemote(std::function<void(const QStringList& failed)> done)
{
    const auto failed = std::make_shared<QStringList>();
    const auto answered = platform::gather(2, [=, this] {
        refreshHeader_->endRefreshing();
        knowsRemote_ = failed->isEmpty();
        reading_.ended(*knowsRemote_);
        readFetched();
        done(*failed);
    });
    const auto round = reading_.next();
    for (const int dpId : {videosPoint, picturesPoint}) {
        listRecentRecords(
            *device(), dpId,
            guard(round, [=, this](const std::optional<CMRecords>& records, const auto& answer) {
                if (records)
                    takeRemote(dpId, *records);
                if (!records || answer.isStored)
                    *failed += CMRecord::of({}, dpId == videosPoint).desc;
                answered();
            }));
    }
}

// The new records replace the earlier ones of their kind.
void CMEventListVC::takeRemote(int dpId, const CMRecords& records)
{
    std::erase_if(remoteList_,
                  [=](const CMRecord& record) { return record.isVideo() == (dpId == videosPoint); });
    remoteList_.insert(remoteList_.end(), records.begin(), records.end());
}

// Records whose files are gone count as never fetched.
void CMEventListVC::readFetched()
{
    if (auto stored = CMRecord::recordsWithEp(device()->epId())) {
        fetchedList_ = *std::move(stored);
        std::erase_if(fetchedList_, std::not_fn(isOnPhone));
    } else {
        knowsLocal_ = false;
    }
}

CMRecords CMEventListVC::newestFirst() const
{
    auto records = remoteList_;
    for (const auto& fetched : fetchedList_) {
        const auto isSame = std::bind_front(&CMRecord::isSameInCloud, fetched);
        if (std::ranges::any_of(records, isSame))
            std::ranges::replace_if(records, isSame, fetched);
        else
            records.push_back(fetched);
    }
    records.insert(records.end(), localList_.begin(), localList_.end());
    std::ranges::stable_sort(records, std::greater(), &CMRecord::time);
    return records;
}

void CMEventListVC::showRecords()
{
    dataSource_ = newestFirst();
    deviceView().noData(dataSource_.empty());
    deviceView().noDataView->setHidden(!dataSource_.empty() || !knowsLocal_ || !knowsRemote_.value_or(false));
    ui::ReadingNotice::update(*deviceView().tableView, knowsLocal_ && knowsRemote_.value_or(true),
                              [this] { refreshRemoteData(); });
    deviceView().tableView->reloadData();
}

// The rows: the head, then the records

double CMEventListVC::heightForRow(ui::TableView&, const ui::IndexPath& path)
{
    return path.row == 0 ? CMEventListView::headHigh : CMEventListCell::heightFor(dataSource_[path.row - 1]);
}

std::shared_ptr<ui::TableViewCell> CMEventListVC::cellForRow(ui::TableView& table, const ui::IndexPath& path)
{
    if (path.row == 0) {
        const auto head = table.reusableCell("cmHeadCell");
        head->setSelectionStyle(ui::TableViewCell::Selection::None);
        head->contentView().addSubview(deviceView().headView);
        return head;
    }
    const auto cell = table.reusableCell<CMEventListCell>("cmeventlistcell");
    cell->setRecord(dataSource_[path.row - 1]);
    return cell;
}

void CMEventListVC::didSelectRow(ui::TableView& table, const ui::IndexPath& path)
{
    table.deselectRow(path);
    if (path.row == 0)
        return;
    const auto& record = dataSource_[path.row - 1];
    if (record.localUrl.isEmpty())
        downloadWithIndexPath(path);
    else
        playWithPath(record);
}

void CMEventListVC::playWithPath(const CMRecord& record)
{
    pushPage(std::make_shared<CMDisPlayVC>(record));
}

// While the user scrolls, a tip tells the time of the record beside it.
void CMEventListVC::didScroll(ui::ScrollView& table)
{
    if (dataSource_.empty() || !table.isMovedByUser())
        return;
    const auto index = size_t(std::max((table.contentOffset().y() - 112) / 70, 0.0));
    if (index < dataSource_.size())
        deviceView().timelabel->setText(halfDayText(dataSource_[index].date()));
    deviceView().timeTipView->setHidden(false);
    table.isDragging() ? platform::cancel(timeTip_) : hideTimeTipSoon();
}

void CMEventListVC::hideTimeTipSoon()
{
    platform::cancel(timeTip_);
    timeTip_ = platform::after(this, 200ms, [this] { hideTimeTipView(); });
}

// Downloading

void CMEventListVC::downloadWithIndexPath(const ui::IndexPath& path)
{
    auto record = dataSource_[path.row - 1];
    if (screens::ZuvoReachability::ZuvoreachabilityForInternetConnection() == 0)
        ui::makeToast(*view(), "网络未连接");
    const auto pathOf = [&](const QString& name) {
        return plainPath({device()->appId, device()->epId(), record.isVideo() ? "video" : "photo", name});
    };
    const auto clipName =
        model::stringByAddingFileName(model::stringByTrimmingSufixName(record.source), "mp4");
    record.localUrl = pathOf(record.isVideo() ? clipName : record.source);
    record.sampleUrl = pathOf(thumbnailName(record.source));
    downloads_.start(*device(), record, [this, record](bool ok) {
        if (!ok)
            return;
        workApart(std::bind_front(makeThumbnail, record, platform::insideDocuments(record.localUrl),
                                  platform::insideDocuments(record.sampleUrl), wholeScreen().size().toSize()),
                  guard([this](bool) { showRecords(); }));
        didDownload(record);
    });
}

void CMEventListVC::didDownload(const CMRecord& record)
{
    downloads_.store(record);
    fetchedList_.push_back(record);
    showRecords();
}

}  // namespace camera
