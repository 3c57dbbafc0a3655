// Everything that can be drawn, as pictures: GALLERY=folder render_tests --gtest_filter='Gallery*' writes them there.
#include <cstdlib>

#include <gtest/gtest.h>

#include "corelib/files/file.h"
#include "imaging/core/pixel_view.h"
#include "platform/loop.h"
#include "render/manager_render.h"
#include "tests/render/scene.h"
#include "tests/support/scratch.h"

TEST(Gallery, ReferenceScenes) {
    const char* const wanted = std::getenv("GALLERY");
    const std::string folder = wanted ? wanted : ScratchFolder();
    const platform::App app("render_tests");
    const auto project = MakeReferenceProject();
    LPlainTaskContext task;
    MVManagerRender render;
    constexpr LSize size = {1280, 720};
    for (int i = 0; i < 4; ++i) {
        const MVSourceComposition& scene = *project->compositions[static_cast<size_t>(i)];
        MVMatrix view;
        view.SetUnitsToPixels(size, scene.GetAspect());
        LImageBuffer frame;
        ASSERT_TRUE(render.RenderFrame(task, scene, 1000, view, size, frame));
        std::string png;
        ASSERT_TRUE(platform::encodeImage(ViewPixels(frame), platform::FileKind::Png, -1, 0, png));
        LFile file;
        ASSERT_TRUE(file.Open(folder + "/" + scene.name + ".png", LFile::Write) && file.WriteText(png));
    }
}
