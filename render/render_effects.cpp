// Objects with effects or masks: they are painted by themselves, changed, and put in their place as pictures.
#include <algorithm>

#include "render/manager_render.h"

namespace {

constexpr double kMissing = 2;  // pixels that an older picture may lack at its edges

// Particles move although nothing has keys.
bool hasParticles(const MVObject& object) {
    return std::ranges::any_of(object.GetEffects().Effects(),
                               [](const MVEffect& effect) { return effect.effectId >= 82 && effect.effectId <= 84; });
}

// Leads from the pixels of an area to those of the drawing: (0, 0) goes to its left top corner.
MVMatrix moved(LRectangle area) {
    return {.m30 = static_cast<double>(area.left), .m31 = static_cast<double>(area.top)};
}

MVMatrix inverse(MVMatrix matrix) {
    matrix.Invert();
    return matrix;
}

// Whether the picture shows all that would be seen in another one, to whose pixels `matrix` leads.
bool showsAll(const MVObjectRender& render, const MVMatrix& matrix, LSize size) {
    // From the new picture back to the object, then on to the older picture. If that one is 200
    // pixels wide, a corner at 201.5 still passes, and one at 203 doesn't.
    const MVMatrix toRender = inverse(matrix) * render.matrix;
    const MVQuad quad = toRender.TransformQuad(MVQuad({0, 0, 1.0 * size.width, 1.0 * size.height}));
    return std::ranges::all_of(quad.corners, [&](MVPoint p) {
        return p.x >= -kMissing && p.y >= -kMissing && p.x <= render.image->GetWidth() + kMissing &&
               p.y <= render.image->GetHeight() + kMissing;
    });
}

}  // namespace

// Works in two halves. This one reads the object at once and either reuses the cached picture or
// records the plain content with a copy of the effects. FinishObject does the slow half later,
// when the drawing is finished.
void MVManagerRender::RenderObjectEffects(MVDrawing& drawing, const MVObject& object, double time, const View& view) {
    const MVMatrix toPixels = object.GetTransform().GetWorldMatrix(time) * view.toPixels;
    const MVRectangle bounds = object.GetBoundsAtTime(time);
    LRectangle area = TouchedPixels(toPixels, {bounds.left, bounds.top, bounds.Width(), bounds.Height()})
                          .Intersected(drawing.GetArea());
    if (area.IsEmpty()) return;
    const double pixelScale = GetPixelScale(bounds, toPixels);
    // Added after the area was cut to the drawing, so that effects near the edge have pixels to
    // work with. The cap keeps the picture bounded: in a drawing of 1920 by 1080 no more than 1920
    // are added on each side.
    const int margin = std::min(GetEffectMargin(object, time, pixelScale),
                                std::max(drawing.GetSize().width, drawing.GetSize().height));
    area = {area.left - margin, area.top - margin, area.right + margin, area.bottom + margin};

    const LSize size = {area.Width(), area.Height()};
    // Counts from the area's corner, not from the drawing's. An object moved by whole pixels
    // within the frame can therefore still match its cached picture.
    const MVMatrix toArea = inverse(moved(area)), matrix = toPixels * toArea;
    // What doesn't move gets time 0 at all times, so one render serves the whole length of the
    // object.
    const double shownTime = object.IsAnimated() || hasParticles(object) ? time : 0;
    const MVObjectPlace place = {object.Serial(), view.shownBy};
    const MVObjectRender* const found = cache_.FindEffectRender(place);
    // A copy, because the entry may have left the cache by the time FinishObject runs. Its picture
    // is shared, not copied.
    const MVObjectRender older = found ? *found : MVObjectRender();
    if (older.image && older.isValid && older.time == shownTime && older.matrix == matrix &&
        older.image->GetSize() == size) {
        // The opacity is applied here and isn't part of the render, so fading needs no new
        // effects. For the same reason the content below is drawn with an opacity of 1.
        drawing.AddPicture(moved(area), {older.image, view.opacity});
        return;
    }

    Unfinished unfinished = {
        .place = place,
        .area = area,
        .opacity = view.opacity,
        .content = std::make_shared<MVDrawing>(size),
        .effects = MVObjectEffects::Copy(object, shownTime, matrix, pixelScale),
        .older = older,
        .render = {.matrix = matrix,
                   .time = shownTime,
                   .isComposition = object.Type() == MVNodeType::CompositionObject},
    };
    DrawPlainObject(*unfinished.content, object, shownTime, {view.toPixels * toArea, 1, view.shownBy});
    // The function keeps `this`, so the manager must outlive the drawing.
    drawing.AddLater(area, {[this, unfinished = std::move(unfinished)](auto& task, auto& where, auto& picture) {
                         return FinishObject(task, unfinished, where, picture);
                     }});
}

// Shows the older picture, if there is one that covers the new area, and leaves the effects to a
// thread; otherwise applies them here and now. False means stopped or out of memory.
bool MVManagerRender::FinishObject(LTaskContext& task, const Unfinished& object, MVMatrix& place,
                                   MVDrawing::Picture& picture) {
    const MVObjectRender& older = object.older;
    const LSize size = object.content->GetSize();
    const bool showsOlder = usesThreads_ && older.image && showsAll(older, object.render.matrix, size);
    const int olderShown = olderShown_;
    if (showsOlder) {
        picture = {older.image, object.opacity};
        // From the older picture's pixels to the object, to the new area and to the drawing, so
        // the older picture follows the object to where it is now.
        place = inverse(older.matrix) * object.render.matrix * moved(object.area);
        ++olderShown_;
        if (threads_.IsRendering(object.place)) return true;
    }

    MVObjectRender render = object.render;
    auto image = std::make_shared<LImageBuffer>();
    // Finishing comes first: objects inside may have effects too, and the painter leaves out what
    // is still to come.
    if (!object.content->Finish(task) || !MVPainterBitmap().Paint(*object.content, *image)) return false;
    render.image = image;
    // The counter rises for every older picture shown, also by objects inside. From 3 it goes to 4
    // for this object alone, which is final; 5 means that something inside is out of date.
    const bool isFinal = olderShown_ == olderShown + showsOlder;  // nothing in it is an older picture
    if (showsOlder) {
        // Room is made before the start, so a thread isn't put to work on a picture that couldn't
        // be kept. If either fails, the object is noted as missing.
        if (isFinal && !(cache_.MakeRoom(image->GetFormat().GetByteSize()) &&
                         threads_.Start(object.place, object.effects, std::move(render)))) {
            missing_.push_back(object.place.object);
        }
        return true;
    }

    // The effects may have changed part of the image before failing, so it is painted anew. If
    // final, it is cached like a successful one.
    if (!object.effects->Apply(task, *image)) {
        // What can't be changed is shown as it is.
        if (task.ShouldStop() || !MVPainterBitmap().Paint(*object.content, *image)) return false;
    }
    picture = {image, object.opacity};
    place = moved(object.area);
    // `render` shares the image that the effects have changed in place. One with an older picture
    // inside isn't stored, or the cache would go on showing that.
    if (isFinal) cache_.StoreEffectRender(object.place, std::move(render));
    return true;
}
