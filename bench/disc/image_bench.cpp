// Writes images of data discs, compared with copying the same files. Both end when the disk has the bytes.
#include <cstdlib>
#include <filesystem>

#include <benchmark/benchmark.h>
#include <sys/resource.h>

#include "corelib/files/file.h"
#include "disc/burner/burn_job.h"

namespace {

constexpr int kFiles = 4, kRounds = 3;
constexpr size_t kPart = 16 << 20, kParts = 64;  // each file has 1 GB

// Deletes the files when the program ends.
class Videos {
public:
    Videos() {
        std::filesystem::create_directories(folder / "videos");
        std::string part(kPart, '\0');
        // Fills the part with changing bytes instead of zeros; at i = 100 the byte is 10000 >> 7 =
        // 78.
        for (size_t i = 0; i < kPart; ++i) part[i] = static_cast<char>(i * i >> 7);
        for (int i = 0; i < kFiles; ++i) {
            LFile file;
            bool isWritten = file.Open(folder / "videos" / std::to_string(i), LFile::Write);
            // After the first failure, && skips the remaining writes, and the program ends below
            // with code 1.
            for (size_t j = 0; j < kParts; ++j) isWritten = isWritten && file.WriteBytes(part.data(), kPart);
            if (!isWritten) std::exit(1);
        }
    }
    ~Videos() { std::filesystem::remove_all(folder); }

    // Though declared last, it is initialised before the constructor's body runs, which already
    // uses it.
    const std::filesystem::path folder = std::filesystem::temp_directory_path() / "image_bench";
};

// The files are written at the first call and shared by both benchmarks. Each makes that call
// before its timed loop, so writing 4 GB isn't measured.
const Videos& GetVideos() {
    static const Videos videos;
    return videos;
}

// Includes the processor time of other programs that were started and have ended.
double GetProcessorSeconds() {
    double seconds = 0;
    // Image works in this process, but Copy works in programs started by a shell, so both kinds of
    // usage are needed to compare them.
    for (const int who : {RUSAGE_SELF, RUSAGE_CHILDREN}) {
        rusage usage;
        getrusage(who, &usage);
        for (const timeval& time : {usage.ru_utime, usage.ru_stime})
            seconds += static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_usec) / 1e6;
    }
    return seconds;
}

void MakeCopy(benchmark::State& state) {
    const std::string folder = GetVideos().folder;
    // --reflink=never makes cp write the data even where the file system could share blocks. The
    // copy is deleted at the end, so the next round finds no folder of that name.
    const std::string command = "cp -r --reflink=never " + folder + "/videos " + folder + "/copy && sync " + folder +
                                "/copy/* && rm -r " + folder + "/copy";
    if (std::system(command.c_str()) != 0) state.SkipWithError("no copy");
}

void Image(benchmark::State& state) {
    const std::filesystem::path& folder = GetVideos().folder;
    LDiscCompilation disc("Videos");
    for (int i = 0; i < kFiles; ++i) disc.Root().AddFile(folder / "videos" / std::to_string(i));
    const double start = GetProcessorSeconds();
    for (auto _ : state) {
        LPlainTaskContext task;
        LDiscBurnJob job(disc, LDiscType::JolietDvd, folder / "videos.iso");
        if (job.Run(task) != LResult::Done) state.SkipWithError(job.GetErrorText().c_str());
        std::filesystem::remove(folder / "videos.iso");
    }
    // The loop runs exactly kRounds times because of Iterations(kRounds) below, so this is the
    // time of one round.
    state.counters["processor"] = (GetProcessorSeconds() - start) / kRounds;
    rusage usage;
    getrusage(RUSAGE_SELF, &usage);
    // Linux gives ru_maxrss in kilobytes. It is the peak since the process started, not just since
    // this loop.
    state.counters["MB"] = static_cast<double>(usage.ru_maxrss) / 1024;
}

void Copy(benchmark::State& state) {
    MakeCopy(state);  // a first copy, since a virtual machine is slow while it gets its memory
    const double start = GetProcessorSeconds();
    for (auto _ : state) MakeCopy(state);
    state.counters["processor"] = (GetProcessorSeconds() - start) / kRounds;
}

}  // namespace

BENCHMARK(Copy)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(kRounds);
BENCHMARK(Image)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(kRounds);
