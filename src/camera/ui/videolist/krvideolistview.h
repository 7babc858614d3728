#pragma once

#include "devices/base/krdeviceview.h"
#include "ui/kit/tableview.h"
#include "ui/widgets/buttons.h"

namespace camera {

// Shows where a clip is.
class MultiStateButton : public ui::Button {
public:
    enum MultiState { InCloud, Downloading, OnPhone };

    using Button::Button;
    void setMultiState(MultiState state);
};

class KRVideoListCell : public ui::TableViewCell {
public:
    KRVideoListCell();

    std::shared_ptr<ui::Label> timelabel;
    std::shared_ptr<MultiStateButton> stateButton;
};

// The button for live video, and on a card the clips of the cloud or of the phone.
class KRVideoListView : public devices::KRDeviceView {
public:
    explicit KRVideoListView(const QRectF& frame);

    std::shared_ptr<ui::Button> cameraBtn;
    std::shared_ptr<ui::KRSegment> segment;
    std::shared_ptr<ui::TableView> tableView;
    std::shared_ptr<ui::ImageView> noDataView;

    void layoutSubviews() override;

private:
    std::shared_ptr<ui::ImageView> card_;
};

}  // namespace camera
