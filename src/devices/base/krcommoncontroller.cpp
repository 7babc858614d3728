#include "devices/base/krcommoncontroller.h"

#include "cloud/data/datasdk.h"
#include "ui/kit/toast.h"

namespace devices {

KRCommonView::KRCommonView(const QRectF& frame)
    : KRFakeNavigationView(frame),
      scrollView_(add<ui::ScrollView>(QRectF(0, 74, width(), height() - 74))),
      keyboard_(scrollView_)
{
    setBackgroundColor(ui::rgb(0xf8f8f8));
    fakeNavigationBar().titleLabel().setText(QStringLiteral("通用控制界面"));
    scrollView_->setGrowsWithParent(true);
    scrollView_->setBounces(false);
    scrollView_->setShowsVerticalScrollIndicator(false);
    scrollView_->setShowsHorizontalScrollIndicator(false);
}

void KRCommonController::viewDidLoad()
{
    bar()->leftButton().onTap(this, &KRCommonController::goBack);
    const auto addCards = [this](const cloud::Answer& answer) {
        const auto points = answer.list(QStringLiteral("dp_list"));
        if (!points)
            return ui::makeToast(*view(), QStringLiteral("获取信息失败"));
        for (const auto& point : *points)
            addCard(int(platform::integerOf(point)));
    };
    cloud::ZuvoDataSDK::sharedDataSDK().listEndpointDp(device()->appId, device()->epId(), guard(addCards));
}

void KRCommonController::addCard(int dpId)
{
    cards_.push_back(std::make_shared<KRDPView>(device()->appId, device()->epId(), dpId,
                                                whileAlive([this](KRDPView& card) { place(card); })));
    cards_.back()->load();
}

// A card is shown once it knows its rows, at its place among those that know theirs.
void KRCommonController::place(KRDPView& card)
{
    auto& list = deviceView().scrollView();
    list.addSubview(card.shared_from_this());
    double top = 0;
    for (const auto& one : cards_) {
        if (!one->superview())
            continue;
        one->setFrame(0, top, one->width(), one->height());
        top += one->height() + 10;
    }
    list.setContentSize({list.contentSize().width(), top + 44});
}

KRDPView* KRCommonController::getDpViewForPointPath(const QString& pointPath) const
{
    const auto card = std::ranges::find_if(
        cards_, [&](const auto& one) { return home::isSameId(one->pointPath(), pointPath); });
    return card == cards_.end() ? nullptr : card->get();
}

void KRCommonController::didReceiveNotifyMessageAtPointPath(const QString& pointPath, std::optional<int>,
                                                            const QString& command, const QString&)
{
    if (auto* card = getDpViewForPointPath(pointPath))
        card->updateAtPointPath(pointPath, platform::parseJson(command));
}

}  // namespace devices
