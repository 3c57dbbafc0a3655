// The base of all objects (layers) of a composition. Each type adds its content.
//
// Keys and the times of these functions count from the object's origin: its own time is the composition's time minus
// the origin. The object is visible from origin + inPoint on, for its duration.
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
        bool operator==(const ErasedDisc&) const = default;
    };

    int64_t inPoint = 0, origin = 0, duration = 5000;  // milliseconds
    int32_t blendMode = 0;
    double speed = 1;       // negative plays backwards
    int64_t stillFrom = 0;  // in a clip's own time: then it is paused, and its last picture stays; 0 if it is played on
    int64_t lostEnd = 0;    // in the time of its source: what it lost when that got shorter, and has again with it
    bool selected = false;
    uint32_t flags = 0;
    std::vector<ErasedDisc> erasedDiscs;  // in the object's own units, like everything below
    double eraserSize = 0.02;             // a radius
    bool isSketch = false;                // or snow: a transparent picture, with smoothed pixels
    mutable std::shared_ptr<void> look;   // kept by whoever paints it, for the next time; copies begin without

    // The visible time span, in the composition's time; and the conversion into the object's own time.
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

    virtual MVProjectItem* GetSource() const { return nullptr; }  // the file or composition that it shows, or null
    LMediaVideoFormat GetSourceFormat() const { return GetSource() ? GetSource()->format : LMediaVideoFormat(); }
    virtual int64_t GetSourceDuration() const { return 0; }  // 0: the source has no duration
    int64_t GetFullDuration() const;                         // at the object's speed, including parts cut off
    int64_t GetPlayedDuration() const;                       // without the time in which it is paused
    virtual bool IsAnimated() const;
    virtual bool HasSound() const { return false; }

    virtual MVRectangle GetBoundsAtTime(double time) const = 0;
    virtual MVRectangle GetExtent() const { return GetBoundsAtTime(0); }  // for all times
    MVRectangle ClipBoundsToMasks(const MVRectangle& bounds, double time) const;
    MVQuad GetQuadAtTime(double time) const;  // its bounds in the composition
    MVPoint LocalToWorld(MVPoint point, double time) const;
    MVPoint WorldToLocal(MVPoint point, double time) const;

    bool IsAnchorCentred(double time) const;  // true, too, if the anchor was never set
    void CentreAnchor(double time);           // moves the anchor to the middle of the object, which stays where it is
    void OffsetAnchorAndMasks(MVPoint offset);
    void ChangeSpeed(double newSpeed);  // not 0; adapts the keys and the time span

    void AddEraserPoint(MVPoint point, double pixels);
    void RestoreEraserPoints(MVPoint point);  // within the eraser's radius

protected:
    MVObject(MVNodeType type, std::string name);
    MVObject(const MVObject& other, MVCopy copy);  // a copy for the user isn't selected

    MVRectangle UniteBounds(std::vector<double> times) const;  // at these times and at 0

private:
    std::string name_;
};

// Copied objects still have the parents of the originals. This replaces them by the copies of these parents. If a
// parent wasn't copied, the copy gets none, and stays in its place at that time of the composition.
void LinkCopiedParents(std::span<MVObject* const> originals, std::span<MVObject* const> copies, int64_t time);

// An invisible object, as a parent for others.
class MVObjectNull : public MVObject {
public:
    explicit MVObjectNull(std::string name, MVPoint position = {});
    MVObjectNull(const MVObjectNull& other, MVCopy copy) : MVObject(other, copy) {}
    std::unique_ptr<MVModelNode> Clone(MVCopy copy = MVCopy::New) const override;
    MVRectangle GetBoundsAtTime(double) const override { return {0, 0, 0.1, 0.1}; }
};
