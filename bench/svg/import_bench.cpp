/*
 * Measures how the time to import an SVG drawing grows with its number of paths. WriteDrawing puts
 * a drawing with that many paths into the temporary directory, and BM_ImportPaths imports it into
 * a new list in each iteration and removes the file at the end. The runs with 100, 1,000 and
 * 10,000 paths are then fitted to a straight line.
 */
#include <filesystem>
#include <fstream>

#include <benchmark/benchmark.h>

#include "svg/import.h"

namespace {

std::string WriteDrawing(int64_t paths) {
    const std::string path = std::filesystem::temp_directory_path() / "morvane_import_bench.svg";
    std::ofstream file(path);
    file << R"(<svg xmlns="http://www.w3.org/2000/svg" width="1920" height="1080">)";
    for (int64_t i = 0; i < paths; ++i) {
        // The index varies colour and place: path 7 is #78c at 7 7, and path 2000 is #08c at 100
        // 940, so each path starts inside the drawing.
        file << "<path fill='#" << i % 10 << "8c' d='M" << i % 1900 << ' ' << i % 1060
             << "c20 0 40 20 40 40s-20 40-40 40-40-20-40-40z'/>";
    }
    file << "</svg>";
    return path;
}

void BM_ImportPaths(benchmark::State& state) {
    const std::string path = WriteDrawing(state.range(0));
    const MVSourceComposition composition("", {16, 9}, 1000);
    LPlainTaskContext task;
    for (auto _ : state) {
        std::vector<std::unique_ptr<MVObject>> objects;
        if (ImportSvgDrawing(task, path, composition, objects) != LResult::Done) state.SkipWithError("not imported");
    }
    state.SetComplexityN(state.range(0));
    std::filesystem::remove(path);
}
BENCHMARK(BM_ImportPaths)
    ->RangeMultiplier(10)
    ->Range(100, 10'000)
    ->Complexity(benchmark::oN)
    ->Unit(benchmark::kMillisecond);

}  // namespace
