// What dragging the bar of an object in the timeline does to its times: as numbers, and as the gesture.
#pragma once

#include "editor/edit.h"
#include "editor/gesture.h"
#include "timeline/time_scale.h"

enum class MVBarPart { Bar, Start, End, Media };  // Media: the clip slides under its bar

struct MVObjectTiming {
    int64_t inPoint = 0, origin = 0, duration = 0;  // milliseconds, as in MVObject
    int64_t GetStart() const { return origin + inPoint; }
    bool operator==(const MVObjectTiming&) const = default;
};

// An object as it was at the press.
struct MVDraggedBar {
    MVSerial object = 0;
    MVObjectTiming timing;
    bool isClip = false;      // it plays a source, of which `mediaLength` can be seen
    int64_t mediaLength = 0;  // milliseconds at the object's speed
};

// Everything comes to lie on frames, and at least one frame of the object stays.
MVObjectTiming ComputeDraggedTiming(const MVDraggedBar& bar, MVBarPart part, int64_t offset, double frameRate);

// What has to be added to the first of the times that lies near one of the targets, or nearest to it; 0: none does.
int64_t FindSnapOffset(std::span<const int64_t> times, std::span<const int64_t> targets, int64_t reach);

// Drags the bars of all selected objects.
class MVBarDrag : public MVGesture {
public:
    // The place is counted from the start of the track, as the scale does.
    MVBarDrag(MVEditorSession& session, const MVTimeScale& scale, MVSerial object, MVBarPart part, double x,
              std::vector<int64_t> snapTimes);

    void Move(const MVPointer& pointer) override;
    platform::Cursor GetCursor() const override { return GetBarCursor(part_); }

    static platform::Cursor GetBarCursor(MVBarPart part);

private:
    int64_t Snap(int64_t offset) const;

    MVEditorSession& session_;
    const MVTimeScale& scale_;
    const MVSerial object_;  // the one that was pressed: it snaps
    const MVBarPart part_;
    const int64_t pressedTime_;
    const std::vector<int64_t> snapTimes_;
    std::vector<MVDraggedBar> bars_;
    int64_t offset_ = 0;
    MVEdit edit_;
};
