/*
 * Checks the conversions between pixel types against a slow reference that works pixel by pixel.
 * For each pair of types, the tested conversion and SlowConvert start from the same random source
 * and from targets with equal random content, and then the whole memory is compared, gaps
 * included. The reference reads a pixel into a Color and writes it in the target type, or moves
 * luma and chroma directly between YUV types. The other tests don't use the reference: they check
 * known YUV colours, round trips at several sizes and the handling of alpha.
 */
#include <algorithm>
#include <cstring>
#include <random>
#include <vector>

#include <gtest/gtest.h>

#include "imaging/convert/yuv.h"
#include "imaging/core/image_buffer.h"

namespace {

// Fills what doesn't belong to a pixel: the gaps after rows and the 64 bytes at the end.
constexpr uint8_t kCanary = 0xA5;

// An image with room after each row. All memory is filled with random bytes first, so that stray writes are found.
struct GuardedImage {
    // The strides are widened before the size is taken, so the memory includes the gaps. Each
    // plane gets a different addition, so that a mixed-up stride shows. The image points into
    // memory, which therefore must not be resized afterwards.
    explicit GuardedImage(LPixelType type, int width, int height) {
        LImageFormat format(type, width, height);
        format.AlignStrides(1);
        format.SetStrides(format.GetStride() + 8, format.GetStride(1) + 10, format.GetStride(2) + 14);
        memory.assign(format.GetByteSize() + 64, kCanary);
        image.AttachStore(format, memory.data());
    }

    template <class Function>
    void ForBytes(Function function) {
        for (int plane = 0; plane < image.GetFormat().PlaneCount(); ++plane)
            for (int y = 0; y < image.GetFormat().PlaneHeight(plane); ++y)
                for (size_t i = 0; i < image.GetFormat().PlaneRowBytes(plane); ++i) function(image.Row(y, plane)[i]);
    }
    // The seed is the same at each call, so two images of equal type and size get equal bytes. The
    // comparison of whole targets depends on this.
    void Randomize() {
        std::mt19937 random(1);
        ForBytes([&](uint8_t& byte) { byte = static_cast<uint8_t>(random()); });
    }
    // Works on a copy: pixel bytes are overwritten with the canary there, after which a byte with
    // another value can only be a stray write in a gap or at the end.
    bool CanariesLive() {
        auto copy = memory;
        const size_t used = image.GetFormat().GetByteSize();
        ForBytes([&](uint8_t& byte) { copy[static_cast<size_t>(&byte - memory.data())] = kCanary; });
        return used <= copy.size() && std::all_of(copy.begin(), copy.end(), [](uint8_t b) { return b == kCanary; });
    }

    std::vector<uint8_t> memory;
    LImageBuffer image;
};

// The same conversions, written for a single pixel.
struct Color {
    int r, g, b, a;
};

Color ReadPacked(const LImageBuffer& image, int x, int y) {
    const int type = image.GetType();
    const uint8_t* p = image.Row(y) + x * BitsPerPixel(image.GetType()) / 8;
    const int word = p[0] | p[1] << 8;
    // Repeats the top bits in the low ones, so that the full range is reached: 31 gives 248 + 7 =
    // 255 and 16 gives 128 + 4 = 132. Six-bit green does the same with 63 * 4 + 3 = 255.
    const auto wide5 = [](int v) { return v % 32 * 8 + v % 32 / 4; };
    switch (type) {
        case 0: return {p[2], p[1], p[0], p[3]};
        case 1: return {p[2], p[1], p[0], 255};
        case 2: return {wide5(word >> 11), (word >> 5) % 64 * 4 + (word >> 5) % 64 / 16, wide5(word), 255};
        case 5: return {p[0], p[1], p[2], p[3]};
        case 6: return {p[0], p[1], p[2], 255};
        default: return {wide5(word >> 10), wide5(word >> 5), wide5(word), type == 4 || word >> 15 ? 255 : 0};
    }
}

void WritePacked(LImageBuffer& image, int x, int y, Color c) {
    uint8_t* p = image.Row(y) + x * BitsPerPixel(image.GetType()) / 8;
    // Low bits are cut off without rounding. With 6 green bits, the colour 200, 100, 50 becomes 25
    // << 11 | 25 << 5 | 6 = 0xCB26, stored low byte first.
    const auto word = [&](int top, int greenBits) {
        const int value = top << 15 | c.r / 8 << (5 + greenBits) | c.g >> (8 - greenBits) << 5 | c.b / 8;
        p[0] = static_cast<uint8_t>(value), p[1] = static_cast<uint8_t>(value >> 8);
    };
    const auto bytes = [&](std::vector<int> values) { std::copy(values.begin(), values.end(), p); };
    switch (image.GetType()) {
        case PixelBGRA32: return bytes({c.b, c.g, c.r, c.a});
        case PixelBGR24: return bytes({c.b, c.g, c.r});
        case PixelRGBA32: return bytes({c.r, c.g, c.b, c.a});
        case PixelRGB24: return bytes({c.r, c.g, c.b});
        case PixelRGB565: return word(0, 6);
        case PixelARGB1555: return word(c.a >> 7, 5);
        // Here the top bit is unused and keeps what the target held, so it must be read before the
        // word is written.
        default: return word(p[1] >> 7, 5);
    }
}

uint8_t& Luma(LImageBuffer& image, int x, int y) { return image.Row(y)[image.GetType() == PixelYUYV422 ? 2 * x : x]; }
// Plane 1 or 2 selects the chroma value. Two neighbouring columns share one, and so do two rows
// except in YUYV. There, x = 5 and plane 2 give byte 2 * 4 + 3 = 11.
uint8_t& Chroma(LImageBuffer& image, int plane, int x, int y) {
    if (image.GetType() == PixelYUYV422) return image.Row(y)[x / 2 * 4 + 2 * plane - 1];
    if (image.GetType() == PixelNV12) return image.Row(y / 2, 1)[x / 2 * 2 + plane - 1];
    return image.Row(y / 2, plane)[x / 2];
}

Color ReadYuv(LImageBuffer& image, int x, int y) {
    const bool full = image.GetType() == PixelYUVJ420P;
    const int u = Chroma(image, 1, x, y) - 128, v = Chroma(image, 2, x, y) - 128;
    // Fixed point with 1024 as one, and 512 added for rounding: 18560 is 16 * 1192 - 512. Luma 16
    // gives 512 >> 10 = 0, and 235 gives 261560 >> 10 = 255.
    const int l = full ? 1024 * Luma(image, x, y) + 512 : 1192 * Luma(image, x, y) - 18560;
    const auto clamp = [](int value) { return std::clamp(value >> 10, 0, 255); };
    if (full) return {clamp(l + 1436 * v), clamp(l - 352 * u - 731 * v), clamp(l + 1815 * u), 255};
    return {clamp(l + 1634 * v), clamp(l - 401 * u - 832 * v), clamp(l + 2066 * u), 255};
}

void WriteYuv(LImageBuffer& to, const LImageBuffer& from) {
    const bool full = to.GetType() == PixelYUVJ420P;
    const int rows = to.GetType() == PixelYUYV422 ? 1 : 2;
    for (int y = 0; y < to.GetHeight(); ++y)
        for (int x = 0; x < to.GetWidth(); ++x) {
            const auto [r, g, b, a] = ReadPacked(from, x, y);
            Luma(to, x, y) = static_cast<uint8_t>(full ? (306 * r + 601 * g + 117 * b + 512) >> 10
                                                       : (263 * r + 516 * g + 100 * b + 16896) >> 10);
            // Fills the second luma of the pair in advance. The next pixel overwrites it, but at
            // an odd width there is none and the copy stays.
            if (to.GetType() == PixelYUYV422 && x % 2 == 0) to.Row(y)[2 * x + 2] = Luma(to, x, y);
            if (x % 2 || y % rows) continue;
            // Adds up the block that shares one chroma value, with a as the number of pixels. At
            // the right and lower edges the block is cut, so the count is 1, 2 or 4 and k is its
            // logarithm, which turns the division into a shift.
            Color sum = {};
            int k = 0;
            for (int dy = 0; dy < rows && y + dy < to.GetHeight(); ++dy)
                for (int dx = 0; dx < 2 && x + dx < to.GetWidth(); ++dx) {
                    const Color c = ReadPacked(from, x + dx, y + dy);
                    sum = {sum.r + c.r, sum.g + c.g, sum.b + c.b, sum.a + 1};
                }
            while (1 << k < sum.a) ++k;
            // The - 1 keeps the largest sum in a byte: for full-range blue, (512 * 255 + 511) >>
            // 10 is 127 and gives 255, while 512 would give 128 + 128 = 256, which wraps to 0.
            const auto chroma = [&](int cr, int cg, int cb) {
                return static_cast<uint8_t>(((cr * sum.r + cg * sum.g + cb * sum.b + (512 << k) - 1) >> (10 + k)) +
                                            128);
            };
            Chroma(to, 1, x, y) = full ? chroma(-173, -339, 512) : chroma(-152, -298, 450);
            Chroma(to, 2, x, y) = full ? chroma(512, -429, -83) : chroma(450, -377, -73);
        }
}

// Maps the ends of the ranges onto each other: luma 16 gives (19968 >> 10) - 19 = 0 and 235 gives
// 274 - 19 = 255. Going back, chroma 0 would become 16000 >> 10 = 15, below the range, so small
// values are set to 16.
uint8_t ChangeRange(int value, bool toFull, bool chroma) {
    if (toFull)
        return static_cast<uint8_t>(
            std::clamp(chroma ? ((1161 * value + 384) >> 10) - 17 : ((1192 * value + 896) >> 10) - 19, 0, 255));
    return static_cast<uint8_t>(chroma ? (value < 2 ? 16 : (903 * value + 16000) >> 10) : (879 * value + 16896) >> 10);
}

// Picks the way from the two types. The comparisons rely on the enum's order, with the packed RGB
// types before PixelYUYV422. Both images must have the same size.
void SlowConvert(LImageBuffer& to, LImageBuffer& from) {
    const LPixelType a = from.GetType(), b = to.GetType();
    if (a == b) {
        for (int plane = 0; plane < to.GetFormat().PlaneCount(); ++plane)
            for (int y = 0; y < to.GetFormat().PlaneHeight(plane); ++y)
                std::memcpy(to.Row(y, plane), from.Row(y, plane), to.GetFormat().PlaneRowBytes(plane));
    } else if (b >= PixelYUYV422 && a < PixelYUYV422) {
        WriteYuv(to, from);
    } else if (b < PixelYUYV422) {
        // These two differ only in the meaning of the top bit, so the two bytes are copied and the
        // bit survives. WritePacked would take it from the alpha or the old target.
        const bool asTheyAre = (a == PixelARGB1555 && b == PixelRGB555) || (a == PixelRGB555 && b == PixelARGB1555);
        for (int y = 0; y < to.GetHeight(); ++y)
            for (int x = 0; x < to.GetWidth(); ++x) {
                if (asTheyAre)
                    std::memcpy(to.Row(y) + 2 * x, from.Row(y) + 2 * x, 2);
                else
                    WritePacked(to, x, y, a < PixelYUYV422 ? ReadPacked(from, x, y) : ReadYuv(from, x, y));
            }
    } else if ((a == PixelYUYV422 && b == PixelYUVJ420P) || (a == PixelYUVJ420P && b == PixelYUYV422)) {
        // Goes through RGB, and the recursion ends there: with a packed type on one side, the
        // inner calls take the branches above.
        LImageBuffer rgb(PixelBGRA32, to.GetWidth(), to.GetHeight());
        SlowConvert(rgb, from);
        SlowConvert(to, rgb);
    } else {
        const bool range = IsPlanarYuv(a) && IsPlanarYuv(b);
        for (int y = to.GetHeight() - 1; y >= 0; --y)  // upwards: the first row's chroma stays
            for (int x = 0; x < to.GetWidth(); ++x) {
                const int luma = Luma(from, x, y);
                Luma(to, x, y) = range ? ChangeRange(luma, b == PixelYUVJ420P, false) : static_cast<uint8_t>(luma);
                if (b == PixelYUYV422 && x % 2 == 0) to.Row(y)[2 * x + 2] = Luma(to, x, y);
                for (int plane = 1; plane < 3; ++plane) {
                    const int chroma = Chroma(from, plane, x, y);
                    Chroma(to, plane, x, y) =
                        range ? ChangeRange(chroma, b == PixelYUVJ420P, true) : static_cast<uint8_t>(chroma);
                }
            }
    }
}

// Rows: from; columns: to.
constexpr const char* kPossible[kPixelTypes] = {
    "++++++++++...", "++++++++++...", "++++++++++...", "++++++++++...", "++++++++++...",
    "++++++++++...", "++++++++++...", "++++++++++...", "++++++++++...", "++++++++++...",
    "........+.+..", "...........+.", "............+",
};

}  // namespace

TEST(Convert, EveryPairOfTypesAsPixelByPixel) {
    // Odd widths and heights leave cut chroma blocks at the edges, and 1037 = 64 * 16 + 13 leaves
    // a remainder after blocks of 16 pixels.
    for (const LSize size : {LSize{1, 1}, {5, 3}, {16, 9}, {1037, 2}, {6, 37}})
        for (int a = 0; a < kPixelTypes; ++a)
            for (int b = 0; b < kPixelTypes; ++b) {
                SCOPED_TRACE(testing::Message() << a << " to " << b << ", " << size.width << " x " << size.height);
                GuardedImage from(static_cast<LPixelType>(a), size.width, size.height);
                GuardedImage to(static_cast<LPixelType>(b), size.width, size.height);
                GuardedImage expected(static_cast<LPixelType>(b), size.width, size.height);
                from.Randomize();
                to.Randomize();
                expected.Randomize();  // some conversions don't write all bits
                const auto source = from.memory;
                const bool possible = kPossible[a][b] == '+';
                // A refused conversion must also leave its target alone: expected then keeps its
                // random bytes, and the comparison of memory below covers that case too.
                ASSERT_EQ(to.image.ConvertFrom(from.image), possible);
                if (possible) SlowConvert(expected.image, from.image);
                ASSERT_TRUE(to.CanariesLive());
                ASSERT_EQ(to.memory, expected.memory);
                ASSERT_EQ(from.memory, source);
            }
}

TEST(Convert, KnownYuvColors) {
    const struct {
        uint32_t argb;
        LPixelType type;
        int y, cb, cr;
    } cases[] = {
        {0xFF000000, PixelYUV420P, 16, 128, 128}, {0xFFFFFFFF, PixelYUV420P, 235, 128, 128},
        {0xFF000000, PixelYUVJ420P, 0, 128, 128}, {0xFFFFFFFF, PixelYUVJ420P, 255, 128, 128},
        {0xFFFF0000, PixelYUV420P, 81, 90, 240},
    };
    for (const auto& c : cases) {
        LImageBuffer filled(c.type, 3, 3), converted(c.type, 3, 3), rgb(PixelBGRA32, 3, 3);
        filled.Fill(c.argb);
        rgb.Fill(c.argb);
        ASSERT_TRUE(converted.ConvertFrom(rgb));
        // Fill and ConvertFrom must agree on the colour. Luma row 2 and chroma row 1 are the last
        // ones of a 3 x 3 image, where the chroma block has a single row.
        for (const LImageBuffer* image : {&filled, &converted}) {
            EXPECT_EQ(*image->Row(2), c.y);
            EXPECT_EQ(*image->Row(1, 1), c.cb);
            EXPECT_EQ(*image->Row(1, 2), c.cr);
        }
    }
}

// At these sizes the colour matrix changes. Converting there and back must give the same colours.
TEST(Convert, ColorsComeBackAtEverySize) {
    for (const LSize size : {LSize{720, 576}, {1280, 719}, {1280, 720}, {1281, 721}})
        for (const LPixelType yuv : {PixelYUYV422, PixelYUV420P, PixelYUVJ420P})
            for (const LPixelType type : {PixelBGRA32, PixelRGB24}) {
                LImageBuffer original(type, size.width, size.height), back(type, size.width, size.height);
                LImageBuffer between(yuv, size.width, size.height), copy(PixelYUV420P, size.width, size.height);
                for (const uint32_t argb : {0xFF20C040u, 0xFFE01080u, 0xFF1030F0u}) {
                    // A single colour loses nothing when neighbours share chroma, so what remains
                    // is the rounding of three conversions, for which 4 is allowed.
                    original.Fill(argb);
                    ASSERT_TRUE(between.ConvertFrom(original) && copy.ConvertFrom(between) && back.ConvertFrom(copy));
                    // The last four bytes of the last row are checked, the place where an odd
                    // width or height leaves a cut block.
                    const size_t last = original.GetFormat().PlaneRowBytes(0) - 1;
                    for (const size_t i : {last - 3, last - 2, last - 1, last})
                        EXPECT_NEAR(back.Row(size.height - 1)[i], original.Row(0)[i], 4) << size.width << " " << yuv;
                }
            }
}

TEST(Convert, KeepsTheFormOfAlpha) {
    LImageBuffer layer(LImageFormat(PixelBGRA32, 1, 1, LAlpha::Premultiplied)), straight(PixelRGBA32, 1, 1);
    layer.Fill(0x80FF8000);
    ASSERT_TRUE(straight.ConvertFrom(layer));
    EXPECT_FALSE(straight.IsPremultiplied());
    // Read as a little-endian word, this is red FF, green 80, blue 00 and alpha 80: red and blue
    // have changed places, and the values are those given to Fill.
    EXPECT_EQ(*straight.Row<uint32_t>(0), 0x800080FFu);
    EXPECT_FALSE(straight.ConvertFrom(LImageBuffer(PixelRGBA32, 2, 1)));
    EXPECT_FALSE(straight.ConvertFrom(LImageBuffer()));
}
