/*
 * Checks that a slide picture is made later, while the loop runs: the first Find gives nothing,
 * the callback tells of the arrival, and the next Find returns the picture.
 */
#include "timeline/storyboard/slide_pictures.h"

#include <gtest/gtest.h>

#include "imagecodecs/codecs.h"
#include "imaging/files/image_file.h"
#include "model/source_object.h"
#include "platform/loop.h"
#include "tests/support/scratch.h"

TEST(SlidePictures, ShowChangedPhotos) {
    const platform::App app("timeline_tests");
    RegisterImageCodecs();
    const std::string path = ScratchFolder() + "/фото.png";
    LImageBuffer photo(PixelBGRA32, 1280, 720);
    const auto save = [&](uint32_t color) {
        photo.Fill(color);
        ASSERT_TRUE(SaveImageFile(photo, path));
    };
    save(0xFFFF0000);
    MVImageSource source(path, photo.GetFormat());
    MVSourceComposition composition("Сцена", {16, 9});
    composition.AppendChild(source.CreateObject());

    bool hasArrived = false;
    MVSlidePictures pictures([&] { hasArrived = true; });
    // Asks for a picture of 160 by 90 and reads the pixel in its middle; 0 stands for no picture,
    // as the opaque colors used here can't be 0.
    const auto colorInTheMiddle = [&] {
        const LImageBuffer* const picture = pictures.Find(composition, 0, {160, 90});
        return picture ? picture->Row<uint32_t>(45)[80] : 0;
    };
    // The exchange clears the flag on the way out, so the next wait needs a new arrival.
    const auto wait = [&] {
        while (!std::exchange(hasArrived, false)) platform::runOnce(1);
    };
    EXPECT_EQ(colorInTheMiddle(), 0u);
    wait();
    EXPECT_EQ(colorInTheMiddle(), 0xFFFF0000);
    save(0xFF0000FF);
    pictures.ForgetFiles();
    EXPECT_EQ(colorInTheMiddle(), 0xFFFF0000) << "the old one, until the new one is there";
    wait();
    EXPECT_EQ(colorInTheMiddle(), 0xFF0000FF);
}
