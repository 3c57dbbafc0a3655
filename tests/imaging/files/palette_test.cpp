/*
 * Checks the making of palettes by median cut and octree, and the run-length packer for PCX.
 * Images with few colours must keep them exactly; noise shows that the limit on entries holds and
 * that the same input gives the same palette. A two-group image shows that the colours follow the
 * pixels. The packer is fed byte by byte, and Flush hands over what has been packed.
 */
#include "imaging/files/palette.h"

#include <random>
#include <set>

#include <gmock/gmock.h>

#include "imaging/files/pcx_packer.h"
#include "tests/support/stopped_task.h"

using testing::ElementsAre;
using testing::UnorderedElementsAre;

namespace {

constexpr LPaletteMethod kMethods[] = {LPaletteMethod::MedianCut, LPaletteMethod::Octree};

LImageBuffer MakeTestImage(std::vector<uint32_t> colors) {
    LImageBuffer image(PixelBGRA32, static_cast<int>(colors.size()), 1);
    std::copy(colors.begin(), colors.end(), image.Row<uint32_t>(0));
    return image;
}

// The seed is fixed, so each call gives the same image. In BGRA32 every fourth byte is alpha, and
// its lowest bit is set to keep all pixels from being fully transparent. Padding isn't touched.
LImageBuffer Noise(LPixelType type) {
    LImageBuffer image(type, 200, 200);
    std::mt19937 random(3);
    for (int y = 0; y < 200; ++y)
        for (size_t i = 0; i < image.GetFormat().PlaneRowBytes(0); ++i)
            image.Row(y)[i] = static_cast<uint8_t>(random() | (i % 4 == 3 ? 1 : 0));
    return image;
}

}  // namespace

TEST(Palette, FewColorsStayExact) {
    LPlainTaskContext task;
    for (const LPaletteMethod method : kMethods) {
        LImagePalette palette;
        const LImageBuffer image =
            MakeTestImage({0xFFFFFFFF, 0xFFFFFFFF, 0xFFFFFFFE, 0xFF010203, 0x00102030, 0xFFFFFFFF});
        ASSERT_EQ(GeneratePalette(task, image, 256, palette, method), LResult::Done);
        // The transparent entry comes last, after four exact colours. The methods may order those
        // differently, hence the unordered comparison below.
        EXPECT_EQ(palette.transparentIndex, 4);
        EXPECT_THAT(palette.entries,
                    UnorderedElementsAre(LGuiColor{255, 255, 255}, LGuiColor{255, 255, 254}, LGuiColor{1, 2, 3},
                                         LGuiColor{0x10, 0x20, 0x30}, LGuiColor{0x10, 0x20, 0x30}))
            << "the transparent entry is one more";
        // The palette still holds the five entries of the first call; they must be replaced and
        // the index reset to -1.
        ASSERT_EQ(GeneratePalette(task, image, 256, palette, method, true), LResult::Done);
        EXPECT_EQ(palette.entries.size(), 4u);
        EXPECT_EQ(palette.transparentIndex, -1);
    }
}

TEST(Palette, NeverMoreThanAskedFor) {
    LPlainTaskContext task;
    for (const LPaletteMethod method : kMethods)
        for (const int colors : {0, 1, 2, 16, 256}) {
            const LImageBuffer image = Noise(PixelBGR24);
            LImagePalette palette, again;
            ASSERT_EQ(GeneratePalette(task, image, colors, palette, method), LResult::Done);
            ASSERT_EQ(GeneratePalette(task, image, colors, again, method), LResult::Done);
            EXPECT_EQ(palette.entries, again.entries);
            const size_t least = method == LPaletteMethod::Octree ? 8 : 1;  // one for each corner of the colour cube
            EXPECT_LE(palette.entries.size(), std::max<size_t>(least, colors));
            if (method == LPaletteMethod::MedianCut) {
                // Noise has far more colours than asked for, so median cut can use its whole
                // allowance. Asking for 0 still gives one entry.
                EXPECT_EQ(palette.entries.size(), std::max<size_t>(1, colors));
            }
        }
    LImagePalette palette;
    ASSERT_EQ(GeneratePalette(task, Noise(PixelBGRA32), 256, palette), LResult::Done);
    EXPECT_EQ(palette.entries.size(), 255u) << "room for a transparent entry";
}

TEST(Palette, FollowsThePixels) {
    // Two thirds of the pixels are dark greys, one third light ones. Two colours are the means of both groups.
    LImageBuffer image(PixelBGR24, 300, 1);
    for (int x = 0; x < 300; ++x)
        std::fill_n(image.Row(0) + 3 * x, 3, static_cast<uint8_t>(x < 200 ? x % 20 : 200 + x % 20));
    LPlainTaskContext task;
    for (const LPaletteMethod method : kMethods) {
        LImagePalette palette;
        ASSERT_EQ(GeneratePalette(task, image, 2, palette, method), LResult::Done);
        // The octree gets down to two here because greys below 128 and above lie in only two
        // corners of the cube.
        ASSERT_EQ(palette.entries.size(), 2u);
        const auto [dark, light] = std::minmax(palette.entries[0].red, palette.entries[1].red);
        EXPECT_LT(dark, 20);
        // A cut at the median pixel, the 150th, would leave 50 dark pixels with the 100 light ones
        // and give a mean of about 145. The lower bound allows for such a mixture.
        EXPECT_GT(light, method == LPaletteMethod::Octree ? 199 : 60);
    }
}

TEST(Palette, StopsAndFails) {
    StoppedTask stopped;
    LPlainTaskContext task;
    LImagePalette palette;
    for (const LPaletteMethod method : kMethods) {
        EXPECT_EQ(GeneratePalette(stopped, Noise(PixelBGR24), 9, palette, method), LResult::Cancelled);
        EXPECT_EQ(GeneratePalette(task, LImageBuffer(), 9, palette, method), LResult::Failed);
    }
}

TEST(PcxRunPacker, Runs) {
    LPcxRunPacker packer;
    for (int i = 0; i < 64; ++i) packer.Put(7);
    for (const uint8_t byte : {0xC0, 0xBF, 1, 1, 2}) packer.Put(byte);
    // A run holds at most 63 bytes, so 64 sevens become 0xFF 7 and a plain 7. Bytes from 0xC0 on
    // look like run lengths and need a run of one, 0xC1 0xC0, while 0xBF can stand alone.
    EXPECT_THAT(packer.Flush(), ElementsAre(0xFF, 7, 7, 0xC1, 0xC0, 0xBF, 0xC2, 1, 2));
    // The 64 and 5 bytes put in, not the 9 that came out; Flush doesn't reset the count.
    EXPECT_EQ(packer.GetFed(), 69u);
    packer.Reset();
    EXPECT_THAT(packer.Flush(), ElementsAre());
}
