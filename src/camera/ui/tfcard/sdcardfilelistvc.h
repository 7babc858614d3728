#pragma once

#include "camera/ui/camerasession.h"
#include "ui/kit/controller.h"
#include "ui/kit/tableview.h"
#include "ui/widgets/fakenavigationbar.h"
#include "ui/widgets/loadingview.h"
#include "ui/widgets/rereading.h"

namespace camera {

// A file of a camera's card. Its name begins with its time: "20150312143005_010.h264".
struct SDCardFile {
    QString fileName;
    int fileSize = 0;  // whole megabytes

    bool isVideo() const { return fileName.contains("h264"); }
    QString title() const;
    QString detail() const;  // its time, or else its name
};

class SDCardFilelistView : public ui::KRFakeNavigationView {
public:
    explicit SDCardFilelistView(const QRectF& frame);

    std::shared_ptr<ui::TableView> tableview;
    std::shared_ptr<ui::ImageView> noDataView;

    void layoutSubviews() override;
};

// The files of a camera's card, page by page. A tap plays one. When the link to the camera comes back, the
// pages are read anew.
class SDCardFilelistVC : public ui::Controller,
                         public ChannelListener,
                         public SessionFollower,
                         public ui::TableDataSource,
                         public ui::TableDelegate {
public:
    explicit SDCardFilelistVC(SharedSession session) : session_(std::move(session)) {}

    const std::vector<SDCardFile>& fileArray() const { return fileArray_; }

    void loadView() override { setView(std::make_shared<SDCardFilelistView>(wholeScreen())); }
    void viewDidLoad() override;
    void viewDidDisappear(bool animated) override;

    void cameraDidGoOnline() override;
    void SDCardRecordFileSearchResult(Did did, const CardFile& file, const CardFileList& page,
                                      bool bEnd) override;
    int numberOfRowsInSection(ui::TableView&, int) override
    {
        return fileArray_.empty() ? 0 : int(fileArray_.size()) + 1;
    }
    std::shared_ptr<ui::TableViewCell> cellForRow(ui::TableView& table, const ui::IndexPath& path) override;
    void didSelectRow(ui::TableView& table, const ui::IndexPath& path) override;

private:
    static constexpr int pageSize = 10;

    SDCardFilelistView& listView() { return static_cast<SDCardFilelistView&>(*view()); }
    void getFilesFromPage(int page);
    bool ask(int page);
    void await();
    void readQuietly();
    void stopReading(const QString& reason);
    void showFiles();
    void nextPage();
    void playTFRecord(const QString& fileName);

    SharedSession session_;
    std::vector<SDCardFile> fileArray_;
    std::vector<SDCardFile> coming_;  // the list as it is read, shown when the last wanted page has come
    ui::Waiting loading_;
    bool isAwaited_ = false;  // the user waits for a page
    ui::Rereading rereading_{*this, [this] { readQuietly(); }};
    platform::TimerId patience_ = 0;  // with a quiet reading
    int askedPage_ = 0, wantedPage_ = 0;
    int pageIndex_ = 0;  // of the last page that is shown
    bool pageEnd_ = false;
    bool hasMore_ = true;   // pages after the one that was read last
    bool isWhole_ = false;  // the camera has no more files than were read
};

}  // namespace camera
