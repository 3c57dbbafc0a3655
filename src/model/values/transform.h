// Where an object stands: its anchor point comes to lie on the position, and everything is scaled and turned around
// it. With a parent, all of this happens in the parent's coordinates.
#pragma once

#include "model/values/matrix.h"
#include "model/values/parameter.h"

class MVTransform : public MVModelNode {
public:
    bool keepsProportions = true;  // editors change both parts of the scale together

    MVTransform();
    MVTransform(const MVTransform& other, MVCopy copy);  // has the same parent; whoever copies several links them anew
    ~MVTransform() override;
    std::unique_ptr<MVModelNode> Clone(MVCopy copy = MVCopy::New) const override;

    MVPointParameter& GetAnchor() { return GetProperty<MVPointParameter>(MVPropertyId::Anchor, 0); }
    MVPointParameter& GetPosition() { return GetProperty<MVPointParameter>(MVPropertyId::Position, 1); }
    MVPointParameter& GetScale() { return GetProperty<MVPointParameter>(MVPropertyId::Scale, 2); }
    MVNumberParameter& GetRotation() { return GetProperty<MVNumberParameter>(MVPropertyId::Rotation, 3); }  // degrees
    MVNumberParameter& GetOpacity() { return GetProperty<MVNumberParameter>(MVPropertyId::Opacity, 4); }    // 0 to 1
    const MVPointParameter& GetAnchor() const { return GetProperty<MVPointParameter>(MVPropertyId::Anchor, 0); }
    const MVPointParameter& GetPosition() const { return GetProperty<MVPointParameter>(MVPropertyId::Position, 1); }
    const MVPointParameter& GetScale() const { return GetProperty<MVPointParameter>(MVPropertyId::Scale, 2); }
    const MVNumberParameter& GetRotation() const { return GetProperty<MVNumberParameter>(MVPropertyId::Rotation, 3); }
    const MVNumberParameter& GetOpacity() const { return GetProperty<MVNumberParameter>(MVPropertyId::Opacity, 4); }

    MVMatrix GetWorldMatrix(double time) const;
    bool IsAnimated() const;  // it or a parent; the opacity doesn't count

    // The transform of another object, or null. The link goes by itself when that object is destroyed.
    MVTransform* GetParentTransform() const { return parent_; }
    bool IsBelow(const MVTransform& other) const;  // other is a parent of it, however far up
    void LinkParent(MVTransform* parent);          // as it is stored: the object may jump. A cycle leaves it without

    // The object stays where it is at that time. A parent that is below this one is refused.
    void SetParent(MVTransform* parent, double time);
    // Brings the object where the matrix maps it at that time, by changing the keys of position, rotation and scale.
    // What the matrix shears is lost.
    void ApplyMatrix(const MVMatrix& matrix, double time);

private:
    MVMatrix GetLocalMatrix(double time) const;
    void Unlink();

    MVTransform* parent_ = nullptr;
    std::vector<MVTransform*> linked_;  // those whose parent this is
    size_t indexInParent_ = 0;          // among them
};
