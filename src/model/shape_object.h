// Vector shapes: an outline with a fill and a stroke.
#pragma once

#include "model/object.h"

// The outline, colours, stroke width and gradient are parameters of their own, which the getters
// find by their id. Only `fillKind` is a plain value: it has no keys, and the copy constructor
// must copy it itself.
class MVObjectShape : public MVObject {
public:
    // The values skip 2, so they can't serve as indexes without a gap.
    enum Fill : int32_t { Solid = 0, Gradient = 1, None = 3 };  // None: lines and pencil strokes
    int32_t fillKind = Solid;

    explicit MVObjectShape(std::string name = {});
    MVObjectShape(const MVObjectShape& other, MVCopy copy) : MVObject(other, copy), fillKind(other.fillKind) {}
    std::unique_ptr<MVModelNode> Clone(MVCopy copy = MVCopy::New) const override;

    // The numbers 4 to 8 follow the order in which the constructor appends the parameters. The
    // const getters below repeat them, so a change has to be made in all three places.
    MVVertexPath& GetVertexPath() { return GetProperty<MVVertexPath>(MVPropertyId::VertexPath, 4); }
    MVColorParameter& GetFillColor() { return GetProperty<MVColorParameter>(MVPropertyId::FillColor, 5); }
    MVColorParameter& GetStrokeColor() { return GetProperty<MVColorParameter>(MVPropertyId::StrokeColor, 6); }
    MVNumberParameter& GetStrokeWidth() { return GetProperty<MVNumberParameter>(MVPropertyId::StrokeWidth, 7); }
    MVGradientParameter& GetGradient() { return GetProperty<MVGradientParameter>(MVPropertyId::Gradient, 8); }
    const MVVertexPath& GetVertexPath() const { return GetProperty<MVVertexPath>(MVPropertyId::VertexPath, 4); }
    const MVColorParameter& GetFillColor() const { return GetProperty<MVColorParameter>(MVPropertyId::FillColor, 5); }
    const MVColorParameter& GetStrokeColor() const {
        return GetProperty<MVColorParameter>(MVPropertyId::StrokeColor, 6);
    }
    const MVNumberParameter& GetStrokeWidth() const {
        return GetProperty<MVNumberParameter>(MVPropertyId::StrokeWidth, 7);
    }
    const MVGradientParameter& GetGradient() const {
        return GetProperty<MVGradientParameter>(MVPropertyId::Gradient, 8);
    }

    // Builds the outline for this time, then leaves the work to the overload below.
    MVRectangle GetBoundsAtTime(double time) const override;
    // For callers that already have the outline.
    MVRectangle GetBoundsAtTime(double time, const LPathBuilder& outline) const;
    // Takes in the keys of the path and of the stroke width, as both change the bounds.
    MVRectangle GetExtent() const override;

    bool HasEmptyPath() const;  // no area at any time
};
