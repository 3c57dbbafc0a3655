/*
 * Holds what all objects share: their fixed set of properties, their bounds within masks, and
 * edits that must keep picture and timing together. Bounds are found in the object's own units,
 * clipped to the masks and then mapped by the world matrix. Edits of the anchor or speed rewrite
 * keys along with the plain fields, since a change of one alone would shift the object or its
 * animation. LinkCopiedParents completes a copy of several objects, once all of them exist.
 */
#include "model/object.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>
#include <utility>

#include "model/time_math.h"
#include "model/values/moving_offset.h"
#include "model/values/plane_geometry.h"

namespace {

constexpr double kEraserPixels = 500;  // pixels in a unit
constexpr double kRounding = 1e-5;     // more than undo and files change a place, which keep six decimals

// Keeps the shape of the curve after the times of its keys were multiplied by `factor`.
void ScaleHandles(MVAnimationBase& parameter, double factor) {
    VisitParameter(parameter, [=](auto& typed) {
        for (auto& key : typed.Keys()) {
            // With a negative factor the keys run in reverse, so the handle towards the next key
            // now points to the previous one. For a factor of -2, a next handle at 100 becomes a
            // previous handle at -200.
            if (factor < 0) std::swap(key.previous, key.next);
            key.previous.time *= factor;
            key.next.time *= factor;
        }
    });
}

}  // namespace

MVObject::MVObject(MVNodeType type, std::string name)
    : MVModelNode(type, MVPropertyId::Object), name_(std::move(name)) {
    // GetTransform, GetVolume, GetMasks and GetEffects rely on these places, 0 to 3. Children that
    // a derived type appends come after them.
    AppendChild(std::make_unique<MVTransform>());
    AppendChild(std::make_unique<MVNumberParameter>(MVPropertyId::Volume, MVAnimationBase::Range{-48, 12}));
    AppendChild(std::make_unique<MVMaskList>());
    AppendChild(std::make_unique<MVEffectList>());
}

MVObject::MVObject(const MVObject& other, MVCopy copy)
    : MVModelNode(other, copy),
      inPoint(other.inPoint),
      origin(other.origin),
      duration(other.duration),
      blendMode(other.blendMode),
      speed(other.speed),
      stillFrom(other.stillFrom),
      lostEnd(other.lostEnd),
      flags(other.flags),
      name_(other.name_) {
    selected = copy == MVCopy::Exact && other.selected;
    erasedDiscs = other.erasedDiscs;
    eraserSize = other.eraserSize;
    isSketch = other.isSketch;
    // An exact copy keeps the selection of its keys too; in a copy for the user it is cleared
    // below.
    if (copy == MVCopy::Exact) return;
    for (MVAnimationBase* parameter : CollectParameters(*this)) {
        for (MVKey& key : parameter->KeyList()) key.Set(MVKey::Selected, false);
    }
}

// The volume isn't seen, and the opacity changes nothing but how the finished image is blended.
bool MVObject::IsAnimated() const {
    return GetTransform().IsAnimated() || std::ranges::any_of(GetChildren(), [this](const auto& child) {
               // The transform has answered for itself already; counting its keys here would bring
               // the opacity back in.
               if (child.get() == &GetTransform() || child.get() == &GetVolume()) return false;
               if (!UsesProperty(child->Id())) return false;
               return IsParameter(child->Type()) ? static_cast<const MVAnimationBase&>(*child).HasKeys()
                                                 : HasKeysBelow(*child);
           });
}

MVRectangle MVObject::UniteBounds(std::vector<double> times) const {
    // Starts with time 0, so the result is defined even without any times. The extent is united
    // from samples, at the given times and at those added between them.
    MVRectangle extent = GetBoundsAtTime(0);
    AddTimesBetween(times);  // with handles, values may swing past their keys
    for (const double time : times) extent = Unite(extent, GetBoundsAtTime(time));
    return extent;
}

MVRectangle MVObject::ClipBoundsToMasks(const MVRectangle& bounds, double time) const {
    // Without an enabled mask the object isn't clipped at all.
    if (std::ranges::none_of(GetMasks().Masks(), &MVMask::enabled)) return bounds;
    MVRectangle masks;
    for (const MVMask& mask : GetMasks().Masks()) {
        // The boxes come from the paths alone, without expansion or feather.
        if (mask.enabled) masks = Unite(masks, mask.GetVertexPath().GetBoxAtTime(time));
    }
    if (masks.empty()) masks = {};
    // The overlap of both: bounds from 0 to 10 and masks from 4 to 20 give 4 to 10.
    return {std::max(bounds.left, masks.left), std::max(bounds.top, masks.top), std::min(bounds.right, masks.right),
            std::min(bounds.bottom, masks.bottom)};
}

MVQuad MVObject::GetQuadAtTime(double time) const {
    const MVRectangle seen = ClipBoundsToMasks(GetBoundsAtTime(time), time);
    // Clipped before the mapping, while the box is still parallel to the axes of the object; after
    // a rotation only a quad can describe it.
    return TransformQuad(GetTransform().GetWorldMatrix(time), MVQuad(seen));
}

MVPoint MVObject::LocalToWorld(MVPoint point, double time) const {
    return GetTransform().GetWorldMatrix(time).map(point);
}

MVPoint MVObject::WorldToLocal(MVPoint point, double time) const {
    return GetTransform().GetWorldMatrix(time).inverse().map(point);
}

bool MVObject::IsAnchorCentred(double time) const {
    const MVPointParameter &anchor = GetTransform().GetAnchor(), &position = GetTransform().GetPosition();
    // An anchor counts as never set only if there is no parent, and neither anchor nor position
    // has keys or a constant other than zero.
    const bool isNew = !GetTransform().GetParentTransform() && !anchor.HasKeys() && !position.HasKeys() &&
                       anchor.constant == MVPoint() && position.constant == MVPoint();  // unlike an arm at its shoulder
    const MVPoint offset = ClipBoundsToMasks(GetBoundsAtTime(time), time).middle() - anchor.GetValueAtTime(time);
    return isNew || std::hypot(offset.x, offset.y) < kRounding;
}

void MVObject::CentreAnchor(double time) {
    MVTransform& transform = GetTransform();
    MVPointParameter &anchor = transform.GetAnchor(), &position = transform.GetPosition();
    // Measured at this one time, but applied below to the anchor at all times.
    const MVPoint offset = ClipBoundsToMasks(GetBoundsAtTime(time), time).middle() - anchor.GetValueAtTime(time);
    if (IsNearZero(offset.x) && IsNearZero(offset.y)) return;

    // The object stays where it was at every time: the position follows the anchor, also while it turns or grows.
    std::vector<double> corners = transform.GetRotation().CopyKeyTimes();
    for (const double at : transform.GetScale().CopyKeyTimes()) corners.push_back(at);
    // The offset is in the object's own units, but the position needs it turned and scaled: at
    // twice the size, 0.1 of anchor takes 0.2 of position. That changes with the keys of rotation
    // and scale, whose times are therefore collected as corners.
    const auto getOffset = [&](double at) { return transform.GetLocalMatrix(at).mapOffset(offset); };
    const auto* composition = As<MVProjectItem>(Parent());
    // Without a composition as parent, the frame rate is passed as 0.
    AddMovingOffset(position, {getOffset, corners}, origin, composition ? composition->format.frameRate : 0);
    // Handles are kept as they are, since moving all values by the same offset leaves the shape of
    // the curve unchanged.
    anchor.MapValues([=](MVPoint point) { return point + offset; }, [](MVPoint handle) { return handle; });
}

void MVObject::OffsetAnchorAndMasks(MVPoint offset) {
    MVPointParameter& anchor = GetTransform().GetAnchor();
    // With keys the constant is left alone, and each key is moved instead. The position isn't
    // adapted here, unlike in CentreAnchor.
    if (!anchor.HasKeys()) anchor.constant = anchor.constant + offset;
    for (auto& key : anchor.Keys()) key.value = key.value + offset;
    const MVMatrix move = {.tx = offset.x, .ty = offset.y};
    for (MVMask& mask : GetMasks().Masks()) mask.GetVertexPath().Transform(move);
}

int64_t MVObject::GetFullDuration() const {
    const int64_t source = GetSourceDuration();
    // A source of 10000 ms lasts 5000 at a speed of 2, and 20000 at -0.5, as the direction doesn't
    // matter. Without a source, the end of the visible span counts.
    return source ? LimitTime(RoundToInteger(static_cast<double>(source) / std::abs(speed))) : inPoint + duration;
}

int64_t MVObject::GetPlayedDuration() const {
    // `stillFrom` counts from the origin, like `inPoint`: a pause at 3000 with an in-point of 1000
    // leaves 2000 ms. A pause before the in-point gives 0, one after the end the whole duration.
    return stillFrom > 0 ? std::clamp<int64_t>(stillFrom - inPoint, 0, duration) : duration;
}

void MVObject::ChangeSpeed(double newSpeed) {
    if (IsNearZero(newSpeed) || IsNearZero(speed)) return;
    // Times shrink as the speed grows: from 1 to -2 the factor is -0.5, and its sign tells that
    // the direction changes.
    const double factor = speed / newSpeed;
    const auto scaled = [&](int64_t time) {
        return LimitTime(RoundToInteger(static_cast<double>(time) * std::abs(factor)));
    };

    // The time span is mirrored, since the end becomes the start.
    const int64_t end = GetFullDuration();
    for (MVAnimationBase* parameter : CollectParameters(*this)) {
        parameter->MapKeyTimes(factor < 0 ? static_cast<double>(end) : 0, factor);
        ScaleHandles(*parameter, factor);
    }
    // Uses the old duration, so it must come before the next line. With a full duration of 10000
    // and a factor of -0.5, a span from 1000 to 5000 becomes 2500 to 4500.
    inPoint = scaled(factor > 0 ? inPoint : end - inPoint - duration);
    duration = std::max<int64_t>(std::abs(scaled(duration)), 1);  // so that it can be slowed down again
    // A change of direction drops the pause; 0 stays 0 in either case. `lostEnd` isn't scaled, as
    // it counts in the time of the source.
    stillFrom = factor > 0 ? scaled(stillFrom) : 0;
    speed = newSpeed;
}

// The radius is stored in units: 10 pixels become 0.02.
void MVObject::AddEraserPoint(MVPoint point, double pixels) { erasedDiscs.push_back({point, pixels / kEraserPixels}); }

void MVObject::RestoreEraserPoints(MVPoint point) {
    std::erase_if(erasedDiscs, [&](const ErasedDisc& disc) {
        // Only the distance to the centre of a disc counts, not its radius, and a disc goes as a
        // whole.
        return std::hypot(disc.centre.x - point.x, disc.centre.y - point.y) <= eraserSize;
    });
}

void LinkCopiedParents(std::span<MVObject* const> originals, std::span<MVObject* const> copies, int64_t time) {
    std::unordered_map<const MVTransform*, MVTransform*> copyOf;
    // Both spans must be in the same order, with an original for each copy. The map is complete
    // before any link is replaced, so a parent may come after its child.
    for (size_t i = 0; i < copies.size(); ++i) copyOf[&originals[i]->GetTransform()] = &copies[i]->GetTransform();
    std::vector<MVObject*> separated;
    for (MVObject* const copy : copies) {
        MVTransform& transform = copy->GetTransform();
        const auto parent = copyOf.find(transform.GetParentTransform());
        if (parent != copyOf.end()) {
            transform.LinkParent(parent->second);
        } else {
            // Copies whose original had no parent land here as well.
            separated.push_back(copy);
        }
    }
    // Only now, as what is attached to them tells whether they stay where they are then.
    for (MVObject* const copy : separated) copy->GetTransform().SetParent(nullptr, copy->GetLocalTime(time));
}

MVObjectNull::MVObjectNull(std::string name, MVPoint position) : MVObject(MVNodeType::NullObject, std::move(name)) {
    GetTransform().GetPosition().constant = position;
    GetTransform().GetAnchor().constant = position + MVPoint{0.05, 0.05};
}

std::unique_ptr<MVModelNode> MVObjectNull::Clone(MVCopy copy) const {
    return std::make_unique<MVObjectNull>(*this, copy);
}
