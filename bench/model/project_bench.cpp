#include <benchmark/benchmark.h>

#include "model/project_io.h"
#include "model/shape_object.h"

namespace {

constexpr uint32_t kDocument = 25;
constexpr int kObjects = 1000, kParameters = 20;

// 1,000 shapes with 20 parameters that have two keys each: nine of their own, the others of an effect.
void fill(MVProject& project) {
    auto& scene = *project.compositions.emplace_back(std::make_unique<MVSourceComposition>("Сцена"));
    for (int i = 0; i < kObjects; ++i) {
        auto& shape = scene.AppendChild(std::make_unique<MVObjectShape>("Фигура"));
        shape.GetVertexPath().SetRectangle(0, 0, 1, 1);
        MVEffect& effect = shape.GetEffects().AppendChild(std::make_unique<MVEffect>(6));
        for (int own = 9; own < kParameters; ++own) effect.AppendChild(std::make_unique<MVNumberParameter>());
        for (MVAnimationBase* parameter : CollectParameters(shape)) {
            if (parameter->Type() == MVNodeType::VertexPath || parameter->Type() == MVNodeType::Gradient) continue;
            for (const double time : {0.0, 1234.5}) parameter->AddKeyAtTime(time);
        }
    }
}

size_t write(const MVProject& project, std::string* bytes = nullptr) {
    LChunkFile file(kDocument, 4);
    file.Reserve(12 << 20);
    MVModelWriter writer{file};
    WriteProjectRecord(writer, project);
    if (bytes) *bytes = file.Finish();
    return file.Finish().size();
}

void BM_WriteProject(benchmark::State& state) {
    MVProject project;
    fill(project);
    for (auto _ : state) benchmark::DoNotOptimize(write(project));
}
BENCHMARK(BM_WriteProject)->Unit(benchmark::kMillisecond);

void BM_ReadProject(benchmark::State& state) {
    MVProject project;
    fill(project);
    std::string bytes;
    write(project, &bytes);
    LChunkReader file;
    file.Open(std::move(bytes), kDocument);
    for (auto _ : state) {
        auto read = std::make_unique<MVProject>();
        MVModelReader reader;
        ReadProjectRecord(reader, file.Root(), *read);
        state.PauseTiming();
        read.reset();
        state.ResumeTiming();
    }
}
BENCHMARK(BM_ReadProject)->Unit(benchmark::kMillisecond);

void BM_CopyProject(benchmark::State& state) {
    MVProject project;
    fill(project);
    for (auto _ : state) benchmark::DoNotOptimize(project.MakePrivateCopy());
}
BENCHMARK(BM_CopyProject)->Unit(benchmark::kMillisecond);

}  // namespace
