// Encodes videos of 1920 x 1080, compared with the ffmpeg program with the same frames and settings.
#include <cstdlib>
#include <filesystem>

#include <benchmark/benchmark.h>

#include "corelib/files/file.h"
#include "imagecodecs/codecs.h"
#include "media/export.h"

namespace {

LPlainTaskContext task;
constexpr LSize kSize = {1920, 1080};
// 2.4 seconds at 25 frames per second.
constexpr int kFrames = 60;

// Ends the program on failure, since the later steps need the file that the command writes.
void Run(const std::string& command) {
    if (std::system(command.c_str()) != 0) std::exit(1);
}

std::string PathOf(const std::string& name) {
    return std::filesystem::temp_directory_path() / ("encode_bench." + name);
}

// The raw pixels of all frames, made once.
const std::string& RawFrames() {
    // A local static, so only the first call runs ffmpeg. The 60 frames of 1920 * 1080 * 4 bytes
    // take about 498 MB and stay in memory until the program ends. The file stays too, as Ffmpeg
    // reads it.
    static const std::string pixels = [] {
        Run("ffmpeg -v error -y -f lavfi -i mandelbrot=s=1920x1080:r=25:start_scale=0.5 -frames:v " +
            std::to_string(kFrames) + " -pix_fmt bgra -f rawvideo " + PathOf("raw"));
        return ReadWholeFile(PathOf("raw")).value_or("");
    }();
    return pixels;
}

// Hands out the frames in memory, so that a benchmark measures the encoding and not the making of
// its input. It can be read once from start to end, so each export needs a new one.
class ReadyVideo : public LMediaSource {
public:
    ReadyVideo() {
        format_ = LMediaVideoFormat(LImageFormat(PixelBGRA32, kSize.width, kSize.height, LAlpha::Premultiplied), 25);
        // 40 ms for each frame at 25 frames per second, 2400 in total.
        duration_ = kFrames * 40;
    }
    bool ReadFrame(LTaskContext&, LVideoFrame& frame, uint32_t) override {
        if (IsAtEnd()) return false;
        const size_t bytes = format_.GetByteSize();
        // Frames follow each other without gaps, so the format's size must be exactly that of a
        // raw frame. Frame 2 starts at 2 * 8294400 = 16588800.
        const char* const pixels = RawFrames().data() + static_cast<size_t>(next_) * bytes;
        // Attaches the shared pixels instead of copying them. The cast only satisfies the
        // parameter's type: whoever gets the frame must not write to it, or later runs would
        // encode changed pixels.
        frame.image.AttachStore(format_, const_cast<uint8_t*>(reinterpret_cast<const uint8_t*>(pixels)));
        frame.time = 40 * next_++;
        frame.duration = 40;
        return true;
    }
    bool Seek(int64_t) override { return false; }
    bool IsAtEnd() const override { return next_ == kFrames; }

private:
    int next_ = 0;
};

// The codec is set after SetDefaults, so that the defaults can't replace it.
LOutputSettings SettingsOf(LOutputKind kind, int codec) {
    LOutputSettings settings;
    settings.kind = kind;
    settings.profile = "bench";
    settings.SetDefaults();
    settings.container.videoCodec = codec;
    return settings;
}

template <class Write>
void Measure(benchmark::State& state, Write write) {
    // Makes the frames before the clock starts. Ffmpeg also depends on this call, because it
    // creates the raw file.
    RawFrames();
    for (auto _ : state) write();
    // The counter is multiplied by the iterations and divided by the time: three runs in 6 seconds
    // give 60 * 3 / 6 = 30.
    state.counters["fps"] = benchmark::Counter(kFrames, benchmark::Counter::kIsIterationInvariantRate);
}

void Export(benchmark::State& state, LOutputKind kind, int codec, const std::string& extension) {
    RegisterImageCodecs();
    Measure(state, [&] {
        LExportSession session;
        session.video = MakeCounted<ReadyVideo>();
        const LOutputSettings settings = SettingsOf(kind, codec);
        // EncodePump only runs if the chain could be built.
        if (!BuildAudioConversionChain(task, session, {}, PathOf(extension), settings) ||
            EncodePump(task, session) != LResult::Done)
            state.SkipWithError("no video");
    });
}

// Includes starting the program and reading the raw file, which Export doesn't have to do.
void Ffmpeg(benchmark::State& state, const std::string& options, const std::string& extension) {
    Measure(state, [&] {
        Run("ffmpeg -v error -y -f rawvideo -pix_fmt bgra -s 1920x1080 -r 25 -i " + PathOf("raw") + " " + options +
            " " + PathOf(extension));
    });
}

void ImageSequence(benchmark::State& state) {
    RegisterImageCodecs();
    const std::string folder = PathOf("images");
    // One folder serves all iterations and is removed after the measuring, so neither step is
    // timed.
    std::filesystem::create_directory(folder);
    Measure(state, [&] {
        LExportSession session;
        session.video = MakeCounted<ReadyVideo>();
        if (!OpenImageSequence(session, folder, {.format = 1, .size = kSize}) ||
            EncodePump(task, session) != LResult::Done)
            state.SkipWithError("no images");
    });
    std::filesystem::remove_all(folder);
}

}  // namespace

// The arguments after the name are passed to the function behind `state`. Real time is needed
// because ffmpeg is a separate process, whose work doesn't show in our processor time.
#define BENCHMARK_VIDEO(function, name, ...) \
    BENCHMARK_CAPTURE(function, name, __VA_ARGS__)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(3)

BENCHMARK_VIDEO(Export, h264, LOutputKind::Mp4, LCodec::H264, "mp4");
BENCHMARK_VIDEO(Ffmpeg, h264, "-c:v libx264 -crf 21 -g 300 -pix_fmt yuv420p -movflags faststart", "mp4");
BENCHMARK_VIDEO(Export, mpeg4, LOutputKind::Mp4, LCodec::Mpeg4, "mp4");
BENCHMARK_VIDEO(Ffmpeg, mpeg4, "-c:v mpeg4 -q:v 3 -g 300 -pix_fmt yuv420p -movflags faststart", "mp4");
BENCHMARK_VIDEO(Export, gif, LOutputKind::Gif, 0, "gif");
// The single quotes keep the shell from treating the semicolons and brackets as its own syntax.
BENCHMARK_VIDEO(Ffmpeg, gif, "-vf 'split[a][b];[a]palettegen=stats_mode=single[p];[b][p]paletteuse=new=1'", "gif");
BENCHMARK(ImageSequence)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(3);
// The pattern ends up in the path, and ffmpeg replaces it with the number of each picture.
BENCHMARK_VIDEO(Ffmpeg, images, "-pix_fmt rgb24", "%03d.png");
