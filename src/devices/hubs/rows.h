#pragma once

#include "home/zuvomodel.h"
#include "ui/kit/swipecell.h"

// The rows of lists of hubs and their end points. The page chooses what a swipe uncovers.
namespace devices {

using Hub = std::shared_ptr<home::ZuvoModel>;
using EndPoint = std::shared_ptr<home::KRDeviceInfo>;

inline constexpr double hubRowHeight = 60;
enum RowButton { editButton, deleteButton };

// A hub: its name, kind and signal, and how many of its end points are on line.
class MyZuvoHeadView : public ui::SwipeCell {
public:
    MyZuvoHeadView();

    const Hub& zuvo() const { return zuvo_; }
    void setZuvo(const Hub& zuvo);
    void setOpen(bool open);

private:
    bool isOnline() const { return zuvo_->isCurrent && zuvo_->online; }
    void showSignal();
    void showStatus();

    Hub zuvo_;
    std::shared_ptr<ui::ImageView> icon_, dot_, signal_, alert_, arrow_;
    std::shared_ptr<ui::Label> name_, status_;
};

// An end point: its kind, name and signal.
class MyZuvoCell : public ui::SwipeCell {
public:
    MyZuvoCell();

    const EndPoint& device() const { return device_; }
    void setDevice(const EndPoint& device);

private:
    EndPoint device_;
    std::shared_ptr<ui::ImageView> icon_, signal_;
    std::shared_ptr<ui::Label> name_;
};

// All that these rows show of a hub and its end points.
QJsonArray faceOf(const home::ZuvoModel& hub);

// The pictures of a signal's strength, from 0 to 100.
QString hubSignalPicture(int signal);
QString endPointSignalPicture(int signal);

}  // namespace devices
