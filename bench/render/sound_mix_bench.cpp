// The mix of a composition with 16 stereo tracks, each with its volume going up and down.
#include <filesystem>

#include <benchmark/benchmark.h>

#include "audio/files/wave.h"
#include "model/source_object.h"
#include "render/sound_mix.h"

namespace {

constexpr int kRate = 44100, kSeconds = 60, kTracks = 16;

// Writes one minute of stereo sound, lets 16 objects play that file at once and reads the whole
// mix block by block in each iteration.
void MixTracks(benchmark::State& state) {
    const std::filesystem::path folder = std::filesystem::temp_directory_path() / "sound_mix_bench";
    std::filesystem::create_directories(folder);
    const std::string path = folder / "track.wav";
    const LSoundWriterRef writer = CreatePcmFileWriter(path, kRate, 2, 16);
    std::vector<int32_t> second(2 * kRate);
    // Spreads the samples over -20000 to 19999, which fits the file's 16 bits: sample 1 is 7919 -
    // 20000 = -12081.
    for (size_t i = 0; i < second.size(); ++i) second[i] = int32_t(i * 7919 % 40000) - 20000;
    for (int i = 0; i < kSeconds; ++i) writer->Write(second.data(), kRate);
    (void)writer->Finish();

    MVSourceComposition composition("", {16, 9}, kSeconds * 1000);
    for (int i = 0; i < kTracks; ++i) {
        auto& object = composition.InsertChild(
            0, std::make_unique<MVObjectSound>(MVAudioSource(path, kRate, 2, int64_t{kRate} * kSeconds)));
        // The volume changes between 0 and -20 every five seconds, since time % 2 is 0 at 0 and 10
        // and 1 at 5 and 15.
        for (int time = 0; time < kSeconds; time += 5) object.GetVolume().SetKeyAtTime(time % 2 * -20, time * 1000);
        object.ChangeSpeed(double(state.range(0)) / 100);
    }
    MVManagerFileCache cache(folder);
    std::vector<int32_t> samples(kSoundBlock * 2);
    int64_t frames = 0;
    for (auto _ : state) {
        // Each iteration reads a new source from start to end, and making that source is part of
        // the measured time.
        const LSoundSource mix = CreateCompositionSoundSource(cache, composition, kRate, 2);
        for (int64_t done = 0; done < mix->GetLength(); done += kSoundBlock) mix->Read(samples.data(), kSoundBlock);
        frames += mix->GetLength();
    }
    state.counters["times_real_time"] = benchmark::Counter(double(frames) / kRate, benchmark::Counter::kIsRate);
    std::filesystem::remove_all(folder);
}
BENCHMARK(MixTracks)->Arg(100)->Arg(125)->Unit(benchmark::kMillisecond);

}  // namespace
