/*
 * Passes the pointer to the current gesture of a view and decides when that gesture ends. Move,
 * Finish and Cancel hold it by a pointer of their own during the call, since it may start another
 * gesture or replace the project.
 */
#include "editor/gesture.h"

#include <utility>

#include "editor/session.h"

MVPointer MVPointer::Now(platform::Point at) {
    MVPointer pointer{at};
    for (const uint32_t modifier : {LKey::Command, LKey::Shift, LKey::Option, LKey::Control}) {
        if (IsModifierKeyDown(modifier)) pointer.modifiers |= modifier;
    }
    return pointer;
}

MVGestureHolder::MVGestureHolder(MVEditorSession& session)
    : projectReplaced_(session.GetProject().willBeReplaced.Connect([this] { gesture_.reset(); })) {}

void MVGestureHolder::Start(std::unique_ptr<MVGesture> gesture) {
    Cancel();
    gesture_ = std::move(gesture);
}

void MVGestureHolder::Move(const MVPointer& pointer) {
    if (const auto gesture = gesture_) gesture->Move(pointer);
}

void MVGestureHolder::Finish(const MVPointer& pointer) {
    const auto gesture = gesture_;
    if (gesture) gesture->Finish(pointer);
    // If Finish has started another gesture through this holder, that one has to stay.
    if (gesture_ == gesture) gesture_.reset();
}

void MVGestureHolder::Cancel() {
    if (const auto gesture = std::exchange(gesture_, nullptr)) gesture->Cancel();
}

void MVGestureHolder::EndForCommand(const MVPointer& pointer) {
    gesture_ && gesture_->IsSelecting() ? Finish(pointer) : Cancel();
}
