/*
 * Turns the main loop by hand with runOnce, or through app.run and runModal, and checks when
 * posted calls, timers, requests from workers and readable descriptors come through. Callbacks
 * append to local vectors or set local flags, which the test compares once the loop has returned.
 * Many tests nest loops: a posted call or a timer starts another run, and the work queued outside
 * has to go on inside it. Each test makes its own App, and the last one does so in a child process
 * that is meant to die.
 */
#include "platform/loop.h"

#include <chrono>
#include <thread>

#include <gmock/gmock.h>
#include <sys/resource.h>
#include <unistd.h>

#include "corelib/threads/main_thread.h"
#include "corelib/threads/signal.h"
#include "platform/window.h"

using namespace platform;
using testing::ElementsAre;

namespace {

using Clock = std::chrono::steady_clock;

double secondsSince(Clock::time_point start) { return std::chrono::duration<double>(Clock::now() - start).count(); }

// Hands the time that is left to each pass, so an event that ends a pass early doesn't shorten the
// whole: after 0.04 of 0.1 seconds, the next pass may wait 0.06.
void turnFor(double seconds) {
    const auto start = Clock::now();
    while (secondsSince(start) < seconds) runOnce(seconds - secondsSince(start));
}

// Adds user and system time of all threads in the process; only differences between two calls mean
// something.
double processorSeconds() {
    rusage usage;
    getrusage(RUSAGE_SELF, &usage);
    const auto seconds = [](timeval t) { return static_cast<double>(t.tv_sec) + static_cast<double>(t.tv_usec) / 1e6; };
    return seconds(usage.ru_utime) + seconds(usage.ru_stime);
}

Ref<Window> makeWindow() { return makeRef<Window>(Rect{10, 10, 200, 100}, Window::Titled); }

}  // namespace

TEST(Loop, PostedCallsRunInOrderAndNestedLoopsHoldNoneUp) {
    std::vector<int> calls;
    PostToMainThread([&] { calls.push_back(0); });  // posted before the loop exists
    App app("test");
    post([&] {
        calls.push_back(1);
        // Queued behind 2 and 3. The nested loop could leave after 3, but 4 still comes before 5,
        // because it was waiting when the nested pass began.
        post([&] { calls.push_back(4); });
        while (calls.size() < 4) runOnce(1);
        calls.push_back(5);
    });
    post([&] { calls.push_back(2); });
    post([&] { calls.push_back(3); });
    while (calls.size() < 6) runOnce(1);
    EXPECT_THAT(calls, ElementsAre(0, 1, 2, 3, 4, 5));

    int rounds = 0;
    std::function<void()> again = [&] {
        ++rounds;
        post(again);
    };
    // This direct call makes the first round and posts the second. The pass runs that one, and the
    // third stays in the queue.
    again();
    runOnce(0);
    EXPECT_EQ(rounds, 2) << "a pass runs only what was there before it";
}

TEST(Loop, NestedLoopIsWokenByWhatWasPostedBefore) {
    App app("test");
    Pass pass = Pass::TimedOut;
    // The outer pass has taken both calls, and the second is still due when the nested one starts.
    // If nothing woke the nested pass, it would sleep for its full second and return TimedOut.
    post([&] { pass = runOnce(1); });
    post([] {});
    runOnce(1);
    EXPECT_EQ(pass, Pass::Handled);
}

TEST(Loop, WorkersWaitUntilTheLoopEnds) {
    App app("test");
    std::vector<bool> answers;
    std::thread worker([&] {
        answers.push_back(postWait([&] { EXPECT_TRUE(isMainThread()); }));
        post([&] { app.quit(); });
        // Ends only when postWait returns false, which tells the worker that no loop will run its
        // call any more.
        while (postWait([] {})) {
        }
        answers.push_back(false);
    });
    app.run();
    worker.join();  // meanwhile the main thread doesn't run the loop
    EXPECT_THAT(answers, ElementsAre(true, false));
    EXPECT_TRUE(postWait([] {})) << "inline on the main thread";
}

// With a single native timer, a callback that runs a nested loop would block all other timers.
TEST(Loop, TimersFireInLoopsThatTimersStarted) {
    App app("test");
    int ticks = 0;
    Timer ticker([&] {
        ++ticks;
        ticker.start(0.005);
    });
    bool over = false;
    Timer slow([&] {
        // Armed inside the callback of another timer, so its ticks can only come from the nested
        // loop below.
        ticker.start(0);
        const auto start = Clock::now();
        while (ticks < 5 && secondsSince(start) < 10) runOnce(1);  // on a busy machine, it takes a while
        over = true;
    });
    slow.start(0.001);
    while (!over) runOnce(1);
    EXPECT_GE(ticks, 5);
}

TEST(Loop, TimersMoveAndStop) {
    App app("test");
    std::vector<int> fired;
    Timer first([&] { fired.push_back(1); });
    auto doomed = std::make_unique<Timer>([&] { fired.push_back(2); });
    Timer stopper([&] { doomed.reset(); });
    first.start(0);
    // A second start moves the timer instead of adding another shot, so 1 is logged once.
    first.start(0.02);
    // Due a millisecond before doomed. Both are overdue when the loop turns, and the earlier one
    // destroys the later, whose callback must then stay silent.
    stopper.start(0.002);
    doomed->start(0.003);
    std::this_thread::sleep_for(std::chrono::milliseconds(10));  // now both timers are due
    EXPECT_TRUE(first.armed());
    while (first.armed()) runOnce(1);
    EXPECT_THAT(fired, ElementsAre(1));

    Timer elsewhere([&] { fired.push_back(3); });
    // A timer may be started from another thread, yet it fires in the main loop.
    std::thread([&] { elsewhere.start(0.001); }).join();
    EXPECT_EQ(runOnce(1), Pass::Handled);
    while (elsewhere.armed()) runOnce(1);
    EXPECT_THAT(fired, ElementsAre(1, 3));
}

TEST(Loop, IdlesWithoutTheProcessor) {
    App app("test");
    const Ref<Window> window = makeWindow();
    window->show();
    // Lets the window appear and paint first, so that this work isn't measured.
    turnFor(0.1);
    const double before = processorSeconds();
    turnFor(0.3);
    EXPECT_LT(processorSeconds() - before, 0.03);
}

// Nobody reads the descriptor while the loop runs, so a notifier that stays active would fire endlessly.
TEST(Loop, DescriptorsWakeItOnce) {
    App app("test");
    LSignalObject signal;
    const FdWait::Item item{.fd = signal.ReadEnd()};
    const FdWait wait({&item, 1});
    {
        const FdWait second({&item, 1});  // if a descriptor has two notifiers, Qt forgets one of them
    }
    EXPECT_EQ(runOnce(0.01), Pass::TimedOut);
    std::thread setter([&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
        signal.Set();
    });
    const auto start = Clock::now();
    EXPECT_EQ(runOnce(5), Pass::Handled);
    // Far below the timeout of 5 seconds, so it was the descriptor that ended the wait.
    EXPECT_LT(secondsSince(start), 2);
    setter.join();

    // The descriptor is still unread. A nested loop must sleep nevertheless, and the next runOnce must report it again.
    const Ref<Window> window = makeWindow();
    Timer stop([&] { stopModal(*window, 1); });
    stop.start(0.1);
    const double before = processorSeconds();
    EXPECT_EQ(runModal(*window), 1);
    EXPECT_LT(processorSeconds() - before, 0.05);
    EXPECT_EQ(runOnce(5), Pass::Handled);
}

TEST(Modal, EachRunEndsWithItsOwnCode) {
    App app("test");
    const Ref<Window> outer = makeWindow(), inner = makeWindow();
    std::vector<int> codes;
    post([&] {
        post([&] {
            EXPECT_EQ(modalWindow(), inner.get());
            // Codes are kept per window: the outer run gets its 1 only after the inner one has
            // returned 2.
            stopModal(*outer, 1);  // must wait until the inner run has ended
            post([&] { stopModal(*inner, 2); });
        });
        codes.push_back(runModal(*inner));
    });
    codes.push_back(runModal(*outer));
    EXPECT_THAT(codes, ElementsAre(2, 1));

    stopModal(*outer, 3);
    EXPECT_EQ(runModal(*outer), 3) << "a stop before the run counts";
    EXPECT_EQ(modalWindow(), nullptr);

    post([&] { outer->close(); });
    EXPECT_EQ(runModal(*outer), 0) << "nothing is left that could end it";
}

TEST(Modal, QuitEndsAllRuns) {
    App app("test");
    const Ref<Window> outer = makeWindow(), inner = makeWindow();
    int ended = 0;
    post([&] {
        post([&] {
            post([&] { app.quit(); });
            runModal(*inner);
            ++ended;
        });
        runModal(*outer);
        ++ended;
    });
    app.run();
    EXPECT_EQ(ended, 2);
}

TEST(LastChanceDeathTest, SavesBeforeASuddenEnd) {
    // This style starts the test program anew for the child, instead of going on in a fork of a
    // process that may have threads.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const auto end = [](const std::function<void()>& how) {
        App app("test");
        const LastChance chance([] { fputs("saved", stderr); });
        post(how);
        app.run();
    };
    // The output must appear, and the process must still die by the signal, not by a normal exit.
    // In the next case, exit() doesn't unwind the stack, so chance still exists when its callback
    // is due.
    EXPECT_EXIT(end([] { raise(SIGTERM); }), testing::KilledBySignal(SIGTERM), "saved");
    EXPECT_EXIT(end([] { exit(1); }), testing::ExitedWithCode(1), "saved") << "as when the display is lost";
}
