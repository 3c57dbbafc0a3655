/*
 * Paints the steps of a drawing into a bitmap, in horizontal bands that are shared out among
 * threads. For each band a Surface goes through the steps in order and skips those that don't
 * touch it. Groups lead back into the same loop, either straight onto the band under their clips
 * or through a layer of their own. The bands write to separate rows and share only the steps,
 * which they read, and a flag for lack of memory.
 */
#include <atomic>

#include "corelib/threads/parallel.h"
#include "imaging/core/pixel_view.h"
#include "render/painter.h"

namespace {

platform::Rect rectOf(const LRectangle& r) {
    return {static_cast<double>(r.left), static_cast<double>(r.top), static_cast<double>(r.Width()),
            static_cast<double>(r.Height())};
}

// Starts out transparent, so what the layer's steps leave untouched adds nothing later. Without
// memory it comes back without pixels, and the caller has to check.
LImageBuffer makeLayer(const LRectangle& area) {
    LImageBuffer layer(PixelBGRA32, area.Width(), area.Height(), LAlpha::Premultiplied);
    if (layer.HasPixels()) layer.Erase();
    return layer;
}

// Some of the drawing's pixels, painted by one thread.
class Surface {
public:
    // `failed` is set when there is no memory for a layer.
    Surface(LImageBuffer& pixels, const LRectangle& area, std::atomic<bool>& failed)
        : pixels_(pixels),
          area_(area),
          failed_(failed),
          painter_(ViewPixels(pixels), {static_cast<double>(area.left), static_cast<double>(area.top)}) {}

    void Paint(std::span<const MVDrawing::Step> steps) {
        for (const MVDrawing::Step& step : steps) {
            if (step.bounds.Intersected(area_).IsEmpty()) continue;
            std::visit([&](const auto& what) { paint(step, what); }, step.what);
        }
    }

private:
    void paint(const MVDrawing::Step& step, const MVDrawing::Fill& fill) {
        painter_.setTransform(step.place.ToAffine());
        painter_.fill(fill.path, fill.winding, fill.brush);
    }

    void paint(const MVDrawing::Step& step, const MVDrawing::Picture& picture) {
        painter_.setTransform(step.place.ToAffine());
        const platform::PixelView view = ViewPixels(*picture.image);
        painter_.draw(view, {0, 0, static_cast<double>(view.width), static_cast<double>(view.height)}, picture.opacity);
    }

    void paint(const MVDrawing::Step& step, const MVDrawing::Group& group) {
        painter_.save();
        // The clips are in the group's coordinates, so the transform must be set before them.
        // Saving and restoring keeps them from the steps that follow.
        painter_.setTransform(step.place.ToAffine());
        if (!group.inside.empty()) painter_.clip(group.inside);
        if (!group.outside.empty()) painter_.clipOut(group.outside);
        if (group.isLayer) {
            // No larger than what this band shows: for a group on rows 0 to 100 and a band from 40
            // to 60 the layer has 20 rows.
            paintLayer(step.bounds.Intersected(area_), group);
        } else {
            // The inner steps set their own transforms, so the group's place acts on nothing but
            // its clips.
            Paint(group.content->Steps());
        }
        painter_.restore();
    }

    // Leaves no pixels. FinishObject therefore calls Finish on a drawing before it has it painted.
    void paint(const MVDrawing::Step&, const MVDrawing::Later&) {}

    void paintLayer(const LRectangle& area, const MVDrawing::Group& group) {
        LImageBuffer layer = makeLayer(area);
        if (!layer.HasPixels()) {
            // The other steps are still painted, but PaintSteps then returns false.
            failed_ = true;
            return;
        }
        Surface(layer, area, failed_).Paint(group.content->Steps());
        if (group.mode == LBlendMode::Normal) {
            // `area` is already in pixels of the drawing, so the group's transform must not act on
            // it again. The clips stay in force.
            painter_.setTransform({});
            painter_.draw(ViewPixels(layer), rectOf(area), group.opacity);
        } else {
            // From the drawing's pixels to those of the band: in a band that starts at row 200, an
            // area from row 230 starts at row 30.
            LImageBuffer below = pixels_.Part(area.Moved(-area_.left, -area_.top));
            BlendImages(group.mode, below, layer, {area.left, area.top});
        }
    }

    LImageBuffer& pixels_;
    // In pixels of the drawing; its left top corner is the first pixel of `pixels_`.
    const LRectangle area_;
    std::atomic<bool>& failed_;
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
        // Looks from the top for a step that hides the whole band, since nothing below it can be
        // seen. If the seventh of ten does, `lowest` stops at 7 and painting starts with that
        // step. At 0 nothing hides the band, so it is cleared and gets all steps.
        size_t lowest = steps.size();
        while (lowest > 0 && !steps[lowest - 1].Hides(band)) --lowest;
        if (lowest == 0) pixels.Erase();
        Surface(pixels, band, failed).Paint(steps.subspan(lowest ? lowest - 1 : 0));
    });
    return !failed;
}
