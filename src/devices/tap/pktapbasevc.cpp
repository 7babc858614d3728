#include "devices/tap/pktapbasevc.h"

#include "model/userdefault.h"

namespace devices::tap {

using namespace ui;

void PKTapBaseVC::setDevice(const home::KRDeviceInfo& sensor)
{
    *device_ = sensor;
    device_->dpid = tapPoint;
}

void PKTapBaseVC::loadView()
{
    setView(std::make_shared<PKTapView>(wholeScreen(), tapType_));
}

void PKTapBaseVC::viewDidLoad()
{
    phoneNum_ = PKTapPublic::phoneNum();
    tapView().tableView().setDataSource(this);
    tapView().tableView().setDelegate(this);
    tapView().enableButton().onTap(this, [this](ui::Control& power) {
        if (!power.isTurnedAlready())
            enableButtonClick();
    });
    platform::after(this, 100ms, [this] { initInfo(); });
}

void PKTapBaseVC::buttonDisable()
{
    platform::cancel(release_);
    tapView().enableButton().setEnabled(false);
    release_ = platform::after(this, 10s, [this] { timeOutEnableButton(); });
}

void PKTapBaseVC::buttonEnable()
{
    platform::cancel(release_);
    tapView().enableButton().setEnabled(true);
}

// Five taps

DefaultNotice& PKFivTapVC::findPhone()
{
    if (!findPhone_) {
        const linkage::NoticeRule rule{
            .dpId = tapPoint,
            .cmd = {{"mtap", tapType()}},
            .message = QStringLiteral("找手机"),
            .push_sound = linkage::phoneFinderSound,
            .findsPhone = true,
            .ruleDesc = linkage::tapDesc(device()->epId(), tapPoint, tapType(), 1)};
        findPhone_.emplace(device(), rule, model::ZDUserDefault::sharedDefault().pellik5TapForUser,
                           [this] { redraw(); });
    }
    return *findPhone_;
}

void PKFivTapVC::redraw()
{
    tapView().enableButton().setSelected(findPhone_->isOn());
    findPhone_->isBusy() ? buttonDisable() : buttonEnable();
    if (findPhone_->isUnknown())
        rereading_.readSoon(std::chrono::seconds(5));
}

std::shared_ptr<TableViewCell> PKFivTapVC::cellForRow(TableView& table, const IndexPath&)
{
    const auto cell = table.reusableCell<PKTapCell>("PKTapCell");
    cell->epImageView().setImage(Image::named("V【TQ7Pellik版】$图标手机.png"));
    cell->epNameLabel().setText(QStringLiteral("手机本机(锁屏后使用)"));
    cell->actionLabel().setText(QStringLiteral("手机发出声音,方便用户寻找手机的位置(默认功能)"));
    return cell;
}

}  // namespace devices::tap
