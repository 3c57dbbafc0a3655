// Videos of 1920 x 1080 in H.264, read by us and by the ffmpeg program.
#include <random>
#include <string>

#include <benchmark/benchmark.h>
#include <stdlib.h>
#include <unistd.h>

#include "media/open.h"

namespace {

// 30 frames per second for 5 seconds, as the command in Video() makes them.
constexpr int kFrames = 150;

// The first call makes the video, later ones return the same path. The benchmarks call it before
// their loops, so the encoding isn't timed. The process number in the name keeps two runs at the
// same time apart.
const std::string& Video() {
    static const std::string path = [] {
        std::string video = "/tmp/bench-video-" + std::to_string(getpid()) + ".mp4";
        const std::string make =
            "ffmpeg -v error -f lavfi -i testsrc2=s=1920x1080:r=30:d=5 -pix_fmt yuv420p -preset veryfast " + video;
        if (system(make.c_str()) != 0) abort();
        atexit([] { unlink(Video().c_str()); });
        return video;
    }();
    return path;
}

// Opens the video anew in every iteration, as the ffmpeg program must do too. The count catches a
// reader that stops early and would look faster for it.
void ReadInARow(benchmark::State& state) {
    LPlainTaskContext task;
    const std::string path = Video();
    for (auto _ : state) {
        const LMediaSourceRef video = OpenMediaSource(path);
        LVideoFrame frame;
        int frames = 0;
        while (video->ReadFrame(task, frame)) ++frames;
        if (frames != kFrames) state.SkipWithError("frames are missing");
    }
}
BENCHMARK(ReadInARow)->Unit(benchmark::kMillisecond)->UseRealTime();

// The null output decodes all frames and throws them away. Starting the program is part of the
// time.
void ReadInARowByFfmpeg(benchmark::State& state) {
    const std::string read = "ffmpeg -v error -i " + Video() + " -f null -";
    for (auto _ : state) {
        if (system(read.c_str()) != 0) state.SkipWithError("ffmpeg failed");
    }
}
BENCHMARK(ReadInARowByFfmpeg)->Unit(benchmark::kMillisecond)->UseRealTime();

// The video is opened once, so this measures only the seek and the frame after it. SeekByFfmpeg
// also starts a program and opens the file each time.
void Seek(benchmark::State& state) {
    LPlainTaskContext task;
    const LMediaSourceRef video = OpenMediaSource(Video());
    // The fixed seed gives the same positions in every run, and the same as in SeekByFfmpeg.
    std::mt19937 random(1);
    LVideoFrame frame;
    for (auto _ : state) {
        // From 0 to 4999, within the 5 seconds of the video.
        video->Seek(random() % 5000);
        video->ReadFrame(task, frame);
    }
}
BENCHMARK(Seek)->Unit(benchmark::kMillisecond)->UseRealTime();

void SeekByFfmpeg(benchmark::State& state) {
    std::mt19937 random(1);
    for (auto _ : state) {
        const std::string time = std::to_string(random() % 5000) + "ms";
        // `-ss` before `-i` makes ffmpeg seek in the input instead of decoding everything up to
        // that time.
        const std::string read = "ffmpeg -v error -ss " + time + " -i " + Video() + " -frames:v 1 -f null -";
        if (system(read.c_str()) != 0) state.SkipWithError("ffmpeg failed");
    }
}
BENCHMARK(SeekByFfmpeg)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
