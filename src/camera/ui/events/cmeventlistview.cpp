#include "camera/ui/events/cmeventlistview.h"

#include "camera/ui/sideways.h"
#include "platform/files.h"
#include "ui/kit/forms.h"

namespace camera {

using ui::ContentMode;
using ui::Image;

namespace {

constexpr double timeLine = 79;  // from the left edge
constexpr double bottomHigh = 80;
constexpr double descWide = 160;

double heightOf(const QString& desc)
{
    ui::Label label({}, desc);
    label.setFont(ui::font(12));
    label.setNumberOfLines(0);
    return std::min(label.sizeThatFits({descWide, 2000}).height(), 2000.0);
}

}  // namespace

// CMEventListCell

CMEventListCell::CMEventListCell(const QString& reuseIdentifier)
    : TableViewCell(Style::Default, reuseIdentifier)
{
    auto& content = contentView();
    setBackgroundColor(Qt::transparent);
    verticalLine_ = content.addLine({}, Qt::lightGray);
    icon_ = content.addPicture({.name = cloudPicture("左1")});
    icon_type_ = content.addPicture({});
    label_ = content.addLabel({.size = 14, .lines = 3});
    sublabel_ = content.addLabel({.size = 12, .color = ui::look::softText});
    thumbnail_ = content.addPicture({.mode = ContentMode::Stretch});
    thumbnail_->setClipsToBounds(true);
    thumbnail_->setCornerRadius(3);
    videoIcon_ = content.addPicture({.name = cloudPicture("缩略图播放")});
}

double CMEventListCell::heightFor(const CMRecord& record)
{
    static QHash<QString, double> known;  // a long list has two texts
    if (!known.contains(record.desc))
        known.insert(record.desc, std::max(heightOf(record.desc) + 40, 70.0));
    return known[record.desc];
}

void CMEventListCell::setRecord(const CMRecord& record)
{
    record_ = record;
    icon_type_->setImage(Image::named(cloudPicture(record.isVideo() ? "播放" : "相机")));
    label_->setText(record.desc);
    sublabel_->setText(record.date().toString("yyyy年M月d日 HH:mm"));
    const bool isHere = !record.localUrl.isEmpty();
    const auto sample = isHere ? readPicture(platform::insideDocuments(record.sampleUrl)) : QImage();
    thumbnail_->setImage(sample.isNull() ? Image::named(cloudPicture(isHere ? "缩略图" : "云"))
                                         : Image(sample));
    videoIcon_->setHidden(!isHere || !record.isVideo());
    setNeedsLayout();
}

void CMEventListCell::layoutSubviews()
{
    TableViewCell::layoutSubviews();
    const double middle = height() / 2;
    verticalLine_->setFrame(timeLine - 0.25, 0, 0.5, height());
    icon_->setFrame(26, middle - 10, 20, 20);
    icon_type_->setFrame(timeLine - 15, middle - 15, 30, 30);
    label_->setFrame(timeLine + 23, 19, descWide, std::max(heightOf(record_.desc), 18.0));
    sublabel_->setFrame(timeLine + 25, label_->frame().bottom() + 1, 140, 16);
    if (record_.localUrl.isEmpty())
        thumbnail_->setFrame(width() - 53, middle - 12.5, 25, 25);
    else
        thumbnail_->setFrame(width() - 68, middle - 22, 58, 44);
    videoIcon_->setFrame(width() - 51.5, middle - 12.5, 25, 25);
}

// CMEventListView

CMEventListView::CMEventListView(const QRectF& frame) : KRDeviceView(frame)
{
    tableView = std::make_shared<ui::TableView>();
    tableView->setBackgroundColor(backgroundColor());
    tableView->setSeparatorColor({});
    insertSubview(tableView, 0);

    headView = std::make_shared<ui::ImageView>(QRectF(0, 0, width(), headHigh),
                                               Image::named(cloudPicture("背景.jpg")));
    headView->setUserInteractionEnabled(true);
    line_ = headView->addLine({timeLine - 0.25, headHigh - 20, 0.5, 20}, Qt::lightGray);
    dot_ = headView->addPicture(
        {.frame = {timeLine - 5, headHigh - 30, 10, 10}, .name = cloudPicture("范围顶")});
    refreshBtn = headView->addButton({.frame = {26, headHigh - 34, 18, 18}, .picture = cloudPicture("刷新")});
    refreshBtn->setTouchMargins({14, 14, 14, 14});
    // Else an empty list would say that the camera never recorded anything.
    headView->addLabel({.frame = {timeLine + 12, headHigh - 35, 110, 20},
                        .text = "云端仅最近12小时",
                        .size = 12,
                        .color = Qt::white});

    timeTipView = addPicture({.frame = {10, 129, 72, 20}, .name = cloudPicture("时间"), .hidden = true});
    timelabel = timeTipView->addLabel(
        {.frame = {18, 0, 50, 20}, .size = 10, .color = Qt::white, .align = Qt::AlignCenter});
    noDataView = addPicture({.name = "camera_null.png"});

    bottomBar_ = addPicture({.name = cloudPicture("底"), .mode = ContentMode::Stretch});
    bottomBar_->setUserInteractionEnabled(true);
    videoBtn = bottomBar_->addButton(
        {.frame = {20, 20, 48, 48}, .color = Qt::white, .pressed = cloudPicture("录制按下")});
    liveBtn = bottomBar_->addButton({.frame = {width() / 2 - 37, 3, 74, 74}});
    pictureBtn =
        bottomBar_->addButton({.picture = cloudPicture("拍照"), .pressed = cloudPicture("拍照按下")});
    placeTurned(*pictureBtn, {48, 48}, {width() - 44, 44}, -90);  // its picture is drawn for the live page
    setCountDown(0);
    setOnline(false);
}

void CMEventListView::layoutSubviews()
{
    KRDeviceView::layoutSubviews();
    tableView->setFrame(0, barHeight, width(), height() - barHeight - bottomHigh);
    bottomBar_->setFrame(0, height() - bottomHigh, width(), bottomHigh);
    noDataView->setFrame((width() - 133) / 2, (barHeight + headHigh + height() - bottomHigh - 130) / 2, 133,
                         130);
}

void CMEventListView::noData(bool isEmpty)
{
    dot_->setHidden(isEmpty);
    line_->setHidden(isEmpty);
    noDataView->setHidden(!isEmpty);
    if (isEmpty)
        timeTipView->setHidden(true);
}

void CMEventListView::setOnline(bool online)
{
    const auto name = cloudPicture(online ? "实时" : "实时禁用");
    liveBtn->setImage(Image::named(name));
    liveBtn->setImage(Image::named(name + "按下"), ui::State::Highlighted);
}

void CMEventListView::setCountDown(int seconds)
{
    const bool counts = seconds > 0;
    videoBtn->setImage(counts ? Image() : Image::named(cloudPicture("录制")));
    videoBtn->setBackgroundImage(counts ? Image::named(cloudPicture("录像倒计时")) : Image());
    videoBtn->setTitle(counts ? QStringLiteral("%1s").arg(seconds) : QString());
    videoBtn->setUserInteractionEnabled(!counts);
}

}  // namespace camera
