// Saves pictures of everything that can be drawn: GALLERY=folder render_tests --gtest_filter='Gallery*'

#include <gtest/gtest.h>

#include "imaging/files/image_file.h"
#include "platform/loop.h"
#include "render/manager_render.h"
#include "tests/project/full_composition.h"
#include "tests/support/scratch.h"

TEST(Gallery, ReferenceCompositions) {
    const platform::App app("render_tests");
    const auto project = MakeReferenceProject();
    LPlainTaskContext task;
    MVManagerRender render;
    constexpr LSize size = {1280, 720};
    // Takes the first six compositions by index, so the project must hold at least that many.
    for (int i = 0; i < 6; ++i) {
        const MVSourceComposition& composition = *project->compositions[static_cast<size_t>(i)];
        const MVMatrix view = GetUnitsToPixels(size, composition.GetAspect());
        LImageBuffer frame;
        // A frame that can't be drawn ends the test, as there is nothing to save; a picture that
        // can't be written is reported, and the loop goes on.
        ASSERT_TRUE(render.RenderFrame(task, composition, 1000, view, size, frame));
        EXPECT_TRUE(SaveImageFile(frame, GalleryPath(composition.name)));
    }
}
