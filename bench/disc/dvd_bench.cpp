// Makes titles of DVDs, compared with FFmpeg's program, which gets the same rendered frames.
#include <cstdlib>
#include <filesystem>

#include <benchmark/benchmark.h>

#include "corelib/files/file.h"
#include "corelib/settings/settings.h"
#include "disc/dvd/encode.h"

namespace {

LPlainTaskContext task;
// 75 * 8 = 600 frames, which is 24 seconds at 25 frames per second.
constexpr int kStoredFrames = 75, kRounds = 8,
              kFrames = kStoredFrames * kRounds;  // the stored frames are repeated

const std::filesystem::path& Folder() {
    static const std::filesystem::path folder = [] {
        const std::filesystem::path path = std::filesystem::temp_directory_path() / "dvd_bench";
        std::filesystem::create_directory(path);
        return path;
    }();
    return folder;
}

// A failed command ends the whole program, since later steps need the files it makes.
void Run(const std::string& command) {
    if (std::system(command.c_str()) != 0) std::exit(1);
}

// The raw pixels of the frames.
const std::string& StoredFrames() {
    static const std::string pixels = [] {
        const std::string path = Folder() / "frames";
        // A frame takes 1024 * 576 * 4 = 2,359,296 bytes, so all 75 take about 177 MB. The file
        // stays in the folder, because the Ffmpeg benchmark reads it too.
        Run("ffmpeg -v error -y -f lavfi -i mandelbrot=s=1024x576:r=25:start_scale=0.5 -frames:v " +
            std::to_string(kStoredFrames) + " -pix_fmt bgra -f rawvideo " + path);
        return ReadWholeFile(path).value_or("");
    }();
    return pixels;
}

// Serves the stored frames from memory, round after round, so the encoder doesn't wait for a
// decoder or the disk.
class ReadyVideo : public LMediaSource {
public:
    ReadyVideo() {
        format_ = LMediaVideoFormat(LImageFormat(PixelBGRA32, 1024, 576, LAlpha::Premultiplied), 25);
        duration_ = kFrames * 40;
    }
    bool ReadFrame(LTaskContext&, LVideoFrame& frame, uint32_t) override {
        if (IsAtEnd()) return false;
        // Frame 80 shows stored frame 80 % 75 = 5 and gets the time 80 * 40 = 3200.
        const char* const pixels = StoredFrames().data() + next_ % kStoredFrames * format_.GetByteSize();
        // The image points into the shared pixels, which later rounds and passes serve again, so
        // nobody may write to them.
        frame.image.AttachStore(format_, const_cast<uint8_t*>(reinterpret_cast<const uint8_t*>(pixels)));
        frame.time = 40 * next_++;
        frame.duration = 40;
        return true;
    }
    bool Seek(int64_t time) override {
        // Rounds down to the frame shown at that time: 100 / 40 gives frame 2.
        next_ = static_cast<int>(time / 40);
        return true;
    }
    bool IsAtEnd() const override { return next_ == kFrames; }

private:
    int next_ = 0;
};

void Author(benchmark::State& state) {
    // Renders the frames now, so that the first pass doesn't include it.
    StoredFrames();
    WriteSetting("DvdBench", "VOB_PAL", "1");
    WriteSetting("DvdBench", "VOB_WideScreen", "1");
    for (auto _ : state) {
        LDvdVtsWriter title;
        std::string error;
        // A new source for each pass, because a used one stands at its end.
        title.clips.emplace_back().video = MakeCounted<ReadyVideo>();
        if (EncodeTitleSet(task, title, Folder(), "DvdBench", error) != LResult::Done) state.SkipWithError("no title");
    }
    DeleteSettingSection("DvdBench");
    state.counters["fps"] = benchmark::Counter(kFrames, benchmark::Counter::kIsIterationInvariantRate);
}

void Ffmpeg(benchmark::State& state) {
    StoredFrames();
    const std::string folder = Folder();
    for (auto _ : state) {
        // -stream_loop counts the repeats after the first round, so 7 gives the same 600 frames.
        Run("ffmpeg -v error -y -f rawvideo -pix_fmt bgra -s 1024x576 -r 25 -stream_loop " +
            std::to_string(kRounds - 1) + " -i " + folder + "/frames -f lavfi -i anullsrc=r=48000:cl=stereo -shortest" +
            " -target pal-dvd -b:v 4000k -aspect 16:9 " + folder + "/video.vob");
    }
    // Removes the rendered frames as well. Folder and StoredFrames do their work once per process
    // and won't make them again.
    std::filesystem::remove_all(folder);
    state.counters["fps"] = benchmark::Counter(kFrames, benchmark::Counter::kIsIterationInvariantRate);
}

}  // namespace

// Author must stay before Ffmpeg, which removes the folder that both use.
BENCHMARK(Author)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(3);
BENCHMARK(Ffmpeg)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(3);
