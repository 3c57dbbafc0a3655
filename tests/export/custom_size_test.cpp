/*
 * Plays a user at the resolution and frame rate dialogs and checks what they return. Drive takes
 * two functions: one opens the dialog and keeps its result, the other clicks and types while it is
 * open. The result is optional, so a dialog that returns nothing fails the comparison.
 */
#include "export/pages/custom_size.h"

#include "tests/dialogs/dialogs_test.h"

using platform::Driver;
using testing::HasSubstr;

namespace {

constexpr int kWidth = 102, kHeight = 106, kRate = 109, kIsConstant = 110;

using CustomSizeTest = DialogsTest;

// Ctrl+A selects the old number, so the typed text replaces it instead of being added to it.
void Type(Driver& user, int field, const std::string& text) {
    user.click({.tag = field});
    user.key("Ctrl+A");
    user.type(text);
}

}  // namespace

TEST_F(CustomSizeTest, OneSideFollowsTheOther) {
    std::optional<LSize> size;
    Drive(
        [&] {
            size = RunResolutionDialog(&owner, {1920, 1080}, 16.0 / 9);
        },
        [](Driver& user) {
            Type(user, kWidth, "1280");
            EXPECT_THAT(user.tree({.tag = kHeight}), HasSubstr("720"));
            Type(user, kHeight, "1000");
            user.key("Return");
        });
    // The side typed last decides: 1000 * 16 / 9 = 1777.8, rounded to 1778, replaces the 1280.
    EXPECT_EQ(size, (LSize{1778, 1000}));
    Drive(
        [&] {
            // A ratio taken from 1024 and 127 would turn 90 into 726, so the exact ratio has to be
            // passed along with the size.
            size = RunResolutionDialog(&owner, {1024, 127}, 728.0 / 90);  // 127 is rounded
        },
        [](Driver& user) {
            Type(user, kWidth, "728");
            Type(user, kHeight, "90");
            user.key("Return");
        });
    EXPECT_EQ(size, (LSize{728, 90}));
    Drive(
        [&] {
            // Without a ratio the sides are independent, and each has to be typed.
            size = RunResolutionDialog(&owner, {640, 480});
        },
        [](Driver& user) {
            Type(user, kWidth, "2560");
            user.key("Return");  // refused: too wide
            Type(user, kWidth, "1920");
            Type(user, kHeight, "1200");
            user.key("Return");  // refused: too high
            Type(user, kHeight, "1080");
            user.key("Return");
        });
    EXPECT_EQ(size, (LSize{1920, 1080}));
    Drive(
        [&] {
            size = RunResolutionDialog(&owner, {640, 480});
        },
        [](Driver& user) {
            Type(user, kWidth, "1080");
            Type(user, kHeight, "2560");
            user.key("Return");  // refused: too high for a portrait video, too
            Type(user, kHeight, "1920");
            user.key("Return");
        });
    EXPECT_EQ(size, (LSize{1080, 1920}));
}

TEST_F(CustomSizeTest, FrameRates) {
    const struct {
        const char* typed;
        bool constantOnly;
        double rate;
        int returns = 1;  // after a correction, the dialog stays open
    } cases[] = {{"23.976", false, 23.976}, {"12,5", true, 12.5}, {"200", true, 144, 2}, {"0.5", false, 1, 2}};
    // 200 and 0.5 are corrected to 144 and 1 by the first Return and accepted by the second.
    for (const auto& [typed, constantOnly, rate, returns] : cases) {
        std::optional<LFrameRateChoice> choice;
        Drive([&] { choice = RunFrameRateDialog(&owner, 25, constantOnly); },
              [&](Driver& user) {
                  Type(user, kRate, typed);
                  // With constantOnly the box is left alone, and the result must be constant all
                  // the same.
                  if (!constantOnly) user.click({.tag = kIsConstant, .at = platform::Point{8, 10}});
                  for (int i = 0; i < returns; ++i) user.key("Return");
              });
        ASSERT_TRUE(choice) << typed;
        EXPECT_EQ(choice->rate, rate);
        EXPECT_TRUE(choice->isConstant);
    }
}
