/*
 * Measures parsing and writing XML with two kinds of text: a drawing with long attributes, nested
 * groups and text, and a flat list of small elements. The texts are built before the timed loops,
 * and speed is reported in bytes per second.
 */
#include <benchmark/benchmark.h>

#include "corelib/parsers/xml.h"
#include "corelib/text/format.h"

namespace {

// Like a drawing: groups of shapes with a few attributes, some text.
std::string drawing() {
    std::string text = "<svg>\n";
    for (int i = 0; i < 20000; ++i) {
        AppendFormat(text, "\t<g id=\"group%d\">\n\t\t<path fill=\"#ff8800\" stroke-width=\"%.2f\" d=\"", i, i / 7.0);
        for (int n = 0; n < 10; ++n) AppendFormat(text, "L %.2f %.2f ", i * 0.37, n * 1.21);
        text += "\"/>\n\t\t<text x=\"12\" y=\"40\">Подпись &amp; число</text>\n\t</g>\n";
    }
    return text + "</svg>\n";
}

// Like stored settings: nothing but small elements.
std::string settings() {
    std::string text = "<Section>\n";
    for (int i = 0; i < 50000; ++i) AppendFormat(text, "\t<Key%d value=\"%d\"/>\n", i, i);
    return text + "</Section>\n";
}

// Each pass starts with a new node, so the time includes freeing the parsed tree.
void parse(benchmark::State& state, const std::string& text) {
    for (auto _ : state) {
        LXmlNode document;
        document.ParseChildren(text);
        benchmark::DoNotOptimize(document);
    }
    state.SetBytesProcessed(state.iterations() * static_cast<int64_t>(text.size()));
}
// The text is built whenever the benchmark function is called, before its loop, and not when the
// benchmark is registered.
BENCHMARK_CAPTURE(parse, drawing, drawing())->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(parse, settings, settings())->Unit(benchmark::kMillisecond);

void write(benchmark::State& state) {
    LXmlNode document;
    const std::string text = drawing();
    document.ParseChildren(text);
    for (auto _ : state) benchmark::DoNotOptimize(document.WriteChildren());
    // Counts the bytes of the text that was parsed, so the speed can be set beside that of parse.
    state.SetBytesProcessed(state.iterations() * static_cast<int64_t>(text.size()));
}
BENCHMARK(write)->Unit(benchmark::kMillisecond);

}  // namespace
