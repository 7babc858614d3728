#include "camera/ui/tfcard/sdcardfilelistvc.h"

#include "camera/ui/cmrecord.h"
#include "camera/ui/tfcard/remoteplaybackvc.h"
#include "model/paths.h"
#include "ui/kit/forms.h"
#include "ui/kit/toast.h"
#include "ui/widgets/loadingview.h"
#include "ui/widgets/readingnotice.h"

namespace camera {

using namespace std::chrono_literals;
using ui::TableViewCell;

namespace {

constexpr double rowHigh = 54;

class NextPageCell : public TableViewCell {
public:
    NextPageCell()
    {
        label = contentView().addLabel(
            {.frame = {85, 12, 150, 30}, .size = 14, .color = ui::look::blue, .align = Qt::AlignCenter});
        label->setTag(99);
    }
    std::shared_ptr<ui::Label> label;
};

}  // namespace

QString SDCardFile::title() const
{
    return isVideo() ? "视频文件" : fileName.contains("jpg") ? "图片文件" : "未知格式";
}

QString SDCardFile::detail() const
{
    const auto time = QDateTime::fromString(model::sectionWithIndex(fileName, 0), "yyyyMMddHHmmss");
    if (!time.isValid())
        return fileName;
    return time.toString("yyyy年MM月") + QStringLiteral("%1日").arg(time.date().day(), 2) + halfDayText(time);
}

SDCardFilelistView::SDCardFilelistView(const QRectF& frame) : KRFakeNavigationView(frame)
{
    setBackgroundColor(ui::look::formGround);
    fakeNavigationBar().titleLabel().setText("TF卡数据");
    tableview = add<ui::TableView>();
    tableview->setRowHeight(rowHigh);
    tableview->setSeparatorColor(ui::look::line);
    noDataView = addPicture({.name = "camera_null.png", .hidden = true});
}

void SDCardFilelistView::layoutSubviews()
{
    KRFakeNavigationView::layoutSubviews();
    tableview->setFrame(0, barHeight, width(), height() - barHeight);
    noDataView->setFrame(0, 0, 133, 130);
    noDataView->setCenter(tableview->center());
}

// The page

void SDCardFilelistVC::viewDidLoad()
{
    auto& page = listView();
    page.fakeNavigationBar().setIsLightContent(true);
    page.fakeNavigationBar().leftButton().onTap(this, [this] { popPage(); });
    page.tableview->setDataSource(this);
    page.tableview->setDelegate(this);
    session_->follow(this);
    rereading_.isBusy = [this] { return isAwaited_; };
    getFilesFromPage(0);
}

void SDCardFilelistVC::viewDidDisappear(bool)
{
    isAwaited_ = false;
    loading_.end();
}

// Reads a page while the user waits.
void SDCardFilelistVC::getFilesFromPage(int page)
{
    if (ask(page))
        return await();
    ui::makeToast(*view(), notConnected);
    stopReading(notConnected);
}

bool SDCardFilelistVC::ask(int page)
{
    if (page == 0) {
        coming_.clear();
        hasMore_ = true;
        isWhole_ = false;
    }
    askedPage_ = page;
    session_->channels().SetSDCardSearchDelegate(session_->cameraID(), this);
    return session_->channels().GetRecordFilePage(session_->cameraID(), page, pageSize);
}

// Of a page without files the camera tells nothing. After its last file only one recorded since may come.
void SDCardFilelistVC::await()
{
    const auto timedOut = [this] {
        const QString reason = fileArray_.empty() ? "没有读取到文件" : "没有读取到更多文件";
        listView().noDataView->setHidden(!fileArray_.empty());
        ui::makeToast(*view(), reason);
        if (!isWhole_)
            return stopReading(reason);
        isAwaited_ = false;
    };
    isAwaited_ = true;
    loading_ = ui::Waiting(*view(), {.seconds = hasMore_ ? 30 : 5, .timedOut = whileAlive(timedOut)});
}

void SDCardFilelistVC::nextPage()
{
    wantedPage_ = pageIndex_ + 1;
    platform::isWaiting(patience_) ? await() : getFilesFromPage(wantedPage_);  // it follows those being read
}

void SDCardFilelistVC::cameraDidGoOnline()
{
    isAwaited_ ? getFilesFromPage(0) : rereading_.readSoon();
}

void SDCardFilelistVC::readQuietly()
{
    if (!session_->isOnline())  // it is read when the camera is back
        return;
    rereading_.next();
    platform::cancel(patience_);
    patience_ = platform::after(this, 30s, [this] {
        rereading_.ended(false);
        stopReading("没有读取到文件");
    });
    ask(0);
}

void SDCardFilelistVC::stopReading(const QString& reason)
{
    isAwaited_ = false;
    platform::cancel(patience_);
    coming_ = fileArray_;
    ui::ReadingNotice::update(
        *listView().tableview, false, [this] { getFilesFromPage(0); }, reason + "，点击重试");
}

void SDCardFilelistVC::SDCardRecordFileSearchResult(Did, const CardFile& file, const CardFileList& page,
                                                    bool bEnd)
{
    pageEnd_ = page.recordCount - qint64(page.pageIndex) * page.pageSize < 1;
    if (std::ranges::count(coming_, file.name, &SDCardFile::fileName) == 0)  // a late page may come twice
        coming_.push_back({file.name, file.size / (1 << 20)});
    if (!bEnd)
        return;
    hasMore_ = page.recordCount > qint64(askedPage_ + 1) * pageSize;
    // A file that was recorded since the first page came has shifted the later ones, and isn't in them.
    isWhole_ = int(coming_.size()) >= page.recordCount;
    if (askedPage_ >= wantedPage_ || !hasMore_ || !ask(askedPage_ + 1))
        showFiles();
}

void SDCardFilelistVC::showFiles()
{
    const bool isQuiet = platform::isWaiting(patience_) && !isAwaited_;
    const bool isNew =
        !std::ranges::equal(fileArray_, coming_, {}, &SDCardFile::fileName, &SDCardFile::fileName);
    isAwaited_ = false;
    pageIndex_ = askedPage_;
    fileArray_ = coming_;
    loading_.end();
    platform::cancel(patience_);
    rereading_.ended(true);
    ui::ReadingNotice::update(*listView().tableview, true, {});
    if (isQuiet && !isNew)
        return;
    listView().noDataView->setHidden(true);
    listView().tableview->reloadData();
}

// The rows: the files, then the way to the next page

std::shared_ptr<TableViewCell> SDCardFilelistVC::cellForRow(ui::TableView& table, const ui::IndexPath& path)
{
    if (path.row == int(fileArray_.size())) {
        const auto next = table.reusableCell<NextPageCell>("nextPageCell");
        next->label->setText(pageEnd_ && fileArray_.size() >= pageSize ? "" : "加载下一页");
        return next;
    }
    const auto cell = table.reusableCell<TableViewCell>("fileCell", TableViewCell::Style::Subtitle);
    cell->textLabel().setText(fileArray_[path.row].title());
    cell->detailTextLabel().setText(fileArray_[path.row].detail());
    cell->detailTextLabel().setTextColor(ui::look::softText);
    return cell;
}

void SDCardFilelistVC::didSelectRow(ui::TableView& table, const ui::IndexPath& path)
{
    table.deselectRow(path);
    if (path.row == int(fileArray_.size()))
        nextPage();
    else
        playTFRecord(fileArray_[path.row].fileName);
}

void SDCardFilelistVC::playTFRecord(const QString& fileName)
{
    if (isOnTop() && !presentedViewController())
        present(std::make_shared<RemotePlaybackVC>(session_, fileName));
}

}  // namespace camera
