/*
 * Measures how fast a long JSON text is parsed. The text, 20,000 entries with escaped quotes,
 * Cyrillic names, whole numbers and fractions, is built once before the timing, and each pass
 * parses it into a new value.
 */
#include <benchmark/benchmark.h>

#include "corelib/parsers/json.h"
#include "corelib/text/format.h"

namespace {

// A list of files as a cloud service sends it.
std::string fileList(int files) {
    std::string text = "{\"entries\": [";
    for (int i = 0; i < files; ++i) {
        // The comma goes before each entry except the first, so the list doesn't end with one.
        AppendFormat(
            text,
            "%s\n  {\".tag\": \"file\", \"name\": \"Отпуск %d.mp4\", \"path_display\": \"/Видео/2024/Отпуск %d.mp4\", "
            "\"id\": \"id:a4ayc_80_OEAAAAAAAAA%d\", \"size\": %d, \"is_downloadable\": true, "
            "\"note\": \"a \\\"quoted\\\" word\", \"ratio\": %f}",
            i ? "," : "", i, i, i, i * 977, i / 7.0);
    }
    return text + "]}";
}

void parseFileList(benchmark::State& state) {
    const std::string text = fileList(20000);
    LPlainTaskContext task;
    for (auto _ : state) {
        LJsonValue value;
        if (value.Parse(task, text) != LResult::Done) state.SkipWithError("can't be read");
    }
    // All passes together, which lets the report show bytes per second.
    state.SetBytesProcessed(static_cast<int64_t>(state.iterations() * text.size()));
}
BENCHMARK(parseFileList)->Unit(benchmark::kMillisecond);

}  // namespace
