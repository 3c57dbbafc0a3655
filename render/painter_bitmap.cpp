#include "corelib/threads/parallel.h"
#include "imaging/core/pixel_view.h"
#include "render/painter.h"

namespace {

platform::Rect rectOf(const LRectangle& r) {
    return {static_cast<double>(r.left), static_cast<double>(r.top), static_cast<double>(r.Width()),
            static_cast<double>(r.Height())};
}

LImageBuffer makeLayer(const LRectangle& area) {
    LImageBuffer layer(PixelBGRA32, area.Width(), area.Height(), LAlpha::Premultiplied);
    if (layer.HasPixels()) layer.Erase();
    return layer;
}

// Some of the drawing's pixels, painted by one thread.
class Surface {
public:
    Surface(LImageBuffer& pixels, const LRectangle& area)
        : pixels_(pixels),
          area_(area),
          painter_(ViewPixels(pixels), {static_cast<double>(area.left), static_cast<double>(area.top)}) {}

    void Paint(const MVDrawing& drawing) {
        const auto& steps = drawing.Steps();
        size_t first = steps.size();
        while (first > 0 && !hides(steps[first - 1])) --first;
        for (size_t i = first ? first - 1 : 0; i < steps.size(); ++i) {
            if (steps[i].bounds.Intersected(area_).IsEmpty()) continue;
            std::visit([&](const auto& what) { paint(steps[i], what); }, steps[i].what);
        }
    }

private:
    bool hides(const MVDrawing::Step& step) const { return step.hidden.Intersected(area_) == area_; }

    void paint(const MVDrawing::Step& step, const MVDrawing::Fill& fill) {
        painter_.setTransform(step.place.ToAffine());
        painter_.fill(fill.path, fill.winding, fill.brush);
    }

    void paint(const MVDrawing::Step& step, const MVDrawing::Picture& picture) {
        painter_.setTransform(step.place.ToAffine());
        platform::PixelView view = ViewPixels(*picture.image);
        if (picture.isOpaque) view.layout = platform::PixelView::Bgrx;
        painter_.draw(view, {0, 0, static_cast<double>(view.width), static_cast<double>(view.height)}, picture.opacity);
    }

    void paint(const MVDrawing::Step& step, const MVDrawing::Group& group) {
        painter_.save();
        painter_.setTransform(step.place.ToAffine());
        if (!group.inside.empty()) painter_.clip(group.inside, true);
        if (!group.outside.empty()) painter_.clipOut(group.outside);
        if (group.isLayer) {
            paintLayer(step.bounds.Intersected(area_), group);
        } else {
            Paint(*group.content);
        }
        painter_.restore();
    }

    void paint(const MVDrawing::Step&, const MVDrawing::Later&) {}

    void paintLayer(const LRectangle& area, const MVDrawing::Group& group) {
        LImageBuffer layer = makeLayer(area);
        if (!layer.HasPixels()) return;
        Surface(layer, area).Paint(*group.content);
        if (group.mode == LBlendMode::Normal) {
            painter_.setTransform({});
            painter_.draw(ViewPixels(layer), rectOf(area), group.opacity);
        } else {
            LImageBuffer below = pixels_.Part(area.Moved(-area_.left, -area_.top));
            BlendImages(group.mode, below, layer, {area.left, area.top});
        }
    }

    LImageBuffer& pixels_;
    const LRectangle area_;
    platform::Painter painter_;
};

}  // namespace

bool MVPainterBitmap::Paint(const MVDrawing& drawing, LImageBuffer& target) {
    const LSize size = drawing.GetSize();
    if (!target.Create(LImageFormat(PixelBGRA32, size.width, size.height, LAlpha::Premultiplied))) return false;
    ParallelRows(size.height, [&](int first, int last) {
        const LRectangle band = {0, first, size.width, last};
        LImageBuffer pixels = target.Part(band);
        if (!drawing.Hides(band)) pixels.Erase();
        Surface(pixels, band).Paint(drawing);
    });
    return true;
}
