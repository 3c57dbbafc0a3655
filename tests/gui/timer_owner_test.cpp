/*
 * Records which timers fire, and in what order, while an event pump runs. Clock notes each id in
 * OnTimer, and FiredUntil pumps events until the awaited id is the latest or five seconds pass,
 * then hands out the list and empties it.
 */
#include "gui/timer_owner.h"

#include <thread>

#include <gmock/gmock.h>

#include "gui/event_pump.h"

using testing::ElementsAre;

namespace {

struct Clock : LTimerOwner {
    void OnTimer(int id) override {
        fired.push_back(id);
        // With again at 3 the timer restarts itself twice, at 2 and at 1, and so fires three times
        // in all.
        if (again > 0 && --again > 0) SetTimer(id, 1);
        if (dies) KillTimer(id);
    }
    std::vector<int> FiredUntil(int last) {
        WaitWithEventPump([&] { return !fired.empty() && fired.back() == last; }, 5000);
        return std::exchange(fired, {});
    }
    std::vector<int> fired;
    int again = 0;
    bool dies = false;
};

}  // namespace

// Restarting a timer moves its time. Timers fire in the order of their times, even if the program is late.
TEST(TimerOwner, FiresOnceAStart) {
    const platform::App app("test");
    Clock clock;
    clock.SetTimer(1, 2);
    clock.SetTimer(2, 1);
    clock.SetTimer(3, 1);
    clock.SetTimer(4, 10);
    clock.SetTimer(1, 20);
    clock.KillTimer(3);
    clock.KillTimer(7);
    clock.SetTimer(-1, 1);
    EXPECT_THAT(clock.FiredUntil(1), ElementsAre(2, 4, 1));

    clock.again = 3;
    std::thread([&] { clock.SetTimer(5, 1); }).join();
    clock.SetTimer(6, 100);
    EXPECT_THAT(clock.FiredUntil(6), ElementsAre(5, 5, 5, 6));

    clock.dies = true;
    clock.SetTimer(5, 0);
    EXPECT_THAT(clock.FiredUntil(5), ElementsAre(5));
}

TEST(TimerOwner, TakesItsTimersAlong) {
    const platform::App app("test");
    Clock other;
    {
        Clock clock;
        clock.SetTimer(1, 1);
        // The timer is due by now but no events were pumped, so clock is destroyed with it
        // pending.
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
    }
    other.SetTimer(1, 1);
    EXPECT_THAT(other.FiredUntil(1), ElementsAre(1));
}
