// Paints images of 1920 x 1080, compared with Qt alone, and with a single thread.
// Run it with QT_QPA_PLATFORM=offscreen.
#include <QImage>
#include <QPainter>
#include <QPainterPath>
#include <vector>

#include "bench/imaging/compare.h"
#include "corelib/threads/parallel.h"
#include "platform/loop.h"
#include "platform/paint.h"
#include "platform/text.h"

using namespace platform;

namespace {

constexpr int kWidth = 1920, kHeight = 1080;

struct Target {
    std::vector<uint32_t> pixels = std::vector<uint32_t>(kWidth * kHeight);

    // A view of the rows from first up to, but not including, last. It shares the memory of pixels
    // and copies nothing, so Target must outlive it. Bands that don't overlap can be painted by
    // several threads without a lock.
    PixelView rows(int first, int last) {
        return {reinterpret_cast<uint8_t*>(pixels.data() + first * kWidth), kWidth, last - first, kWidth * 4};
    }
};

void gradientPathBesideQt(benchmark::State& state) {
    Target target;
    Painter painter(target.rows(0, kHeight));
    Path path;
    path.addEllipse({0, 0, kWidth, kHeight});
    Brush brush{.kind = Brush::Linear, .stops = {{0, {1, 0, 0, 1}}, {1, {0, 0, 1, 1}}}, .to = {kWidth, kHeight}};

    QImage image(kWidth, kHeight, QImage::Format_ARGB32_Premultiplied);
    // QImage leaves its memory uninitialized, while the vector in Target starts as zeros. Clearing
    // it gives both sides the same start.
    image.fill(0);
    QPainter native(&image);
    // Qt draws hard edges unless this hint is set.
    native.setRenderHint(QPainter::Antialiasing);
    QPainterPath nativePath;
    nativePath.addEllipse(0, 0, kWidth, kHeight);
    QLinearGradient gradient(0, 0, kWidth, kHeight);
    gradient.setColorAt(0, Qt::red);
    gradient.setColorAt(1, Qt::blue);
    // Paths, gradients and painters are made once, above, so only the fill is compared.
    Compare(
        state, [&] { painter.fill(path, true, brush); }, [&] { native.fillPath(nativePath, gradient); });
}

// Paints 20 large half transparent shapes on all threads, compared with one thread.
void shapesInBands(benchmark::State& state) {
    struct Shape {
        Path path;
        Brush brush;
    };
    std::vector<Shape> shapes(20);
    for (int i = 0; i < 20; ++i) {
        const auto part = static_cast<float>(i) / 20;
        // Each ellipse is 1300 x 900 and lies 37 to the right of and 17 below the one before, so
        // they overlap heavily and most pixels are blended many times.
        shapes[i].path.addEllipse({-100 + i * 37.0, -80 + i * 17.0, 1300, 900});
        Brush& brush = shapes[i].brush;
        brush.stops = {{0, {part, 0.5f, 1, 0.5f}}, {1, {1, part, 0.2f, 0.5f}}};
        // With argument 0 all gradients are linear. With 1 the shapes with an odd number are
        // radial, ten of the 20.
        brush.kind = i % 2 && state.range(0) ? Brush::Radial : Brush::Linear;
        // The centre of the ellipse: -100 + 1300 / 2 = 550 and -80 + 900 / 2 = 370, moved along
        // with the shape. The radii 650 and 450 below are half its size, so the gradient ends at
        // its edge.
        brush.from = brush.kind == Brush::Radial ? Point{550 + i * 37.0, 370 + i * 17.0} : Point{};
        brush.to = {kWidth, kHeight - 50.0 * i};
        brush.rx = 650;
        brush.ry = 450;
    }
    Target target;
    const auto paint = [&](int first, int last) {
        // The shapes have coordinates of the whole image. The second argument tells the painter
        // where its band begins, so that row 540 of the image is the first row of a band that
        // starts there. Each call has its own painter, and the shapes are only read.
        Painter painter(target.rows(first, last), {0, static_cast<double>(first)});
        // Half transparent colours depend on the order, so each band paints the shapes in the same
        // one.
        for (const Shape& shape : shapes) painter.fill(shape.path, true, shape.brush);
    };
    Compare(
        state, [&] { ParallelRows(kHeight, paint); }, [&] { paint(0, kHeight); });
}

void textFromCache(benchmark::State& state) {
    const App app("bench");
    // The same text in each pass, so a layout made before can be used again.
    for (auto _ : state) benchmark::DoNotOptimize(TextLayout("Свойства композиции").used());
}

void textLaidOutAfresh(benchmark::State& state) {
    const App app("bench");
    int i = 0;
    // The number makes the text new in each pass, so no earlier layout fits. Building the string
    // is part of the time.
    for (auto _ : state) benchmark::DoNotOptimize(TextLayout("Свойства " + std::to_string(++i)).used());
}

BENCHMARK(gradientPathBesideQt)->UseManualTime()->Iterations(100);
BENCHMARK(shapesInBands)->Arg(0)->Arg(1)->UseManualTime()->Iterations(60);
BENCHMARK(textFromCache);
BENCHMARK(textLaidOutAfresh);

}  // namespace
