/*
 * Checks the subpicture encoder against an independent decoder, against exact bytes and at its
 * limits. For the decoder, a unit is patched to be visible, wrapped into a .sub and .idx pair and
 * drawn by ffmpeg over white, so that the raw RGB pixels can be compared with the indexed image.
 */
#include "media/subpicture.h"

#include <gtest/gtest.h>

#include "corelib/files/bytes.h"
#include "corelib/files/file.h"
#include "corelib/text/format.h"
#include "tests/support/scratch.h"

namespace {

// What a player adds to a menu's unit: a colour for each value, and an end after one second.
std::string MakeVisible(std::string unit) {
    const auto commands = static_cast<size_t>(LByteReader(unit.substr(2)).Big(2));
    // The four digits are the palette entries for the stored values 3, 2, 1 and 0, in that order.
    // The next patch makes all four opaque.
    unit.replace(commands + 6, 2, "\x01\x23");
    unit.replace(commands + 9, 2, "\xFF\xFF");
    std::string end;
    AppendBig(end, 90, 2);
    // The end sequence starts where the unit now stops. Its own link points to itself, which marks
    // it as the last, and the first sequence gets the same link.
    AppendBig(end, static_cast<uint32_t>(unit.size()), 2);
    unit.replace(commands + 2, 2, end.substr(2));
    unit += end + "\x02\xFF";
    end.clear();
    AppendBig(end, static_cast<uint32_t>(unit.size()), 2);
    return unit.replace(0, 2, end);
}

// The colours of each pixel when the unit is shown over white.
std::string Decode(const std::string& unit, LSize size) {
    const std::string path = ScratchFolder() + "/unit";
    // The length is given because the literal contains zero bytes.
    std::string stream("\0\0\1\xBA\x44\0\4\0\4\1\1\x89\xC3\xF8\0\0\1\xBD", 18);
    const std::string start("\x81\x80\5\x21\0\1\0\1\x20", 9);
    AppendBig(stream, static_cast<uint32_t>(start.size() + unit.size()), 2);
    EXPECT_TRUE(WriteWholeFile(path + ".sub", stream + start + unit));
    const std::string shape = FormatString("%dx%d", size.width, size.height);
    EXPECT_TRUE(WriteWholeFile(path + ".idx", "# VobSub index file, v7\nsize: " + shape +
                                                  "\npalette: 000000, 0000ff, 00ff00, ff0000, 0, 0, 0, 0, 0, 0, 0, 0, "
                                                  "0, 0, 0, 0\nid: en, index: 0\n"
                                                  "timestamp: 00:00:00:000, filepos: 000000000\n"));
    // At 25 frames a second, frame 3 is at 0.12 s, while the subpicture is still shown. A failed
    // run leaves the size check to fail.
    RunTool("ffmpeg -v error -i " + path + ".idx -filter_complex 'color=white:s=" + shape +
            ":r=25:d=0.2[b];[b][0:s]overlay=format=rgb,format=rgb24,select=eq(n\\,3)' -vsync 0 -f rawvideo " + path);
    return ReadWholeFile(path).value_or("");
}

}  // namespace

TEST(Subpicture, IsDecodedToTheSamePicture) {
    constexpr LSize kPicture{720, 25}, kFrame{720, 64};
    constexpr int kTop = 30;
    LImageBuffer image(PixelIndex8, kPicture.width, kPicture.height);
    for (int y = 0; y < kPicture.height; ++y) {  // runs of every length
        // Runs grow from 1 to 8, then from 64 to 576. From row 16 on they exceed 255 pixels, more
        // than one counted code can hold.
        const int run = y < 8 ? y + 1 : y * y;
        for (int x = 0; x < kPicture.width; ++x) image.Row(y)[x] = static_cast<uint8_t>((x / run + y) % 4);
    }
    const std::string frame = Decode(MakeVisible(EncodeSubpictureUnit(image, {0, kTop})), kFrame);
    ASSERT_EQ(frame.size(), size_t{720} * 64 * 3);
    const std::string colors[] = {{0, 0, 0}, {0, 0, '\xFF'}, {0, '\xFF', 0}, {'\xFF', 0, 0}};
    for (int y = 0; y < kFrame.height; ++y) {
        const bool isInside = y >= kTop && y < kTop + kPicture.height;
        for (int x = 0; x < kFrame.width; ++x) {
            ASSERT_EQ(frame.substr(static_cast<size_t>(y * kFrame.width + x) * 3, 3),
                      isInside ? colors[image.Row(y - kTop)[x]] : "\xFF\xFF\xFF")
                << x << ", " << y;
        }
    }
}

TEST(Subpicture, HasTheBytesOfTheFormat) {
    LImageBuffer image(PixelIndex8, 4, 2);
    image.Erase();
    // Each 0x13 is one row: a run of 4 with value 3, as 4 * 4 + 3. The rows lie in separate
    // fields, at offsets 4 and 5.
    const char expected[] = "\0\x1E\0\6\x13\x13\0\0\0\6\0\3\0\0\4\0\0\5\0\0\3\0\0\1\6\0\4\0\5\xFF";
    EXPECT_EQ(EncodeSubpictureUnit(image, {}), std::string(expected, sizeof expected - 1));
}

TEST(Subpicture, RefusesWhatDoesNotFitIntoAUnit) {
    LImageBuffer image(PixelIndex8, 720, 576);
    for (int y = 0; y < 576; ++y)
        for (int x = 0; x < 720; ++x) image.Row(y)[x] = static_cast<uint8_t>(x % 4);
    // Single-pixel runs take half a byte each, so the pixels need 207360 bytes, but the unit's
    // size field has only 16 bits.
    EXPECT_EQ(EncodeSubpictureUnit(image, {}), "");
    EXPECT_EQ(EncodeSubpictureUnit(LImageBuffer(), {}), "");
}
