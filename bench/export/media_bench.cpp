// Exports photos and videos, and shows them on a small canvas, compared with the ffmpeg program, which decodes, scales,
// lays over each other and encodes the same files. `cpu_s` is the processor time of all threads, `peak_mb` the memory.
// docs/performance.md has the figures.
//
//   QT_QPA_PLATFORM=offscreen build/release/export_bench --benchmark_filter=Videos
#include <cstdlib>
#include <filesystem>
#include <fstream>

#include <benchmark/benchmark.h>
#include <sys/resource.h>

#include "corelib/text/format.h"
#include "imagecodecs/codecs.h"
#include "media/export.h"
#include "media/open.h"
#include "model/source_object.h"
#include "platform/loop.h"
#include "render/composition_source.h"

namespace {

LPlainTaskContext task;
constexpr LSize kFullHd = {1920, 1080}, kUhd = {3840, 2160}, kPhoto = {6000, 4000};
// Starts and ends with a space, so that it can stand between other options and the output path.
constexpr char kEncoder[] = " -c:v libx264 -crf 21 -g 300 -pix_fmt yuv420p -movflags faststart ";

std::string PathOf(const std::string& name) {
    const auto folder = std::filesystem::temp_directory_path() / "morvane-bench";
    std::filesystem::create_directories(folder);
    return folder / name;
}

void Run(const std::string& command) {
    if (std::system(command.c_str()) != 0) std::abort();
}

// Made once, and kept for later runs. Grain makes the files as large as those of cameras.
std::string MakeFile(const std::string& name, const std::string& options) {
    // Only the name decides whether a file is made. If the options change, the old file is used
    // until it is deleted or the name changes too.
    const std::string path = PathOf(name);
    if (!std::filesystem::exists(path)) Run("ffmpeg -v error -y " + options + " " + path);
    return path;
}

// The number is also the seed of the grain, so files with different numbers differ. The width is
// part of the name, which keeps video1-1920.mp4 apart from video1-3840.mp4.
std::string VideoFile(int number, LSize size = kFullHd) {
    return MakeFile(FormatString("video%d-%d.mp4", number, size.width),
                    FormatString("-f lavfi -i testsrc2=s=%dx%d:r=30:d=12,noise=all_seed=%d:alls=8:allf=t -pix_fmt "
                                 "yuv420p -preset veryfast",
                                 size.width, size.height, number));
}

// The number chooses both the grain and the second of the test pattern that is photographed. Its
// two digits in the name must match the pattern that PhotosByFfmpeg reads.
std::string PhotoFile(int number) {
    return MakeFile(FormatString("photo%02d.jpg", number),
                    FormatString("-f lavfi -i testsrc2=s=%dx%d,noise=all_seed=%d:alls=20 -ss %d -frames:v 1 -q:v 3",
                                 kPhoto.width, kPhoto.height, number, number));
}

// The length of 12'000 ms and the 30 frames a second repeat what VideoFile asks of ffmpeg. The
// result refers to the object inside the composition, so callers can go on to change its position,
// opacity or speed.
MVObject& AddVideo(MVSourceComposition& composition, const std::string& path, LSize size, double scale = 1) {
    MVVideoSource source(path, LMediaVideoFormat(LImageFormat(PixelYUV420P, size.width, size.height), 30), 12'000);
    MVObject& video = composition.AppendChild(source.CreateObject());
    video.GetTransform().GetScale().constant = {scale, scale};
    return video;
}

std::shared_ptr<MVSourceComposition> MakeScene(int64_t duration) {
    return std::make_shared<MVSourceComposition>("Сцена", LAspectRatio{16, 9}, duration);
}

// Measures processor time, also of programs that were run, and the largest amount of memory.
class Usage {
public:
    // Writing 5 to this file makes Linux reset the process's peak memory, so that Report doesn't
    // show the peak of an earlier benchmark.
    Usage() : start_(GetSeconds()) { std::ofstream("/proc/self/clear_refs") << 5; }
    void Report(benchmark::State& state) const {
        state.counters["cpu_s"] = (GetSeconds() - start_) / static_cast<double>(state.iterations());
        std::ifstream status("/proc/self/status");
        for (std::string line; std::getline(status, line);) {
            // The line gives kilobytes after the six characters of "VmHWM:".
            if (line.starts_with("VmHWM:")) state.counters["peak_mb"] = std::atof(line.c_str() + 6) / 1024;
        }
    }

private:
    static double GetSeconds() {
        double seconds = 0;
        // Children are included so that the work of ffmpeg counts in the comparisons.
        for (const int who : {RUSAGE_SELF, RUSAGE_CHILDREN}) {
            rusage usage{};
            getrusage(who, &usage);
            seconds += static_cast<double>(usage.ru_utime.tv_sec + usage.ru_stime.tv_sec) +
                       static_cast<double>(usage.ru_utime.tv_usec + usage.ru_stime.tv_usec) * 1e-6;
        }
        return seconds;
    }
    const double start_;
};

void Export(benchmark::State& state, const std::shared_ptr<MVSourceComposition>& scene) {
    const platform::App app("export_bench");
    RegisterImageCodecs();
    LOutputSettings settings;
    settings.profile = "bench";
    settings.kind = LOutputKind::Mp4;
    settings.SetDefaults();
    // Starts after the setup, and the callers have built their scenes and files by then, so only
    // the export is counted.
    const Usage usage;
    for (auto _ : state) {
        LExportSession session;
        session.video = CreateCompositionVideoSource(
            scene, LMediaVideoFormat(LImageFormat(PixelBGRA32, kFullHd.width, kFullHd.height), 30));
        // The chain must be built before frames can be pumped through it; if that fails, || skips
        // EncodePump. Each iteration has its own session and overwrites the same film.
        if (!BuildAudioConversionChain(task, session, {}, PathOf("film.mp4"), settings) ||
            EncodePump(task, session) != LResult::Done)
            state.SkipWithError("no film");
    }
    usage.Report(state);
}

// The options are put together before the call, so test files that they name are made before Usage
// starts.
void RunFfmpeg(benchmark::State& state, const std::string& options) {
    const Usage usage;
    for (auto _ : state) Run("ffmpeg -v error -y " + options);
    usage.Report(state);
}

// A video that fills the frame, and two smaller ones over it.
void Videos(benchmark::State& state) {
    const auto scene = MakeScene(12'000);
    AddVideo(*scene, VideoFile(1), kFullHd);
    AddVideo(*scene, VideoFile(2), kFullHd, 0.7).GetTransform().GetPosition().constant = {-0.2, -0.1};
    AddVideo(*scene, VideoFile(3), kFullHd, 0.5).GetTransform().GetPosition().constant = {0.3, 0.2};
    Export(state, scene);
}

void VideosByFfmpeg(benchmark::State& state) {
    // The same layout as in Videos, in pixels. Positions count from the centre in units of the
    // frame's height: the second video is 0.7 * 1920 = 1344 wide, so its left edge is (1920 -
    // 1344) / 2 - 0.2 * 1080 = 72. For the third, (1920 - 960) / 2 + 0.3 * 1080 = 804.
    RunFfmpeg(state, "-i " + VideoFile(1) + " -i " + VideoFile(2) + " -i " + VideoFile(3) +
                         " -filter_complex '[1]scale=1344:-2[b];[2]scale=960:-2[c];[0][b]overlay=72:54[d];"
                         "[d][c]overlay=804:486'" +
                         kEncoder + PathOf("film.mp4"));
}

// One video that overlaps itself, as in a crossfade.
void VideoTwice(benchmark::State& state) {
    const auto scene = MakeScene(4000);
    // With the second start at -3000, the scene shows seconds 0 to 4 and 3 to 7 of the file at
    // once, so frames from two places are needed for every picture.
    for (const int64_t start : {0, -3000}) {
        MVObject& video = AddVideo(*scene, VideoFile(1), kFullHd);
        video.origin = start;
        video.GetTransform().GetOpacity().constant = 0.5;
    }
    Export(state, scene);
}

void VideoBackwards(benchmark::State& state) {
    const auto scene = MakeScene(4000);
    // Frames stored as changes from earlier ones can't be decoded in reverse order, which makes
    // this harder than playing forwards.
    AddVideo(*scene, VideoFile(1, kUhd), kUhd).ChangeSpeed(-1);
    Export(state, scene);
}

// 20 photos of 24 megapixels, each for three seconds.
void Photos(benchmark::State& state) {
    const auto scene = MakeScene(60'000);
    for (int i = 0; i < 20; ++i) {
        MVObject& photo = scene->AppendChild(
            MVImageSource(PhotoFile(i), LMediaVideoFormat(LImageFormat(PixelBGR24, kPhoto.width, kPhoto.height)))
                .CreateObject());
        // The photos follow each other without gaps: the last begins at 57'000 ms and ends with
        // the scene at 60'000.
        photo.origin = i * 3000;
        photo.duration = 3000;
    }
    Export(state, scene);
}

void PhotosByFfmpeg(benchmark::State& state) {
    // ffmpeg gets a name pattern instead of single files, so all 20 must exist before it starts.
    for (int i = 0; i < 20; ++i) PhotoFile(i);
    // A rate of 1/3 shows each photo for three seconds. 6000 x 4000 scaled to a height of 1080 is
    // 1620 wide, which leaves (1920 - 1620) / 2 = 150 pixels on each side.
    RunFfmpeg(state, "-framerate 1/3 -i " + PathOf("photo%02d.jpg") + " -vf scale=1620:1080,pad=1920:1080:150:0 -r 30" +
                         kEncoder + PathOf("film.mp4"));
}

// Frames of a 4K video on a canvas of 784 x 440.
void SmallCanvas(benchmark::State& state) {
    const platform::App app("export_bench");
    const auto scene = MakeScene(12'000);
    AddVideo(*scene, VideoFile(1, kUhd), kUhd);
    MVManagerRender render;
    constexpr LSize size = {784, 440};
    const MVMatrix view = GetUnitsToPixels(size, scene->GetAspect());
    int64_t frame = 0;
    const Usage usage;
    for (auto _ : state) {
        // Each iteration shows the next frame, as in playback: frame 10 is at 333 ms. The 300
        // iterations end at 9966 ms, within the scene's 12 seconds. `render` is kept from frame to
        // frame.
        if (!render.RenderPreview(task, *scene, frame++ * 1000 / 30, view, size)) state.SkipWithError("no frame");
    }
    usage.Report(state);
}

void SmallCanvasByFfmpeg(benchmark::State& state) {
    const Usage usage;
    for (auto _ : state)
        Run("ffmpeg -v error -i " + VideoFile(1, kUhd) + " -frames:v 300 -vf scale=784:440,format=bgra -f null -");
    usage.Report(state);
    // One iteration here handles 300 frames, but one of SmallCanvas handles a single frame, so
    // this makes the processor times comparable. The real time remains that of all 300.
    state.counters["cpu_s"] = state.counters["cpu_s"] / 300;
}

}  // namespace

BENCHMARK(Videos)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(1);
BENCHMARK(VideosByFfmpeg)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(1);
BENCHMARK(VideoTwice)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(1);
BENCHMARK(VideoBackwards)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(1);
BENCHMARK(Photos)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(1);
BENCHMARK(PhotosByFfmpeg)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(1);
BENCHMARK(SmallCanvas)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(300);
BENCHMARK(SmallCanvasByFfmpeg)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(1);
