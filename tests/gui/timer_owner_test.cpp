#include "gui/timer_owner.h"

#include <chrono>
#include <thread>

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

struct Clock : LTimerOwner {
    void OnTimer(int id) override {
        fired.push_back(id);
        if (again > 0 && --again > 0) SetTimer(id, 1);
        if (dies) KillTimer(id);
    }
    std::vector<int> fired;
    int again = 0;
    bool dies = false;
};

void Turn(int milliseconds) {
    const auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(milliseconds);
    while (std::chrono::steady_clock::now() < end) platform::runOnce(0.001);
}

}  // namespace

TEST(TimerOwner, FiresOnceAStart) {
    const platform::App app("test");
    Clock clock;
    clock.SetTimer(1, 5);
    clock.SetTimer(2, 1);
    clock.SetTimer(1, 20);
    clock.SetTimer(3, 1);
    clock.KillTimer(3);
    clock.KillTimer(4);
    clock.SetTimer(-1, 1);
    Turn(12);
    EXPECT_THAT(clock.fired, ElementsAre(2));
    Turn(20);
    EXPECT_THAT(clock.fired, ElementsAre(2, 1));

    clock.fired.clear();
    clock.again = 3;
    std::thread([&] { clock.SetTimer(7, 1); }).join();
    Turn(20);
    EXPECT_THAT(clock.fired, ElementsAre(7, 7, 7));
    clock.dies = true;
    clock.SetTimer(7, 0);
    Turn(5);
    EXPECT_EQ(clock.fired.size(), 4U);
}

TEST(TimerOwner, TakesItsTimersAlong) {
    const platform::App app("test");
    {
        Clock clock;
        clock.SetTimer(1, 1);
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
    }
    Turn(5);
}
