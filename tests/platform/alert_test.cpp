/*
 * Shows alerts and answers them as a user would, by key or by click. ask runs the alert on the
 * main thread while the script works beside it, and returns the number of the chosen button. The
 * tests compare this number and, for an alert with an owner, its position, its text and its check
 * box.
 */
#include <gmock/gmock.h>

#include "platform/loop.h"
#include "platform/panels.h"
#include "platform/testing.h"
#include "platform/window.h"

using namespace platform;

namespace {

// Shows the alert from a posted call, as commands do, and lets the script answer it.
int ask(Alert& alert, Window* owner, std::function<void(Driver&)> script) {
    // Buttons count from 1, so -1 means that there is no answer yet.
    int answer = -1;
    EXPECT_EQ(runDriven([&](Driver& user) {
                  // Posting lets onMain return before the alert opens. Run directly inside it, the
                  // alert would hold up the script that has to answer it.
                  user.onMain([&] { post([&] { answer = alert.run(owner); }); });
                  // Waits until the alert is there, or the first key would come too early.
                  user.settle();
                  script(user);
                  // The posted call writes to `answer`, a local variable, so the alert must have
                  // ended before the function returns.
                  EXPECT_TRUE(user.waitFor([&] { return answer >= 0; }));
              }),
              0);
    return answer;
}

}  // namespace

TEST(Alert, EachWayToAnswer) {
    // Return gives the first button, Escape the one named by escapeButton. With an empty third
    // text only the first two are used.
    const struct {
        const char* third;
        int escapeButton;
        const char* key;  // null: clicks `button` instead
        int button, answer;
    } cases[] = {
        {"Не сохранять", 2, "Return", 0, 1}, {"Не сохранять", 2, "Escape", 0, 2},
        {"Не сохранять", 3, "Escape", 0, 3}, {"", 2, nullptr, 2, 2},
        {"Не сохранять", 2, nullptr, 3, 3},
    };
    for (const auto& c : cases) {
        const App app("test");
        Alert alert{
            .message = "Сохранить?", .buttons = {"Сохранить", "Отмена", c.third}, .escapeButton = c.escapeButton};
        EXPECT_EQ(ask(alert, nullptr,
                      [&](Driver& user) {
                          if (c.key) {
                              user.key(c.key);
                          } else {
                              user.click({.tag = c.button});
                          }
                      }),
                  c.answer);
    }
}

// The alert belongs to its owner, which takes no input meanwhile. Afterwards the state of the check box is known.
TEST(Alert, OverItsOwner) {
    const App app("test");
    const auto owner = makeRef<Window>(Rect{300, 200, 500, 400}, Window::Titled);
    owner->setTitle("Проект");
    owner->show();
    Alert alert{.message = "Готово", .detail = "Фильм «Отпуск» сохранён.", .checkText = "Больше не показывать"};
    EXPECT_EQ(ask(alert, owner.get(),
                  [&](Driver& user) {
                      // Windows are read on the main thread, where they live.
                      user.onMain([&] {
                          ASSERT_EQ(owner->children().size(), 1U);
                          const Rect panel = owner->children()[0]->frame(), behind = owner->frame();
                          // Compares the centres; 1 allows for rounding when a size is odd.
                          EXPECT_NEAR(panel.x + panel.w / 2, behind.x + behind.w / 2, 1);
                          EXPECT_NEAR(panel.y + panel.h / 2, behind.y + behind.h / 2, 1);
                      });
                      EXPECT_THAT(user.tree({}), testing::HasSubstr("Фильм «Отпуск» сохранён."));
                      // Clicks near the left edge of the control, where its box is.
                      user.click({.tag = 4, .at = Point{8, 10}});
                      // No buttons are named here, and Escape then answers 1.
                      user.key("Escape");
                  }),
              1);
    EXPECT_TRUE(alert.checked);
    // Once answered, the alert no longer belongs to the owner's windows.
    EXPECT_TRUE(owner->children().empty());
}
