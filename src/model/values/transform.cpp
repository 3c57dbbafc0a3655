/*
 * Turns the keyed placement of an object into matrices, and rewrites its keys when it changes
 * parents. Matrices multiply from the object outwards: its own comes first, then its parent's.
 * Each transform counts time from its own object's origin, so every step up the chain converts the
 * time as well. Links are kept on both sides, in parent_ and in children_ with indexInParent_, and
 * only LinkParent, Unlink and the destructor change them.
 */
#include "model/values/transform.h"

#include <algorithm>
#include <cmath>

#include "model/object.h"
#include "model/time_math.h"

namespace {

constexpr double kRadians = 0.01745329251;  // stored compositions rely on this precision

// Scales first, then turns: (a, b) is where the x axis goes and (c, d) where the y axis goes.
// ApplyMatrix takes a matrix apart by the same layout.
MVMatrix ScaleAndTurn(MVPoint scale, double degrees) {
    const double c = std::cos(degrees * kRadians), s = std::sin(degrees * kRadians);
    return {scale.x * c, scale.x * s, -scale.y * s, scale.y * c};
}

bool IsFlat(MVPoint scale) { return IsNearZero(scale.x) || IsNearZero(scale.y); }

MVMatrix MakeMatrix(const MVTransform& transform, MVPoint scale, double time) {
    const MVPoint anchor = transform.GetAnchor().GetValueAtTime(time);
    MVMatrix matrix = ScaleAndTurn(scale, transform.GetRotation().GetValueAtTime(time));
    // Chosen so that the anchor lands on the position. With anchor (1, 0), scale 2, a turn of 90
    // degrees and position (5, 5), the anchor maps to (0, 2), so the origin is (5, 3).
    const MVPoint origin = transform.GetPosition().GetValueAtTime(time) - matrix.mapOffset(anchor);
    matrix.tx = origin.x;
    matrix.ty = origin.y;
    return matrix;
}

// Never returns a value near zero, so the matrices made from it can be inverted and ApplyMatrix
// can divide by it. Without a usable key it is 1; of two equally near keys the first in the list
// wins.
double GetFullScale(const MVPointParameter& scale, double MVPoint::*side, double time) {
    const double now = scale.GetValueAtTime(time).*side;
    if (!IsNearZero(now)) return now;
    const MVAnimationKey<MVPoint>* nearest = nullptr;
    for (const auto& key : scale.Keys()) {
        if (IsNearZero(key.value.*side)) continue;
        if (!nearest || std::abs(key.time - time) < std::abs(nearest->time - time)) nearest = &key;
    }
    return nearest ? nearest->value.*side : 1;
}

// The scale at that time. For what grows from nothing or shrinks to it, the scale at the nearest key where it can be
// seen: nothing can keep its place in an object without size.
MVPoint GetFullScale(const MVPointParameter& scale, double time) {
    // Each side is looked up on its own, so width and height may come from different keys.
    return {GetFullScale(scale, &MVPoint::x, time), GetFullScale(scale, &MVPoint::y, time)};
}

MVMatrix GetFullWorldMatrix(const MVTransform& transform, double time) {
    MVMatrix matrix;
    for (const MVTransform* each = &transform; each; each = each->GetParentTransform()) {
        // The time is still that of this transform here; it may be converted only after its matrix
        // is made.
        matrix = matrix * MakeMatrix(*each, GetFullScale(each->GetScale(), time), time);
        time = each->GetParentTime(time);
    }
    return matrix;
}

// True if the object, or anything that is attached to it, is there at that time of the object.
bool IsAnyThere(const MVTransform& transform, double time) {
    const auto* const object = static_cast<const MVObject*>(transform.Parent());
    const double passed = object ? time - static_cast<double>(object->inPoint) : 0;
    // The end is exclusive: with inPoint 0 and duration 500, the object is there at 499 but not at
    // 500. A transform without an object counts as there.
    if (!object || (passed >= 0 && passed < static_cast<double>(object->duration))) return true;
    return std::ranges::any_of(transform.GetChildTransforms(), [=](const MVTransform* child) {
        // The lead is added on the way to the parent, so it is subtracted on the way down to a
        // child.
        return IsAnyThere(*child, time - static_cast<double>(child->GetParentLead()));
    });
}

}  // namespace

MVTransform::MVTransform() : MVModelNode(MVNodeType::Transform, MVPropertyId::Transform) {
    const MVAnimationBase::Range units = {-10000, 10000, 100};
    // The order of these five must match the indices 0 to 4 that the getters in the header pass.
    AppendChild(std::make_unique<MVPointParameter>(MVPropertyId::Anchor, units));
    AppendChild(std::make_unique<MVPointParameter>(MVPropertyId::Position, units)).userData = MVKey::Automatic;
    AppendChild(
        std::make_unique<MVPointParameter>(MVPropertyId::Scale, MVAnimationBase::Range{-100, 100, 100}, MVPoint{1, 1}));
    AppendChild(std::make_unique<MVNumberParameter>(MVPropertyId::Rotation, MVAnimationBase::Range{-1e7, 1e7, 1}));
    AppendChild(std::make_unique<MVNumberParameter>(MVPropertyId::Opacity, MVAnimationBase::Range{0, 1, 100}, 1));
}

MVTransform::MVTransform(const MVTransform& other, MVCopy copy)
    : MVModelNode(other, copy), keepsProportions(other.keepsProportions), parentDelay(other.parentDelay) {
    // Linking enters the copy in the parent's list, which Unlink later relies on. The transforms
    // attached to the original stay with it.
    LinkParent(other.parent_);
}

MVTransform::~MVTransform() {
    Unlink();
    // Attached transforms aren't owned. They go on without a parent and without compensation, so
    // they may jump.
    for (MVTransform* child : children_) child->parent_ = nullptr;
}

std::unique_ptr<MVModelNode> MVTransform::Clone(MVCopy copy) const {
    return std::make_unique<MVTransform>(*this, copy);
}

MVMatrix MVTransform::GetLocalMatrix(double time) const {
    return MakeMatrix(*this, GetScale().GetValueAtTime(time), time);
}

// Uses the scales as they are, even zero, so the result may have no inverse. Where one is needed,
// GetFullWorldMatrix stands in.
MVMatrix MVTransform::GetWorldMatrix(double time) const {
    MVMatrix matrix = GetLocalMatrix(time);
    for (const MVTransform* each = this; each->parent_; each = each->parent_) {
        time = each->GetParentTime(time);
        matrix = matrix * each->parent_->GetLocalMatrix(time);
    }
    return matrix;
}

MVMatrix MVTransform::GetParentMatrix(double time) const {
    return parent_ ? parent_->GetWorldMatrix(GetParentTime(time)) : MVMatrix();
}

bool MVTransform::IsAnimated() const {
    for (const MVTransform* t = this; t; t = t->parent_) {
        if (t->GetAnchor().HasKeys() || t->GetPosition().HasKeys() || t->GetScale().HasKeys() ||
            t->GetRotation().HasKeys()) {
            return true;
        }
    }
    return false;
}

bool MVTransform::IsBelow(const MVTransform& other) const {
    for (const MVTransform* above = parent_; above; above = above->parent_) {
        if (above == &other) return true;
    }
    return false;
}

// The last child takes the free place, which avoids a search but changes the order. Without B, the
// list A, B, C, D becomes A, D, C, and D gets index 1. If this is the last child itself, it is
// only popped.
void MVTransform::Unlink() {
    if (!parent_) return;
    MVTransform* last = parent_->children_.back();
    parent_->children_[indexInParent_] = last;
    last->indexInParent_ = indexInParent_;
    parent_->children_.pop_back();
    parent_ = nullptr;
}

void MVTransform::LinkParent(MVTransform* parent) {
    // The old link is gone even if the new parent is then refused; SetParent checks for that
    // beforehand.
    Unlink();
    if (!parent || parent == this || parent->IsBelow(*this)) return;
    parent_ = parent;
    indexInParent_ = parent->children_.size();
    parent->children_.push_back(this);
}

int64_t MVTransform::GetParentLead() const {
    if (!parent_) return 0;
    const auto getOrigin = [](const MVTransform& transform) {
        const auto* const object = static_cast<const MVObject*>(transform.Parent());
        return object ? object->origin : 0;
    };
    // With origins 3000 and 1000 and a delay of 200, the lead is 1800: the object's time 0 meets
    // 1800 of the parent, 200 earlier than without the delay.
    return getOrigin(*this) - getOrigin(*parent_) - parentDelay;
}

void MVTransform::SetParent(MVTransform* parent, double time) {
    if (parent == parent_ || parent == this || (parent && parent->IsBelow(*this))) return;
    if (!IsAnyThere(*this, time)) {
        // Not null here, since IsAnyThere is true for a transform without an object. The time is
        // moved to the nearest one from the start to the last millisecond, or to the start if the
        // duration is 0.
        const auto* const object = static_cast<const MVObject*>(Parent());
        const auto start = static_cast<double>(object->inPoint);
        time = std::clamp(time, start, start + static_cast<double>(std::max<int64_t>(object->duration - 1, 0)));
    }
    // Brings the values into world coordinates. This has to come before LinkParent, because
    // GetParentTime still needs the old parent and its delay.
    if (parent_) ApplyMatrix(GetFullWorldMatrix(*parent_, GetParentTime(time)), time);
    LinkParent(parent);
    parentDelay = 0;
    // From the world into the new parent. The delay is cleared first, as it would shift the time
    // at which the parent is read.
    if (parent) ApplyMatrix(GetFullWorldMatrix(*parent, GetParentTime(time)).inverse(), time);
}

void MVTransform::ApplyMatrix(const MVMatrix& matrix, double time) {
    const MVPoint scale = GetFullScale(GetScale(), time);
    const double rotation = GetRotation().GetValueAtTime(time);

    // The position is where the anchor lands in the outer coordinates, so the matrix applies to it
    // directly and the anchor stays untouched. Offsets leave out the matrix's shift, which doesn't
    // change a difference.
    GetPosition().MapValues([&](MVPoint point) { return matrix.map(point); },
                            [&](MVPoint offset) { return matrix.mapOffset(offset); });

    const MVMatrix shape = ScaleAndTurn(scale, rotation) * matrix;
    double angle = std::atan2(shape.b, shape.a);
    // What is mirrored isn't turned over: its upper side stays there.
    const bool isTurnedOver = (shape.d * std::cos(angle) - shape.c * std::sin(angle)) * scale.y < 0;
    // Half a turn further, which makes the new width negative instead. Mirroring an unturned
    // object left to right gives 180 degrees at first; here it becomes 0 degrees with scale (-1,
    // 1).
    if (isTurnedOver) angle = std::atan2(-shape.b, -shape.a);
    const double c = std::cos(angle), s = std::sin(angle);
    const MVPoint newScale = {shape.a * c + shape.b * s, shape.d * c - shape.c * s};
    // Nothing sensible can be read from a flat shape. Rotation and scale stay as they are, but the
    // position has already moved.
    if (IsFlat(newScale)) return;

    // Rotates the shortest way, so that full turns between keys are kept.
    const double degrees = angle / kRadians;
    // From 730 degrees to an angle of 40 this is 720 + 40 - 730 = 30, so the rotation becomes 760
    // and not 40.
    double turn = 360 * std::round((rotation - degrees) / 360) + degrees - rotation;
    turn -= 360 * std::round(turn / 360);
    const double direction = matrix.determinant() < 0 ? -1 : 1;  // what is mirrored turns the other way
    // Other keys keep their distance from the value at this time: as 730 becomes 760, 700 becomes
    // 730, or 790 if mirrored.
    GetRotation().MapValues([&](double value) { return rotation + turn + direction * (value - rotation); },
                            [&](double offset) { return direction * offset; });

    // As a factor it keeps the proportions between keys, and a key of 0 stays 0.
    const MVPoint growth = {newScale.x / scale.x, newScale.y / scale.y};
    const auto grow = [&](MVPoint value) { return MVPoint{value.x * growth.x, value.y * growth.y}; };
    GetScale().MapValues(grow, grow);
}
