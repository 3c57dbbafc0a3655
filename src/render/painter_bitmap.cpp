#include <algorithm>
#include <atomic>
#include <deque>
#include <ranges>

#include "corelib/threads/parallel.h"
#include "imaging/core/pixel_view.h"
#include "render/painter.h"

namespace {

platform::Rect RectOf(const LRectangle& r) {
    return {static_cast<double>(r.left), static_cast<double>(r.top), static_cast<double>(r.Width()),
            static_cast<double>(r.Height())};
}

// Tiles, each painted by one thread. Their size keeps the pixels in the processor's cache, and most small shapes within
// one tile. If there are only a few steps, tiles are as wide as the area: each tile goes through the whole outline of a
// large shape, and long rows are painted faster.
class Tiles {
public:
    Tiles(const LRectangle& area, size_t steps)
        : area_(area), columns_(steps < kFewSteps ? 1 : std::max(1, area.Width() / kWidth)) {
        const int forAll =
            area.Height() * columns_ / (ParallelThreads() * 4);  // so that no thread waits long for the last tile
        height_ = std::clamp(forAll, kLowest, kHighest);
    }
    int Count() const { return columns_ * ((area_.Height() + height_ - 1) / height_); }
    LRectangle operator[](int index) const {
        const int column = index % columns_, top = area_.top + index / columns_ * height_;
        const auto side = [&](int i) { return area_.left + area_.Width() * i / columns_; };
        return {side(column), top, side(column + 1), std::min(top + height_, area_.bottom)};
    }

private:
    static constexpr int kWidth = 480, kLowest = 32, kHighest = 136;
    static constexpr size_t kFewSteps = 32;

    LRectangle area_;
    int columns_, height_ = 0;
};

// The nested layers of one thread. Their memory is kept for the next frame, since getting new pages from the system
// takes longer than painting most layers.
class Layers {
public:
    static Layers& OfThisThread() {
        static thread_local Layers instance;
        return instance;
    }

    // Calls `paint(layer)` with a transparent image of that size. False: out of memory.
    template <class Paint>
    bool WithLayer(LSize size, Paint paint) {
        const size_t depth = depth_++;
        if (depth == kept_.size()) kept_.emplace_back();
        LImageBuffer& memory = kept_[depth];
        const int width = std::max(size.width, memory.GetWidth()), height = std::max(size.height, memory.GetHeight());
        const bool isThere = memory.Create(LImageFormat(PixelBGRA32, width, height, LAlpha::Premultiplied));
        if (isThere) {
            LImageBuffer layer = memory.Part({0, 0, size.width, size.height});
            layer.Erase();
            paint(layer);
        }
        depth_ = depth;
        if (kept_.size() > kMostKept) kept_.pop_back();
        return isThere;
    }

private:
    static constexpr size_t kMostKept = 8;

    std::deque<LImageBuffer> kept_;
    size_t depth_ = 0;
};

// An area of the drawing, painted by one thread.
class Surface {
public:
    // `isBlank`: all pixels are transparent.
    Surface(LImageBuffer& pixels, const LRectangle& area, bool isBlank)
        : pixels_(pixels),
          area_(area),
          isBlank_(isBlank),
          painter_(ViewPixels(pixels), {static_cast<double>(area.left), static_cast<double>(area.top)}) {}

    void Paint(MVDrawing::Steps steps) {
        for (const auto& step : steps) {
            if (!step.bounds.Intersected(area_).IsEmpty()) Paint(step);
        }
    }
    void Paint(const MVDrawing::Step& step) {
        std::visit([&](const auto& what) { Paint(step, what); }, step.what);
        isBlank_ = false;
    }
    bool HasFailed() const { return hasFailed_; }  // out of memory

private:
    void Paint(const MVDrawing::Step& step, const MVDrawing::FillRef& fill) {
        painter_.setTransform(step.place);
        painter_.fill(fill->path, fill->winding, fill->brush);
    }

    void Paint(const MVDrawing::Step& step, const MVDrawing::Image& image) {
        painter_.setTransform(step.place);
        painter_.setSmooth(image.smooth);
        const platform::PixelView view = ViewPixels(*image.pixels);
        painter_.draw(view, {0, 0, static_cast<double>(view.width), static_cast<double>(view.height)}, image.opacity);
    }

    void Paint(const MVDrawing::Step& step, const std::unique_ptr<MVDrawing::Group>& what) {
        const MVDrawing::Group& group = *what;
        painter_.save();
        painter_.setTransform(step.place);
        // Clips make painting slower, and most tiles lie completely inside.
        if (!group.inside.empty() && CoveredPixels(step.place, group.inside).Intersected(area_) != area_) {
            painter_.clip(group.inside);
            isBlank_ = false;
        }
        if (!group.outside.empty()) {
            painter_.clipOut(group.outside);
            isBlank_ = false;
        }
        const double outer = std::exchange(opacity_, opacity_ * group.opacity);
        painter_.setAlpha(opacity_);
        const bool needsNoLayer = isBlank_ && group.mode == LBlendMode::Normal && opacity_ >= 1;
        if (group.isLayer && !needsNoLayer) {
            PaintLayer(step.bounds.Intersected(area_), group);
        } else {
            Paint(group.content->GetSteps());
        }
        opacity_ = outer;
        painter_.restore();
    }

    void Paint(const MVDrawing::Step&, const MVDrawing::Later&) {}

    void PaintLayer(const LRectangle& area, const MVDrawing::Group& group) {
        const auto paint = [&](LImageBuffer& layer) {
            Surface content(layer, area, true);
            content.Paint(group.content->GetSteps());
            hasFailed_ |= content.HasFailed();
            if (group.mode == LBlendMode::Normal) {
                painter_.setTransform({});
                painter_.setSmooth(true);
                painter_.draw(ViewPixels(layer), RectOf(area));
            } else {
                LImageBuffer below = pixels_.Part(area.Moved(-area_.left, -area_.top));
                (void)BlendImages(group.mode, below, layer, {area.left, area.top});
            }
        };
        if (!Layers::OfThisThread().WithLayer({area.Width(), area.Height()}, paint)) hasFailed_ = true;
    }

    LImageBuffer& pixels_;
    const LRectangle area_;
    bool isBlank_;        // nothing is painted yet, and nothing clips it
    double opacity_ = 1;  // of all groups around the step that is being painted
    platform::Painter painter_;
    bool hasFailed_ = false;
};

}  // namespace

bool MVPainterBitmap::Paint(const MVDrawing& drawing, LImageBuffer& target) {
    return PaintSteps(drawing.GetSteps(), drawing.GetArea(), target);
}

bool MVPainterBitmap::PaintSteps(MVDrawing::Steps steps, const LRectangle& area, LImageBuffer& target) {
    if (!target.Create(LImageFormat(PixelBGRA32, area.Width(), area.Height(), LAlpha::Premultiplied))) return false;
    // Each tile compares its area with the bounds of all steps, which are stored in one array.
    std::vector<LRectangle> bounds;
    std::vector<size_t> hiding;
    bounds.reserve(steps.size());
    for (const MVDrawing::Step& step : steps) {
        if (!step.hidden.IsEmpty()) hiding.push_back(bounds.size());
        bounds.push_back(step.bounds);
    }
    const Tiles tiles(area, steps.size());
    std::atomic<bool> failed = false;
    const auto paint = [&](const LRectangle& tile) {
        LImageBuffer pixels = target.Part(tile.Moved(-area.left, -area.top));
        const auto lowest =
            std::ranges::find_if(hiding | std::views::reverse, [&](size_t i) { return steps[i].Hides(tile); });
        const bool isHidden = lowest != hiding.rend();
        if (!isHidden) pixels.Erase();
        Surface surface(pixels, tile, !isHidden);
        for (size_t i = isHidden ? *lowest : 0; i < steps.size(); ++i) {
            if (!bounds[i].Intersected(tile).IsEmpty()) surface.Paint(steps[i]);
        }
        if (surface.HasFailed()) failed = true;
    };
    ParallelRows(
        tiles.Count(),
        [&](int first, int last) {
            for (int i = first; i < last; ++i) paint(tiles[i]);
        },
        1);
    return !failed;
}
