// Image files that we write, read by ImageMagick.
#include <gmock/gmock.h>

#include "corelib/files/file.h"
#include "imagecodecs/codecs.h"
#include "imagecodecs/gif_writer.h"
#include "imagecodecs/psd_writer.h"
#include "imaging/files/image_file.h"
#include "tests/imagecodecs/images.h"
#include "tests/support/images.h"
#include "tests/support/scratch.h"

namespace {

class Encode : public testing::Test {
protected:
    // GoogleTest runs this once, before the first test of the suite, so the save, load, encode and
    // decode calls below can find a codec by its extension.
    static void SetUpTestSuite() { RegisterImageCodecs(); }

    const std::string folder = ScratchFolder() + "/";
};

// Photo editors can leave out the merged image to save space.
TEST_F(Encode, LayersAreDrawnWithoutAMergedImage) {
    LPlainTaskContext task;
    LPsdWriter writer;
    LImageBuffer layer(PixelBGRA32, 9, 5);
    // Bottom to top: opaque red, half transparent green, opaque blue. A PSD file stores layers in
    // this order, so the last record in the file is the blue layer's.
    for (const uint32_t color : {0xFFFF0000u, 0x8000FF00u, 0xFF0000FFu}) {
        layer.Fill(color);
        ASSERT_EQ(writer.AddLayer(task, layer), LResult::Done);
    }
    // The merged image is white, which the layers can't give at the tested pixel. If the decoder
    // used it, both colour checks would fail.
    layer.Fill(0xFFFFFFFF);
    std::string file;
    ASSERT_EQ(writer.Write(task, layer, file), LResult::Done);
    // In a PSD layer record, one byte each for opacity (0xFF), clipping and flags follows the
    // blend mode. So the clipping byte comes right after this text and the flags byte one further.
    constexpr std::string_view record = "8BIMnorm\xFF";
    file[file.rfind(record) + record.size() + 1] = 2;  // hides the highest layer
    // The literals hold zero bytes, at which a string made without an explicit size would end. The
    // file grows by 22 - 4 = 18 bytes, so offsets found earlier no longer hold and the record is
    // searched again below.
    file.replace(30, 4,
                 std::string("\0\0\0\x12"
                             "8BIM\4\x21\0\0\0\0\0\5\0\0\0\1\0\0",
                             22));
    ASSERT_TRUE(DecodeImageMemory(layer, file, "psd"));
    // Green with alpha 0x80 over red gives red 255 * 127 / 255 = 0x7F and green 255 * 128 / 255 =
    // 0x80. The hidden blue adds nothing.
    EXPECT_EQ(layer.Row<uint32_t>(4)[8], 0xFF7F8000);

    file.replace(file.rfind(record) + record.size(), 2, std::string("\1\0", 2));  // clips it to the transparent layer
    ASSERT_TRUE(DecodeImageMemory(layer, file, "psd"));
    // The zero flags byte shows the blue layer again. Clipped, it covers the green but takes on
    // that layer's alpha of 0x80, so red keeps 0x7F and blue gets 0x80.
    EXPECT_EQ(layer.Row<uint32_t>(4)[8], 0xFF7F0080);
}

}  // namespace

TEST_F(Encode, OthersReadEveryPixel) {
    const struct {
        std::string extension;
        bool keepsAlpha;
        int tolerance = 0;
        LImageSaveSettings settings = {};
    } formats[] = {
        {"bmp", true},
        {"bmp", false, 0, {.bmpHasAlpha = false}},
        {"pcx", false},
        {"ppm", false},
        {"pnm", false, 0, {.pnmType = 2}},
        {"ras", false},
        {"tga", true},
        {"psd", true, 1},
    };
    // Odd widths need padding in formats that align rows: three 24-bit pixels are 9 bytes, which
    // BMP extends to 12. A flat row of 129 or 300 pixels is longer than the 128 that one TGA run
    // packet holds.
    constexpr LSize sizes[] = {{1, 1}, {3, 2}, {129, 5}, {300, 1}};
    for (const auto& format : formats) {
        std::vector<std::string> files;
        std::string written;
        for (const LSize size : sizes)
            for (const Content content : {Content::Flat, Content::Stripes, Content::Noise, Content::GreyNoise})
                for (const bool alpha : {false, true}) {
                    if (alpha && !format.keepsAlpha) continue;
                    const LImageBuffer image = MakeTestImage(size.width, size.height, content, alpha);
                    // The count makes names unique within one entry of the table. The two bmp
                    // entries share names, which works because the files of one are read before
                    // the next begins.
                    const std::string file = folder + std::to_string(files.size()) + "." + format.extension;
                    ASSERT_TRUE(SaveImageFile(image, file, format.settings));
                    files.push_back(file + "[0]");
                    // Must grow in the same order as the list of files, since ImageMagick's pixels
                    // for the whole list are compared with it in one go after the loops.
                    written += Pixels(image);
                    LImageBuffer back;
                    ASSERT_TRUE(LoadImageFile(back, file)) << format.extension;
                    ASSERT_LE(LargestDifference(Pixels(image), Pixels(back)), format.tolerance) << format.extension;
                }
        EXPECT_LE(LargestDifference(written, ReadImages(files)), format.tolerance) << format.extension;
    }
}

TEST_F(Encode, SystemFormatsKeepTheirSettings) {
    const LImageBuffer image = MakeTestImage(60, 40, Content::Stripes, true);
    LImageBuffer opaque = MakeTestImage(60, 40, Content::Stripes, false);
    // In pixels per metre: 2835 * 0.0254 = 72.009, which the JPEG file must report below as 72 per
    // inch.
    opaque.SetResolution(2835, 2835);
    // Uses EXPECT_TRUE because the ASSERT macros return without a value, which a lambda that
    // returns a number can't do.
    const auto difference = [&](const LImageBuffer& from, const std::string& name, const LImageSaveSettings& settings) {
        EXPECT_TRUE(SaveImageFile(from, folder + name, settings)) << name;
        return LargestDifference(Pixels(from), ReadImages({folder + name}));
    };
    EXPECT_EQ(difference(image, "a.png", {}), 0);
    EXPECT_LE(difference(image, "a.tif", {}), 1);
    // The limits for JPEG 2000, JPEG and WebP come in pairs: one setting must stay within a
    // difference and the other must exceed it, which shows that the setting reached the encoder.
    EXPECT_EQ(difference(image, "a.jp2", {.jpeg2000Lossy = false}), 0);
    EXPECT_GT(difference(image, "b.jp2", {.jpeg2000Quality = 20}), 0);
    EXPECT_LE(difference(opaque, "a.jpg", {}), 60);
    EXPECT_GT(difference(opaque, "b.jpeg", {.jpegQuality = 10}), 60);
    EXPECT_EQ(RunTool("identify -units PixelsPerInch -format %x " + folder + "a.jpg"), "72");
    EXPECT_LE(difference(image, "a.webp", {.webpQuality = 100}), 60);
    EXPECT_GT(difference(image, "b.webp", {.webpQuality = -5}), 60);
}

TEST_F(Encode, BlackAndWhite) {
    LImageBuffer image(PixelBGRA32, 10, 3);
    image.Fill(0xFFFFFFFF);
    // Where eight pixels share a byte, pixels 7 and 8 lie on both sides of a byte border, and ten
    // pixels leave six bits of the second byte unused.
    std::fill_n(image.Row<uint32_t>(1) + 7, 2, 0xFF000000);
    std::vector<std::string> files;
    std::string written;
    for (const int type : {0, 3})
        for (const std::string extension : {".pbm", ".wbmp"}) {
            files.push_back(folder + std::to_string(type) + extension);
            ASSERT_TRUE(SaveImageFile(image, files.back(), {.pnmType = type}));
            written += Pixels(image);
        }
    EXPECT_EQ(ReadImages(files), written);
}

// On average, the pattern must be as bright as the grey.
TEST_F(Encode, GreysBecomePatterns) {
    for (const uint32_t grey : {64, 128, 192}) {
        LImageBuffer image(PixelBGRA32, 300, 100), back;
        image.Fill(0xFF000000 | grey * 0x010101);
        std::string file;
        ASSERT_TRUE(EncodeImageMemory(image, file, "wbmp"));
        ASSERT_TRUE(DecodeImageMemory(back, file, "wbmp"));
        // Reads all 300 * 100 pixels through the first row's pointer, which needs rows without
        // gaps. For grey 64 the share of white must be near 64 / 255 = 0.25, so between 0.12 and
        // 0.38.
        const uint32_t* pixels = back.Row<uint32_t>(0);
        EXPECT_NEAR(static_cast<double>(std::count(pixels, pixels + 30000, 0xFFFFFFFF)) / 30000, grey / 255.0, 0.13);
    }
}

TEST_F(Encode, VideosOfManyFrames) {
    LGifWriter writer({120, 60}, 0);
    writer.afterFrame = LGifWriter::Cleared;
    LPlainTaskContext task;
    std::string file, whole;
    const LImageBuffer noise = MakeTestImage(100, 50, Content::Noise, false);
    LImageBuffer hole = MakeTestImage(100, 50, Content::Flat, false);
    hole.Row<uint32_t>(0)[0] = 0x40123456;  // nearly transparent, so its colour is lost
    ASSERT_EQ(writer.WriteFrame(task, noise, 40, file), LResult::Done);
    whole.swap(file);  // takes the result, as callers may
    // The string is empty again here, so the writer has to continue from its own state and not
    // from bytes it wrote before.
    ASSERT_EQ(writer.WriteFrame(task, hole, 250, file, {20, 10}), LResult::Done);
    // The right edge, 65500 + 100 = 65600, is past 65535, the most that GIF's 16-bit fields hold.
    // The refused frame must leave no trace, because the next one goes to the same string and
    // three frames are expected below.
    EXPECT_EQ(writer.WriteFrame(task, noise, 40, file, {65500, 0}), LResult::Failed);
    ASSERT_EQ(writer.WriteFrame(task, MakeTestImage(120, 60, Content::Stripes, false), 40, file), LResult::Done);
    writer.Finish(file);
    ASSERT_TRUE(WriteWholeFile(folder + "a.gif", whole + file));

    // %T counts hundredths of a second, so the times 40 and 250 come back as 4 and 25.
    EXPECT_EQ(
        RunTool("identify -format '%W %H %w %h %X %Y %T %D\\n' " + folder + "a.gif"),
        "120 60 100 50 +0 +0 4 Background\n120 60 100 50 +20 +10 25 Background\n120 60 120 60 +0 +0 4 Background\n");
    EXPECT_THAT(RunTool("identify -verbose " + folder + "a.gif[0]"), testing::HasSubstr("Iterations: 0"));
    hole.Row<uint32_t>(0)[0] = 0;
    EXPECT_EQ(ReadImages({folder + "a.gif[1]"}), Pixels(hole));
    // Exact, because the stripes have 61 colours, one red and 60 for the rows, and fit a palette
    // of 256. The noise can have up to 5000, so its pixels aren't compared.
    EXPECT_EQ(ReadImages({folder + "a.gif[2]"}), Pixels(MakeTestImage(120, 60, Content::Stripes, false)));
}

TEST_F(Encode, VideosOfOnePaletteAndOfUnknownSize) {
    LPlainTaskContext task;
    // No canvas size is given. The second frame reaches 20 + 100 by 10 + 50, so 120 x 60 is
    // expected although the first is 100 x 50. The size belongs in the header, so the string stays
    // in one piece until Finish.
    LGifWriter writer({});
    LImagePalette two;
    two.entries = {{0, 0, 0}, {255, 255, 255}};
    writer.palette = two;
    writer.isPlain = true;
    LImageBuffer white(PixelBGRA32, 100, 50);
    white.Fill(0xFFFFFFFF);
    std::string file;
    ASSERT_EQ(writer.WriteFrame(task, white, 40, file), LResult::Done);
    ASSERT_EQ(writer.WriteFrame(task, white, 40, file, {20, 10}), LResult::Done);
    writer.Finish(file);
    EXPECT_TRUE(file.starts_with("GIF87a"));
    ASSERT_TRUE(WriteWholeFile(folder + "b.gif", file));
    EXPECT_EQ(RunTool("identify -format '%W %H %k\n' " + folder + "b.gif"), "120 60 1\n120 60 1\n");
}

TEST_F(Encode, GifColors) {
    for (const int colors : {1, 2, 3, 255, 256}) {
        LImageBuffer image(PixelBGRA32, 256, 300), back;
        // 7 shares no factor with these counts, so the remainder takes each value below colors and
        // the image has exactly that many colours. For 255 the product is 0x010008F6, whose
        // highest bit disappears in the alpha of 0xFF.
        for (int i = 0; i < 256 * 300; ++i)
            image.Row<uint32_t>(0)[i] = 0xFF000000 | static_cast<uint32_t>(i * 7 % colors) * 0x01010A;
        ASSERT_TRUE(SaveImageFile(image, folder + "a.gif"));
        EXPECT_EQ(ReadImages({folder + "a.gif"}), Pixels(image)) << colors;
        ASSERT_TRUE(LoadImageFile(back, folder + "a.gif"));
        EXPECT_EQ(Pixels(back), Pixels(image)) << colors;
    }
}

TEST_F(Encode, DocumentsWithLayers) {
    const LImageBuffer below = MakeTestImage(30, 20, Content::Noise, false),
                       above = MakeTestImage(30, 20, Content::Stripes, true);
    LPlainTaskContext task;
    LPsdWriter writer;
    std::string longName, file;
    for (int i = 0; i < 130; ++i) longName += "ж";  // 260 bytes
    ASSERT_EQ(writer.AddLayer(task, below), LResult::Done);
    ASSERT_EQ(writer.AddLayer(task, above, longName), LResult::Done);
    ASSERT_EQ(writer.Write(task, below, file), LResult::Done);
    ASSERT_TRUE(WriteWholeFile(folder + "a.psd", file));
    EXPECT_EQ(ReadImages({folder + "a.psd[0]"}), Pixels(below));
    EXPECT_EQ(ReadImages({folder + "a.psd[1]"}), Pixels(below));
    EXPECT_EQ(ReadImages({folder + "a.psd[2]"}), Pixels(above));
    // The merged image has no label and the unnamed layer gets a default one. A layer name's
    // length is stored in one byte, so at most 255, and the letters take two bytes each: 127 whole
    // letters, or 254 bytes, remain.
    EXPECT_EQ(RunTool("identify -format '%l\\n' " + folder + "a.psd"), "\nСлой 0\n" + longName.substr(0, 254) + "\n");
    EXPECT_EQ(writer.Write(task, MakeTestImage(4, 4, Content::Noise, false), file), LResult::Failed) << "another size";
}

TEST_F(Encode, DrawingsHoldTheImage) {
    const LImageBuffer image = MakeTestImage(64, 48, Content::Stripes, false);
    ASSERT_TRUE(SaveImageFile(image, folder + "a.svg"));
    RunTool("xmllint --noout " + folder + "a.svg");
    RunTool("rsvg-convert -o " + folder + "a.png " + folder + "a.svg");
    EXPECT_EQ(ReadImages({folder + "a.png"}), Pixels(image));
    LImageBuffer back;
    EXPECT_FALSE(LoadImageFile(back, folder + "a.svg"));
}

TEST_F(Encode, ImagesTooLargeForTheirFormatAreRefused) {
    std::string file;
    // Cut to 16 bits, 65537 becomes 1, so a writer that accepted it could produce a well-formed
    // file of the wrong size.
    for (const std::string extension : {"tga", "pcx", "psd", "gif"}) {
        EXPECT_FALSE(EncodeImageMemory(LImageBuffer(PixelBGRA32, 65537, 1), file, extension)) << extension;
        EXPECT_FALSE(EncodeImageMemory(LImageBuffer(PixelBGRA32, 1, 65537), file, extension)) << extension;
    }
}
