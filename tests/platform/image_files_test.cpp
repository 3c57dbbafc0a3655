// Reads and writes image files, and compares the results with ImageMagick.
#include <QColorSpace>
#include <algorithm>
#include <cstring>

#include <gmock/gmock.h>
#include <sys/resource.h>

#include "corelib/files/file.h"
#include "corelib/files/folder_tree.h"
#include "platform/image.h"
#include "tests/support/images.h"
#include "tests/support/scratch.h"

using namespace platform;

namespace {

// Keeps what the decoder delivers: the pixels through allocate, the depth and density through
// info.
struct DecodedImage : DecodeTarget {
    // Clears the memory first, so pixels that the decoder doesn't reach stay black and
    // transparent. The returned view points into the string and is valid until the string changes,
    // for example through another call.
    PixelView allocate(int w, int h) override {
        width = w;
        height = h;
        pixels.assign(static_cast<size_t>(w) * static_cast<size_t>(h) * 4, '\0');
        return {reinterpret_cast<uint8_t*>(pixels.data()), w, h, w * ptrdiff_t(4), PixelView::Bgra};
    }
    void info(int sourceBits, double x, double y) override {
        bits = sourceBits;
        dotsX = x;
        dotsY = y;
    }
    int width = 0, height = 0, bits = 0;
    // Still -1 if info was not called, which differs from 0, the answer for a file without a
    // density.
    double dotsX = -1, dotsY = -1;
    std::string pixels;
};

// Returns a raw file as cameras store it, with one colour for each pixel: red and blue in every other one. The image is
// grey, and brighter in its left half.
std::string cameraRaw(int width, int height) {
    // The file is a TIFF: a header of 8 bytes, the list of entries, the data that doesn't fit into
    // entries, then the pixels. Entries and the data behind them are collected side by side and
    // joined at the end.
    std::string entries, behind;
    int count = 0;
    // Also the offset at which the data behind the list starts, 254. An entry takes 12 bytes. The
    // other 14 are the header, the 2 bytes of the count and the 4 bytes that point to a next list.
    // There are 18 entries, so two places stay free.
    constexpr int room = 20 * 12 + 14;  // for the list of entries
    const auto number = [](uint32_t value, int size) {
        std::string text;
        // Lowest byte first, as the II in the header promises: number(300, 2) gives 2C 01.
        for (int i = 0; i < size; ++i) text += static_cast<char>(value >> 8 * i);
        return text;
    };
    const auto entry = [&](int tag, int type, uint32_t values, std::string data) {
        ++count;
        entries += number(tag, 2) + number(type, 2) + number(values, 4);
        // TIFF keeps up to 4 bytes in the entry itself. Longer data goes elsewhere and the entry
        // holds its offset in the file, so room must be known before the first entry is made.
        if (data.size() > 4) {
            entries += number(static_cast<uint32_t>(room + behind.size()), 4);
            behind += data;
        } else {
            entries += data + std::string(4 - data.size(), '\0');
        }
    };
    const auto whole = [&](int tag, uint32_t value) { entry(tag, 4, 1, number(value, 4)); };
    std::string matrix, pixels;
    // Every fourth of the nine numbers is 1, which makes the identity matrix. Each number is a
    // fraction, written as 1/1 or 0/1.
    for (int i = 0; i < 9; ++i) matrix += number(i % 4 == 0, 4) + number(1, 4);
    // With a width of 64, columns 0 to 31 get 30000 and columns 32 to 63 get 3000.
    for (int i = 0; i < width * height; ++i) pixels += number(i % width < width / 2 ? 30000 : 3000, 2);
    whole(254, 0);
    whole(256, static_cast<uint32_t>(width));
    whole(257, static_cast<uint32_t>(height));
    whole(258, 16);
    whole(259, 1);
    whole(262, 32803);
    // The length of 5 includes the closing zero byte, which TIFF counts as part of a text. That
    // makes it too long for the entry, so it goes behind the list.
    entry(271, 2, 5, std::string("Test", 5));
    entry(272, 2, 5, std::string("Test", 5));
    whole(277, 1);
    whole(278, static_cast<uint32_t>(height));
    whole(279, static_cast<uint32_t>(pixels.size()));
    entry(33421, 3, 2, number(2, 2) + number(2, 2));
    // The length is given because the text contains zero bytes and would otherwise end at the
    // first one.
    entry(33422, 1, 4, std::string("\0\1\1\2", 4));
    entry(50706, 1, 4, std::string("\1\4\0\0", 4));
    entry(50717, 3, 1, number(60000, 2));
    entry(50721, 10, 9, matrix);
    entry(50728, 5, 3, number(1, 4) + number(1, 4) + number(1, 4) + number(1, 4) + number(1, 4) + number(1, 4));
    // The offset of the pixels is known only when all other data has been placed, so this entry is
    // built last.
    const std::string strip = number(273, 2) + number(4, 2) + number(1, 4) + number(room + behind.size(), 4);
    // Eight entries, 254 to 272, have lower tags, so the place for 273 is 8 * 12 = 96 bytes into
    // the list.
    entries.insert(8 * 12, strip);  // entries are sorted by tag
    std::string file = std::string("II*\0", 4) + number(8, 4) + number(count + 1, 2) + entries;
    // Fills the free places with zeros. The first four of them say that no other list follows.
    file.resize(room);
    return file + behind + pixels;
}

}  // namespace

TEST(ImageFiles, AreReadToTheirPixels) {
    const struct {
        // A prefix such as png48: tells ImageMagick which variant to write and is not part of the
        // file name.
        std::string name, arguments;
        // The bits are those of a pixel in the file, whereas the tolerance applies to the decoded
        // 8-bit channels. Lossless formats allow 0, or 1 where 16 bits or more are rounded to 8.
        int bits, tolerance;
    } cases[] = {
        {"rgb.png", "", 24, 0},
        {"alpha.png", "", 32, 0},
        {"png48:deep.png", "-depth 16 -blur 2", 48, 1},
        {"keyed.png",
         "-fill white -draw 'rectangle 0,0 9,9' -transparent white -depth 16 -define png:color-type=2 "
         "-define png:bit-depth=16",
         48, 1},
        {"palette.png", "+dither -colors 16 -type Palette", 8, 0},
        {"grey.png", "-colorspace gray", 8, 0},
        {"photo.jpg", "-quality 90", 24, 3},
        {"cmyk.jpg", "-colorspace CMYK -quality 95", 24, 12},
        {"moving.gif", "+dither -colors 64 '(' +clone -negate ')'", 24, 0},
        {"bmp3:rgb.bmp", "-type TrueColor", 24, 0},
        {"alpha.tiff", "-compress LZW", 32, 1},
        {"camera.tiff", "-define tiff:make=Canon -define tiff:model=X", 24, 0},
        {"camera_grey.tiff", "-define tiff:make=Canon -colorspace gray -depth 16 -compress none", 16, 1},
        {"camera_inks.tiff", "-define tiff:make=Canon -colorspace CMYK -depth 16 -compress none", 64, 1},
        {"mono.tiff", "-colorspace gray -ordered-dither o8x8 -compress Group4", 1, 0},
        {"tiles.tiff", "-define tiff:tile-geometry=256x256", 24, 0},
        {"tiff64:big.tiff", "", 24, 0},
        {"inks.tiff", "-colorspace CMYK -depth 16", 64, 1},
        {"planes.tiff", "-depth 16 -interlace Plane", 48, 1},
        {"fractions.tiff", "-depth 32 -define quantum:format=floating-point -compress LZW", 96, 1},
        {"odd_depth.tiff", "-depth 12", 36, 1},
        {"alpha_grey.tiff", "-depth 16 -type GrayscaleAlpha", 32, 1},
        {"palette.tiff", "+dither -colors 16 -type Palette -compress LZW", 4, 1},
        {"lossless.jp2", "-quality 100", 24, 0},
        {"alpha.jp2", "-quality 100", 32, 0},
        {"photo.heic", "-quality 100", 24, 12},
    };
    const std::string folder = ScratchFolder() + "/";
    std::vector<std::pair<std::string, std::string>> wanted;
    std::vector<std::string> files;
    for (const auto& c : cases) {
        wanted.emplace_back(c.arguments, c.name);
        // Without a colon, find returns npos, and npos + 1 wraps to 0, so the whole name is kept.
        // The [0] selects the first frame, which matters for the moving GIF.
        files.push_back("'" + folder + c.name.substr(c.name.find(':') + 1) + "[0]'");
        // ImageMagick adds an alpha channel to HEIC files.
        if (c.bits != 32 && c.name != "keyed.png") files.back() += " -alpha opaque";
    }
    WriteImages("75x50", folder, wanted);
    const std::string expected = ReadImages(files);
    constexpr size_t kImageBytes = 75 * 50 * 4;
    // All expected images lie in one string, 15,000 bytes each, so image i starts at i * 15,000.
    // One image that is missing or of another size would shift all that follow, hence the check
    // before the loop.
    ASSERT_EQ(expected.size(), std::size(cases) * kImageBytes);
    for (size_t i = 0; i < std::size(cases); ++i) {
        const auto& c = cases[i];
        const std::string source = ReadWholeFile(folder + c.name.substr(c.name.find(':') + 1)).value();
        DecodedImage image;
        ASSERT_EQ(decodeImage(source, image), LResult::Done) << c.name;
        EXPECT_EQ(image.width, 75) << c.name;
        EXPECT_EQ(image.bits, c.bits) << c.name;
        EXPECT_LE(LargestDifference(image.pixels, expected.substr(i * kImageBytes, kImageBytes)), c.tolerance)
            << c.name;
    }
}

TEST(ImageFiles, KeepTheStrongColoursOfPhones) {
    const std::string folder = ScratchFolder() + "/", phone = folder + "phone.icc", screen = folder + "screen.icc";
    // The first profile goes into the pictures, and the second is the one in which the results are
    // expected.
    EXPECT_TRUE(WriteWholeFile(phone, QColorSpace(QColorSpace::DisplayP3).iccProfile().toStdString()));
    EXPECT_TRUE(WriteWholeFile(screen, QColorSpace(QColorSpace::SRgb).iccProfile().toStdString()));
    // Screenshots contain the measured colours of their screen.
    const QColorSpace measured({0.3127, 0.329}, {0.69, 0.31}, {0.26, 0.68}, {0.15, 0.055},
                               QColorSpace::TransferFunction::SRgb);
    EXPECT_TRUE(WriteWholeFile(folder + "measured.icc", measured.iccProfile().toStdString()));
    const std::string names[] = {"a.png", "a.jpg", "a.tiff", "turned.tiff", "screenshot.png"};
    for (const std::string& name : names) {
        // One picture is also turned, to check that conversion and rotation work together.
        const std::string how = name == "turned.tiff" ? "-orient RightTop " : "";
        const std::string profile = name == "screenshot.png" ? folder + "measured.icc" : phone;
        WriteImages("24x16", folder, {{how + "-quality 100 -profile " + profile, name}});
        DecodedImage image;
        ASSERT_EQ(decodeImage(*ReadWholeFile(folder + name), image), LResult::Done);
        // The file already has a profile, so ImageMagick converts the colours from that one to the
        // one given here.
        const std::string expected = ReadImages({folder + name + " -auto-orient -alpha opaque -profile " + screen});
        EXPECT_LE(LargestDifference(image.pixels, expected), 12) << name;
        // The same file without conversion must differ clearly. Otherwise a decoder that ignores
        // profiles could pass the comparison above.
        EXPECT_GT(LargestDifference(image.pixels, ReadImages({folder + name + " -auto-orient"})), 20) << name;
    }
}

// Photos store how the camera was held, as a short or as a long number.
TEST(ImageFiles, StandUpright) {
    // In the order of their numbers in TIFF and Exif, 2 to 8, so that the number is 2 + i. Number
    // 1, upright, is left out.
    const char* orientations[] = {"TopRight", "BottomRight", "BottomLeft", "LeftTop",
                                  "RightTop", "RightBottom", "LeftBottom"};
    const std::string folder = ScratchFolder() + "/";
    for (size_t i = 0; i < std::size(orientations); ++i) {
        WriteImages("24x16", folder,
                    {{std::string("-orient ") + orientations[i], "a.tiff"}, {"-quality 100", "a.jpg"}});
        const std::string jpeg = *ReadWholeFile(folder + "a.jpg");
        // A complete Exif segment with a single entry, the orientation. Its length field says 34,
        // which excludes the marker of 2 bytes. The text is split after \x22 because the E of Exif
        // would otherwise be read as another hexadecimal digit.
        std::string exif(
            "\xFF\xE1\0\x22"
            "Exif\0\0II*\0\x08\0\0\0\x01\0\x12\x01\3\0\1\0\0\0\6\0\0\0\0\0\0\0",
            36);
        // Byte 22 is the type of the entry: 3 is a short number and 4 a long one, so the two
        // alternate.
        exif[22] = static_cast<char>(3 + i % 2);
        // The low byte of the value. It comes first in either type, so one assignment serves both.
        exif[28] = static_cast<char>(2 + i);
        // The segment goes directly behind the two bytes that start every JPEG.
        EXPECT_TRUE(WriteWholeFile(folder + "a.jpg", jpeg.substr(0, 2) + exif + jpeg.substr(2)));
        for (const std::string name : {"a.tiff", "a.jpg"}) {
            const std::string source = *ReadWholeFile(folder + name);
            DecodedImage image;
            ASSERT_EQ(decodeImage(source, image), LResult::Done);
            // The first three orientations mirror the picture or turn it by half. The other four
            // swap its sides, so 24 x 16 becomes 16 x 24.
            EXPECT_EQ(image.width, i < 3 ? 24 : 16) << name;
            const std::string expected = ReadImages({folder + name + " -alpha opaque"});
            EXPECT_LE(LargestDifference(image.pixels, expected), 3) << name << ' ' << orientations[i];
        }
    }
}

TEST(ImageFiles, GifsAreClearAroundASmallFirstFrame) {
    const std::string folder = ScratchFolder() + "/";
    // Leaves a frame of 5 x 4 pixels at 3, 2 on a canvas of 20 x 10. The decoded image must have
    // the size of the canvas.
    WriteImages("20x10", folder, {{"+dither -colors 16 -crop 5x4+3+2", "a.gif"}});
    const std::string source = *ReadWholeFile(folder + "a.gif");
    DecodedImage image;
    ASSERT_EQ(decodeImage(source, image), LResult::Done);
    ASSERT_EQ(image.width, 20);
    for (int i = 0; i < 200; ++i) {
        const int x = i % 20, y = i / 20;
        const bool isInside = x >= 3 && x < 8 && y >= 2 && y < 6;
        // The fourth byte of a pixel is its alpha: opaque within the frame, which covers columns 3
        // to 7 and rows 2 to 5, and clear elsewhere.
        EXPECT_EQ(image.pixels[static_cast<size_t>(i) * 4 + 3], isInside ? '\xFF' : '\0') << x << ' ' << y;
    }
}

TEST(ImageFiles, CameraRawIsDeveloped) {
    const std::string source = cameraRaw(64, 48);
    DecodedImage image;
    ASSERT_EQ(decodeImage(source, image), LResult::Done);
    EXPECT_EQ(image.width, 64);
    // Reads from row 24, halfway down. The cast is needed because char may be signed, and then
    // bright values would be negative.
    const auto at = [&](int x, int channel) { return static_cast<uint8_t>(image.pixels[(24 * 64 + x) * 4 + channel]); };
    for (int channel = 0; channel < 3; ++channel) {
        // Columns 10 and 54 lie well inside the two halves, away from the edge at 32, where
        // interpolation mixes both.
        EXPECT_GT(at(10, channel), 150);
        EXPECT_LT(at(54, channel), 120);
        EXPECT_NEAR(at(10, channel), at(10, 1), 12) << "grey stays grey";
    }

    std::string damaged = cameraRaw(64, 48);  // LibRaw crashes on this one
    // The list starts at byte 10, so this is byte 4 of entry 13, tag 33422: its count of values,
    // which becomes 36 instead of 4. The four bytes of data in the entry are then taken for an
    // offset.
    damaged[170] = '\x24';
    // Lies among the pixels, which start at 254 + 106 = 360. Both positions depend on the layout
    // that cameraRaw writes, and change with it.
    damaged[392] = '\xFF';
    EXPECT_EQ(decodeImage(damaged, image), LResult::Failed);
}

TEST(ImageFiles, TellTheirDensityOnlyWhenTheyHaveOne) {
    const std::string folder = ScratchFolder() + "/";
    // The density is given in dots per inch but read in dots per metre: 72 / 0.0254 is about 2835,
    // and 144 / 0.0254 about 5669. Different numbers for the two directions reveal a swap.
    const std::string density = "-units PixelsPerInch -density 72x144";
    WriteImages("4x4", folder,
                {{density, "a.png"},
                 {density, "a.jpg"},
                 {density, "a.bmp"},
                 {density, "a.tiff"},
                 {"+set density -define png:exclude-chunk=pHYs", "b.png"}});
    for (const std::string name : {"a.png", "a.jpg", "a.bmp", "a.tiff"}) {
        const std::string source = ReadWholeFile(folder + name).value();
        DecodedImage image;
        ASSERT_EQ(decodeImage(source, image), LResult::Done);
        EXPECT_NEAR(image.dotsX, 2835, 1) << name;
        EXPECT_NEAR(image.dotsY, 5669, 1) << name;
    }
    const std::string source = ReadWholeFile(folder + "b.png").value();
    DecodedImage image;
    ASSERT_EQ(decodeImage(source, image), LResult::Done);
    // The value is 0 and not the initial -1, so the decoder must report that there is no density.
    EXPECT_EQ(image.dotsX, 0);
}

TEST(ImageFiles, AreWrittenForOthersToRead) {
    constexpr int width = 33, height = 20;
    std::string pixels;
    for (int i = 0; i < width * height; ++i) {
        // In BGRA order, with a different course for each channel to reveal swapped ones. The
        // values stay within a byte: at most 32 * 7 = 224 and 19 * 12 = 228. Alpha falls from 255
        // to 65 and never reaches 0, where a format might drop the colour.
        for (const int channel : {i % width * 7, i / width * 12, 90, 255 - i / width * 10}) {
            pixels += static_cast<char>(channel);
        }
    }
    const PixelView view = {reinterpret_cast<uint8_t*>(pixels.data()), width, height, width * 4, PixelView::Bgra};
    const struct {
        FileKind kind;
        const char* name;
        int quality;
        // Whether the transparency is expected to come back from the file.
        bool alpha;
        int tolerance;
    } cases[] = {
        {FileKind::Png, "png", -1, true, 0},       {FileKind::Tiff, "tiff", -1, true, 1},
        {FileKind::Bmp, "bmp", -1, false, 0},      {FileKind::Jpeg, "jpg", 100, false, 3},
        {FileKind::Jpeg2000, "jp2", 100, true, 0}, {FileKind::Jpeg2000, "jp2", 80, true, 12},
    };
    for (const auto& c : cases) {
        std::string file;
        ASSERT_TRUE(encodeImage(view, c.kind, c.quality, 2835, file)) << c.name;
        const std::string path = ScratchFolder() + "/a." + c.name;
        EXPECT_TRUE(WriteWholeFile(path, file));
        std::string expected = pixels;
        // For formats without transparency, the colours must come back unchanged and all pixels
        // opaque.
        for (size_t i = 3; i < expected.size() && !c.alpha; i += 4) expected[i] = '\xFF';
        EXPECT_LE(LargestDifference(ReadImages({path}), expected), c.tolerance) << c.name;

        DecodedImage image;
        ASSERT_EQ(decodeImage(file, image), LResult::Done);
        // Allows for formats that round the density to a unit of their own.
        EXPECT_NEAR(image.dotsX, 2835, 2) << c.name;
    }
    // A density of 0 means none. It must come back as 0, not as some default of the format.
    for (const auto& c : cases) {
        std::string file;
        ASSERT_TRUE(encodeImage(view, c.kind, c.quality, 0, file));
        DecodedImage image;
        ASSERT_EQ(decodeImage(file, image), LResult::Done) << c.name;
        EXPECT_EQ(image.dotsX, 0) << c.name;
    }
    // A view without pixels cannot be encoded, and the failure must leave the output as it was.
    std::string untouched = "x";
    EXPECT_FALSE(encodeImage({}, FileKind::Png, -1, 0, untouched));
    EXPECT_EQ(untouched, "x");
}

// Truncates and changes files of every format. Reading them must end, with whatever result.
TEST(ImageFiles, DamageIsSurvived) {
    const std::string folder = ScratchFolder() + "/";
    WriteImages("40x30", folder,
                {{"", "a.png"},
                 {"", "a.jpg"},
                 {"+dither -colors 64", "a.gif"},
                 {"", "a.bmp"},
                 {"", "a.tiff"},
                 {"", "a.jp2"},
                 {"", "a.heic"}});
    EXPECT_TRUE(WriteWholeFile(folder + "a.dng", cameraRaw(32, 32)));
    for (LDirectoryIterator file(folder); file.Next();) {
        const std::string name = file.Name(), whole = ReadWholeFile(file.Path()).value();
        // Starts from the same number for each file, so a failure can be repeated.
        uint32_t random = 1;
        for (int round = 0; round < 60; ++round) {
            std::string damaged = whole;
            // Every fourth round also cuts the file, from nothing in round 0 to 56/60 of its
            // length in round 56.
            if (round % 4 == 0) damaged.resize(whole.size() * static_cast<size_t>(round) / 60);
            for (int i = 0; i < 4; ++i) {
                // Unsigned overflow simply wraps, so this gives the same sequence everywhere.
                random = random * 1664525 + 1013904223;
                // Odd rounds change the first 64 bytes, even rounds any place in what is left of
                // the file.
                const size_t reach = round % 2 ? 64 : damaged.size();  // changes in headers have the greatest effect
                // Round 0 leaves an empty file, for which the remainder below would divide by
                // zero. The minimum keeps the position inside files shorter than 64 bytes.
                if (!damaged.empty())
                    damaged[random / 7 % std::min(reach, damaged.size())] = static_cast<char>(random >> 24);
            }
            DecodedImage image;
            const LResult result = decodeImage(damaged, image);
            // Any result will do, but success has to come with pixels.
            EXPECT_TRUE(result != LResult::Done || !image.pixels.empty()) << name;
        }
    }
    // An empty file, plain text, and the opening bytes of PNG and TIFF with nothing behind them,
    // which must fail although the format is recognised.
    for (const char* nonsense : {"", "x", "\x89PNG\r\n\x1A\n", "II*"}) {
        DecodedImage image;
        EXPECT_EQ(decodeImage(nonsense, image), LResult::Failed);
    }
}

// As after a download that broke off. What is missing is black or clear.
TEST(ImageFiles, CutOffPngsShowWhatIsThere) {
    const std::string folder = ScratchFolder() + "/";
    WriteImages("300x200", folder, {{"", "a.png"}, {"", "alpha.png"}, {"-depth 16", "png48:deep.png"}});
    for (const char* name : {"a.png", "alpha.png", "deep.png"}) {
        const std::string file = *ReadWholeFile(folder + name);
        DecodedImage whole, part;
        ASSERT_EQ(decodeImage(file, whole), LResult::Done);
        // Half a file counts as success, not as a failure.
        ASSERT_EQ(decodeImage(file.substr(0, file.size() / 2), part), LResult::Done) << name;
        ASSERT_EQ(part.pixels.size(), whole.pixels.size());
        // Half of the file need not hold half of the rows, because they compress differently. The
        // test therefore asks for just the first third, 80,000 of 240,000 bytes.
        const size_t third = whole.pixels.size() / 3;
        EXPECT_TRUE(part.pixels.starts_with(whole.pixels.substr(0, third))) << name;
        const std::string last = part.pixels.substr(part.pixels.size() - 4);
        // The last pixel is among the missing ones. It is clear if the file has transparency, and
        // otherwise opaque black.
        EXPECT_EQ(last, name == std::string("alpha.png") ? std::string(4, '\0') : std::string("\0\0\0\xFF", 4)) << name;
    }
}

// Damaged headers may claim huge images or chunks.
TEST(ImageFiles, SmallOnesTakeLittleMemory) {
    const std::string folder = ScratchFolder() + "/";
    WriteImages("40x30", folder, {{"", "a.png"}, {"", "a.jpg"}, {"", "a.tiff"}});
    const auto number = [](uint32_t value, int size) {
        std::string text;
        for (int i = 0; i < size; ++i) text += static_cast<char>(value >> 8 * i);
        return text;
    };
    // Builds a TIFF with nine entries of one long number each. At one byte for each sample, a row
    // takes 65,535 * 65,535 bytes, over 4 GB, although the file has 122 bytes.
    std::string samples = std::string("II*\0", 4) + number(8, 4) + number(9, 2);  // 65,535 samples in a pixel
    for (const auto& [tag, value] :
         {std::pair{256, 65535}, {257, 3}, {258, 8}, {259, 5}, {262, 1}, {273, 8}, {277, 65535}, {278, 3}, {279, 99}})
        samples += number(static_cast<uint32_t>(tag), 2) + number(4, 2) + number(1, 4) +
                   number(static_cast<uint32_t>(value), 4);
    ASSERT_TRUE(WriteWholeFile(folder + "samples.tiff", samples + number(0, 4)));
    // The screen is 8193 x 0 pixels. The frame lies 23,400 pixels below it.
    ASSERT_TRUE(
        WriteWholeFile(folder + "below.gif", std::string("GIF87a\1\x20\0\0\0\0\0,\0\0\x68\x5B\0\0\0\0\0\2\0;", 26)));
    // This is the peak since the process started and never falls. The difference at the end shows
    // how far the loop raised it, even if the memory has been freed by then.
    const auto mostMemory = [] {
        rusage usage;
        getrusage(RUSAGE_SELF, &usage);
        return usage.ru_maxrss;  // in kilobytes
    };
    const auto before = mostMemory();
    const struct {
        const char* name;
        // The bytes to look for in the file. An empty mark is found at 0 and its empty damage
        // replaces nothing, so the two handmade files are read as they are.
        std::string_view mark;
        // Negative for the PNG, where the length of a chunk stands in the 4 bytes before its name.
        // In the JPEG, 5 skips the marker, the length and the sample depth to reach the height.
        int place;  // of the damage, from the start of the mark
        std::string_view damage;
    } cases[] = {
        {"samples.tiff", "", 0, ""},
        {"below.gif", "", 0, ""},
        {"a.png", "gAMA", -4, "\x7F\xFF\xFF\xFF"},                            // a chunk of 2 GB
        {"a.jpg", std::string_view("\xFF\xC0\0", 3), 5, "\x75\x30\x75\x30"},  // 30000 x 30000
        {"a.tiff", std::string_view("\0\1\3\0\1\0\0\0", 8), 8,
         std::string_view("\x30\x75\0\0\1\1\3\0\1\0\0\0\x30\x75", 14)},
    };
    for (const auto& c : cases) {
        std::string file = ReadWholeFile(folder + c.name).value();
        const size_t at = file.find(c.mark);
        // Without the mark the damage would not be applied, and the test would measure an intact
        // file.
        ASSERT_NE(at, file.npos) << c.name;
        file.replace(at + static_cast<size_t>(c.place), c.damage.size(), c.damage);
        DecodedImage image;
        EXPECT_EQ(decodeImage(file, image), LResult::Failed) << c.name;
    }
    // The thread sanitizer takes several times as much.
    EXPECT_LT(mostMemory() - before, __has_feature(thread_sanitizer) ? 3'000'000 : 300'000);
}

TEST(ImageFiles, StopWhenAsked) {
    struct Stopping : DecodedImage {
        bool stop() override { return true; }
    } image;
    // The file ends right after its signature, so without the request to stop it could not succeed
    // either. The result must still be Cancelled rather than Failed.
    EXPECT_EQ(decodeImage("GIF89a", image), LResult::Cancelled);
}
