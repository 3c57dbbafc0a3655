/*
 * Drags keys of the objects' position, or one end of a handle, by writing the original value plus
 * the whole pointer offset. The constructor decides what moves and stores its start values. Move()
 * finds the objects and keys again by serial and id, and Finish() treats a release without a
 * change as a click that selects.
 */
#include "canvas/gestures/move_path_points.h"

MVMovePathPoints::MVMovePathPoints(const MVCanvasView& view, const MVPointer& pressed, const MVMotionPoint& point)
    : view_(view),
      pressedAt_(view.ViewToComposition(pressed.at)),
      start_(pressed.at),
      pressed_(point.object->Serial()),
      pressedKey_(point.key),
      part_(point.part),
      edit_(view.session, point.part == MVMotionPoint::Key ? "Изменить позицию ключей анимации"
                                                           : "Изменить позицию контрольной точки") {
    view.session.GetComposition()->KeepObjects();
    MVPointParameter::Key& key = *point.object->GetTransform().GetPosition().FindKey(point.key);
    // A handle moves alone: it is the single entry of the list, and the selection of keys stays as
    // it is.
    if (part_ != MVMotionPoint::Key) {
        moved_.push_back({point.object->Serial(), point.key,
                          part_ == MVMotionPoint::Previous ? key.previous.value : key.next.value});
        return;
    }
    // A key that is already selected keeps the others selected, so that they can be dragged
    // together; Finish() reduces them to one if no drag followed.
    if (!key.Has(MVKey::Selected)) {
        if (!pressed.Has(LKey::Shift)) view.session.GetComposition()->DeselectAllKeys();
        key.Set(MVKey::Selected);
        view.session.Notify({MVChange::Selection});
    }
    for (MVObject* object : view.session.GetSelectedObjects()) {
        for (const MVPointParameter::Key& each : object->GetTransform().GetPosition().Keys()) {
            if (each.Has(MVKey::Selected)) moved_.push_back({object->Serial(), each.id, each.value});
        }
    }
}

void MVMovePathPoints::Move(const MVPointer& pointer) {
    const MVSourceComposition* const composition = view_.session.GetComposition();
    if (!composition || !start_.HasBegun(pointer.at)) return;
    // Measured from the press and not from the last move, so repeated moves don't add up.
    const MVPoint offset = view_.ViewToComposition(pointer.at) - pressedAt_;
    for (const Moved& moved : moved_) {
        MVObject* const object = composition->FindObject(moved.object);
        MVPointParameter* const position = object ? &object->GetTransform().GetPosition() : nullptr;
        MVPointParameter::Key* const key = position ? position->FindKey(moved.key) : nullptr;
        if (!key) continue;
        edit_.Change(*object);
        const double time = object->GetLocalTime(composition->currentTime);
        // The position is in the units of the parent, so the offset is mapped back, without the
        // translation. Under a parent scaled by 2, a drag by 10 changes the value by 5.
        const MVPoint value = moved.start + object->GetTransform().GetParentMatrix(time).inverse().mapOffset(offset);
        if (part_ == MVMotionPoint::Key) {
            key->value = value;
            position->UpdateKeyHandles(*key);
        } else {
            (part_ == MVMotionPoint::Previous ? key->previous : key->next).value = value;
            // The end was placed by hand, so the key stops being automatic.
            key->Set(MVKey::Automatic, false);
        }
    }
    edit_.Step();
}

// After a click on one of several selected keys, only this one is left.
void MVMovePathPoints::Finish(const MVPointer& pointer) {
    MVObject* const object = view_.session.FindObject(pressed_);
    const bool isClick = part_ == MVMotionPoint::Key && !edit_.HasChanged();
    if (!object || !isClick || pointer.Has(LKey::Shift)) return;
    view_.session.GetComposition()->DeselectAllKeys();
    if (MVKey* const key = object->GetTransform().GetPosition().FindKey(pressedKey_)) key->Set(MVKey::Selected);
    view_.session.Notify({MVChange::Selection});
}
