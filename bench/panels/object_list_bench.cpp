// The object list of a large composition: it is made anew after each change of its objects.
#include <benchmark/benchmark.h>

#include "panels/objects/object_rows.h"

static void ListRowsOf5000Objects(benchmark::State& state) {
    MVSourceComposition scene("Сцена");
    MVObject* parent = nullptr;
    for (int i = 0; i < 5000; ++i) {
        auto& object = scene.AppendChild(std::make_unique<MVObjectNull>("Объект " + std::to_string(i)));
        if (i % 10 == 0) {
            parent = &object;
        } else {
            object.GetTransform().LinkParent(&parent->GetTransform());
        }
    }
    for (auto _ : state) benchmark::DoNotOptimize(ListObjectRows(scene));
}
BENCHMARK(ListRowsOf5000Objects)->Unit(benchmark::kMillisecond);
