// Resamples a WAVE file, compared with `rate -m` of sox. Both sides only read. Processor time is compared, so other
// programs don't disturb the result.
#include <cstdlib>
#include <filesystem>

#include <benchmark/benchmark.h>

#include "audio/core/convert.h"
#include "audio/files/wave.h"
#include "bench/audio/processor_time.h"
#include "tests/audio/sounds.h"

namespace {

constexpr int kRate = 48000, kSeconds = 120;

void Resample(benchmark::State& state) {
    const std::string path = std::filesystem::temp_directory_path() / "resample_bench.wav";
    const LSoundWriterRef writer = CreatePcmFileWriter(path, kRate, 2, 16);
    const Samples second = Noise(kRate, 2);
    // The same second is written 120 times, so the file holds 5,760,000 frames although only
    // 48,000 are generated.
    for (int i = 0; i < kSeconds; i++) writer->Write(second.data(), kRate);
    writer->Finish();
    const auto outRate = int32_t(state.range(0));
    const std::string sox = "sox " + path + " -n rate -m " + std::to_string(outRate);

    // Both start far above a real time, so the first measured pass replaces them and the fastest
    // pass stays. A failed run of sox leaves `theirs` as it was.
    double ours = 1e9, theirs = 1e9;
    Samples samples(kSoundBlock * 2);
    for (auto _ : state) {
        // RUSAGE_CHILDREN counts children that have ended and been waited for. std::system waits
        // for its shell, so the difference taken after it covers that run of sox.
        const double before = OwnSeconds(), childrenBefore = SecondsOfChildren();
        LSoundSource sound = OpenWaveReader(path);
        ConvertSoundSource(outRate, 2, sound);
        for (int64_t done = 0; done < sound->GetLength(); done += kSoundBlock) sound->Read(samples.data(), kSoundBlock);
        ours = std::min(ours, OwnSeconds() - before);
        if (std::system(sox.c_str()) == 0) theirs = std::min(theirs, SecondsOfChildren() - childrenBefore);
    }
    std::filesystem::remove(path);
    // Seconds of sound per second of processor time: 120 s converted in 0.5 s gives 240.
    state.counters["times_real_time"] = kSeconds / ours;
    state.counters["sox"] = kSeconds / theirs;
    state.counters["ratio"] = ours / theirs;
}
BENCHMARK(Resample)->Arg(44100)->Arg(96000)->Arg(8000)->Iterations(5);

}  // namespace
