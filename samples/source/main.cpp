// Writes the sample projects into the folder that it is given, with their pictures for the dialog that offers them.
#include <cstdio>
#include <filesystem>
#include <functional>

#include "corelib/files/path.h"
#include "imagecodecs/codecs.h"
#include "imaging/files/image_file.h"
#include "platform/loop.h"
#include "project/project_file.h"
#include "render/manager_render.h"
#include "samples/source/music.h"
#include "samples/source/scenes.h"

namespace {

// The same 16:9 shape as the scenes here that take half their width to be 16.0 / 9 / 2.
constexpr LSize kThumbnail{640, 360};

// At its current time.
bool SaveThumbnail(const MVProject& project, const std::string& path) {
    // The pointer is used without a check, so each sample's function has to set activeComposition
    // before it returns.
    const MVSourceComposition& scene = *project.GetActiveComposition();
    const MVMatrix view = GetUnitsToPixels(kThumbnail, scene.GetAspect());
    MVManagerRender render;
    render.SetEffectThreads(false);
    LPlainTaskContext task;
    LImageBuffer frame;
    // The picture shows the moment in currentTime, which the sample functions choose: 3300 in the
    // meeting, when both figures wave. Nothing is saved if rendering fails.
    return render.RenderFrame(task, scene, scene.currentTime, view, kThumbnail, frame) &&
           SaveImageFile(frame, path, {.jpegQuality = 88});
}

}  // namespace

int main(int argc, char** argv) {
    if (argc != 2) {
        std::fputs("usage: make_samples FOLDER\n", stderr);
        return 2;
    }
    const platform::App app("make_samples");
    RegisterImageCodecs();
    const std::string folder = std::filesystem::absolute(argv[1]);
    // The music comes first, because the dance project is given the path of this file.
    if (!WriteDanceMusic(JoinPath(folder, "dance.mp3"))) {
        std::fputs("the music can't be written\n", stderr);
        return 1;
    }
    // The names become file names. The dance needs a second argument, so a lambda binds the music
    // path to fit the common signature.
    const struct {
        const char* name;
        std::function<void(MVProject&)> make;
    } kSamples[] = {{"northern_lights", MakeNorthernLights},
                    {"dance", [&](MVProject& project) { MakeDance(project, JoinPath(folder, "dance.mp3")); }},
                    {"good_morning", MakeGoodMorning},
                    {"year_in_numbers", MakeYearInNumbers},
                    {"meeting", MakeMeeting}};

    for (const auto& sample : kSamples) {
        MVProject project;
        sample.make(project);
        const std::string path = JoinPath(folder, sample.name, ".apj");
        // The picture lies next to its project under the same name. The first failure of either
        // ends the run with code 1, and the samples written before it stay in the folder. After
        // the last sample main ends without a return, which means 0.
        if (SaveProject(path, project, {.relativePaths = true}) &&
            SaveThumbnail(project, ChangeFileExtension(path, ".jpg"))) {
            continue;
        }
        std::fprintf(stderr, "%s can't be written\n", path.c_str());
        return 1;
    }
}
