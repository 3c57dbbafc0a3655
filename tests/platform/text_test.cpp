/*
 * Checks font lookup, text layout, outlines and emoji pictures with real fonts, mostly through
 * measures rather than exact pixels. A test makes a Font from a family or a size, lays out a
 * string in a TextLayout and then reads its lines, glyphs, used size, outline or pictures.
 * Positions in these results count UTF-8 bytes, and in outlines y grows downwards from the
 * baseline. The expected numbers depend on the fonts at hand, such as Inter, Liberation and
 * DejaVu.
 */
#include <gmock/gmock.h>

#include "corelib/text/font_catalog.h"
#include "platform/loop.h"
#include "platform/paint.h"
#include "platform/text_parts.h"

using namespace platform;
using testing::Contains;
using testing::ElementsAre;

class Text : public testing::Test {
    App app_{"test"};
};

TEST_F(Text, FontsAreFoundByFamilyFaceAndSubstitute) {
    const struct {
        const char* family;
        bool found;
        const char* looksLike;
    } cases[] = {
        {"", true, "Inter"},
        {"liberation serif", true, "Liberation Serif"},
        {"Inter Semi Bold", true, "Inter Semi Bold"},
        {"Inter-SemiBold", true, "Inter Semi Bold"},
        {"Arial", true, "Liberation Sans"},
        {"Times New Roman", true, "Liberation Serif"},
        {"No Such Font", false, "Arial"},
    };
    for (const auto& c : cases) {
        bool found = false;
        // make() gives a usable font even when the family is unknown; found tells the difference.
        // "No Such Font" is then measured like Arial.
        const Font font = Font::make({.family = c.family}, &found);
        EXPECT_EQ(found, c.found) << c.family;
        EXPECT_EQ(TextLayout("Wiggle", font).used(), TextLayout("Wiggle", Font::make({.family = c.looksLike})).used())
            << c.family;
    }
    const auto width = [](const char* family) { return TextLayout("W", Font::make({.family = family})).used().w; };
    EXPECT_LT(width("DejaVu Sans Condensed"), width("DejaVu Sans"));
    EXPECT_EQ(Font::make({.family = "Arial"}).spec().family, "Arial") << "documents keep the names of their fonts";
    EXPECT_THAT(fontFamilies(), Contains("Liberation Sans"));
    EXPECT_EQ(fontFaces("Liberation Sans").size(), 4u);
}

TEST_F(Text, StoredTextsKeepTheirFaces) {
    const auto catalog = LFontFamilyCatalog::Get();
    for (const char* name : {"Inter", "Inter Black", "Inter Semi Bold", "Liberation Serif", "serif", "monospace"}) {
        EXPECT_EQ(catalog->FindFamilyOfFont(name), name);
        const std::string stored = catalog->GetFirstFontOfFamily(name);
        // An empty stored name stands for the family itself, so the name is looked up instead.
        EXPECT_EQ(catalog->FindFamilyOfFont(stored.empty() ? name : stored), name);
    }
    EXPECT_EQ(catalog->FindFamilyOfFont("inter black"), "Inter Black") << "drawings may spell names like this";
}

TEST_F(Text, SizesKeepTheirProportions) {
    // Divided by the size, the width is the same number at every size if the glyphs scale evenly,
    // fractional sizes such as 13.4 included.
    const auto width = [](double size) { return TextLayout("Привет, World", Font::system(size)).used().w / size; };
    EXPECT_NEAR(width(13.4), width(13), 1e-6);
    EXPECT_NEAR(width(200), width(13), 1e-6);
}

TEST_F(Text, BreaksAndPlacesLines) {
    // Ж takes two bytes, so \r and \n are at 2 and 3, "ab" starts at 4, the empty line at 7 and c
    // at 8. Breaks yield no glyphs, which leaves four, and glyphs[2] is the b at 5, whose right
    // edge touches that of the box at 100.
    const TextLayout layout("Ж\r\nab\n\nc", Font::system(10), {.width = 100, .align = TextBox::Right});
    const auto lines = layout.lines();
    ASSERT_EQ(lines.size(), 4u);
    EXPECT_EQ(lines[1].start, 4);
    EXPECT_EQ(lines[1].length, 2) << "without its break";
    EXPECT_EQ(lines[3].start, 8);
    EXPECT_NEAR(lines[2].top, 2 * lines[1].top, 1e-6);
    const auto glyphs = layout.glyphs();
    ASSERT_EQ(glyphs.size(), 4u);
    EXPECT_NEAR(glyphs[2].origin.x + glyphs[2].advance, 100, 0.01);
    EXPECT_EQ(glyphs[2].at, 5);
}

TEST_F(Text, TrimsWhatDoesNotFit) {
    const Font font = Font::system(10);
    // The box is just wide enough for the first ten characters, "one two th", at 0 to 9. Trimming
    // by word ends with the space at 7, a tail needs room for its dots, and dots in the middle
    // keep the final r at 17.
    const double width = TextLayout("one two th", font).used().w;
    const auto shown = [&](TextBox::Trim trim, bool wrap) {
        const TextLayout layout("one two three four", font, {.width = width, .height = 14, .wrap = wrap, .trim = trim});
        std::vector<int> at;
        for (const auto& glyph : layout.glyphs()) at.push_back(glyph.at);
        return at;
    };
    for (const bool wrap : {false, true}) {
        EXPECT_THAT(shown(TextBox::Char, wrap), ElementsAre(0, 1, 2, 3, 4, 5, 6, 7, 8, 9));
        EXPECT_EQ(shown(TextBox::Word, wrap).back(), 7);
        EXPECT_LT(shown(TextBox::Tail, wrap).size(), 11u);
        EXPECT_EQ(shown(TextBox::MiddleDots, wrap).back(), 17);
    }
    EXPECT_EQ(shown(TextBox::None, false).size(), 18u);
    // The break at the end opens a second, empty line, which trimming must keep.
    EXPECT_EQ(TextLayout("one two three four\n", font, {.width = width, .trim = TextBox::Tail}).lines().size(), 2u);
}

TEST_F(Text, OutlineHasFallbackGlyphsAndLines) {
    const auto contours = [](const char* text) {
        const Path path = TextLayout(text).outline();
        // Counts contours by their first elements: one each in Ж and щ, three in ы, four in ё with
        // its dots and two in A make 11.
        const auto count = [&](char kind) { return std::ranges::count(path.elements(), kind, &Path::Element::kind); };
        EXPECT_EQ(count('M'), count('Z')) << "otherwise, strokes lack a corner";
        return count('M');
    };
    EXPECT_EQ(contours("Жыщ ё A"), 11);
    EXPECT_GT(contours("⠿"), 1) << "braille isn't in the system font";
    const FontSpec lined = {.size = 100, .underline = true};
    const Path path = TextLayout("  ", Font::make(lined)).outline();
    EXPECT_TRUE(path.empty()) << "blanks alone aren't underlined";
    EXPECT_GT(TextLayout("x", Font::make(lined)).outline().box().bottom(), 5);
}

TEST_F(Text, AccentsThatTheFontLacksLieAboveTheirLetters) {
    const Font font = Font::make({.family = "Arial", .size = 100});
    const auto getTop = [&](const char* text) { return TextLayout(text, font).outline().box().y; };
    for (const auto& [letter, accented] : {std::pair("а", "а\u0301"), {"F", "F\u20D7"}})
        EXPECT_LT(getTop(accented), getTop(letter) - 10) << accented;
}

TEST_F(Text, UnderlinesHaveNoHoles) {
    for (const char* family : {"Inter", "DejaVu Sans"}) {  // the contours of these fonts run in opposite directions
        const Font font = Font::make({.family = family, .size = 100, .underline = true, .strike = true});
        const TextLayout layout("gpйуф漢", font);
        const Path path = layout.outline();
        // Half a thickness below their upper edges, the two probes are inside the lines; the
        // strike begins a quarter of the ascent above the baseline.
        const double below = font.underlineAt() + font.underlineThickness() / 2;
        const double through = font.underlineThickness() / 2 - font.ascent() / 4;
        for (double x = 10; x < layout.used().w - 10; ++x) {
            ASSERT_TRUE(path.contains({x, below}, true) && path.contains({x, through}, true)) << family << " " << x;
        }
    }
}

TEST_F(Text, PartsKeepTheirPlacesAndForms) {
    for (const char* text : {"final fitting", "سلام عليكم", "e\u0301te\u0301", "שלום abc 123", "a😀b"}) {
        const TextLayout layout(text, Font::make({.family = "DejaVu Sans", .size = 100, .underline = true}));
        const Path whole = layout.outline();
        double width = 0;
        for (const auto& glyph : layout.glyphs()) {
            width += glyph.advance;
            // Cuts the text at the start of each glyph. Ligatures, joined Arabic letters and
            // accents must look the same in two parts as in the whole, so both paths are probed at
            // a grid of points.
            Path parts = outlineOf(layout, 0, glyph.at);
            parts.add(outlineOf(layout, glyph.at));
            for (double x = 1; x < layout.used().w; x += 3) {
                for (const double y : {-60, -40, -20, -5, 12}) {
                    ASSERT_EQ(parts.contains({x, y}, true), whole.contains({x, y}, true))
                        << text << " " << glyph.at << " " << x << " " << y;
                }
            }
        }
        EXPECT_NEAR(width, layout.used().w, 2) << text;
    }
}

TEST_F(Text, EmojiArePictures) {
    const TextLayout layout("Ж 😀", Font::make({.family = "Arial", .size = 100}));
    ASSERT_EQ(picturesOf(layout).size(), 1u);
    const Rect place = picturesOf(layout)[0].place;
    EXPECT_NEAR(place.w, 108, 3) << "as in browsers";
    EXPECT_GT(place.x, layout.outline().box().right());
    EXPECT_LT(place.right(), layout.used().w + 1);
    EXPECT_LT(place.y, -60);
    EXPECT_NEAR(place.bottom(), 10, 10);
    // Ж and the space take bytes 0 to 2, so the range up to 3 ends before the emoji.
    EXPECT_TRUE(picturesOf(layout, 0, 3).empty());
    // Text symbols such as ❤ stay text unless a variation selector asks for a picture, and a
    // sequence for a keycap, a flag, a skin tone or joined signs counts as one picture.
    const struct {
        const char* text;
        size_t pictures;
    } cases[] = {
        {"🎈 🚀😀", 3}, {"✔ ☎ ❤ 1 #", 0}, {"❤️ ✅ ☝🏽", 3}, {"1️⃣ 🏳️‍🌈 👩‍⚕️ 🇷🇺", 4}};
    for (const auto& c : cases) {
        EXPECT_EQ(picturesOf(TextLayout(c.text, Font::system(20))).size(), c.pictures) << c.text;
    }
    EXPECT_NEAR(TextLayout("😀", Font::system(15)).used().w, 18.7, 0.5) << "its measures stay right";
}

TEST_F(Text, DirectionIsThatOfTheLine) {
    const auto firstLetter = [](const char* text, int direction) {
        return TextLayout(text, {}, {.align = direction}).glyphs()[0].origin.x;
    };
    EXPECT_EQ(firstLetter("a ж", LeftToRight), 0);
    EXPECT_GT(firstLetter("a, ", RightToLeft), 0) << "its comma is on the left";
    // The first letter decides; the digit and the dot before it don't count.
    EXPECT_TRUE(isRightToLeft("1. שלום"));
    EXPECT_FALSE(isRightToLeft("abc שלום"));
}
