#include <QAbstractEventDispatcher>
#include <QBasicTimer>
#include <QCoreApplication>
#include <QThread>
#include <QTimerEvent>
#include <algorithm>
#include <atomic>
#include <chrono>
#include <map>
#include <mutex>
#include <semaphore>
#include <vector>

#include "corelib/threads/main_thread.h"
#include "platform/windows/loop_impl.h"

namespace platform {

namespace {

using Clock = std::chrono::steady_clock;

constexpr double kForever = 1e6;  // in seconds; longer waits need no time-out

constexpr auto kCallEvent = static_cast<QEvent::Type>(QEvent::User);
constexpr auto kTimerEvent = static_cast<QEvent::Type>(QEvent::User + 1);

Clock::time_point after(double seconds) {
    return Clock::now() + std::chrono::duration_cast<Clock::duration>(
                              std::chrono::duration<double>(std::clamp(seconds, 0.0, kForever)));
}

struct CallEvent : QEvent {
    explicit CallEvent(std::function<void()> c) : QEvent(kCallEvent), call(std::move(c)) {}
    std::function<void()> call;
};

// A thread that waits for the main thread in postWait.
struct Waiter {
    enum State { Pending, Begun, Cancelled };
    std::atomic<State> state = Pending;
    std::binary_semaphore over{0};

    bool leave(State to) {
        State expected = Pending;
        return state.compare_exchange_strong(expected, to);
    }
};

}  // namespace

struct Timer::Impl {
    std::function<void()> fired;
    std::multimap<Clock::time_point, std::shared_ptr<Impl>>::iterator place;
    bool armed = false;
};

namespace {

// All timers share one timer of Qt, which only posts an event. Qt doesn't fire a timer again while its handler is
// running. So a callback that was called by the handler, and ran a nested loop, would stop all other timers.
class Receiver : public QObject {
public:
    void arm(Clock::time_point first) {
        const auto left = std::chrono::ceil<std::chrono::milliseconds>(first - Clock::now()).count();
        if (left <= 0) {
            postTimerEvent();
        } else {
            next_.start(static_cast<int>(left), Qt::PreciseTimer, this);
        }
    }
    void postTimerEvent() {
        next_.stop();
        if (!posted_) QCoreApplication::postEvent(this, new QEvent(kTimerEvent));
        posted_ = true;
    }

    QBasicTimer timeout;  // limits the wait of runOnce

protected:
    bool event(QEvent* event) override;

private:
    QBasicTimer next_;
    bool posted_ = false;
};

struct Shared {
    std::mutex lock;  // protects the members up to the blank line
    Receiver* receiver = nullptr;
    std::multimap<Clock::time_point, std::shared_ptr<Timer::Impl>> timers;
    std::vector<std::shared_ptr<Waiter>> waiters;
    bool ended = true;

    // Only used on the main thread.
    int turns = 0;         // the number of running loops, one inside the other
    bool mayNest = false;  // true if the event that is being handled has run no nested loop yet
    uint64_t events = 0;
    bool discarding = false;
};
Shared& shared() {
    static Shared instance;
    return instance;
}

void postCall(std::function<void()> call) {
    std::lock_guard guard(shared().lock);
    if (shared().receiver) QCoreApplication::postEvent(shared().receiver, new CallEvent(std::move(call)));
}

void armFirst() {  // called on the main thread, with the lock held
    if (shared().receiver && !shared().timers.empty()) shared().receiver->arm(shared().timers.begin()->first);
}

void fireNextTimer() {
    std::shared_ptr<Timer::Impl> timer;
    {
        std::lock_guard guard(shared().lock);
        auto& timers = shared().timers;
        if (!timers.empty() && timers.begin()->first <= Clock::now()) {
            timer = timers.begin()->second;
            timers.erase(timer->place);
            timer->armed = false;
        }
        armFirst();
    }
    if (!timer) return;
    ++shared().events;
    timer->fired();
}

bool Receiver::event(QEvent* event) {
    shared().mayNest = true;
    if (event->type() == kCallEvent) {
        ++shared().events;
        std::function<void()> call;
        {
            // The thread that has posted the call holds this lock, too. Qt has its own lock, but the thread sanitizer
            // can't see that.
            std::lock_guard guard(shared().lock);
            call = std::move(static_cast<CallEvent*>(event)->call);
        }
        call();
        return true;
    }
    if (event->type() == kTimerEvent) {
        posted_ = false;
        fireNextTimer();
        return true;
    }
    if (event->type() == QEvent::Timer) {
        const int id = static_cast<QTimerEvent*>(event)->timerId();
        if (id == next_.timerId()) postTimerEvent();
        if (id == timeout.timerId()) timeout.stop();
        return true;
    }
    return QObject::event(event);
}

}  // namespace

void loop::begin() {
    {
        std::lock_guard guard(shared().lock);
        shared().receiver = new Receiver;
        shared().ended = false;
        armFirst();
    }
    SetMainThreadHooks({postCall, [] { return QThread::currentThread() == qApp->thread(); }});
}

void loop::end() {
    letWait(false);
    SetMainThreadHooks({});
    Receiver* receiver = nullptr;
    {
        std::lock_guard guard(shared().lock);
        std::swap(receiver, shared().receiver);
    }
    delete receiver;  // also deletes calls that were never run
}

void loop::countEvent(const QObject* receiver) {
    if (receiver != shared().receiver) ++shared().events;
}
uint64_t loop::events() { return shared().events; }
bool loop::discarding() { return shared().discarding; }

int loop::armedTimers() {
    std::lock_guard guard(shared().lock);
    return static_cast<int>(shared().timers.size());
}

void loop::letWait(bool on) {
    std::vector<std::shared_ptr<Waiter>> waiters;
    {
        std::lock_guard guard(shared().lock);
        shared().ended = !on;
        if (on) return;
        waiters.swap(shared().waiters);
    }
    for (const auto& waiter : waiters) {
        if (waiter->leave(Waiter::Cancelled)) waiter->over.release();
    }
}

void loop::turn(bool wait) {
    {
        std::lock_guard guard(shared().lock);
        const auto& timers = shared().timers;
        if (!timers.empty() && timers.begin()->first <= Clock::now()) shared().receiver->postTimerEvent();
    }
    // A nested loop doesn't wake up for events that were posted since the current event began. So it is woken here.
    if (std::exchange(shared().mayNest, false)) QAbstractEventDispatcher::instance()->wakeUp();
    ++shared().turns;
    QAbstractEventDispatcher::instance()->processEvents(wait ? QEventLoop::WaitForMoreEvents : QEventLoop::AllEvents);
    --shared().turns;
}

bool loop::turning() { return shared().turns > 0; }

bool isMainThread() { return IsMainThread(); }
void post(std::function<void()> call) { PostToMainThread(std::move(call)); }

bool postWait(std::function<void()> call) {
    if (isMainThread()) {
        call();
        return true;
    }
    const auto waiter = std::make_shared<Waiter>();
    {
        std::lock_guard guard(shared().lock);
        if (shared().ended) return false;
        std::erase_if(shared().waiters, [](const auto& other) { return other->state != Waiter::Pending; });
        shared().waiters.push_back(waiter);
    }
    post([waiter, &call] {
        if (!waiter->leave(Waiter::Begun)) return;
        call();
        waiter->over.release();
    });
    waiter->over.acquire();
    return waiter->state == Waiter::Begun;
}

Timer::Timer(std::function<void()> fired) : impl_(std::make_shared<Impl>()) { impl_->fired = std::move(fired); }
Timer::~Timer() { stop(); }

void Timer::start(double seconds) {
    std::lock_guard guard(shared().lock);
    auto& timers = shared().timers;
    if (impl_->armed) timers.erase(impl_->place);
    impl_->place = timers.emplace(after(seconds), impl_);
    impl_->armed = true;
    if (impl_->place != timers.begin() || !shared().receiver) return;
    if (QThread::currentThread() == shared().receiver->thread()) {
        armFirst();
    } else {
        QCoreApplication::postEvent(shared().receiver, new QEvent(kTimerEvent));
    }
}

void Timer::stop() {
    std::lock_guard guard(shared().lock);
    if (impl_->armed) shared().timers.erase(impl_->place);
    impl_->armed = false;
}

bool Timer::armed() const {
    std::lock_guard guard(shared().lock);
    return impl_->armed;
}

Pass runOnce(double maxSeconds) {
    loop::watchDescriptors();
    const uint64_t before = shared().events;
    if (maxSeconds <= 0) {
        loop::turn(false);
        return shared().events == before ? Pass::TimedOut : Pass::Handled;
    }
    const auto end = after(maxSeconds);
    while (shared().events == before) {
        const auto left = std::chrono::ceil<std::chrono::milliseconds>(end - Clock::now()).count();
        if (left <= 0) return Pass::TimedOut;
        if (maxSeconds < kForever) shared().receiver->timeout.start(static_cast<int>(left), shared().receiver);
        loop::turn(true);
    }
    shared().receiver->timeout.stop();
    return Pass::Handled;
}

void discardInput() {
    const bool before = std::exchange(shared().discarding, true);
    loop::turn(false);
    shared().discarding = before;
}

}  // namespace platform
