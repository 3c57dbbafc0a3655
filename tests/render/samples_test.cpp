// The projects in samples/, which most users open first.
#include <algorithm>
#include <filesystem>

#include <gtest/gtest.h>

#include "corelib/files/path.h"
#include "imagecodecs/codecs.h"
#include "imaging/files/image_file.h"
#include "platform/loop.h"
#include "project/project_file.h"
#include "render/composition_source.h"
#include "tests/support/scratch.h"

// Renders three moments of every .apj file found in SAMPLES. Each picture is saved under the
// project's title and its time, so that a failed check can be compared with what was drawn.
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
        const MVSourceComposition& composition = *project.GetActiveComposition();
        MVManagerRender render;
        render.SetEffectThreads(false);
        const MVMatrix view = GetUnitsToPixels(size, composition.GetAspect());

        // Empty at first, so the first picture of a project differs from it in any case. The later
        // ones are compared with the picture just before them.
        std::vector<uint32_t> before;
        // A project must be saved with its cursor at a moment that looks different from both a
        // sixth of the duration and the end, or the comparison below fails.
        for (const int64_t time : {composition.duration / 6, composition.currentTime, composition.duration}) {
            LImageBuffer frame;
            ASSERT_TRUE(render.RenderFrame(task, composition, time, view, size, frame));
            EXPECT_TRUE(SaveImageFile(frame, GalleryPath(FileTitle(path) + "_" + std::to_string(time))));
            // Reads the whole picture from row 0, which needs rows that follow each other without
            // padding.
            const auto* const pixels = frame.Row<uint32_t>(0);
            const std::vector now(pixels, pixels + size.width * size.height);
            EXPECT_TRUE(std::ranges::all_of(now, [](uint32_t pixel) { return pixel >> 24 == 255; })) << "no holes";
            EXPECT_TRUE(now != before) << path << " stands still at " << time;
            before = now;
        }
    }
    // An empty folder would otherwise pass without a single check.
    EXPECT_GE(samples, 4);
}

// Exports render several frames at the same time. Each must equal that of a single renderer.
TEST(Samples, FramesOfTheirVideos) {
    const platform::App app("render_tests");
    RegisterImageCodecs();
    LPlainTaskContext task;
    constexpr LSize size = {320, 180};
    for (const char* const name : {"northern_lights", "year_in_numbers"}) {
        MVProject project;
        ASSERT_EQ(LoadProject(task, JoinPath(SAMPLES, std::string(name) + ".apj"), project), LResult::Done);
        // The pointer to the composition shares ownership of the whole copied project, so the copy
        // lives as long as the video source holds the composition.
        const std::shared_ptr<const MVProject> copy = project.MakePrivateCopy();
        const std::shared_ptr<const MVSourceComposition> composition(copy, copy->GetActiveComposition());
        const LMediaSourceRef video = CreateCompositionVideoSource(
            composition, LMediaVideoFormat(LImageFormat(PixelBGRA32, size.width, size.height), 25));
        MVManagerRender render;
        render.SetEffectThreads(false);
        render.SetSmoothImages(true);
        const MVMatrix view = GetUnitsToPixels(size, composition->GetAspect());
        // The second seek jumps from the frames just read, which end at 280 ms, to 2000 ms.
        for (const int64_t start : {0, 2000}) {
            video->Seek(start);
            for (int i = 0; i < 8; ++i) {
                LVideoFrame frame;
                LImageBuffer alone;
                ASSERT_TRUE(video->ReadFrame(task, frame));
                // At 25 frames per second a frame takes 40 ms, so the last one after the second
                // seek is at 2280.
                EXPECT_EQ(frame.time, start + 40 * i);
                ASSERT_TRUE(render.RenderFrame(task, *composition, frame.time, view, size, alone));
                const auto* const pixels = frame.image.Row<uint32_t>(0);
                EXPECT_TRUE(std::equal(pixels, pixels + size.width * size.height, alone.Row<uint32_t>(0)))
                    << name << " at " << frame.time;
            }
        }
    }
}
