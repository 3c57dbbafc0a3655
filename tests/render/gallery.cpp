// Everything that can be drawn, as pictures: GALLERY=folder render_tests --gtest_filter='Gallery*' writes them there.

#include <gtest/gtest.h>

#include "imaging/files/image_file.h"
#include "platform/loop.h"
#include "render/manager_render.h"
#include "tests/project/scene.h"
#include "tests/support/scratch.h"

TEST(Gallery, ReferenceScenes) {
    const platform::App app("render_tests");
    const auto project = MakeReferenceProject();
    LPlainTaskContext task;
    MVManagerRender render;
    constexpr LSize size = {1280, 720};
    for (int i = 0; i < 6; ++i) {
        const MVSourceComposition& scene = *project->compositions[static_cast<size_t>(i)];
        MVMatrix view;
        view.SetUnitsToPixels(size, scene.GetAspect());
        LImageBuffer frame;
        ASSERT_TRUE(render.RenderFrame(task, scene, 1000, view, size, frame));
        EXPECT_TRUE(SaveImageFile(frame, GalleryPath(scene.name)));
    }
}
