#include <atomic>

#include "corelib/threads/parallel.h"
#include "imaging/core/pixel_view.h"
#include "render/painter.h"

namespace {

platform::Rect RectOf(const LRectangle& r) {
    return {static_cast<double>(r.left), static_cast<double>(r.top), static_cast<double>(r.Width()),
            static_cast<double>(r.Height())};
}

// Memory for the layers of one thread. Most frames that have any have many, one after the other.
class Layers {
public:
    LImageBuffer Take(const LRectangle& area) {  // transparent; without pixels when there is no memory
        LImageBuffer layer;
        if (!free_.empty()) {
            layer = std::move(free_.back());
            free_.pop_back();
        }
        if (layer.Create(LImageFormat(PixelBGRA32, area.Width(), area.Height(), LAlpha::Premultiplied))) {
            layer.Erase();
        } else {
            hasFailed = true;
        }
        return layer;
    }
    void Return(LImageBuffer layer) { free_.push_back(std::move(layer)); }

    bool hasFailed = false;

private:
    std::vector<LImageBuffer> free_;
};

// Some of the drawing's pixels, painted by one thread.
class Surface {
public:
    Surface(LImageBuffer& pixels, const LRectangle& area, Layers& layers)
        : pixels_(pixels),
          area_(area),
          layers_(layers),
          painter_(ViewPixels(pixels), {static_cast<double>(area.left), static_cast<double>(area.top)}) {}

    void Paint(std::span<const MVDrawing::Step> steps) {
        for (const MVDrawing::Step& step : steps) {
            if (step.bounds.Intersected(area_).IsEmpty()) continue;
            std::visit([&](const auto& what) { Paint(step, what); }, step.what);
        }
    }

private:
    void Paint(const MVDrawing::Step& step, const MVDrawing::Fill& fill) {
        painter_.setTransform(step.place.ToAffine());
        painter_.fill(fill.path, fill.winding, fill.brush);
    }

    void Paint(const MVDrawing::Step& step, const MVDrawing::Picture& picture) {
        painter_.setTransform(step.place.ToAffine());
        painter_.setSmooth(picture.smooth);
        const platform::PixelView view = ViewPixels(*picture.image);
        painter_.draw(view, {0, 0, static_cast<double>(view.width), static_cast<double>(view.height)}, picture.opacity);
    }

    void Paint(const MVDrawing::Step& step, const MVDrawing::Group& group) {
        painter_.save();
        painter_.setTransform(step.place.ToAffine());
        if (!group.inside.empty()) painter_.clip(group.inside);
        if (!group.outside.empty()) painter_.clipOut(group.outside);
        if (group.isLayer) {
            PaintLayer(step.bounds.Intersected(area_), group);
        } else {
            Paint(group.content->Steps());
        }
        painter_.restore();
    }

    void Paint(const MVDrawing::Step&, const MVDrawing::Later&) {}

    void PaintLayer(const LRectangle& area, const MVDrawing::Group& group) {
        LImageBuffer layer = layers_.Take(area);
        if (!layer.HasPixels()) return;
        Surface(layer, area, layers_).Paint(group.content->Steps());
        if (group.mode == LBlendMode::Normal) {
            painter_.setTransform({});
            painter_.setSmooth(true);
            painter_.draw(ViewPixels(layer), RectOf(area), group.opacity);
        } else {
            LImageBuffer below = pixels_.Part(area.Moved(-area_.left, -area_.top));
            (void)BlendImages(group.mode, below, layer, {area.left, area.top});
        }
        layers_.Return(std::move(layer));
    }

    LImageBuffer& pixels_;
    const LRectangle area_;
    Layers& layers_;
    platform::Painter painter_;
};

}  // namespace

bool MVPainterBitmap::Paint(const MVDrawing& drawing, LImageBuffer& target) {
    return PaintSteps(drawing.Steps(), drawing.GetArea(), target);
}

bool MVPainterBitmap::PaintSteps(std::span<const MVDrawing::Step> steps, const LRectangle& area, LImageBuffer& target) {
    if (!target.Create(LImageFormat(PixelBGRA32, area.Width(), area.Height(), LAlpha::Premultiplied))) return false;
    std::atomic<bool> failed = false;
    ParallelRows(area.Height(), [&](int first, int last) {
        LImageBuffer pixels = target.Part({0, first, area.Width(), last});
        const LRectangle band = {area.left, area.top + first, area.right, area.top + last};
        size_t lowest = steps.size();
        while (lowest > 0 && !steps[lowest - 1].Hides(band)) --lowest;
        if (lowest == 0) pixels.Erase();
        Layers layers;
        Surface(pixels, band, layers).Paint(steps.subspan(lowest ? lowest - 1 : 0));
        if (layers.hasFailed) failed = true;
    });
    return !failed;
}
