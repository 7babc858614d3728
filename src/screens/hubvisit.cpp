#include "screens/hubvisit.h"

#include "home/datacache.h"
#include "home/notices.h"
#include "model/login.h"
#include "model/userdefault.h"
#include "platform/notifications.h"
#include "ui/kit/toast.h"
#include "ui/kit/window.h"
#include "ui/widgets/prompts.h"

namespace screens {
namespace {

void say(const QString& text)
{
    if (!text.isEmpty())
        ui::makeToast(text);
}

// Visits that were refused while the user is asked for another hub's password. That dialog keeps them, and
// they go on when it closes.
using Waiting = std::vector<platform::Task>;
std::weak_ptr<Waiting> waitingForDialog;

// Stands unseen in a page, and tells when that leaves the window.
class Departure : public ui::View {
public:
    explicit Departure(platform::Task left) : left_(std::move(left)) { setHidden(true); }

protected:
    void didMoveToWindow(ui::Window* window) override
    {
        if (!window && left_)
            platform::post(std::exchange(left_, nullptr));
    }

private:
    platform::Task left_;
};

class Visit : public std::enable_shared_from_this<Visit> {
public:
    struct Place {
        std::shared_ptr<ui::View> view;
        std::shared_ptr<ui::Controller> page{};  // none for a popup
    };

    Visit(Place place, const QString& gwId, const HubVisit& how, HubOperation work, HubVisited done)
        : place_(std::move(place)), gwId_(gwId), how_(how), work_(std::move(work)), done_(std::move(done))
    {
    }

    void begin()
    {
        if (how_.coversAtOnce)
            cover();
        work();
    }

private:
    void cover()
    {
        if (how_.seconds == 0)
            return;
        const auto timedOut = [weak = weak_from_this()] {
            if (const auto self = weak.lock())
                self->timedOut_ = true;
        };
        waiting_ = ui::Waiting(
            *place_.view,
            {.seconds = how_.seconds, .timeOut = how_.timeOut, .type = how_.overlay, .timedOut = timedOut});
    }

    void work()
    {
        work_([self = shared_from_this()](const home::HubAnswer& answer) { self->answered(answer); });
    }

    void answered(const home::HubAnswer& answer)
    {
        waiting_.end();
        static_cast<home::HubAnswer&>(outcome_) = answer;
        if (answer.ok || answer.event == workGivenUp)
            return end();
        const bool asks = how_.asks.contains(answer.event) && !isLate();
        const auto text = how_.texts.find(answer.event);
        say(text != how_.texts.end() ? text->second : asks ? QString() : how_.failure);
        asks ? ask() : end();
    }

    void ask()
    {
        const auto self = shared_from_this();
        if (isLate())
            return end();
        if (const auto waiting = waitingForDialog.lock())
            return waiting->push_back([self] { self->ask(); });
        const auto waiting = std::make_shared<Waiting>();
        waitingForDialog = waiting;
        const auto closed = [waiting] {
            waitingForDialog.reset();
            for (auto& next : std::exchange(*waiting, {}))
                platform::post(std::move(next));
        };
        const auto cancel = [=] {
            closed();
            self->outcome_.cancelled = true;
            self->end();
        };
        const auto dialog = makeDialog();
        const auto isOpen = std::make_shared<bool>(true);
        const std::weak_ptr<ui::View> shown = dialog;
        const std::weak_ptr<ui::View> departure = place_.view->add<Departure>([=] {
            if (!std::exchange(*isOpen, false))
                return;
            if (const auto left = shown.lock())
                left->removeFromSuperview();
            cancel();
        });
        const auto answered = [=] {
            *isOpen = false;
            if (const auto mark = departure.lock())
                mark->removeFromSuperview();
        };
        dialog->showInView(
            [=] {
                answered();
                cancel();
            },
            [=](const QString& password) {
                answered();
                closed();
                self->tryPassword(password);
            });
    }

    std::shared_ptr<ui::ZuvoDialog> makeDialog()
    {
        const auto known = home::KRDataCache::sharedInstance().zuvoWithGwId(gwId_);
        const auto heard = KovraConfigSDK::sharedConfigSDK().getBroadcastWithId(gwId_);
        QStringList names{how_.hubName, known ? known->alias() : QString(),
                          heard ? heard->gwAlias : QString(), QStringLiteral("主机")};
        names.removeAll(QString());
        const auto dialog = std::make_shared<ui::ZuvoDialog>();
        dialog->messageLabel().setText(names.first());
        dialog->setGwAbility(heard ? heard->gwAbility : known ? known->ability : 0);
        // One that was deleted still has its password, unless it was reset.
        if (!known && !std::exchange(hasAsked_, true))
            dialog->textField().setText(model::ZDUserDefault::sharedDefault().formerGwPwd(
                model::Login::atWork().user, gwId_.toLower()));
        return dialog;
    }

    void tryPassword(const QString& password)
    {
        cover();
        home::tryHubPassword(gwId_, password, [self = shared_from_this()](const home::HubAnswer& hello) {
            if (!hello.ok)
                return self->answered(hello);
            self->outcome_.typedPassword = true;
            self->work();
        });
    }

    bool isLate() const
    {
        return timedOut_ || (place_.page ? !place_.page->isShown() : !place_.view->window());
    }

    void end()
    {
        outcome_.isLate = isLate();
        const auto outcome = std::exchange(outcome_, {});  // its connection closes if nobody keeps it
        if (done_)
            done_(outcome);
    }

    Place place_;
    QString gwId_;
    HubVisit how_;
    HubOperation work_;
    HubVisited done_;
    HubOutcome outcome_;
    ui::Waiting waiting_;
    bool timedOut_ = false;
    bool hasAsked_ = false;
};

}  // namespace

void visitHub(ui::Controller& page, const QString& gwId, const HubVisit& how, HubOperation work,
              HubVisited done)
{
    const Visit::Place place{page.view(), page.shared_from_this()};
    std::make_shared<Visit>(place, gwId, how, std::move(work), std::move(done))->begin();
}

void visitHub(ui::View& popup, const QString& gwId, const HubVisit& how, HubOperation work, HubVisited done)
{
    const Visit::Place place{popup.shared_from_this()};
    std::make_shared<Visit>(place, gwId, how, std::move(work), std::move(done))->begin();
}

void deleteEndPoint(ui::Controller& page, const std::shared_ptr<home::KRDeviceInfo>& device, HubVisit how,
                    HubVisited done)
{
    if (how.failure.isEmpty())
        how.failure = QStringLiteral("删除失败！");
    const auto remove = [device](home::HubDone removed) {
        home::ZuvoModel::zuvoWithDevice(*device)->deleteDevice(device->epId(), std::move(removed));
    };
    visitHub(page, device->gwId, how, remove, [=](const HubOutcome& outcome) {
        if (outcome.ok) {
            if (const auto hub = home::KRDataCache::sharedInstance().zuvoWithDevice(*device))
                hub->dropDevice(device->epId());
            platform::notify(home::deviceDeleted, device);
        }
        if (done)
            done(outcome);
    });
}

}  // namespace screens
