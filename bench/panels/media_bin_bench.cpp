// The media bin with 200 photos of 12 megapixels. Run it with QT_QPA_PLATFORM=offscreen. It should appear at once, load
// the photos without blocking the window, and read none of them again after undo.
#include <algorithm>
#include <chrono>
#include <filesystem>
#include <functional>

#include <benchmark/benchmark.h>

#include "bench/event_loop.h"
#include "editor/edit.h"
#include "gui/windows/window.h"
#include "imagecodecs/codecs.h"
#include "imaging/files/image_file.h"
#include "panels/media/media_bin.h"

namespace {

constexpr int kPhotos = 200;
constexpr platform::Rect kArea{0, 0, 400, 900};

std::vector<std::string> MakePhotos() {
    RegisterImageCodecs();
    const auto folder = std::filesystem::temp_directory_path() / "media_bin_bench";
    std::filesystem::create_directories(folder);
    // x ^ y stays below 4096, because both are, so the pattern touches only the low 12 bits of a
    // pixel. 0xFF000000 makes each pixel opaque.
    LImageBuffer photo(PixelBGRA32, 4000, 3000);
    for (int y = 0; y < photo.GetHeight(); ++y) {
        for (int x = 0; x < photo.GetWidth(); ++x)
            photo.Row<uint32_t>(y)[x] = 0xFF000000u | static_cast<uint32_t>(x ^ y);
    }
    std::vector<std::string> paths;
    for (int i = 0; i < kPhotos; ++i) paths.push_back(folder / (std::to_string(i) + ".jpg"));
    // Only the first photo is encoded. The others are copies of the file, which is much cheaper,
    // and the bin still gets 200 different paths. Copies left by an earlier run are overwritten.
    if (!SaveImageFile(photo, paths[0])) std::abort();
    for (int i = 1; i < kPhotos; ++i) {
        std::filesystem::copy_file(paths[0], paths[static_cast<size_t>(i)],
                                   std::filesystem::copy_options::overwrite_existing);
    }
    return paths;
}

struct Bin {
    Bin() {
        // Static, so the files are made once for the process, when the first Bin is built, and
        // later ones reuse the list.
        static const std::vector<std::string> photos = MakePhotos();
        session.CreateProject();
        window.CreateNativeWindow({kArea.w, kArea.h}, platform::Window::Titled);
        bin.CreateAndFit(window);
        window.ShowWindow(true);
        // Handles the events of the new window before the photos are added. What is left for the
        // benchmark to handle then comes from AddFiles.
        HandleEvents();
        bin.AddFiles(photos);
    }
    ~Bin() {
        // The bin was fitted into the window, so it goes first.
        bin.DestroyWindow();
        window.DestroyWindow();
    }

    // Members are built in this order and destroyed in reverse: app is there before the window and
    // outlives it, and session exists before bin takes it.
    const platform::App app{"media_bin_bench"};
    MVEditorSession session;
    LWindow window;
    MVMediaBin bin{session};
};

double Milliseconds(const std::function<void()>& action) {
    const auto begin = std::chrono::steady_clock::now();
    action();
    return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - begin).count();
}

void ShowPhotos(benchmark::State& state) {
    for (auto _ : state) {
        Bin test;
        // Only this time counts, since the benchmark uses manual time. Building and destroying the
        // Bin in each pass is left out. SetIterationTime takes seconds, hence the division.
        state.SetIterationTime(Milliseconds(HandleEvents) / 1000);
    }
}

// One pass of the event loop while photos are being read.
void FillIn(benchmark::State& state) {
    Bin test;
    HandleEvents();
    double longest = 0;
    for (auto _ : state) {
        const double pass = Milliseconds([] { platform::runOnce(0.01); });
        // The mean of 500 passes would hide a single stall, so the longest pass is kept as well,
        // in milliseconds.
        longest = std::max(longest, pass);
        state.SetIterationTime(pass / 1000);
    }
    state.counters["longest_ms"] = longest;
}

void Undo(benchmark::State& state) {
    Bin test;
    HandleEvents();
    for (auto _ : state) {
        // The edit and the events it causes are not timed. MVEdit is a temporary that is gone at
        // its semicolon, before HandleEvents runs, so the edit is over by then. The measured part
        // is Undo with the events that follow it.
        state.PauseTiming();
        { MVEdit(test.session, "Назвать").ChangeComposition().name += "!"; }
        HandleEvents();
        state.ResumeTiming();
        test.session.Undo();
        HandleEvents();
    }
}

BENCHMARK(ShowPhotos)->UseManualTime()->Unit(benchmark::kMillisecond)->Iterations(3);
BENCHMARK(FillIn)->UseManualTime()->Unit(benchmark::kMillisecond)->Iterations(500);
BENCHMARK(Undo)->UseRealTime()->Unit(benchmark::kMillisecond)->Iterations(10);

}  // namespace
