#include "devices/tap/pkmainvc.h"

#include "devices/tap/pkactionsvc.h"
#include "devices/tap/pksettingvc.h"
#include "ui/kit/window.h"
#include "ui/pages/prepareguid.h"
#include "ui/widgets/alerts.h"

namespace devices::tap {

using namespace ui;

PKMainView::PKMainView(const QRectF& frame) : KRDeviceView(frame)
{
    scrollView_ = add<ScrollView>();
    scrollView_->setBackgroundColor(look::formGround);
    scrollView_->setPagingEnabled(true);
    scrollView_->setShowsHorizontalScrollIndicator(false);
    scrollView_->setShowsVerticalScrollIndicator(false);
    scrollView_->setDelegate(this);
    pageControl_ = add<PageDots>();
    pageControl_->setCurrentColor(look::tapSign);
    pageControl_->setOtherColor(look::rule);
    pageControl_->on(Event::ValueChanged, this, &PKMainView::turnToDot);
}

void PKMainView::addPage(const std::shared_ptr<View>& page)
{
    scrollView_->addSubview(page);
    pageControl_->setNumberOfPages(int(scrollView_->subviews().size()));
    setNeedsLayout();
}

void PKMainView::layoutSubviews()
{
    KRDeviceView::layoutSubviews();
    scrollView_->setFrame(0, barHeight, width(), height() - barHeight - 30);
    int count = 0;
    for (const auto& page : scrollView_->subviews())
        page->setFrame(count++ * width(), 0, width(), scrollView_->height());
    scrollView_->setContentSize({count * width(), scrollView_->height()});
    pageControl_->setFrame(width() / 2 - 50, height() - 30, 100, 20);
}

void PKMainView::didScroll(ScrollView&)
{
    const double x = std::floor(scrollView_->contentOffset().x());
    pageControl_->setCurrentPage(int(std::floor((x - width() / 2) / width())) + 1);
}

void PKMainView::turnToDot()
{
    scrollView_->setContentOffset({pageControl_->currentPage() * width(), 0}, true);
}

// The page

void PKMainVC::viewDidLoad()
{
    KRDevicePage::viewDidLoad();
    setDataPoints({batteryPoint});
    view()->setBackgroundColor(look::offerGround);
    deviceView().setIsLightContent(false);
    initTapVC();
}

void PKMainVC::initTapVC()
{
    const std::shared_ptr<PKTapBaseVC> pages[] = {
        std::make_shared<PKTwTapVC>(2), std::make_shared<PKThrTapVC>(3), std::make_shared<PKFouTapVC>(4),
        std::make_shared<PKFivTapVC>(), std::make_shared<PKSixTapVC>(6)};
    for (const auto& page : pages) {
        deviceView().addPage(page->view());
        page->setDevice(*device());
        addChild(page);
    }
    PrepareGuid::showPellikGuid();
}

std::shared_ptr<Controller> PKMainVC::makeSettingVC()
{
    return std::make_shared<PKSettingVC>(device());
}

void PKMainVC::updateDpCmd(const QJsonObject& value, int dpId)
{
    if (dpId == batteryPoint && platform::boolOf(value["power"]) && !isShowPowerLow_ &&
        navigationController())
        showPowerLow();
}

void PKMainVC::showPowerLow()
{
    isShowPowerLow_ = true;
    const auto name = givenName(*device());
    const auto alert = std::make_shared<ZuvoSingleAlertView>();
    alert->subMutiMessage().setText(
        QStringLiteral("%1电池电量低，请及时更换电池\n电池型号：CR2032\n更换时电池正极向下，确保设备正常工作")
            .arg(name.isEmpty() ? QStringLiteral("Pellik") : name));
    alert->sureButton().setTitle(QStringLiteral("知道了"));
    alert->showInView(*Window::key(), whileAlive([this] { isShowPowerLow_ = false; }));
}

}  // namespace devices::tap
