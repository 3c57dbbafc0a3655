#include "model/text_layout.h"

#include <gtest/gtest.h>

#include "platform/loop.h"

namespace {

class TextLayout : public testing::Test {
    platform::App app_{"model_tests"};
};

const LFontDescription kFont = {.face = "Arial", .size = 100};

MVString Text(std::string_view characters) {
    MVString result;
    result.SetText(characters);
    return result;
}

platform::Bounds Bounds(const MVString& text, MVTextAlign align = MVTextAlign::Left) {
    return LayoutLines(text, kFont, align).GetBounds();
}

int LineAt(const MVString& text) {  // the line of the last letter
    return static_cast<int>(Bounds(text).bottom / 100);
}

}  // namespace

TEST_F(TextLayout, Breaks) {
    const struct {
        const char* text;
        int line;
    } cases[] = {{"A", 0},      {"A\r\nB", 1}, {"A\n\rB", 1}, {"A\n\nB", 2},
                 {"A\r\rB", 2}, {"\nB", 1},    {"A\n", 0},    {"A\r\n\r\nB", 2}};
    for (const auto& c : cases) EXPECT_EQ(LineAt(Text(c.text)), c.line) << testing::PrintToString(c.text);
    EXPECT_TRUE(LayoutLines({}, kFont, MVTextAlign::Left).IsEmpty());
}

TEST_F(TextLayout, StylesChangeInsideALine) {
    MVString mixed;
    mixed.AppendText("а ");
    mixed.AddCommand(LTextFormat::Underline, 0);  // has no effect
    mixed.AppendText("б");
    EXPECT_NEAR(Bounds(mixed).width(), Bounds(Text("а б")).width(), 0.01) << "blanks count before a change";

    mixed.AddCommand(LTextFormat::Bold, 1);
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
    EXPECT_NEAR(large, bottom, 0.01);
    lines.AddCommand(LTextFormat::Size, 100);
    lines.AppendText("Ж");
    double below = 1e9;
    const LPathBuilder outline = LayoutLines(lines, kFont, MVTextAlign::Left);
    for (const auto& element : outline.Elements()) {
        if (element.kind != LPathBuilder::Element::Close && element.end.y > large + 1) {
            below = std::min(below, element.end.y);
        }
    }
    EXPECT_GT(below, large + 10);
}

TEST_F(TextLayout, Tabs) {
    EXPECT_NEAR(Bounds(Text("Ж\tЖ")).width(), Bounds(Text("Ж      Ж")).width(), 0.01);
    EXPECT_NEAR(Bounds(Text("\tЖ")).left, Bounds(Text("       Ж")).left, 0.01);
}

TEST_F(TextLayout, Alignment) {
    const MVString lines = Text("ЖЖЖЖ\nЖ");
    const double wide = Bounds(Text("ЖЖЖЖ")).width(), narrow = Bounds(Text("Ж")).width();
    // The left edge of the second line.
    const auto left = [&](MVTextAlign align) {
        const LPathBuilder outline = LayoutLines(lines, kFont, align);
        double result = 1e9;
        for (const auto& element : outline.Elements()) {
            if (element.kind != LPathBuilder::Element::Close && element.end.y > 110) {
                result = std::min(result, element.end.x);
            }
        }
        return result;
    };
    EXPECT_NEAR(left(MVTextAlign::Centre) - left(MVTextAlign::Left), (wide - narrow) / 2, 0.1);
    EXPECT_NEAR(left(MVTextAlign::Right) - left(MVTextAlign::Left), wide - narrow, 0.1);
}
