// A screen, a window manager and a hand that isn't ours. What runs there starts with "DISABLED_", so that the test
// below alone gets to run it.
#include <cstdlib>

#include <gmock/gmock.h>
#include <unistd.h>

#include "corelib/text/format.h"
#include "tests/platform/recorder.h"
#include "tests/support/scratch.h"

using namespace platform;
using testing::ElementsAre;

namespace {

void runUnderX(const std::string& tests, const std::string& environment = {}) {
    RunTool(
        FormatString("%s QT_QPA_PLATFORM=xcb xvfb-run -a -s '-noreset -screen 0 1280x800x24' sh -c 'openbox & "
                     "until xdotool get_desktop >/dev/null 2>&1; do sleep 0.02; done; exec /proc/%d/exe "
                     "--gtest_also_run_disabled_tests --gtest_filter=%s' 2>&1",
                     environment, getpid(), tests));
}

}  // namespace

TEST(UnderX, TheSameAsWithoutAScreen) { runUnderX("Events.*:View.*:ScrollView.*:Window.*:Modal.*:Driver.*"); }
TEST(UnderX, RealInput) { runUnderX("RealInput.*"); }
TEST(UnderX, RealInputAtScale2) { runUnderX("RealInput.*", "QT_SCALE_FACTOR=2"); }

TEST(RealInput, DISABLED_MouseKeysResizeAndClose) {
    struct RealWindow : TestWindow {
        explicit RealWindow(Log& l) : TestWindow({200, 150, 300, 100}), log(l) {}
        bool shouldClose() override { return log.push_back("may close?"), true; }
        Log& log;
    };
    App app("test");
    Log log;
    const auto window = makeRef<RealWindow>(log);
    window->setTitle("real");
    const auto left = window->add(log, "left", {10, 10, 50, 50}, 1);
    const auto right = window->add(log, "right", {100, 10, 50, 50}, 2);
    left->focusable = true;
    const Connection started = window->resizeStarted.Connect([&] { log.push_back("resize started"); });
    const Connection ended = window->resizeEnded.Connect([&] { log.push_back("resize ended"); });
    window->show();

    EXPECT_EQ(runDriven([&](Driver& user) {
                  ASSERT_TRUE(user.waitFor([&] { return window->isKey(); }));
                  const auto pixelOf = [&](const Ref<Recorder>& view) {
                      Point at;
                      user.onMain([&] { at = view->toScreen({25, 25}); });
                      return FormatString("%d %d", at.x * window->scale(), at.y * window->scale());
                  };
                  const auto heard = [&](const char* last) {
                      return user.waitFor([&] { return !log.empty() && log.back() == last; });
                  };
                  log.clear();
                  RunTool("xdotool mousemove " + pixelOf(left) + " click 1");
                  EXPECT_TRUE(heard("left: up1"));
                  RunTool("xdotool mousedown 1 mousemove " + pixelOf(right) + " mouseup 1 click 4");
                  EXPECT_TRUE(heard("right: wheel"));
                  EXPECT_EQ(right->lastMouse.dy, 1);
                  RunTool("xdotool key ctrl+c key --delay 20 a");
                  EXPECT_TRUE(heard("left: key a"));
                  EXPECT_EQ(left->lastKey.ch, 'A');

                  log.clear();
                  RunTool("xdotool search --name real windowsize --sync 640 480");
                  EXPECT_TRUE(heard("resize ended"));
                  EXPECT_EQ(log.front(), "resize started");
                  EXPECT_EQ(window->content()->frame().w, 640 / window->scale());
                  EXPECT_GT(window->frame().h, window->content()->frame().h) << "the title bar";
                  RunTool("xdotool key alt+F4");
                  EXPECT_TRUE(user.waitFor([&] { return !window->isVisible(); }));
              }),
              0);
    EXPECT_THAT(log, testing::Contains("may close?"));
}
