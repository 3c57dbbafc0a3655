/*
 * Runs the colour picker as a modal dialog under simulated mouse and keyboard input, then checks
 * the returned colour, the agreement of the controls and the stored palette. A test hands Pick a
 * starting colour and a script; the script acts on the open dialog and closes it with Return or
 * Escape, and Pick passes on the result. While the dialog is open, Shown compares its controls
 * with one another through Picker and Find. The palette and the remembered answers live in the
 * settings, which outlast a dialog, so the fixture clears them before each test.
 */
#include "editor_dialogs/color/color_picker.h"

#include <random>

#include "corelib/os/help.h"
#include "corelib/settings/settings.h"
#include "corelib/text/format.h"
#include "editor_dialogs/color/color_bar.h"
#include "editor_dialogs/color/color_field.h"
#include "editor_dialogs/color/color_palette.h"
#include "editor_dialogs/color/color_swatch.h"
#include "tests/dialogs/dialogs_test.h"

using platform::Driver;
using platform::Point;

namespace {

constexpr int kField = 2001, kPreview = 2038, kHex = 2043, kFirstSwatch = 2045, kStore = 2057;
// The order must match the values of LColorChannel, because Shown casts the index to a channel.
// Index 3, for example, has radio button 2020, slider 2021 and number field 2023.
constexpr int kRadios[] = {2002, 2008, 2014, 2020, 2026, 2032};  // id + 1 is the slider, id + 3 the field

class ColorPickerTest : public DialogsTest {
protected:
    // Accepting a colour writes to the palette, and a remembered answer suppresses the question
    // about a full one. Left in place, either would make the results depend on which tests ran
    // before.
    ColorPickerTest() {
        DeleteSettingSection("ColorPalette");
        for (const char* key : {"SwatchesFullDoNotWarn", "SwatchesFullReplace"}) DeleteSetting("Settings", key);
    }

    // Gives nullopt when the dialog is cancelled. Without withAlpha the alpha of the starting
    // colour is dropped, so {1, 2, 3, 40} comes back as (1, 2, 3).
    std::optional<LGuiColorAlpha> Pick(LGuiColorAlpha color, const std::function<void(Driver&)>& script,
                                       bool withAlpha = false) {
        std::optional<LGuiColorAlpha> picked;
        Drive([&] { picked = RunColorPickerDialog(&owner, color, withAlpha); }, script);
        return picked;
    }

    static LWindow& Picker() { return *GetWindowOfView(platform::modalWindow()->content()); }
    template <class Painted>
    static Painted& Find(int id) {
        // The cast is to a reference, so an id that belongs to another kind of control throws
        // std::bad_cast.
        return dynamic_cast<Painted&>(*GetPaintControlOfView(Picker().FindControl(id)));
    }

    // The colour that all controls show; if they disagree, a description of the difference.
    static std::string Shown() {
        const LAdjustedColor color = Find<LColorPickerBox>(kField).GetColor();
        std::string wrong;
        for (int i = 0; i < 6; ++i) {
            const int value = color.GetChannel(static_cast<LColorChannel>(i));
            const int number = Picker().GetSpinValue(kRadios[i] + 3);
            const double bar = Find<LColorTrackBar>(kRadios[i] + 1).GetValue();
            // The slider value is a double and is compared unrounded: channel 0 at 10 with the
            // slider at 10.4 adds " 0: 10 10 10.4".
            if (number != value || bar != value) wrong += FormatString(" %d: %d %d %g", i, value, number, bar);
        }
        LGuiColor hex;
        ParseHexColor(Picker().GetEditText(kHex), hex);
        if (hex != color.GetColor()) wrong += " hex " + Picker().GetEditText(kHex);
        const LGuiColor preview = Find<LColorSwatchControl>(kPreview).GetColor();
        if (preview != color.GetColor()) wrong += " preview " + FormatHexColor(preview);
        // A colour alone is six hex digits, so a longer result means disagreement; the test of
        // random edits relies on that length.
        return FormatHexColor(color.GetColor()) + wrong;
    }
};

void PressReturn(Driver& user) { user.key("Return"); }

void TypeInto(Driver& user, int id, const std::string& text) {
    user.click({.tag = id, .at = Point{20, 10}});
    user.key("Ctrl+A");
    user.type(text);
}

}  // namespace

TEST_F(ColorPickerTest, AColorComesBackUntouched) {
    for (const LGuiColorAlpha color : {LGuiColorAlpha{10, 200, 100}, {0, 108, 254}, {1, 1, 1}}) {
        EXPECT_EQ(Pick(color, PressReturn), color);
    }
    EXPECT_EQ(Pick({1, 2, 3, 40}, PressReturn, true), LGuiColorAlpha(1, 2, 3, 40));
    EXPECT_EQ(Pick({1, 2, 3, 40}, PressReturn), LGuiColorAlpha(1, 2, 3));
    EXPECT_EQ(Pick({1, 2, 3}, [](Driver& user) { user.key("Escape"); }), std::nullopt);
}

TEST_F(ColorPickerTest, AllPlacesAgreeAfterEveryEdit) {
    // The fixed seed repeats the same edits on each run, so a failure can be reproduced from the
    // step and kind in its message.
    std::mt19937 random(7);
    const auto any = [&](int below) { return static_cast<int>(random() % static_cast<unsigned>(below)); };
    // Picks a point from 0 to 99 hundredths of the given size. The larger size for the end of a
    // field drag lets it finish further out than it can start, up to 534.6 by 287.1.
    const auto spot = [&](int id, double width, double height) {
        return platform::Target{.tag = id, .at = Point{any(100) / 100.0 * width, any(100) / 100.0 * height}};
    };
    Pick({224, 122, 95}, [&](Driver& user) {
        for (int step = 0; step < 60; ++step) {
            const int radio = kRadios[any(6)];
            const int kind = any(6);
            switch (kind) {
                case 0: user.click({.tag = radio}); break;
                case 1: user.drag(spot(kField, 500, 260), spot(kField, 540, 290), 2); break;
                case 2: user.drag(spot(radio + 1, 110, 20), spot(radio + 1, 110, 20), 2); break;
                // Numbers run up to 299, so some exceed the 255 of a colour component; the
                // controls must agree after those too.
                case 3: TypeInto(user, radio + 3, std::to_string(any(300))); break;
                // The number is not padded, so short texts occur as well: 255 is typed as "ff".
                case 4: TypeInto(user, kHex, FormatString("%x", any(1 << 24))); break;
                case 5: user.click({.tag = kFirstSwatch + any(12)}); user.click({.tag = kStore});
            }
            std::string shown;
            user.onMain([&] { shown = Shown(); });
            ASSERT_EQ(shown.size(), 6U) << "step " << step << ", kind " << kind << ": " << shown;
        }
        user.key("Escape");
    });
}

TEST_F(ColorPickerTest, DragsReachTheEndsOfTheScales) {
    const auto dragTo = [](int id, Point to) {
        return [=](Driver& user) {
            user.drag({.tag = id, .at = Point{60, 10}}, {.tag = id, .at = to});
            PressReturn(user);
        };
    };
    // Targets outside the control count as its nearest edge. The top left corner of the field is
    // white, and the top right is the pure hue, here green.
    EXPECT_EQ(Pick({224, 122, 95}, dragTo(kField, {-50, -50})), LGuiColorAlpha(255, 255, 255));
    EXPECT_EQ(Pick({0, 122, 0}, dragTo(kField, {600, -50})), LGuiColorAlpha(0, 255, 0));
    EXPECT_EQ(Pick({0, 122, 0}, dragTo(kRadios[3] + 1, {400, 10})), LGuiColorAlpha(255, 122, 0));
    const auto press = [](Driver& user) {
        user.click({.tag = kRadios[3] + 1, .at = Point{60, 10}});
        PressReturn(user);
    };
    EXPECT_EQ(Pick({0, 122, 0}, press), LGuiColorAlpha(0, 122, 0)) << "a press alone moves no bar";
}

TEST_F(ColorPickerTest, ByKeyboardAlone) {
    EXPECT_EQ(Pick({255, 0, 0},
                   [](Driver& user) {
                       // Tab leads to the hue, where 120 degrees turns red into green.
                       user.key("Tab");
                       user.type("120");
                       PressReturn(user);
                   }),
              LGuiColorAlpha(0, 255, 0));
    EXPECT_EQ(Pick({255, 0, 0},
                   [](Driver& user) {
                       user.key("Shift+Tab");
                       user.key("Down");
                       user.key("PageUp");
                       PressReturn(user);
                   }),
              LGuiColorAlpha(252, 0, 0));
    EXPECT_EQ(Pick({0, 100, 0},
                   [](Driver& user) {
                       TypeInto(user, kHex, "zz");  // refused
                       // A leading # is accepted, and the pairs FF, 80 and 00 read as 255, 128 and
                       // 0.
                       TypeInto(user, kHex, "#FF8000");
                       PressReturn(user);
                   }),
              LGuiColorAlpha(255, 128, 0));
}

TEST_F(ColorPickerTest, HelpOverTheFieldExplainsIt) {
    std::string topic;
    SetHelpOpener([&](LHelpPage, const std::string& name) { topic = name; });
    Pick({1, 2, 3}, [&](Driver& user) {
        const auto isExplained = [&] {
            bool shown = false;
            user.onMain([&] { shown = Picker().GetView()->bubbleTip.IsFor(*Picker().FindControl(kField)); });
            return shown;
        };
        user.moveTo({.tag = kStore});
        user.key("Ctrl+Shift+/");
        EXPECT_EQ(topic, "colorpickerdlgadvanced");
        EXPECT_FALSE(isExplained());
        user.moveTo({.tag = kField});
        user.key("Ctrl+Shift+/");
        EXPECT_TRUE(isExplained());
        user.key("Escape");
    });
    // The opener set above refers to the local topic, so it must be replaced before the test
    // returns.
    SetHelpOpener({});
}

// OK adds the colour to the palette.
TEST_F(ColorPickerTest, ChosenColorsJoinThePalette) {
    Pick({1, 0, 0}, PressReturn);
    Pick({1, 0, 0}, PressReturn);
    EXPECT_EQ(LColorPalette().FindFree(), 1) << "each colour once";
    Pick({2, 0, 0}, [](Driver& user) {
        user.click({.tag = kStore});
        TypeInto(user, kHex, "030000");
        PressReturn(user);
    });
    EXPECT_EQ(LColorPalette()[1].color, LGuiColorAlpha(3, 0, 0)) << "it takes the place of the one just stored";
    EXPECT_EQ(LColorPalette().FindFree(), 2);

    LColorPalette palette;
    // Fills all twelve places, so the next new colour finds none free and the dialog has to ask.
    for (uint8_t i = 0; i < 12; ++i) palette.StoreSwatch(i, LGuiColor{i, 100, 0});
    const auto answer = [](bool replaces, bool remembers) {
        return [=](Driver& user) {
            PressReturn(user);
            if (remembers) user.click({.tag = 4, .at = Point{8, 10}});
            user.click({.tag = replaces ? 1 : 2});
        };
    };
    // Declining without ticking the box leaves the palette alone and the question open, so the
    // next Pick is asked again.
    Pick({5, 5, 5}, answer(false, false));
    EXPECT_EQ(LColorPalette().FindSwatch(LGuiColor{5, 5, 5}), -1);
    Pick({5, 5, 5}, answer(true, true));
    EXPECT_EQ(LColorPalette().FindSwatch(LGuiColor{5, 5, 5}), 11);
    Pick({6, 6, 6}, PressReturn);
    EXPECT_EQ(LColorPalette().FindSwatch(LGuiColor{6, 6, 6}), 11) << "the answer is remembered";
    // Each replacement drops the first swatch, moves the rest down one place and puts the new
    // colour at 11. Two of them, for 5 and 6, removed (0, 100, 0) and (1, 100, 0).
    EXPECT_EQ(LColorPalette()[0].color, LGuiColorAlpha(2, 100, 0));
}
