// Writes the sample projects into the folder that it is given.
#include <cstdio>

#include "corelib/files/path.h"
#include "platform/loop.h"
#include "project/project_file.h"
#include "samples/source/scenes.h"

int main(int argc, char** argv) {
    if (argc != 2) {
        std::fputs("usage: make_samples FOLDER\n", stderr);
        return 2;
    }
    const platform::App app("make_samples");
    constexpr struct {
        const char* name;
        void (*make)(MVProject&);
    } kSamples[] = {{"northern_lights", MakeNorthernLights},
                    {"dance", MakeDance},
                    {"good_morning", MakeGoodMorning},
                    {"year_in_numbers", MakeYearInNumbers},
                    {"meeting", MakeMeeting}};

    for (const auto& sample : kSamples) {
        MVProject project;
        sample.make(project);
        const std::string path = JoinPath(argv[1], sample.name, ".apj");
        if (SaveProject(path, project)) continue;
        std::fprintf(stderr, "%s can't be written\n", path.c_str());
        return 1;
    }
}
