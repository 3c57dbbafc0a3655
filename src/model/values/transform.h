// The placement of an object. The anchor point is moved to the position, and the object is scaled and rotated around
// it. With a parent, all of this is in the parent's coordinates.
#pragma once

#include "model/values/matrix.h"
#include "model/values/parameter.h"

class MVTransform : public MVModelNode {
public:
    bool keepsProportions = true;  // editors change width and height together
    int64_t parentDelay = 0;       // milliseconds by which it follows its parent late; only in older projects

    MVTransform();
    MVTransform(const MVTransform& other, MVCopy copy);  // has the same parent; see LinkCopiedParents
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

    MVMatrix GetLocalMatrix(double time) const;  // without parents
    MVMatrix GetWorldMatrix(double time) const;
    MVMatrix GetParentMatrix(double time) const;  // the parent's world matrix at the same moment
    bool IsAnimated() const;                      // the transform or one of its parents; ignores the opacity

    // The transform of another object, or null. It is reset if that object is destroyed.
    MVTransform* GetParentTransform() const { return parent_; }
    const std::vector<MVTransform*>& GetChildTransforms() const { return children_; }  // those with this one as parent
    bool IsBelow(const MVTransform& other) const;  // true if `other` is a direct or indirect parent
    void LinkParent(MVTransform* parent);          // without compensation, so the object may jump; a cycle is refused
    // Objects count times from their own origins: this is added for the same moment of the parent. 0 without a parent.
    int64_t GetParentLead() const;
    double GetParentTime(double time) const { return time + static_cast<double>(GetParentLead()); }

    // Keeps the object in its place at that time. If neither the object nor anything attached to it is there then, at
    // the nearest time at which the object is. Refuses a parent that is below this one.
    void SetParent(MVTransform* parent, double time);
    // Moves the object as the matrix says, by changing position, rotation and scale at that time. Shear is ignored.
    void ApplyMatrix(const MVMatrix& matrix, double time);

private:
    void Unlink();

    MVTransform* parent_ = nullptr;
    std::vector<MVTransform*> children_;
    size_t indexInParent_ = 0;  // among its children
};
