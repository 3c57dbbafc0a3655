#include "render/object_look.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "imaging/core/pixel_view.h"
#include "model/values/gradient_brush.h"
#include "model/values/plane_geometry.h"

namespace {

// The relative rounding error of a scale while an object only turns. For any other scale the stroke is made again: its
// curves are approximated for the scale, and a frame must not depend on the frames before it.
constexpr double kRounding = 1e-6;
constexpr size_t kMostStrokes = 100;  // of an object, since its composition may be shown in several sizes
constexpr size_t kMostPictures = 100;

// Erased discs that are this close, in radii, look like a band.
constexpr double kBandGap = 0.75;
constexpr double kBandRadius = 100, kBandTolerance = 1;  // the size in which the outline of a band is made

// Returns true if the value has changed.
template <class T>
bool Update(T& kept, const T& value) {
    if (kept == value) return false;
    kept = value;
    return true;
}

// Paths share their elements, and copy them before a change. So equal addresses mean equal paths.
bool IsSame(const platform::Path& kept, const platform::Path& path) {
    return kept.elements().data() == path.elements().data();
}

platform::Stroke MakeRoundStroke(double width) {
    return {.width = width, .cap = platform::Stroke::RoundCap, .join = platform::Stroke::RoundJoin};
}

platform::Path MakeStroke(const platform::Path& outline, double width, double scale) {
    platform::Path pixels, stroke;
    pixels.add(outline, {scale, 0, 0, scale, 0, 0});
    const auto elements = outline.elements();
    if (elements.back().kind != 'Z' && elements.back().p == elements.front().p &&
        std::ranges::count(elements, 'M', &platform::Path::Element::kind) == 1) {
        pixels.close();  // both ends meet, and get a join there
    }
    stroke.add(pixels.stroked(MakeRoundStroke(width * scale)), {1 / scale, 0, 0, 1 / scale, 0, 0});
    return stroke;
}

// The eraser leaves many discs on its way. One band for all of them is painted much faster.
platform::Path MakeBand(std::span<const MVObject::ErasedDisc> discs) {
    platform::Path path;
    const MVPoint first = discs.front().centre;
    const double radius = discs.front().radius, scale = radius / kBandRadius;
    if (std::ranges::all_of(discs, [&](const auto& disc) { return disc.centre == first; })) {
        path.addEllipse({first.x - radius, first.y - radius, 2 * radius, 2 * radius});
        return path;
    }
    MVVertexPath middle;
    for (const MVObject::ErasedDisc& disc : discs) {
        const MVPoint at = (disc.centre - first) / scale;
        middle.constant.push_back({at, at, at});
    }
    middle.SmoothStroke(kBandTolerance);
    path.add(middle.BuildPathAtTime(0).GetPath().stroked(MakeRoundStroke(2 * kBandRadius)),
             {scale, 0, 0, scale, first.x, first.y});
    return path;
}

}  // namespace

MVObjectLook& MVObjectLook::Of(std::shared_ptr<void>& look) {
    if (!look) look = std::make_shared<MVObjectLook>();
    return *static_cast<MVObjectLook*>(look.get());
}

const LPathBuilder& MVObjectLook::GetOutline(const MVObjectShape& shape, double time) {
    const MVVertexPath& path = shape.GetVertexPath();
    MVVertices blend;
    const MVVertices& vertices = path.GetValueAtTime(time, blend);
    const bool isMoved = Update(vertices_, vertices), isJoinedAnew = Update<MVPathLayout>(layout_, path);
    if (isMoved || isJoinedAnew) {
        outline_ = path.BuildPath(vertices);
        fill_ = nullptr;
    }
    return outline_;
}

MVDrawing::FillRef MVObjectLook::GetFill(const MVObjectShape& shape, double time, uint8_t alpha) {
    if (shape.fillKind == MVObjectShape::None) return nullptr;
    if (Update(kind_, shape.fillKind)) fill_ = nullptr;
    if (shape.fillKind == MVObjectShape::Solid) {
        return GetFill(outline_.GetPath(), outline_.winding,
                       {shape.GetFillColor().GetValueAtTime(time).ToGuiColor(), alpha});
    }
    MVGradient blend = {.stops = {}};
    if (Update(gradient_, shape.GetGradient().GetValueAtTime(time, blend))) fill_ = nullptr;
    if (Update(strokeWidth_, shape.GetStrokeWidth().GetValueAtTime(time))) fill_ = nullptr;
    if (Update(color_.alpha, alpha)) fill_ = nullptr;
    if (!fill_) {
        const auto brush = CreateGradientBrush(gradient_, shape.GetBoundsAtTime(time, outline_), alpha);
        fill_ = std::make_shared<const MVDrawing::Fill>(outline_.GetPath(),
                                                        brush.value_or(SolidBrush({0, 0, 0, alpha})), outline_.winding);
    }
    return fill_;
}

MVDrawing::FillRef MVObjectLook::GetFill(const platform::Path& outline, bool winding, LGuiColorAlpha color) {
    if (Update(color_, color) || !fill_ || !IsSame(fill_->path, outline)) {
        fill_ = std::make_shared<const MVDrawing::Fill>(outline, SolidBrush(color), winding);
    }
    return fill_;
}

MVDrawing::FillRef MVObjectLook::GetStroke(const platform::Path& outline, double width, double scale,
                                           LGuiColorAlpha color, uint64_t shownBy) {
    const auto fits = [&](const Stroke& stroke) {
        return stroke.width == width && std::abs(scale - stroke.scale) <= kRounding * scale &&
               IsSame(stroke.outline, outline);
    };
    auto found = std::ranges::find_if(strokes_, fits);
    if (found == strokes_.end()) {
        std::erase_if(strokes_, [&](const Stroke& stroke) {
            return stroke.shownBy == shownBy || !IsSame(stroke.outline, outline);
        });
        if (strokes_.size() == kMostStrokes) strokes_.erase(strokes_.begin());
        const platform::Path path = MakeStroke(outline, width, scale);
        strokes_.push_back({outline, width, scale, color, shownBy,
                            std::make_shared<const MVDrawing::Fill>(path, SolidBrush(color), true)});
        found = strokes_.end() - 1;
    } else if (Update(found->color, color)) {
        found->fill = std::make_shared<const MVDrawing::Fill>(found->fill->path, SolidBrush(color), true);
    }
    return found->fill;
}

const platform::Path& MVObjectLook::GetErased(std::vector<MVObject::ErasedDisc> discs) {
    if (discs_ == discs) return erased_;
    discs_ = std::move(discs);
    erased_.clear();
    const auto isApart = [](const MVObject::ErasedDisc& a, const MVObject::ErasedDisc& b) {
        const MVPoint way = b.centre - a.centre;
        return a.radius != b.radius || !(std::hypot(way.x, way.y) <= kBandGap * a.radius);
    };
    size_t count = 0;
    for (auto first = discs_.begin(); first != discs_.end();) {
        const auto last = std::adjacent_find(first, discs_.end(), isApart);
        const auto end = last == discs_.end() ? last : last + 1;
        if (count == bands_.size()) bands_.emplace_back();
        Band& band = bands_[count++];
        if (!std::ranges::equal(band.discs, std::span(first, end))) {
            band.discs.assign(first, end);
            band.outline = MakeBand(band.discs);
        }
        erased_.add(band.outline);
        first = end;
    }
    bands_.resize(count);
    return erased_;
}

const MVCachedImage& MVObjectLook::GetPicture(const platform::Image& picture) {
    const auto known =
        std::ranges::find(pictures_, picture.impl(), [](const auto& entry) { return entry.first.impl(); });
    if (known != pictures_.end()) return *known->second;
    if (pictures_.size() == kMostPictures) pictures_.clear();
    LImageBuffer pixels;  // a copy, since a frame that is still being painted may outlast the text
    (void)pixels.CopyFrom(WrapPixels(picture.pixels()));
    return *pictures_.emplace_back(picture, std::make_unique<MVCachedImage>(std::move(pixels))).second;
}
