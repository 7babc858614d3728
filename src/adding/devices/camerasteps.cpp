#include "adding/devices/camerasteps.h"

namespace adding {

void KRCamNetChooseVC::loadView()
{
    const auto page = std::make_shared<KRCamNetChooseView>(wholeScreen());
    setView(page);
    page->fakeNavigationBar().titleLabel().setText("智能摄像头添加");
    page->fakeNavigationBar().leftButton().onTap(this, [this] { popPage(); });
    auto& wifiButton = addChoice(100, "Y【有线方案】无线模式", "无线模式");
    wifiButton.onTap(this, &KRCamNetChooseVC::wifiButtonClick);
    auto& lanButton = addChoice(252, "Y【有线方案】有线模式", "有线模式");
    lanButton.onTap(this, &KRCamNetChooseVC::lanButtonClick);
}

ui::Button& KRCamNetChooseVC::addChoice(double top, const QString& picture, const QString& title)
{
    const auto button = view()->addButton(
        {.frame = {40, top, 240, 132}, .picture = picture + ".png", .pressed = picture + "_h.png"});
    button->addLabel({.frame = {0, 96, 240, 28}, .text = title, .align = Qt::AlignCenter});
    return *button;
}

void KRCamNetChooseVC::begin(Flow flow)
{
    if (isOnTop())
        ConfigProcessMgr::startConfig(flow, supperViewController() ? *supperViewController() : *this);
}

void KRCamConfigSuccessVC::viewDidLoad()
{
    ConfigStep::viewDidLoad();
    KRCamConfigSuccessView& page = stepView();
    page.addHeading("添加完成", 80, 60);
    page.addTip({50, 160, 220, 70},
                "配置wifi信息后，即时您摄像头的网线不可用，我们依然可以保证您的摄像头正常工作。")
        ->setTextColor(Qt::black);
    page.addPicture({.frame = {0, 220, 320, page.height() - 220 - 50}, .name = "Y【有线方案】图示1.png"})
        ->setGrowsWithParent(true);
    page.addBottomButton("完成", 50).onTap(this, &KRCamConfigSuccessVC::nextBtnClick);
}

}  // namespace adding
