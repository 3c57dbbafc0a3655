// Objects with effects or masks: they are painted separately, changed, and drawn as images.
#include <algorithm>
#include <cmath>

#include "effects/nodes/scaled.h"
#include "model/source_object.h"
#include "render/manager_render.h"

namespace {

constexpr double kMissing = 2;      // pixels that may be missing at the edges of an older image
constexpr double kMiniature = 200;  // the longer side of a miniature, in pixels

LRectangle Grown(const LRectangle& area, int margin) {
    return {area.left - margin, area.top - margin, area.right + margin, area.bottom + margin};
}

MVMatrix Moved(LRectangle area) { return {.tx = static_cast<double>(area.left), .ty = static_cast<double>(area.top)}; }

// True if the image covers everything visible in a new one, whose pixels `matrix` maps to.
bool ShowsAll(const MVObjectRender& render, const MVMatrix& matrix, LSize size) {
    // This leads from the new image's pixels back to the object and on to the older image. If the
    // new matrix has tx = 10 and the older one 0, the new pixel 0 falls on -10, which is more than
    // kMissing outside.
    const MVMatrix toRender = matrix.inverse() * render.matrix;
    const MVQuad quad = TransformQuad(toRender, MVQuad({0, 0, 1.0 * size.width, 1.0 * size.height}));
    return std::ranges::all_of(quad.corners, [&](MVPoint p) {
        return p.x >= -kMissing && p.y >= -kMissing && p.x <= render.image->GetWidth() + kMissing &&
               p.y <= render.image->GetHeight() + kMissing;
    });
}

}  // namespace

std::shared_ptr<const LImageBuffer> MVManagerRender::RenderObjectEffects(LTaskContext& task, const MVObject& object,
                                                                         double time, const MVMatrix& view, LSize size,
                                                                         MVMatrix& place) {
    if (object.Type() == MVNodeType::NullObject || object.Type() == MVNodeType::SoundObject) return nullptr;
    const auto job = Begin(size, nullptr);
    MVDrawing& drawing = job->drawing_;
    DrawObjectWithEffects(drawing, object, time, {view});
    // This runs the work that DrawObjectWithEffects only added for later, so the steps can't be
    // read before it.
    const bool isMade = drawing.Finish(task);
    EndFrame(*job);
    if (!isMade || drawing.IsEmpty()) return nullptr;
    const MVDrawing::Step& made = drawing.GetSteps().front();
    const auto* const image = std::get_if<MVDrawing::Image>(&made.what);
    if (!image) return nullptr;
    place = made.place;
    return image->pixels;
}

// Draws a kept image if it fits exactly. Otherwise it prepares a new one, which is finished later,
// and may show the older image in the meantime.
void MVManagerRender::DrawObjectWithEffects(MVDrawing& drawing, const MVObject& object, double time, const View& view) {
    const MVMatrix toPixels = object.GetTransform().GetWorldMatrix(time) * view.toPixels;
    const MVRectangle bounds = object.GetBoundsAtTime(time);
    const LRectangle frame = drawing.GetArea(),
                     all = TouchedPixels(toPixels, {bounds.left, bounds.top, bounds.width(), bounds.height()});
    if (all.IsEmpty()) return;
    const MVRectangle whole = GetEffectBounds(object, time);
    // The root of the determinant is the scale of the view, whatever its rotation: for a = d = 3
    // and b = c = 0 it is 3.
    const double unit = std::sqrt(std::abs(view.toPixels.a * view.toPixels.d - view.toPixels.b * view.toPixels.c));
    const MVEffectView seen = GetEffectView(whole, toPixels, unit);
    const int most = std::max(frame.Width(), frame.Height());
    const int margin = GetEffectMargin(object, time, seen.pixelScale, most);
    // Pixels outside the frame may be blurred into it, or belong to a block at its edge.
    const double reach = std::ceil(GetReach(object.GetEffects(), time, seen));
    // For a frame 1920 wide, a margin of 40 and a reach of 100, an object from 500 to 5000 gets
    // the area from 460 to 2020. A reach of 3000 is limited to 1920, before the conversion to int.
    const LRectangle area =
        Grown(all, margin).Intersected(Grown(frame, std::max(margin, static_cast<int>(std::min(reach, 1.0 * most)))));
    if (area.Intersected(frame).IsEmpty()) return;

    const LSize size = {area.Width(), area.Height()};
    // `matrix` leads to pixels of the area rather than the frame. If the object moves by whole
    // pixels and the frame doesn't cut it, the area moves along and the matrix can stay the same.
    const MVMatrix toArea = Moved(area).inverse(), matrix = toPixels * toArea;
    // A fixed time lets an unchanging object find its image at any time.
    const double shownTime = LooksAlwaysTheSame(object) ? 0 : time;
    const MVObjectPlace place = {object.Serial(), view.shownBy};
    const MVObjectRender* const older = cache_->FindEffectRender(place);
    // The opacity isn't compared, since it is applied when the image is drawn; an object that
    // fades can keep its image. `older` is valid only until the next call of the cache, so it must
    // not be read after DrawPlainObject.
    if (older && older->isValid && older->time == shownTime && older->matrix == matrix &&
        older->image->GetSize() == size) {
        drawing.AddImage(Moved(area), {older->image, view.opacity});
        return;
    }

    MVFrameJob& job = *jobs_.back();
    const bool showsOlder = usesThreads_ && older && ShowsAll(*older, matrix, size);
    if (showsOlder) {
        // The older image is placed by the object's present matrix, so it follows the movement
        // even while its content is out of date.
        drawing.AddImage(older->matrix.inverse() * toPixels, {older->image, view.opacity});
        ++job.olderShown_;
        if (threads_.IsRendering(place)) return;
    }
    // `made` is still used by the step added below, so objects_ must not move its elements when it
    // grows.
    MVFrameJob::ObjectWithEffects& made = job.objects_.emplace_back(MVFrameJob::ObjectWithEffects{
        .place = place,
        .area = area,
        .opacity = view.opacity,
        .content = MVDrawing(size),
        .effects = MVObjectEffects::Copy(object, shownTime, matrix, GetEffectView(whole, matrix, unit)),
        .render = {.matrix = matrix,
                   .time = shownTime,
                   .isComposition = object.Type() == MVNodeType::CompositionObject},
        .showsOlder = showsOlder,
    });
    const int olderShown = job.olderShown_;
    // The opacity is 1 here because the finished image gets view.opacity; applied twice, 0.5 would
    // become 0.25.
    DrawPlainObject(made.content, object, shownTime, {view.toPixels * toArea, 1, view.shownBy, view.speed});
    if (MVObjectEffects::NeedMiniature(object)) {
        made.miniature = DrawMiniature(object, whole, shownTime, view);
        const LSize small = made.miniature.GetSize();
        // For example, a miniature of 200 x 100 pixels and a pixelScale of 2 give 300 / 40000 =
        // 0.0075.
        made.miniatureScale = (small.width + small.height) / (seen.pixelScale * 20000);
    }
    // The count rises if older images were drawn inside this object, and then its own image is
    // only provisional. The object's own older image was counted before and doesn't matter here.
    made.isFinal = job.olderShown_ == olderShown;
    drawing.AddLater(area, {[&made](LTaskContext& task, MVMatrix& where, MVDrawing::Image& image) {
                                return MVFrameJob::FinishObject(task, made, where, image);
                            },
                            &made.content});
}

MVDrawing MVManagerRender::DrawMiniature(const MVObject& object, const MVRectangle& bounds, double time,
                                         const View& view) {
    // Bounds of 400 x 100 give a scale of 0.5 and an image of 200 x 50. The tiny minimum prevents
    // a division by zero for an empty object, and each side gets at least one pixel.
    const double scale = kMiniature / std::max({bounds.width(), bounds.height(), 1e-6});
    const auto toPixels = [&](double length) { return std::max(1, static_cast<int>(std::ceil(length * scale))); };
    MVDrawing drawing({toPixels(bounds.width()), toPixels(bounds.height())});
    const MVMatrix place = {.a = scale, .d = scale, .tx = -bounds.left * scale, .ty = -bounds.top * scale};
    // Objects inside it have other images than in the frame.
    const uint64_t shownBy = ~view.shownBy;
    // The inverse cancels the object's own world matrix, so the miniature doesn't depend on where
    // the object stands or how it is turned.
    DrawPlainObject(drawing, object, time,
                    {object.GetTransform().GetWorldMatrix(time).inverse() * place, 1, shownBy, view.speed});
    return drawing;
}
