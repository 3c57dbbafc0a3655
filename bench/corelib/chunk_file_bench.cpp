/*
 * Compares writing and reading a tree of chunks with writing the same bytes through plain stdio.
 * writeTree makes the tree for all three benchmarks: 100,000 numbers in groups of ten. The two
 * writers include opening the file in their time, while the reader works from memory.
 */
#include <cstdio>
#include <string>

#include <benchmark/benchmark.h>
#include <unistd.h>

#include "corelib/files/chunk_file.h"
#include "corelib/files/file.h"

namespace {

constexpr int kValues = 100'000;
constexpr size_t kChunkBytes = 16;  // a header and a number

// The process number keeps two runs at the same time from writing to one file.
std::string path() { return "/tmp/morvane-bench-" + std::to_string(getpid()); }

// The result refers to the text inside `file`, so it is valid only as long as `file` lives; tree()
// returns a copy for that reason.
const std::string& writeTree(LChunkFile& file) {
    // 100,000 * 16 * 5 / 4 = 2,000,000 bytes: the numbers take 1,600,000, and the rest is room for
    // the 10,000 groups.
    file.Reserve(kValues * kChunkBytes * 5 / 4);
    for (int i = 0; i < kValues; ++i) {
        // Opens a group at 0, 10, 20 and closes it at 9, 19, 29. kValues must be a multiple of
        // ten, or the last group stays open.
        if (i % 10 == 0) file.BeginChunk(1);
        file.WriteInt32(2, i);
        if (i % 10 == 9) file.CloseChunk();
    }
    return file.Finish();
}

std::string tree() {
    LChunkFile file(25, 4);
    return writeTree(file);
}

// Writes the same bytes without chunks, for comparison.
void plainBufferedWrite(benchmark::State& state) {
    const std::string bytes = tree();
    for (auto _ : state) {
        FILE* file = fopen(path().c_str(), "wb");
        for (size_t at = 0; at < bytes.size(); at += kChunkBytes) {
            fwrite(bytes.data() + at, 1, std::min(kChunkBytes, bytes.size() - at), file);
        }
        fclose(file);
    }
    remove(path().c_str());
}
BENCHMARK(plainBufferedWrite)->Unit(benchmark::kMicrosecond);

void chunkTreeWrite(benchmark::State& state) {
    for (auto _ : state) {
        LChunkFile chunks(25, 4);
        LFile file;
        file.Open(path(), LFile::Write);
        benchmark::DoNotOptimize(file.WriteText(writeTree(chunks)));
    }
    remove(path().c_str());
}
BENCHMARK(chunkTreeWrite)->Unit(benchmark::kMicrosecond);

void chunkTreeRead(benchmark::State& state) {
    const std::string bytes = tree();
    for (auto _ : state) {
        LChunkReader reader;
        reader.Open(bytes, 25);
        // The sum is 4,999,950,000, too large for 32 bits.
        int64_t sum = 0;
        for (const LChunk& group : reader.Root()) {
            for (const LChunk& value : group) sum += value.Integer();
        }
        benchmark::DoNotOptimize(sum);
    }
}
BENCHMARK(chunkTreeRead)->Unit(benchmark::kMicrosecond);

}  // namespace
