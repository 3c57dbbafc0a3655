// Paints the character wizard's figure at the size of its preview, as every step of a slider does.
#include <benchmark/benchmark.h>

#include "canvas/character/character_view.h"
#include "paint/image_painter.h"
#include "platform/loop.h"

namespace {

void slide(benchmark::State& state) {
    const platform::App app("character_bench");
    LImageBuffer screen(PixelBGRA32, 700, 1020, LAlpha::Premultiplied);
    LImagePainter painter(screen);
    LCharacter character;
    int step = 0;
    for (auto _ : state) {
        character.Set(LProportion::BodyHeight, 1 + (++step % 100 - 50) / 800.0);
        PaintCharacter(painter.Context(), character, LCharacterClip::Figure, {0, 0, 700, 1020});
    }
}
BENCHMARK(slide)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace
