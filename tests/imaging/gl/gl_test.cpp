/*
 * Draws images through OpenGL and compares what is read back. A frame runs from Begin, which takes
 * the format of the result, through uploading and drawing textures to ReadBack, which ends it.
 * Between these calls the lock keeps other threads out, so each successful Begin needs its
 * ReadBack. Comparison uses premultiplied colours, the form in which rounding errors are as large
 * as they look. Further tests cover tiles, blending, nested frames, refusals and the matrices used
 * for projection.
 */
#include <cmath>
#include <random>
#include <thread>

#include <gtest/gtest.h>

#include "imaging/core/alpha.h"
#include "imaging/core/pixel_iterator.h"
#include "imaging/gl/context_lock.h"
#include "imaging/gl/functions.h"
#include "imaging/gl/texture.h"

namespace {

// The default area is the whole texture. The frame is given in OpenGL's own coordinates, which run
// from -1 to 1 with y pointing up.
constexpr LGLArea kAll, kFrame = {-1, -1, 1, 1};

// All pixels differ, so that misplaced ones are found.
LImageBuffer MakeTestImage(const LImageFormat& format) {
    LImageBuffer image(format);
    std::mt19937 random(3);
    for (LPixelIterator pixel(image); pixel.HasMore(); pixel.Next()) {
        const auto color = static_cast<uint32_t>(random());
        // In a premultiplied colour no channel may exceed alpha, which random numbers wouldn't
        // respect.
        pixel.WritePixel(format.IsPremultiplied() ? PremultiplyColor(color) : color);
    }
    return image;
}

LImageFormat Format(int width, int height, LAlpha alpha, bool bottomUp = false, int padding = 0) {
    LImageFormat format(PixelBGRA32, width, height, alpha);
    format.SetBottomUp(bottomUp);
    // Padding makes the stride differ from the row, so code that takes one for the other fails: 67
    // pixels and 12 bytes make 280.
    format.SetStrides(static_cast<size_t>(width * 4 + padding));
    return format;
}

// The largest visible difference of a channel: straight colours are multiplied by their alpha first.
int Difference(const LImageBuffer& a, const LImageBuffer& b) {
    // More than any channel can differ, so a wrong size fails every limit.
    if (a.GetSize() != b.GetSize()) return 999;
    int largest = 0;
    // Both iterators go through the image as it is seen, so one may be bottom-up and the other
    // not.
    for (LPixelIterator pixel(a), other(b); pixel.HasMore(); pixel.Next(), other.Next()) {
        uint32_t colors[] = {pixel.ReadPixel(), other.ReadPixel()};
        if (!a.IsPremultiplied()) colors[0] = PremultiplyColor(colors[0]);
        if (!b.IsPremultiplied()) colors[1] = PremultiplyColor(colors[1]);
        for (int shift = 0; shift < 32; shift += 8)
            largest = std::max(largest, std::abs(static_cast<int>(colors[0] >> shift & 255) -
                                                 static_cast<int>(colors[1] >> shift & 255)));
    }
    return largest;
}

bool DrawWhole(LGLContextLock& gl, const LImageBuffer& image, LImageBuffer& result, int samples = 0, int tile = 0) {
    if (!gl.Begin(image.GetFormat(), samples)) return false;
    LGLTexture texture(gl, tile);
    // After a failed upload the frame is still read back, because that is what ends it and lets
    // others draw.
    if (texture.Upload(image)) texture.Draw(kAll, kFrame);
    return gl.ReadBack(result);
}

}  // namespace

TEST(OpenGL, AnImageComesBackAsItWentIn) {
    LGLContextLock gl;
    for (const int tile : {0, 8, 64})
        for (const int samples : {0, 4})
            for (const bool bottomUp : {false, true})
                for (const LAlpha alpha : {LAlpha::Straight, LAlpha::Premultiplied}) {
                    // The width of 67 is no multiple of 8 or 64, so the last tiles are narrower
                    // than the rest.
                    const LImageBuffer image = MakeTestImage(Format(67, 30, alpha, bottomUp, 12));
                    // One buffer is empty and takes the format of the frame; the other brings the
                    // opposite row order and another padding.
                    LImageBuffer result, given(Format(67, 30, alpha, !bottomUp, 4));
                    ASSERT_TRUE(DrawWhole(gl, image, result, samples, tile));
                    EXPECT_EQ(result.GetFormat(), image.GetFormat());
                    // The comparison counts as 0 or 1: premultiplied pixels must come back
                    // exactly, straight ones may lose one step in the conversion.
                    EXPECT_LE(Difference(image, result), alpha == LAlpha::Straight) << tile << samples << bottomUp;
                    ASSERT_TRUE(DrawWhole(gl, image, given, samples, tile));
                    EXPECT_LE(Difference(image, given), alpha == LAlpha::Straight);
                }
}

TEST(OpenGL, EveryKindOfImage) {
    LGLContextLock gl;
    for (const LPixelType type : {PixelBGR24, PixelRGB565, PixelRGBA32, PixelYUYV422, PixelYUV420P, PixelNV12}) {
        LImageFormat format(type, 32, 20);
        // NV12 has no strides until they are set or aligned.
        format.AlignStrides(4);
        LImageBuffer image(format), expected(PixelBGRA32, 32, 20), result(PixelBGRA32, 32, 20);
        // A single colour hides nothing behind the coarser chroma of the YUV types, which would
        // blur a varied image.
        image.Fill(0xFF3050C0);
        expected.Fill(0xFF3050C0);
        ASSERT_TRUE(gl.Begin(result.GetFormat()));
        LGLTexture texture(gl);
        ASSERT_TRUE(texture.Upload(image)) << type;
        texture.Draw(kAll, kFrame);
        ASSERT_TRUE(gl.ReadBack(result));
        // Five bits per channel lie 255 / 31, about 8, apart.
        EXPECT_LE(Difference(expected, result), 8) << type;
    }
}

// Draws parts of an image with coordinates in pixels and y pointing down, as painters use them.
TEST(OpenGL, PartsLandWhereTheyAreSent) {
    const LImageBuffer image = MakeTestImage(Format(40, 20, LAlpha::Premultiplied));
    // A new matrix is the identity, and its last row moves. So x becomes x / 20 - 1 and y becomes
    // 1 - y / 10, which puts pixel (0, 0) at the top left.
    LMatrix pixels;
    pixels.m[0][0] = 2 / 40.0F;
    pixels.m[1][1] = -2 / 20.0F;
    pixels.m[3][0] = -1;
    pixels.m[3][1] = 1;
    LGLContextLock gl;
    for (const int tile : {0, 8}) {
        LImageBuffer result;
        ASSERT_TRUE(gl.Begin(image.GetFormat()));
        gl.SetProjection(pixels);
        LGLTexture texture(gl, tile);
        ASSERT_TRUE(texture.Upload(image));
        // Areas are left, bottom, right, top. In the texture y points up, so 0.75 to 1 are the top
        // 5 of 20 rows; in the frame the bottom is 20 and the top 15. The scale stays 1:1, hence
        // the exact comparison.
        texture.Draw({0.5, 0.75, 1, 1}, {0, 20, 20, 15});  // draws the top right corner at the lower left
        ASSERT_TRUE(gl.ReadBack(result));
        EXPECT_EQ(Difference(std::as_const(result).Part({0, 15, 20, 20}), image.Part({20, 0, 40, 5})), 0);
        // The pixels just outside the target must still be transparent, as Begin left them.
        EXPECT_EQ(result.Row<uint32_t>(14)[0], 0U);
        EXPECT_EQ(result.Row<uint32_t>(15)[20], 0U);
    }
}

TEST(OpenGL, TilesHaveNoSeams) {
    const LImageBuffer image = MakeTestImage(Format(30, 30, LAlpha::Premultiplied));
    LGLContextLock gl;
    LImageBuffer results[2];
    for (const int tile : {0, 10}) {
        // Enlarging 30 pixels to 100 makes the filter mix neighbours, also across the borders of
        // tiles. Without the neighbour's pixels at hand, a tile would show a seam there.
        ASSERT_TRUE(gl.Begin(Format(100, 100, LAlpha::Premultiplied)));
        LGLTexture texture(gl, tile);
        ASSERT_TRUE(texture.Upload(image));
        texture.Draw(kAll, kFrame);
        ASSERT_TRUE(gl.ReadBack(results[tile > 0]));
    }
    EXPECT_LE(Difference(results[0], results[1]), 2);
}

TEST(OpenGL, BlendsOverWhatIsThere) {
    LGLContextLock gl;
    LImageBuffer red(PixelBGRA32, 4, 4), result(PixelBGRA32, 4, 4);
    red.Fill(0x80FF0000);
    const struct {
        LGuiColorAlpha below;
        double opacity;
        uint32_t expected;  // straight
    } cases[] = {{{0, 0, 0, 0}, 1, 0x80FF0000},
                 {{0, 0, 0, 0}, 0.5, 0x40FF0000},
                 {{0, 0, 255, 255}, 1, 0xFF80007F},
                 {{0, 0, 255, 128}, 1, 0xC0AA0055}};
    for (const auto& c : cases) {
        ASSERT_TRUE(gl.Begin(result.GetFormat()));
        gl.Clear(c.below);
        LGLTexture texture(gl);
        ASSERT_TRUE(texture.Upload(red));
        texture.Draw(kAll, kFrame, c.opacity);
        ASSERT_TRUE(gl.ReadBack(result));
        LImageBuffer expected(result.GetFormat());
        expected.Fill(c.expected);
        EXPECT_LE(Difference(result, expected), 1) << std::hex << result.Row<uint32_t>(0)[0];
    }
}

// Each thread draws its own image repeatedly. The frames must never mix.
TEST(OpenGL, ThreadsTakeTurns) {
    LGLContextLock gl;
    const auto draw = [&](int width) {
        const LImageBuffer image = MakeTestImage(Format(width, 17, LAlpha::Premultiplied));
        for (int i = 0; i < 50; ++i) {
            LImageBuffer result;
            // Width 31 draws with 4 samples and 30 with none, so the threads also need different
            // frames. Begin has to wait for the other thread here, not fail.
            ASSERT_TRUE(DrawWhole(gl, image, result, width % 2 * 4));
            ASSERT_EQ(Difference(image, result), 0);
        }
    };
    std::thread other(draw, 30);
    draw(31);
    // The thread uses gl and draw by reference and must end before they do.
    other.join();
}

// An effect draws in its own context while the painter's frame is unfinished.
TEST(OpenGL, FramesNest) {
    const LImageBuffer outer = MakeTestImage(Format(20, 20, LAlpha::Premultiplied));
    const LImageBuffer inner = MakeTestImage(Format(9, 5, LAlpha::Premultiplied));
    LGLContextLock painter, effect;
    ASSERT_TRUE(painter.Begin(outer.GetFormat()));
    LImageBuffer innerResult, outerResult, refused;
    // The inner frame has to give the painter its context back, or the upload below would go to
    // the wrong one.
    ASSERT_TRUE(DrawWhole(effect, inner, innerResult));
    // Waiting would never end here, as the same thread holds the frame. The refusal must leave
    // that frame intact.
    EXPECT_FALSE(painter.Begin(outer.GetFormat())) << "one frame at a time";
    LGLTexture texture(painter);
    ASSERT_TRUE(texture.Upload(outer));
    texture.Draw(kAll, kFrame);
    ASSERT_TRUE(painter.ReadBack(outerResult));
    EXPECT_EQ(Difference(inner, innerResult), 0);
    EXPECT_EQ(Difference(outer, outerResult), 0);
    // The frame ended with the first ReadBack, so there is nothing more to read.
    EXPECT_FALSE(painter.ReadBack(refused));
}

TEST(OpenGL, RefusesWhatItCannotDraw) {
    LGLContextLock gl;
    EXPECT_FALSE(gl.Begin(LImageFormat()));
    // BGR24 can be uploaded as a texture but not drawn into.
    EXPECT_FALSE(gl.Begin(LImageFormat(PixelBGR24, 8, 8)));
    EXPECT_FALSE(gl.Begin(LImageFormat(PixelBGRA32, 1 << 20, 1)));
    EXPECT_FALSE(LGLTexture(gl).Upload(LImageBuffer()));
    // Each refusal must release the lock and the context, otherwise this Begin would fail.
    EXPECT_TRUE(gl.Begin(LImageFormat(PixelBGRA32, 8, 8))) << "and goes on";
    LImageBuffer result;
    EXPECT_TRUE(gl.ReadBack(result));
    EXPECT_TRUE(IsOpenGLAvailable());
    EXPECT_GE(GetOpenGLVersion().major, 2);
}

TEST(OpenGL, Matrices) {
    LMatrix turned, moved;
    turned.RotateX(std::numbers::pi_v<float> / 2);
    // Points are rows multiplied from the left, so row 1 tells where the y axis goes: to z.
    EXPECT_NEAR(turned.m[1][2], 1, 1e-6);
    EXPECT_NEAR(turned.m[2][1], -1, 1e-6);
    moved.m[3][0] = 5;
    moved.RotateZ(std::numbers::pi_v<float> / 2);  // first turned, then moved
    EXPECT_NEAR(moved.m[0][1], 1, 1e-6);
    // Had the turn come after the move, the 5 would have gone from x to y.
    EXPECT_EQ(moved.m[3][0], 5);
    // The left factor acts first: moved takes x to y, then turned takes y to z. The other order
    // would give 0 here.
    EXPECT_NEAR((moved * turned).m[0][2], 1, 1e-6);
}
