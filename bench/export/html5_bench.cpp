// The samples as web pages: how long an export takes, and how many frames a second a browser shows.
// Run it from the project's folder with QT_QPA_PLATFORM=offscreen.
#include <cstdio>
#include <cstdlib>
#include <filesystem>

#include <benchmark/benchmark.h>

#include "export/html5/export_html5.h"
#include "imagecodecs/codecs.h"
#include "platform/loop.h"
#include "project/project_file.h"

namespace {

// Pages with sound wait for a click.
constexpr char kWaitAndClick[] =
    " '(async () => { while (!player.isPlaying && !canvas.style.cursor) await new Promise(requestAnimationFrame); })()'"
    " click";
// Counts only after playback has begun, so loading isn't included. 180 animation frames in the 3
// seconds give 60.
constexpr char kCountFrames[] =
    " '(async () => { while (!player.isPlaying) await new Promise(requestAnimationFrame);"
    " const start = performance.now(); let frames = 0;"
    " for (; performance.now() - start < 3000; ++frames) await new Promise(requestAnimationFrame);"
    " return frames / 3; })()'";

// Passes two scripts to the browser tool, with a click between them for pages that wait for one.
// tail keeps the last line of the output, where the frame rate is expected. Returns 0 if the tool
// can't be started or that line isn't a number.
double PlayPage(const std::string& folder) {
    const std::string command = "tests/support/browser.py file://" + folder + "/index.html " + folder + kWaitAndClick +
                                kCountFrames + " | tail -1";
    std::FILE* const browser = popen(command.c_str(), "r");
    double framesPerSecond = 0;
    if (browser && std::fscanf(browser, "%lf", &framesPerSecond) != 1) framesPerSecond = 0;
    if (browser) pclose(browser);
    return framesPerSecond;
}

void ExportPage(benchmark::State& state, const std::string& sample) {
    const platform::App app("html5_bench");
    RegisterImageCodecs();
    LPlainTaskContext task;
    MVProject project;
    if (LoadProject(task, "samples/" + sample + ".apj", project) != LResult::Done) std::exit(1);
    MVManagerFileCache cache;
    MVHtml5ExportSettings settings;
    settings.Load();
    const std::string folder = std::filesystem::temp_directory_path() / "html5_bench";
    for (auto _ : state) {
        // Each export starts without the files of the one before. The removal is part of the
        // measured time.
        std::filesystem::remove_all(folder);
        MVHtml5ExportJob job(project, cache, settings, folder);
        if (ExportHtml5(task, job) != LResult::Done) state.SkipWithError("no page");
    }
    // Played after the loop, so it doesn't count as export time. It needs the page of the last
    // export, so the folder is deleted only afterwards.
    state.counters["page_fps"] = PlayPage(folder);
    std::filesystem::remove_all(folder);
}

}  // namespace

// The name serves as the benchmark's label and, as a string, as the file name: dance loads
// samples/dance.apj. The processor time is that of the whole process, so work on other threads
// counts too.
#define BENCHMARK_SAMPLE(name) \
    BENCHMARK_CAPTURE(ExportPage, name, #name)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->Iterations(3)

BENCHMARK_SAMPLE(dance);
BENCHMARK_SAMPLE(good_morning);
BENCHMARK_SAMPLE(meeting);
BENCHMARK_SAMPLE(northern_lights);
BENCHMARK_SAMPLE(year_in_numbers);
