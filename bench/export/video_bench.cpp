// Exports whole samples, including rendering and encoding, compared with the ffmpeg program, which gets frames that are
// rendered already.
// Run it from the project's folder with QT_QPA_PLATFORM=offscreen.
#include <cstdlib>
#include <filesystem>
#include <fstream>

#include <benchmark/benchmark.h>

#include "imagecodecs/codecs.h"
#include "media/export.h"
#include "platform/loop.h"
#include "project/project_file.h"
#include "render/composition_source.h"

namespace {

LPlainTaskContext task;
constexpr LSize kSize = {1920, 1080};
constexpr int kFrames = 90, kRate = 30;

// The name becomes the ending of a file directly in the temporary folder: "raw" gives
// video_bench.raw.
std::string PathOf(const std::string& name) { return std::filesystem::temp_directory_path() / ("video_bench." + name); }

LMediaSourceRef OpenSample(const std::string& name) {
    MVProject project;
    if (LoadProject(task, "samples/" + name + ".apj", project) != LResult::Done) std::exit(1);
    const std::shared_ptr<const MVProject> copy = project.MakePrivateCopy();
    // The pointer refers to the composition but shares ownership of the whole copy, so the project
    // stays alive as long as the source needs it, after this function has returned.
    return CreateCompositionVideoSource({copy, copy->GetActiveComposition()},
                                        LMediaVideoFormat(LImageFormat(PixelBGRA32, kSize.width, kSize.height), kRate));
}

void Export(benchmark::State& state, const std::string& sample) {
    const platform::App app("video_bench");
    RegisterImageCodecs();
    LOutputSettings settings;
    settings.profile = "bench";
    settings.kind = LOutputKind::Mp4;
    settings.SetDefaults();
    for (auto _ : state) {
        LExportSession session;
        // Opened anew for each iteration, so loading the project counts as part of the export.
        session.video = OpenSample(sample);
        // 90 * 1000 / 30 = 3000 ms, so that exactly as many frames are asked for as Ffmpeg gets.
        session.lengthLimit = kFrames * 1000 / kRate;
        if (!BuildAudioConversionChain(task, session, {}, PathOf("mp4"), settings) ||
            EncodePump(task, session) != LResult::Done)
            state.SkipWithError("no video");
    }
    // The count is multiplied by the iterations and divided by the time: 90 frames in 1.5 seconds
    // each give 60.
    state.counters["fps"] = benchmark::Counter(kFrames, benchmark::Counter::kIsIterationInvariantRate);
}

void Ffmpeg(benchmark::State& state, const std::string& sample) {
    const platform::App app("video_bench");
    RegisterImageCodecs();
    {
        // The block closes the stream, which writes out its buffer, before ffmpeg reads the file.
        std::ofstream raw(PathOf("raw"), std::ios::binary);
        const LMediaSourceRef video = OpenSample(sample);
        LVideoFrame frame;
        // Rendering happens here, outside the timed loop. A whole image is written from its first
        // row on, so its rows must lie in memory without gaps, as rawvideo expects.
        for (int i = 0; i < kFrames && video->ReadFrame(task, frame, 0); ++i)
            raw.write(frame.image.Row<char>(0), static_cast<std::streamsize>(frame.image.GetFormat().GetByteSize()));
    }
    // Raw video has no header, so the format, size and rate must be given, and must agree with
    // OpenSample, kSize and kRate.
    const std::string command = "ffmpeg -v error -y -f rawvideo -pix_fmt bgra -s 1920x1080 -r 30 -i " + PathOf("raw") +
                                " -c:v libx264 -crf 21 -g 300 -pix_fmt yuv420p -movflags faststart " + PathOf("mp4");
    for (auto _ : state) {
        if (std::system(command.c_str()) != 0) state.SkipWithError("no video");
    }
    std::filesystem::remove(PathOf("raw"));
    state.counters["fps"] = benchmark::Counter(kFrames, benchmark::Counter::kIsIterationInvariantRate);
}

}  // namespace

// Registers both benchmarks for a sample, one after the other. The name is also the project's file
// name. The last semicolon comes from the place of use.
#define BENCHMARK_SAMPLE(name)                                                                           \
    BENCHMARK_CAPTURE(Export, name, #name)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(3); \
    BENCHMARK_CAPTURE(Ffmpeg, name, #name)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(3)

BENCHMARK_SAMPLE(dance);
BENCHMARK_SAMPLE(good_morning);
BENCHMARK_SAMPLE(northern_lights);
BENCHMARK_SAMPLE(year_in_numbers);
