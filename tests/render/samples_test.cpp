// The projects in samples/ are the first thing that people open.
#include <algorithm>
#include <filesystem>

#include <gtest/gtest.h>

#include "corelib/files/path.h"
#include "imagecodecs/codecs.h"
#include "imaging/files/image_file.h"
#include "platform/loop.h"
#include "project/project_file.h"
#include "render/manager_render.h"
#include "tests/support/scratch.h"

TEST(Gallery, Samples) {
    const platform::App app("render_tests");
    RegisterImageCodecs();
    LPlainTaskContext task;
    constexpr LSize size = {1280, 720};
    int samples = 0;
    for (const auto& entry : std::filesystem::directory_iterator(SAMPLES)) {
        const std::string path = entry.path();
        if (PathExtension(path) != ".apj") continue;
        ++samples;
        MVProject project;
        ASSERT_EQ(LoadProject(task, path, project), LResult::Done) << path;
        const MVSourceComposition& scene = *project.GetActiveComposition();
        MVManagerRender render;
        render.SetEffectThreads(false);
        MVMatrix view;
        view.SetUnitsToPixels(size, scene.GetAspect());

        std::vector<uint32_t> before;
        for (const int64_t time : {scene.duration / 6, scene.currentTime, scene.duration}) {
            LImageBuffer frame;
            ASSERT_TRUE(render.RenderFrame(task, scene, time, view, size, frame));
            EXPECT_TRUE(SaveImageFile(frame, GalleryPath(FileTitle(path) + "_" + std::to_string(time))));
            const auto* const pixels = frame.Row<uint32_t>(0);
            const std::vector now(pixels, pixels + size.width * size.height);
            EXPECT_TRUE(std::ranges::all_of(now, [](uint32_t pixel) { return pixel >> 24 == 255; })) << "no holes";
            EXPECT_TRUE(now != before) << path << " stands still at " << time;
            before = now;
        }
    }
    EXPECT_GE(samples, 4);
}
