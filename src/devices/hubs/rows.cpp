#include "devices/hubs/rows.h"

#include "devices/base/listicon.h"
#include "model/devicetypes.h"
#include "ui/kit/forms.h"

namespace devices {

using namespace ui;

QString hubSignalPicture(int signal)
{
    const qint64 level = std::min(std::abs((qint64(signal) + 25) / 25 - 1), qint64(3));
    return QStringLiteral("S【Ostrel管理】$Ostrel信号%1.png").arg(level);
}

QString endPointSignalPicture(int signal)
{
    return QStringLiteral("S【Ostrel管理】$设备信号%1.png").arg((std::clamp(signal, 1, 100) - 1) / 25 + 1);
}

QJsonArray faceOf(const home::ZuvoModel& hub)
{
    QJsonArray face{hub.gwId,    hub.alias(), hub.online,    hub.signal,
                    hub.ability, hub.islocal, hub.isCurrent, hub.hasCurrentDevices};
    for (const auto& device : hub.devices)
        face += QJsonArray{device->epId(), device->epType, device->alias(), device->online, device->signal};
    return face;
}

MyZuvoHeadView::MyZuvoHeadView()
{
    setSelectionStyle(Selection::None);
    addPicture({.frame = {0, 0, 320, hubRowHeight}, .name = "zuvo_cell.png", .mode = ContentMode::Stretch});
    icon_ = addPicture({.frame = {12, 6, 48, 48}});
    name_ = addLabel({.frame = {70, 8, 165, 24}, .size = 16, .shrinks = true});
    dot_ = addPicture({.frame = {70, 38, 8, 8}});
    status_ = addLabel({.frame = {84, 32, 150, 20}, .size = 14, .color = look::softText});
    signal_ = addPicture({.frame = {246, 18, 24, 24}});
    alert_ = addPicture({.frame = {262, 32, 12, 12}});
    arrow_ = addPicture({.frame = {286, 20, 20, 20}});
}

void MyZuvoHeadView::setZuvo(const Hub& zuvo)
{
    zuvo_ = zuvo;
    name_->setText(zuvo->alias());
    icon_->setImage(Image::named(model::hubPictureName(zuvo->ability)));
    icon_->setAlpha(isOnline() ? 1 : 0.7);
    showSignal();
    showStatus();
}

void MyZuvoHeadView::setOpen(bool open)
{
    arrow_->setImage(Image::named(open ? "arrow_up.png" : "arrow_down.png"));
}

void MyZuvoHeadView::showSignal()
{
    if (zuvo_->ability & home::isWired)
        signal_->setImage(Image::named(isOnline() ? "wire_online.png" : "wire_offline.png"));
    else
        signal_->setImage(Image::named(hubSignalPicture(isOnline() ? zuvo_->signal : 0)));
}

void MyZuvoHeadView::showStatus()
{
    const auto show = [this](const char* color, const QString& text, const char* alert = nullptr) {
        dot_->setImage(Image::named(QStringLiteral("S【Ostrel管理】$设备指示灯%1.png").arg(color)));
        status_->setText(text);
        alert_->setImage(alert ? Image::named(alert) : Image());
    };
    const auto all = zuvo_->devices.size();
    const auto online = std::ranges::count_if(zuvo_->devices, &home::KRDevice::online);
    if (!zuvo_->isCurrent || (zuvo_->online && !zuvo_->hasCurrentDevices))
        show("灰色", "状态未知");
    else if (!zuvo_->online)
        show("灰色", "离线", "signal_offline.png");
    else if (all == 0)
        show("灰色", "暂无设备");
    else if (online < all)
        show("橙色", QStringLiteral("%1/%2在线").arg(online).arg(all), "signal_excp.png");
    else
        show("绿色", QStringLiteral("%1在线").arg(all));
}

MyZuvoCell::MyZuvoCell()
{
    setSelectionStyle(Selection::None);
    setBackgroundColor(rgb(0xffffff, 0.85));
    icon_ = addPicture({.frame = {28, 10, 40, 40}});
    name_ = addLabel({.frame = {80, 10, 180, 40}, .size = 12});
    signal_ = addPicture({});
    addPicture({.frame = {0, hubRowHeight - 2, 320, 2},
                .name = "zuvo_device_sep.png",
                .mode = ContentMode::Stretch});
}

void MyZuvoCell::setDevice(const EndPoint& device)
{
    device_ = device;
    icon_->setImage(listIconOf(*device));
    name_->setText(device->alias());
    signal_->setImage(Image::named(device->online ? endPointSignalPicture(device->signal)
                                                  : "F【Ostrel管理】$离线图标.png"));
    signal_->setFrame(device->online ? QRectF(278, 18, 24, 24) : QRectF(276, 23, 28, 14));
}

}  // namespace devices
