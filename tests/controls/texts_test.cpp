// Labels, and how much room texts need.
#include "controls/text/label.h"
#include "paint/font.h"
#include "platform/desktop.h"
#include "tests/controls/controls_window.h"

using platform::Driver;
using testing::IsEmpty;

namespace {

constexpr int kLabel = 1, kLink = 2, kField = 3;
const std::string kText = "Видео сохраняется со звуком всех дорожек";

class TextsTest : public ControlsTest {
protected:
    TextsTest() {
        window.build = [this] {
            window.CreateStaticText(kLabel, kText, {}, {10, 10, 100, 60});
            window.CreateHyperLink(kLink, "Подробнее", "example.org", {10, 80, 100, 20});
            window.CreateEdit(kField, {}, {10, 110, 100, 24});
        };
    }
};

}  // namespace

TEST_F(TextsTest, Sizes) {
    Drive([&](Driver& user) {
        user.onMain([&] {
            // At its full width the text is one line, about 16 high. One point less makes it wrap,
            // and it then needs more than twice that height.
            const double width = window.GetControlTextWidth(kLabel),
                         height = window.GetControlTextHeight(kLabel, width);
            EXPECT_EQ(width, window.MeasureLabelText(kText));
            EXPECT_NEAR(height, 16, 1);
            EXPECT_GT(window.GetControlTextHeight(kLabel, width - 1), 2 * height);
            EXPECT_EQ(window.MeasureTextHeight(kLabel, "", 100), 0);

            // A font set on a control counts for that control; MeasureLabelText goes on using the
            // usual one.
            window.SetControlFont(kLabel, LGuiFont::System(26));
            EXPECT_NEAR(window.GetControlTextWidth(kLabel), 2 * width, 8);
            EXPECT_EQ(window.MeasureLabelText(kText), width);
        });
    });
}

TEST_F(TextsTest, ShortenedUntilTheyFit) {
    Drive([&](Driver& user) {
        user.onMain([&] {
            // At 0 and 5 points not even one letter with the dots fits, and the result is empty
            // rather than too wide.
            for (const double width : {0.0, 5.0, 30.0, 100.0, 200.0}) {
                const std::string shown = window.FitTextWithEllipsis(0, kText, {width, 0});
                EXPECT_LE(window.MeasureLabelText(shown), width);
                EXPECT_EQ(shown.empty(), width < 20);
                // The result has to be the longest that fits, so one letter more must be too wide.
                // With 10 letters shown there are 20 + 3 bytes; 23 - 1 = 22 bytes make 11 letters,
                // and the dots are added again.
                const size_t oneMore = shown.empty() ? 2 : shown.size() - 1;  // in bytes; these letters have two
                EXPECT_GT(window.MeasureLabelText(kText.substr(0, oneMore) + "..."), width) << shown;
            }
            EXPECT_EQ(window.FitTextWithEllipsis(0, "да", {100, 0}), "да");
            // With several lines allowed, the height is a limit too, and the shortened text has to
            // make use of it: more than a third is kept.
            const std::string lines = window.FitTextWithEllipsis(0, kText, {100, 40}, true);
            EXPECT_LE(window.MeasureTextHeight(0, lines, 100), 40);
            EXPECT_GT(lines.size(), kText.size() / 3);
        });
    });
}

TEST_F(TextsTest, ALinkOpensItsAddress) {
    std::vector<std::string> opened;
    // The opener refers to the local list, so it is reset at the end of the test.
    platform::setUrlOpener([&](const std::string& address) {
        opened.push_back(address);
        return true;
    });
    Drive([&](Driver& user) {
        user.click({.tag = kLink});
        EXPECT_THAT(window.TakeCommands(), IsEmpty());
        // A disabled link opens nothing, so the count stays at one.
        user.onMain([&] { window.EnableControl(kLink, false); });
        user.click({.tag = kLink});
    });
    EXPECT_EQ(opened.size(), 1u);
    platform::setUrlOpener({});
}

// A call for the wrong kind of control, or for the unknown id 99, changes nothing, and the getters
// answer with an empty text or 0.
TEST_F(TextsTest, WhatIsNotThereIsLeftAlone) {
    Drive([&](Driver& user) {
        user.onMain([&] {
            window.SetStaticText(kField, "x");
            window.SetControlText(kLabel, "x");
            window.SetStaticText(99, "x");
            EXPECT_EQ(window.GetEditText(kField), "");
            EXPECT_EQ(window.GetLabelText(kLabel), kText);
            EXPECT_EQ(window.GetLabelText(99), "");
            EXPECT_EQ(window.MeasureTextWidth(99, "x"), 0);
            EXPECT_EQ(window.HitTestControl({15, 85}), kLink);
            EXPECT_EQ(window.HitTestControl({400, 300}), 0);
        });
    });
}

// A text of 10,000 characters.
TEST_F(TextsTest, LongTexts) {
    Drive([&](Driver& user) {
        const std::string text(10'000, 'W');
        user.onMain([&] {
            window.SetStaticText(kLabel, text);
            window.ShowBubbleTip(kField, text);
            window.SetControlText(kField, text);
        });
        // The click gives the field the focus. The size then grows by exactly one, so the long
        // text was neither cut nor replaced by the typing.
        user.click({.tag = kField});
        user.type("!");
        EXPECT_EQ(window.GetEditText(kField).size(), text.size() + 1);
    });
}
