#include "gateway/protocol/iothread.h"

#include <QCoreApplication>

#include <fcntl.h>
#include <poll.h>
#include <unistd.h>
#include <condition_variable>
#include <deque>
#include <map>
#include <mutex>
#include <thread>

namespace {

using platform::Ms;
using platform::Task;

thread_local bool is_io_thread = false;

class IoThread {
public:
    static IoThread& instance()
    {
        static auto* thread = new IoThread;  // outlives every static that may still call
        return *thread;
    }

    void post(Task task)
    {
        const std::lock_guard guard(mutex_);
        tasks_.push_back(std::move(task));
        if (::write(pipe_[1], "", 1) < 0) {
            // The pipe is full of wake-up calls already.
        }
    }

    void run(const Task& task)
    {
        if (is_io_thread || ended_) {
            task();
            return;
        }
        bool done = false;
        post([&] {
            task();
            const std::lock_guard guard(mutex_);
            done = true;
            ran_.notify_all();
        });
        std::unique_lock lock(mutex_);
        ran_.wait(lock, [&] { return done; });
    }

    void read(const Task& task)
    {
        if (is_io_thread) {
            task();
            return;
        }
        const std::lock_guard guard(state_);
        task();
    }

    io_id add(Ms delay, Task task)
    {
        const auto due = time_.value_or(platform::now()) + delay;
        timers_.emplace(std::pair(due, ++last_id_), std::move(task));
        return last_id_;
    }

    void cancel(io_id timer)
    {
        std::erase_if(timers_, [timer](const auto& entry) { return entry.first.second == timer; });
    }

    io_id watch(int descriptor, io_wait what, Task ready)
    {
        const short events = what == io_wait::read ? POLLIN : POLLOUT;
        watches_.emplace(++last_id_,
                         Watch{descriptor, events, std::make_shared<const Task>(std::move(ready))});
        return last_id_;
    }

    void unwatch(io_id watch) { watches_.erase(watch); }

private:
    struct Watch {
        int descriptor;
        short events;
        std::shared_ptr<const Task> ready;
    };

    IoThread()
    {
        if (pipe(pipe_) != 0)
            qFatal("No pipe for the hub library's thread");
        for (const int end : pipe_) {
            fcntl(end, F_SETFL, O_NONBLOCK);
            fcntl(end, F_SETFD, FD_CLOEXEC);
        }
        thread_ = std::thread([this] { loop(); });
        follower_ = platform::followClock([this](Ms now) {
            if (!platform::clockStands() || hasWork(now))
                run([this, now] { runDue(now); });
        });
        qAddPostRoutine([] { instance().end(); });
    }

    void end()
    {
        platform::unfollowClock(follower_);
        run([this] { ending_ = true; });
        thread_.join();
        ended_ = true;
    }

    // Asked from the main loop, which is far cheaper than waking the thread.
    bool hasWork(Ms now)
    {
        const std::unique_lock resting(state_, std::try_to_lock);
        if (!resting)
            return true;
        auto descriptors = watched();
        return timeToWait() == 0 || (!timers_.empty() && timers_.begin()->first.first <= now) ||
               poll(descriptors.data(), nfds_t(descriptors.size()), 0) != 0;
    }

    // The pipe, then the watches in their order.
    std::vector<pollfd> watched() const
    {
        std::vector<pollfd> descriptors{{pipe_[0], POLLIN, 0}};
        for (const auto& [id, watch] : watches_)
            descriptors.push_back({watch.descriptor, watch.events, 0});
        return descriptors;
    }

    void loop()
    {
        is_io_thread = true;
        const std::lock_guard guard(state_);
        while (!ending_) {
            runTasks();
            if (!platform::clockStands())
                runDue(platform::now());
            if (!ending_)
                serve(timeToWait());
        }
    }

    void runTasks()
    {
        std::unique_lock lock(mutex_);
        for (auto left = tasks_.size(); left > 0;
             --left) {  // what is posted meanwhile waits for the next turn
            const Task task = std::move(tasks_.front());
            tasks_.pop_front();
            lock.unlock();
            task();
            lock.lock();
        }
    }

    // Runs what is due, under a hand-moved clock each at its own time: a move by a minute shows twelve
    // periods of five seconds.
    void runDue(Ms now)
    {
        while (!timers_.empty() && timers_.begin()->first.first <= now) {
            if (platform::clockStands()) {
                time_ = timers_.begin()->first.first;
                serve(0);  // what peers have sent by then comes first, and may end or add timers
                if (timers_.empty() || timers_.begin()->first.first > now)
                    break;
                time_ = timers_.begin()->first.first;
            }
            const auto timer = timers_.extract(timers_.begin());
            timer.mapped()();
        }
        time_.reset();
    }

    // In milliseconds, for poll: -1 is for ever. A hand-moved clock wakes the thread itself.
    int timeToWait()
    {
        {
            const std::lock_guard guard(mutex_);
            if (!tasks_.empty())
                return 0;
        }
        if (timers_.empty() || platform::clockStands())
            return -1;
        return int(std::clamp(timers_.begin()->first.first - platform::now(), Ms(0), Ms(3600'000)).count());
    }

    void serve(int wait)
    {
        auto descriptors = watched();
        std::vector<io_id> ids{0};
        for (const auto& [id, watch] : watches_)
            ids.push_back(id);
        state_.unlock();
        const int ready = poll(descriptors.data(), nfds_t(descriptors.size()), wait);
        state_.lock();
        if (ready <= 0)
            return;
        if (descriptors[0].revents) {
            char calls[64];
            while (::read(pipe_[0], calls, sizeof calls) > 0) {
            }
        }
        for (size_t i = 1; i < ids.size(); ++i) {
            const auto watch = watches_.find(ids[i]);  // an earlier one may have ended it
            if (descriptors[i].revents && watch != watches_.end())
                (*std::shared_ptr(watch->second.ready))();
        }
    }

    std::mutex state_;  // the thread lets go of it while it waits

    std::thread thread_;
    int pipe_[2];
    int follower_ = 0;
    std::mutex mutex_;
    std::condition_variable ran_;
    std::deque<Task> tasks_;
    bool ended_ = false;  // used by the main thread only

    bool ending_ = false;
    std::map<std::pair<Ms, io_id>, Task> timers_;
    std::map<io_id, Watch> watches_;
    io_id last_id_ = 0;
    std::optional<Ms> time_;  // of the timer that runs, while the clock stands
};

}  // namespace

void io_run(const Task& task)
{
    IoThread::instance().run(task);
}

void io_run_read(const Task& task)
{
    IoThread::instance().read(task);
}

void io_post(Task task)
{
    IoThread::instance().post(std::move(task));
}

io_id io_after(Ms delay, Task task)
{
    return IoThread::instance().add(delay, std::move(task));
}

void io_cancel(io_id timer)
{
    IoThread::instance().cancel(timer);
}

io_id io_watch(int descriptor, io_wait what, Task ready)
{
    return IoThread::instance().watch(descriptor, what, std::move(ready));
}

void io_unwatch(io_id watch)
{
    IoThread::instance().unwatch(watch);
}
