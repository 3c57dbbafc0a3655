// The layers of a composition: what is common to all of them. Each kind of object adds what it shows.
//
// Keys and the times of these functions count from the object's origin: its own time is that of the composition less
// the origin. It is seen from origin + inPoint on, for its duration.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "model/effect_list.h"
#include "model/mask.h"
#include "model/project_item.h"
#include "model/values/transform.h"

class MVObject : public MVModelNode {
public:
    enum Flags : uint32_t {
        Hidden = 1,
        Muted = 2,
        Solo = 4,
        Locked = 8,
        Collapsed = 16
    };  // Collapsed: in the timeline
    struct ErasedDisc {
        MVPoint centre;
        double radius;
    };

    int64_t inPoint = 0, origin = 0, duration = 5000;  // milliseconds
    int32_t blendMode = 0;
    double speed = 1;  // negative plays backwards
    bool selected = false;
    uint32_t flags = 0;
    std::vector<ErasedDisc> erasedDiscs;  // in the object's own units, like everything below
    double eraserSize = 0.02;             // a radius
    bool smoothsPixels = false;           // for pictures of the sketch window; not saved
    mutable std::shared_ptr<void> look;   // kept by whoever paints it, for the next time; copies begin without

    // When it is seen, in the time of its composition; and such a time in its own.
    int64_t GetStart() const { return origin + inPoint; }
    int64_t GetEnd() const { return GetStart() + duration; }
    double GetLocalTime(int64_t compositionTime) const { return static_cast<double>(compositionTime - origin); }

    const std::string& GetName() const { return name_; }
    virtual void SetName(std::string name) { name_ = std::move(name); }
    bool Has(Flags flag) const { return flags & flag; }

    MVTransform& GetTransform() { return GetProperty<MVTransform>(MVPropertyId::Transform, 0); }
    MVNumberParameter& GetVolume() { return GetProperty<MVNumberParameter>(MVPropertyId::Volume, 1); }  // dB
    MVMaskList& GetMasks() { return GetProperty<MVMaskList>(MVPropertyId::MaskList, 2); }
    MVEffectList& GetEffects() { return GetProperty<MVEffectList>(MVPropertyId::EffectList, 3); }
    const MVTransform& GetTransform() const { return GetProperty<MVTransform>(MVPropertyId::Transform, 0); }
    const MVNumberParameter& GetVolume() const { return GetProperty<MVNumberParameter>(MVPropertyId::Volume, 1); }
    const MVMaskList& GetMasks() const { return GetProperty<MVMaskList>(MVPropertyId::MaskList, 2); }
    const MVEffectList& GetEffects() const { return GetProperty<MVEffectList>(MVPropertyId::EffectList, 3); }

    virtual MVProjectItem* GetSource() const { return nullptr; }  // what it shows, if that exists outside of it
    LMediaVideoFormat GetSourceFormat() const { return GetSource() ? GetSource()->format : LMediaVideoFormat(); }
    virtual int64_t GetSourceDuration() const { return 0; }  // 0: nothing that plays
    int64_t GetFullDuration() const;                         // at its speed, with what is cut off
    virtual bool IsAnimated() const;
    virtual bool HasSound() const { return false; }

    virtual MVRectangle GetBoundsAtTime(double time) const = 0;
    virtual MVRectangle GetExtent() const { return GetBoundsAtTime(0); }  // at all times
    MVRectangle ClipBoundsToMasks(const MVRectangle& bounds, double time) const;
    MVQuad GetQuadAtTime(double time) const;  // what is seen of it, in the composition
    MVPoint LocalToWorld(MVPoint point, double time) const;
    MVPoint WorldToLocal(MVPoint point, double time) const;

    MVKey* CentreAnchor(double time);  // the object stays; the key of its position, when it has keys
    void OffsetAnchorAndMasks(MVPoint offset);
    void ChangeSpeed(double newSpeed);  // not 0. Its keys and its time in the composition follow

    void AddEraserPoint(MVPoint point, double pixels);
    void RestoreEraserPoints(MVPoint point);  // as far as the eraser reaches
    LPathBuilder BuildErasedPath() const;

protected:
    MVObject(MVNodeType type, std::string name);
    MVObject(const MVObject& other, MVCopy copy);  // a new object isn't selected, and nothing of it is erased

    MVRectangle UniteBounds(std::vector<double> times) const;  // at these times and at 0

private:
    std::string name_;
};

// Copies have the parents of the originals. This gives them the copies of these parents instead. Where there is none,
// the copy loses its parent and stays where it is at that time of the composition.
void LinkCopiedParents(std::span<MVObject* const> originals, std::span<MVObject* const> copies, int64_t time);

// Shows nothing: a parent for others.
class MVObjectNull : public MVObject {
public:
    explicit MVObjectNull(std::string name, MVPoint position = {});
    MVObjectNull(const MVObjectNull& other, MVCopy copy) : MVObject(other, copy) {}
    std::unique_ptr<MVModelNode> Clone(MVCopy copy = MVCopy::New) const override;
    MVRectangle GetBoundsAtTime(double) const override { return {0, 0, 0.1, 0.1}; }
};
