/*
 * Times the drawing of one wave of 1000 Bézier curves twice, once through the L path builder and
 * painter and once through the platform's path and painter. One template feeds both sides, so they
 * get the same points, and Compare receives each side as a closure. Both sides paint on the same
 * image. A second benchmark times a small rectangle fill alone.
 */
#include <cmath>

#include <benchmark/benchmark.h>

#include "bench/imaging/compare.h"
#include "paint/image_painter.h"

namespace {

constexpr int kCurves = 1000, kSide = 1000;

template <class Path, class Curve>
void wave(Path& path, Curve curve) {
    path.moveTo({0, kSide / 2});
    for (int i = 0; i < kCurves; ++i) {
        // The step is 1000 / 1000 = 1 pixel for each curve; the cast keeps the division from
        // truncating if the constants change. y stays between 200 and 800, so the wave lies inside
        // the image.
        const double x = i * (static_cast<double>(kSide) / kCurves), y = kSide / 2 + 300 * std::sin(i * 0.7);
        curve({x, y - 40}, {x + 1, y + 40}, {x + 1, y});
    }
}

// Builds and fills a path, compared with the platform's own calls.
void pathBesideNative(benchmark::State& state) {
    // Gives the builder the lower-case name that wave calls. The curve calls differ in name too,
    // but they are passed in as closures.
    struct Builder : LPathBuilder {
        void moveTo(platform::Point p) { MoveTo(p); }
    };
    LImageBuffer image(PixelBGRA32, kSide, kSide, LAlpha::Premultiplied);
    LImagePainter painter(image);
    Compare(
        state,
        [&] {
            Builder path;
            wave(path, [&](platform::Point a, platform::Point b, platform::Point c) { path.CurveTo(a, b, c); });
            painter->FillPath(SolidBrush({0, 0, 0}), path);
        },
        [&] {
            platform::Path path;
            wave(path, [&](platform::Point a, platform::Point b, platform::Point c) { path.curveTo(a, b, c); });
            painter->Native().fill(path, false, platform::Brush::solid({0, 0, 0, 1}));
        });
}

void solidRectangle(benchmark::State& state) {
    LImageBuffer image(PixelBGRA32, 64, 64, LAlpha::Premultiplied);
    LImagePainter painter(image);
    for (auto _ : state) painter->FillRect(LGuiColorAlpha(1, 2, 3), 3, 3, 8, 8);
}

}  // namespace

BENCHMARK(pathBesideNative)->UseManualTime()->Iterations(100);
BENCHMARK(solidRectangle);
