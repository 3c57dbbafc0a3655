// Long tasks with a dialog: when it appears, how fast the task stops, and what the dialog says.
#include "dialogs/wait_dialog.h"

#include <atomic>
#include <cmath>
#include <ctime>
#include <semaphore>
#include <thread>

#include "dialogs/time_left.h"
#include "tests/dialogs/dialogs_test.h"

using platform::Driver;

namespace {

using Clock = std::chrono::steady_clock;

int64_t MsSince(Clock::time_point start) {
    return std::chrono::duration_cast<std::chrono::milliseconds>(Clock::now() - start).count();
}

// Processor time of the whole process, so a thread that waits in a busy loop shows up here.
double ProcessorSeconds() { return static_cast<double>(std::clock()) / CLOCKS_PER_SEC; }

using WaitDialogTest = DialogsTest;

}  // namespace

TEST(TimeLeftTest, GrowsCalmly) {
    LTimeLeft left(100);
    // The clock starts at 100, and the estimate is the elapsed time * (1 - fraction) / fraction.
    // At 171 this is 71 * 0.5 / 0.5 = 71 seconds, which is 00:01:11; at 190 it is 90 * 0.1 / 0.9 =
    // 10. A smaller fraction starts a new step at 200, so 218 gives 18 * 0.995 / 0.005 = 3582
    // seconds, or 00:59:42. Percentages are rounded down: 0.005 is 0%.
    const struct {
        double fraction, now;
        const char* text;
    } reports[] = {
        {0.5, 100.5, ""},  // too early for an estimate
        {0.5, 160, "50% Готово, Осталось примерно: 00:01:00"},
        {0.51, 160.1, ""},                                      // updates are at least a moment apart
        {0.5, 165, "50% Готово, Осталось примерно: 00:01:00"},  // small increases of the estimate are ignored
        {0.5, 171, "50% Готово, Осталось примерно: 00:01:11"},  // large ones are shown
        {0.9, 190, "90% Готово, Осталось примерно: 00:00:10"},  //
        {0, 200, ""},                                           // the next step begins
        {0.005, 202, ""},
        {0.005, 218, "0% Готово, Осталось примерно: 00:59:42"},  // long jobs don't wait for the first percent
        {0.01, 260, "1% Готово, Осталось примерно: 01:39:00"},
        {1, 270, "100% Готово, Осталось примерно: 00:00:00"},
    };
    // An empty text means that there is nothing new to show.
    for (const auto& report : reports) EXPECT_EQ(left.Update(report.fraction, report.now), report.text) << report.now;
}

TEST_F(WaitDialogTest, WakesWhenAWorkerIsDone) {
    // Holds the script until the job is through, so it doesn't end while the task is still
    // waiting.
    std::binary_semaphore over(0);
    const auto job = [&](LTaskContext& task) {
        LSignalObject done;
        Clock::time_point set;
        task.Sleep(100);
        std::thread worker([&] {
            std::this_thread::sleep_for(std::chrono::milliseconds(500));
            // Written before Set and read after the wait, so the signal also orders the two
            // threads.
            set = Clock::now();
            done.Set();
        });
        const double before = ProcessorSeconds();
        EXPECT_EQ(task.WaitSignal(done), LWait::Ready);
        // The wait has to end with the signal, not at some later check.
        EXPECT_LT(MsSince(set), 500);  // a busy machine takes a while
        EXPECT_LT(ProcessorSeconds() - before, 0.05) << "of half a second in which nothing happens";
        // The thread uses done and set, which end with the job, so it must be over first.
        worker.join();
        over.release();
        return LResult::Done;
    };
    LResult result = LResult::Failed;
    Drive([&] { result = RunTask(&owner, {.title = "Экспорт"}, job); }, [&](Driver&) { over.acquire(); });
    EXPECT_EQ(result, LResult::Done);
}

// Whatever the task is doing. Functions posted to the main thread run meanwhile.
TEST_F(WaitDialogTest, StopsWhenTheUserSaysSo) {
    // Each entry returns true once the task is to stop. ShouldStop returns at once, so the loop in
    // the job repeats it. Sleep is cut short, and a wait for nothing can end only by being
    // stopped.
    const std::function<bool(LTaskContext&)> waits[] = {
        [](LTaskContext& task) { return task.ShouldStop(); },
        [](LTaskContext& task) { return task.Sleep(10'000); },
        [](LTaskContext& task) { return task.WaitAny({}) == LWait::Stopped; },
    };
    for (const auto& stopped : waits) {
        Clock::time_point clicked;
        // Stays -1 if the job never notices the stop.
        int64_t answered = -1;
        const auto job = [&](LTaskContext& task) {
            while (!stopped(task)) std::this_thread::sleep_for(std::chrono::milliseconds(1));
            answered = MsSince(clicked);
            // A stop lasts: later waits return at once instead of taking their 10 seconds.
            EXPECT_EQ(task.WaitAny({}, 10'000), LWait::Stopped);
            return LResult::Cancelled;
        };
        LResult result = LResult::Failed;
        Drive([&] { result = RunTask(&owner, {.title = "Экспорт"}, job); },
              [&](Driver& user) {
                  user.settle();
                  // Taken before the key is sent, so the measured time includes the way from the
                  // key to the task.
                  user.onMain([&] { clicked = Clock::now(); });
                  user.key("Escape");
              });
        EXPECT_EQ(result, LResult::Cancelled);
        EXPECT_GE(answered, 0);
        EXPECT_LT(answered, 500);  // a busy machine takes a while
    }
}

// The dialog has to wait for its delay, but then appear even if the task does nothing except ask
// whether it should stop.
TEST_F(WaitDialogTest, MayWaitWhetherItIsNeeded) {
    using namespace std::chrono_literals;
    const LWaitOptions options{.title = "Загрузка", .delay = 100ms};
    const auto job = [](LTaskContext& task) {
        // Set before there is a dialog, so the line has to be kept until it appears.
        task.SetStatusLine("Фото.png");
        EXPECT_FALSE(task.ShouldStop());
        EXPECT_FALSE(platform::modalWindow());
        // Lets the delay pass. The loop that follows neither sleeps nor waits, and the dialog must
        // still appear and take the Escape.
        std::this_thread::sleep_for(100ms);
        while (!task.ShouldStop()) continue;
        return LResult::Cancelled;
    };
    LResult result = LResult::Done;
    Drive([&] { result = RunTask(&owner, options, job); },
          [&](Driver& user) {
              EXPECT_TRUE(user.waitFor([] { return platform::modalWindow() != nullptr; }));
              EXPECT_THAT(user.tree({}), testing::HasSubstr("Фото.png"));
              user.key("Escape");
          });
    EXPECT_EQ(result, LResult::Cancelled);
}

TEST_F(WaitDialogTest, AsksBeforeItCancels) {
    bool goesOn = false, stopped = false;
    const auto job = [&](LTaskContext& task) {
        while (!task.Sleep(10)) goesOn = true;
        stopped = true;
        return LResult::Cancelled;
    };
    Drive([&] { (void)RunTask(&owner, {.title = "Экспорт", .cancelQuestion = "Фильм не будет сохранён."}, job); },
          [&](Driver& user) {
              user.click({.tag = kCommandCancel});
              EXPECT_THAT(user.tree({}), testing::HasSubstr("Фильм не будет сохранён."));
              // The second button of the question keeps the task running.
              user.click({.tag = 2});
              // Cleared after the answer, so only a job that is still running can set it again.
              user.onMain([&] { goesOn = false; });
              EXPECT_TRUE(user.waitFor([&] { return goesOn; }));
              EXPECT_FALSE(stopped);
              user.click({.tag = kCommandCancel});
              // This time Return confirms the question, and the task is stopped.
              user.key("Return");
              EXPECT_TRUE(user.waitFor([&] { return stopped; }));
          });
}

// The job goes through its reports without waiting for the script, which looks at the dialog in
// its last state.
TEST_F(WaitDialogTest, TellsWhatHappens) {
    std::atomic<bool> isOver = false;
    const auto job = [&](LTaskContext& task) {
        task.Sleep(1100);
        task.SetProgress(0.9);  // shows the time left
        task.SetProgress(0);    // the next step
        task.SetStatusLine("Сохранение видео");
        task.SetStatusLine("Отпуск.mp4", 1);
        // The dialog has no place for a third line, so this text must not appear.
        task.SetStatusLine("третья строка", 2);
        task.SetProgress(0.25);
        // Not a number, so it is no progress. The value after it has to be shown as usual.
        task.SetProgress(std::nan(""));
        task.SetProgress(0.4);
        isOver = true;
        // This isn't a line of the dialog but a message for the user, which Return closes at the
        // end.
        task.SetStatus("Звук не найден");
        return LResult::Done;
    };
    Drive([&] { (void)RunTask(&owner, {.title = "Экспорт", .showsTimeLeft = true}, job); },
          [&](Driver& user) {
              EXPECT_TRUE(user.waitFor([&] { return isOver.load(); }));
              user.settle();
              // The tree of this window alone, so the message can't be mistaken for part of the
              // dialog.
              const std::string dialog = user.tree({.window = "Экспорт"});
              for (const char* text : {"Сохранение видео", "Отпуск.mp4", "40%"})
                  EXPECT_THAT(dialog, testing::HasSubstr(text));
              // The estimate of the first step must be gone, and the second step is too young for
              // one of its own.
              for (const char* text : {"третья строка", "Осталось"})
                  EXPECT_THAT(dialog, testing::Not(testing::HasSubstr(text)));
              EXPECT_THAT(user.tree({}), testing::HasSubstr("Звук не найден"));
              user.key("Return");
          });
}

// A disabled window can't take another dialog. The task fails without being started, and no modal
// window is left behind.
TEST_F(WaitDialogTest, OverADisabledWindow) {
    const auto job = [](LTaskContext&) {
        ADD_FAILURE() << "ran";
        return LResult::Done;
    };
    Drive(
        [&] {
            owner.GetNativeWindow()->setEnabled(false);
            EXPECT_EQ(RunTask(&owner, {.title = "Экспорт"}, job), LResult::Failed);
            EXPECT_EQ(platform::modalWindow(), nullptr);
        },
        [](Driver&) {});
}
