/*
 * Parses small SVG fragments and checks the texts, images and embedded web pages that come out as
 * shapes. Read wraps a fragment in a page of 300 by 400 units and returns the shapes in drawing
 * order. Chunk and Width then look into a text shape, so that expected positions can be computed
 * from the widths of the installed fonts instead of being fixed numbers. Where a text has become a
 * path, its outline is measured instead. The image tests write their files to a scratch folder and
 * pass that folder to the parser as the place of the drawing.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "corelib/crypto/base64.h"
#include "corelib/files/file.h"
#include "corelib/files/path.h"
#include "imagecodecs/codecs.h"
#include "imaging/files/image_file.h"
#include "platform/loop.h"
#include "svg/parser.h"
#include "svg/texts.h"
#include "tests/support/scratch.h"

namespace {

// The two aliases below give this fixture two suite names, so texts and images are reported apart
// but share one setup.
class SvgContent : public testing::Test {
protected:
    // A failed parse is reported, but the shapes found so far are still returned. Tests that index
    // the result therefore check its size first or use at().
    std::vector<LSvgShape> Read(const std::string& content, const std::string& folder = {}) {
        LPlainTaskContext task;
        LSvgDocument document;
        EXPECT_EQ(ParseSvg(task, "<svg viewBox='0 0 300 400'>" + content + "</svg>", document, folder), LResult::Done);
        return std::move(document.shapes);
    }

    const platform::App app_{"svg_tests"};
};
using SvgText = SvgContent;
using SvgImage = SvgContent;

// Throws if the shape is no longer a text or has too few chunks, so a text that unexpectedly
// became a path ends the test with an exception instead of reading a wrong value.
const LSvgTextChunk& Chunk(const LSvgShape& shape, size_t index = 0) {
    return std::get<LSvgText>(shape.geometry).chunks.at(index);
}

// Measures the first chunk alone, in the font that the parser chose. Letter spacing from the
// drawing isn't part of it.
double Width(const LSvgShape& shape) {
    const auto& text = std::get<LSvgText>(shape.geometry);
    return platform::TextLayout(text.chunks[0].text, platform::Font::make(text.font)).used().w;
}

}  // namespace

TEST_F(SvgText, RunsFollowEachOther) {
    // The tabs, line breaks and the comment between the words must collapse: "one" and "two" are
    // left with one space, and the space before the first tspan shows up as a gap in the position
    // of the next run.
    const auto shapes = Read(
        "<text x='10' y='50' font-size='20' font-family=\"'No Such Font', Arial\">\n one\t two  <!-- no -->"
        "<tspan dy='5' font-weight='bold' fill='red'>Ёж</tspan> <tspan>last</tspan> end</text>");
    ASSERT_EQ(shapes.size(), 4u);
    EXPECT_EQ(Chunk(shapes[0]).text, "one two");
    EXPECT_EQ(Chunk(shapes[0]).place, (platform::Point{10, 50}));
    EXPECT_EQ(Chunk(shapes[1]).text, "Ёж");
    // The run would start at 10 plus the width of "one two" if the space were lost. One unit more
    // is enough to prove the gap without knowing the width of a space.
    EXPECT_GT(Chunk(shapes[1]).place.x, 11 + Width(shapes[0])) << "there is a space between";
    EXPECT_EQ(Chunk(shapes[1]).place.y, 55);
    EXPECT_GT(Chunk(shapes[2]).place.x, Chunk(shapes[1]).place.x + Width(shapes[1]) + 2);
    // A dy moves the current position, so it still holds after its tspan has ended: 50 + 5 = 55
    // here too.
    EXPECT_EQ(Chunk(shapes[2]).place.y, 55);
    EXPECT_EQ(Chunk(shapes[3]).text, "end");

    const platform::FontSpec& font = std::get<LSvgText>(shapes[1].geometry).font;
    EXPECT_EQ(font, (platform::FontSpec{.family = "Arial", .size = 20, .weight = 700}))
        << "the first one isn't installed";
    EXPECT_EQ(shapes[1].fill.color, (LGuiColorAlpha{255, 0, 0}));
}

// Families may be given as PostScript names, which have to be split into family, weight and slant.
// The style in a name that isn't installed must not leak into the next one: "NoSuchFont-Bold,
// DejaVuSerif" gives a regular serif. If nothing in the list is installed, the name is kept as
// written, without taking it apart.
TEST_F(SvgText, NamesOfFonts) {
    const struct {
        const char* name;
        platform::FontSpec font;
    } cases[] = {
        {"'DejaVuSans-BoldOblique'", {.family = "DejaVu Sans", .weight = 700, .italic = true}},
        {"NoSuchFont-Bold, DejaVuSerif", {.family = "DejaVu Serif"}},
        {"Arial-BoldMT", {.family = "Arial", .weight = 700}},
        {"TimesNewRomanPSMT", {.family = "Times New Roman"}},
        {"-apple-system, Arial", {.family = "Arial"}},
        {"No-Such-Font", {.family = "No-Such-Font"}},
    };
    // Copies the entries, since the table is const and the size is filled in below.
    for (auto [name, font] : cases) {
        const auto shapes = Read("<text font-size='20' font-family=\"" + std::string(name) + "\">word</text>");
        font.size = 20;
        EXPECT_EQ(std::get<LSvgText>(shapes.at(0).geometry).font, font) << name;
    }
}

TEST_F(SvgText, Baseline) {
    const auto shapes = Read(
        "<g font-size='20'><text dominant-baseline='text-before-edge'>word</text><text y='9'>word</text>"
        "<text style='dominant-baseline:central'>word</text><text dominant-baseline='text-after-edge'>word</text></g>");
    ASSERT_EQ(shapes.size(), 4u);
    const platform::Font font = platform::Font::make(std::get<LSvgText>(shapes[0].geometry).font);
    // With an ascent of 18 and a descent of 4, the four baselines would be at 18, 9, 7 and -4. The
    // second text has no baseline property, so its y is used unchanged.
    const double places[] = {font.ascent(), 9, (font.ascent() - font.descent()) / 2, -font.descent()};
    for (size_t i = 0; i < 4; ++i) EXPECT_DOUBLE_EQ(Chunk(shapes[i]).place.y, places[i]) << i;
}

// An anchor applies to a whole stretch of text up to the next absolute x, not to single runs. The
// stretch must therefore be measured completely before its first run can be placed.
TEST_F(SvgText, Anchor) {
    const auto shapes = Read("<text x='90' text-anchor='middle'>word</text><text x='90' text-anchor='end'>word</text>");
    ASSERT_EQ(shapes.size(), 2u);
    EXPECT_DOUBLE_EQ(Chunk(shapes[0]).place.x, 90 - Width(shapes[0]) / 2);
    EXPECT_DOUBLE_EQ(Chunk(shapes[1]).place.x, 90 - Width(shapes[1]));

    const auto runs =
        Read("<text x='90' text-anchor='middle'>to<tspan>gether</tspan><tspan x='5'>apart</tspan></text>");
    ASSERT_EQ(runs.size(), 3u);
    // "to" and "gether" are centred as one word. The third run has an x of its own, so it isn't
    // counted here and is centred around 5 by itself.
    const double width = Width(runs[0]) + Width(runs[1]);
    EXPECT_DOUBLE_EQ(Chunk(runs[0]).place.x, 90 - width / 2);
    // The end of the common stretch minus the run's own width, which is also where the first run
    // ends.
    EXPECT_DOUBLE_EQ(Chunk(runs[1]).place.x, 90 + width / 2 - Width(runs[1]));
    EXPECT_DOUBLE_EQ(Chunk(runs[2]).place.x, 5 - Width(runs[2]) / 2);

    const auto middle = Read(
        "<text x='50%' y='25%' style='font:italic 700 150%/2 Arial'><tspan style='font:inherit'>word</tspan></text>");
    // Percentages refer to the page: half of 300 and a quarter of 400.
    EXPECT_EQ(Chunk(middle[0]).place, (platform::Point{150, 100}));
    // 150% of the default size 16 is 24. The inner "font:inherit" must take over the computed 24.
    // Inheriting the percentage would enlarge it again, to 36.
    EXPECT_EQ(std::get<LSvgText>(middle[0].geometry).font,
              (platform::FontSpec{.family = "Arial", .size = 24, .weight = 700, .italic = true}));

    const auto raised = Read("<text x='9'>two <tspan y='5'>words</tspan></text>");
    ASSERT_EQ(raised.size(), 2u);
    // A new y alone doesn't begin a new line: x goes on after the first run. The start is 9, so 11
    // leaves more than 2 units for the space.
    EXPECT_GT(Chunk(raised[1]).place.x, 11 + Width(raised[0])) << "there is a space between";
}

// Covers the ways in which a text can refer to something or be referred to. Definitions and clip
// paths draw nothing themselves, and the reference to a missing element is skipped, so four shapes
// remain: the tref, the text on the path, the clipped rectangle and the use.
TEST_F(SvgText, References) {
    const auto shapes = Read(
        "<defs><text id='t' x='70'>said</text><path id='p' d='M10 20V60'/></defs>"
        "<text x='5' y='6'><tref xlink:href='#t'/><tref xlink:href='#nobody'/></text>"
        "<text><textPath xlink:href='#p'>Жук that goes on and on</textPath></text>"
        "<clipPath id='c'><text y='50'>I</text></clipPath><rect clip-path='url(#c)' width='9' height='90'/>"
        "<use xlink:href='#t'/>");
    ASSERT_EQ(shapes.size(), 4u);
    EXPECT_EQ(Chunk(shapes[0]).text, "said");
    // The tref borrows the characters but not the position: the x of 70 in the definition is
    // ignored. The use at the end draws the definition itself and does keep it.
    EXPECT_EQ(Chunk(shapes[0]).place, (platform::Point{5, 6}));

    // The path runs down from (10, 20) to (10, 60), so the letters are turned clockwise and their
    // tops point to the right. That is why the box reaches from about 10 to 25 in x. Letters
    // beyond the 40 units of the path are left out.
    const platform::Bounds walking = MakeSvgOutline(shapes[1].geometry).GetBounds();
    EXPECT_TRUE(std::holds_alternative<LSvgPath>(shapes[1].geometry)) << "letters that stand on their own";
    EXPECT_NEAR(walking.left, 10, 5);
    EXPECT_NEAR(walking.right, 25, 5);
    EXPECT_NEAR(walking.top, 20, 1);
    EXPECT_NEAR(walking.bottom, 60, 9) << "the path ends before the text";

    const auto centred = Read(
        "<defs><path id='p' d='M10 20V60'/></defs>"
        "<text text-anchor='middle'><textPath xlink:href='#p' startOffset='50%'>W</textPath></text>");
    // Half of the path's 40 units leads to y = 40, and the anchor moves the start back by half of
    // the letter.
    EXPECT_DOUBLE_EQ(Chunk(centred[0]).place.y, 40 - Width(centred[0]) / 2);

    ASSERT_TRUE(shapes[2].clip);
    // The clip is the outline of the letter, not the line's full box: with a baseline of 50 it
    // begins well below 30.
    EXPECT_GT(shapes[2].clip->GetBounds().top, 30);
    EXPECT_EQ(Chunk(shapes[3]).place, (platform::Point{70, 0}));
}

// Positions for single letters are checked through the outlines, because it doesn't matter here
// whether a case results in one shape or in several. Each case is compared with plain "HHH" at
// (10, 50), and its four numbers say how far the edges of the common box move.
TEST_F(SvgText, LettersStandWhereTheFileSays) {
    const auto box = [&](const std::string& text) {
        LPathBuilder all;
        for (const LSvgShape& shape : Read("<g font-family='Arial' font-size='20'>" + text + "</g>"))
            all.Append(MakeSvgOutline(shape.geometry));
        return all.GetBounds();
    };
    const platform::Bounds plain = box("<text x='10' y='50'>HHH</text>");
    // The advance of one letter. With x='10 50 90' the last H moves from 10 + 2 * letter to 90, so
    // the right edge moves by 80 - 2 * letter.
    const double letter = MeasureSvgText("H", {.family = "Arial", .size = 20});
    const struct {
        const char* text;
        double left, top, right, bottom;  // differences
    } cases[] = {
        {"<text x='10 50 90' y='50'>HHH</text>", 0, 0, 80 - 2 * letter, 0},
        {"<text x='10' y='50 60'>HHH</text>", 0, 0, 0, 10},
        {"<text x='10' y='50' dx='0 5 5' dy='0 5'>HHH</text>", 0, 0, 10, 5},
        {"<text x='10' y='50' dx='0 5 5'>H<tspan dx='7'>H</tspan>H</text>", 0, 0, 12, 0},
        {"<text x='10' y='50' letter-spacing='10'>HHH</text>", 0, 0, 20, 0},
        {"<text x='10' y='50' letter-spacing='.1'>HHH</text>", 0, 0, 0, 0},
        {"<text x='10' y='50' textLength='100'>HHH</text>", 0, 0, 100 - 3 * letter, 0},
        {"<text x='10' y='50' textLength='100' lengthAdjust='spacingAndGlyphs'>HHH</text>", 1, 0, 99 - 3 * letter, 0},
        {"<text y='50' xml:space='preserve'>  <tspan x='10'>HHH</tspan></text>", 0, 0, 0, 0},
    };
    // How the other numbers come about: the last value of a y list goes on for the remaining
    // letters. Values of dx add up, 5 + 5 = 10, and the one of a tspan replaces its parent's, 7 +
    // 5 = 12. Letter spacing counts twice before the third letter. A text length of 100 moves the
    // end by what the three advances lack.
    for (const auto& [text, left, top, right, bottom] : cases) {
        const platform::Bounds found = box(text);
        EXPECT_NEAR(found.left, plain.left + left, 1.5) << text;
        EXPECT_NEAR(found.top, plain.top + top, 0.1) << text;
        EXPECT_NEAR(found.right, plain.right + right, 2.5) << text;
        EXPECT_NEAR(found.bottom, plain.bottom + bottom, 0.1) << text;
    }
    // Turned about its start on the baseline, the letter hangs below 50. Upright, its top would be
    // well above that.
    EXPECT_NEAR(box("<text x='10' y='50' rotate='90'>H</text>").top, 50, 3);

    EXPECT_EQ(Read("<text x='10 50 90 200' y='50'>HHHword</text>").size(), 2u) << "letters together, and a word";
    // These positions are the font's own advances, rounded to a tenth. They must not break the
    // text into single letters, or it could no longer be handled as a text.
    const auto shapes = Read("<text x='10 26.7 43.3 60 65.5' font-family='Arial' font-size='20'>mmm W</text>");
    ASSERT_EQ(shapes.size(), 1u);
    EXPECT_EQ(Chunk(shapes[0]).text, "mmm W") << "as the font has it";
    EXPECT_EQ(Read("<text letter-spacing='9' word-spacing='9'>שלום עולם</text>").size(), 1u) << "from right to left";
}

// Excessive input is cut, not refused: Read still expects the parser to report success, even
// though the 900 nested tspans are never closed. The limits keep the number of shapes and the
// length of a chunk small.
TEST_F(SvgText, DeepAndLongOnesEnd) {
    std::string deep = "<text>";
    for (int i = 0; i < 900; ++i) deep += "<tspan x='1 2 3'>a";
    EXPECT_LT(Read(deep).size(), 100u);
    EXPECT_LT(Chunk(Read("<text>" + std::string(1'000'000, 'm') + "</text>")[0]).text.size(), 100'000u);
}

TEST_F(SvgImage, InTheFileAndBesideIt) {
    RegisterImageCodecs();
    // Twice as wide as high, so that the different ways of fitting it into a square give different
    // results.
    LImageBuffer sample(PixelBGRA32, 200, 100);
    sample.Fill(0xFF102030);
    std::string png;
    ASSERT_TRUE(EncodeImageMemory(sample, png, "png"));
    const std::string folder = ScratchFolder();
    ASSERT_TRUE(WriteWholeFile(folder + "/inner.png", png));
    ASSERT_TRUE(WriteWholeFile(folder + "/my photo.png", png));
    ASSERT_TRUE(WriteWholeFile(GetParentFolder(folder) + "/outer.png", png));
    const std::string data = "data:image/png;base64," + Base64Encode(png);

    // The image goes into a square of 100. By default the whole image is shown, 100 by 50. With
    // "none" it is stretched. With "slice" it fills the square and is cropped, so 100 of its 200
    // columns remain. Files are found in the drawing's folder, also through a file address. Files
    // outside it give no shape, even if the dots of the parent folder are written as percent
    // codes. A bare absolute path isn't accepted either.
    const struct {
        std::string address;
        const char* fit;
        double width, height;  // 0: no image expected
        int pixels;
    } cases[] = {
        {data, "", 100, 50, 200},
        {data, "none", 100, 100, 200},
        {data, "xMidYMid", 100, 50, 200},
        {data, "xMinYMax slice", 100, 100, 100},
        {"inner.png", "", 100, 50, 200},
        {"my%20photo.png", "", 100, 50, 200},
        {"file://" + folder + "/my%20photo.png", "", 100, 50, 200},
        {"file://" + GetParentFolder(folder) + "/outer.png", "", 0, 0, 0},
        {"../outer.png", "", 0, 0, 0},
        {"%2E%2E/outer.png", "", 0, 0, 0},
        {folder + "/inner.png", "", 0, 0, 0},
        {"data:image/png;base64,AAAA", "", 0, 0, 0},
        {"data:image/png," + png.substr(0, 1), "", 0, 0, 0},
    };
    for (const auto& [address, fit, width, height, pixels] : cases) {
        const auto shapes = Read("<image x='5' width='100' height='100' preserveAspectRatio='" + std::string(fit) +
                                     "' xlink:href='" + address + "'/>",
                                 folder);
        // Data addresses contain the whole image, so the message shows just their beginning.
        ASSERT_EQ(shapes.size(), width > 0 ? 1u : 0u) << address.substr(0, 50);
        if (shapes.empty()) continue;
        const auto& image = std::get<LSvgImage>(shapes[0].geometry);
        EXPECT_EQ(image.x, 5);
        EXPECT_EQ(image.width, width) << fit;
        EXPECT_EQ(image.height, height) << fit;
        EXPECT_EQ(image.pixels->GetWidth(), pixels) << fit;
    }
    EXPECT_EQ(Read("<image width='9' height='9' href='inner.png'/>", folder).size(), 1u) << "newer files say it so";

    // Without a size the pixels count as units. If one side is given, the other follows from the
    // proportions of 2 to 1: a width of 50 gives a height of 25.
    const std::pair<const char*, platform::Size> sizes[] = {
        {"", {200, 100}}, {"width='50'", {50, 25}}, {"width='auto' height='50'", {100, 50}}};
    for (const auto& [attributes, expected] : sizes) {
        const auto shapes = Read("<image href='inner.png' " + std::string(attributes) + "/>", folder);
        ASSERT_EQ(shapes.size(), 1u) << attributes;
        const auto& image = std::get<LSvgImage>(shapes[0].geometry);
        EXPECT_EQ((platform::Size{image.width, image.height}), expected) << attributes;
    }
    // A width of zero isn't the same as a missing one: it hides the image.
    EXPECT_TRUE(Read("<image href='inner.png' width='0'/>", folder).empty());
}

TEST_F(SvgText, NamedSizes) {
    const auto shapes = Read("<text style='font-size:x-large'>a<tspan style='font-size:smaller'>b</tspan></text>");
    ASSERT_EQ(shapes.size(), 2u);
    // One and a half times the default of 16. "smaller" then divides the inherited size by 1.2,
    // which gives 20.
    EXPECT_EQ(std::get<LSvgText>(shapes[0].geometry).font.size, 24);
    EXPECT_NEAR(std::get<LSvgText>(shapes[1].geometry).font.size, 20, 1e-9);
}

TEST_F(SvgText, RaisedLetters) {
    const auto shapes = Read(
        "<text y='50' font-size='20'>m<tspan baseline-shift='super' font-size='10'>2</tspan> H"
        "<tspan baseline-shift='-3'>2</tspan>O<tspan baseline-shift='5'><tspan baseline-shift='2'>-</tspan></tspan>"
        "</text>");
    ASSERT_EQ(shapes.size(), 6u);
    // Shifts of nested elements add up, and positive ones go up: 50 - 5 - 2 = 43.
    EXPECT_EQ(Chunk(shapes[5]).place.y, 43) << "raised twice";
    EXPECT_LT(Chunk(shapes[1]).place.y, 48);
    // A negative shift lowers the letter. The O after it is back on the line at 50, so a shift
    // ends with its element, unlike a dy.
    EXPECT_EQ(Chunk(shapes[3]).place.y, 53);
    EXPECT_EQ(Chunk(shapes[4]).place.y, 50);
}

// The gradient's box belongs to the text element, so both runs must get the same start and end. If
// each run used its own box, the smaller letters would show the colours squeezed together.
TEST_F(SvgText, GradientsCoverTheWholeText) {
    const auto shapes = Read(
        "<linearGradient id='g' x2='0' y2='1'><stop/><stop offset='1'/></linearGradient>"
        "<text y='50' font-size='20' fill='url(#g)'>one<tspan font-size='10'>two</tspan></text>");
    ASSERT_EQ(shapes.size(), 2u);
    EXPECT_LT(shapes[0].fill.from.y, MakeSvgOutline(shapes[0].geometry).GetBounds().top - 1) << "from line to line";
    EXPECT_EQ(shapes[1].fill.from, shapes[0].fill.from);
}

// The path consists of two separate lines, 20 and 300 units long. The M fits on the first one,
// between 5 and about 22, with its middle before the end. The following letters have their middles
// beyond 20, so they continue on the second line at y = 90. The dy of the textPath has no effect
// on either.
TEST_F(SvgText, AlongSeveralFigures) {
    const auto shapes = Read(
        "<defs><path id='p' d='M0 50H20M0 90H300'/></defs><text x='5' font-size='20'><textPath href='#p' dy='9'>"
        "M<tspan fill='red'>WWW</tspan></textPath></text>");
    ASSERT_EQ(shapes.size(), 2u);
    EXPECT_NEAR(Chunk(shapes[0]).place.x, 5, 1e-9) << "begins later";
    EXPECT_NEAR(Chunk(shapes[0]).place.y, 50, 1e-9);
    EXPECT_NEAR(MakeSvgOutline(shapes[1].geometry).GetBounds().bottom, 90, 1) << "goes on below";
}

TEST_F(SvgText, LinesAroundLetters) {
    const auto shapes = Read(
        "<text y='50' text-decoration='underline line-through'>a<tspan text-decoration='overline'>x</tspan></text>");
    ASSERT_EQ(shapes.size(), 2u);
    const platform::FontSpec& font = std::get<LSvgText>(shapes[0].geometry).font;
    // A font can express these two lines, so the first run remains a text. It has no line above,
    // so the overline forces the second run into an outline, where the line is part of the shape.
    EXPECT_TRUE(font.underline && font.strike);
    // The letter x alone reaches much less high than 0.8 of the size, so the line itself must be
    // in the outline.
    EXPECT_LT(MakeSvgOutline(shapes[1].geometry).GetBounds().top, 50 - 0.8 * font.size) << "a shape with a line above";
}

TEST_F(SvgText, VerticalLines) {
    const auto shapes =
        Read("<text x='100' y='20' writing-mode='tb' font-size='20'>down<tspan x='50' y='30'>日</tspan></text>");
    ASSERT_EQ(shapes.size(), 2u);
    // The turn is kept in the shape's transformation, so a position means nothing until it is
    // mapped.
    const platform::Point start = shapes[0].transformation.map(Chunk(shapes[0]).place);
    EXPECT_NEAR(start.x, 100, 10) << "its middle is at the position";
    // Turned letters have their tops on the right, so the baseline lies to the left of the axis
    // that runs through their middle.
    EXPECT_LT(start.x, 100);
    EXPECT_NEAR(start.y, 20, 1e-9);
    // This character stands upright, so it is centred around x = 50 and begins below y = 30.
    LPathBuilder letter = MakeSvgOutline(shapes[1].geometry);
    letter.Transform(shapes[1].transformation);
    EXPECT_NEAR(letter.GetBounds().middle().x, 50, 3);
    EXPECT_GT(letter.GetBounds().top, 29);
}

TEST_F(SvgText, ChangedByTheirStyle) {
    // The unknown element inside the first text is dropped with its content. With the direction
    // from right to left, the text starts at its right edge, so it ends up to the left of 90.
    const auto shapes = Read(
        "<text x='90' direction='rtl' style='text-transform:uppercase'>слово<foo>bar</foo></text>"
        "<text transform='skewX(20)'>slanted</text><text transform='scale(2 1)'>wide</text>"
        "<text transform='rotate(20) scale(-2 2)'>turned</text>");
    ASSERT_EQ(shapes.size(), 4u);
    EXPECT_EQ(Chunk(shapes[0]).text, "СЛОВО");
    EXPECT_DOUBLE_EQ(Chunk(shapes[0]).place.x, 90 - Width(shapes[0]));
    // A skewed or unevenly scaled text can't be described by a font size and a rotation, so it is
    // turned into outlines. The mirrored one has the same scale in both directions and stays a
    // text.
    for (const size_t distorted : {1, 2}) EXPECT_TRUE(std::holds_alternative<LSvgPath>(shapes[distorted].geometry));
    EXPECT_TRUE(std::holds_alternative<LSvgText>(shapes[3].geometry)) << "it can still be edited";
}

// With them, diagrams label their shapes.
TEST_F(SvgText, WebPages) {
    // Six shapes are expected: the label's background and its words, three pieces of the second
    // page, and the fallback of the last switch. A switch takes the web page if it shows
    // something, so "no" is left out, while the page with an empty paragraph gives way to
    // "instead".
    const auto shapes = Read(
        "<style>.label{color:red; background:#ff0; white-space:nowrap} p{margin:0}</style>"
        "<g transform='translate(100 50)'><foreignObject width='90' height='24'>"
        "<div xmlns='http://www.w3.org/1999/xhtml' style='text-align:center;line-height:1.5'>"
        "<span class='label'><p>Two\n words</p></span></div></foreignObject></g>"
        "<switch><foreignObject width='100%' height='100%'><div style='display: flex; align-items: unsafe center; "
        "justify-content: unsafe center; width: 1px; height: 1px; padding-top: 105px; margin-left: 171px;'>"
        "<div>one<br/><b>two</b> three</div></div></foreignObject><text>no</text></switch>"
        "<switch><foreignObject><p> </p></foreignObject><text>instead</text></switch>");
    ASSERT_EQ(shapes.size(), 6u);
    const auto& area = std::get<LSvgRect>(shapes[0].geometry);
    EXPECT_EQ(shapes[0].fill.color, (LGuiColorAlpha{255, 255, 0}));
    // The label is centred in the width of 90. Its height of 24 is the line height of 1.5 times
    // the default size of 16.
    EXPECT_NEAR(area.x + area.width / 2, 45, 0.01);
    EXPECT_EQ(area.height, 24);
    EXPECT_EQ(Chunk(shapes[1]).text, "Two words");
    EXPECT_EQ(shapes[1].fill.color, (LGuiColorAlpha{255, 0, 0}));
    EXPECT_EQ(shapes[1].transformation.tx, 100);

    EXPECT_EQ(Chunk(shapes[2]).text, "one");
    EXPECT_EQ(Chunk(shapes[3]).text, "two");
    EXPECT_EQ(std::get<LSvgText>(shapes[3].geometry).font.weight, 700);
    EXPECT_EQ(Chunk(shapes[3]).place.x, Chunk(shapes[2]).place.x);
    // The page is centred on a box of one unit that begins at 171, so its middle is at 171.5. The
    // second line is the widest one: it runs from the common left edge to the end of "three".
    EXPECT_NEAR((Chunk(shapes[2]).place.x + Chunk(shapes[4]).place.x + Width(shapes[4])) / 2, 171.5, 1);
    // The box's middle is at a height of 105.5, so one line stands above it and one below.
    EXPECT_LT(Chunk(shapes[2]).place.y, 106);
    EXPECT_GT(Chunk(shapes[3]).place.y, 106);
    EXPECT_EQ(Chunk(shapes[5]).text, "instead");
}

TEST_F(SvgImage, DrawingsInside) {
    const std::string drawing =
        "<svg xmlns='http://www.w3.org/2000/svg' width='100%' viewBox='0 0 10 20'>"
        "<rect width='5' height='20' fill='red'/><rect id='me' x='5' width='5' height='5'/></svg>";
    const std::string folder = ScratchFolder();
    ASSERT_TRUE(WriteWholeFile(folder + "/inner.svg", drawing));
    std::string plain = drawing, escaped;
    // The inserted text contains no bracket, so the search moves on from the same place and ends.
    for (size_t at = 0; (at = plain.find('<', at)) != std::string::npos;) plain.replace(at, 1, "&lt;");
    // The percent sign of width='100%' must be escaped as well, or decoding would take it for the
    // start of a code.
    for (const char c : drawing) escaped += c == '<' ? "%3C" : c == '%' ? "%25" : std::string(1, c);
    for (const std::string& address :
         {"data:image/svg+xml;base64," + Base64Encode(drawing), "data:image/svg+xml;utf8," + plain,
          "data:image/svg+xml," + escaped, std::string("inner.svg")}) {
        const auto shapes =
            Read("<image x='100' width='40' height='40' opacity='.5' xlink:href=\"" + address + "\"/>", folder);
        ASSERT_EQ(shapes.size(), 2u) << address;
        EXPECT_EQ(shapes[0].fill.color, (LGuiColorAlpha{255, 0, 0, 127}));
        // The drawing of 10 by 20 is doubled to fit the height of 40. It is then 20 wide and
        // starts at 110, so its lower right corner lies at 130.
        EXPECT_EQ(shapes[0].transformation.map({10, 20}), (platform::Point{130, 40})) << "centred";
        ASSERT_TRUE(shapes[0].clip);
        EXPECT_EQ(shapes[0].clip->GetBounds(), (platform::Bounds{100, 0, 140, 40})) << "cut at the edge of the image";
    }
}
