/*
 * Collects painting steps from back to front, then makes the images that some of them still lack.
 * The Add methods clip each step to the drawing's area and drop it if nothing is left. AddGroup
 * unwraps groups that need no clipping, fading or blending. Finish turns Later steps into images
 * on several threads, files first, because the other images are made from contents that may
 * include those files. It holds pointers into the step vectors, so these must not grow or shrink
 * while steps are being made.
 */
#include "render/drawing.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <iterator>
#include <ranges>
#include <span>
#include <thread>
#include <utility>

#include "corelib/threads/parallel.h"
#include "imaging/kernels/rows.h"

namespace {

constexpr double kFarthestPixel = 1e6;
constexpr double kSharp = 1.0 / 1024;      // of a pixel; painters round it off, since they count in 1/256
constexpr size_t kManyFiles = 4;           // they may not fit into the cache together
constexpr int64_t kMostPixels = 16 << 20;  // of images that are made at once; each needs several copies

// Tells several threads whether to stop. Only the one that created it asks the task, since that may run events.
class SharedTask : public LPlainTaskContext {
public:
    explicit SharedTask(LTaskContext& task) : task_(task) {}

    // The flag is atomic because other threads read it while the owner sets it. They learn of a
    // stop only once the owner has asked, and the flag is never reset.
    bool ShouldStop() override {
        if (std::this_thread::get_id() == owner_ && task_.ShouldStop()) isStopped_ = true;
        return isStopped_;
    }

private:
    LTaskContext& task_;
    const std::thread::id owner_ = std::this_thread::get_id();
    std::atomic<bool> isStopped_ = false;
};

// Converting a double that doesn't fit into an int is undefined, so values are limited to a
// million either way. NaN fails the comparison and gives -1000000.
int ToPixel(double value) {  // also for NaN
    return static_cast<int>(value > -kFarthestPixel ? std::min(value, kFarthestPixel) : -kFarthestPixel);
}

MVRectangle BoxOf(const MVMatrix& place, const platform::Rect& r) {
    const MVQuad quad = TransformQuad(place, MVQuad({r.x, r.y, r.right(), r.bottom()}));
    // Starts at a corner, not at zero, or the box would always include the origin.
    MVRectangle box = {quad.corners[0].x, quad.corners[0].y, quad.corners[0].x, quad.corners[0].y};
    for (const MVPoint& p : quad.corners) {
        box = {std::min(box.left, p.x), std::min(box.top, p.y), std::max(box.right, p.x), std::max(box.bottom, p.y)};
    }
    return box;
}

bool IsOpaque(const platform::Brush& brush) {
    if (brush.kind == platform::Brush::Solid) return brush.colour.a >= 1;
    // all_of is true for an empty list, so a gradient without stops has to be excluded first.
    return brush.kind != platform::Brush::Pattern && !brush.stops.empty() &&
           std::ranges::all_of(brush.stops, [](const auto& stop) { return stop.colour.a >= 1; });
}

// True if the path is a single upright rectangle, in any direction. Its sides may be straight curves.
bool IsRectangle(std::span<const platform::Path::Element> elements, const platform::Rect& box) {
    if (box.empty()) return false;
    if (elements.size() < 4 || elements.size() > 15) return false;
    const auto isSide = [&](const platform::Point& a, const platform::Point& b) {
        return (a.x == b.x && (a.x == box.x || a.x == box.right())) ||
               (a.y == b.y && (a.y == box.y || a.y == box.bottom()));
    };
    const auto isCorner = [&](const platform::Point& p) {
        return (p.x == box.x || p.x == box.right()) && (p.y == box.y || p.y == box.bottom());
    };
    platform::Point at = elements[0].p;
    double area = 0;  // twice the signed area, which is smaller if the path misses a corner
    if (!isCorner(at)) return false;
    for (size_t i = 1; i < elements.size(); ++i) {
        if (elements[i].kind == 'M') return false;
        if (elements[i].kind == 'Z') continue;
        if (elements[i].kind == 'C') {
            if (!isSide(at, elements[i].p) || !isSide(at, elements[i + 1].p)) return false;
            // A curve takes three elements, two control points and its end. This moves on to the
            // end, which is then checked like the end of a line.
            i += 2;
        }
        const platform::Point next = elements[i].p;
        if (!isCorner(next) || !isSide(at, next)) return false;
        area += at.x * next.y - next.x * at.y;
        at = next;
    }
    // The side back to the start isn't checked above, but the area reveals a slanted one. In a box
    // of 10 by 20 at the origin, the corners (0, 0), (10, 0) and (10, 20) alone sum up to 200
    // instead of 400.
    area += at.x * elements[0].p.y - elements[0].p.x * at.y;
    return std::abs(std::abs(area) - 2 * box.w * box.h) < 1e-9 * box.w * box.h;
}

platform::Rect AreaOf(const MVDrawing::Image& image) {
    return {0, 0, static_cast<double>(image.pixels->GetWidth()), static_cast<double>(image.pixels->GetHeight())};
}

LRectangle HiddenPixels(const MVMatrix& place, const MVDrawing::Image& image) {
    return image.isOpaque && image.opacity >= 1 ? CoveredPixels(place, AreaOf(image)) : LRectangle();
}

// Widened before multiplying, since 50000 by 50000 pixels would overflow 32 bits.
int64_t CountPixels(const MVDrawing& drawing) { return int64_t{drawing.GetSize().width} * drawing.GetSize().height; }

// Each step counts as one row. A failed step doesn't end the loop, so others may still be made,
// but the result is false.
bool MakeAtOnce(LTaskContext& task, std::span<MVDrawing::Step*> steps) {
    std::atomic<bool> failed = false;
    const auto make = [&](LRowBand& numbers) {
        for (int i; numbers.Next(i);) {
            if (!steps[static_cast<size_t>(i)]->Make(task)) failed = true;
        }
    };
    return ForRows(task, static_cast<int>(steps.size()), make, 1) == LResult::Done && !failed;
}

}  // namespace

LRectangle United(const LRectangle& a, const LRectangle& b) {
    if (a.IsEmpty() || b.IsEmpty()) return a.IsEmpty() ? b : a;
    return {std::min(a.left, b.left), std::min(a.top, b.top), std::max(a.right, b.right), std::max(a.bottom, b.bottom)};
}

LRectangle TouchedPixels(const MVMatrix& place, const platform::Rect& rectangle) {
    const MVRectangle box = BoxOf(place, rectangle);
    // Edges that rounding pushed slightly over a pixel border don't count: a left edge at 9.9995
    // gives 10, not 9, and a right edge at 20.0005 gives 20, not 21.
    return {ToPixel(std::floor(box.left + kSharp)), ToPixel(std::floor(box.top + kSharp)),
            ToPixel(std::ceil(box.right - kSharp)), ToPixel(std::ceil(box.bottom - kSharp))};
}

LRectangle CoveredPixels(const MVMatrix& place, const platform::Rect& rectangle) {
    // Quarter turns pass, since a and d are zero then and the rectangle stays upright.
    if ((place.b != 0 || place.c != 0) && (place.a != 0 || place.d != 0)) return {};
    const MVRectangle box = BoxOf(place, rectangle);
    // Here the tolerance adds pixels: a left edge at 10.0005 still covers pixel 10. A box from 3.2
    // to 3.7 gives left 4 and right 3, which encloses no pixel.
    return {ToPixel(std::ceil(box.left - kSharp)), ToPixel(std::ceil(box.top - kSharp)),
            ToPixel(std::floor(box.right + kSharp)), ToPixel(std::floor(box.bottom + kSharp))};
}

// Fields are initialized in the order of their declaration. isLong and isOpaqueRectangle read
// path, box and brush, so they must stay declared after them.
MVDrawing::Fill::Fill(platform::Path outline, const platform::Rect& around, platform::Brush inside, bool isWinding)
    : path(std::move(outline)),
      box(around),
      brush(std::move(inside)),
      winding(isWinding),
      isLong(MVPathParts::IsLong(path)),
      isOpaqueRectangle(IsOpaque(brush) && IsRectangle(path.elements(), box)) {}

void MVDrawing::Add(Step step) {
    // ReadFrontFile relies on this clipping when it compares bounds with the whole area.
    step.bounds = step.bounds.Intersected(GetArea());
    if (!step.bounds.IsEmpty()) steps_.push_back(std::move(step));
}

void MVDrawing::AddFill(const MVMatrix& place, FillRef fill) {
    const LRectangle hidden = fill->isOpaqueRectangle ? CoveredPixels(place, fill->box) : LRectangle();
    // Values in braces are evaluated from left to right, so the box is read before fill is moved
    // away. Arguments of a plain call have no such order.
    Add({place, TouchedPixels(place, fill->box), hidden, std::move(fill)});
}

void MVDrawing::AddFill(const MVMatrix& place, std::span<const MVPathPart> parts, const platform::Brush& brush,
                        bool winding) {
    for (const MVPathPart& part : parts) {
        AddFill(place, std::make_shared<const Fill>(part.path, part.box, brush, winding));
    }
}

void MVDrawing::AddImage(const MVMatrix& place, Image image) {
    // The negated comparison also drops an opacity that is NaN.
    if (!image.pixels || !image.pixels->HasPixels() || !(image.opacity > 0)) return;
    Add({place, TouchedPixels(place, AreaOf(image)), HiddenPixels(place, image), std::move(image)});
}

void MVDrawing::AddGroup(const MVMatrix& place, Group group) {
    // These modes also change pixels outside of the layer.
    const bool isStencil = group.mode == LBlendMode::StencilAlpha || group.mode == LBlendMode::StencilLuma;
    if (!isStencil && (group.content->IsEmpty() || !(group.opacity > 0))) return;
    const LRectangle content = group.content->GetBounds();
    if (CoveredPixels(place, group.inside).Intersected(content) == content) group.inside = {};
    // Steps that lie apart fade as well one by one.
    group.isLayer = group.isLayer && (group.mode != LBlendMode::Normal || group.content->Overlaps());
    // With nothing left to apply, the steps join this drawing directly. There Hides and
    // ReadFrontFile can use them, which don't look into groups.
    if (!group.isLayer && !(group.opacity < 1) && group.inside.empty() && group.outside.empty()) {
        Append(std::move(*group.content));
        return;
    }
    LRectangle bounds = isStencil ? GetArea() : content;
    if (!group.inside.empty()) bounds = bounds.Intersected(TouchedPixels(place, group.inside));
    // The hidden area stays empty, so a group never counts as covering what is behind it, even if
    // its content does.
    Add({place, bounds, {}, std::make_unique<Group>(std::move(group))});
}

// Nothing counts as hidden until Make has the image and knows whether it is opaque.
void MVDrawing::AddLater(const LRectangle& bounds, Later later) { Add({{}, bounds, {}, std::move(later)}); }

void MVDrawing::Append(std::span<MVDrawing> others) {
    if (steps_.empty() && others.size() == 1) return steps_.swap(others.front().steps_);
    size_t count = steps_.size();
    for (const MVDrawing& other : others) count += other.steps_.size();
    // Growing at least twofold keeps many small appends from moving all steps each time: with room
    // for 100 steps, the 101st reserves 200.
    if (count > steps_.capacity()) steps_.reserve(std::max(count, 2 * steps_.capacity()));
    for (MVDrawing& other : others) {
        std::ranges::move(other.steps_, std::back_inserter(steps_));
        other.steps_.clear();
    }
}

void MVDrawing::Clear() {
    // Assigning an empty FillRef frees what a step held, so the final clear has little left to do.
    ParallelRows(
        static_cast<int>(steps_.size()),
        [&](int first, int last) {
            for (int i = first; i < last; ++i) steps_[static_cast<size_t>(i)].what = FillRef();
        },
        32);
    steps_.clear();
}

LRectangle MVDrawing::GetBounds() const {
    LRectangle box;
    for (const Step& step : steps_) box = United(box, step.bounds);
    return box;
}

bool MVDrawing::Overlaps() const {
    std::vector<LRectangle> boxes;
    boxes.reserve(steps_.size());
    for (const Step& step : steps_) {
        const auto* const group = std::get_if<std::unique_ptr<Group>>(&step.what);
        // A layer in Normal mode counts as a single step, whatever overlaps inside. Without a
        // layer the content is painted directly, so its own overlaps matter.
        if (group && ((*group)->isLayer ? (*group)->mode != LBlendMode::Normal : (*group)->content->Overlaps()))
            return true;
        boxes.push_back(step.bounds);
    }
    std::ranges::sort(boxes, {}, &LRectangle::left);
    for (size_t i = 0; i < boxes.size(); ++i) {
        // The boxes are sorted by their left edges, so the search ends at the first one that
        // starts beyond this one. With 0 to 10, 5 to 15 and 20 to 30, the first is only compared
        // with the second. Sharing an edge isn't an overlap.
        for (size_t k = i + 1; k < boxes.size() && boxes[k].left < boxes[i].right; ++k) {
            if (boxes[k].top < boxes[i].bottom && boxes[i].top < boxes[k].bottom) return true;
        }
    }
    return false;
}

bool MVDrawing::Hides(const LRectangle& area) const {
    // A single step has to cover the area; two halves don't count.
    return std::ranges::any_of(steps_, [&](const Step& step) { return step.Hides(area); });
}

bool MVDrawing::Step::Make(LTaskContext& task) {
    Image image;
    // Taking the function out makes it run once at most, and CollectLater skips the step from then
    // on. That holds even if the task is stopped here, so a stopped step can't be made later.
    const auto make = std::exchange(std::get<Later>(what).make, nullptr);
    if (task.ShouldStop() || !make(task, place, image)) return false;
    if (!image.pixels) return true;
    // Has to follow make, which may change place, and precede the move of the image.
    hidden = HiddenPixels(place, image);
    what = std::move(image);
    return true;
}

void MVDrawing::CollectLater(std::vector<Step*>& files, std::vector<Step*>* others) {
    for (Step& step : steps_) {
        if (const auto* const group = std::get_if<std::unique_ptr<Group>>(&step.what)) {
            (*group)->content->CollectLater(files, others);
        } else if (const auto* const later = std::get_if<Later>(&step.what); later && later->make) {
            if (!later->content) {
                files.push_back(&step);
            } else {
                // With null, only files are collected from this content, not the images in it that
                // have contents themselves.
                later->content->CollectLater(files, nullptr);
                if (others) others->push_back(&step);
            }
        }
    }
}

bool MVDrawing::ReadFrontFile(LTaskContext& task) {
    const auto front = std::ranges::find_if(steps_ | std::views::reverse, [](const Step& step) {
        const auto* const later = std::get_if<Later>(&step.what);
        return later && later->make && !later->content;
    });
    // Bounds only tell what the step may touch. Whether it really hides the rest is known after
    // reading, when Hides is asked.
    if (front == steps_.rend() || front->bounds != GetArea()) return true;
    if (!front->Make(task)) return false;
    // base() points behind the found step, so one less is the step itself, which stays. If it has
    // index 6, steps 0 to 5 go, and files they waited for needn't be read for them.
    if (front->Hides(GetArea())) steps_.erase(steps_.begin(), front.base() - 1);
    return true;
}

bool MVDrawing::Finish(LTaskContext& task) {
    std::vector<Step*> files, others;
    CollectLater(files, &others);
    SharedTask shared(task);
    if (files.size() >= kManyFiles) {
        if (!ReadFrontFile(shared)) return false;
        // Collected again, since the front step is made by now and erasing moves the steps that
        // the old pointers refer to.
        files.clear();
        others.clear();
        CollectLater(files, &others);
    }
    if (!MakeAtOnce(shared, files)) return false;
    for (std::span<Step*> rest = others; !rest.empty();) {
        size_t count = 0;
        for (int64_t pixels = 0; count < rest.size(); ++count) {
            pixels += CountPixels(*std::get<Later>(rest[count]->what).content);
            // The first one is taken whatever its size, or count could stay 0 and the loop would
            // never end. Of contents with 3840 by 2160 pixels, two stay below the limit with 16.6
            // million, and the third waits for the next round.
            if (count > 0 && pixels > kMostPixels) break;
        }
        if (!MakeAtOnce(shared, rest.first(count))) return false;
        rest = rest.subspan(count);
    }
    return true;
}
