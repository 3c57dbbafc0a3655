// Exports photos and videos, and shows them on a small canvas, compared with the ffmpeg program, which decodes, scales,
// lays over each other and encodes the same files. `cpu_s` is the processor time of all threads, `peak_mb` the memory.
// `left_mb` is what remains after the export. docs/performance.md has the figures.
//
//   QT_QPA_PLATFORM=offscreen build/release/render_bench --benchmark_filter=Videos
#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <thread>

#include <benchmark/benchmark.h>
#include <sys/resource.h>

#include "corelib/os/memory.h"
#include "corelib/text/format.h"
#include "imagecodecs/codecs.h"
#include "media/export.h"
#include "model/effect_ids.h"
#include "model/shape_object.h"
#include "model/source_object.h"
#include "platform/loop.h"
#include "project/media_files.h"
#include "render/composition_source.h"

namespace {

LPlainTaskContext task;
constexpr LSize kFullHd = {1920, 1080}, kUhd = {3840, 2160}, kPhoto = {6000, 4000};
constexpr auto kBlurAmount = static_cast<MVPropertyId>(40);
// Joined between other options without further separators, so the spaces at both ends are needed.
constexpr char kEncoder[] = " -c:v libx264 -crf 21 -g 300 -pix_fmt yuv420p -movflags faststart ";

std::string PathOf(const std::string& name) {
    const auto folder = std::filesystem::temp_directory_path() / "morvane-bench";
    std::filesystem::create_directories(folder);
    return folder / name;
}

void Run(const std::string& command) {
    // A failed command ends the whole program, so that no figures come from missing files or a
    // film that was not made.
    if (std::system(command.c_str()) != 0) std::abort();
}

// Made once, and kept for later runs. Grain makes the files as large as those of cameras.
std::string MakeFile(const std::string& name, const std::string& options) {
    const std::string path = PathOf(name);
    // Only the name decides whether a file is made. After a change of the options, the old file
    // has to be deleted or the name changed.
    if (!std::filesystem::exists(path)) Run("ffmpeg -v error -y " + options + " " + path);
    return path;
}

std::string VideoFile(int number, LSize size = kFullHd) {
    // The width is in the name, so video1-1920.mp4 and video1-3840.mp4 don't replace each other.
    // The number is also the seed of the grain, which gives each file its own content.
    return MakeFile(FormatString("video%d-%d.mp4", number, size.width),
                    FormatString("-f lavfi -i testsrc2=s=%dx%d:r=30:d=12,noise=all_seed=%d:alls=8:allf=t -pix_fmt "
                                 "yuv420p -preset veryfast",
                                 size.width, size.height, number));
}

std::string PhotoFile(int number) {
    // Two digits, because PhotosByFfmpeg finds the files by the same pattern.
    return MakeFile(FormatString("photo%02d.jpg", number),
                    FormatString("-f lavfi -i testsrc2=s=%dx%d,noise=all_seed=%d:alls=20 -frames:v 1 -q:v 3",
                                 kPhoto.width, kPhoto.height, number));
}

MVObject& AddVideo(MVSourceComposition& composition, const std::string& path, LSize size, double scale = 1) {
    // Format and length are stated here, not read from the file. They have to agree with what
    // VideoFile makes: 30 frames per second for 12 seconds.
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
    // Writing 5 to clear_refs makes Linux reset the peak, VmHWM, to the present use. Without it
    // the peak of an earlier benchmark would show up here. The stream is a temporary, so it is
    // closed, and the 5 written, at once.
    Usage() : start_(GetSeconds()) { std::ofstream("/proc/self/clear_refs") << 5; }
    void Report(benchmark::State& state) const {
        // The mean of one pass. Call Report after the loop, when the number of passes is final.
        state.counters["cpu_s"] = (GetSeconds() - start_) / static_cast<double>(state.iterations());
        state.counters["peak_mb"] = GetMegabytes("VmHWM:");
    }
    static double GetMegabytes(const std::string& name) {
        std::ifstream status("/proc/self/status");
        for (std::string line; std::getline(status, line);) {
            // A line looks like "VmHWM:   204800 kB". atof skips the blanks and stops at the unit,
            // and 204800 / 1024 gives 200. If no line has the name, the result is 0.
            if (line.starts_with(name)) return std::atof(line.c_str() + name.size()) / 1024;
        }
        return 0;
    }

private:
    static double GetSeconds() {
        double seconds = 0;
        // RUSAGE_SELF covers all threads of this process. RUSAGE_CHILDREN covers programs that
        // have ended and been waited for, as std::system does, so the time of ffmpeg is included.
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

void Export(benchmark::State& state, const std::shared_ptr<MVSourceComposition>& scene, LSize size = kFullHd) {
    const platform::App app("render_bench");
    ShareFreedMemory();
    RegisterImageCodecs();
    LOutputSettings settings;
    settings.profile = "bench";
    settings.kind = LOutputKind::Mp4;
    settings.SetDefaults();
    // Starts after the preparations. The caller has made the scene and its files by now, so
    // neither the ffmpeg runs for missing files nor the registration of the codecs count.
    const Usage usage;
    for (auto _ : state) {
        // A new session for each pass. It is gone at the end of the pass, so left_mb doesn't
        // include it.
        LExportSession session;
        session.video = CreateCompositionVideoSource(
            scene, LMediaVideoFormat(LImageFormat(PixelBGRA32, size.width, size.height), 30));
        // The film is encoded only if the chain was built, since || stops at the first failure.
        if (!BuildAudioConversionChain(task, session, {}, PathOf("film.mp4"), settings) ||
            EncodePump(task, session) != LResult::Done)
            state.SkipWithError("no film");
    }
    usage.Report(state);
    // Comes after the report and before the next reading: memory that is free but still held by
    // the allocator would otherwise count as left over. The scene is still alive and does count.
    ReleaseUnusedMemory();
    state.counters["left_mb"] = Usage::GetMegabytes("VmRSS:");
}

// The callers build options with VideoFile and PathOf, which happens before this function starts,
// so making missing files is not measured.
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
    // The same picture as in Videos. The sizes are 1920 * 0.7 = 1344 and 1920 * 0.5 = 960. A
    // position there counts from the centre in heights of the frame, so the left edge of the
    // second video is (1920 - 1344) / 2 - 0.2 * 1080 = 72, and its top is (1080 - 756) / 2 - 0.1 *
    // 1080 = 54. Change both functions together.
    RunFfmpeg(state, "-i " + VideoFile(1) + " -i " + VideoFile(2) + " -i " + VideoFile(3) +
                         " -filter_complex '[1]scale=1344:-2[b];[2]scale=960:-2[c];[0][b]overlay=72:54[d];"
                         "[d][c]overlay=804:486'" +
                         kEncoder + PathOf("film.mp4"));
}

// One video that overlaps itself, as in a crossfade.
void VideoTwice(benchmark::State& state) {
    const auto scene = MakeScene(4000);
    // The second copy begins 3 seconds before the scene, so each frame needs two places of one
    // file, 3 seconds apart. Both copies last 12 seconds and cover the whole scene of 4.
    for (const int64_t start : {0, -3000}) {
        MVObject& video = AddVideo(*scene, VideoFile(1), kFullHd);
        video.origin = start;
        video.GetTransform().GetOpacity().constant = 0.5;
    }
    Export(state, scene);
}

void VideoBackwards(benchmark::State& state) {
    const auto scene = MakeScene(4000);
    // The source is 3840 x 2160, but the film has the default size of 1920 x 1080, so each frame
    // is scaled down too.
    AddVideo(*scene, VideoFile(1, kUhd), kUhd).ChangeSpeed(-1);
    Export(state, scene);
}

// Photos of 24 megapixels, one after the other.
std::shared_ptr<MVSourceComposition> MakeSlides(int count, int64_t duration) {
    const auto scene = MakeScene(count * duration);
    for (int i = 0; i < count; ++i) {
        MVObject& photo = scene->AppendChild(
            MVImageSource(PhotoFile(i), LMediaVideoFormat(LImageFormat(PixelBGR24, kPhoto.width, kPhoto.height)))
                .CreateObject());
        // Each photo begins where the one before ends: with 3000 ms, photo 2 is shown from 6000 to
        // 9000. The scene is exactly as long as all of them together.
        photo.origin = i * duration;
        photo.duration = duration;
    }
    return scene;
}

void Photos(benchmark::State& state) { Export(state, MakeSlides(20, 3000)); }

void PhotosByFfmpeg(benchmark::State& state) {
    // ffmpeg gets only a pattern of names below, so missing photos have to be made first.
    for (int i = 0; i < 20; ++i) PhotoFile(i);
    // The same film as in Photos: 1/3 of a frame per second shows each photo for 3 seconds. 6000 x
    // 4000 becomes 1620 x 1080, and (1920 - 1620) / 2 = 150 centres it.
    RunFfmpeg(state, "-framerate 1/3 -i " + PathOf("photo%02d.jpg") + " -vf scale=1620:1080,pad=1920:1080:150:0 -r 30" +
                         kEncoder + PathOf("film.mp4"));
}

// Plays six photos for the first time. No frame should take longer than 33 ms.
void PlayPhotos(benchmark::State& state) {
    using Clock = std::chrono::steady_clock;
    const platform::App app("render_bench");
    RegisterImageCodecs();
    const auto scene = MakeSlides(6, 2000);
    MVManagerRender render;
    constexpr LSize size = {784, 440};
    const MVMatrix view = GetUnitsToPixels(size, scene->GetAspect());
    Clock::duration longest = {};
    for (auto _ : state) {
        const auto start = Clock::now();
        // Steps of 33 ms, about 30 frames per second. The scene lasts 6 * 2000 = 12,000 ms, which
        // makes 364 frames.
        for (int64_t time = 0; time < scene->duration; time += 33) {
            // Counts from the common start, so a slow frame doesn't push back the later ones;
            // after a delay there is no sleep until the schedule is met again. The clock for the
            // frame starts after the sleep.
            std::this_thread::sleep_until(start + std::chrono::milliseconds(time));
            const auto began = Clock::now();
            if (!render.RenderPreview(task, *scene, time, view, size)) state.SkipWithError("no frame");
            // Looks ahead by the length of one photo, so the next one is asked for while the
            // present one is shown: at 500 ms it is the photo at 2500. This call is part of the
            // frame's time, as it would be in playback.
            render.ReadAhead(*scene, time + 2000, view, size);
            // Nothing could be read ahead for the first frame, so it is left out.
            if (time > 0) longest = std::max(longest, Clock::now() - began);
        }
    }
    state.counters["longest_ms"] = std::chrono::duration<double, std::milli>(longest).count();
}

// Adds 200 photos to a project: facts and thumbnails of each.
void AddPhotos(benchmark::State& state) {
    const platform::App app("render_bench");
    RegisterImageCodecs();
    const std::string folder = PathOf("added");
    // Clears the cache of an earlier run, so that all thumbnails have to be made again. It also
    // removes the old links, since create_hard_link fails if the name exists.
    std::filesystem::remove_all(folder);
    std::filesystem::create_directories(folder + "/cache");
    std::vector<std::string> paths;
    for (int i = 0; i < 200; ++i) {
        paths.push_back(folder + FormatString("/%d.jpg", i));
        // 200 paths without 200 large files: number 45 is another name for photo05.jpg. Hard links
        // need a single file system, and both names are below the folder of PathOf.
        std::filesystem::create_hard_link(PhotoFile(i % 20), paths.back());
    }
    const Usage usage;
    for (auto _ : state) {
        // files uses cache, so it is declared after it and destroyed first. The folder stays
        // filled after a pass, so a second one could find the thumbnails there; the benchmark is
        // registered with one pass.
        MVManagerFileCache cache(folder + "/cache");
        MVManagerMediaFile files(cache);
        std::vector<std::unique_ptr<MVMediaSource>> items;
        // The number is checked too, so that photos left out can't make the result look faster.
        if (files.LoadFiles(task, paths, items) != LResult::Done || items.size() != paths.size())
            state.SkipWithError("photos are missing");
    }
    usage.Report(state);
    std::filesystem::remove_all(folder);
}

// 200 moving shapes in 3840 x 2160, every second one blurred.
void Effects(benchmark::State& state) {
    const auto scene = MakeScene(4000);
    for (int i = 0; i < 200; ++i) {
        auto& shape = scene->AppendChild(std::make_unique<MVObjectShape>("Фигура"));
        shape.GetVertexPath().SetEllipse({}, 0.03 + i % 7 * 0.01, 0.05);
        shape.GetFillColor().constant = {i / 200.0, 0.5, 0.8};
        // A grid of 20 columns and 10 rows, where i / 20 drops the remainder to give the row.
        // Shape 45 is in column 5 and row 2, at x = -0.4 and y = -0.27.
        const double x = i % 20 * 0.08 - 0.8, y = i / 20 * 0.09 - 0.45;
        shape.GetTransform().GetPosition().SetKeyAtTime({x, y}, 0);
        // The keys lie at the start and the end of the scene, so the shapes are on the move
        // throughout. Shape 45 ends at 0.27, -0.2.
        shape.GetTransform().GetPosition().SetKeyAtTime({-y, x / 2}, 4000);
        // Shapes with an even number stay sharp, which leaves 100 with a blur.
        if (i % 2 == 0) continue;
        MVEffect& blur = shape.GetEffects().AppendChild(std::make_unique<MVEffect>(EffectBlurSharpen));
        blur.AppendChild(std::make_unique<MVNumberParameter>(kBlurAmount, MVAnimationBase::Range{-100, 100}, 20));
    }
    Export(state, scene, kUhd);
}

// Frames of a 4K video on a canvas of 784 x 440.
void SmallCanvas(benchmark::State& state) {
    const platform::App app("render_bench");
    const auto scene = MakeScene(12'000);
    AddVideo(*scene, VideoFile(1, kUhd), kUhd);
    MVManagerRender render;
    constexpr LSize size = {784, 440};
    const MVMatrix view = GetUnitsToPixels(size, scene->GetAspect());
    int64_t frame = 0;
    const Usage usage;
    for (auto _ : state) {
        // Multiplies before dividing, so the rounding doesn't add up: frames 1, 2 and 3 are at 33,
        // 66 and 100 ms. The 150 passes reach 4966 ms, well within the scene.
        if (!render.RenderPreview(task, *scene, frame++ * 1000 / 30, view, size)) state.SkipWithError("no frame");
    }
    usage.Report(state);
}

void SmallCanvasByFfmpeg(benchmark::State& state) {
    const Usage usage;
    for (auto _ : state)
        Run("ffmpeg -v error -i " + VideoFile(1, kUhd) + " -frames:v 150 -vf scale=784:440,format=bgra -f null -");
    usage.Report(state);
    // One pass decodes 150 frames here, while a pass of SmallCanvas shows a single one. The
    // division makes cpu_s the time of one frame in both: 6 seconds would become 0.04.
    state.counters["cpu_s"] = state.counters["cpu_s"] / 150;
}

}  // namespace

// Real time here and below, because much of the work is done by other threads or by ffmpeg, and
// the processor time of the main thread would miss it.
BENCHMARK(Videos)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(1);
BENCHMARK(VideosByFfmpeg)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(1);
BENCHMARK(VideoTwice)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(1);
BENCHMARK(VideoBackwards)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(1);
BENCHMARK(Photos)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(1);
BENCHMARK(PhotosByFfmpeg)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(1);
BENCHMARK(PlayPhotos)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(1);
BENCHMARK(AddPhotos)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(1);
BENCHMARK(Effects)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(1);
// As many frames as ffmpeg decodes in SmallCanvasByFfmpeg, so the cost of opening the file is
// spread over the same number.
BENCHMARK(SmallCanvas)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(150);
BENCHMARK(SmallCanvasByFfmpeg)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(1);
