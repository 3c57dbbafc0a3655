// Dragging the bar of an object in the timeline: a function that computes the new times, and the gesture that uses it.
#pragma once

#include <functional>
#include <map>
#include <optional>
#include <set>

#include "editor/drag_start.h"
#include "editor/edit.h"
#include "editor/gesture.h"
#include "timeline/time_scale.h"

struct MVBarExtent;

enum class MVBarPart { Bar, Start, End, Media };  // Media: the clip slides while its bar stays in place

std::optional<MVBarPart> HitBarPart(const MVBarExtent& bar, double x);  // nothing beside the bar

struct MVObjectTiming {
    int64_t inPoint = 0, origin = 0, duration = 0;  // in milliseconds, as in MVObject
    int64_t GetStart() const { return origin + inPoint; }
    bool operator==(const MVObjectTiming&) const = default;
};

// An object as it was when the mouse was pressed.
struct MVDraggedBar {
    MVSerial object = 0;
    MVObjectTiming timing;
    bool isClip = false;      // true if the object plays a source, and can't be longer than it
    int64_t mediaLength = 0;  // length of the source in milliseconds, at the object's speed
    int64_t stillFrom = 0;    // see MVObject
};

// The dragged ends lie on frames, or where the source ends; the others keep their time. At least one frame stays. A
// whole bar keeps its number of frames if `offset` leads from frame to frame.
MVObjectTiming ComputeDraggedTiming(const MVDraggedBar& bar, MVBarPart part, int64_t offset, double frameRate);

// Where the next object begins if it follows without a gap.
int64_t GetNextStart(const MVObject& object, double frameRate);

// Returns the offset that moves one of `times` exactly onto a target: the smallest one, at most `reach`.
std::optional<int64_t> FindSnapOffset(std::span<const int64_t> times, std::span<const int64_t> targets, int64_t reach);

// Drags the bars of all selected objects. A clip rather meets another clip than a title or the current time close to
// it, since the background would flash up between them. The same goes for sounds and for titles. Of several bars, the
// first and the last one have to meet others, whichever is held.
class MVBarDrag : public MVGesture {
public:
    // `x` counts from the start of the track. The bar also snaps to `keyTimes`, except beside one of `snapTimes`.
    MVBarDrag(MVEditorSession& session, const MVTimeScale& scale, MVSerial object, MVBarPart part, double x,
              std::vector<int64_t> snapTimes, const std::vector<int64_t>& keyTimes = {});

    void Move(const MVPointer& pointer) override;
    void Finish(const MVPointer& pointer) override;
    // A click on the only selected object would deselect it.
    bool IsSelecting() const override { return session_.GetSelectedObjects().size() > 1; }
    platform::Cursor GetCursor() const override { return GetBarCursor(part_); }

    std::function<void()> onClick;  // called if the mouse is released without a drag

    static platform::Cursor GetBarCursor(MVBarPart part);

private:
    int64_t Snap(int64_t offset) const;
    int64_t ComputeWay(int64_t offset, const MVSourceComposition& composition) const;
    // Moves the keys by `way` in the composition, for an object that gets another origin.
    void PlaceKeys(MVObject& object, int64_t way, int64_t origin, double frameRate) const;
    // The mark of a slide stays there, unless the bar begins on another one now.
    double FindMarkTime(double mark, double start) const;

    MVEditorSession& session_;
    const MVTimeScale& scale_;
    const MVSerial object_;  // the pressed object, whose ends snap
    const MVBarPart part_;
    const int64_t pressedTime_;
    MVDragStart start_;
    const int64_t nearby_;  // in milliseconds; users can't tell nearer times
    const std::vector<int64_t> snapTimes_;
    const std::pair<int64_t, int64_t> row_;   // the start and end of all that is seen and moves together
    const std::vector<int64_t> meetings_;     // the offsets by which clips meet clips, for example
    const std::vector<int64_t> otherStarts_;  // those that lie between frames
    std::vector<MVDraggedBar> bars_;
    std::map<MVSerial, std::vector<double>> keyTimes_;  // by property; in the composition, when the mouse was pressed
    std::set<MVSerial> slideMarks_;  // properties whose keys stay with their slide, or with the bar of media that slide
    std::vector<double> pageStarts_;  // for these marks
    std::set<MVSerial> fades_;        // properties whose keys stay with the bar, too: it fades in, or out
    int64_t offset_ = 0;
    MVEdit edit_;
};
