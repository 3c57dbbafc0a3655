// Decodes MP3 and FLAC files, compared with ffmpeg and flac. Both sides only read. Processor time is compared, so
// other programs don't disturb the result.
#include <cstdlib>
#include <filesystem>
#include <random>

#include <benchmark/benchmark.h>

#include "audio/files/open.h"
#include "audio/files/wave.h"
#include "bench/audio/processor_time.h"
#include "corelib/files/file.h"
#include "tests/audio/sounds.h"

namespace {

constexpr int kRate = 44100;

// Chords that fade over some noise: about as hard to compress as music.
std::vector<Samples> MakeChords() {
    std::vector<Samples> chords;
    // A fixed seed gives the same chords in each run, so results can be compared.
    std::mt19937 random(1);
    for (uint32_t i = 0; i < 20; i++) {
        Samples& chord = chords.emplace_back(Noise(kRate, 2, 6000, i));
        for (int note = 0; note < 8; note++) {
            // One of 72 semitones from 60 Hz up: 12 gives 120 Hz, 71 about 3,600 Hz.
            const Samples tone = Tone(60 * std::exp2(double(random() % 72) / 12), kRate, kRate, 2, 50000);
            // Picks the channel that fades more slowly. As j counts the samples of both channels,
            // j / kRate reaches 2 at the end of the second: one channel falls to exp(-2), the
            // other to exp(-4).
            const size_t place = random() % 2;
            for (size_t j = 0; j < chord.size(); j++)
                chord[j] += int32_t(tone[j] * std::exp(-double(j) / kRate * (1 + double((j + place) % 2))));
        }
    }
    return chords;
}

// Writes the chords as a wave file and lets ffmpeg encode it in the format that the extension
// implies. Gives "" if that fails; the wave file is removed in either case.
std::string MakeFile(int seconds, const std::string& extension) {
    const std::string folder = std::filesystem::temp_directory_path();
    const std::string wave = folder + "/decode_bench.wav", path = folder + "/decode_bench" + extension;
    const LSoundWriterRef writer = CreatePcmFileWriter(wave, kRate, 2, 16);
    const std::vector<Samples> chords = MakeChords();
    // Each call writes one second; after 20 seconds the chords start again.
    for (int i = 0; i < seconds; i++) writer->Write(chords[size_t(i) % chords.size()].data(), kRate);
    writer->Finish();
    const bool isEncoded = std::system(("ffmpeg -v error -y -i " + wave + " -b:a 192k " + path).c_str()) == 0;
    std::filesystem::remove(wave);
    return isEncoded ? path : std::string();
}

void Decode(benchmark::State& state, const char* extension, const std::string& decoder) {
    constexpr int kSeconds = 300;
    const std::string path = MakeFile(kSeconds, extension);
    // Each side keeps its best round, which is the one least disturbed. The large start value
    // gives way to the first round that succeeds.
    double ours = 1e9, theirs = 1e9;
    Samples samples(kSoundBlock * 2);
    for (auto _ : state) {
        // The other decoder runs as a child process, so its time is counted apart from ours.
        // std::system waits for it, which makes its time available afterwards.
        const double before = OwnSeconds(), childrenBefore = SecondsOfChildren();
        const LSoundSource sound = OpenSoundFile(path);
        for (int64_t done = 0; done < sound->GetLength(); done += kSoundBlock) sound->Read(samples.data(), kSoundBlock);
        // Asked after reading, so a sound that failed on the way doesn't count as a fast one.
        if (sound->IsUsable()) ours = std::min(ours, OwnSeconds() - before);
        if (std::system((decoder + path + " > /dev/null").c_str()) == 0)
            theirs = std::min(theirs, SecondsOfChildren() - childrenBefore);
    }
    std::filesystem::remove(path);
    // Seconds of sound for each second of processor time: 300 seconds decoded in 0.5 give 600. A
    // ratio below 1 means that ours is faster.
    state.counters["times_real_time"] = kSeconds / ours;
    state.counters["theirs"] = kSeconds / theirs;
    state.counters["ratio"] = ours / theirs;
}
// The decoder's command ends where the path is to follow, hence the space.
BENCHMARK_CAPTURE(Decode, Mp3, ".mp3", "ffmpeg -v error -threads 1 -f s16le /dev/null -y -i ")->Iterations(5);
BENCHMARK_CAPTURE(Decode, Flac, ".flac", "flac -d -s -c ")->Iterations(5);

// Random seeks in an hour of sound.
void SeekInMp3(benchmark::State& state) {
    // One minute is encoded and its bytes are written 60 times in a row. MP3 is a sequence of
    // frames, so the copies play on as one hour, without encoding all of it.
    const std::string piece = MakeFile(60, ".mp3"), path = piece + ".mp3";
    LFile file;
    const std::string bytes = ReadWholeFile(piece).value_or("");
    if (file.Open(path, LFile::Write))
        for (int i = 0; i < 60; i++) file.WriteText(bytes);
    const LSoundSource sound = OpenSoundFile(path);
    std::mt19937 random(1);
    Samples samples(kSoundBlock * 2);
    for (auto _ : state) {
        // The maximum keeps the remainder from dividing by zero when the length is 0.
        sound->SetPosition(int64_t(random()) % std::max<int64_t>(sound->GetLength(), 1));
        // One frame is enough to make the source decode at the new position.
        sound->Read(samples.data(), 1);
    }
    std::filesystem::remove(piece);
    std::filesystem::remove(path);
}
BENCHMARK(SeekInMp3)->Unit(benchmark::kMillisecond);

}  // namespace
