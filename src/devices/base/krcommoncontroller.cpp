#include "devices/base/krcommoncontroller.h"

#include "cloud/data/datasdk.h"
#include "home/inturn.h"

namespace devices {

KRCommonView::KRCommonView(const QRectF& frame)
    : KRFakeNavigationView(frame),
      scrollView_(add<ui::ScrollView>(QRectF(0, 74, width(), height() - 74))),
      keyboard_(scrollView_)
{
    setBackgroundColor(ui::look::formGround);
    fakeNavigationBar().titleLabel().setText(QStringLiteral("通用控制界面"));
    scrollView_->setGrowsWithParent(true);
    scrollView_->setBounces(false);
    scrollView_->setShowsVerticalScrollIndicator(false);
    scrollView_->setShowsHorizontalScrollIndicator(false);
}

void KRCommonController::viewDidLoad()
{
    const auto ground = view()->backgroundColor();
    KRDevicePage::viewDidLoad();
    view()->setBackgroundColor(ground);
    getDataPointsAndLastData();
}

// There is a card for each data point, also where there is nothing to be read. Without a schema it has only
// its number.
bool KRCommonController::drawsDataPoint(int dpId, const QJsonObject& description)
{
    auto& card = cards_[dpId];
    if (!card) {
        const auto schema = model::KRSchema::schemaWithDictionary(description);
        card = std::make_shared<KRDPView>(
            dpId, schema.value_or(model::KRSchema()),
            whileAlive([=, this](const QJsonObject& command) { commit(dpId, command); }));
        placeCards();
    }
    return card->showsValues();
}

// In the order of the cloud's list, whichever was described first.
void KRCommonController::placeCards()
{
    auto& list = deviceView().scrollView();
    double top = 0;
    for (const auto& dpId : std::as_const(device()->dataPoints)) {
        const auto& card = cards_[int(platform::integerOf(dpId))];
        if (!card)
            continue;
        if (!card->superview())
            list.addSubview(card);
        card->setFrame(0, top, card->width(), card->height());
        top += card->height() + 10;
    }
    list.setContentSize({list.contentSize().width(), top + 44});
}

KRDPView* KRCommonController::getDpViewForPointPath(const QString& pointPath) const
{
    const auto dpId = dataPointAtPath(*device(), pointPath);
    const auto card = dpId ? cards_.find(*dpId) : cards_.end();
    return card == cards_.end() ? nullptr : card->second.get();
}

void KRCommonController::didReceiveNotifyMessageAtPointPath(const QString& pointPath, std::optional<int>,
                                                            const QString& command, const QString& message)
{
    KRDevicePage::didReceiveNotifyMessageAtPointPath(pointPath, {}, command, message);  // of any type
}

void KRCommonController::updateDpCmd(const QJsonObject& value, int dpId)
{
    if (const auto& card = cards_[dpId])
        card->show(value);
}

// Always through the cloud. The control shows the command already, so a refused one is taken back.
void KRCommonController::commit(int dpId, const QJsonObject& command)
{
    const auto sending = showsWhenTaken(dpId, command, {}, [=, this] { cards_[dpId]->takeBack(command); });
    const auto send = [=, to = *device()](const cloud::Done& answered) {
        cloud::ZuvoDataSDK::sharedDataSDK().publishDatapoint(to.appId, to.epId(), dpId, {.data = command},
                                                             answered);
    };
    home::sendInTurn(*device(), dpId, send, guard(sending.answered), sending.leaves);
}

}  // namespace devices
