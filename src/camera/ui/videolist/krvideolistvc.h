#pragma once

#include "camera/ui/cmrecord.h"
#include "camera/ui/videolist/krvideolistview.h"
#include "devices/base/krdevicevc.h"
#include "ui/widgets/rereading.h"

namespace camera {

class MoviePlayViewController;

// The page of a camera that only has clips in the cloud: those of the last twelve hours on one tab, those on
// the phone on the other. A tap downloads a clip, or plays it.
class KRVideoListVC : public devices::KRDevicePage<KRVideoListView>,
                      public ui::KRSegmentDelegate,
                      public ui::TableDataSource,
                      public ui::TableDelegate {
public:
    using KRDevicePage::KRDevicePage;

    // Plays it over the whole page until it ends. Clips aren't played in this way yet.
    void showMovie(std::shared_ptr<MoviePlayViewController> movie);

    void viewDidLoad() override;

    void didSelectAtIndex(ui::KRSegment& segment, int index) override;
    int numberOfRowsInSection(ui::TableView&, int) override { return int(currentDataSource().size()); }
    std::shared_ptr<ui::TableViewCell> cellForRow(ui::TableView& table, const ui::IndexPath& path) override;
    void didSelectRow(ui::TableView& table, const ui::IndexPath& path) override;

private:
    bool deviceShouldChectStatus() override { return false; }
    const CMRecords& currentDataSource() const { return local_ ? localList_ : cloudList_; }
    enum Manner { Aloud, Quietly };
    void getCloudList(Manner manner = Aloud);
    void icloud();
    void getLocalList();
    void showList();
    void playWithPath(const QString& localUrl);
    QStringList localPath() const { return {device()->appId, device()->epId(), "video"}; }
    void downloadWithIndexPath(const ui::IndexPath& path);
    void movieFinishedCallback();

    std::shared_ptr<MoviePlayViewController> movie_;
    platform::Registration movieFinished_;
    CMRecords cloudList_, localList_;
    RecordDownloads downloads_{*this};
    bool local_ = false;
    bool knowsLocal_ = true;          // the phone's records could be read the last time
    std::optional<bool> knowsCloud_;  // the cloud's last answer was current; nothing before the first
    ui::Rereading reading_{*this, [this] { getCloudList(Quietly); }};
};

}  // namespace camera
