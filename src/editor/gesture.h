// What the mouse does from a press to the release. A gesture keeps its edit and the values at the press, and computes
// every step from these: then steps that are skipped or repeated do no harm.
//
//   class MVMoveGesture : public MVGesture {
//       void Move(const MVPointer& pointer) override { MoveObjects(pointer.at - start_); edit_.Step(); }
//       MVEdit edit_;
//   };
//
// It needs no window, and neither do its tests.
#pragma once

#include <memory>

#include "corelib/base/notifier.h"
#include "gui/keys.h"
#include "platform/events.h"

class LPaintContext;
class MVEditorSession;

struct MVPointer {
    platform::Point at;      // in points of the view
    uint32_t modifiers = 0;  // LKey::Shift and its kin

    bool Has(uint32_t modifier) const { return modifiers & modifier; }
    static MVPointer Now(platform::Point at);  // with the modifiers that are held
};

// Destroying it leaves what it has done.
class MVGesture {
public:
    virtual ~MVGesture() = default;

    virtual void Move(const MVPointer& pointer) = 0;
    virtual void Finish(const MVPointer& /*pointer*/) {}  // the release
    virtual void Cancel() {}                              // the mouse was taken away, or another tool was chosen

    virtual void Paint(LPaintContext& /*context*/) const {}  // over the view, while it lasts
    virtual platform::Cursor GetCursor() const { return platform::Cursor::Arrow; }
    virtual const char* GetHint() const { return ""; }  // what else the user can do; "": what the tool says
};

// The one gesture that a view has at a time. When the project is replaced, by undo above all, it is gone.
class MVGestureHolder {
public:
    explicit MVGestureHolder(MVEditorSession& session);

    void Start(std::unique_ptr<MVGesture> gesture);  // cancels the one before; null starts nothing
    void Move(const MVPointer& pointer);
    void Finish(const MVPointer& pointer);
    void Cancel();

    MVGesture* Get() const { return gesture_.get(); }  // null: there is none
    explicit operator bool() const { return gesture_ != nullptr; }

private:
    std::shared_ptr<MVGesture> gesture_;  // shared with the call that it is in
    LConnection projectReplaced_;
};
