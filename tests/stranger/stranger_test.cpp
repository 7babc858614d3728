#include "app/krmainvc.h"
#include "home/datacache.h"
#include "home/session.h"
#include "platform/http.h"
#include "platform/phone.h"
#include "screens/openpage.h"
#include "stranger/pagelist.h"
#include "stranger/threads.h"
#include "stranger/world.h"
#include "support/application.h"
#include "ui/kit/activity.h"
#include "ui/kit/pages.h"
#include "ui/pages/jjnavigationcontroller.h"
#include "ui/widgets/loadingview.h"
#include "ui/widgets/waitsheets.h"

#include <QElapsedTimer>
#include <QThread>

// A stranger taps, drags and types at random through the whole application, while the world around it fails.
// Nothing crashes, every wait ends, every page has a way back, and no page outlives its closing.
//
// STRANGER_SEED and STRANGER_TOUCHES ask for another or a longer run; STRANGER_TELLS=1 prints each step. The
// peers answer in their own time, so two runs with one seed part ways sooner or later.
namespace stranger {
namespace {

constexpr int touchesOfAVisit = 2500;  // after so many, little is left of the home

int fromEnvironment(const char* name, int otherwise)
{
    return qEnvironmentVariableIsSet(name) ? qEnvironmentVariableIntValue(name) : otherwise;
}

QString kindOf(const ui::Responder& pageOrView)
{
    return ui::shortName(typeid(pageOrView));
}

// What lasts from one visit to the next.
struct Stranger {
    Dice dice{quint32(fromEnvironment("STRANGER_SEED", 1))};
    Habits habits;
    QStringList entrances;  // those still to be taken in this round
    QMap<QString, int> touchesOn;
    int touches = 0;
};

// One visit to a newly furnished home: outings from the main page and back.
class Visit : public ApplicationTest {
public:
    explicit Visit(Stranger& stranger) : stranger_(stranger), dice_(stranger.dice)
    {
        finger_.tell = [this](const QString& deed) { count(), tell(deed); };
        finger_.meanwhile = [this] { world_.turn(), world_.turn(), pass(dice_.oneOf({0ms, 500ms, 1500ms})); };
        world_.tell = [this](const QString& event) { tell(event); };
    }

    void last(int touches)
    {
        const int end = stranger_.touches + touches;
        dice_.chance(80) ? startAtHome() : startAway();
        const int threadsAtFirst = threads();
        while (stranger_.touches < end && !HasFailure() && isSignedIn()) {
            hurry_ = dice_.oneOf({5, 5, 15, 80});
            enter();
            for (int steps = 10 + dice_.below(50); steps > 0 && stranger_.touches < end && !HasFailure();
                 --steps) {
                step();
                // It stays longer where it has hardly been.
                steps += novelty() > 0.6 ? dice_.chance(60) : novelty() < 0.15 || depth() == 1 ? -2 : 0;
            }
            if (dice_.chance(50))
                expectWaitsToEnd();
            expectWayBack();
        }
        world_.mend();
        if (!HasFailure()) {
            pass(450ms);
            expectWayBack();  // a push may have brought the application back, and opened a camera
            expectNoPageLeft();
            EXPECT_TRUE(sees([&] { return pass(1s), threads() <= threadsAtFirst; })) << "a thread is left";
        }
        if (HasFailure()) {
            screen.save("stranger");
            printf("The last steps:\n  %s\n", qUtf8Printable(trail_.join("\n  ")));
        }
    }

private:
    void TestBody() override {}

    void tell(const QString& what)
    {
        static const bool tells = fromEnvironment("STRANGER_TELLS", 0);
        trail_ += QString("%1 %2").arg(stranger_.touches).arg(what);
        if (tells)
            fprintf(stderr, "%s\n", qUtf8Printable(trail_.last()));
        if (trail_.size() > 60)
            trail_.removeFirst();
    }

    int depth() { return int(stack().viewControllers().size() + screen.window().pages().size()) - 1; }

    double novelty()
    {
        const double share = 10 + stranger_.touches / 300.0;
        return share / (share + stranger_.touchesOn.value(kindOf(page())));
    }

    void note(ui::Controller& page, int touches)
    {
        const auto kind = kindOf(page);
        stranger_.touchesOn[kind] += touches;
        if (page.className() != kind)
            stranger_.touchesOn[page.className()] += touches;
        pages_[page.weak_from_this()] = page.className();
        for (const auto& child : page.shownChildren())
            note(*child, touches);
    }

    void count()
    {
        ++stranger_.touches;
        note(page(), 1);
    }

    // Left to itself, the finger would seldom get to the last tiles and rows: it is set down at each in turn.
    void enter()
    {
        static const QStringList narrow{"0", "2", "MyOrderListVC", "MYSettingVC"};  // a number is a tab
        static const QStringList wide{
            "1", "MyZuvoVC", "SLLinkageListVC", "KRModeListVC", "MyBillsListVC", "KROneKeyVC"};
        auto& entrances = stranger_.entrances;
        const auto& cache = ::home::KRDataCache::sharedInstance();
        const auto further = furtherPages();
        if (entrances.isEmpty()) {
            entrances = narrow + wide + wide + wide;
            entrances += QStringList(5, "KROneKeyVC") + QStringList(3, "SLLinkageListVC") + further.keys();
            for (int count = 0; count < 8; ++count)
                entrances += dice_.oneOf(flowSteps());
            for (const auto& device : cache.endpoint_all())
                entrances += QStringList(device->epType.startsWith("1009") ? 2 : 1, device->epId());
        }
        const auto entrance = entrances.takeAt(dice_.below(entrances.size()));
        tell("enter " + entrance);
        world_.favourite = cache.getDeviceWithEpId(entrance) ? entrance : "00124b000000000f";
        if (entrance == "KROneKeyVC" || entrance == "PrepareGatewayVC" || entrance == "OneKeyWaitingVC")
            finger_.codes = world_.unpack();
        if (entrance.size() == 1)
            app::KRMainVC::shared()->setSelectedIndex(entrance.toInt());
        else if (flowSteps().contains(entrance))
            openFlowStep(entrance, page());
        else if (further.contains(entrance))
            stack().push(ui::makePage(entrance, further[entrance]));
        else if (wide.contains(entrance) || narrow.contains(entrance))
            stack().push(ui::makePage(entrance));
        else if (const auto device = cache.getDeviceWithEpId(entrance))
            stack().push(screens::pageOfDevice(device));
        for (int halves = dice_.chance(80) ? 3 : 0; halves > 0; --halves)
            pass(500ms);
    }

    void step()
    {
        if (const auto name = pageName(); std::exchange(helpedWith_, name) != name)
            world_.helpWith(name);
        world_.turn();
        finger_.touch({pageName(), depth(), novelty()});
        if (dice_.chance(4))
            screen.picture(0.5);  // painting can crash, too
        if (dice_.below(300) == 0)
            screen.window().setFrame(0, 0, 320, dice_.oneOf({480, 568, 568, 693}));
        if (dice_.chance(hurry_))
            return wait(dice_.oneOf({0ms, 100ms}));  // in a hurry: the answers come late
        pass(dice_.chance(97) ? 450ms : dice_.oneOf({3s, 20s, 70s}));
        for (int patience = dice_.chance(85) ? 10 : 0; patience > 0 && overlay(); --patience)
            breathe(), pass(500ms);
        if (dice_.chance(20))
            expectWaitsToEnd();
    }

    // The peers get some real time.
    void breathe()
    {
        QThread::msleep(1);
        wait(0ms);
    }

    // Time passes once the cloud has answered, as far as it is going to.
    void pass(platform::Ms time)
    {
        QElapsedTimer waiting;
        waiting.start();
        while (platform::requestsUnderWay() > unanswered_ &&
               waiting.elapsed() < (world_.isInOrder() ? 200 : 20))
            breathe();
        unanswered_ = platform::requestsUnderWay();
        wait(time);
        unanswered_ = std::min(unanswered_, platform::requestsUnderWay());
        note(page(), 0);
    }

    // What says that the user has to wait.
    ui::View* overlay()
    {
        ui::View* found = nullptr;
        forEachShown(screen.window(), [&](ui::View& view) {
            const auto* sign = dynamic_cast<ui::ActivitySign*>(&view);
            if (sign ? sign->isAnimating()
                     : dynamic_cast<ui::ZuvoLoadingView*>(&view) ||
                           dynamic_cast<ui::ZuvoCountBaseView*>(&view))
                found = &view;
        });
        return found;
    }

    // However bad the lines are.
    void expectWaitsToEnd()
    {
        for (auto waited = 0s; overlay() && waited < 15min; waited += 2s)
            breathe(), pass(2s);
        if (const auto* standing = overlay())
            ADD_FAILURE() << qPrintable(kindOf(*standing) + " never ends on " + pageName() + ": " +
                                        texts().join('|'));
    }

    bool isAtFirstPage()
    {
        const auto hit = screen.window().hitTest({160, screen.window().height() - 20});
        return depth() == 1 && hit && hit->isInside(*page().view());
    }

    void expectWayBack()
    {
        for (int tries = 0, least = depth(); !isAtFirstPage() && !HasFailure(); ++tries) {
            if (depth() < least)
                least = depth(), tries = 0;
            ASSERT_LT(tries, 1000) << qPrintable("No way back from " + pageName() + ": " + texts().join('|'));
            if (tries % 4 == 3)
                expectWaitsToEnd();
            finger_.tryToLeave(pageName(), tries);
            pass(450ms);
        }
        pass(450ms);
        if (isAtFirstPage() && page().hasAppeared())
            EXPECT_NE(screen.window().statusBar(), ui::Window::StatusBar::Hidden);
    }

    // The owner logs in again, unless the stranger has changed the password.
    bool isSignedIn()
    {
        for (int tries = 0; tries < 3 && pageName() == "KRLoginVC"; ++tries) {
            tell("log in");
            world_.mend();
            expectWaitsToEnd();
            expectWayBack();
            const auto fields = all<ui::TextField>();
            if (pageName() != "KRLoginVC")
                break;
            const bool isNewcomer = dice_.chance(10);  // who has no hub
            for (const auto& [field, text] : {std::pair(fields[0], isNewcomer ? "13700000000" : userPhone),
                                              std::pair(fields[1], userPassword)}) {
                if (field->becomeFirstResponder()) {
                    screen.key(Qt::Key_A, Qt::ControlModifier);
                    screen.commit(text);
                }
            }
            screen.window().endEditing();
            wait(1s);
            if (const auto* button = screen.find("登录"))
                screen.tap(*button);
            for (int halves = 0; halves < 4; ++halves)
                pass(500ms);
            for (int steps = isNewcomer ? 60 : 0; steps > 0; --steps)
                step();
            if (isNewcomer) {
                world_.mend();
                ::home::endSession(false);
                pass(1s);
            }
        }
        return pageName() != "KRLoginVC";
    }

    void expectNoPageLeft()
    {
        const auto left = [this] {
            QStringList names;
            for (const auto& [page, name] : pages_) {
                const auto alive = page.lock();
                const auto main = app::KRMainVC::shared();
                if (alive && !alive->navigationController() && alive != main && alive->parent() != main.get())
                    names += name;
            }
            return names;
        };
        for (auto waited = 0s; !left().isEmpty() && waited < 15min; waited += 5s)
            breathe(), pass(5s);
        EXPECT_TRUE(left().isEmpty()) << qPrintable("Closed, but still there: " + left().join(' '));
    }

    Stranger& stranger_;
    Dice& dice_;
    Finger finger_{screen, dice_, stranger_.habits};
    World world_{dice_};
    std::map<std::weak_ptr<ui::Controller>, QString, std::owner_less<>> pages_;
    QStringList trail_;
    QString helpedWith_;
    int unanswered_ = 0;
    int hurry_ = 0;  // how many touches in a hundred wait for nothing
};

TEST(Stranger, BreaksNothing)
{
    const int touches = fromEnvironment("STRANGER_TOUCHES", 5000);
    Stranger stranger;
    while (stranger.touches < touches && !HasFailure())
        Visit(stranger).last(std::min(touchesOfAVisit, touches - stranger.touches));

    QStringList visited, missed = pageClasses();
    for (const auto& [page, count] : stranger.touchesOn.asKeyValueRange()) {
        visited += QString("%1:%2").arg(page).arg(count);
        missed.removeAll(page);
    }
    printf("%d touches\nVisited: %s\nNot visited: %s\n", stranger.touches, qPrintable(visited.join(' ')),
           qPrintable(missed.join(' ')));
}

}  // namespace
}  // namespace stranger
