/*
 * Measures writing, reading and copying a project filled by MakeLarge. write() serves two
 * purposes: it is the work that BM_WriteProject times, and it makes the bytes that BM_ReadProject
 * reads. The project is built before each loop and isn't timed.
 */
#include <benchmark/benchmark.h>

#include "bench/model/large_project.h"
#include "model/io/project_io.h"

namespace {

// The reader is opened with the same number that the file was written with.
constexpr uint32_t kDocument = 25;

// Returns the size, which gives the benchmark a result to keep. With `bytes` the caller also gets
// the content.
size_t write(const MVProject& project, std::string* bytes = nullptr) {
    LChunkFile file(kDocument, 4);
    // Reserves 12 MiB at the start, so that growing the buffer disturbs the measurement less.
    file.Reserve(12 << 20);
    MVModelWriter writer{file};
    WriteProjectRecord(writer, project);
    if (bytes) *bytes = file.Finish();
    return file.Finish().size();
}

void BM_WriteProject(benchmark::State& state) {
    MVProject project;
    MakeLarge(project);
    for (auto _ : state) benchmark::DoNotOptimize(write(project));
}
BENCHMARK(BM_WriteProject)->Unit(benchmark::kMillisecond);

void BM_ReadProject(benchmark::State& state) {
    MVProject project;
    MakeLarge(project);
    std::string bytes;
    write(project, &bytes);
    LChunkReader file;
    // Opened once, outside the loop, so the benchmark measures building the project from records
    // and not the opening.
    file.Open(std::move(bytes), kDocument);
    for (auto _ : state) {
        auto read = std::make_unique<MVProject>();
        MVModelReader reader;
        ReadProjectRecord(reader, file.Root(), *read);
        // Freeing the project isn't part of reading, so the clock stands still meanwhile.
        state.PauseTiming();
        read.reset();
        state.ResumeTiming();
    }
}
BENCHMARK(BM_ReadProject)->Unit(benchmark::kMillisecond);

void BM_CopyProject(benchmark::State& state) {
    MVProject project;
    MakeLarge(project);
    for (auto _ : state) benchmark::DoNotOptimize(project.MakePrivateCopy());
}
BENCHMARK(BM_CopyProject)->Unit(benchmark::kMillisecond);

}  // namespace
