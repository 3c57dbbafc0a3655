/*
 * Creates vector shapes with their parameters and measures them. The bounds at one time are the
 * box of the outline, widened by the stroke. The extent collects the times at which either may
 * turn and leaves the rest to UniteBounds.
 */
#include "model/shape_object.h"

#include "corelib/settings/variants.h"

MVObjectShape::MVObjectShape(std::string name) : MVObject(MVNodeType::ShapeObject, std::move(name)) {
    using Range = MVAnimationBase::Range;
    const bool startsBlack = IsVariantOn("Objectfillcol");
    const MVColor fill = startsBlack ? MVColor() : MVColor{0, 128 / 255.0, 0};
    // The order of these five calls matches the numbers 4 to 8 that the getters pass to
    // GetProperty.
    AppendChild(std::make_unique<MVVertexPath>(MVPropertyId::VertexPath));
    AppendChild(std::make_unique<MVColorParameter>(MVPropertyId::FillColor, Range{0, 1}, fill));
    AppendChild(std::make_unique<MVColorParameter>(MVPropertyId::StrokeColor, Range{0, 1}));
    AppendChild(std::make_unique<MVNumberParameter>(MVPropertyId::StrokeWidth, Range{0, 10000, 100}));
    AppendChild(std::make_unique<MVGradientParameter>(MVPropertyId::Gradient));
}

std::unique_ptr<MVModelNode> MVObjectShape::Clone(MVCopy copy) const {
    return std::make_unique<MVObjectShape>(*this, copy);
}

MVRectangle MVObjectShape::GetBoundsAtTime(double time) const {
    return GetBoundsAtTime(time, GetVertexPath().BuildPathAtTime(time));
}

MVRectangle MVObjectShape::GetBoundsAtTime(double time, const LPathBuilder& outline) const {
    // Without this, a shape with no outline would get a box as large as its stroke.
    if (outline.IsEmpty()) return {};
    const platform::Bounds box = outline.GetBounds();
    // Half of the stroke lies outside the outline: a width of 10 turns 0 to 100 into -5 to 105.
    const double stroke = GetStrokeWidth().GetValueAtTime(time) / 2;
    return {box.left - stroke, box.top - stroke, box.right + stroke, box.bottom + stroke};
}

MVRectangle MVObjectShape::GetExtent() const {
    std::vector<double> times = GetVertexPath().CopyKeyTimes();
    for (const double time : GetStrokeWidth().CopyKeyTimes()) times.push_back(time);
    return UniteBounds(std::move(times));
}

// Without keys the path never changes, so time 0 speaks for all times. A path with keys counts as
// not empty, unexamined.
bool MVObjectShape::HasEmptyPath() const {
    return !GetVertexPath().HasKeys() && GetVertexPath().GetBoxAtTime(0).empty();
}
