// Dialogs and fields that ask for a single value.
#include <cmath>

#include "editor_dialogs/composition/aspect_ratio_dialog.h"
#include "editor_dialogs/fill/fill_button.h"
#include "editor_dialogs/fill/gradient_stop_bar.h"
#include "editor_dialogs/inline_value_edit.h"
#include "editor_dialogs/row_buttons.h"
#include "editor_dialogs/speed_dialog.h"
#include "editor_dialogs/time_dialogs.h"
#include "model/composition.h"
#include "tests/dialogs/dialogs_test.h"

using platform::Driver;
using platform::Point;
using testing::ElementsAre;

namespace {

// Runs a dialog and a scripted user side by side and hands back what the dialog returned, with
// nullopt for a cancelled one. The helpers below differ only in the dialog they open and the type
// of its value.
class ValuesTest : public DialogsTest {
protected:
    // Runs the dialog with the script, and returns the result.
    template <class Value>
    std::optional<Value> Answer(const std::function<std::optional<Value>()>& dialog,
                                const std::function<void(Driver&)>& script) {
        // Both lambdas work on this local by reference, which holds because Drive finishes the
        // dialog before returning. Value can't be deduced from a lambda passed as std::function,
        // so callers name it.
        std::optional<Value> answer;
        Drive([&] { answer = dialog(); }, script);
        return answer;
    }

    std::optional<double> Speed(double factor, const std::function<void(Driver&)>& script) {
        return Answer<double>([&] { return RunSpeedChangeDialog(&owner, factor); }, script);
    }
    std::optional<int64_t> Time(int64_t time, int64_t maximum, const std::function<void(Driver&)>& script) {
        // At 25 frames per second a frame lasts 40 ms. The expected times in the tests below are
        // reckoned with that.
        const LTimecodeDialog dialog{.title = "Позиция", .maximum = maximum, .frameRate = 25};
        return Answer<int64_t>([&] { return RunTimecodeDialog(&owner, dialog, time); }, script);
    }
    std::optional<int64_t> Duration(const MVSourceComposition& composition,
                                    const std::function<void(Driver&)>& script) {
        return Answer<int64_t>([&] { return EditCompositionDuration(&owner, composition); }, script);
    }
};

void PressReturn(Driver& user) { user.key("Return"); }
void PressEscape(Driver& user) { user.key("Escape"); }

// Tags of controls inside the dialogs. They have to match the ids that the dialogs give to their
// controls.
constexpr int kReset = 107, kReversed = 109;
constexpr int kTime = 101, kFit = 103;

}  // namespace

// Speed

TEST_F(ValuesTest, EverySpeedComesBackUntouched) {
    // The comparison is exact, so a speed nobody edited must not be rebuilt from its displayed
    // text. A third has no finite percentage, and 0.29 * 100 is slightly less than 29 in floating
    // point.
    std::vector<double> speeds{1.0 / 3, -0.005, 0.001, 12.5, -0.29};
    for (int percentage = 1; percentage <= 800; percentage += 7) speeds.push_back(percentage / 100.0);
    for (const double speed : speeds) EXPECT_EQ(Speed(speed, PressReturn), speed) << speed;
    EXPECT_EQ(Speed(0.29, PressEscape), std::nullopt);
}

TEST_F(ValuesTest, SpeedsAsTheyAreTyped) {
    const struct {
        const char* typed;
        bool reversed;
        double speed;
        bool corrected = false;
    } cases[] = {{"29", false, 0.29}, {"250", true, -2.5}, {"900", false, 8, true}};
    for (const auto& c : cases) {
        EXPECT_EQ(Speed(1,
                        [&](Driver& user) {
                            user.key("Ctrl+A");
                            user.type(c.typed);
                            if (c.reversed) user.click({.tag = kReversed, .at = Point{8, 12}});
                            user.click({.tag = kCommandOK});
                            // A number within the limits closes the dialog with the first OK. A
                            // corrected one needs a second OK, so the user sees the new number
                            // before it is accepted.
                            if (!c.corrected) return;
                            EXPECT_TRUE(platform::modalWindow()) << "the corrected number can be read";
                            user.click({.tag = kCommandOK});
                        }),
                  c.speed);
    }
    EXPECT_EQ(Speed(-0.5,
                    [](Driver& user) {
                        // The box is already ticked for a negative speed, so this click clears it
                        // and -0.5 becomes 0.5.
                        user.click({.tag = kReversed, .at = Point{8, 12}}), PressReturn(user);
                    }),
              0.5);
    // Resetting has to give exactly 1, both from a reversed speed and from 1.004, which is 100
    // when rounded to a whole percentage.
    for (const double speed : {-0.5, 1.004}) {
        EXPECT_EQ(Speed(speed, [](Driver& user) { user.click({.tag = kReset}), PressReturn(user); }), 1);
    }
}

TEST_F(ValuesTest, NoSpeedIsRefused) {
    for (const char* typed : {"0", ""}) {
        EXPECT_EQ(Speed(2,
                        [&](Driver& user) {
                            user.key("Ctrl+A");
                            // Typing an empty string would leave the selected text in place, so
                            // the field is emptied explicitly for the second case.
                            user.key("Delete");
                            user.type(typed);
                            user.key("Return");
                            // Return must not have closed the dialog. Escape then ends it,
                            // otherwise the modal loop would go on after the script.
                            EXPECT_TRUE(user.waitFor([] { return platform::modalWindow() != nullptr; }, 0)) << typed;
                            user.key("Escape");
                        }),
                  std::nullopt);
    }
}

// Times

TEST_F(ValuesTest, TimesBetweenFramesComeBackUntouched) {
    // Apart from 0, these times fall between frames of 40 ms: 12'500 is 312.5 frames. Going
    // through the displayed text would round them, so an untouched time has to come back as it was
    // given.
    for (const int64_t time : {0, 7, 12'500, 3'599'999}) {
        EXPECT_EQ(Time(time, kLongestDuration, PressReturn), time);
        const auto editAndLeave = [](Driver& user) {
            // Space starts editing the field, and one Return both commits the text and accepts the
            // dialog. Committing the same text must keep the exact time too.
            user.key("Space");
            user.key("Return");
        };
        EXPECT_EQ(Time(time, kLongestDuration, editAndLeave), time) << "the edit changed nothing";
    }
}

TEST_F(ValuesTest, TimesAsTheyAreTyped) {
    const auto type = [](const char* text) {
        return [text](Driver& user) {
            user.click({.tag = kTime});
            user.type(text);
            user.key("Return");
        };
    };
    // Times past the maximum are cut to it: 30 seconds become 10'000 ms here, and 90 hours become
    // the longest duration below.
    EXPECT_EQ(Time(5000, 10'000, type("00:00:30.00")), 10'000);
    EXPECT_EQ(Time(5000, kLongestDuration, type("90:00:00.00")), kLongestDuration);
    // The digits after the point are frames, not hundredths: 1 second and 5 frames of 40 ms make
    // 1200 ms.
    EXPECT_EQ(Time(5000, 10'000, type("1.05")), 1200);
    // Typing without a click on the field starts the edit as well, and pressing OK commits an edit
    // that is still open.
    const auto typeAtOnce = [](Driver& user) { user.type("1.05"), user.click({.tag = kCommandOK}); };
    EXPECT_EQ(Time(5000, 10'000, typeAtOnce), 1200);
    EXPECT_EQ(
        Time(5000, 10'000,
             [](Driver& user) { user.click({.tag = kTime}), user.type("7"), PressEscape(user), PressReturn(user); }),
        5000);

    // The dialog stays open until the text is a valid time.
    EXPECT_EQ(Time(5000, 10'000,
                   [](Driver& user) {
                       user.click({.tag = kTime});
                       user.type("1x");
                       user.key("Return");
                       // The rejected text is still shown, so the user can correct it instead of
                       // typing it anew.
                       EXPECT_NE(user.tree({.window = ""}).find("1x"), std::string::npos);
                       user.key("Ctrl+A");
                       user.type("2");
                       user.key("Return");
                   }),
              2000);
    // Cancelling works even while the text is no valid time.
    const auto cancel = [](Driver& user) { user.type("1x"), user.click({.tag = kCommandCancel}); };
    EXPECT_EQ(Time(5000, 10'000, cancel), std::nullopt);
}

TEST_F(ValuesTest, TimesAreDraggedBySeconds) {
    const auto drag = [](double by) {
        return [by](Driver& user) {
            // Four pixels make one second, so 20 pixels add 5000 ms to 12'500. The half second is
            // kept rather than rounded away.
            user.drag({.tag = kTime, .at = Point{40, 10}}, {.tag = kTime, .at = Point{40 + by, 10}});
            user.key("Return");
        };
    };
    EXPECT_EQ(Time(12'500, 60'000, drag(20)), 17'500);
    // 400 pixels would be 100 seconds, so these two drags stop at zero and at the maximum.
    EXPECT_EQ(Time(12'500, 60'000, drag(-400)), 0);
    EXPECT_EQ(Time(12'500, 14'000, drag(400)), 14'000);
    EXPECT_EQ(Time(12'500, 60'000, [](Driver& user) { user.key("Up"), user.key("Return"); }), 13'500);
}

TEST_F(ValuesTest, DurationIsFittedToTheObjects) {
    MVSourceComposition composition("Сцена", {16, 9}, 5000, 25);
    const auto fit = [](Driver& user) {
        user.click({.tag = kFit, .at = Point{8, 12}});
        // The fitted end is 12'500 ms, or 12 seconds and 12.5 frames, which is displayed as frame
        // 13. The dialog still returns 12'500 and not the 12'520 that the text would give.
        EXPECT_NE(user.tree({}).find("00:00:12.13"), std::string::npos);
        user.click({.tag = kTime});  // has no effect, since the field is disabled
        user.key("Return");
    };
    EXPECT_EQ(Duration(composition,
                       [](Driver& user) {
                           user.click({.tag = kFit, .at = Point{8, 12}}), PressReturn(user);
                       }),
              5000)
        << "there is nothing to fit it to";
    auto object = std::make_unique<MVObjectNull>("Пусто");
    // The end of the object is origin + inPoint + duration: 2000 + 500 + 10'000 = 12'500.
    object->origin = 2000;
    object->inPoint = 500;
    object->duration = 10'000;
    composition.InsertChild(0, std::move(object));
    EXPECT_EQ(Duration(composition, fit), 12'500);
    // The dialog only returns the new duration. The composition still has its 5000 after the fit
    // above.
    EXPECT_EQ(Duration(composition, PressReturn), 5000);
}

TEST_F(ValuesTest, ACompositionLastsForSomeTime) {
    const MVSourceComposition composition("Сцена", {16, 9}, 5000, 25);
    const auto typeNothing = [](Driver& user) {
        // Zero isn't accepted by repeating Return either: the dialog is still open after the
        // second one, and Escape leaves it without a value.
        user.type("0"), user.key("Return"), user.key("Return");
        EXPECT_TRUE(user.waitFor([] { return platform::modalWindow() != nullptr; }, 0));
        user.key("Escape");
    };
    EXPECT_EQ(Duration(composition, typeNothing), std::nullopt);
}

TEST(TimeText, Milliseconds) {
    // 61'001 ms are one minute, one second and one millisecond. The sign stands once in front, and
    // the hours have no leading zero.
    EXPECT_EQ(FormatMillisecondsText(-61'001), "-0:01:01.001");
    EXPECT_EQ(FormatMillisecondsText(3'600'000), "1:00:00.000");
}

// Ratios

TEST_F(ValuesTest, RatiosOfAnySize) {
    const auto ratio = [&](LAspectRatio given, const std::function<void(Driver&)>& script) {
        return Answer<LAspectRatio>([&] { return RunCustomAspectRatioDialog(&owner, given); }, script);
    };
    // An untouched ratio is neither reduced, as 32:18 to 16:9, nor changed near the largest 32-bit
    // integer.
    for (const LAspectRatio odd : {LAspectRatio{32, 18}, {1, 2147483647}, {2147483647, 2147483646}}) {
        EXPECT_EQ(ratio(odd, PressReturn), odd);
    }
    EXPECT_EQ(ratio({16, 9}, PressEscape), std::nullopt);
    EXPECT_EQ(ratio({16, 9},
                    [](Driver& user) {
                        // Both numbers are out of range: 0 is raised to 1, and the second is cut
                        // to the largest 32-bit integer.
                        user.type("0"), user.key("Tab"), user.type("99999999999");
                        PressReturn(user);  // only corrects the number
                        PressReturn(user);
                    }),
              (LAspectRatio{1, 2147483647}));
}

// Values in place

TEST_F(ValuesTest, NumbersChangeOnlyWithTheirText) {
    const struct {
        const char* typed;
        double value;
    } cases[] = {{"", 1.0 / 3}, {"0,5", 0.5}, {"1e9", 100}, {"nan", 1.0 / 3}, {"-7", 0}, {"45 %", 45}};
    for (const auto& c : cases) {
        struct Window : LDialog {
            void Build() override {
                CreateStaticText(1, "0.33", {}, {10, 10, 60, 24});
                edit.Create(*this, 2, 3, 4);
            }
            // The edit is a member of a window object that outlives the modal run, so it is reset
            // when the dialog is torn down.
            void TearDown() override { edit.Reset(); }
            void OnCommand(int id, int notifyCode) override {
                // Id 3 was passed to Create and arrives when the edit is committed. The number is
                // taken here, at that moment.
                if (id == 3) edit.CommitNumber(value);
                LDialog::OnCommand(id, notifyCode);
            }
            MVInlineValueEdit edit;
            double value = 1.0 / 3;
        } window;
        Drive([&] { window.RunModal(&owner, {.width = 300, .height = 100}); },
              [&](Driver& user) {
                  // The script reaches the window's objects through onMain, and so do the checks
                  // further down.
                  user.onMain([&] { window.edit.Begin(1, "0.33", 100, {0, 100}); });
                  if (*c.typed) user.type(c.typed);
                  user.key("Return");
                  // Once committed, the edit is gone and the static text it stood in for is
                  // visible again.
                  user.onMain([&] { EXPECT_FALSE(window.edit.IsEditing() || window.FindControl(1)->hidden()); });
                  user.key("Escape");
              });
        EXPECT_EQ(window.value, c.value) << c.typed;
    }
}

// Buttons of rows

TEST_F(ValuesTest, RowButtonsTellPressesFromDrags) {
    // The command ids follow one another, so OnCommand can pick them out by range and leave out
    // others, such as that of Escape.
    enum { kToggle = 1, kCaption, kToggled = 10, kClicked, kDragged };
    struct Window : LDialog {
        void Build() override {
            toggle.commandId = kToggled;
            toggle.Attach(*this, kToggle);
            SetControlRect(kToggle, {0, 0, 20, 20});
            caption.commandId = kClicked;
            caption.dragCommandId = kDragged;
            caption.Attach(*this, kCaption);
            SetControlRect(kCaption, {30, 0, 80, 20});
        }
        void OnCommand(int id, int notifyCode) override {
            if (id >= kToggled && id <= kDragged) commands.push_back(id);
            LDialog::OnCommand(id, notifyCode);
        }
        LImageToggleButton toggle;
        LTimelineCaption caption;
        std::vector<int> commands;
    } window;
    Drive([&] { window.RunModal(&owner, {.width = 300, .height = 100}); },
          [&](Driver& user) {
              user.click({.tag = kToggle});
              EXPECT_TRUE(window.toggle.toggle.on);
              // The last argument is the number of clicks. Two flips end at the state before them,
              // and each sends its command.
              user.click({.tag = kToggle}, 0, 0, 2);
              EXPECT_TRUE(window.toggle.toggle.on) << "a double click flips it twice";
              user.onMain([&] { window.toggle.toggle.enabled = false; });
              user.click({.tag = kToggle});
              EXPECT_TRUE(window.toggle.toggle.on);
              // One command came from the single click and two from the double click. The disabled
              // button added none.
              EXPECT_THAT(window.commands, ElementsAre(kToggled, kToggled, kToggled));
              window.commands.clear();

              user.click({.tag = kCaption});
              user.drag({.tag = kCaption, .at = Point{5, 5}}, {.tag = kCaption, .at = Point{50, 5}});
              // The first command belongs to the click. The drag sends its own command and then
              // the ordinary one as well.
              EXPECT_THAT(window.commands, ElementsAre(kClicked, kDragged, kClicked));
              user.key("Escape");
          });
}

// Fills

TEST(Fills, StopsGoThroughTheBarSortedAndLimited) {
    MVGradientStopBar bar;
    // The stops are given in reverse order and with channels out of range. They come back sorted
    // by position, with 1.5 cut to 1 and -1 to 0, and 0.5 rounded to 8 bits: 127.5 becomes 128.
    bar.SetGradientStops({{{1.5, 0.5, -1}, 0.75F}, {{0, 0, 0}, 0.25F}});
    EXPECT_EQ(bar.ToGradientStops(),
              (std::vector<MVGradientStopColor>{{{0, 0, 0}, 0.25F}, {{1, 128 / 255.0, 0}, 0.75F}}));
}
