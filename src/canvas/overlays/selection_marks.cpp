#include "canvas/overlays/selection_marks.h"

#include <cmath>

#include "canvas/handles.h"
#include "canvas/overlays/outlines.h"
#include "imaging/core/pixel_view.h"
#include "paint/image_painter.h"

namespace {

constexpr size_t kMany = 100;       // fewer are painted faster than an image of the canvas
constexpr size_t kVeryMany = 1000;  // their frames hide each other, and painting them would slow down the drag

}  // namespace

void MVSelectionMarks::Paint(LPaintContext& context, const MVCanvasView& view, bool isDragging) {
    const std::vector<MVObject*> objects = ListObjectsWithFrame(view);
    if (isDragging && objects.size() >= kVeryMany) return PaintFrameAround(context, view, objects);
    // At other scales, lines are fitted to the pixels of the window, which isn't possible in an image.
    const bool isWholeScale = view.scale == std::floor(view.scale);
    if (isDragging || objects.size() < kMany || !isWholeScale) return PaintSelection(context, view, objects);

    const LSize size = {static_cast<int>(view.size.w * view.scale), static_cast<int>(view.size.h * view.scale)};
    const MVMatrix matrix = view.GetMatrix();
    if (isChanged_ || matrix != shownMatrix_ || image_.GetSize() != size) {
        if (!image_.Create(LImageFormat(PixelBGRA32, size.width, size.height, LAlpha::Premultiplied))) {
            return PaintSelection(context, view, objects);
        }
        image_.Erase();
        LImagePainter painter(image_);
        painter->Scale(view.scale, view.scale);
        PaintSelection(painter.Context(), view, objects);
        isChanged_ = false;
        shownMatrix_ = matrix;
    }
    context.DrawPixels(ViewPixels(image_), 0, 0, size.width / view.scale, size.height / view.scale);
}
