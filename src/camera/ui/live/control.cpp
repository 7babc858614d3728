// The live page turns the camera, and chooses quality and mirror of its picture.
#include "camera/ui/cmrecord.h"
#include "camera/ui/live/cmlivevc.h"
#include "model/userdefault.h"
#include "platform/files.h"

namespace camera {

using namespace std::chrono_literals;

namespace {

enum Command { Up = 0, Down = 2, Left = 4, Right = 6, Store = 30, Recall = 31 };  // each slot has two numbers
enum Parameter { FlipParameter = 5, QualityParameter = 16 };
enum FlipBit { LeftRight = 1, UpDown = 2 };

}  // namespace

// The picture is turned, so the button at the phone's left lies below it. A swipe drags the scene along.
void CMLiveVC::wireControl()
{
    using Swipe = ui::SwipeGesture::Direction;
    auto& page = liveView();
    const auto step = [this](Command command) {
        return whileAlive([this, command](auto&) { channels().PTZControl(cameraID(), command); });
    };
    for (const auto& [button, command] : {std::pair{page.camera_left, Down},
                                          {page.camera_right, Up},
                                          {page.camera_up, Left},
                                          {page.camera_down, Right}})
        button->onTap(this, step(command));
    for (const auto& [direction, command] :
         {std::pair{Swipe::Left, Up}, {Swipe::Right, Down}, {Swipe::Up, Right}, {Swipe::Down, Left}})
        swipes_.push_back(std::make_shared<ui::SwipeGesture>(direction, step(command)));
    page.gesturEnabledChanged =
        whileAlive([this](bool enabled) { enabled ? addGestures() : removeGestures(); });

    page.rotater_lf->onTap(
        this, [this] { rotate(*liveView().rotater_lf, CruiseAcross, "水平旋转开始", "水平旋转结束"); });
    page.rotater_up->onTap(
        this, [this] { rotate(*liveView().rotater_up, CruiseUpDown, "垂直旋转开始", "垂直旋转结束"); });
    page.turner_lf->onTap(this, [this] { turn(LeftRight); });
    page.turner_up->onTap(this, [this] { turn(UpDown); });
    page.presetPopView->delegate = this;
    page.resorution->setDelegate(this);
}

void CMLiveVC::addGestures()
{
    for (const auto& swipe : swipes_)
        view()->addGesture(swipe);
}

void CMLiveVC::removeGestures()
{
    for (const auto& swipe : swipes_)
        view()->removeGesture(swipe);
}

// Cruising

void CMLiveVC::rotate(ui::Button& button, Cruise cruise, const QString& started, const QString& ended)
{
    const bool starts = !button.isSelected();
    if (starts ? !session_->startCruise(cruise) : !channels().PTZControl(cameraID(), cruise + 1))
        return;
    button.setSelected(starts);
    makeToast(starts ? started : ended);
}

// The session has the camera stop, too.
void CMLiveVC::didEnterBackground()
{
    stopRecording();
    liveView().rotater_lf->setSelected(false);
    liveView().rotater_up->setSelected(false);
}

// Presets. Their pictures lie apart from the camera's media, and so outlive the clearing of those.

QString CMLiveVC::presetPath() const
{
    return platform::insideDocuments(plainPath({"Documentation", cameraID(), "Preset"}));
}

QString CMLiveVC::presetFile(int slot) const
{
    return platform::insideFolder(presetPath(), QStringLiteral("preset%1.png").arg(slot));
}

ui::Image CMLiveVC::getImageForPreset(int slot) const
{
    const auto icon = readPicture(presetFile(slot), (2 * CMPresetPopView::slotSize).toSize());
    return icon.isNull() ? ui::Image() : ui::Image(icon, 2);
}

void CMLiveVC::didSelectAtIndex(CMPresetPopView& popView, int slot)
{
    if (slot < 0 || slot >= CMPresetPopView::slotCount)
        return;
    if (!popView.editModel() && !getImageForPreset(slot).isNull()) {
        runPreset(slot);
    } else if (presetValue(slot)) {
        storeIconForPreset(slot);
        popView.endEditing();  // else the next tap, meant to turn there, would store over another position
        popView.setNeedsLayout();
    }
}

bool CMLiveVC::presetValue(int slot)
{
    return channels().PTZControl(cameraID(), Store + 2 * slot);
}

void CMLiveVC::runPreset(int slot)
{
    channels().PTZControl(cameraID(), Recall + 2 * slot);
}

// JPEG, whatever the name says. Without a live picture the slot stays empty: an old one may show another
// place.
void CMLiveVC::storeIconForPreset(int slot)
{
    const auto file = presetFile(slot);
    if (isLive_ ? !writeJpeg(file, myGLViewController_->view()->snapshot(), 100)
                : !platform::removePath(file))
        makeToast("预置位图片保存失败");
}

// Quality

QString CMLiveVC::titleForItemAtIndex(int index)
{
    return index == Smooth ? "流畅" : index == High ? "高清" : "标清";
}

int CMLiveVC::streamOf(int quality)
{
    return quality == Smooth ? 5 : quality == High ? 1 : 3;
}

void CMLiveVC::showResolution(int index)
{
    resolution_ = index;
    liveView().resorution->setSelectedIndex(index == Smooth || index == High ? index : Standard);
}

void CMLiveVC::setResolution(int index)
{
    showResolution(index);
    channels().CameraControl(cameraID(), QualityParameter, streamOf(index));
    getCameraParamsAfter(3s);
}

void CMLiveVC::chooseResolution(int index)
{
    setResolution(index);
    const auto& preferences = model::ZDUserDefault::sharedDefault();
    preferences.setCameraResorution(index, phoneNum(), cameraID());
    preferences.synchronize();
}

// Mirroring

// The camera is told both mirrors at once, so the other one has to be known.
void CMLiveVC::turn(int flipBit)
{
    if (flip_) {
        if (channels().CameraControl(cameraID(), FlipParameter, *flip_ ^ flipBit)) {
            *flip_ ^= flipBit;
            hasTurned_ = true;
        }
    } else if (channels().GetCGI(cameraID(), cameraParamsReply)) {
        waitingTurns_ ^= flipBit;
        platform::after(this, 3s, [this] { turnUntold(); });
    }
    syncFlip();
}

// A camera that hasn't told its mirrors, and may never do so, is taken to have none set.
void CMLiveVC::turnUntold()
{
    if (flip_ || !waitingTurns_)
        return;
    if (channels().CameraControl(cameraID(), FlipParameter, waitingTurns_))
        flip_ = waitingTurns_;
    else
        waitingTurns_ = 0;
    syncFlip();
}

void CMLiveVC::getCameraParamsAfter(platform::Ms delay)
{
    platform::after(this, delay, [this] { getCameraParams(); });
}

void CMLiveVC::ParamNotify(int code, const Params& params)
{
    const auto* picture = std::get_if<CameraParams>(&params);
    if (!picture || code != cameraParamsReply)
        return;
    if (hasTurned_ && !waitingTurns_)
        return;
    const int told = picture->flip & (LeftRight | UpDown), turns = flip_.value_or(waitingTurns_);
    const bool isFromBefore = std::exchange(waitingTurns_, 0) && flip_ != told;
    flip_ = told;
    isFromBefore ? turn(turns) : syncFlip();
}

void CMLiveVC::syncFlip()
{
    const int flip = flip_.value_or(waitingTurns_);
    liveView().turner_lf->setSelected(flip & LeftRight);
    liveView().turner_up->setSelected(flip & UpDown);
}

}  // namespace camera
