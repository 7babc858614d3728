#pragma once

#include "camera/ui/camerasession.h"
#include "ui/kit/controller.h"
#include "ui/kit/tableview.h"
#include "ui/widgets/fakenavigationbar.h"
#include "ui/widgets/loadingview.h"

namespace camera {

// A file of a camera's card. Its name begins with its time: "20150312143005_010.h264".
struct SDCardFile {
    QString fileName;
    int fileSize = 0;  // whole megabytes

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

// The files of a camera's card, page by page. A tap plays one.
class SDCardFilelistVC : public ui::Controller,
                         public ChannelListener,
                         public ui::TableDataSource,
                         public ui::TableDelegate {
public:
    explicit SDCardFilelistVC(SharedSession session) : session_(std::move(session)) {}

    const std::vector<SDCardFile>& fileArray() const { return fileArray_; }

    void loadView() override { setView(std::make_shared<SDCardFilelistView>(wholeScreen())); }
    void viewDidLoad() override;
    void viewDidDisappear(bool animated) override;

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
    void notRead(const QString& reason);
    void nextPage() { getFilesFromPage(pageIndex_ + 1); }
    void playTFRecord(const QString& fileName);

    SharedSession session_;
    std::vector<SDCardFile> fileArray_;
    ui::Waiting loading_;
    int askedPage_ = 0;
    int pageIndex_ = 0;  // of the last page that has come
    bool pageEnd_ = false;
};

}  // namespace camera
