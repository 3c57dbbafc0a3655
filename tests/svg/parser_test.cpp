/*
 * Checks the SVG parser by handing it small drawings as text and comparing the shapes it leaves in
 * an LSvgDocument with values worked out by hand. Read wraps a fragment in an svg element and
 * expects success, while Parse is called directly where the result or the root element is the
 * point. Look turns a shape's paints into text, so that tables of cases can be compared as
 * strings. Some tests look at pixels, either in an LSvgImage that the parser has put in place of
 * shapes or in what PaintSvgDrawing makes of the document. Two tests load a scratch file, and one
 * of them needs rsvg-convert and convert.
 */
#include "svg/parser.h"

#include <array>
#include <cmath>
#include <fstream>
#include <numbers>

#include <gtest/gtest.h>

#include "svg/areas.h"
#include "svg/painter.h"
#include "tests/support/scratch.h"

namespace {

// Hands the parser's result on, for tests in which a failure is expected or the root element isn't
// the one that Read writes.
LResult Parse(const std::string& text, LSvgDocument& document) {
    LPlainTaskContext task;
    return ParseSvg(task, text, document);
}

// A failure is reported but the document is still returned, so callers check the number of shapes
// before indexing or use at(). Percentages refer to the default viewBox of 300 by 400: a stroke
// width of 2% is 0.02 * sqrt((300² + 400²) / 2) = 7.07.
LSvgDocument Read(const std::string& content, const std::string& attributes = "viewBox='0 0 300 400'") {
    LSvgDocument document;
    EXPECT_EQ(Parse("<svg " + attributes + ">" + content + "</svg>", document), LResult::Done);
    return document;
}

// The paints of a single shape as text: "fill stroke width".
std::string Look(const LSvgShape& shape) {
    // A paint of kind zero gives "none". Others give alpha, red, green and blue in hex, even if
    // alpha is 0, as for a circle under display='none', which reads 00000000.
    const auto paint = [](const LSvgPaint& p) {
        char text[16] = "none";
        if (p.kind) snprintf(text, sizeof text, "%08x", p.color.ToArgb());
        return std::string(text);
    };
    char width[32];
    snprintf(width, sizeof width, " %.2f", shape.strokeWidth);
    return paint(shape.fill) + " " + paint(shape.stroke) + width;
}

std::string Repeat(const std::string& text, int times) {
    std::string all;
    for (int i = 0; i < times; ++i) all += text;
    return all;
}

}  // namespace

TEST(SvgStyle, Cascade) {
    // Rules that must count are mixed with things to pass over: CDATA marks inside comments, an
    // @import whose address holds a semicolon, a print block. The last rule lacks its closing
    // brace and counts all the same. If the print block counted, the plain circle of the first
    // case would be blue instead of black.
    constexpr const char* kSheet =
        "<style>/* <![CDATA[ */ .map{fill:navy} /* ]]> */</style><style>@import url(a.css?b;c); @media "
        "print{circle{fill:blue} *{fill:blue}}"
        ".blue{fill:blue} .red, .warm { fill : red !important; } /* or */ .red{fill:lime;stroke:#123}"
        "<!-- --> #top,ellipse{fill:gold;stroke-width:7}"
        ":root{--main:#123;--b:var( --main )} .var{--main:red} .node circle{fill:tan} "
        "g.deep>circle.x[r='6']{fill:teal} g:hover "
        "circle,[r=''],[r=],.node>.x,>a,b>{fill:lime} "
        "@media screen{a + circle,a~path /* and */ ,[d~='b'],[d^=c],[d$=\"c\"]{fill:tan}} "
        "line:first-child,.row>:nth-child(2n),.last:last-child:not(circle){stroke:pink</style>";
    // Custom properties are resolved where they are declared: .var turns --main red for its
    // circle, but --b was worked out at the root and stays #123. The inner color-mix halves white
    // and #123 to (136, 144.5, 153), and the outer one keeps 80% of that beside black, which gives
    // 6d747a.
    const struct {
        // Lengths end up in user units: 2ex at font size 10 is 10, and .5em with font-size:200% in
        // the style is half of 32, since the style beats font-size='5' and doubles the inherited
        // 16. A value that can't be read whole, such as 'nan', '5 5' or an opacity of '.5mm',
        // leaves the default.
        const char *element, *look;
    } cases[] = {
        {"<circle r='5'/>", "ff000000 none 1.00"},
        {"<circle r='5' class='blue'/>", "ff0000ff none 1.00"},
        {"<circle r='5' class='map'/>", "ff000080 none 1.00"},
        {"<circle r='5' class='blue' fill='red'/>", "ff0000ff none 1.00"},
        {"<circle r='5' fill='red' style='stroke-width:3 ;fill: blue'/>", "ff0000ff none 3.00"},
        {"<circle r='5' class='red'/>", "ffff0000 ff112233 1.00"},
        {"<ellipse rx='5' ry='5' class='warm blue'/>", "ffff0000 none 7.00"},
        {"<circle id='top' r='5' class='red'/>", "ffff0000 ff112233 7.00"},
        {"<circle id='top' r='5' class='red' style='fill:teal'/>", "ffff0000 ff112233 7.00"},
        {"<circle id='top' r='5' class='red' style='FILL:teal!important'/>", "ff008080 ff112233 7.00"},
        {"<g class='a node'><a><circle r='5' class='x'/></a></g>", "ffd2b48c none 1.00"},
        {"<g class='node deep'><circle r='6' class='y x'/></g>", "ff008080 none 1.00"},
        {"<g class='deep'><a><circle r='6' class='x'/></a></g>", "ff000000 none 1.00"},
        {"<g fill='none' stroke='grey' stroke-width='2%'><circle r='5'/></g>", "none ff808080 7.07"},
        {"<g fill='red'><circle r='5' fill='Blue' fill-opacity='50%'/></g>", "7f0000ff none 1.00"},
        {"<circle r='5' fill='#1234' stroke='rgb(300, 50%,-2)'/>", "44112233 ffff7f00 1.00"},
        {"<circle r='5' fill='RGBA(1,2,3, .5)' stroke='#0A0b0C80'/>", "80010203 800a0b0c 1.00"},
        {"<circle r='5' fill='hsl(210deg 50% 40%)' stroke='hsl(-60 100% 50% / 25%)'/>", "ff336699 40ff00ff 1.00"},
        {"<circle r='5' font-size='10' stroke-width='2ex'/>", "ff000000 none 10.00"},
        {"<circle r='5' stroke-width='1in'/>", "ff000000 none 96.00"},
        {"<circle r='5' stroke-width='.5em' style='font-size:200%' font-size='5'/>", "ff000000 none 16.00"},
        {"<g fill='red'><circle r='5' fill='blue' style='fill:inherit'/></g>", "ffff0000 none 1.00"},
        {"<circle r='5' stroke-width='nan'/>", "ff000000 none 1.00"},
        {"<circle r='5' stroke-width='+.25e1px'/>", "ff000000 none 2.50"},
        {"<g class='var'><circle r='5' fill='var(--main)' stroke='var(--b)'/></g>", "ffff0000 ff112233 1.00"},
        {"<circle r='5' fill='var(--no, rgb(1,2,3))' style='--c:var(--c);stroke:var(--c)'/>", "ff010203 none 1.00"},
        {"<circle r='5' fill='color-mix(in srgb, rgb(0,0,0) 20%,color-mix(in srgb,white,var(--main)))'/>",
         "ff6d747a none 1.00"},
        {"<rect width='5mmx' height='5' opacity='.5mm' stroke='red' stroke-miterlimit='2%' stroke-width='5 5'/>",
         "ff000000 ffff0000 1.00"},
        {"<circle r='5' fill='hwb(120 0% 50%)' stroke='hsl(.5turn 100% 25% / .5)'/>", "ff008000 80008080 1.00"},
        {"<circle r='5' fill='lab(50 -50 40)' stroke='oklch(60% 0.2 140)'/>", "ff008b2a ff279a00 1.00"},
        {"<circle r='5' style='fill:lime;fill:color(display-p3 0 1 0);stroke:color(srgb 0 .5 0)'/>",
         "ff00ff00 ff007f00 1.00"},
        {"<g fill='none'><circle r='5' fill='rubbish' stroke='url(#no) teal'/></g>", "none ff008080 1.00"},
        {"<g fill='red'><circle r='5' style='fill:initial' visibility='rubbish'/></g>", "ff000000 none 1.00"},
        {"<linearGradient id='g'><stop/><stop offset='1'/></linearGradient><path d='M0 0h9' fill='none' "
         "stroke='url(#g) teal'/>",
         "none ff008080 1.00"},  // a line without height has no box for the gradient
        {"<defs><circle id='c' r='5' fill='context-stroke'/></defs><use href='#c' stroke='teal'/>",
         "ff008080 ff008080 1.00"},
        {"<a fill='teal'><circle r='5'/></a>", "ff008080 none 1.00"},
        {"<line x2='5' stroke='teal'/>", "none ff008080 1.00"},
        {"<g><line x2='5' stroke='teal'/></g>", "none ffffc0cb 1.00"},
        {"<g><circle r='5' class='last'/></g>", "ff000000 none 1.00"},
        {"<g><a/><ellipse class='last' rx='5' ry='5'/></g>", "ffffd700 ffffc0cb 7.00"},
        {"<a/><g/><circle r='5'/>", "ff000000 none 1.00"},
        {"<a/>text<!-- comment --><circle r='5'/>", "ffd2b48c none 1.00"},
        {"<a/><g/><path d='M0 0h5v5'/>", "ffd2b48c none 1.00"},
        {"<circle r='5' d='a b'/>", "ffd2b48c none 1.00"},
        {"<g class='row'><a/><path d='M0 0h5v5'/></g>", "ffd2b48c ffffc0cb 1.00"},
        {"<g class='row'><path d='M0 0h5v5'/></g>", "ff000000 none 1.00"},
        {"<circle r='5' d='ab c'/>", "ffd2b48c none 1.00"},
        {"<circle r='5' d='ab'/>", "ff000000 none 1.00"},
        {"<polyline points='0 0 5 0 5 5' stroke='teal'/>", "ff000000 ff008080 1.00"},
        {"<circle id='me' r='5' fill='url(#me)' stroke='teal'/>", "none ff008080 1.00"},
        {"<circle id='me' r='5' fill='url(\"#me\")' stroke='teal'/>", "none ff008080 1.00"},
        {"<g opacity='.5'><circle r='5' style='opacity:.5;fill-opacity:1' stroke='red'/></g>",
         "3f000000 3fff0000 1.00"},
        {"<g display='none'><circle r='5' display='inline'/></g>", "00000000 none 1.00"},
        {"<g visibility='hidden'><circle r='5' visibility='visible'/></g>", "ff000000 none 1.00"},
        {"<circle r='5' fill='transparent' stroke='red'/>", "none ffff0000 1.00"},
        {"<circle r='5' fill='currentColor' style='color:red'/>", "ffff0000 none 1.00"},
        {"<svg width='30' height='40'><circle r='5' stroke='red' stroke-width='2%'/></svg>", "ff000000 ffff0000 0.71"},
        {"<switch><foreignObject/><rect width='9' height='9' systemLanguage='de'/>"
         "<circle r='5' systemLanguage='en, ru'/><line/></switch>",
         "ff000000 none 1.00"},
        {"<circle r='5'/><flowRoot><rect width='9' height='9'/></flowRoot>", "ff000000 none 1.00"},
    };
    // The style element is a sibling in front of the tested element. So a line directly in the
    // drawing isn't a first child and stays teal, while one inside its own g is and turns pink.
    // Text and comments don't separate siblings, so a + circle matches across them, but an element
    // in between breaks it.
    for (const auto& [element, expected] : cases) {
        const LSvgDocument document = Read(std::string(kSheet) + element);
        // An element that isn't displayed still passes this, since it stays in the list with a
        // transparent fill. The unsuitable children of a switch, in contrast, are gone.
        ASSERT_EQ(document.shapes.size(), 1u) << element;
        // Nested opacities multiply before the result is cut to a byte: .5 of the group times .5
        // of the circle is 0.25 * 255 = 63.75, so 3f. Alpha in a colour function is rounded
        // instead: .5 in RGBA gives 80 where fill-opacity='50%' gives 7f.
        EXPECT_EQ(Look(document.shapes[0]), expected) << element;
    }
}

// The last function in the list acts first: translate(10) scale(2) takes (1, 1) to (2, 2) and then
// to (12, 2). One wrong part voids the entire attribute, so translate(5) translate(50%, 2) leaves
// the point where it is.
TEST(SvgStyle, Transforms) {
    // Some texts close the transform attribute themselves and open another, whose final quote is
    // added below. With transform-origin='10 10' the point (20, 10) is 10 to the right of the
    // origin, and a quarter turn puts it 10 below, at (10, 20).
    const struct {
        const char* text;
        platform::Point from, to;
    } cases[] = {
        {"translate(10) scale(2)", {1, 1}, {12, 2}},
        {"translate(10px, 20px) rotate(90deg)", {1, 0}, {10, 21}},
        {"rotate(90,10 10)", {20, 10}, {10, 20}},
        {"matrix(1 2 3 4 5 6)", {1, 1}, {9, 12}},
        {"skewX(45)skewY(0)", {0, 7}, {7, 7}},
        {"scale rubbish(3 scale(2, 3", {1, 1}, {1, 1}},
        {"rotate(0.25turn) translate3d(1px, 2px, 0) scaleX(2)", {1, 1}, {-3, 3}},
        {"translate(5) translate(50%, 2)", {1, 1}, {1, 1}},
        {"rotate(90)' transform-origin='10 10", {20, 10}, {10, 20}},
        {"scale(2)' style='transform-origin:center 25%", {150, 100}, {150, 100}},
        {"translate(1,2) scale(1 2 3 4 5 6 7)", {3, 3}, {3, 3}},
    };
    for (const auto& [text, from, to] : cases) {
        const LSvgDocument document = Read("<g transform='" + std::string(text) + "'><rect width='1' height='1'/></g>");
        const platform::Point mapped = document.shapes.at(0).transformation.map(from);
        EXPECT_NEAR(mapped.x, to.x, 1e-9) << text;
        EXPECT_NEAR(mapped.y, to.y, 1e-9) << text;
    }
}

// Masks of white shapes hide what a clip path would hide. Others are left out.
TEST(SvgParser, WhiteMasks) {
    // The mask's area is three times the path's box of 9 by 9, from -9 to 18. The default area
    // would end at 9.9 and trim the disc, which reaches 10.
    const LSvgDocument document = Read(
        "<mask id='disc' x='-1' y='-1' width='3' height='3'><circle cx='5' cy='5' r='5' fill='#fff'/></mask><g "
        "mask='url(#disc)' opacity='0.5' "
        "stroke='red'><path d='M0 0h9v9'/></g>"
        "<mask id='grey'><rect width='5' height='5' fill='grey'/></mask><path mask='url(#grey)' d='M0 0h9v9'/>"
        "<clipPath id='clip'><rect width='3' height='3'/></clipPath>"
        "<path mask='url(#disc)' clip-path='url(#clip)' d='M0 0h9v9'/>");
    ASSERT_EQ(document.shapes.size(), 3u);
    ASSERT_TRUE(document.shapes[0].clip);
    EXPECT_EQ(document.shapes[0].clip->GetBounds(), (platform::Bounds{0, 0, 10, 10}));
    EXPECT_FALSE(document.shapes[1].clip);
    ASSERT_TRUE(document.shapes[2].clip);
    // The disc and the square are joined into one clip: (2.5, 2.5) is in both, (0.5, 0.5) is in
    // the square but 6.4 from the disc's centre, and (5, 5) is beyond the square's edge at 3.
    EXPECT_TRUE(document.shapes[2].clip->HitTestFill({2.5, 2.5}));
    EXPECT_FALSE(document.shapes[2].clip->HitTestFill({0.5, 0.5})) << "both apply";
    EXPECT_FALSE(document.shapes[2].clip->HitTestFill({5, 5}));
}

// Icons are often a sheet of colour under a mask, in which black shapes and lines are holes.
TEST(SvgParser, MasksWithHoles) {
    // Mask a counts by brightness. Mask b counts by opacity because of its mask-type, so its black
    // rectangle shows what lies beneath. The filter of mask c turns colours white and leaves alpha
    // as it is, so its half opaque rectangle lets half through.
    const LSvgDocument document = Read(
        "<mask id='a' stroke='white' stroke-width='4'><rect x='20' y='20' width='60' height='60' fill='white'/>"
        "<path d='M30 50h40' stroke='black'/><circle cx='50' cy='50' r='1'/></mask>"
        "<mask id='b' style='mask-type:alpha'><rect x='20' y='20' width='60' height='60'/></mask>"
        "<filter id='f'><feColorMatrix values='0 0 0 0 1 0 0 0 0 1 0 0 0 0 1 0 0 0 1 0'/></filter>"
        "<mask id='c'><g filter='url(#f)'><rect x='20' y='20' width='60' height='60' fill-opacity='0.5'/></g></mask>"
        "<rect width='99' height='99' mask='url(#a)'/><rect width='99' height='99' mask='url(#b)'/>"
        "<rect width='99' height='99' mask='url(#c)'/>");
    ASSERT_EQ(document.shapes.size(), 3u);
    const auto shows = [&](size_t shape, platform::Point p) { return document.shapes[shape].clip->HitTestFill(p); };
    ASSERT_TRUE(document.shapes[0].clip && document.shapes[1].clip && document.shapes[2].clip);
    // The rectangle inherits the mask's white stroke of 4, half of which lies outside of 20, so
    // the visible area begins at 18.
    EXPECT_TRUE(shows(0, {19, 50})) << "the white outline";
    EXPECT_FALSE(shows(0, {17, 50}));
    EXPECT_TRUE(shows(0, {50, 40}));
    EXPECT_FALSE(shows(0, {40, 50})) << "the black line";
    EXPECT_TRUE(shows(0, {50, 52.5})) << "a white dot on it";
    for (const size_t byOpacity : {1, 2}) {
        EXPECT_TRUE(shows(byOpacity, {50, 50}));
        EXPECT_FALSE(shows(byOpacity, {10, 50}));
    }
    EXPECT_EQ(document.shapes[1].fill.color.alpha, 255);
    // A mask that is evenly half opaque becomes a clip plus an opacity, 0.5 * 255 cut to 127.
    EXPECT_EQ(document.shapes[2].fill.color.alpha, 127);
}

TEST(SvgParser, MasksInheritFromWhereTheyStand) {
    // The group around the mask makes its rectangle white. Were the fill taken from the masked
    // path instead, the rectangle would be black and hide the path.
    const LSvgDocument document = Read(
        "<g fill='white'><mask id='m'><rect width='20' height='20'/></mask></g><path d='M0 0h90v90' mask='url(#m)'/>");
    ASSERT_TRUE(document.shapes.at(0).clip);
    EXPECT_EQ(document.shapes[0].clip->GetBounds(), (platform::Bounds{0, 0, 20, 20}));
}

TEST(SvgParser, MasksWithHalfTones) {
    // The gradient runs over the box of the masked group, 100 to 300 across and 50 to 450 down. A
    // clip can't express it, so both rectangles are painted into one image, which is cut at the
    // drawing's lower edge: 400 - 50 = 350 high.
    const LSvgDocument document = Read(
        "<linearGradient id='g'><stop stop-color='white'/><stop offset='1' stop-color='black'/></linearGradient>"
        "<mask id='m' maskContentUnits='objectBoundingBox'><rect width='1' height='1' fill='url(#g)'/></mask>"
        "<path d='M0 0h9v9'/><g mask='url(#m)'><rect x='100' y='50' width='200' height='100' fill='red'/>"
        "<rect x='150' y='50' width='50' height='400' fill='lime'/></g><path d='M0 0h9v9' mask='url(#m)'/>");
    ASSERT_EQ(document.shapes.size(), 3u) << "what lies under a mask becomes one image";
    const auto& image = std::get<LSvgImage>(document.shapes[1].geometry);
    EXPECT_EQ(image.x, 100);
    EXPECT_EQ(image.y, 50);
    EXPECT_NEAR(image.width, 200, 0.5);
    EXPECT_NEAR(image.height, 350, 0.5) << "to the end of the drawing";
    // Finds the pixel for a place in the drawing: 100 and 50 are the image's corner, scale is
    // pixels per unit, and a pixel has four bytes, blue, green, red, alpha.
    const auto pixel = [&](double x, double y) {
        const double scale = image.pixels->GetWidth() / image.width;
        return image.pixels->Row<uint8_t>(static_cast<int>((y - 50) * scale)) + 4 * static_cast<int>((x - 100) * scale);
    };
    // Brightness falls from 1 at x = 100 to 0 at x = 300, so alpha at 250 is 0.25 * 255 = 64. The
    // red byte stays 255 there, which means that colours aren't premultiplied.
    EXPECT_GT(pixel(102, 60)[3], 245);
    EXPECT_NEAR(pixel(250, 60)[3], 64, 3);
    EXPECT_EQ(pixel(250, 60)[2], 255) << "red, however transparent";
    EXPECT_NEAR(pixel(175, 60)[1], 255, 1);
    EXPECT_EQ(pixel(250, 200)[3], 0);
}

TEST(SvgParser, MasksInsideMasks) {
    // Mask b's path of 100 by 50 is itself masked to the left 50, which leaves a square of 50.
    const LSvgDocument document = Read(
        "<mask id='a'><path d='M0 0H50V100H0z' fill='white'/></mask>"
        "<mask id='b'><path d='M0 0H100V50H0z' fill='white' mask='url(#a)'/></mask>"
        "<clipPath id='c'><path d='M0 0H100V50H0z' mask='url(#a)'/></clipPath>"
        "<path d='M0 0H100V100H0z' mask='url(#b)'/><path d='M0 0H100V100H0z' clip-path='url(#c)'/>");
    ASSERT_EQ(document.shapes.size(), 2u);
    const platform::Bounds box = GetSvgBox({document.shapes.begin(), 1});
    EXPECT_NEAR(box.right, 50, 1);
    EXPECT_NEAR(box.bottom, 50, 1);
    EXPECT_EQ(document.shapes[1].clip->GetBounds(), (platform::Bounds{0, 0, 100, 50})) << "clip paths ignore masks";
}

TEST(SvgParser, ClipPathsInsideEachOther) {
    // The third clip covers the whole viewBox and must change nothing. The others have to be
    // intersected: the disc reaches from 0 to 100, the high path ends at x = 40.
    const LSvgDocument document = Read(
        "<clipPath id='disc'><circle cx='50' cy='50' r='50'/></clipPath><clipPath id='high'><path d='M0 0h40v99H0z'/>"
        "</clipPath><clipPath id='all'><path d='M0 0h300v400H0z'/></clipPath>"
        "<g clip-path='url(#disc)'><g clip-path='url(#high)'><g clip-path='url(#all)'><rect width='99' height='99'/>"
        "</g></g></g>");
    ASSERT_EQ(document.shapes.size(), 1u);
    const LPathBuilder& clip = *document.shapes[0].clip;
    EXPECT_TRUE(clip.HitTestFill({20, 50}));
    EXPECT_FALSE(clip.HitTestFill({5, 5})) << "outside of the disc";
    EXPECT_FALSE(clip.HitTestFill({50, 50})) << "beside the high path";
}

// What a rectangle leaves of a line that covers itself isn't a hole.
TEST(SvgParser, OverlapsStayFilled) {
    // (7, 7) lies in both rectangles of the line, a winding count of 2. It has to stay filled,
    // whereas counting by even and odd would open a hole there. (1, 1) is outside of the frame,
    // which begins at 2.
    LPathBuilder line, frame;
    line.winding = frame.winding = true;
    line.AddRect(0, 0, 10, 10);
    line.AddRect(5, 5, 10, 10);
    frame.AddRect(2, 2, 20, 20);
    const auto cut = JoinSvgAreas(platform::intersect, line, frame);
    ASSERT_TRUE(cut);
    EXPECT_TRUE(cut->HitTestFill({7, 7}));
    EXPECT_FALSE(cut->HitTestFill({1, 1}));
}

TEST(SvgParser, ClipPathsStayInPlace) {
    // The clips keep their own bounds and aren't trimmed to the rectangles, which begin at 5.
    const LSvgDocument document = Read(
        "<clipPath id='a'><rect width='9' height='9'/></clipPath><clipPath id='b'><path d='m1 1h9v9z'/></clipPath>"
        "<rect x='5' y='5' rx='2' width='20' height='20' clip-path='url(#a)'/>"
        "<rect x='5' y='5' width='20' height='20' clip-path='url(#b)'/>");
    ASSERT_EQ(document.shapes.size(), 2u);
    EXPECT_EQ(document.shapes[0].clip->GetBounds(), (platform::Bounds{0, 0, 9, 9}));
    EXPECT_EQ(document.shapes[1].clip->GetBounds(), (platform::Bounds{1, 1, 10, 10}));
}

TEST(SvgParser, WhatClipPathsAndMasksShow) {
    // The clip applies to a group whose rectangles together fill 0 to 100, so box units refer to
    // 100 by 100 and not to either rectangle: x='.5' means 50. A g inside a clipPath contributes
    // nothing, and a clip-path that names a mask is ignored.
    const struct {
        // An attribute without its final quote, which is added when the drawing is put together,
        // so that url(...) and style values fit the same table.
        std::string look, content;
        platform::Bounds shown;  // of a rectangle from 0 to 100
    } cases[] = {
        {"clip-path='url(#c)", "<clipPath id='c'><g><rect width='9' height='9'/></g></clipPath>", {}},
        {"clip-path='url(#c)",
         "<clipPath id='c'><rect width='50' height='9'/><rect width='9' height='99' display='none'/>"
         "<rect width='9' height='99' visibility='hidden'/></clipPath>",
         {0, 0, 50, 9}},
        {"clip-path='url(#c)",
         "<clipPath id='c' clip-path='url(#d)'><rect width='50' height='9'/></clipPath>"
         "<clipPath id='d'><rect x='20' width='99' height='99'/></clipPath>",
         {20, 0, 50, 9}},
        {"clip-path='url(#c)", "<mask id='c'><rect width='9' height='9' fill='white'/></mask>", {0, 0, 100, 100}},
        {"clip-path='url(#c)",
         "<clipPath id='c' clipPathUnits='objectBoundingBox'><rect x='.5' width='.5' height='.1'/></clipPath>",
         {50, 0, 100, 10}},
        {"style='clip-path:circle(10px at 20px 60%)", {}, {10, 50, 30, 70}},
        {"style='clip-path:ellipse(farthest-side 10%)", {}, {0, 40, 100, 60}},
        {"style='clip-path:inset(10px 20%)", {}, {20, 10, 80, 90}},
        {"style='clip-path:polygon(10% 0, 100% 0, 100% 50px)", {}, {10, 0, 100, 50}},
        {"mask='url(#c)",
         "<mask id='c' mask='url(#d)'><rect width='50' height='100' fill='white'/></mask>"
         "<mask id='d' mask='url(#e)'><rect x='20' width='80' height='100' fill='white'/></mask><mask id='e' "
         "mask='url(#e)'>"
         "<rect width='80' height='90' fill='white'/></mask>",
         {20, 0, 50, 90}},
        {"mask='url(#c)",
         "<mask id='c' x='.2' width='.5'><rect width='99' height='99' fill='white'/></mask>",
         {20, 0, 70, 99}},
        {"mask='url(#c)",
         "<mask id='c' maskUnits='userSpaceOnUse' x='5' y='5' width='30' height='10' transform='scale(2)'>"
         "<rect width='99' height='99' fill='white'/></mask>",
         {5, 5, 35, 15}},
        {"mask='url(#c)",
         "<mask id='c' maskContentUnits='objectBoundingBox'><rect x='.5' width='.5' height='.5' fill='white'/></mask>",
         {50, 0, 100, 50}},
    };
    // circle(10px at 20px 60%) covers 20 ± 10 across and 60 ± 10 down. The chain of masks
    // intersects: c ends at 50 on the right, d begins at 20, e ends at 90 below, and the reference
    // of e to itself has no effect.
    for (const auto& [look, content, shown] : cases) {
        const LSvgDocument document = Read(
            content + "<g " + look + "'><rect width='10' height='100'/><rect x='10' width='90' height='100'/></g>");
        ASSERT_EQ(document.shapes.size(), 2u) << content;
        platform::Bounds box = GetSvgBox(document.shapes);
        // If nothing is visible, the box has no usable size. The negated comparison catches a NaN
        // width as well as zero and negative ones, and the empty box then equals the expected {}.
        if (!(box.width() > 0)) box = {};
        EXPECT_NEAR(box.left, shown.left, 0.01) << content;
        EXPECT_NEAR(box.top, shown.top, 0.01) << content;
        EXPECT_NEAR(box.right, shown.right, 0.01) << content;
        EXPECT_NEAR(box.bottom, shown.bottom, 0.01) << content;
    }
}

// Their boxes don't depend on how they are shown.
TEST(SvgParser, ClipPathsInTheBoxesOfPictures) {
    const std::string clip =
        "<clipPath id='c' clipPathUnits='objectBoundingBox'><circle cx='.5' cy='.5' r='.5'/><path d='M0 0h.1v.1z'/>"
        "</clipPath><radialGradient id='g' fx='.2'><stop/><stop offset='1' stop-color='red'/></radialGradient>";
    // A stroke of 40 reaches from 30 to 170, and some of these looks need a picture, yet the clip
    // has to span 50 to 150, the box of the bare rectangle.
    for (const char* look : {"fill='red'", "fill='url(#g)' stroke='red' stroke-width='40'",
                             "stroke='url(#g)' stroke-width='40'", "opacity='.5'"}) {
        const LSvgDocument document =
            Read(clip + "<rect x='50' y='50' width='100' height='100' clip-path='url(#c)' " + look + "/>");
        for (const LSvgShape& shape : document.shapes) {
            ASSERT_TRUE(shape.clip) << look;
            const platform::Bounds box = shape.clip->GetBounds();
            EXPECT_NEAR(box.left, 50, 0.1) << look;
            EXPECT_NEAR(box.right, 150, 0.1) << look;
            // This point is 49.5 from the centre of a circle with radius 50. A circle made of too
            // few straight pieces could miss it: the middle of a side of a 12-sided polygon is
            // just 50 * cos(15°) = 48.3 away.
            const platform::Point edge = {100 + 49.5 * std::cos(0.4), 100 + 49.5 * std::sin(0.4)};
            EXPECT_TRUE(shape.clip->HitTestFill(edge)) << "a smooth circle";
        }
    }
}

TEST(SvgParser, FramesOfSymbolsAndBoxes) {
    // The symbol's viewBox fills the 20 by 20 of the use and what reaches beyond is cut, so the
    // clip is the frame from 50 to 70. The clip path's translate(7) counts in the drawing's units,
    // after the box: 0 to 30 becomes 7 to 37, not 210 onwards.
    const LSvgDocument document = Read(
        "<symbol id='cut' viewBox='0 0 10 10'><rect width='20' height='5'/></symbol>"
        "<use href='#cut' x='50' width='20' height='20'/>"
        "<clipPath id='moved' clipPathUnits='objectBoundingBox' transform='translate(7)'><path d='M0 "
        "0h1v1z'/></clipPath>"
        "<rect width='30' height='30' clip-path='url(#moved)'/>");
    ASSERT_EQ(document.shapes.size(), 2u);
    ASSERT_TRUE(document.shapes[0].clip && document.shapes[1].clip);
    EXPECT_EQ(document.shapes[0].clip->GetBounds(), (platform::Bounds{50, 0, 70, 20}));
    EXPECT_EQ(document.shapes[1].clip->GetBounds(), (platform::Bounds{7, 0, 37, 30}));
}

// What the first shape of a drawing in a frame shows of a square with 100 units.
TEST(SvgParser, FramesOfInnerDrawings) {
    constexpr platform::Bounds none = {};
    // The star marks where the square goes. A frame of zero width shows nothing, nor does a
    // viewBox of zero width, but a viewBox with three numbers is ignored. The width of a use
    // replaces that of the svg it names: x='3' with width='9' shows 3 to 12, with the height still
    // 20.
    const struct {
        const char* element;
        platform::Bounds shown;
    } cases[] = {
        {"<svg x='10' width='50' height='20'>*</svg>", {10, 0, 60, 20}},
        {"<svg x='10' width='50' height='20' style='overflow:visible'>*</svg>", {10, 0, 110, 100}},
        {"<svg width='0' height='20'>*</svg>", none},
        {"<svg width='20' height='20' viewBox='0 0 0 9'>*</svg>", none},
        {"<svg width='20' height='20' viewBox='0 0 9'>*</svg>", {0, 0, 20, 20}},
        {"<symbol id='a'>*</symbol><use href='#a' y='5' width='50%' height='20'/>", {0, 5, 50, 25}},
        {"<defs><svg id='a' x='3' width='50' height='20'>*</svg></defs><use href='#a' x='7'/>", {10, 0, 60, 20}},
        {"<defs><svg id='a' x='3' width='50' height='20'>*</svg></defs><use href='#a' width='9'/>", {3, 0, 12, 20}},
        {"<symbol id='a' width='30' height='30' viewBox='0 0 10 10'>*</symbol><use href='#a'/>", {0, 0, 30, 30}},
        {"<symbol id='a' viewBox='0 0 10 10'>*</symbol><use href='#a' width='0'/>", none},
        {"<clipPath id='c'><path d='M5 5h9v9H5z'/></clipPath><defs><g id='a'>*</g></defs>"
         "<use href='#a' x='20' clip-path='url(#c)'/>",
         {25, 5, 34, 14}},
    };
    for (auto [element, shown] : cases) {
        std::string text = element;
        text.replace(text.find('*'), 1, "<path d='M0 0H100V100H0z'/>");
        const LSvgDocument document = Read(text, "width='100' height='100'");
        ASSERT_EQ(document.shapes.size(), shown == none ? 0u : 1u) << element;
        if (document.shapes.empty()) continue;
        platform::Bounds box = GetSvgBox(document.shapes);
        // Rounded to millionths because the boxes are compared exactly and scaling may leave tiny
        // errors.
        for (double* side : {&box.left, &box.top, &box.right, &box.bottom}) *side = std::round(*side * 1e6) / 1e6;
        EXPECT_EQ(box, shown) << element;
    }
}

TEST(SvgParser, ElementsForOthers) {
    // Outside a switch an element is dropped if its languages don't fit. Inside one a single child
    // is taken, and ru wins over en here although the en child comes first.
    const struct {
        const char *content, *ids;
    } cases[] = {
        {"<path id='a' systemLanguage='de'/><path id='b' systemLanguage='fr, en-US'/>", "b"},
        {"<path id='a' requiredExtensions='http://ns.example.com/'/><path id='b'/>", "b"},
        {"<switch><path id='a' systemLanguage='en'/><path id='b' systemLanguage='ru'/><path id='c'/></switch>", "b"},
        {"<switch><path id='a' systemLanguage='de'/><path id='b' systemLanguage='en'/><path id='c'/></switch>", "b"},
        {"<metadata><path id='a'/></metadata><desc><path id='b'/></desc><svg:path id='c'/>", "c"},
    };
    for (const auto& [content, expected] : cases) {
        std::string text = content, ids;
        // Gives the paths an outline, which keeps the table short. The step of 9 lands within the
        // 13 inserted characters, past the word just found and before the next one, so no path is
        // treated twice or missed.
        for (size_t at = 0; (at = text.find("path", at)) != std::string::npos; at += 9)
            text.insert(at + 4, " d='M0 0h9v9'");
        for (const LSvgShape& shape : Read(text).shapes) ids += shape.id;
        EXPECT_EQ(ids, expected) << content;
    }
}

// The labels of diagrams often begin with an empty rectangle.
TEST(SvgParser, LengthsAreNotInherited) {
    // If children took lengths from the svg element, the rectangle would be 300 wide. An absent
    // length is 0, and the empty shapes stay in the list.
    const LSvgDocument document = Read("<rect/><circle/><path d='M0 0h9'/>", "width='300' height='400' r='5'");
    ASSERT_EQ(document.shapes.size(), 3u);
    EXPECT_EQ(std::get<LSvgRect>(document.shapes[0].geometry).width, 0);
    EXPECT_EQ(std::get<LSvgCircle>(document.shapes[1].geometry).r, 0);
}

TEST(SvgParser, Arrowheads) {
    // The arrowhead is 5 line widths long, 5 * 2 = 10 units, and refX and refY put its tip on the
    // point of the line. At the end of the line down to (50, 150) it covers y from 140 to 150. At
    // the start it is turned round and covers 50 to 60.
    const LSvgDocument document = Read(
        "<marker id='a' viewBox='0 0 10 10' refX='10' refY='5' markerWidth='5' markerHeight='5' "
        "orient='auto-start-reverse'><path d='M0 0L10 5L0 10z' fill='context-stroke'/></marker>"
        "<marker id='dot' markerUnits='userSpaceOnUse'><rect x='-1' y='-1' width='2' height='2'/></marker>"
        "<g marker-end='url(#a)' stroke='red' stroke-width='2'><path d='M50 50V150' marker-start='url(#a)'/>"
        "<path d='M200 20C200 80 260 80 300 80L350 80' marker-mid='url(#dot)' fill='none'/><circle r='5'/></g>");
    const auto box = [&](size_t index) {
        LPathBuilder outline = MakeSvgOutline(document.shapes.at(index).geometry);
        outline.Transform(document.shapes[index].transformation);
        const platform::Bounds b = outline.GetBounds();
        return std::array{std::round(b.left), std::round(b.top), std::round(b.right), std::round(b.bottom)};
    };
    // Markers follow their line in the list: 0 is the first path, 1 and 2 its arrowheads, 3 the
    // curve, 4 the dot, 5 the curve's arrowhead and 6 the circle, which gets none.
    ASSERT_EQ(document.shapes.size(), 7u);
    EXPECT_EQ(box(1), (std::array{45.0, 50.0, 55.0, 60.0})) << "points up, away from the line";
    EXPECT_EQ(box(2), (std::array{45.0, 140.0, 55.0, 150.0})) << "points down";
    EXPECT_EQ(box(4), (std::array{299.0, 79.0, 301.0, 81.0})) << "keeps its size";
    EXPECT_EQ(box(5), (std::array{340.0, 75.0, 350.0, 85.0}));
    // context-stroke takes the red of the line, but the marker's content doesn't inherit the
    // line's stroke or its width.
    EXPECT_EQ(Look(document.shapes[1]), "ffff0000 none 1.00");
    ASSERT_TRUE(document.shapes[4].clip);
    // A marker without a size is 3 by 3 and clips to that, so the part of the dot left of 300 and
    // above 80 is hidden.
    EXPECT_EQ(document.shapes[4].clip->GetBounds(), (platform::Bounds{300, 80, 303, 83}));

    // The half circle and the line after it share one point, (150, 100), which gets the middle
    // marker. Joints within the arc, if it is made of several curves, must not count.
    const LSvgDocument corners = Read(
        "<marker id='a' orient='auto' opacity='.5' overflow='visible'><path d='M0 0H9V1'/></marker>"
        "<path d='M50 100A50 50 0 0 1 150 100H200' marker-mid='url(#a)'/>"
        "<path d='M0 0H50V50H0z' marker-start='url(#a)'/>");
    ASSERT_EQ(corners.shapes.size(), 4u) << "none within the arc";
    EXPECT_EQ(corners.shapes[1].fill.color.alpha, 127);
    EXPECT_FALSE(corners.shapes[1].clip);
    // The closed square arrives at its start going up and leaves to the right. The marker is
    // turned halfway between, so the end of its 9 units lies at about (6.4, -6.4).
    const platform::Point tip = corners.shapes[3].transformation.map({9, 0});
    EXPECT_NEAR(tip.x, -tip.y, 1e-9) << "both ends turn as one corner";
    EXPECT_GT(tip.x, 1);
}

TEST(SvgParser, LinesOfMapsKeepTheirWidth) {
    // 200 units are shown on 100 pixels, so 3 pixels are 6 units. The uneven scale is worked into
    // the outline, where M1 1H5 becomes (10, 20) to (50, 20), and the transformation stays the
    // identity, as it would otherwise distort the line's width.
    const LSvgDocument document = Read(
        "<g transform='scale(10 20)'><path d='M1 1H5' stroke='red' stroke-width='3' "
        "vector-effect='non-scaling-stroke'/>"
        "</g>",
        "width='100' viewBox='0 0 200 200'");
    ASSERT_EQ(document.shapes.size(), 1u);
    EXPECT_EQ(document.shapes[0].transformation, platform::Affine());
    EXPECT_EQ(document.shapes[0].strokeWidth, 6) << "3 pixels";
    EXPECT_EQ(std::get<LSvgPath>(document.shapes[0].geometry).outline.GetBounds(), (platform::Bounds{10, 20, 50, 20}));
}

// Their content may be smaller than a unit.
TEST(SvgParser, PatternsAreSharp) {
    // One pattern unit is the whole width of 100 here. The overlapping half transparent shapes
    // need a picture, and one pixel per pattern unit would leave a blot, so more than two pixels
    // per unit of the drawing are required.
    const LSvgDocument document = Read(
        "<pattern id='p' width='1' height='1' patternContentUnits='objectBoundingBox'><g opacity='.5'>"
        "<rect width='.5' height='.5'/><circle cx='.5' cy='.5' r='.3'/></g></pattern>"
        "<rect width='100' height='100' fill='url(#p)'/>");
    ASSERT_EQ(document.shapes.size(), 1u);
    EXPECT_GT(std::get<LSvgImage>(document.shapes[0].geometry).pixels->GetWidth(), 200);
}

// A ring of a chart: its "pathLength" says how many units go around.
TEST(SvgParser, DashesInPartsOfTheLine) {
    // Dashes are stored in line widths. The circle is 62.83 around and counts as 100, so 25 is
    // 15.71 long and, divided by 2, 7.85 = 5π / 2. The triangle's sides of 30, 40 and 50 count as
    // 12, so a unit is 10 long and 25 becomes 250 / 2 = 125. The closing side is included.
    const LSvgDocument document = Read(
        "<g stroke='red' stroke-width='2' stroke-dasharray='25 75'><circle r='10' pathLength='100'/>"
        "<path d='M0 0H30V40z' pathLength='12'/></g>");
    ASSERT_EQ(document.shapes.size(), 2u);
    EXPECT_NEAR(document.shapes[0].line.customDash.at(0), 5 * std::numbers::pi / 2, 1e-3);
    EXPECT_NEAR(document.shapes[1].line.customDash.at(0), 125, 1e-9);
}

TEST(SvgParser, PatternsRepeat) {
    // Copies of a tile's shape are joined into one path. The dots need 6 by 5 tiles beginning at x
    // = 5. Their centres go from (10, 5) to (60, 45), so with radius 2 they span 8 to 62 and 3 to
    // 47.
    const LSvgDocument document = Read(
        "<pattern id='dots' width='10' height='10' patternUnits='userSpaceOnUse' patternTransform='translate(5)'>"
        "<rect width='100%' height='100%' fill='gold'/><circle cx='5' cy='5' r='2' fill='red'/></pattern>"
        "<pattern id='grid' width='20' height='20' patternUnits='userSpaceOnUse'>"
        "<path d='M20 0H0V20' fill='none' stroke='blue' stroke-width='2'/></pattern>"
        "<rect x='5' width='60' height='50' fill='url(#dots)' fill-opacity='0.5'/>"
        "<circle cx='50' cy='50' r='50' fill='url(#grid)' stroke='red'/>"
        "<pattern id='tiny' width='.01' height='.01' patternUnits='userSpaceOnUse'><path d='M0 0h.002v1z'/></pattern>"
        "<rect width='60' height='50' fill='url(#tiny)'/>"
        "<pattern id='lines' width='9' height='9' patternUnits='userSpaceOnUse'><path d='M0 0v9M9 0v9' stroke='red'/>"
        "</pattern><rect width='60' height='50' fill='url(#lines)'/>");
    const auto outline = [&](size_t index) { return MakeSvgOutline(document.shapes.at(index).geometry); };
    ASSERT_EQ(document.shapes.size(), 7u);
    EXPECT_EQ(Look(document.shapes[0]), "7fffd700 none 1.00");
    EXPECT_EQ(outline(0).GetBounds(), (platform::Bounds{5, 0, 65, 50}));
    EXPECT_EQ(Look(document.shapes[1]), "7fff0000 none 1.00");
    EXPECT_EQ(outline(1).GetBounds(), (platform::Bounds{8, 3, 62, 47}));

    // The grid's line is 2 wide and runs along two edges of its tile, so half of it lies outside.
    // Without the cut the box would begin at -1.
    const platform::Bounds grid = outline(2).GetBounds();
    EXPECT_NEAR(grid.left, 0, 1e-6) << "what reaches over the edge of a tile is cut";
    EXPECT_NEAR(grid.right, 100, 1e-6);
    ASSERT_TRUE(document.shapes[2].clip);
    EXPECT_EQ(document.shapes[2].clip->GetBounds(), (platform::Bounds{0, 0, 100, 100}));
    EXPECT_EQ(Look(document.shapes[3]), "none ffff0000 1.00");
    // 60 / .01 by 50 / .01 tiles would be 30 million copies.
    EXPECT_TRUE(std::holds_alternative<LSvgImage>(document.shapes[4].geometry)) << "too many for paths";
    EXPECT_FALSE(IsSvgRectangle(outline(5))) << "lines along the edges of a tile have no area";
}

// Where no paint can show it.
TEST(SvgParser, FillsBecomePictures) {
    const std::string stops = "<stop stop-color='white'/><stop offset='1' stop-color='red'/>",
                      area = "<rect x='100' y='100' width='100' height='100' fill='url(#a)'/>";
    // The area reaches from 100 to 200. With fx='.2' the gradient begins at (120, 150), so (160,
    // 150) is 40 of the 80 units to the right edge, halfway from white to red. With fr='.25' the
    // circle within 25 of the centre is white. A focus outside of the gradient's circle leaves
    // part of the area transparent.
    const struct {
        std::string content;
        platform::Point at;
        LGuiColorAlpha color;
    } cases[] = {
        {"<radialGradient id='a' fx='.2'>" + stops + "</radialGradient>" + area, {120.5, 150.5}, {255, 252, 252}},
        {"<radialGradient id='a' fx='.2'>" + stops + "</radialGradient>" + area, {160, 150}, {255, 128, 128}},
        {"<radialGradient id='a' fr='.25'>" + stops + "</radialGradient>" + area, {160, 150}, {255, 255, 255}},
        {"<radialGradient id='a' r='.2' fx='1'>" + stops + "</radialGradient>" + area, {120, 110}, {0, 0, 0, 0}},
        {"<linearGradient id='a' x2='.02' spreadMethod='repeat'>" + stops + "</linearGradient>" + area,
         {191, 150},
         {255, 128, 128}},
        {"<linearGradient id='b'>" + stops +
             "</linearGradient><pattern id='a' width='.5' height='.5'>"
             "<rect width='40' height='40' fill='url(#b)'/></pattern>" +
             area,
         {170, 160},
         {255, 128, 128}},
        {"<pattern id='a' width='20' height='20' patternUnits='userSpaceOnUse'><path d='M0 0h10v20H0z' fill='red'/>"
         "<path d='M0 0h10v10H0z' fill='blue'/></pattern><path d='M100 150h99' fill='none' stroke='url(#a)' "
         "stroke-width='50' "
         "opacity='.5'/>",
         {145, 145},
         {0, 0, 255, 127}},
    };
    // The narrow gradient repeats after 2 units, so 191 is in the middle of a round. In the
    // pattern of 50 unit tiles, 170 is 20 into a tile, halfway along its 40 wide gradient. For the
    // stroke, 145 is 5 into a tile of 20 both ways, where blue covers red.
    for (const auto& [content, at, color] : cases) {
        const LSvgDocument document = Read(content);
        ASSERT_EQ(document.shapes.size(), 1u) << content;
        const auto* image = std::get_if<LSvgImage>(&document.shapes[0].geometry);
        ASSERT_TRUE(image) << content;
        const double scale = image->pixels->GetWidth() / image->width;
        const uint8_t* p = image->pixels->Row<uint8_t>(static_cast<int>((at.y - image->y) * scale)) +
                           4 * static_cast<int>((at.x - image->x) * scale);
        EXPECT_NEAR(p[2], color.red, 6) << content;
        EXPECT_NEAR(p[1], color.green, 6) << content;
        EXPECT_NEAR(p[0], color.blue, 6) << content;
        EXPECT_NEAR(p[3] * image->opacity, color.alpha, 2) << content;
        EXPECT_EQ(document.shapes[0].clip != nullptr, color.alpha != 127) << content;  // or the clip is in the picture
    }
}

TEST(SvgParser, TransparentGroups) {
    // A group's opacity can be handed down to its shapes as long as they don't cover each other.
    // Where they do, the lower one would shine through the upper one, so the group becomes one
    // image.
    const std::string apart = "<circle cx='10' cy='10' r='9'/><circle cx='50' cy='50' r='9' fill='red'/>",
                      over = "<rect width='50' height='50'/><rect x='25' width='50' height='50' fill='red'/>";
    // At .96 two shapes stay although they overlap, and a group of 200 overlapping shapes keeps
    // them too. isolation alone needs no image, but with a blended shape inside it does.
    const struct {
        std::string content;
        size_t shapes;
    } cases[] = {
        {"<g opacity='.5'>" + apart + "</g>", 2},
        {"<g opacity='.5'>" + over + "</g>", 1},
        {"<g opacity='.96'>" + over + "</g>", 2},
        {"<g opacity='.5'>" + Repeat(over, 100) + "</g>", 200},
        {"<g style='mix-blend-mode:multiply'>" + over + "</g>", 1},
        {"<g style='isolation:isolate'>" + over + "</g>", 2},
        {"<g style='isolation:isolate'><rect width='9' height='9'/><rect width='9' height='9' "
         "style='mix-blend-mode:multiply'/></g>",
         1},
        {"<g opacity='.5'><rect width='50' height='50' style='mix-blend-mode:multiply'/></g>", 1},
    };
    for (const auto& [content, count] : cases) {
        const LSvgDocument document = Read(content);
        EXPECT_EQ(document.shapes.size(), count) << content.substr(0, 100);
        const LSvgShape& shape = document.shapes.back();
        const auto* image = std::get_if<LSvgImage>(&shape.geometry);
        // Recognises half opacity by the text of the case. The 127 is then either in the opacity
        // of the image or in the alpha of the last shape's fill.
        const bool isHalf = content.find("'.5'") != std::string::npos;
        if (isHalf) EXPECT_NEAR(image ? image->opacity * 255 : shape.fill.color.alpha, 127, 1);
    }
}

// In pictures, too.
TEST(SvgParser, TransparentLinesHideTheirFills) {
    // The stroke covers 30 to 70, so 40 lies beside the rectangle and 60 over its fill. Both must
    // look the same, half red on white. If fill and stroke were blended one after the other, the
    // red byte at 60 would drop to about 191.
    const LSvgDocument document =
        Read("<rect x='50' y='50' width='100' height='100' fill='blue' stroke='red' stroke-width='40' opacity='.5'/>",
             "width='200' height='200'");
    const LImageBuffer image = PaintSvgDrawing(document, 200, 200);
    for (const int x : {40, 60}) {
        const uint8_t* p = image.Row<uint8_t>(100) + 4 * x;
        EXPECT_NEAR(p[2], 255, 2) << x;
        EXPECT_NEAR(p[0], 128, 2) << x;
    }
}

TEST(SvgParser, StrokesBehindFills) {
    // To get its stroke behind its fill, the first circle is split into two shapes. The second has
    // no fill and stays whole.
    const LSvgDocument document = Read(
        "<circle r='5' stroke='red' paint-order='stroke'/><circle r='5' fill='none' stroke='red' "
        "paint-order='stroke'/>");
    ASSERT_EQ(document.shapes.size(), 3u);
    EXPECT_EQ(Look(document.shapes[0]), "none ffff0000 1.00");
    EXPECT_EQ(Look(document.shapes[1]), "ff000000 none 1.00");
    EXPECT_EQ(Look(document.shapes[2]), "none ffff0000 1.00");
}

TEST(SvgParser, MarkersBehindTheirLines) {
    // The star is replaced by the order under test. As an attribute, marker='url(#m)' counts for
    // nothing: the path has three points and yet gets one marker, from marker-start.
    const std::string content =
        "<marker id='m'><circle r='1' fill='red'/></marker><path d='M0 0h9v9' stroke='lime' marker-start='url(#m)' "
        "marker='url(#m)' "
        "paint-order='*'/>";
    // Fill and stroke share a shape unless the markers come between them, as with 'fill markers',
    // where the path is split in two. What an order leaves out follows at the end.
    const struct {
        const char* order;
        std::vector<std::string> looks;
    } cases[] = {
        {"normal", {"ff000000 ff00ff00 1.00", "ffff0000 none 1.00"}},
        {"markers", {"ffff0000 none 1.00", "ff000000 ff00ff00 1.00"}},
        {"fill markers", {"ff000000 none 1.00", "ffff0000 none 1.00", "none ff00ff00 1.00"}},
        {"stroke markers", {"none ff00ff00 1.00", "ffff0000 none 1.00", "ff000000 none 1.00"}},
    };
    for (const auto& [order, looks] : cases) {
        std::string text = content;
        const LSvgDocument document = Read(text.replace(text.find('*'), 1, order));
        ASSERT_EQ(document.shapes.size(), looks.size()) << order;
        for (size_t i = 0; i < looks.size(); ++i) EXPECT_EQ(Look(document.shapes[i]), looks[i]) << order;
    }
}

TEST(SvgParser, Backgrounds) {
    // The background becomes a rectangle over the viewBox at the head of the list, from (1, 2) to
    // (1 + 30, 2 + 40). A white one, as in the last check, adds no shape.
    const LSvgDocument dark = Read("<circle r='5' fill='white'/>", "viewBox='1 2 30 40' style='background:#224'");
    ASSERT_EQ(dark.shapes.size(), 2u);
    EXPECT_EQ(Look(dark.shapes[0]), "ff222244 none 1.00");
    EXPECT_EQ(MakeSvgOutline(dark.shapes[0].geometry).GetBounds(), (platform::Bounds{1, 2, 31, 42}));
    EXPECT_EQ(Read("<circle r='5'/>", "viewBox='0 0 9 9' style='background:#fff'").shapes.size(), 1u);
}

TEST(SvgParser, MovedShapesStayShapes) {
    // A filter that does nothing but move is folded into the transformation, which keeps the path
    // sharp at any size. The offset counts in the element's units, so scale(2) turns (5, 2) into
    // (10, 4).
    const LSvgDocument document = Read(
        "<filter id='f'><feOffset dx='5' dy='2'/></filter><path d='M0 0h100v50H0z' filter='url(#f)' "
        "transform='scale(2)'/>");
    ASSERT_EQ(document.shapes.size(), 1u);
    EXPECT_TRUE(std::holds_alternative<LSvgPath>(document.shapes[0].geometry));
    EXPECT_EQ(document.shapes[0].transformation.map({}), (platform::Point{10, 4}));
}

TEST(SvgParser, BlursAndShadows) {
    // One filter blurs the shape, one puts a coloured shadow behind it, and one darkens its inner
    // edge by taking the blurred alpha from the plain one.
    const LSvgDocument document = Read(
        "<filter id='soft'><feGaussianBlur stdDeviation='5'/></filter>"
        "<filter id='drop'><feFlood flood-opacity='0' result='none'/><feColorMatrix in='SourceAlpha' values='0 0 0 0 0 "
        "0 0 0 0 0 0 0 0 0 0 0 0 0 127 0'/><feOffset dy='10'/><feGaussianBlur stdDeviation='2'/><feColorMatrix "
        "values='0 0 0 0 1 0 0 0 0 0 0 0 0 0 0 0 0 0 0.5 0'/><feBlend in='SourceGraphic' in2='none'/></filter>"
        "<filter id='inner'><feGaussianBlur in='SourceAlpha' result='b' stdDeviation='5'/><feComposite in='b' "
        "in2='SourceAlpha' operator='arithmetic' k2='-1' k3='1'/></filter>"
        "<clipPath id='c'><rect x='100' y='100' width='50' height='99'/></clipPath>"
        "<rect x='100' y='100' width='100' height='50' fill='lime' filter='url(#soft)' clip-path='url(#c)'/>"
        "<rect id='r' width='20' height='20' transform='translate(50 50) scale(2)' filter='url(#drop)'/>"
        "<use href='#r' filter='url(#inner)'/>");
    ASSERT_GE(document.shapes.size(), 4u);
    const auto& soft = std::get<LSvgImage>(document.shapes[0].geometry);
    EXPECT_NEAR(soft.x, 85, 1e-6) << "reaches out by three sigmas";
    ASSERT_TRUE(document.shapes[0].clip);
    // The filter's default region adds a tenth on each side of the 100 by 50 rectangle and so ends
    // at 150 + 5 = 155 below, while the clip path limits the right side to 150.
    EXPECT_EQ(document.shapes[0].clip->GetBounds(), (platform::Bounds{100, 100, 150, 155})) << "in the filter's frame";
    const auto alpha = [](const LSvgImage& image, double x, double y) {
        const double scale = image.pixels->GetWidth() / image.width;
        return image.pixels->Row<uint8_t>(
            static_cast<int>((y - image.y) * scale))[4 * static_cast<int>((x - image.x) * scale) + 3];
    };
    EXPECT_NEAR(alpha(soft, 100, 125), 128, 8);
    EXPECT_GT(alpha(soft, 150, 125), 250);

    const auto& shadow = std::get<LSvgImage>(document.shapes[1].geometry);
    // The square is drawn at twice its size: it begins at 50, the offset of 10 counts as 20, and
    // the blur of 2 counts as 4 and reaches 12 further up.
    EXPECT_NEAR(shadow.y, 50 + 20 - 12, 1e-6);
    EXPECT_NEAR(alpha(shadow, 70, 90), 127, 2);
    EXPECT_EQ(shadow.pixels->Row<uint8_t>(20)[2], 255) << "red";
    EXPECT_EQ(document.shapes[2].fill.color.alpha, 255) << "the shape is in front of its shadow";
    const auto& inner = std::get<LSvgImage>(document.shapes.back().geometry);
    EXPECT_GT(alpha(inner, 51, 70), 70) << "dark at the edge";
    EXPECT_LT(alpha(inner, 70, 70), 20) << "but not in the middle";
}

// What a filter makes of an orange square, in its middle. "none": it is hidden; "same": it isn't changed.
TEST(SvgParser, OtherFilters) {
    // The square is (204, 102, 0). Without saturation its brightness remains, 0.2126 * 204 +
    // 0.7152 * 102 = 116 = 0x74. The table '1 0' inverts red to 51 = 0x33. A radius of 60 eats
    // into the square of 100 from both sides until nothing is left.
    const struct {
        const char *steps, *color;
    } cases[] = {
        {"", "none"},
        {"<feTurbulence/>", "same"},
        {"<feColorMatrix type='saturate' values='0'/>", "ff747474"},
        {"<feColorMatrix type='hueRotate' values='90'/>", "ff00a01d"},
        {"<feColorMatrix values='0 0 1 0 0 0 1 0 0 0 1 0 0 0 0 0 0 0 .5 0'/>", "800066cb"},
        {"<feComponentTransfer><feFuncR type='table' tableValues='1 0'/></feComponentTransfer>", "ff336600"},
        {"<feFlood flood-color='lime'/><feComposite in2='SourceGraphic' operator='out'/>", "00000000"},
        {"<feFlood flood-color='lime' result='a'/><feBlend in='SourceGraphic' in2='a' mode='screen'/>", "ffccff00"},
        {"<feMerge><feMergeNode in='SourceAlpha'/></feMerge>", "ff000000"},
        {"<feMorphology radius='60'/>", "00000000"},
        {"grayscale(1)", "ff747474"},
        {"invert(100%) opacity(.5)", "803499ff"},
        {"rubbish(1)", "same"},
    };
    for (const auto& [steps, color] : cases) {
        // Steps with a bracket are filter functions and go into the attribute itself. The others
        // go into the filter element that it names, with sRGB because the expected colours are
        // worked out on the plain values, not on linear light.
        const std::string text = steps, value = text.find('(') == std::string::npos ? "url(#f)" : text;
        const LSvgDocument document = Read("<filter id='f' color-interpolation-filters='sRGB'>" + text +
                                           "</filter><path d='M0 0H100V100H0z' fill='#c60' filter='" + value + "'/>");
        ASSERT_EQ(document.shapes.size(), 1u) << steps;
        const auto* image = std::get_if<LSvgImage>(&document.shapes[0].geometry);
        std::string look = document.shapes[0].fill.color.alpha ? "same" : "none";
        if (image) {
            char text[16];
            const uint32_t* row = image->pixels->Row<uint32_t>(image->pixels->GetHeight() / 2);
            // Read as one number on a little-endian machine, the bytes blue, green, red, alpha
            // print as alpha, red, green, blue, like the output of Look.
            snprintf(text, sizeof text, "%08x", row[image->pixels->GetWidth() / 2]);
            look = text;
        }
        EXPECT_EQ(look, color) << steps;
    }
}

TEST(SvgParser, MistakesInSizes) {
    // A negative radius or width removes the shape. The polygon keeps the three points before its
    // first mistake.
    const LSvgDocument document = Read(
        "<circle r='-5'/><ellipse rx='5' ry='-1'/><rect width='-9' height='9'/><polygon points='0 0 5 0 5 5 and 7 "
        "7'/>");
    ASSERT_EQ(document.shapes.size(), 1u);
    EXPECT_EQ(std::get<LSvgPolygon>(document.shapes[0].geometry).points.size(), 3u);
}

TEST(SvgParser, RoundCorners) {
    // If just ry is given, rx takes the same value, so the first rectangle is rounded. A 0 for
    // either one makes the corners square.
    const LSvgDocument document = Read(
        "<rect width='20' height='20' ry='5'/><rect width='20' height='20' rx='0.0' ry='5'/>"
        "<rect width='20' height='20' rx='5' ry='0'/>");
    ASSERT_EQ(document.shapes.size(), 3u);
    for (size_t i = 0; i < 3; ++i) EXPECT_EQ(IsSvgRectangle(MakeSvgOutline(document.shapes[i].geometry)), i > 0) << i;
}

TEST(SvgParser, Size) {
    // The fraction of 50.9 is dropped. A width and height of 0 give way to the viewBox, and 200%
    // is twice its 30.
    const struct {
        const char* attributes;
        double width, height;
    } cases[] = {
        {"width='1in' height='50.9'", 96, 50},
        {"viewBox='5 5 30 40' width='0' height='0'", 30, 40},
        {"viewBox='0 0 30 40' width='200%'", 60, 40},
        {"width='70'", 111, 61},  // the bounds of everything painted, with half the line width
    };
    for (const auto& [attributes, width, height] : cases) {
        const LSvgDocument document = Read("<rect x='10' y='10' width='100' height='50'/>", attributes);
        EXPECT_EQ(document.width, width) << attributes;
        EXPECT_EQ(document.height, height) << attributes;
    }

    // What is seen of a square on a wide sheet, and where the square is.
    const struct {
        const char* fit;
        platform::Rect view;
        platform::Bounds square;
    } sheets[] = {{"", {0, 0, 40, 20}, {10, 0, 30, 20}},
                  {"xMaxYMid", {0, 0, 40, 20}, {20, 0, 40, 20}},
                  {"none", {0, 0, 40, 20}, {0, 0, 40, 20}},
                  {"xMidYMin slice", {0, 0, 20, 10}, {0, 0, 20, 20}}};
    // The sheet is 2 to 1, so the square viewBox of 20 is widened to 40 by 20 and begins at 0.
    // Centred, the square covers 10 to 30, and 'none' stretches it over the full 40. With slice
    // the view is 20 by 10, and the square runs out below.
    for (const auto& [fit, view, square] : sheets) {
        const LSvgDocument document =
            Read("<path d='M5 5H25V25H5z'/>",
                 "width='400' height='200' viewBox='5 5 20 20' preserveAspectRatio='" + std::string(fit) + "'");
        EXPECT_EQ(document.viewBox, view) << fit;
        EXPECT_EQ(GetSvgBox(document.shapes), square) << fit;
    }
}

TEST(SvgParser, References) {
    // A use may stand before or after what it names. Its x and y apply inside its transform, so
    // scale(2) turns (3, 4) into (6, 8).
    const LSvgDocument document = Read(
        "<clipPath id='clip'><rect width='9' height='9'/><rect x='20' width='9' height='9'/></clipPath>"
        "<defs><clipPath id='hidden'/><g id='two'><circle r='1'/><circle r='2'/></g></defs>"
        "<use xlink:href='#two' fill='red' transform='scale(2)' x='3' y='4'/>"
        "<g clip-path='url(#clip)' transform='translate(5)'><path id='in' d='M0 0h9'/></g><line id='out'/>"
        "<use xlink:href='#nobody'/><circle r='1' clip-path='url(#hidden)'/>"
        "<use xlink:href='#late' x='7' width='50' height='60'/>"
        "<symbol id='late' viewBox='1 1 10 10'><circle r='1'/></symbol>");
    ASSERT_EQ(document.shapes.size(), 6u);
    EXPECT_EQ(Look(document.shapes[1]), "ffff0000 none 1.00");
    EXPECT_EQ(document.shapes[1].transformation, (platform::Affine{2, 0, 0, 2, 6, 8}));
    ASSERT_TRUE(document.shapes[2].clip);
    EXPECT_EQ(document.shapes[2].clip->GetBounds(), (platform::Bounds{5, 0, 34, 9}));
    // The clip ends with its group. A clip path without content, as checked next, isn't the same
    // as no clip: it is there, is empty and hides the circle.
    EXPECT_FALSE(document.shapes[3].clip);
    ASSERT_TRUE(document.shapes[4].clip);
    EXPECT_TRUE(document.shapes[4].clip->IsEmpty());
    // The viewBox of 10 fits into 50 by 60 at scale 5 and leaves 10 units of height, half of them
    // above. As it begins at (1, 1), the shift is 7 - 5 = 2 across and 5 - 5 = 0 down.
    EXPECT_EQ(document.shapes[5].transformation, (platform::Affine{5, 0, 0, 5, 2, 0}));

    LSvgDocument prefixed;
    EXPECT_EQ(
        Parse("<ns0:svg><ns0:use ns1:href='#a'/><ns0:defs><ns0:circle id='a' r='5'/></ns0:defs></ns0:svg>", prefixed),
        LResult::Done);
    EXPECT_EQ(prefixed.shapes.size(), 1u);

    // A document that isn't a drawing fails and must leave the caller's object as it was.
    LSvgDocument untouched = {.title = "before"};
    EXPECT_EQ(Parse("<html/>", untouched), LResult::Failed);
    EXPECT_EQ(untouched.title, "before");
}

TEST(SvgParser, Gradients) {
    const LSvgDocument document = Read(
        "<defs><linearGradient id='stops'><stop offset='-1' stop-color='red'/>"
        "<stop offset='50%' style='stop-opacity:.5'/></linearGradient>"
        "<linearGradient id='box' xlink:href='#stops'/>"
        "<linearGradient id='user' xlink:href='#stops' gradientUnits='userSpaceOnUse' x1='3' x2='50%' "
        "gradientTransform='translate(1,2)'/>"
        "<radialGradient id='round' xlink:href='#stops'/><linearGradient id='empty'/></defs>"
        "<rect x='10' y='20' width='100' height='50' fill='url(#box)'/><path d='M0 0h9v9' fill='url(#user)'/>"
        "<ellipse cx='50' cy='50' rx='40' ry='20' fill='url(#round)' stroke='url(#empty)'/>"
        "<rect width='9' height='9' fill='url(#nobody)'/><rect width='9' height='9' fill='url(#nobody) red'/>");
    ASSERT_EQ(document.shapes.size(), 5u);
    const LSvgPaint &box = document.shapes[0].fill, &user = document.shapes[1].fill, &round = document.shapes[2].fill;
    // By default the line crosses the shape's box, here from 10 to 110 along its top edge. 'user'
    // counts in the drawing's units: from 3 to half of 300, moved by (1, 2).
    EXPECT_EQ(box.from, (platform::Point{10, 20}));
    EXPECT_EQ(box.to, (platform::Point{110, 20}));
    EXPECT_EQ(box.stops, (std::vector<LGradientStop>{{{255, 0, 0}, 0}, {{0, 0, 0, 128}, 0.5}}));
    EXPECT_EQ(user.from, (platform::Point{4, 2}));
    EXPECT_EQ(user.to, (platform::Point{151, 2}));
    EXPECT_EQ(round.kind, LSvgPaint::Radial);
    EXPECT_EQ(round.from, (platform::Point{50, 50}));
    EXPECT_EQ(round.to, (platform::Point{90, 50}));
    // to and side are the ends of the half axes, 40 across and 20 down from the centre, so the
    // gradient can be an ellipse.
    EXPECT_EQ(round.side, (platform::Point{50, 70}));
    EXPECT_EQ(document.shapes[2].stroke.color.alpha, 0) << "without stops";
    EXPECT_EQ(document.shapes[3].fill.kind, LSvgPaint::None);
    EXPECT_EQ(document.shapes[4].fill.color, (LGuiColorAlpha{255, 0, 0}));

    std::string many;  // as converters from PDF write them
    // Blue rises evenly and red jumps from 0 to 255 at stop 128. Of the 257 stops four say as
    // much: both ends and the two at the jump, 127 and 128.
    for (int i = 0; i <= 256; ++i) {
        many += "<stop offset='" + std::to_string(i / 256.0) + "' stop-color='rgb(" +
                std::to_string(i < 128 ? 0 : 255) + ",0," + std::to_string(std::min(i, 255)) + ")'/>";
    }
    const LSvgDocument converted =
        Read("<linearGradient id='a'>" + many + "</linearGradient><rect width='9' height='9' fill='url(#a)'/>");
    const std::vector<LGradientStop>& stops = converted.shapes.at(0).fill.stops;
    ASSERT_EQ(stops.size(), 4u) << "only the stops that are needed";
    EXPECT_EQ(stops[1].color, (LGuiColorAlpha{0, 0, 127}));
    EXPECT_EQ(stops[3], (LGradientStop{{255, 0, 255}, 1}));

    // currentColor is looked up where the stop stands, lime from the group, not at the blue
    // rectangle. The gradient's stop-opacity reaches the first stop through 'inherit', 0.2 * 255 =
    // 51. The second doesn't ask for it and is opaque.
    const LSvgDocument inheriting = Read(
        "<g color='lime'><linearGradient id='a' stop-color='red' stop-opacity='.2'>"
        "<stop stop-color='currentColor' stop-opacity='inherit'/><stop offset='1' stop-color='inherit'/>"
        "</linearGradient></g><rect width='9' height='9' fill='url(#a)' color='blue'/>");
    EXPECT_EQ(inheriting.shapes.at(0).fill.stops, (std::vector<LGradientStop>{{{0, 255, 0, 51}, 0}, {{255, 0, 0}, 1}}));

    // The gradient's own stops replace those of the one it names. Filled up to both ends, a round
    // is lime, lime, blue, blue, so index 3 closes the first round and index 4 opens the second at
    // the same position.
    const LSvgDocument owned = Read(
        "<linearGradient id='a'><stop stop-color='red'/><stop offset='1'/></linearGradient>"
        "<linearGradient id='b' href='#a' x2='.5' spreadMethod='repeat'><stop offset='.5' stop-color='lime'/>"
        "<stop offset='.5' stop-color='blue'/></linearGradient><rect width='9' height='9' fill='url(#b)'/>");
    const std::vector<LGradientStop>& repeated = owned.shapes.at(0).fill.stops;
    ASSERT_GE(repeated.size(), 8u);
    EXPECT_EQ(repeated[3].color, (LGuiColorAlpha{0, 0, 255})) << "up to its end";
    EXPECT_EQ(repeated[4].color, (LGuiColorAlpha{0, 255, 0})) << "then it begins anew";
    EXPECT_EQ(repeated[3].position, repeated[4].position);

    // 50% is of the outer 200, where the gradient is defined. Of the inner drawing it would be 25.
    const LSvgDocument inner = Read(
        "<linearGradient id='a' gradientUnits='userSpaceOnUse' x2='50%'><stop/><stop offset='1'/></linearGradient>"
        "<svg width='50' height='50'><rect width='40' height='40' fill='url(#a)'/></svg>",
        "viewBox='0 0 200 200'");
    EXPECT_EQ(inner.shapes.at(0).fill.to.x, 100) << "half of where the gradient stands";

    // The gradient stands behind the rectangle that uses it, whose opacity goes into the alpha of
    // the stops.
    const LSvgDocument early = Read(
        "<rect width='9' height='9' fill='url(#late)' opacity='.5'/>"
        "<defs><linearGradient id='late'><stop/><stop offset='1'/></linearGradient></defs>");
    EXPECT_EQ(early.shapes.at(0).fill.stops, (std::vector<LGradientStop>{{{0, 0, 0, 127}, 0}, {{0, 0, 0, 127}, 1}}));
}

// Our image must equal another program's.
TEST(SvgParser, LooksRight) {
    // Terse outlines: numbers run together, arc flags without gaps, repeated commands. Some hold a
    // mistake, such as the x in the seventh, and have to look as the other program draws them.
    constexpr const char* kPaths[] = {
        "M10 10 80 20 40 70Z",
        "m5 5h60v60h-60zm20 20h20v20h-20z",
        "M10,80C40,10,65,10,95,80s50-60-40-70",
        "M5 50Q30 0 50 50t45 0T60 90",
        "M10 50a40 20 30 1 0 40-30zM60 60a20 20 0 0110 30",
        "M10 10L90 10 50 60zL10 90 30 90z z l-6 60",
        "M10 10h30M50 50M60 60h20v20 x 5 5",
        "M5 5H95V95M20 90A30 30 0 0 1 20 20A0 5 0 0 0 40 40",
        "M1e1-5e-0L90+.5e+1+50+60",
    };
    std::string text =
        "<svg xmlns='http://www.w3.org/2000/svg' xmlns:xlink='http://www.w3.org/1999/xlink' width='400' height='400'>"
        "<defs><linearGradient id='a' x2='1' y2='1'><stop stop-color='red'/><stop offset='1' stop-color='blue'/>"
        "</linearGradient><radialGradient id='b' xlink:href='#a'/>"
        "<linearGradient id='d' xlink:href='#a' x2='.25' y2='0' spreadMethod='reflect'/>"
        "<radialGradient id='e' xlink:href='#a' r='.2' spreadMethod='repeat'/>"
        "<clipPath id='c'><circle cx='50' cy='50' r='30'/><rect width='50' height='50'/></clipPath></defs>"
        "<g fill-rule='evenodd' fill='gold' stroke='green' stroke-width='3'>";
    int count = 0;
    // Moves on to the next field of a grid with four columns of 100 units; the sixteen pictures
    // fill the 400 by 400 sheet. Because it counts, it has to be called once for each picture.
    const auto place = [&] {
        const int at = count++;
        return " transform='translate(" + std::to_string(at % 4 * 100) + " " + std::to_string(at / 4 * 100) + ")' ";
    };
    for (const char* path : kPaths) text += "<path" + place() + "d='" + path + "'/>";
    text += "<g" + place() + "><rect transform='rotate(30 50 50)' x='20' y='30' width='60' height='40' rx='15' " +
            "stroke-dasharray='9 4'/></g>";
    text += "<rect" + place() + "x='20' y='30' width='60' height='30' fill='url(#a)' stroke-width='0'/>";
    text += "<ellipse" + place() + "cx='50' cy='50' rx='45' ry='20' fill='url(#b)' stroke='none'/>";
    text += "<g" + place() + "clip-path='url(#c)'><rect width='90' height='90' fill='url(#a)'/></g>";
    text += "<path" + place() + "d='M20 20h60v60' fill='none' stroke-width='12' stroke-linecap='round' " +
            "stroke-dasharray='20 25' stroke-linejoin='round'/>";
    for (const char* gradient : {"d", "e"})
        text += "<rect" + place() + "width='80' height='80' stroke='none' fill='url(#" + gradient + ")'/>";
    text += "</g></svg>";

    const std::string path = ScratchFolder() + "/drawing.svg";
    // The temporary stream is closed at the end of this statement, so the file is complete before
    // it is loaded.
    std::ofstream(path) << text;
    LPlainTaskContext task;
    LSvgDocument document;
    ASSERT_EQ(LoadShapeFile(task, path, document), LResult::Done);
    const LImageBuffer image = PaintSvgDrawing(document, 400, 400);
    // Gives raw bytes, blue, green, red, alpha, on white. If a tool is missing, the check of the
    // size stops the test before the bytes are indexed.
    const std::string expected = RunTool("rsvg-convert -b white " + path + " | convert - -depth 8 bgra:-");
    ASSERT_EQ(expected.size(), 400u * 400 * 4);
    std::vector<int> different(static_cast<size_t>(count));
    for (int y = 0; y < 400; ++y) {
        const auto* row = reinterpret_cast<const uint8_t*>(image.Row<uint32_t>(y));
        for (int x = 0; x < 400; ++x) {
            int most = 0;
            // Alpha is left out, and the largest difference of the three colours counts. The limit
            // of 48 leaves room for edges that are smoothed differently. Pixels above it are
            // tallied by field: (250, 130) belongs to 1 * 4 + 2 = 6.
            for (int i = x * 4; i < x * 4 + 3; ++i) {
                most = std::max(most,
                                std::abs(row[i] - static_cast<uint8_t>(expected[static_cast<size_t>(y * 1600 + i)])));
            }
            const int cell = y / 100 * 4 + x / 100;
            if (most > 48 && cell < count) ++different[static_cast<size_t>(cell)];
        }
    }
    for (size_t i = 0; i < different.size(); ++i) EXPECT_LT(different[i], 100) << "of 10,000 pixels, image " << i;
}

TEST(SvgParser, TextsInOtherEncodings) {
    // The first three texts are the same word in three single-byte encodings. The last declares
    // windows-1251 but holds UTF-8, so the declaration can't be followed blindly.
    const struct {
        const char *encoding, *text;
    } cases[] = {
        {"windows-1251", "\xCC\xE8\xF0"},
        {"ISO-8859-5", "\xBC\xD8\xE0"},
        {"koi8-r", "\xED\xC9\xD2"},
        {"windows-1251", "Мир"},  // some programs write UTF-8 all the same
    };
    const std::string path = ScratchFolder() + "/drawing.svg";
    for (const auto& [encoding, text] : cases) {
        std::ofstream(path) << "<?xml version='1.0' encoding='" << encoding << "'?><svg><circle r='5' id='" << text
                            << "'/></svg>";
        LPlainTaskContext task;
        LSvgDocument document;
        ASSERT_EQ(LoadShapeFile(task, path, document), LResult::Done);
        ASSERT_EQ(document.shapes.size(), 1u) << encoding;
        EXPECT_EQ(document.shapes[0].id, "Мир") << encoding;
    }
}

// The work that a drawing causes has to stay bounded. Some inputs are refused with Failed and no
// shapes, others are Done with the excess left out. No time is measured, so what counts is that
// the test comes to its end with these results.
TEST(SvgParser, HostileDrawingsEnd) {
    // Ten levels with ten uses each would make 10^10 rectangles from a few kilobytes of text.
    std::string uses = "<g id='u0'><rect width='1' height='1'/></g>";
    for (int i = 1; i <= 10; ++i) {
        uses += "<g id='u" + std::to_string(i) + "'>" +
                Repeat("<use xlink:href='#u" + std::to_string(i - 1) + "'/>", 10) + "</g>";
    }
    std::string chain;
    // 50,000 links that each name the next one, which could exhaust the stack if they were
    // followed by nested calls. The last names something that doesn't exist.
    for (int i = 0; i < 50'000; ++i) {
        const std::string name = std::to_string(i), next = std::to_string(i + 1);
        chain += "<use id='u" + name + "' xlink:href='#u" + next + "'/><clipPath id='c" + name + "' clip-path='url(#c" +
                 next + ")'/>";
    }
    std::string entities = "<!DOCTYPE svg [<!ENTITY e0 '<circle r=\"5\"/>'>";
    for (int i = 1; i <= 10; ++i) {
        const std::string inner = "&e" + std::to_string(i - 1) + ";";
        entities += "<!ENTITY e" + std::to_string(i) + " '" + Repeat(inner, 10) + "'>";
    }
    const std::string longPath = Repeat("h1v1", 50'000);
    const std::string inner =
        "<path id='a' d='M0 0" + Repeat("h1v1", 4000) + "'/>" + Repeat("<use xlink:href='#a'/>", 10);
    std::string scribble = "M0 0";  // most of its lines cross each other
    // 389 and 541 share no factor with 900, so no coordinate comes twice among the 900 points, and
    // the line keeps jumping across the square.
    for (int i = 0; i < 900; ++i) scribble += " " + std::to_string(i * 389 % 900) + " " + std::to_string(i * 541 % 900);
    // The group that uses itself gives 2 shapes: its rectangle and one more through the use, where
    // the loop is cut. 20,000 circles and six uses of them give 140,000. The line with arrowheads
    // has 99,999 inner points but gets 25,000 markers, to which the line and the circle are added.
    const struct {
        const char* what;
        std::string content;
        LResult result;
        size_t shapes;
    } cases[] = {
        {"uses itself", "<g id='a'><rect width='9' height='9'/><use xlink:href='#a'/></g>", LResult::Done, 2},
        {"clips itself",
         "<clipPath id='a' clip-path='url(#a)'><rect clip-path='url(#a)' width='9' height='9'/></clipPath>"
         "<circle r='5' clip-path='url(#a)'/>",
         LResult::Done, 1},
        {"gradients in a circle",
         "<linearGradient id='a' xlink:href='#b'/><linearGradient id='b' xlink:href='#a'/>"
         "<circle r='5' fill='url(#b)'/>",
         LResult::Done, 1},
        {"deep", Repeat("<g>", 100'000), LResult::Failed, 0},
        {"uses of uses", uses, LResult::Failed, 0},
        {"a large file that refers to much",
         "<g id='a'>" + Repeat("<circle r='5'/>", 20'000) + "</g>" + Repeat("<use xlink:href='#a'/>", 6), LResult::Done,
         140'000},
        {"a long chain", "<defs>" + chain + "</defs><use xlink:href='#u0'/><circle r='5' clip-path='url(#c0)'/>",
         LResult::Done, 1},
        {"entities of entities", entities + "]>&e10;", LResult::Failed, 0},
        {"an entity in itself", "<!DOCTYPE svg [<!ENTITY a '&a;'>]>&a;", LResult::Failed, 0},
        {"a long clip path, often",
         "<clipPath id='a'><path d='M0 0" + longPath + "'/></clipPath>" +
             Repeat("<g clip-path='url(#a)'><rect width='9' height='9'/></g>", 10'000),
         LResult::Failed, 0},
        {"long rules, often",
         "<style>" + Repeat(".a{fill:" + std::string(30'000, 'x') + "}", 32) + "</style>" +
             Repeat("<g class='" + Repeat("a ", 32) + "'/>", 5000) + "<circle r='5'/>",
         LResult::Done, 1},
        {"a long number", "<rect height='5' width='" + std::string(1'000'000, '9') + "'/>", LResult::Done, 1},
        {"huge", "<rect height='5' width='1e30'/><path d='M0 0L1e308 1e308 -1e308 5'/><circle r='1e999'/>",
         LResult::Done, 1},
        {"flat", "<g transform='scale(0)'><circle r='5' stroke='red' stroke-dasharray='1e-320'/></g>", LResult::Done,
         1},
        {"cut", "<circle r='5'/><rect width='9' height='", LResult::Done, 2},
        {"scribbles inside each other",
         "<clipPath id='a'><path d='" + scribble + "'/></clipPath><clipPath id='b'><path d='" + scribble +
             "z'/></clipPath><g clip-path='url(#a)'><rect width='9' height='9' clip-path='url(#b)'/></g>",
         LResult::Done, 1},
        {"a pattern far away",
         "<pattern id='a' width='1' height='1' patternUnits='userSpaceOnUse' patternTransform='translate(0 -1e17)'>"
         "<circle r='.3'/></pattern><rect width='9' height='9' fill='url(#a)'/>",
         LResult::Done, 1},
        {"arrowheads on a long line",
         "<marker id='a'><circle r='1'/></marker><path marker-mid='url(#a)' d='M0 0" + longPath + "'/><circle r='5'/>",
         LResult::Done, 25'002},
        {"a long filter, often",
         "<filter id='a'>" + Repeat("<feOffset/>", 50'000) + "</filter>" +
             Repeat("<circle r='5' filter='url(#a)'/>", 10'000),
         LResult::Done, 10'000},
        {"gradients in a mask, often",
         "<linearGradient id='a'><stop stop-color='white'/><stop offset='1'/></linearGradient><mask id='b'>" +
             Repeat("<rect width='900' height='900' fill='url(#a)'/>", 3000) + "</mask>" +
             Repeat("<rect width='900' height='900' mask='url(#b)'/>", 15),
         LResult::Done, 15},
        {"a long gradient, often",
         "<linearGradient id='a'>" + Repeat("<stop stop-color='red'/><stop stop-color='blue'/>", 1000) +
             "</linearGradient>" + Repeat("<circle r='5' fill='url(#a)'/>", 20'000),
         LResult::Done, 20'000},
        {"a pattern of gradients, often",
         "<linearGradient id='g'><stop/><stop offset='1'/></linearGradient><pattern id='a' width='.1' height='.1'>"
         "<rect width='9' height='9' fill='url(#g)'/></pattern>" +
             Repeat("<rect width='99' height='99' fill='url(#a)'/>", 1000),
         LResult::Done, 1000},
        {"a pattern smaller than pixels",
         "<linearGradient id='g'><stop/><stop offset='1'/></linearGradient><pattern id='a' width='1e-9' height='1e-9'>"
         "<rect width='9' height='9' fill='url(#g)'/></pattern><rect width='99' height='99' fill='url(#a)'/>",
         LResult::Done, 1},
        {"a pattern without end",
         "<pattern id='a' width='1e38' height='1e9' patternTransform='scale(1e-30)'><circle r='1'/></pattern>"
         "<rect width='99' height='99' fill='url(#a)'/>",
         LResult::Done, 1},
        {"a filter with large numbers",
         "<filter id='a'><feOffset dx='1e300'/><feComposite operator='arithmetic' k2='1e300' k3='-1e300' "
         "in='SourceGraphic' in2='SourceGraphic'/></filter><rect width='99' height='99' filter='url(#a)'/>",
         LResult::Done, 1},
        {"a filter that merges many pictures",
         "<filter id='a'><feMerge>" + Repeat("<feMergeNode in='SourceGraphic'/>", 10'000) +
             "</feMerge></filter><rect width='99' height='99' filter='url(#a)'/>",
         LResult::Done, 1},
        {"many small blended shapes in a mask",
         "<mask id='a'><rect width='99' height='99' fill='gray'/></mask><g mask='url(#a)'>" +
             Repeat("<path d='M0 0h1v1z' style='mix-blend-mode:multiply'/>", 10'000) + "</g>",
         LResult::Done, 1},
        {"many transparent groups", Repeat("<g opacity='.5'><path d='M0 0h9v9z'/><path d='M50 50h9v9z'/></g>", 20'000),
         LResult::Done, 40'000},
        {"many transparent groups of shapes that cover each other",
         Repeat("<g opacity='.5'><path d='M0 0h99v99z'/><path d='M0 0h99v99z'/></g>", 10'000), LResult::Done, 19'967},
        {"a long variable, often",
         "<g style='--a:" + std::string(1'000'000, 'x') + "'>" + Repeat("<circle r='5' fill='var(--a)'/>", 10'000),
         LResult::Done, 10'000},
        {"drawings with many references, often",
         Repeat("<image width='9' height='9' xlink:href=\"data:image/svg+xml,<svg width='9' height='9'>" + inner +
                    "</svg>\"/>",
                100),
         LResult::Done, 429},
    };
    // 19,967 shapes from 10,000 groups of two mean that 33 groups became one picture and the
    // others stayed as two shapes. 429 is 39 embedded drawings with 11 shapes each, the path and
    // its ten uses, out of 100.
    for (const auto& [what, content, result, shapes] : cases) {
        LSvgDocument document;
        // The svg element is left open here, and some cases end inside a tag or group, so missing
        // end tags must not count as a failure.
        EXPECT_EQ(Parse("<svg width='100' height='100'>" + content, document), result) << what;
        EXPECT_EQ(document.shapes.size(), shapes) << what;
        // The picture isn't looked at. Painting has to come to an end as well, also for drawings
        // with sizes like 1e308 or dashes of 1e-320.
        PaintSvgDrawing(document, 50, 50);
    }
}
