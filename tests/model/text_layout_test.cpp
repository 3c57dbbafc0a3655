/*
 * Lays out short strings and measures the letters that are drawn. Text, or an MVString built by
 * hand with format commands, goes through LayoutLines together with kFont, and the tests read the
 * bounds of the result or the points of its outline. Many checks compare two layouts with each
 * other, so that they depend little on the exact shapes of the letters. Coordinates grow
 * downwards, so a smaller y is higher.
 */
#include "model/text_layout.h"

#include <gtest/gtest.h>

#include "platform/loop.h"

namespace {

class TextLayout : public testing::Test {
    platform::App app_{"model_tests"};
};

// LineAt divides by 100, so this size and that number must change together.
const LFontDescription kFont = {.face = "Arial", .size = 100};

MVString Text(std::string_view characters) {
    MVString result;
    result.SetText(characters);
    return result;
}

platform::Bounds Bounds(const MVString& text, MVTextAlign align = MVTextAlign::Left) {
    return LayoutLines(text, kFont, align).GetBounds();
}

// Whole hundreds of the lower edge count the lines: it lies below 100 for a letter on the first
// line and between 200 and 300 on the third. An empty line at the end draws nothing and isn't
// counted, as in "A\n".
int LineAt(const MVString& text) {  // the line of the last letter
    return static_cast<int>(Bounds(text).bottom / 100);
}

}  // namespace

TEST_F(TextLayout, Breaks) {
    const struct {
        const char* text;
        int line;
    } cases[] = {{"A", 0},   {"A\r\nB", 1}, {"A\n\rB", 1},     {"A\n\nB", 2},      {"A\r\rB", 2},
                 {"\nB", 1}, {"A\n", 0},    {"A\r\n\r\nB", 2}, {"A\u2028B\nC", 2}, {"A\vB", 1}};
    for (const auto& c : cases) EXPECT_EQ(LineAt(Text(c.text)), c.line) << testing::PrintToString(c.text);
    EXPECT_TRUE(LayoutLines({}, kFont, MVTextAlign::Left).IsEmpty());
}

TEST_F(TextLayout, StylesChangeInsideALine) {
    MVString mixed;
    // The command splits the line right behind this blank, whose width must still push the next
    // letter on.
    mixed.AppendText("а ");
    mixed.AddCommand(LTextFormat::Underline, 0);  // has no effect
    mixed.AppendText("б");
    EXPECT_NEAR(Bounds(mixed).width(), Bounds(Text("а б")).width(), 0.01) << "blanks count before a change";

    mixed.AddCommand(LTextFormat::Bold, 1);
    // 400 half points are 200 points, twice the size of kFont, hence the factor 2 below.
    mixed.AddCommand(LTextFormat::Size, 400);  // in half points
    mixed.AppendText("Ж");
    MVString large;
    large.AddCommand(LTextFormat::Size, 400);
    large.AppendText("Ж");
    EXPECT_NEAR(Bounds(large).height(), 2 * Bounds(Text("Ж")).height(), 1);
    EXPECT_GT(Bounds(mixed).width(), Bounds(Text("а б")).width() + Bounds(large).width()) << "bold is wider";
}

TEST_F(TextLayout, SizesShareABaselineAndLinesDontOverlap) {
    MVString sizes;
    sizes.AppendText("Ж");
    sizes.AddCommand(LTextFormat::Size, 400);
    sizes.AppendText("Ж");
    const double bottom = Bounds(sizes).bottom;
    sizes.SetText("Ж");
    EXPECT_LT(Bounds(sizes).bottom, bottom);

    MVString lines;
    lines.AddCommand(LTextFormat::Size, 400);
    lines.AppendText("Ж\n");
    const double large = Bounds(lines).bottom;
    // The small letter beside it didn't change the lower edge, so both stand on one baseline,
    // which the larger letter sets.
    EXPECT_NEAR(large, bottom, 0.01);
    lines.AddCommand(LTextFormat::Size, 100);
    lines.AppendText("Ж");
    double below = 1e9;
    const platform::Path outline = LayoutLines(lines, kFont, MVTextAlign::Left).GetOutline();
    for (const auto& element : outline.elements()) {
        // Points more than 1 below the large letter belong to the second line, and the least of
        // them is its top.
        if (element.kind != 'Z' && element.p.y > large + 1) below = std::min(below, element.p.y);
    }
    EXPECT_GT(below, large + 10);
}

TEST_F(TextLayout, Tabs) {
    // A tab fills up to seven characters in both cases: one letter and six blanks, or seven blanks
    // at the start.
    EXPECT_NEAR(Bounds(Text("Ж\tЖ")).width(), Bounds(Text("Ж      Ж")).width(), 0.01);
    EXPECT_NEAR(Bounds(Text("\tЖ")).left, Bounds(Text("       Ж")).left, 0.01);
}

TEST_F(TextLayout, Alignment) {
    const MVString lines = Text("ЖЖЖЖ\nЖ");
    const double wide = Bounds(Text("ЖЖЖЖ")).width(), narrow = Bounds(Text("Ж")).width();
    // The left edge of the second line.
    const auto left = [&](MVTextAlign align) {
        const platform::Path outline = LayoutLines(lines, kFont, align).GetOutline();
        double result = 1e9;
        for (const auto& element : outline.elements()) {
            if (element.kind != 'Z' && element.p.y > 110) result = std::min(result, element.p.x);
        }
        return result;
    };
    EXPECT_NEAR(left(MVTextAlign::Centre) - left(MVTextAlign::Left), (wide - narrow) / 2, 0.1);
    EXPECT_NEAR(left(MVTextAlign::Right) - left(MVTextAlign::Left), wide - narrow, 0.1);
}

TEST_F(TextLayout, BlanksAtTheStartDontMoveAlignedLines) {
    const auto edges = [](const char* text, MVTextAlign align) { return Bounds(Text(text), align); };
    const platform::Bounds flush = edges("ЖЖЖЖ\nЖ", MVTextAlign::Right),
                           blanks = edges("ЖЖЖЖ\n  Ж", MVTextAlign::Right);
    EXPECT_NEAR(blanks.right, flush.right, 0.01);
    EXPECT_NEAR(edges("  Ж\nЖЖЖЖ", MVTextAlign::Centre).width(), flush.width(), 0.01);
    EXPECT_GT(edges("  Ж\nЖ", MVTextAlign::Left).width(), edges("Ж\nЖ", MVTextAlign::Right).width());
}

TEST_F(TextLayout, LettersOfOtherFontsKeepTheLine) {
    const auto top = [](const char* text) { return Bounds(Text(text)).top; };
    EXPECT_NEAR(top("Ж\u283F"), top("Ж"), 15) << "braille is in another font";
    MVString lines = Text("Ж\u283F\nЖ");
    EXPECT_NEAR(Bounds(lines).bottom, Bounds(Text("Ж\nЖ")).bottom, 0.01);
}

TEST_F(TextLayout, RightToLeftLinesKeepTheirOrderThroughStyles) {
    MVString text = Text("אב ");
    text.AddCommand(LTextFormat::Size, 400);
    text.AppendText("ג");
    EXPECT_NEAR(Bounds(text).left, 0, 20) << "the large letter is on the left";
    const platform::Path outline = LayoutLines(text, kFont, MVTextAlign::Left).GetOutline();
    // The highest point belongs to the large letter. Closing elements count as 1e9 so that they
    // never win.
    const auto tallest = std::ranges::min_element(
        outline.elements(), {}, [](const auto& element) { return element.kind == 'Z' ? 1e9 : element.p.y; });
    EXPECT_LT(tallest->p.x, Bounds(text).middle().x);
}

TEST_F(TextLayout, TypedLettersKeepTheirPlaces) {
    MVString text = Text("final ");
    text.AddCommand(LTextFormat::Underline, 1);
    text.AppendText("سلام a b");
    const platform::Path whole = LayoutLines(text, kFont, MVTextAlign::Left).GetOutline();
    size_t before = 0;
    for (double progress = 0; progress < 1; progress += 0.05) {
        const MVTextAnimation typing = {.mode = MVTextAnimation::Typewriter, .progress = progress};
        const platform::Path shown = LayoutLines(text, kFont, MVTextAlign::Left, typing).GetOutline();
        EXPECT_GE(shown.elements().size(), before);
        before = shown.elements().size();
        // The grid looks for points that the typed part covers and the whole text doesn't. They
        // would appear if letters moved or took other joined forms while those behind them are
        // still hidden.
        for (double x = 2; x < whole.box().right(); x += 7) {
            for (double y = 20; y < 110; y += 4) {
                if (shown.contains({x, y}, true)) ASSERT_TRUE(whole.contains({x, y}, true)) << progress;
            }
        }
    }
}
