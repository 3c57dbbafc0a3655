/*
 * Paints lines, gradients, hatches, clips and texts into small images in memory and reads the
 * pixels back. Most tests start with a transparent canvas, so the alpha of a pixel tells how much
 * of it was covered, and small pictures can be compared as text. The text tests also compare
 * painted letters with their outlines, and the results of several threads with each other. Tests
 * that use fonts create an application object first.
 */
#include <functional>
#include <thread>

#include <gtest/gtest.h>

#include "paint/image_painter.h"
#include "platform/loop.h"
#include "tests/support/scratch.h"

namespace {

constexpr LGuiColorAlpha kRed = {255, 0, 0}, kBlue = {0, 0, 255}, kBlack = {0, 0, 0};

LImageBuffer Canvas(int width, int height) {
    LImageBuffer image(PixelBGRA32, width, height, LAlpha::Premultiplied);
    // Clears to transparent; the checks of alpha rely on starting from 0.
    image.Erase();
    return image;
}

// Read as one number, a pixel is 0xAARRGGBB, so 0xFFFF0000 is opaque red and the top byte is the
// alpha.
uint32_t Pixel(const LImageBuffer& image, int x, int y) { return image.Row<uint32_t>(y)[x]; }
int Alpha(const LImageBuffer& image, int x, int y) { return static_cast<int>(Pixel(image, x, y) >> 24); }

// The image as text: "#" where a pixel is more than half covered.
std::string Rows(const LImageBuffer& image) {
    std::string text;
    for (int y = 0; y < image.GetHeight(); ++y) {
        for (int x = 0; x < image.GetWidth(); ++x) text += Alpha(image, x, y) > 127 ? '#' : '.';
        text += '\n';
    }
    return text;
}

}  // namespace

TEST(PaintContext, LinesFillWholePixels) {
    LImageBuffer image = Canvas(8, 7);
    {
        LImagePainter paint(image);
        paint->SetPen(kRed);
        // Both ends belong to the line: x from 1 to 6 gives six pixels.
        paint->DrawLine(1, 1, 6, 1);
        LLineStyle dots;
        dots.dash = LLineStyle::Dotted;
        paint->SetPixelExact(true);
        // A height of 3.5 is the middle of row 3, so a line of width 1 fills exactly that row.
        paint->StrokeLine(SolidBrush(kRed), &dots, 0, 3.5, 8, 3.5, 1);
        // The caps count as part of a dash. They stretch the line from 0.5..7.5 to 0..8, and with
        // 3 on and 2 off the dashes cover 0..3 and 5..8.
        const LLineStyle dashes{.cap = LLineStyle::Square, .dash = LLineStyle::Custom, .customDash = {3, 2}};
        paint->StrokeLine(SolidBrush(kRed), &dashes, 0.5, 5.5, 7.5, 5.5, 1);
    }
    EXPECT_EQ(Rows(image),
              "........\n"
              ".######.\n"
              "........\n"
              ".#.#.#.#\n"
              "........\n"
              "###..###\n"
              "........\n");
    EXPECT_EQ(Pixel(image, 3, 1), 0xFFFF0000) << "crisp: neither row beside it has a trace of the line";
}

TEST(PaintContext, ZeroWidthIsOneDevicePixel) {
    LImageBuffer image = Canvas(8, 8);
    LImagePainter paint(image);
    paint->Scale(2, 2);
    paint->SetPixelExact(true);
    // Scaled by 2, the height 1.25 becomes 2.5, the middle of row 2. The width must not be scaled
    // along, or the line would touch the rows checked below.
    paint->StrokeLine(SolidBrush(kRed), nullptr, 0, 1.25, 4, 1.25, 0);
    EXPECT_EQ(Alpha(image, 4, 2), 255);
    EXPECT_EQ(Alpha(image, 4, 1) + Alpha(image, 4, 3), 0);
}

TEST(PaintContext, Gradients) {
    LImageBuffer image = Canvas(40, 1);
    LImagePainter paint(image);
    // Red up to the middle, then blue. Outside of 10..30 the colours of the ends continue.
    paint->FillRect(LinearGradientBrush({10, 0}, {30, 0}, {{kRed, 0}, {kRed, 0.5}, {kBlue, 0.5}, {kBlue, 1}}), 0, 0, 40,
                    1);
    // Two colours at position 0.5 make a hard edge at 10 + 0.5 * 20 = 20. The pixels right beside
    // it are left out, and 0 and 39 lie beyond the ends.
    for (const int x : {0, 12, 18}) EXPECT_EQ(Pixel(image, x, 0), 0xFFFF0000) << x;
    for (const int x : {21, 28, 39}) EXPECT_EQ(Pixel(image, x, 0), 0xFF0000FF) << x;

    LImageBuffer round = Canvas(41, 41);
    LImagePainter radial(round);
    radial->FillRect(RadialGradientBrush({20.5, 20.5}, 20, 10, {{kRed, 0}, {kBlue, 1}}), 0, 0, 41, 41);
    EXPECT_GT(Pixel(round, 20, 20) & 255, 240u) << "position 1 is the centre";
    // The centre of this pixel is 18 above the centre of the gradient. That is within the
    // horizontal radius of 20 but beyond the vertical one of 10, where the colour of position 0
    // continues.
    EXPECT_EQ(Pixel(round, 20, 2), 0xFFFF0000) << "outside the rim of the flatter axis";
}

TEST(PaintContext, HatchesEveryShape) {
    const LGuiBrush hatch = HatchBrush(kRed);
    LPathBuilder path;
    path.AddRect(0, 0, 9, 6);
    // The same rectangle by two routes, which must give the same pattern.
    const std::function<void(LImagePainter&)> fills[] = {
        [&](LImagePainter& paint) { paint->FillRect(hatch, 0, 0, 9, 6); },
        [&](LImagePainter& paint) { paint->FillPath(hatch, path); },
    };
    for (const auto& fill : fills) {
        LImageBuffer image = Canvas(9, 6);
        {
            LImagePainter paint(image);
            fill(paint);
        }
        EXPECT_GT(Alpha(image, 0, 0), 200) << &fill - fills;
        EXPECT_EQ(Alpha(image, 2, 2), 0) << &fill - fills << ": what lies below stays visible between the dots";
        // The pattern repeats with a shift of 6 to the right and 3 down.
        EXPECT_EQ(Pixel(image, 0, 0), Pixel(image, 6, 3)) << &fill - fills;
    }
}

TEST(PaintContext, ClipResetKeepsTheTransform) {
    LImageBuffer image = Canvas(10, 4);
    LImagePainter paint(image);
    paint->ClipToRect(0, 0, 2, 4);
    LPathBuilder hole;
    // Together with the clip above, this leaves only the first column open. If anything of it
    // survived the reset, the rectangle painted at 4..6 would be missing.
    hole.AddRect(1, 0, 1, 4);
    paint->ExcludeClipPath(hole);
    paint->Translate(4, 0);
    paint->ResetClip();
    paint->FillRect(kBlack, 0, 0, 2, 1);
    EXPECT_EQ(Rows(image).substr(0, 10), "....##....");
    paint->PushTransform();
    paint->Translate(100, 0);
    paint->PopTransform();
    // The surplus call must change nothing: the next pixel still lands at x = 4, where the first
    // translation puts it.
    paint->PopTransform();  // without a matching push
    paint->FillRect(kBlack, 0, 1, 1, 1);
    // A row of text takes 11 characters with its line break, so the second row starts at 11.
    EXPECT_EQ(Rows(image).substr(11, 10), "....#.....");
}

TEST(ImagePainter, OtherPixelsComeBack) {
    for (const bool bottomUp : {false, true}) {
        LImageFormat format(PixelBGR24, 4, 3);
        format.SetBottomUp(bottomUp);
        LImageBuffer image(format);
        image.Fill(0xFFFFFFFF);
        { LImagePainter(image)->FillRect(kRed, 0, 0, 4, 1); }
        // Rows are counted as they lie in memory, so in a bottom-up image of height 3 the top one
        // is row 2. Within a pixel the order is blue, green, red.
        EXPECT_EQ(image.Row(bottomUp ? 2 : 0)[2], 255) << "the top row is red";
        EXPECT_EQ(image.Row(bottomUp ? 2 : 0)[0], 0);
        // The unpainted rows must keep their white, and not come back cleared.
        EXPECT_EQ(image.Row(1)[0], 255);
    }
}

// Outlines of texts are used for strokes, masks and exports, so they must match the painted letters.
TEST(PaintText, OutlinesLieUnderThePaintedText) {
    const platform::App app("paint_tests");
    const std::string text = "Жёлтый 日\nй, жы";
    const LGuiFont font = LGuiFont::System(40);
    const LDrawTextFormat centred = {LDrawTextFormat::Centre, LDrawTextFormat::Top, true, LDrawTextFormat::NoTrim};

    LPathBuilder path;
    // Where parts of a letter overlap, the winding rule keeps them filled; the even-odd rule would
    // leave holes.
    path.winding = true;
    path.AddText(text, font, platform::TextBox::Centre, {10, 5});
    constexpr double percent = 8;  // percent of the font's size
    LLineStyle round;
    round.join = LLineStyle::RoundJoin;

    for (const bool stroked : {false, true}) {
        LImageBuffer painted = Canvas(320, 130), outlined = Canvas(320, 130);
        LImagePainter letters(painted), shapes(outlined);
        letters->SetFont(font);
        letters->SetTextOutline(stroked, kRed, percent);
        const platform::Size size = letters->MeasureText(text);
        letters->DrawTextFormatted(text, centred, 10, 5, size.w, size.h);
        shapes->FillPath(SolidBrush(kBlack), path);
        // The percentage refers to the native size of the font, so the stroke is 0.08 of it wide.
        if (stroked) shapes->StrokePath(SolidBrush(kRed), &round, path, font.Native().spec().size * percent / 100);

        int covered = 0, apart = 0;
        for (int y = 0; y < painted.GetHeight(); ++y) {
            for (int x = 0; x < painted.GetWidth(); ++x) {
                covered += Alpha(painted, x, y) > 127;
                // Only alpha is compared, so the colours don't matter. The high threshold of 160
                // out of 255 lets differences in the smoothing of edges pass.
                apart += std::abs(Alpha(painted, x, y) - Alpha(outlined, x, y)) > 160;
            }
        }
        // Keeps nearly empty pictures from passing. Below, fewer than one pixel in 50 may differ:
        // with 4,050 covered, at most 80.
        EXPECT_GT(covered, stroked ? 4000 : 3000);
        EXPECT_LT(apart, covered / 50) << stroked;
    }
}

TEST(PaintText, TheAnchorIsTheLeftEndOfTheWidestLine) {
    const platform::App app("paint_tests");
    for (const int align : {platform::TextBox::Left, platform::TextBox::Centre, platform::TextBox::Right}) {
        for (const char* text : {"i\nWWWWWW", "WWWWWW\ni"}) {
            LPathBuilder path;
            path.AddText(text, LGuiFont::System(40), align, {100, 0});
            // The alignment moves the short line, never the wide one, whichever comes first. The
            // tolerance leaves room for the gap that a letter has at its left side.
            EXPECT_NEAR(path.GetBounds().left, 101, 2) << align << text;
        }
    }
}

TEST(PaintText, SameFromEveryThread) {
    const platform::App app("paint_tests");
    const auto draw = [] {
        LImageBuffer image = Canvas(200, 40);
        LImagePainter paint(image);
        paint->SetFont(LGuiFont::System(16, true));
        paint->DrawTextLine("Движение и графика", {0, 0, 200, 40});
        paint->FillEllipse(SolidBrush(kBlue), 3, 3, 20, 30);
        return image;
    };
    // Drawn before any thread starts, as the measure for all of them.
    const LImageBuffer expected = draw();
    std::vector<std::thread> threads;
    std::atomic<int> different = 0;
    for (int i = 0; i < 8; ++i) {
        threads.emplace_back([&] {
            for (int round = 0; round < 30; ++round) {
                const LImageBuffer image = draw();
                // A row has 200 pixels of 4 bytes, so 800 bytes are compared. The counter is
                // atomic because the threads share it.
                for (int y = 0; y < 40; ++y) different += memcmp(image.Row(y), expected.Row(y), 800) != 0;
            }
        });
    }
    for (auto& thread : threads) thread.join();
    EXPECT_EQ(different, 0);
}

TEST(PaintText, StaysInItsRectangle) {
    const platform::App app("paint_tests");
    for (const bool wrap : {false, true}) {
        LImageBuffer image = Canvas(200, 100);
        {
            LImagePainter paint(image);
            const LDrawTextFormat format = {LDrawTextFormat::Left, LDrawTextFormat::Top, wrap, LDrawTextFormat::NoTrim};
            paint->DrawTextFormatted("Движение и графика в одном окне", format, 20, 20, 60, 20);
        }
        int outside = 0;
        for (int y = 0; y < 100; ++y) {
            for (int x = 0; x < 200; ++x) {
                // The rectangle spans 20..79 by 20..39. Even the faintest trace outside counts,
                // although the text is too long for it.
                outside += Alpha(image, x, y) && (x < 20 || x >= 80 || y < 20 || y >= 40);
            }
        }
        EXPECT_EQ(outside, 0) << wrap;
    }
}

TEST(ImagePainter, TakesTheNewPixelsOfItsTarget) {
    LImageBuffer image = Canvas(4, 4);
    LImagePainter paint(image);
    image = Canvas(300, 300);
    // The assignment gave the image new pixels and a new size, so the painter must be told before
    // it paints again. The pixel checked lies far outside the old 4 by 4.
    paint.Resync();
    paint->FillRect(kBlue, 0, 0, 300, 300);
    EXPECT_EQ(Pixel(image, 299, 299), 0xFF0000FF);
}

TEST(PaintFont, SizesAreLineHeights) {
    const platform::App app("paint_tests");
    const LGuiFont font(LFontDescription{.size = 17, .bold = true});
    // The size asked for is the height of a line, 17, for which this font needs a native size of
    // 13. The wrapper goes on reporting 17.
    EXPECT_NEAR(font.Native().spec().size, 13, 1e-9);
    EXPECT_EQ(font.GetPixelSize(), 17);
    EXPECT_TRUE(font.Description().bold);
    EXPECT_EQ(font.MeasureString("\r\n"), LSize());
    // Line breaks have no size here: the text is measured as if it were a single line.
    EXPECT_EQ(font.MeasureString("аб\nвг"), font.MeasureString("абвг"));

    LGuiFont unknown = font;
    unknown.SetFamily("No Such Family");
    EXPECT_EQ(unknown.Native().spec().family, font.Native().spec().family) << "stays as it was";
}
