// The colour model, the field that shows it, and the palette.
#include <algorithm>

#include "corelib/settings/settings.h"
#include "dialogs/eyedropper.h"
#include "editor_dialogs/color/color_field.h"
#include "editor_dialogs/color/color_palette.h"
#include "tests/dialogs/dialogs_test.h"

using platform::Point;
using enum LColorChannel;

namespace {

// The gap is the widest one found in a single channel, not a sum. For (10, 200, 100) against (10,
// 199, 98) the three gaps are 0, 1 and 2, so the result is 2.
int LargestDifference(LGuiColor a, LGuiColor b) {
    return std::max({std::abs(a.red - b.red), std::abs(a.green - b.green), std::abs(a.blue - b.blue)});
}

std::array<int, 3> HsvOf(const LAdjustedColor& color) {
    return {color.GetChannel(Hue), color.GetChannel(Saturation), color.GetChannel(Value)};
}

// Hue goes in first, so the model has to remember it when the saturation that follows is 0. A grey
// has no hue of its own from which it could be worked out again.
LAdjustedColor FromHsv(int hue, int saturation, int value) {
    LAdjustedColor color;
    color.SetChannel(Hue, hue);
    color.SetChannel(Saturation, saturation);
    color.SetChannel(Value, value);
    return color;
}

}  // namespace

TEST(ColorModel, KnownPairs) {
    // For {128, 64, 32} the largest channel gives the value, 128 / 255 = 50 %. The spread of 96
    // over 128 gives a saturation of 75 %, and the hue is 60 * (64 - 32) / 96 = 20 degrees.
    // Colours without a spread have hue and saturation 0.
    const struct {
        LGuiColor color;
        std::array<int, 3> hsv;
    } pairs[] = {{{255, 128, 0}, {30, 100, 100}}, {{128, 64, 32}, {20, 75, 50}},   {{0, 255, 255}, {180, 100, 100}},
                 {{255, 255, 255}, {0, 0, 100}},  {{0, 0, 0}, {0, 0, 0}},          {{128, 128, 128}, {0, 0, 50}},
                 {{10, 200, 100}, {148, 95, 78}}, {{255, 0, 255}, {300, 100, 100}}};
    for (const auto& [color, hsv] : pairs) EXPECT_EQ(HsvOf(LAdjustedColor(color)), hsv) << FormatHexColor(color);

    // Whole degrees and percents lose a little. {10, 200, 100} reads as 148, 95, 78 in the table
    // above, and 78 % of 255 is 198.9, so green comes back as 199 and blue as 98.
    EXPECT_EQ(FromHsv(148, 95, 78).GetColor(), (LGuiColor{10, 199, 98}));
    // Hue 360 is accepted as an input and means the same red as hue 0.
    EXPECT_EQ(FromHsv(360, 100, 100).GetColor(), (LGuiColor{255, 0, 0}));
    // Half of 255 is 127.5, which rounds up to 128.
    EXPECT_EQ(FromHsv(77, 0, 50).GetColor(), (LGuiColor{128, 128, 128}));
    EXPECT_EQ(FromHsv(77, 0, 50).GetChannel(Hue), 77) << "a grey keeps the hue that was chosen";
}

TEST(ColorModel, EveryColorSurvivesTheWayThroughHsv) {
    int worst = 0;
    for (int rgb = 0; rgb < 1 << 24; ++rgb) {
        const LGuiColor color = LGuiColor::FromRGB(static_cast<uint32_t>(rgb));
        LAdjustedColor adjusted(color);
        // Writing the value back unchanged makes the colour be worked out again from the rounded
        // HSV numbers. Without this step the loop would only read back the colour it had put in.
        adjusted.SetChannel(Value, adjusted.GetChannel(Value));
        worst = std::max(worst, LargestDifference(adjusted.GetColor(), color));
    }
    // The bound is exact, so a change in rounding shows up here whether it makes the conversion
    // worse or better.
    EXPECT_EQ(worst, 3);
}

TEST(ColorModel, HexTexts) {
    // Missing digits count as zeros on the right: "abc" is read as abc000, which is {171, 192, 0},
    // and "f" as f00000. Digits after the sixth are dropped, and one leading # is skipped.
    const struct {
        const char* text;
        LGuiColor color;
    } texts[] = {{"FF8000", {255, 128, 0}},  {"abc", {171, 192, 0}}, {"12", {18, 0, 0}},       {"f", {240, 0, 0}},
                 {"#ff8800", {255, 136, 0}}, {"", {0, 0, 0}},        {"1234567", {18, 52, 86}}};
    for (const auto& [text, color] : texts) {
        // The start value differs from every expected colour, so a parser that left its output
        // alone would be noticed, also for the empty text that has to give black.
        LGuiColor parsed{1, 2, 3};
        EXPECT_EQ(ParseHexColor(text, parsed), "");
        EXPECT_EQ(parsed, color) << text;
    }
    // A # is accepted in front but not between digits. On an error the message names the whole
    // character, even one that takes two bytes in UTF-8, and the output keeps its former value.
    LGuiColor kept{1, 2, 3};
    EXPECT_THAT(ParseHexColor("FF#8000", kept), testing::StartsWith("'#' неверное"));
    EXPECT_THAT(ParseHexColor("12ж", kept), testing::StartsWith("'ж' неверное"));
    EXPECT_EQ(kept, (LGuiColor{1, 2, 3}));
    EXPECT_EQ(FormatHexColor({255, 128, 0}), "ff8000");
}

// The field

namespace {

// Paints the field once, in the constructor, into a buffer of its own. Later reads with At need no
// painter or context.
class PaintedField {
public:
    static constexpr int kSide = 256;

    // Four bytes a pixel make rows of 1024 bytes. The painter is given a pointer into pixels_, so
    // the vector must have its full size before painting and must not grow afterwards.
    PaintedField(const LAdjustedColor& color, LColorChannel strip) : pixels_(kSide * kSide * 4) {
        platform::Painter painter({pixels_.data(), kSide, kSide, kSide * 4});
        LPaintContext context(painter, {0, 0, kSide, kSide});
        PaintColorField(context, color, strip, {0, 0, kSide, kSide});
    }

    // Both arguments are shares from 0 to 1, with up counted from the bottom edge while rows are
    // stored from the top. A share of 1 would give index 256, so it is held at 255; a share of 0.5
    // gives 128.
    LGuiColor At(double across, double up) const {
        const auto place = [](double share) { return std::min(static_cast<size_t>(share * kSide), size_t{kSide - 1}); };
        // The bytes of a pixel lie in the order blue, green, red, so they are read backwards for
        // LGuiColor.
        const uint8_t* const pixel = &pixels_[(place(1 - up) * kSide + place(across)) * 4];
        return {pixel[2], pixel[1], pixel[0]};
    }

private:
    std::vector<uint8_t> pixels_;
};

}  // namespace

TEST(ColorField, ShowsTheColorUnderItsMark) {
    for (const LColorChannel strip : {Hue, Saturation, Value, Red, Green, Blue}) {
        for (const LAdjustedColor& color : {FromHsv(20, 60, 90), FromHsv(200, 15, 40), FromHsv(320, 100, 100),
                                            FromHsv(77, 0, 50), FromHsv(90, 50, 5)}) {
            // The strip's channel is fixed over the field, and the other two channels run across
            // and up. The colour's own shares on these axes give the pixel where its mark belongs.
            const LColorAxes axes = GetColorAxes(strip);
            const LGuiColor shown = PaintedField(color, strip).At(color.GetShare(axes.across), color.GetShare(axes.up));
            // The field has 256 steps a side and shares seldom fall on a whole pixel, so a small
            // difference has to be allowed.
            EXPECT_LE(LargestDifference(shown, color.GetColor()), 4)
                << static_cast<int>(strip) << ": " << FormatHexColor(shown) << " for "
                << FormatHexColor(color.GetColor());
        }
    }
}

TEST(ColorField, HasThePureColorsInItsCorners) {
    // The strip's channel stays at 100 in all four corners while the others take 0 or 255. With
    // Red on the strip, green runs across and blue runs up, so the left top corner is {100, 0,
    // 255}. With Blue on the strip it is red that runs up.
    const LAdjustedColor color(LGuiColor{100, 100, 100});
    const struct {
        LColorChannel strip;
        LGuiColor leftTop, rightTop, leftBottom, rightBottom;
    } cases[] = {{Red, {100, 0, 255}, {100, 255, 255}, {100, 0, 0}, {100, 255, 0}},
                 {Green, {0, 100, 255}, {255, 100, 255}, {0, 100, 0}, {255, 100, 0}},
                 {Blue, {255, 0, 100}, {255, 255, 100}, {0, 0, 100}, {0, 255, 100}}};
    for (const auto& c : cases) {
        const PaintedField field(color, c.strip);
        EXPECT_LE(LargestDifference(field.At(0, 1), c.leftTop), 1);
        EXPECT_LE(LargestDifference(field.At(1, 1), c.rightTop), 1);
        EXPECT_LE(LargestDifference(field.At(0, 0), c.leftBottom), 1);
        EXPECT_LE(LargestDifference(field.At(1, 0), c.rightBottom), 1);
    }
}

// The palette

TEST(ColorPaletteTest, KeepsTwelveColors) {
    // Palettes share their swatches through this settings section, so colours left by an earlier
    // run would make the first free place something other than 0.
    DeleteSettingSection("ColorPalette");
    LColorPalette palette;
    EXPECT_EQ(palette.FindFree(), 0);
    EXPECT_EQ(palette.FindSwatch(LGuiColor{255, 255, 255}), -1) << "an empty swatch holds no colour";
    for (uint8_t i = 0; i < 12; ++i) palette.StoreSwatch(i, LGuiColor{i, 0, 0});
    EXPECT_EQ(palette.FindFree(), -1);
    // With no free swatch, appending pushes out the first colour and moves the rest down by one.
    // That is why index 0 then holds {1, 0, 0} and index 11 the new colour.
    palette.Append({200, 1, 2, 0});

    // Read with true, the palette keeps alpha, and the last swatch is fully transparent. It
    // matches any colour with alpha 0, whatever its channels. Read without it, the same swatch is
    // the opaque {200, 1, 2}.
    const LColorPalette stored(true);
    EXPECT_EQ(stored[0].color, LGuiColorAlpha(1, 0, 0));
    EXPECT_EQ(stored.FindSwatch({9, 9, 9, 0}), 11) << "nothing is like nothing";
    EXPECT_EQ(LColorPalette()[11].color, LGuiColorAlpha(200, 1, 2));
}

// The eyedropper

class EyedropperTest : public DialogsTest {};

TEST_F(EyedropperTest, TakesTheColorUnderTheClick) {
    std::vector<uint32_t> pixels(300 * 200, 0xFF102030);
    // One pixel differs from the rest: row 50 of 300 pixels each, column 120, which is index
    // 15120.
    pixels[50 * 300 + 120] = 0xFFE07A5F;
    const platform::Image picture({reinterpret_cast<uint8_t*>(pixels.data()), 300, 200, 300 * 4});
    const struct {
        std::function<void(platform::Driver&)> user;
        std::optional<LGuiColor> color;
    } cases[] = {
        {[](platform::Driver& user) {
             user.click({.at = Point{120, 50}});
         },
         LGuiColor{0xE0, 0x7A, 0x5F}},
        {[](platform::Driver& user) {
             // The neighbouring pixel already has the background colour, so being off by a single
             // pixel would fail.
             user.click({.at = Point{121, 50}});
         },
         LGuiColor{0x10, 0x20, 0x30}},
        {[](platform::Driver& user) {
             user.click({.at = Point{120, 50}}, 1);
         },
         std::nullopt},
        {[](platform::Driver& user) { user.key("Escape"); }, std::nullopt},
    };
    for (const auto& c : cases) {
        std::optional<LGuiColor> picked;
        // The picture is shown at 300 by 200, its own size, so the places clicked are also pixel
        // coordinates. The picker blocks until the script ends it, and leaving without a choice
        // gives nullopt.
        Drive([&] { picked = PickColorFromPicture(owner.GetNativeWindow(), picture, {0, 0, 300, 200}); }, c.user);
        EXPECT_EQ(picked, c.color);
    }
}
