// Writes and reads an image of 1920 x 1080 in memory, in the formats that we encode and decode ourselves. Each frame of
// a GIF video takes as long as a GIF image.
#include <cmath>

#include <benchmark/benchmark.h>

#include "imagecodecs/codecs.h"
#include "imaging/files/image_file.h"

namespace {

LImageBuffer Landscape() {
    LImageBuffer image(PixelBGRA32, 1920, 1080);
    for (int y = 0; y < 1080; ++y)
        for (int x = 0; x < 1920; ++x) {
            const auto wave = [&](double a, double b) {
                return static_cast<uint32_t>(127 + 120 * std::sin(x * a + y * b));
            };
            image.Row<uint32_t>(y)[x] =
                0xFF000000 | wave(0.003, 0.01) << 16 | wave(0.011, 0.002) << 8 | wave(0.02, 0.03);
        }
    return image;
}

void Encode(benchmark::State& state, const char* extension) {
    RegisterImageCodecs();
    const LImageBuffer image = Landscape();
    std::string file;
    for (auto _ : state) EncodeImageMemory(image, file, extension);
    state.counters["kilobytes"] = static_cast<double>(file.size()) / 1000;
}

void Decode(benchmark::State& state, const char* extension) {
    RegisterImageCodecs();
    std::string file;
    EncodeImageMemory(Landscape(), file, extension);
    LImageBuffer image;
    for (auto _ : state) DecodeImageMemory(image, file, extension);
}

const bool registered = [] {
    for (const char* extension : {"bmp", "gif", "pcx", "ppm", "psd", "ras", "tga", "wbmp"}) {
        benchmark::RegisterBenchmark((std::string("Encode/") + extension).c_str(), Encode, extension)
            ->Unit(benchmark::kMillisecond);
        benchmark::RegisterBenchmark((std::string("Decode/") + extension).c_str(), Decode, extension)
            ->Unit(benchmark::kMillisecond);
    }
    return true;
}();

}  // namespace
