/*
 * Checks thumbnails and previews by reading single pixels of pictures made from flat colors, so
 * that one value at one position tells which layer lies there. The first test makes thumbnails
 * straight from an image, sound peaks or a video. The second makes previews of project objects,
 * which get their file thumbnails through a lookup function passed by the caller.
 */
#include "project/thumbnails.h"

#include <gtest/gtest.h>

#include "imagecodecs/codecs.h"
#include "imaging/files/image_file.h"
#include "model/shape_object.h"
#include "model/source_object.h"
#include "platform/loop.h"
#include "tests/project/full_composition.h"
#include "tests/support/scratch.h"

namespace {

LPlainTaskContext task;

LImageBuffer Plain(uint32_t color) {
    LImageBuffer image(PixelBGRA32, 1920, 1080);
    image.Fill(color);
    return image;
}

uint32_t At(const LImageBuffer& image, int x, int y) { return image.Row<uint32_t>(y)[x]; }

}  // namespace

TEST(Thumbnails, OfFiles) {
    const LImageBuffer photo = MakeImageThumbnail(Plain(0xFF4080C0));
    EXPECT_EQ(photo.GetSize(), kThumbnailSize);
    // 1920 x 1080 scaled to a width of 64 is 36 rows high. These fill rows 6 to 41, so both edges
    // are probed, and row 5 already shows the grid.
    EXPECT_EQ(At(photo, 32, 6), 0xFF4080C0);
    EXPECT_EQ(At(photo, 32, 41), 0xFF4080C0);
    EXPECT_EQ(At(photo, 1, 5), 0xFFDCDCDC) << "the grid above it";
    EXPECT_EQ(At(photo, 6, 5), 0xFFAFAFAF);
    EXPECT_EQ(At(photo, 63, 47), 0xFF010101) << "a frame, and no pure black";
    EXPECT_EQ(At(MakeImageThumbnail(Plain(0xFFFFFFFF)), 32, 24), 0xFFF8F8F8);
    EXPECT_FALSE(MakeImageThumbnail({}).HasPixels());

    // Each peak fills one column. A value of 255 above reaches almost to the top, while 128 below
    // covers about half of the lower part and ends near row 36.
    std::vector<LWaveformPeak> peaks(64);
    peaks[20].above = 255;
    peaks[30].below = 128;
    const LImageBuffer sound = MakeSoundThumbnail(peaks);
    EXPECT_EQ(At(sound, 20, 1), 0xFF323A55);
    EXPECT_EQ(At(sound, 20, 25), 0xFFF8F8F8);
    EXPECT_EQ(At(sound, 30, 36), 0xFF323A55);
    EXPECT_EQ(At(sound, 30, 38), 0xFFF8F8F8);
    EXPECT_EQ(At(sound, 40, 24), 0xFF323A55) << "silence is a line";

    const LImageBuffer video = MakeVideoThumbnail(task, MakeStillImageSource(Plain(0xFF4080C0)), peaks);
    EXPECT_EQ(At(video, 32, 35), 0xFF4080C0);
    EXPECT_EQ(At(video, 20, 36), 0xFF323A55);
    EXPECT_FALSE(MakeVideoThumbnail(task, GetNullMediaSource()).HasPixels());
}

TEST(Thumbnails, OfObjects) {
    const platform::App app("render_tests");
    const std::string thumbnail = ScratchFolder() + "/1.png";
    RegisterImageCodecs();
    ASSERT_TRUE(SaveImageFile(MakeImageThumbnail(Plain(0xFF4080C0)), thumbnail));
    // An empty string means that there is no thumbnail for the file.
    const auto find = [&](const std::string& file) { return file == "/фото.jpg" ? thumbnail : ""; };
    const MVObjectImage photo(MVImageSource("/фото.jpg"));
    EXPECT_EQ(At(MakeObjectPreview(photo, find), 32, 24), 0xFF4080C0);
    const auto findNothing = [](const std::string&) { return std::string(); };
    const LImageBuffer missing = MakeObjectPreview(photo, findNothing);
    const LImageBuffer sound = MakeObjectPreview(*MVAudioSource("/а.mp3", 44100, 2, 1).CreateObject(), findNothing);
    EXPECT_NE(At(missing, 2, 2), At(sound, 2, 2)) << "a missing photo doesn't look like a sound";

    const std::vector<const MVObject*> objects(11, &photo);
    const LImageBuffer stack = MakeObjectsPreview(objects, find);
    EXPECT_EQ(stack.GetSize(), (LSize{144, 128}));
    EXPECT_EQ(At(stack, 3, 24), 0xFF4080C0);
    // The tenth photo is shifted by 72 pixels both ways, which is nine steps of 8.
    EXPECT_EQ(At(stack, 72 + 32, 72 + 20), 0xFF4080C0) << "the tenth";
    EXPECT_EQ(At(stack, 141, 125), 0xFF3264FF) << "the badge";
    EXPECT_FALSE(MakeObjectsPreview({}, find).HasPixels());
}
