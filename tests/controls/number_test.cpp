// Fields for numbers, with and without arrows.
#include "controls/text/up_down_input.h"
#include "tests/controls/controls_window.h"
#include "tests/support/scratch.h"

using platform::Driver;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// The numbers are not free to choose: the text field inside an up-down input takes the id after
// its control's, here 3.
constexpr int kOther = 1, kNumber = 2;
// Compared word for word with the error that the rules report.
constexpr const char* kOnlyNumbers = "Здесь можно указать только число.";

class NumberTest : public ControlsTest {
protected:
    NumberTest() {
        window.build = [this] {
            window.CreateUpDownInput(kOther, {}, {10, 10, 100, 24});
            window.CreateUpDownInput(kNumber, {}, {10, 50, 100, 24});
            window.SetSpinRange(kNumber, 1, 10);
            window.SetSpinValue(kNumber, 5);
        };
    }
    // Replaces the whole text and stays in the field. Nothing has been corrected yet when this
    // returns; that takes Tab, Return or a click elsewhere.
    void Enter(Driver& user, const std::string& text) {
        user.click({.tag = kNumber, .at = platform::Point{20, 12}});
        user.key("Ctrl+A");
        user.type(text);
    }
    // Needs the window's view, so it can't be called once the window has been destroyed.
    bool ShowsTip() { return GetBubbleTip(*window.GetView())->IsShown(); }
};

}  // namespace

TEST(InputRulesTest, NumbersAndLengths) {
    using Rules = LInputRules;
    // Rules judge the text as it would be after the change. Steps on the way to a number must
    // pass, such as "" and "-" before "-12", or "1." before a fraction. A maximum of 0 means no
    // limit. Lengths count characters, not bytes: "имя" fits into 3, though it takes six bytes in
    // UTF-8.
    const struct {
        Rules::Kind kind;
        size_t maximumLength;
        std::vector<const char*> accepted, refused;
        const char* error;
    } rows[] = {
        {Rules::WholeNumber, 0, {"", "-", "-12", "0042", " 3"}, {"1.5", "12a", "1-2", "двенадцать"}, kOnlyNumbers},
        {Rules::Decimal, 0, {"1.", "-0,25", ","}, {"1.2.3", "1e5", "inf"}, kOnlyNumbers},
        {Rules::Digits, 0, {"12"}, {"-1", "1 2"}, kOnlyNumbers},
        {Rules::AnyText, 3, {"имя", "12"}, {"имена"}, ""},
    };
    for (const auto& row : rows) {
        const Rules rules{.kind = row.kind, .maximumLength = row.maximumLength};
        const auto accepts = [&](const char* text, const char* error) {
            platform::TextField::Change change{.after = text, .selectionAfter = {1, 0}};
            const bool accepted = rules.Accept(change);
            EXPECT_EQ(change.error, error) << text;
            return accepted;
        };
        for (const char* text : row.accepted) EXPECT_TRUE(accepts(text, "")) << text;
        // A text that is too long is refused without a message, unlike one that isn't a number.
        for (const char* text : row.refused) EXPECT_FALSE(accepts(text, row.error)) << text;
    }
}

TEST_F(NumberTest, AFractionIsntTakenForMoreDigits) {
    Drive([&](Driver& user) {
        // The comma is refused, and the 5 behind it as well; otherwise the field would turn 7,5
        // into 75. Selecting everything and typing anew works as usual.
        Enter(user, "7,5");
        EXPECT_EQ(window.GetEditText(kNumber), "7");
        EXPECT_TRUE(ShowsTip());
        Enter(user, "8");
        EXPECT_EQ(window.GetEditText(kNumber), "8");
    });
}

TEST_F(NumberTest, WhatIsOutsideTheRangeIsCorrectedAtTheEnd) {
    Drive([&](Driver& user) {
        Enter(user, "25");
        // One command for each key: "2", then "25".
        EXPECT_THAT(window.TakeCommands(), ElementsAre(kNumber, kNumber));
        // The value is already limited to 10 while the field still shows 25. Text is left alone
        // during typing because a number may pass through values outside the range on its way.
        EXPECT_EQ(window.GetSpinValue(kNumber), 10);
        EXPECT_FALSE(window.IsSpinValueInRange(kNumber));
        EXPECT_EQ(window.GetEditText(kNumber), "25");
        user.key("Tab");
        EXPECT_EQ(window.GetEditText(kNumber), "10");
        // The correction changes the text, so it sends one more command.
        EXPECT_THAT(window.TakeCommands(), ElementsAre(kNumber));
        EXPECT_TRUE(ShowsTip());

        Enter(user, "7");
        // Drops the command for the typed 7, so what remains would come from leaving the field. A
        // number within the range needs no correction and sends nothing.
        window.commands.clear();
        user.click({.tag = kOther});
        EXPECT_THAT(window.TakeCommands(), IsEmpty());
        EXPECT_FALSE(ShowsTip());
    });
}

// An empty field stands for several values. Passing through it with Tab must not change them.
TEST_F(NumberTest, AnEmptyFieldStaysEmpty) {
    Drive([&](Driver& user) {
        user.onMain([&] { window.SetControlText(kNumber, ""); });
        user.click({.tag = kNumber, .at = platform::Point{20, 12}});
        user.click({.tag = kOther});
        EXPECT_EQ(window.GetEditText(kNumber), "");
        EXPECT_THAT(window.TakeCommands(), IsEmpty());
        Enter(user, "3");
        // Now the user has emptied the field, rather than the program. Leaving it then puts in the
        // lower limit, 1.
        user.key("Backspace");
        user.click({.tag = kOther});
        EXPECT_EQ(window.GetEditText(kNumber), "1");
    });
}

TEST_F(NumberTest, TheCorrectionMayEndTheWindow) {
    window.command = [this](int) {
        // Typing 25 never makes the text "10"; only the correction on Return does. The window is
        // thus destroyed while the field is still handling that key, and the field has to survive
        // this.
        if (window.GetEditText(kNumber) == "10") window.DestroyWindow();
    };
    Drive([&](Driver& user) {
        Enter(user, "25");
        user.key("Return");
        EXPECT_EQ(window.GetView(), nullptr);
    });
}

TEST_F(NumberTest, ArrowsAndKeysStepIt) {
    Drive([&](Driver& user) {
        user.click({.tag = kNumber, .at = platform::Point{96, 6}});  // the upper arrow
        EXPECT_THAT(window.TakeCommands(), ElementsAre(kNumber));
        EXPECT_EQ(window.GetSpinValue(kNumber), 6);
        user.key("Down");  // the click has given the field the focus
        user.key("Down");
        EXPECT_EQ(window.GetSpinValue(kNumber), 4);
        for (int i = 0; i < 7; ++i) user.key("Up");
        // Seven steps from 4 lead to 11. The keys may pass the upper limit, and Return corrects it
        // like typed text.
        EXPECT_EQ(window.GetEditText(kNumber), "11");
        user.key("Return");
        EXPECT_EQ(window.GetEditText(kNumber), "10");
    });
}

TEST_F(NumberTest, DecimalsUnderARussianLocale) {
    // Stays in force until the end of the test. The field must write a period regardless of the
    // locale, yet accept a typed comma.
    const RussianLocale russian;
    Drive([&](Driver& user) {
        user.onMain([&] {
            window.SetSpinRange(kNumber, 0.5, 99.5, 0.25, 3);
            window.SetSpinValue(kNumber, 12.5);
        });
        EXPECT_EQ(window.GetEditText(kNumber), "12.5");
        EXPECT_EQ(window.GetDecimalValue(kNumber), 12.5);
        Enter(user, "1,75");
        EXPECT_EQ(window.GetDecimalValue(kNumber), 1.75);
        user.key("Up");
        // One step of 0.25 from 1.75 gives 2, shown without needless decimals.
        EXPECT_EQ(window.GetEditText(kNumber), "2");
    });
}

TEST_F(NumberTest, TextIsRefusedAndTheReasonShown) {
    Drive([&](Driver& user) {
        Enter(user, "x");
        // The whole text was selected when x was typed. A refused change must not delete the
        // selection either.
        EXPECT_EQ(window.GetEditText(kNumber), "5");
        EXPECT_THAT(window.TakeCommands(), IsEmpty());
        EXPECT_TRUE(ShowsTip());
    });
}

TEST_F(NumberTest, RangesWithoutWidthAndHugeNumbers) {
    Drive([&](Driver& user) {
        // A single possible value and a step of 0. The old value 5 lies outside, and keys, arrows
        // and leaving the field must all end at 3.
        user.onMain([&] { window.SetSpinRange(kNumber, 3, 3, 0); });
        user.key("Tab");
        user.key("Up");
        user.click({.tag = kNumber, .at = platform::Point{96, 6}});
        user.click({.tag = kOther});
        EXPECT_EQ(window.GetSpinValue(kNumber), 3);

        user.onMain([&] { window.SetSpinRange(kNumber, -1e300, 1e300); });
        // A hundred nines are about 1e100, well inside this range, so the range doesn't limit
        // them. The value has to stop at the largest int, as converting a larger double to int is
        // undefined in C++.
        Enter(user, std::string(100, '9'));
        EXPECT_EQ(window.GetSpinValue(kNumber), std::numeric_limits<int>::max());
    });
}

// The text field inside has the next id, unless another control has it.
TEST_F(NumberTest, TheFieldHasTheNextNumber) {
    constexpr int kField = kNumber + 1, kChanged = 50;
    Drive([&](Driver& user) {
        user.onMain([&] {
            EXPECT_EQ(window.FindControl(kField), &window.FindControl<LUpDownInput>(kNumber)->Field());
            // The control's own id still finds the whole control, not the field inside.
            EXPECT_EQ(window.FindControl(kNumber), window.FindControl<LUpDownInput>(kNumber));
            EXPECT_EQ(window.GetEditText(kField), "5");
            window.SetControlCommandId(kField, kChanged);
        });
        Enter(user, "7");
        // Other commands may come along with typing, but the Up key below must send this one
        // alone.
        EXPECT_THAT(window.TakeCommands(), testing::Contains(kChanged));
        user.key("Up");
        EXPECT_THAT(window.TakeCommands(), ElementsAre(kChanged));
    });
}
