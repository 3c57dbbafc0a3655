#include "panels/media/add_media.h"

#include <gtest/gtest.h>

#include "gui/windows/window.h"
#include "imagecodecs/codecs.h"
#include "imaging/files/image_file.h"
#include "tests/editor/editor_test.h"
#include "tests/support/scratch.h"

class AddMediaTest : public EditorSessionTest {};

TEST_F(AddMediaTest, TheFirstFilesMakeAComposition) {
    RegisterImageCodecs();
    const std::string path = ScratchFolder() + "/фото.png";
    ASSERT_TRUE(SaveImageFile(LImageBuffer(PixelBGRA32, 4, 4), path));
    session.GetProject().compositions.clear();
    session.GetProject().activeComposition = 0;
    LWindow window;
    MVAddMedia(session, window).AddFiles({path});
    ASSERT_TRUE(session.GetComposition());
    EXPECT_EQ(Composition().name, "фото Композиция");
    EXPECT_EQ(Composition().duration, 5000);
    EXPECT_EQ(Object(0).duration, 5000);
}

TEST_F(AddMediaTest, TheWholePhotoIsSeen) {
    RegisterImageCodecs();
    const std::string upright = ScratchFolder() + "/портрет.png", wide = ScratchFolder() + "/пейзаж.png";
    ASSERT_TRUE(SaveImageFile(LImageBuffer(PixelBGRA32, 450, 800), upright));
    ASSERT_TRUE(SaveImageFile(LImageBuffer(PixelBGRA32, 1600, 900), wide));
    LWindow window;
    MVAddMedia(session, window).AddFiles({upright});
    EXPECT_NEAR(Object(0).GetQuadAtTime(0).corners[2].y, 0.5, 1e-6) << "as high as the composition";
    MVAddMedia(session, window).AddFiles({wide});
    EXPECT_EQ(Object(0).GetTransform().GetScale().constant.x, 1);
    Composition().aspect = {9, 16};
    MVAddMedia(session, window).AddFiles({wide});
    EXPECT_NEAR(Object(0).GetQuadAtTime(0).corners[2].x, 9.0 / 32, 1e-6);
}

TEST_F(AddMediaTest, PartsOfAFigureKeepTheirProportions) {
    RegisterImageCodecs();
    const auto save = [](const char* name, int width, int height) {
        const std::string path = ScratchFolder() + "/" + name;
        EXPECT_TRUE(SaveImageFile(LImageBuffer(PixelBGRA32, width, height), path));
        return path;
    };
    LWindow window;
    MVAddMedia(session, window).AddFiles({save("глаза.png", 180, 60), save("ухо.png", 80, 240)});
    const auto getHeight = [&](size_t index) { return Object(index).GetQuadAtTime(0).corners[1].y * 2; };
    EXPECT_NEAR(getHeight(0) / 240, getHeight(1) / 60, 1e-9);
}
