// Dragging in the colour picker repaints its field and its strip at every step: 60 times a second, on a fine screen.
#include <benchmark/benchmark.h>

#include "editor_dialogs/color/color_field.h"
#include "paint/image_painter.h"

namespace {

constexpr int kWidth = 960, kHeight = 550, kStripWidth = 48;

void dragInField(benchmark::State& state) {
    const auto strip = static_cast<LColorChannel>(state.range(0));
    LImageBuffer image(PixelBGRA32, kWidth + kStripWidth, kHeight, LAlpha::Premultiplied);
    LImagePainter painter(image);
    LAdjustedColor color(LGuiColor{224, 122, 95});
    int step = 0;
    for (auto _ : state) {
        color.SetChannel(GetColorAxes(strip).across, ++step % 100);
        PaintColorField(painter.Context(), color, strip, {0, 0, kWidth, kHeight});
        PaintColorStrip(painter.Context(), color, strip, {kWidth, 0, kStripWidth, kHeight});
    }
}
BENCHMARK(dragInField)->DenseRange(0, 5)->Unit(benchmark::kMillisecond);

}  // namespace
