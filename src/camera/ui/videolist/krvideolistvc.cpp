#include "camera/ui/videolist/krvideolistvc.h"

#include "camera/ui/camerasession.h"
#include "camera/ui/videolist/players.h"
#include "platform/files.h"
#include "platform/notifications.h"
#include "ui/kit/toast.h"
#include "ui/widgets/readingnotice.h"

namespace camera {

void KRVideoListVC::viewDidLoad()
{
    KRDevicePage::viewDidLoad();
    setDataPoints({});  // else each return from the background would fetch the last clip and picture
    auto& page = deviceView();
    page.setBackgroundColor(ui::look::formGround);
    page.tableView->setDataSource(this);
    page.tableView->setDelegate(this);
    page.segment->setDelegate(this);
    getLocalList();
    getCloudList();
    icloud();
}

void KRVideoListVC::didSelectAtIndex(ui::KRSegment&, int index)
{
    index == 0 ? icloud() : getLocalList();
}

// The two lists

void KRVideoListVC::getCloudList(Manner manner)
{
    const auto take = [=, this](const std::optional<CMRecords>& clips, const auto& answer) {
        const bool isCurrent = clips && !answer.isStored;
        reading_.ended(isCurrent);
        if (manner == Aloud && !isCurrent)
            ui::makeToast(*view(), "历史记录获取失败");
        const bool isNew =
            clips && !std::ranges::equal(*clips, cloudList_, std::mem_fn(&CMRecord::isSameInCloud));
        if (isNew)
            cloudList_ = *clips;
        if (std::exchange(knowsCloud_, isCurrent) != isCurrent || isNew)
            showList();
    };
    listRecentRecords(*device(), videosPoint, guard(reading_.next(), take));
}

void KRVideoListVC::icloud()
{
    local_ = false;
    showList();
}

void KRVideoListVC::getLocalList()
{
    local_ = true;
    const auto stored = CMRecord::recordsWithEp(device()->epId());
    knowsLocal_ = stored.has_value();
    if (stored)
        localList_ = *stored;
    else
        ui::makeToast("本地记录读取失败");
    showList();
}

void KRVideoListVC::showList()
{
    for (const auto& stored : localList_) {
        for (auto& clip : cloudList_) {
            if (clip.source == stored.source)
                clip.localUrl = stored.localUrl;
        }
    }
    const bool isRead = local_ || knowsCloud_, isCurrent = local_ ? knowsLocal_ : knowsCloud_.value_or(true);
    deviceView().noDataView->setHidden(!currentDataSource().empty() || !isRead || !isCurrent);
    ui::ReadingNotice::update(*deviceView().tableView, isCurrent,
                              [this] { local_ ? getLocalList() : getCloudList(); });
    deviceView().tableView->reloadData();
}

// The rows

std::shared_ptr<ui::TableViewCell> KRVideoListVC::cellForRow(ui::TableView& table, const ui::IndexPath& path)
{
    const auto& clip = currentDataSource()[path.row];
    const auto cell = table.reusableCell<KRVideoListCell>("KRVideoListCell");
    cell->timelabel->setText(clip.time);
    cell->stateButton->setMultiState(!clip.localUrl.isEmpty()     ? MultiStateButton::OnPhone
                                     : downloads_.isRunning(clip) ? MultiStateButton::Downloading
                                                                  : MultiStateButton::InCloud);
    return cell;
}

void KRVideoListVC::didSelectRow(ui::TableView& table, const ui::IndexPath& path)
{
    table.deselectRow(path);
    const auto& clip = currentDataSource()[path.row];
    if (clip.localUrl.isEmpty())
        downloadWithIndexPath(path);
    else
        playWithPath(clip.localUrl);
}

void KRVideoListVC::playWithPath(const QString& localUrl)
{
    pushPage(std::make_shared<H264VideoPlayer>(platform::insideDocuments(localUrl)));
}

void KRVideoListVC::downloadWithIndexPath(const ui::IndexPath& path)
{
    auto record = currentDataSource()[path.row];
    record.localUrl = plainPath(localPath() << record.source + ".mp4");
    downloads_.start(*device(), record, [this, record](bool ok) {
        if (ok) {
            downloads_.store(record);
            localList_.push_back(record);
        }
        showList();
    });
    showList();
}

// A movie

void KRVideoListVC::showMovie(std::shared_ptr<MoviePlayViewController> movie)
{
    movie_ = std::move(movie);
    movieFinished_ =
        platform::observe(moviePlaybackDidFinish, [this](const auto&) { movieFinishedCallback(); });
    view()->addSubview(movie_->view());
}

void KRVideoListVC::movieFinishedCallback()
{
    movieFinished_ = {};
    std::exchange(movie_, nullptr)->finish();
}

}  // namespace camera
