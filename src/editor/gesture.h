// What the mouse does between press and release. A gesture keeps its edit and the values at the press, and computes
// each step from them, so that skipped or repeated steps do no harm.
//
//   class MVMoveGesture : public MVGesture {
//       void Move(const MVPointer& pointer) override { MoveObjects(pointer.at - start_); edit_.Step(); }
//       MVEdit edit_;
//   };
//
// Gestures and their tests need no window.
#pragma once

#include <memory>

#include "corelib/base/notifier.h"
#include "gui/keys.h"
#include "platform/events.h"

class LPaintContext;
class MVEditorSession;

struct MVPointer {
    platform::Point at;      // in points of the view
    uint32_t modifiers = 0;  // a combination of LKey::Shift and others

    bool Has(uint32_t modifier) const { return modifiers & modifier; }
    static MVPointer Now(platform::Point at);  // with the modifier keys that are held now
};

// Destroying a gesture keeps its changes.
class MVGesture {
public:
    virtual ~MVGesture() = default;

    virtual void Move(const MVPointer& pointer) = 0;
    virtual void Finish(const MVPointer& /*pointer*/) {}  // called when the mouse button is released
    virtual void Cancel() {}  // called when the mouse capture is lost, or another tool is chosen
    // True if Finish would now only select what was pressed. Commands that come before the release are then for that.
    virtual bool IsSelecting() const { return false; }

    virtual void Paint(LPaintContext& /*context*/) const {}  // draws above the view during the gesture
    virtual platform::Cursor GetCursor() const { return platform::Cursor::Arrow; }
    // Tells what else the user can do; "" keeps the hint of the tool.
    virtual const char* GetHint() const { return ""; }
};

// Holds the current gesture of a view. Replacing the project, for example by undo, destroys the gesture.
class MVGestureHolder {
public:
    explicit MVGestureHolder(MVEditorSession& session);

    void Start(std::unique_ptr<MVGesture> gesture);  // cancels the previous gesture; null starts none
    void Move(const MVPointer& pointer);
    void Finish(const MVPointer& pointer);
    void Cancel();
    void EndForCommand(const MVPointer& pointer);  // finishes a click that selects, and cancels everything else

    MVGesture* Get() const { return gesture_.get(); }  // null if there is none
    explicit operator bool() const { return gesture_ != nullptr; }

private:
    std::shared_ptr<MVGesture> gesture_;  // shared, so that it survives a call that destroys it
    LConnection projectReplaced_;
};
