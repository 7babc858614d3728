#include "platform/mainloop.h"

#include "platform/census.h"

#include <QCoreApplication>
#include <QTimer>

#include <atomic>

namespace platform {
namespace {

struct Timer {
    TimerId id;
    Ms due;
    Ms period;  // 0: once
    const Owner* owner;
    std::weak_ptr<const void> life;
    bool owned;
    std::shared_ptr<const Task> task;

    bool isOver() const { return owned && life.expired(); }
};

// Timers by due time, then by age. One Qt timer wakes the loop for the first of them.
class Timers {
public:
    static Timers& instance()
    {
        static auto* timers = new Timers;  // outlives every static that may still cancel a timer
        return *timers;
    }

    TimerId add(const Owner* owner, Ms delay, Ms period, Task task)
    {
        const TimerId id = ++lastId_;
        const Ms due = now() + std::max(delay, Ms(0));
        byTime_.emplace(std::pair(due, id),
                        Timer{id, due, period, owner, owner ? owner->life() : std::weak_ptr<const void>(),
                              owner != nullptr, std::make_shared<const Task>(std::move(task))});
        dueOf_[id] = due;
        wake();
        return id;
    }

    void cancel(TimerId id)
    {
        if (const auto found = dueOf_.find(id); found != dueOf_.end()) {
            const auto key = std::pair(found->second, id);
            dueOf_.erase(found);
            const auto timer = byTime_.find(key);
            const auto dying = std::move(timer->second.task);  // what it holds may cancel timers when it goes
            byTime_.erase(timer);
        }
    }

    void cancelAll(const Owner* owner)
    {
        std::vector<TimerId> ids;
        for (const auto& [key, timer] : byTime_) {
            if (timer.owner == owner && !timer.isOver())
                ids.push_back(timer.id);
        }
        for (const auto id : ids)
            cancel(id);
    }

    bool isWaiting(TimerId id) const
    {
        const auto found = dueOf_.find(id);
        return found != dueOf_.end() && !byTime_.at(std::pair(found->second, id)).isOver();
    }

    int waiting() const
    {
        return int(std::ranges::count_if(byTime_, [](const auto& entry) { return !entry.second.isOver(); }));
    }

    void clear()
    {
        auto dying = std::move(byTime_);
        byTime_.clear();
        dueOf_.clear();
    }

    // Runs the first timer that is due by the given time; answers whether there was one.
    bool runNext(Ms until)
    {
        if (byTime_.empty() || byTime_.begin()->first.first > until)
            return false;
        const auto first = byTime_.begin();
        Timer timer = std::move(first->second);
        byTime_.erase(first);
        dueOf_.erase(timer.id);
        if (timer.isOver())
            return true;
        if (standing_)
            handTime_ = std::max(handTime_.load(), timer.due);
        if (timer.period > Ms(0)) {
            const TimerId id = timer.id;
            const Ms next = std::max(timer.due + timer.period, standing_ ? Ms(0) : now());
            byTime_.emplace(std::pair(next, id), timer).first->second.due = next;
            dueOf_[id] = next;
        }
        (*timer.task)();
        return true;
    }

    void runDue()
    {
        const Ms time = now();
        const TimerId newest = lastId_;  // timers set meanwhile with no delay wait for the next turn
        while (!byTime_.empty() && byTime_.begin()->first.first <= time &&
               byTime_.begin()->first.second <= newest) {
            runNext(time);
        }
        wake();
    }

    void wake()
    {
        if (standing_ || byTime_.empty() || !QCoreApplication::instance())
            return;
        if (!alarm_) {
            alarm_ = new QTimer;
            alarm_->setSingleShot(true);
            alarm_->setTimerType(Qt::PreciseTimer);
            QObject::connect(alarm_, &QTimer::timeout, alarm_, [this] { runDue(); });
            QObject::connect(QCoreApplication::instance(), &QObject::destroyed, alarm_, [this] {
                delete alarm_;
                alarm_ = nullptr;
            });
        }
        const auto wait = byTime_.begin()->first.first - now();
        alarm_->start(std::max(wait, Ms(0)));
    }

    Ms now() const
    {
        if (standing_)
            return handTime_;
        return realTime() + shift_.load();
    }

    static Ms realTime()
    {
        static const auto start = std::chrono::steady_clock::now();
        return std::chrono::duration_cast<Ms>(std::chrono::steady_clock::now() - start);
    }

    void stand()
    {
        handTime_ = now();
        standing_ = true;
        if (alarm_)
            alarm_->stop();
    }

    void run()
    {
        shift_ = handTime_.load() - realTime();
        standing_ = false;
        clear();
    }

    std::atomic<bool> standing_ = false;
    std::atomic<Ms> handTime_{Ms(0)};
    std::map<int, std::function<void(Ms)>> followers_;
    int lastFollower_ = 0;

private:
    std::map<std::pair<Ms, TimerId>, Timer> byTime_;
    std::map<TimerId, Ms> dueOf_;
    TimerId lastId_ = 0;
    std::atomic<Ms> shift_{Ms(0)};
    QTimer* alarm_ = nullptr;
};

void runPosted()
{
    QCoreApplication::sendPostedEvents();
    QCoreApplication::processEvents();
    QCoreApplication::sendPostedEvents();
}

// The event is the task's only owner, so what the task holds ends on the main loop, whichever thread posted
// it.
struct Posted : QEvent {
    explicit Posted(Task task) : QEvent(QEvent::User), task(std::move(task)) {}
    ~Posted() override
    {
        // When the process ends, Qt drops what threads have posted last, under a lock. If that ends a page
        // which posts something itself, as one with a loading sign does, the page would wait for the lock for
        // ever. So the task is kept for good.
        if (QCoreApplication::closingDown()) {
            static auto* const left = new std::vector<Task>;
            left->push_back(std::move(task));
        }
    }
    Task task;
};

struct Receiver : QObject {
    void customEvent(QEvent* event) override { static_cast<Posted*>(event)->task(); }
};

// Where posted tasks run; it belongs to the main thread from the first call on.
QObject* mainReceiver()
{
    static auto* receiver = [] {
        auto* object = new Receiver;
        if (auto* application = QCoreApplication::instance())
            object->moveToThread(application->thread());
        return object;
    }();
    return receiver;
}

}  // namespace

void post(Task task)
{
    QCoreApplication::postEvent(mainReceiver(), std::make_unique<Posted>(std::move(task)).release());
}

void post(const Owner* owner, Task task)
{
    post([life = owner->life(), task = std::move(task)] {
        if (!life.expired())
            task();
    });
}

TimerId after(const Owner* owner, Ms delay, Task task)
{
    return Timers::instance().add(owner, delay, Ms(0), std::move(task));
}

TimerId every(const Owner* owner, Ms period, Task task)
{
    period = std::max(period, Ms(1));
    return Timers::instance().add(owner, period, period, std::move(task));
}

void cancel(TimerId timer)
{
    if (timer)
        Timers::instance().cancel(timer);
}

void cancelAll(const Owner* owner)
{
    Timers::instance().cancelAll(owner);
}

bool isWaiting(TimerId timer)
{
    return Timers::instance().isWaiting(timer);
}

int waitingTimers()
{
    return Timers::instance().waiting();
}

Ms now()
{
    return Timers::instance().now();
}

static void tellFollowers()
{
    const auto followers = Timers::instance().followers_;
    for (const auto& [number, follower] : followers)
        follower(now());
}

HandClock::HandClock()
{
    Timers::instance().stand();
}

HandClock::~HandClock()
{
    Timers::instance().run();
    tellFollowers();
}

void HandClock::move(Ms by)
{
    auto& timers = Timers::instance();
    const Ms target = timers.handTime_.load() + by;
    runPosted();
    while (timers.runNext(target)) {
        tellFollowers();
        runPosted();
    }
    timers.handTime_ = target;
    tellFollowers();
    runPosted();
}

int followClock(std::function<void(Ms)> follower)
{
    auto& timers = Timers::instance();
    timers.followers_[++timers.lastFollower_] = std::move(follower);
    return timers.lastFollower_;
}

void unfollowClock(int follower)
{
    Timers::instance().followers_.erase(follower);
}

bool clockStands()
{
    return Timers::instance().standing_;
}

}  // namespace platform
