// What elements have besides their own shapes: clip paths, masks, blurs and shadows.
#include <algorithm>
#include <cmath>
#include <span>
#include <utility>

#include "corelib/text/strings.h"
#include "svg/areas.h"
#include "svg/clip_shapes.h"
#include "svg/lines.h"
#include "svg/painter.h"
#include "svg/parser_class.h"
#include "svg/shapes.h"

namespace {

// Clip paths, masks, filters and group opacity become either a clip in the style or a layer in
// `layers_`. `Apply` must run before an element's shapes are added, since a layer remembers how
// many shapes there were, and owns those that follow. `AddToBoxes` then widens the layer's box by
// them, and `FinishLayer` cuts, fades or replaces them by an image. While a clip path or mask is
// read, `clip_` receives outlines instead, through `AddToClip` or `AddToMask`. `used_` limits the
// painting for the whole drawing.
constexpr int64_t kMaxPaintedPixels = 1 << 26;    // of masked and blurred shapes; the others stay as they are
constexpr double kMaxCoverage = 250;              // how often these shapes may cover the whole drawing
// With this minimum, kMaxPaintedPixels is used up after 1024 images at the latest, however small
// they are.
constexpr int64_t kLeastPaintedPixels = 1 << 16;  // that an image counts as, since each one becomes a file
constexpr int64_t kPixelsForCheck = 1 << 12;      // that it counts as to see whether a shape covers another one
constexpr double kLeastSoftness = 0.001;     // in sides of the drawing; shapes that are blurred by less stay shapes
constexpr double kHardlyTransparent = 0.95;  // groups with more opacity stay shapes
constexpr size_t kMostInImage = 100;         // shapes; larger groups stay shapes, so that drawings can be edited
constexpr int kMostMasks = 8;                // that a mask has itself
constexpr double kFrameMargin = 0.1;         // of a mask, beyond the box of what it masks

// True if only the opacity of a mask's content counts, and not its light. Converters from PDF achieve that by a filter.
bool GoesByOpacity(const LSvgDefinitions& definitions, const LXmlNode& mask) {
    bool found = false;
    definitions.VisitProperties(mask, [&](std::string_view name, std::string_view value) {
        if (name == "mask-type") found = value == "alpha";
    });
    // Looks at direct children alone. A colour matrix in a child's filter counts even if
    // `mask-type` says otherwise, as `found` is never reset here.
    for (const LXmlNode& child : mask.children) {
        const LXmlNode* filter = definitions.FindElement(ParseUrlReference(GetXmlAttribute(child, "filter")));
        if (filter && filter->FindChild("feColorMatrix")) found = true;
    }
    return found;
}

// What a mask shows and hides. No path can have half-tones.
enum class Shade { None, White, Black, HalfTone };

// `byOpacity`: the mask shows what lies under any colour.
Shade GetShade(const LSvgStyle& style, const LSvgStyle::Paint& paint, bool byOpacity) {
    // All three channels must pass: (200, 200, 200) is white, (90, 90, 90) is black, but (200,
    // 200, 100) is a half-tone, with a minimum below 192 and a maximum above 96.
    constexpr uint8_t light = 0xC0, dark = 0x60;  // design programs write light grey, and icons dark grey
    const double opacity = style.GetOpacity() * paint.opacity;
    if (!paint.on || opacity == 0) return Shade::None;
    const LGuiColorAlpha color = paint.color;
    // Must come before the test of `byOpacity`: a gradient or a transparent colour gives
    // half-tones even where colours mean nothing.
    if (paint.server || color.alpha < 255) return Shade::HalfTone;
    if (byOpacity || std::min({color.red, color.green, color.blue}) >= light) return Shade::White;
    return std::max({color.red, color.green, color.blue}) <= dark ? Shade::Black : Shade::HalfTone;
}

bool HasLinearLight(const LSvgDefinitions& definitions, const LXmlNode& mask) {
    bool isLinear = false;
    definitions.VisitProperties(mask, [&](std::string_view name, std::string_view value) {
        if (name == "color-interpolation") isLinear = EqualNoCase(value, "linearRGB");
    });
    return isLinear;
}

// True if a filter shows the shadow of a shape, but not the shape. Design programs draw such a copy above or below it.
bool MakesOnlyShadow(const LXmlNode& filter) {
    bool isFirst = true;
    for (const LXmlNode& step : filter.children) {
        if (!step.name.starts_with("fe")) continue;
        const std::string_view in = GetXmlAttribute(step, "in");
        if (in == "SourceGraphic" || GetXmlAttribute(step, "in2") == "SourceGraphic") return false;
        // The first step has to name SourceAlpha itself. If it has no `in` at all, the filter
        // doesn't count as a mere shadow.
        if (std::exchange(isFirst, false) && in != "SourceAlpha") return false;
        // Steps that merge several inputs name them in their children, so the shape can come back
        // in there, too.
        for (const LXmlNode& part : step.children) {
            if (GetXmlAttribute(part, "in") == "SourceGraphic") return false;
        }
    }
    // Still true if there was no step, and a filter without steps makes no shadow.
    return !isFirst;
}

// True if one shape plainly covers a part of another one. Edges that only touch each other share their pixels.
bool Overlap(std::span<const LSvgShape> shapes) {
    constexpr double side = 256;  // of a small picture, in pixels
    // Gives 340. Two shapes that share an edge pixel add up to about 255 there, for instance 128 +
    // 127, and pass; two that both fill a pixel make 510.
    constexpr int full = 255, both = full * 4 / 3;
    const platform::Bounds all = GetSvgBox(shapes);
    auto canvas = MakeSvgCanvas(all, {}, side / std::max(all.width(), all.height()));
    if (!canvas) return false;
    LImageBuffer& image = canvas->image;
    std::vector<int> sums(static_cast<size_t>(image.GetWidth()) * static_cast<size_t>(image.GetHeight()));
    // A copy, since its paints are replaced below and the shape in the document must keep its own.
    for (LSvgShape shape : shapes) {
        for (LSvgPaint* paint : {&shape.fill, &shape.stroke}) {
            // Opaque black in place of the real paint makes the alpha a measure of the covered
            // area, so that faint colours and gradients count in full.
            if (paint->kind) *paint = {.kind = LSvgPaint::Solid, .color = {0, 0, 0}};
        }
        // Each shape is measured on its own. Painted over each other, their alpha could not exceed
        // 255.
        image.Erase();
        PaintSvgShapes({&shape, 1}, canvas->place, image);
        auto sum = sums.begin();
        for (int y = 0; y < image.GetHeight(); ++y) {
            const uint8_t* p = image.Row<uint8_t>(y);
            for (int x = 0; x < image.GetWidth(); ++x, ++sum) {
                *sum += p[4 * x + 3];
                if (*sum > both) return true;
            }
        }
    }
    return false;
}

void AddClip(const std::shared_ptr<const LPathBuilder>& clip, std::span<LSvgShape> shapes) {
    for (LSvgShape& shape : shapes) {
        // The new clip is the outer one, so if the two are too large to join, the shape keeps the
        // clip it had. Shapes without a clip share one path, which is why it is const.
        shape.clip = shape.clip ? std::make_shared<const LPathBuilder>(IntersectSvgClips(*clip, *shape.clip)) : clip;
    }
}

void Move(LSvgShape& shape, platform::Point by) {
    if (by == platform::Point()) return;
    // Products apply their left side first, so this moves the shape after its own transformation,
    // in the document's coordinates. The clip is in these coordinates already and has to be moved
    // separately.
    shape.transformation = shape.transformation * platform::Affine{1, 0, 0, 1, by.x, by.y};
    if (!shape.clip) return;
    LPathBuilder clip = *shape.clip;
    clip.Translate(by.x, by.y);
    shape.clip = std::make_shared<const LPathBuilder>(std::move(clip));
}

// The area outside of which a mask or filter hides everything, in the units of what it changes or as a part of its box.
platform::Rect ReadFrame(const LXmlNode& mask, const LSvgStyle& style, bool isInBox) {
    const platform::Size whole = isInBox ? platform::Size{1, 1} : style.viewport;
    const auto read = [&](std::string_view name, double side, double otherwise) {
        const auto length = ParseSvgLength(GetXmlAttribute(mask, name), style.fontSize);
        return length ? length->value * (length->percent ? side : 1) : otherwise * side;
    };
    // Without attributes the frame starts 10 % before the box and is 120 % as large: for a width
    // of 200, x is -20 and the width 240.
    constexpr double side = 1 + 2 * kFrameMargin;
    return {read("x", whole.w, -kFrameMargin), read("y", whole.h, -kFrameMargin), read("width", whole.w, side),
            read("height", whole.h, side)};
}

}  // namespace

LPathBuilder IntersectSvgClips(const LPathBuilder& outer, LPathBuilder inner) {
    const auto contains = [](const LPathBuilder& frame, const LPathBuilder& path) {
        const platform::Bounds a = frame.GetBounds(), b = path.GetBounds();
        // Comparing bounds proves something only if the outer path is a rectangle: a circle
        // doesn't reach the corners of its box.
        return IsSvgRectangle(frame) && a.left <= b.left && a.top <= b.top && a.right >= b.right &&
               a.bottom >= b.bottom;
    };
    // The two shortcuts return a path unchanged where the other cuts nothing off, which spares the
    // join. An empty outer path stays empty, as it hides everything.
    if (outer.IsEmpty() || contains(inner, outer)) return outer;
    if (contains(outer, inner)) return inner;
    return JoinSvgAreas(platform::intersect, outer, inner).value_or(inner);
}

void AddSvgClip(LPathBuilder path, LSvgStyle& style) {
    // Builds a new path and doesn't touch the old one, which the parent's style may share.
    if (style.clip) path = IntersectSvgClips(*style.clip, std::move(path));
    style.clip = std::make_shared<const LPathBuilder>(std::move(path));
}

LResult LSvgParser::Apply(const LXmlNode& element, LSvgStyle& style) {
    style.ApplyAttributes(definitions_, element);
    if (element.name == "use") {  // also moves its clip path
        // The shift comes first in the product, so x and y count in the element's own coordinates,
        // after its `transform`. They are cleared then, so that they can't count twice.
        style.transformation =
            platform::Affine{1, 0, 0, 1, style.Get(LSvgStyle::X), style.Get(LSvgStyle::Y)} * style.transformation;
        style.lengths[LSvgStyle::X] = style.lengths[LSvgStyle::Y] = {};
    }
    // The pointer stays valid while other filters are read below, since adding to a std::map
    // doesn't move its entries.
    const Filter* filter = style.filter && !clip_ && layers_.size() < kMaxLayers ? &GetFilter(*style.filter) : nullptr;
    if (filter && filter->hidesShapes) style.Fade(0);
    // Marks where the layers of this element begin, for the group that is inserted before them at
    // the end.
    const size_t layerCount = layers_.size();
    LResult result = LResult::Done;
    if (style.mask && !clip_) result = ApplyMask(*style.mask, style);
    // A mask inside of a mask can't become part of a plain path. This makes `ApplyMask` read the
    // content a second time, with `clip_` null, and then the inner mask is applied.
    if (style.mask && mask_.isRead) mask_.isPlain = false;  // clip paths ignore masks inside
    if (style.clipPath && result == LResult::Done) result = ApplyClipPath(*style.clipPath, style);
    if (!style.clipShape.empty() && !clip_ && layers_.size() < kMaxLayers) {
        layers_.push_back({document_.shapes.size(), LSvgCut{.shape = style.clipShape, .fontSize = style.fontSize},
                           style.transformation});
    }
    const bool isFiltered = filter && (filter->blur || filter->isOther);
    // Has to come before the filter's own layer and before the clip is taken out of the style: a
    // frame in the box becomes a layer below the blur, and any other one goes into that clip.
    if (isFiltered && filter->blur) AddFrame(*style.filter, "filterUnits", style);
    if (isFiltered) {
        layers_.push_back({document_.shapes.size(), LSvgFilter{style.filter, style.viewport}, style.transformation});
        if (filter->blur) layers_.back().effect = *filter->blur;
        // The shapes are added without the clip. Otherwise its edges would be blurred as well,
        // instead of cutting the blurred image sharply.
        layers_.back().clip = std::exchange(style.clip, nullptr);  // cuts what is blurred already
    }
    const bool isTogether = style.HasOwnOpacity() || style.blend != LBlendMode::Normal || style.isIsolated;
    if (isTogether && !clip_ && layers_.size() < kMaxLayers) {  // it is finished last
        // Takes opacity and blending out of the style, so that the shapes don't get them a second
        // time. If there is no room for the layer, they stay there and count for each shape.
        const LSvgGroup group = {style.TakeOpacity(), std::exchange(style.blend, LBlendMode::Normal)};
        // Goes before the mask, cut and filter layers of the same element, so that it fades and
        // blends their result.
        layers_.insert(layers_.begin() + static_cast<std::ptrdiff_t>(layerCount),
                       {document_.shapes.size(), group, style.transformation});
    }
    return result;
}

const LSvgParser::Filter& LSvgParser::GetFilter(const LXmlNode& element) {
    // The address of the element is the key, so a filter that many shapes use is read once.
    const auto [entry, isNew] = filters_.try_emplace(&element);
    if (isNew) {
        Filter& filter = entry->second;
        filter.blur = ReadSvgBlur(definitions_, element);
        filter.isOther = !filter.blur && CanPaintSvgFilter(element);
        const auto isStep = [](const LXmlNode& child) { return child.name.starts_with("fe"); };
        // A filter that refers to another one isn't empty, even without steps of its own. Filters
        // that can be neither painted nor taken for a shadow leave the shapes visible.
        const bool isEmpty = std::ranges::none_of(element.children, isStep) && GetSvgReference(element).empty();
        filter.hidesShapes = !filter.blur && !filter.isOther && (isEmpty || MakesOnlyShadow(element));
    }
    return entry->second;
}

LResult LSvgParser::ApplyClipPath(const LXmlNode& element, LSvgStyle& style) {
    if (!CanFollow(element)) return LResult::Done;
    const bool isInBox = GetXmlAttribute(element, "clipPathUnits") == "objectBoundingBox";
    LSvgStyle own = MakeStyleInPlace(element);
    own.viewport = style.viewport;
    const platform::Affine moved = ParseTransform(GetXmlAttribute(element, "transform"));
    // For a clip path in the box, the children are read as parts of a unit square, and `moved` is
    // handed to `AddCut`, since it has to come after the box is placed. Otherwise they go straight
    // into the document's coordinates.
    own.transformation = isInBox ? platform::Affine() : moved * style.transformation;
    LPathBuilder path;
    path.winding = true;
    references_.push_back(&element);
    // Clip paths can be met inside of masks and other clip paths, so the outer state is put aside.
    // With a failing child the loop is left by `break` and not by `return`, so that the state is
    // restored below.
    LPathBuilder* const outer = std::exchange(clip_, &path);
    const Mask outerMask = std::exchange(mask_, {});
    LResult result = LResult::Done;
    for (const LXmlNode& child : element.children) {
        if (!IsSvgShape(child.name) && child.name != "text" && child.name != "use") continue;  // groups show nothing
        LSvgStyle inner = own;
        result = ReadElement(child, inner);
        if (result != LResult::Done) break;
    }
    // The clip path may have one itself. It narrows `own.clip` after the children were read, and
    // then the finished path as a whole.
    if (own.clipPath && result == LResult::Done) {
        result = ApplyClipPath(*own.clipPath, own);
        if (own.clip) path = IntersectSvgClips(*own.clip, std::move(path));
    }
    clip_ = outer;
    mask_ = outerMask;
    references_.pop_back();
    // A cut in the box needs a layer, and layers need shapes in the document, which aren't there
    // now. A mask that is being read is therefore painted instead.
    if (isInBox && clip_) {
        mask_.isPlain = false;
    } else {
        AddCut(std::move(path), isInBox, style, moved);
    }
    return result;
}

bool LSvgParser::IsMaskedByItself(const LXmlNode& mask) const {
    // Follows the chain of masks that mask each other. The limit also ends the loop if the chain
    // runs into a circle that doesn't contain the first one.
    const LXmlNode* next = &mask;
    for (int i = 0; i < kMostMasks && next; ++i) {
        next = MakeStyleInPlace(*next).mask;
        if (next == &mask) return true;
    }
    return false;
}

// Only outside of clip paths and masks.
LResult LSvgParser::ApplyMask(const LXmlNode& element, LSvgStyle& style) {
    if (!CanFollow(element)) return LResult::Done;
    const bool isInBox = GetXmlAttribute(element, "maskContentUnits") == "objectBoundingBox";
    LSvgStyle own = MakeStyleInPlace(element);
    own.viewport = style.viewport;
    if (!isInBox) own.transformation = style.transformation;
    LPathBuilder path;
    path.winding = true;
    references_.push_back(&element);
    clip_ = &path;
    mask_ = {.isRead = true, .byOpacity = GoesByOpacity(definitions_, element)};
    // The first reading collects one path through `AddToMask` and adds no shapes to the document.
    // It also finds out whether such a path is enough.
    LResult result = WalkChildren(element, own);
    clip_ = nullptr;
    const Mask mask = std::exchange(mask_, {});
    // Without half-tones, a clip and an opacity do the same as the mask, and the shapes stay
    // shapes. A mask that shows nothing leaves an empty path, which hides everything.
    if (mask.isPlain) {
        style.Fade(mask.opacity);
        AddCut(std::move(path), isInBox, style);
    } else if (layers_.size() < kMaxLayers && result == LResult::Done) {
        LSvgSoftMask soft = {
            .byOpacity = mask.byOpacity, .isLinear = HasLinearLight(definitions_, element), .isInBox = isInBox};
        // The second reading takes place with an empty list, so that the mask's shapes land in
        // `soft` after swapping back, and those of the document are untouched.
        std::swap(soft.shapes, document_.shapes);
        const platform::Point farCorner = farCorner_;
        // Keeps the mask's shapes from widening the boxes of the layers outside, which must fit
        // what is masked. For the same reason the far corner is restored below.
        const size_t firstLayer = std::exchange(firstLayer_, layers_.size());
        result = WalkChildren(element, own);
        firstLayer_ = firstLayer;
        farCorner_ = farCorner;
        std::swap(soft.shapes, document_.shapes);
        layers_.push_back({document_.shapes.size(), std::move(soft), style.transformation});
    }

    AddFrame(element, "maskUnits", style);
    // The mask of a mask is applied to the same element, which then shows what both let through.
    // The reference is still on the stack here, for `CanFollow`.
    if (own.mask && result == LResult::Done && !IsMaskedByItself(element)) result = ApplyMask(*own.mask, style);
    references_.pop_back();
    return result;
}

// Hides what lies outside of the frame of a mask or filter. `units`: the attribute that says what its sides refer to.
void LSvgParser::AddFrame(const LXmlNode& element, std::string_view units, LSvgStyle& style) {
    const bool isInBox = GetXmlAttribute(element, units) != "userSpaceOnUse";
    const platform::Rect frame = ReadFrame(element, style, isInBox);
    LPathBuilder edge;
    // An empty frame leaves the path empty, which hides everything.
    if (!frame.empty()) edge.AddRect(frame.x, frame.y, frame.w, frame.h);
    if (!isInBox) edge.Transform(style.transformation);
    edge.winding = true;
    AddCut(std::move(edge), isInBox, style);
}

// `isInBox`: the path is a part of the box around what the element shows, and not in the document's coordinates.
void LSvgParser::AddCut(LPathBuilder path, bool isInBox, LSvgStyle& style, const platform::Affine& fromBox) {
    // A path in the document's coordinates can cut at once. One in the box has to wait in a layer,
    // since the box is known after all shapes have been read.
    if (!isInBox) {
        AddSvgClip(std::move(path), style);
    } else if (layers_.size() < kMaxLayers) {
        layers_.push_back({document_.shapes.size(), LSvgCut{std::move(path), fromBox}, style.transformation});
    }
}

bool LSvgParser::CanPaint() const { return used_.paintedPixels < kMaxPaintedPixels; }

bool LSvgParser::CanPaint(std::span<const LSvgShape> shapes) {
    const platform::Rect view = document_.GetView();
    for (const LSvgShape& shape : shapes) {
        if (used_.coverage > kMaxCoverage) return false;
        const platform::Bounds box =
            IntersectSvgBoxes(GetSvgBox({&shape, 1}), {view.x, view.y, view.right(), view.bottom()});
        // Counts the part of the view that the shape's box covers: half of the width and half of
        // the height add 0.25. What lies outside of the view costs nothing.
        if (!box.empty()) used_.coverage += box.width() / view.w * box.height() / view.h;
    }
    return CanPaint();
}

void LSvgParser::CountPixels(const std::optional<LSvgShape>& painted) {
    if (!painted) return;
    const LImageBuffer& pixels = *std::get<LSvgImage>(painted->geometry).pixels;
    used_.paintedPixels += std::max(int64_t{pixels.GetWidth()} * pixels.GetHeight(), kLeastPaintedPixels);
}

// Leads from a square with sides of 1 to the box around the shapes.
platform::Affine LSvgParser::Layer::PlaceBox() const {
    // No shape has widened the box yet. Otherwise, a box from (10, 5) to (30, 15) gives a scale of
    // 20 and 10 and a shift by (10, 5), so that (0.5, 0.5) leads to (20, 10).
    if (box.left > box.right) return {};
    return {box.width(), 0, 0, box.height(), box.left, box.top};
}

// `box`: that of a shape. The box around a turned one is that of its corners, as in browsers.
void LSvgParser::AddToBoxes(const platform::Bounds& box, const platform::Affine& toDocument) {
    LPathBuilder corners;
    corners.AddRect(box.left, box.top, box.width(), box.height());
    for (Layer& layer : std::span(layers_).subspan(firstLayer_)) {
        if (std::holds_alternative<LSvgGroup>(layer.effect)) continue;
        LPathBuilder placed = corners;
        // From the shape's coordinates to the document's and back into those of the layer's
        // element, since the box follows the axes of that element.
        placed.Transform(toDocument * layer.place.inverse());
        const platform::Bounds own = placed.GetBounds();
        layer.box = UniteSvgBoxes(layer.box, own);
    }
}

void LSvgParser::FinishLayer(Layer& layer) {
    // Also guarantees the `Finish` functions at least one shape; that of groups reads the first
    // one unchecked.
    if (layer.first >= document_.shapes.size()) return;
    std::visit([&](auto& effect) { Finish(effect, layer); }, layer.effect);
}

void LSvgParser::Finish(LSvgCut& cut, const Layer& layer) {
    const std::span<LSvgShape> content = std::span(document_.shapes).subspan(layer.first);
    const platform::Affine box = layer.PlaceBox();
    LPathBuilder& path = cut.path;
    if (cut.shape.empty()) {
        // Read from left to right: the unit square becomes the box, then the clip path's own
        // transformation moves it, then it goes to the document.
        path.Transform(box * cut.fromBox * layer.place);
    } else {
        // Turns the placement back into left, top, right and bottom: {20, 0, 0, 10, 10, 5} becomes
        // 10, 5, 30, 15.
        auto shape = ParseSvgClipShape(cut.shape, {box.tx, box.ty, box.tx + box.a, box.ty + box.d}, cut.fontSize);
        if (!shape) return;
        path = std::move(*shape);
        path.Transform(layer.place);
    }
    const platform::Bounds frame = path.GetBounds();
    const bool isRectangle = IsSvgRectangle(path);
    const auto clip = std::make_shared<const LPathBuilder>(std::move(path));
    for (LSvgShape& shape : content) {
        const platform::Bounds own = GetSvgBox({&shape, 1});
        // A rectangle around the whole shape would cut nothing off, so the shape stays without a
        // clip.
        const bool isInside = isRectangle && frame.left <= own.left && frame.top <= own.top &&
                              frame.right >= own.right && frame.bottom >= own.bottom;
        if (!isInside) AddClip(clip, {&shape, 1});
    }
}

void LSvgParser::Finish(LSvgSoftMask& mask, const Layer& layer) {
    const std::span<LSvgShape> content = std::span(document_.shapes).subspan(layer.first);
    if (!CanPaint(content) || !CanPaint(mask.shapes)) return;
    const platform::Affine place = layer.PlaceBox() * layer.place;
    // The shapes of a mask in the box were read in a unit square and are placed now that the box
    // is complete. Their clips are in the same units and have to follow.
    for (LSvgShape& shape : mask.shapes) {
        if (!mask.isInBox) break;
        shape.transformation = shape.transformation * place;
        if (!shape.clip) continue;
        LPathBuilder clip = *shape.clip;
        clip.Transform(place);
        shape.clip = std::make_shared<const LPathBuilder>(std::move(clip));
    }
    // The image is painted before the call, while `content` still refers to the shapes that are
    // removed in it.
    ReplaceByImage(layer.first, PaintSvgMasked(content, mask, document_.GetView()));
}

void LSvgParser::Finish(const LSvgFilter& filter, const Layer& layer) {
    const std::span<LSvgShape> content = std::span(document_.shapes).subspan(layer.first);
    if (CanPaint(content)) {
        auto image =
            PaintSvgFiltered(definitions_, filter, content, layer.place, layer.PlaceBox(), document_.GetView());
        // The work of the steps counts as coverage, and has to be added before the image is moved
        // away.
        if (image) used_.coverage += CountSvgFilterWork(*filter.element, std::get<LSvgImage>(image->geometry));
        ReplaceByImage(layer.first, std::move(image));
    }
    // Takes a new span, as `content` may refer to shapes that have been replaced.
    if (layer.clip) AddClip(layer.clip, std::span(document_.shapes).subspan(layer.first));
}

void LSvgParser::Finish(const LSvgBlur& blur, const Layer& layer) {
    std::vector<LSvgShape>& shapes = document_.shapes;
    const std::span<LSvgShape> content = std::span(shapes).subspan(layer.first);
    const platform::Rect view = document_.GetView();
    // The root of the determinant is the mean scale: with 2 across and 8 down it is 4, and a sigma
    // of 3 becomes 12.
    const double softness = blur.sigma * std::sqrt(std::abs(layer.place.determinant()));
    const bool isSharp = !blur.color && softness < kLeastSoftness * std::max(view.w, view.h);
    if (isSharp && !blur.keepsShapes) {
        // Subtracting the mapped origin removes the shift of the transformation, so that the
        // offset is turned and scaled only.
        const platform::Point by = layer.place.map(blur.offset) - layer.place.map({});
        for (LSvgShape& shape : content) Move(shape, by);
    }
    if (!isSharp && CanPaint(content)) {
        auto image = PaintSvgBlurred(task_, content, blur, layer.place, view);
        if (!blur.keepsShapes) {
            ReplaceByImage(layer.first, std::move(image));
        } else if (image) {
            CountPixels(image);
            // Inserted before the shapes, so that they are painted over it. This can move the
            // whole list, hence the new span below.
            shapes.insert(shapes.begin() + static_cast<std::ptrdiff_t>(layer.first), std::move(*image));
        }
    }
    if (layer.clip) AddClip(layer.clip, std::span(shapes).subspan(layer.first));
}

void LSvgParser::Finish(const LSvgGroup& group, const Layer& layer) {
    const std::span<LSvgShape> content = std::span(document_.shapes).subspan(layer.first);
    const bool isSeen = group.blend != LBlendMode::Normal || group.opacity < kHardlyTransparent;
    const auto isBlended = [](const LSvgShape& shape) { return shape.blend != LBlendMode::Normal; };
    const LSvgShape& first = content[0];
    // A single shape can show through itself, too, where its line lies on its fill.
    const bool hasParts = content.size() > 1 || (first.isLineClear && first.fill.kind && first.stroke.kind);
    bool isImage = hasParts && content.size() < kMostInImage && CanPaint(content);
    // Shapes that blend inside of the group are painted together even if the group is opaque, or
    // they would blend with what lies under it.
    if (isImage && !std::ranges::any_of(content, isBlended)) {
        // Paid before `Overlap` runs: 10 shapes cost 40960 pixels, whether or not an image comes
        // of it.
        used_.paintedPixels += std::ssize(content) * kPixelsForCheck;
        // Without overlaps, fading each shape looks the same as fading the group. With them it
        // doesn't: two shapes of 50 % would cover 75 % where they meet.
        isImage = isSeen && (content.size() == 1 || Overlap(content));
    }
    if (isImage) {
        if (auto canvas = MakeSvgCanvas(GetSvgBox(content), document_.GetView())) {
            PaintSvgShapes(content, canvas->place, canvas->image);
            canvas->image.Unpremultiply();
            ReplaceByImage(layer.first, MakeSvgImageShape(std::move(canvas->image), canvas->frame));
        }
    }
    const std::span<LSvgShape> left = std::span(document_.shapes).subspan(layer.first);
    for (LSvgShape& shape : left) {
        FadeSvgShape(shape, group.opacity);
        // A group that is down to one shape or image passes its blending on, even if it is Normal,
        // since there is nothing inside to blend with. Several shapes keep their own in a Normal
        // group.
        if (group.blend != LBlendMode::Normal || left.size() == 1) shape.blend = group.blend;
    }
}

void LSvgParser::ReplaceByImage(size_t first, std::optional<LSvgShape> image) {
    CountPixels(image);
    // The shapes go even if there is no image, and then nothing is shown in their place.
    document_.shapes.resize(first);
    if (image) document_.shapes.push_back(std::move(*image));
}

// Each shape of a clip path has its own rule for holes, and shows what it covers whatever the others do.
void LSvgParser::AddToClip(const LPathBuilder& outline) {
    const platform::Bounds a = clip_->GetBounds(), b = outline.GetBounds();
    // Paths that are apart or just touch can be appended without a join, but only if they have the
    // same rule for holes, as one path can't have two.
    const bool isApart = a.right <= b.left || a.left >= b.right || a.bottom <= b.top || a.top >= b.bottom;
    std::optional<LPathBuilder> joined;
    if (clip_->IsEmpty()) {
        joined = outline;
    } else if (!isApart || clip_->winding != outline.winding) {
        joined = JoinSvgAreas(platform::unite, *clip_, outline);
    }
    if (joined) {
        *clip_ = std::move(*joined);
    } else {
        clip_->Append(outline);
    }
}

// White parts of a mask show what lies under them, and black ones hide it again.
void LSvgParser::AddToMask(const LSvgGeometry& geometry, const LSvgStyle& style) {
    const auto add = [&](LPathBuilder part, const LSvgStyle::Paint& paint) {
        LPathBuilder& mask = *clip_;
        const Shade shade = GetShade(style, paint, mask_.byOpacity);
        const double opacity = style.GetOpacity() * paint.opacity;
        // Black on an empty mask has nothing to hide, and mustn't set the opacity either.
        if (shade == Shade::None || (shade == Shade::Black && mask.IsEmpty())) return;
        if (mask.IsEmpty()) {
            mask_.opacity = opacity;
        } else if (std::min(mask_.opacity, opacity) < 1) {
            // One opacity can stand for a single shape only. White at 0.5 beside white at 1
            // already needs two, so the mask has to be painted.
            mask_.isPlain = false;
        }
        if (shade == Shade::HalfTone) mask_.isPlain = false;
        if (!mask_.isPlain) return;
        part.Transform(style.transformation);
        // The clip is in the document's coordinates, so the part has to be transformed first.
        if (style.clip) part = IntersectSvgClips(*style.clip, std::move(part));
        if (!mask.IsEmpty()) {
            auto joined = JoinSvgAreas(shade == Shade::White ? platform::unite : platform::subtract, mask, part);
            // If the paths are too large to join, the mask counts as not plain and is painted
            // instead of being cut wrongly.
            mask_.isPlain = joined.has_value();
            if (joined) part = std::move(*joined);
        }
        mask = std::move(part);
    };
    LPathBuilder outline = MakeSvgOutline(geometry);
    outline.winding = !style.evenOdd;
    const double width = std::max(style.Get(LSvgStyle::StrokeWidth), 0.0);
    // The fill comes before the line, as in painting: a black line takes its width away from a
    // white fill, half of it inside the outline. A mere line has no area to fill.
    if (!std::holds_alternative<LSvgLine>(geometry)) add(outline, style.fill);
    if (width > 0 && style.stroke.on) add(MakeSvgLineArea(outline, style.MakeLine(width), width), style.stroke);
}
