#include "camera/ui/videolist/krvideolistview.h"

#include "ui/kit/forms.h"

namespace camera {

using ui::Image;

void MultiStateButton::setMultiState(MultiState state)
{
    constexpr const char* pictures[]{"S【设备控制】$按钮下载.png", "S【设备控制】$按钮删除.png",
                                     "S【设备控制】$按钮播放.png"};
    setBackgroundImage(Image::named(pictures[state]));
}

KRVideoListCell::KRVideoListCell()
{
    setBackgroundColor(Qt::transparent);
    timelabel = contentView().addLabel({.frame = {5, 12, 200, 20}, .size = 14});
    stateButton = contentView().add<MultiStateButton>(QRectF(245, 14, 16, 16));
    stateButton->setUserInteractionEnabled(false);  // a tap is the row's
}

KRVideoListView::KRVideoListView(const QRectF& frame) : KRDeviceView(frame)
{
    cameraBtn = addButton({.frame = {width() / 2 - 40, 82, 80, 80},
                           .background = "S【设备控制】$实时播放.png",
                           .pressedBackground = "S【设备控制】$实时播放_h.png"});
    addLabel({.frame = {0, 166, width(), 22}, .text = "实时视频", .size = 14, .align = Qt::AlignCenter});

    card_ = addPicture({.name = "S【设备控制】$消息纪录背景.png", .mode = ui::ContentMode::Fill});
    dress(*card_, ui::ViewForm{.radius = 6, .border = ui::look::line, .clips = true});
    card_->setUserInteractionEnabled(true);
    card_->addLabel({.frame = {15, 4, 100, 24}, .text = "历史记录", .bold = true});
    // Else an empty list would say that the camera never recorded anything.
    card_->addLabel(
        {.frame = {15, 27, 110, 16}, .text = "云端仅最近12小时", .size = 11, .color = ui::look::stampText});
    card_->addLine({0, 47.5, 300, 0.5});
    segment = card_->add<ui::KRSegment>(QRectF(130, 10, 158, 28));
    segment->setImages({Image::named("btn_tab_cloud.png"), Image::named("btn_tab_local.png")});
    segment->setHImages({Image::named("btn_tab_cloud_h.png"), Image::named("btn_tab_local_h.png")});
    tableView = card_->add<ui::TableView>();
    tableView->setBackgroundColor(Qt::transparent);
    tableView->setSeparatorColor(ui::look::line);
    tableView->setSeparatorInset(5, 5);
    tableView->setRowHeight(44);
    noDataView = card_->addPicture({.name = "camera_null.png", .hidden = true});
}

void KRVideoListView::layoutSubviews()
{
    KRDeviceView::layoutSubviews();
    card_->setFrame(10, 202, width() - 20, height() - 212);
    tableView->setFrame(10, 48, card_->width() - 20, card_->height() - 48);
    noDataView->setCenter(tableView->center());
}

}  // namespace camera
