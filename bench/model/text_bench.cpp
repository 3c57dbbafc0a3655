// From a letter typed into a text of 17,000 letters to its new outline.
#include <benchmark/benchmark.h>

#include "corelib/os/memory.h"
#include "model/text_object.h"
#include "platform/loop.h"

static void BM_TypeInLongText(benchmark::State& state) {
    ShareFreedMemory();  // as in the program
    const platform::App app("model_bench");
    MVObjectText text("Текст");
    MVString typed;
    for (int line = 0; line < 220; ++line) {
        typed.AppendText("Съешь же ещё этих мягких французских булок да выпей чаю, не спеша, на веранде.\n");
    }
    text.GetText().constant = typed;
    text.LayoutAtTime(0);
    for (auto _ : state) {
        typed.AppendText("я");
        text.GetText().constant = typed;
        benchmark::DoNotOptimize(text.LayoutAtTime(0));
    }
}
BENCHMARK(BM_TypeInLongText)->Iterations(50)->Unit(benchmark::kMillisecond);
