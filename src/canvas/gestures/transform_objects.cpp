/*
 * Moves, turns, scales and re-anchors objects by dragging, and nudges objects or vertices with the
 * arrow keys. MVTransformDrag's constructor copies the transform and frame of each object. Move()
 * then prepares the objects for writing and calls DragTo() of the gesture, which computes new
 * values from these copies, so that repeated moves don't pile up. Finish() offers to animate what
 * was changed without keys. Offsets arrive in composition units and are mapped back to the units
 * of the value they change.
 */
#include "canvas/gestures/transform_objects.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "canvas/edited_paths.h"
#include "editor/commands/object_commands.h"
#include "editor/enable_animation.h"
#include "editor/slides/slide_arrangement.h"
#include "editor/slides/slide_flags.h"
#include "editor/write_value.h"
#include "gui/paint/pictures.h"
#include "model/text_object.h"

namespace {

// Degrees per radian: multiplying converts radians to degrees, dividing converts back.
constexpr double kDegrees = 180 / std::numbers::pi;
constexpr double kFlat = 1e-5;  // frames and scales this small have no direction
constexpr double kLeastScale = 2e-5;

// Convert an offset from the object's units to those of its position, by its scale and rotation.
MVPoint Turn(MVPoint offset, double degrees) {
    // Turning {1, 0} by 90 degrees gives {0, 1}, and a negative angle undoes a turn.
    const double c = std::cos(degrees / kDegrees), s = std::sin(degrees / kDegrees);
    return {offset.x * c - offset.y * s, offset.x * s + offset.y * c};
}
MVPoint Scale(MVPoint offset, MVPoint scale) { return {offset.x * scale.x, offset.y * scale.y}; }

// No factor can enlarge a scale of 0, and it can't be divided by. With 2e-5 in its place, both
// work, and the factor cancels it out again. A tiny negative scale also becomes positive.
double AwayFromZero(double scale) { return std::abs(scale) > kFlat ? scale : kLeastScale; }

// Compares the constants, which count only while the parameter has no keys.
template <class Parameter>
bool HasChangedWithoutKeys(const Parameter& now, const Parameter& before) {
    return !now.HasKeys() && !(now.constant == before.constant);
}

template <class Parameter>
void AddKeys(const MVObject& object, Parameter& now, const Parameter& before, double time) {
    if (HasChangedWithoutKeys(now, before)) AddKeysForChange(object, now, before.constant, time);
}

}  // namespace

MVTransformDrag::MVTransformDrag(const MVCanvasView& view, platform::Point pressedAt, const char* name)
    : view_(view), pressedAt_(view.ViewToComposition(pressedAt)), start_(pressedAt), edit_(view.session, name) {
    MVSourceComposition& composition = *view.session.GetComposition();
    if (composition.KeepsObjects() || composition.HasSelectedKeys()) {  // Delete is then for whole objects
        composition.KeepObjects(false);
        view.session.Notify({MVChange::Selection});
    }
    // The copies must be made before the first change, as they are the start values for the whole
    // drag.
    for (MVObject* object : ListMovedObjects(composition)) {
        const double time = object->GetLocalTime(composition.currentTime);
        const auto getCorners = [&] { return MVQuad(object->ClipBoundsToMasks(object->GetBoundsAtTime(time), time)); };
        Dragged& dragged = dragged_.emplace_back(
            object->Serial(), std::make_unique<MVTransform>(object->GetTransform(), MVCopy::New), getCorners());
        dragged.kept = dragged.corners;
        if (!IsOneOfSeveral(*object)) continue;
        // getCorners runs a second time while `finished` exists, so `kept` is the frame with the
        // text in that state, and `corners` the one before. Scaling measures the pulled handle in
        // `corners`, but holds still a point of `kept`.
        const MVFinishedText finished(*object);
        dragged.kept = getCorners();
    }
}

void MVTransformDrag::Move(const MVPointer& pointer) {
    MVSourceComposition* const composition = view_.session.GetComposition();
    if (!composition || !start_.HasBegun(pointer.at)) return;
    // Runs for the objects before DragTo(), because going to the start of the slide can change the
    // current time, and the values are read at that time.
    ForEach([&](MVObject& object, const Dragged&, double) {
        edit_.GoToStartOfSlide(object);
        StartWriting(edit_, *composition, object, object.GetTransform().GetPosition());
    });
    DragTo(pointer);
    edit_.Step();
}

void MVTransformDrag::Finish(const MVPointer&) {
    if (edit_.HasChanged()) OfferKeys();
}

void MVTransformDrag::OfferKeys() {
    // Of several objects, some may not be there.
    const auto canAnimate = [&](const MVObject& object, double time) {
        const MVSourceComposition& composition = *view_.session.GetComposition();
        // A caption may have begun while the photo of its slide was still fading in.
        const bool isOnlyFadedIn =
            view_.session.showsStoryboard &&
            composition.currentTime <= FindSeenTime(composition, static_cast<double>(object.GetStart()));
        return composition.IsObjectThere(object, composition.currentTime) && CanAnimateChange(object, time) &&
               !isOnlyFadedIn;
    };
    // The first pass only looks, so that the user is asked at most once for all objects. The
    // second pass adds the keys.
    bool lacksKeys = false;
    ForEach([&](const MVObject& object, const Dragged& dragged, double time) {
        const MVTransform &now = object.GetTransform(), &before = *dragged.before;
        lacksKeys |= canAnimate(object, time) && (HasChangedWithoutKeys(now.GetPosition(), before.GetPosition()) ||
                                                  HasChangedWithoutKeys(now.GetScale(), before.GetScale()) ||
                                                  HasChangedWithoutKeys(now.GetRotation(), before.GetRotation()));
    });
    // The composition is fetched again after the question, as it may be gone by then.
    if (!lacksKeys || !AskEnableAnimation(view_.session) || !view_.session.GetComposition()) return;
    ForEach([&](MVObject& object, const Dragged& dragged, double time) {
        if (!canAnimate(object, time)) return;
        // The copy still holds the constants from before the drag, which AddKeys() needs beside
        // the new ones.
        MVTransform& now = edit_.Change(object).GetTransform();
        AddKeys(object, now.GetPosition(), dragged.before->GetPosition(), time);
        AddKeys(object, now.GetScale(), dragged.before->GetScale(), time);
        AddKeys(object, now.GetRotation(), dragged.before->GetRotation(), time);
    });
}

template <class Parameter, class T>
void MVTransformDrag::Write(MVObject& object, Parameter& parameter, const T& value) {
    WriteValueOfSeveral(edit_, *view_.session.GetComposition(), object, parameter, value);
}

// Moving

void SelectObject(const MVCanvasView& view, MVObject& object, bool adds) {
    // With `adds`, the others keep their state and this object joins them; one that is already
    // selected isn't deselected.
    view.session.GetComposition()->SelectObjects(
        [&](const MVObject& other) { return &other == &object || (adds && other.selected); });
    view.session.Notify({MVChange::Selection, object.Serial()});
}

// `pressed` supplies the outline that snaps, while `clicked` is what a click without a drag
// selects or opens. A serial of 0 stands for no clicked object.
MVMoveObjects::MVMoveObjects(const MVCanvasView& view, platform::Point pressedAt, const MVObject& pressed,
                             const MVObject* clicked)
    : MVTransformDrag(view, pressedAt, "Переместить объект"),
      pressed_(pressed.Serial()),
      clicked_(clicked ? clicked->Serial() : 0) {}

void MVMoveObjects::Finish(const MVPointer& pointer) {
    // Once the edit has changed something, this was a drag, and the selection stays.
    MVObject* const clicked = edit_.HasChanged() ? nullptr : view_.session.FindObject(clicked_);
    // A click on the only selected object opens it for editing. In other cases the click selects:
    // one of several selected objects is then left alone, or joined to the rest with Shift.
    if (clicked && clicked->selected && view_.session.GetSelectedObjects().size() == 1) {
        StartEditing(view_.session, *clicked);
    } else if (clicked) {
        SelectObject(view_, *clicked, pointer.Has(LKey::Shift));
    }
    MVTransformDrag::Finish(pointer);
}

bool MVMoveObjects::IsSelecting() const {
    // Repeats the conditions of Finish(), and is true just while a release would select instead of
    // opening or ending a drag. The two must be changed together.
    const MVObject* const clicked = view_.session.FindObject(clicked_);
    const bool opens = clicked && clicked->selected && view_.session.GetSelectedObjects().size() == 1;
    return clicked && !opens && !edit_.HasChanged();
}

void MVMoveObjects::DragTo(const MVPointer& pointer) {
    const MVObject* const pressed = view_.session.FindObject(pressed_);
    if (!snapping_ && pressed) {  // not before, as the first change goes to the start of the slide
        outline_ = pressed->GetQuadAtTime(pressed->GetLocalTime(view_.session.GetComposition()->currentTime));
        snapping_.emplace(view_);
    }
    if (!snapping_) return;
    // The outline of the pressed object alone decides the snapping, and its correction is added to
    // the common offset. If the drag is 48 and the snap adds 2, all dragged objects move by 50 and
    // keep their distances.
    MVPoint offset = GetOffset(pointer.at);
    MVQuad moved = outline_;
    for (MVPoint& corner : moved.corners) corner = corner + offset;
    offset = offset + snapping_->Snap(moved.corners, !pointer.Has(LKey::Shift));
    ForEach([&](MVObject& object, const Dragged& dragged, double time) {
        // Read from the copy, as the object itself already holds the result of the previous move.
        const MVPoint start = dragged.before->GetPosition().GetValueAtTime(time);
        Write(object, object.GetTransform().GetPosition(),
              start + object.GetTransform().GetParentMatrix(time).inverse().mapOffset(offset));
    });
}

// Moves the selected vertices of the edited paths by an offset in composition units, as one edit.
// Returns false if no vertex is selected, before an edit is created.
static bool NudgeVertices(const MVCanvasView& view, MVPoint offset) {
    MVSourceComposition& composition = *view.session.GetComposition();
    const std::vector<MVVertexPath*> paths = ListEditedPaths(composition);
    const auto first = std::ranges::find_if(paths, &MVVertexPath::HasSelectedVertices);
    if (first == paths.end()) return false;
    const bool areMasks = composition.GetSelectionMode() == MVSelectionMode::Masks;
    MVEdit edit(view.session, areMasks ? "Переместить вершину маски" : "Переместить вершину фигуры", "nudge");
    MVObject& object = *composition.GetEditedObject();
    StartWriting(edit, composition, object, **first);
    const double time = object.GetLocalTime(composition.currentTime);
    // Vertices are in the object's own units, so the inverse of the world matrix is needed here,
    // and not that of the parent as for positions. For an object that is shown at twice its size,
    // an offset of 10 becomes 5.
    const MVPoint local = object.GetTransform().GetWorldMatrix(time).inverse().mapOffset(offset);
    for (MVVertexPath* path : paths) {
        if (!path->HasSelectedVertices()) continue;
        // Each path with selected vertices has its own keys, so the key to write is determined per
        // path.
        path->MoveSelectedVertices(local, MoveKeyToCurrentTime(composition, object, *path));
    }
    return true;
}

bool NudgeSelection(const MVCanvasView& view, int x, int y) {
    MVSourceComposition* const composition = view.session.GetComposition();
    if (!composition || view.session.GetSelectedObjects().empty()) return false;
    // The difference of two mapped points is free of the view's shift; only its scale remains.
    const MVPoint offset = view.ViewToComposition({1.0 * x, 1.0 * y}) - view.ViewToComposition({});
    // Vertices and masks take the arrows for themselves. While text is edited, nothing moves and
    // the result is false.
    switch (composition->GetSelectionMode()) {
        case MVSelectionMode::Vertices:
        case MVSelectionMode::Masks: return NudgeVertices(view, offset);
        case MVSelectionMode::Text: return false;
        default: break;
    }
    if (view.session.showsStoryboard && composition->KeepsParts()) return false;  // arrows lead from slide to slide
    if (ListObjectsWithFrame(view).empty()) return false;  // nobody would see a sound move: arrows lead through time
    // As after a drag. But with a key selected, the arrow may have been meant for that.
    if (!composition->HasSelectedKeys()) composition->KeepObjects(false);
    MVEdit edit(view.session, "Изменить положение объекта", "nudge");
    for (MVObject* object : ListMovedObjects(*composition)) {
        MVTransform& transform = object->GetTransform();
        edit.GoToStartOfSlide(*object);
        StartWriting(edit, *composition, *object, transform.GetPosition());
        // Read after GoToStartOfSlide(), which can change the current time.
        const double time = object->GetLocalTime(composition->currentTime);
        WriteValueOfSeveral(
            edit, *composition, *object, transform.GetPosition(),
            transform.GetPosition().GetValueAtTime(time) + transform.GetParentMatrix(time).inverse().mapOffset(offset));
    }
    return true;
}

// Turning

MVTurnObjects::MVTurnObjects(const MVCanvasView& view, platform::Point pressedAt, const MVObject& pressed,
                             bool byHandle)
    : MVTransformDrag(view, pressedAt, "Повернуть объект"), byHandle_(byHandle) {
    const MVTransform& transform = pressed.GetTransform();
    const double time = pressed.GetLocalTime(view.session.GetComposition()->currentTime);
    // Maps from the composition to the parent's units with the object's position as the origin.
    // The translation is applied last in a matrix, so subtracting the centre from it is enough.
    toCentre_ = transform.GetParentMatrix(time).inverse();
    const MVPoint centre = transform.GetPosition().GetValueAtTime(time);
    toCentre_.tx -= centre.x;
    toCentre_.ty -= centre.y;
    // The rotation handle is above the centre.
    last_ = byHandle ? transform.GetRotation().GetValueAtTime(time) - 90 : GetAngle(pressedAt);
}

// The angle around the centre, from -180 to 180 degrees, with -90 straight above. For an object
// turned by 30, the rotation handle is at -60, which is where the constructor starts last_.
double MVTurnObjects::GetAngle(platform::Point at) const {
    const MVPoint point = toCentre_.map(view_.ViewToComposition(at));
    return std::atan2(point.y, point.x) * kDegrees;
}

void MVTurnObjects::DragTo(const MVPointer& pointer) {
    const double angle = GetAngle(pointer.at);
    // From 179 to -179 the plain difference is -358, but the remainder is 2. Adding up these small
    // steps lets turned_ grow past 360, so several full turns are kept.
    turned_ += std::remainder(angle - last_, 360);  // the shorter way around the circle
    last_ = angle;
    // Only the rotation is written, so several objects turn by the same angle, each in its own
    // place.
    ForEach([&](MVObject& object, const Dragged& dragged, double time) {
        Write(object, object.GetTransform().GetRotation(),
              dragged.before->GetRotation().GetValueAtTime(time) + turned_);
    });
}

platform::Cursor MVTurnObjects::GetCursor() const {
    return byHandle_ ? platform::Cursor(platform::Cursor::Hand) : GetResourceCursor(LPicture::CursorRotate);
}

// Scaling

MVScaleObjects::MVScaleObjects(const MVCanvasView& view, platform::Point pressedAt, const MVHandle& handle)
    : MVTransformDrag(view, pressedAt, "Изменить масштаб объекта"),
      pulled_(handle.object->Serial()),
      grip_(handle.grip),
      cursor_(GetHandleCursor(view, handle)) {}

// Works in two passes: the first derives one factor from the pulled object, the second applies it
// to each dragged object. If the pulled object no longer exists, the factor stays 1 and the sizes
// don't change.
void MVScaleObjects::DragTo(const MVPointer& pointer) {
    // Computes the scale factor from the object under the pointer.
    MVPoint factor = {1, 1};
    ForEach([&](const MVObject& object, const Dragged& dragged, double time) {
        if (object.Serial() != pulled_) return;
        const MVTransform& before = *dragged.before;
        // The corner or side opposite the pulled one stays in place, and the handle is measured
        // from there.
        const MVPoint pivot = GetFramePoint(dragged.corners, OppositeGrip(grip_));
        const MVPoint handle = GetFramePoint(dragged.corners, grip_) - pivot;
        const MVPoint stored = before.GetScale().GetValueAtTime(time);
        // Two versions are needed: `stored` tells where the frame really is, while `scale` is what
        // the factor is divided by and later multiplied with.
        const MVPoint scale = {AwayFromZero(stored.x), AwayFromZero(stored.y)};
        const double degrees = before.GetRotation().GetValueAtTime(time);
        // Where the pivot lies in the parent's units: its distance from the anchor, scaled and
        // turned, added to the position.
        const MVPoint pivotPlace = before.GetPosition().GetValueAtTime(time) +
                                   Turn(Scale(pivot - before.GetAnchor().GetValueAtTime(time), stored), degrees);
        const MVMatrix parent = object.GetTransform().GetParentMatrix(time);
        // Starts from the handle's original place and adds the drag, so that a press slightly
        // beside the handle doesn't make it jump. The grid is applied in composition units, before
        // mapping back.
        MVPoint place = parent.map(pivotPlace + Turn(Scale(handle, stored), degrees)) + GetOffset(pointer.at);
        place = place + GetGridOffset(view_, {&place, 1});
        // Undoes the parent and the rotation, so that x and y are again the scaled width and
        // height from the pivot to the handle.
        const MVPoint now = Turn(parent.inverse().map(place) - pivotPlace, -degrees);

        // A grip in the middle of a side has no extent across it, and a flat frame has none
        // either. That axis keeps the factor 1 instead of being divided by zero.
        const bool hasWidth = std::abs(handle.x) > kFlat, hasHeight = std::abs(handle.y) > kFlat;
        // A handle 100 from the pivot at scale 0.5 is seen at 50; pulled to 75, it gives 75 / 100
        // / 0.5 = 1.5. Beyond the pivot the factor is negative, which mirrors the object.
        if (hasWidth) factor.x = now.x / handle.x / scale.x;
        if (hasHeight) factor.y = now.y / handle.y / scale.y;
        if (!pointer.Has(LKey::Shift)) return;
        // The side that was dragged further determines the other one, which may be mirrored independently.
        const bool heightLeads =
            !hasWidth || (hasHeight && std::abs(handle.x * scale.x * now.y) > std::abs(handle.y * scale.y * now.x));
        // The products above compare the two factors without dividing. With -1.5 and 2 the height
        // leads, and copysign makes them -2 and 2, so a mirrored side stays mirrored. An axis
        // without extent takes the plain size of the other.
        if (heightLeads) {
            factor.x = std::copysign(factor.y, hasWidth ? factor.x : 1);
        } else {
            factor.y = std::copysign(factor.x, hasHeight ? factor.y : 1);
        }
    });
    ForEach([&](MVObject& object, const Dragged& dragged, double time) { ScaleBy(object, dragged, time, factor); });
}

// How far the position must shift, in the parent's units, so that the pivot stays still under the
// new scale. For a pivot 50 to the left of the anchor and a scale from 1 to 1.5, it is -50 * (1 -
// 1.5) = 25: the pivot's distance grows to 75, and the shift makes up for the extra 25.
MVPoint MVScaleObjects::GetWay(const Dragged& dragged, double time, MVPoint scale) const {
    const MVTransform& before = *dragged.before;
    const MVPoint pivot = GetFramePoint(dragged.kept, OppositeGrip(grip_)) - before.GetAnchor().GetValueAtTime(time);
    const MVPoint way = Scale(pivot, before.GetScale().GetValueAtTime(time) - scale);
    return Turn(way, before.GetRotation().GetValueAtTime(time));
}

// Writes the scale together with the position that holds the pivot still. Both are computed from
// the copy, so calling this again for the next move replaces the result instead of multiplying it
// once more.
void MVScaleObjects::ScaleBy(MVObject& object, const Dragged& dragged, double time, MVPoint factor) {
    MVTransform& now = object.GetTransform();
    const MVPointParameter& before = dragged.before->GetScale();
    const MVPoint stored = before.GetValueAtTime(time);
    const MVPoint scale = Scale({AwayFromZero(stored.x), AwayFromZero(stored.y)}, factor);
    const bool isUnseen = ChangesUnseenKeys(*view_.session.GetComposition(), object, before);
    if (!isUnseen) FollowKeys(now.GetPosition(), before);
    Write(object, now.GetPosition(), dragged.before->GetPosition().GetValueAtTime(time) + GetWay(dragged, time, scale));
    if (!isUnseen) return Write(object, now.GetScale(), scale);
    // It may grow from nothing then, and still does.
    const auto grow = [=](MVPoint value) { return Scale(value, factor); };
    // Restores the original keys before multiplying them, since the previous move has already
    // multiplied those in the object. With a factor of 1.5, keys of 0 and 1 become 0 and 1.5.
    static_cast<MVPointParameter::Keyed&>(now.GetScale()) = before;
    now.GetScale().MapValues(grow, grow);
}

void MVScaleObjects::Finish(const MVPointer& pointer) {
    // Must come first: if the user accepts the offered keys, the scale has keys afterwards, and
    // the correction below is skipped for that object.
    MVTransformDrag::Finish(pointer);
    if (!view_.session.GetComposition()) return;
    // Without keys, the scale has changed for all times. So all keys of the position move: with a new one for this
    // time, the object would drift there and back. They move equally, as an object that turns would else jump now.
    ForEach([&](MVObject& object, const Dragged& dragged, double time) {
        const MVPointParameter &scale = object.GetTransform().GetScale(), &before = dragged.before->GetPosition();
        // Needed only if the position had keys before the drag and the scale was changed as a
        // constant.
        if (!before.HasKeys() || !HasChangedWithoutKeys(scale, dragged.before->GetScale())) return;
        MVPointParameter& position = edit_.Change(object).GetTransform().GetPosition();
        // Drops what the drag wrote into the keys of the position, so that the shift is added to
        // the original values just once.
        static_cast<MVPointParameter::Keyed&>(position) = before;
        const MVPoint way = GetWay(dragged, time, scale.constant);
        for (auto& key : position.Keys()) key.value = key.value + way;
    });
}

// The anchor point

MVMoveAnchor::MVMoveAnchor(const MVCanvasView& view, platform::Point pressedAt, MVObject& object)
    : MVTransformDrag(view, pressedAt, "Переместить точку привязки") {
    // The base class has collected the other moved objects too, but an anchor is dragged for one
    // object alone.
    std::erase_if(dragged_, [&](const Dragged& dragged) { return dragged.object != object.Serial(); });
}

// Moves the anchor and the position together, so that the picture stays where it is. The position
// takes the offset in the parent's units, the anchor in the object's. With a scale of 2 and a
// plain parent, a drag by 10 adds 10 to the position and 5 to the anchor, which the scale turns
// into 10 again.
void MVMoveAnchor::DragTo(const MVPointer& pointer) {
    ForEach([&](MVObject& object, const Dragged& dragged, double time) {
        const MVTransform& before = *dragged.before;
        MVTransform& now = object.GetTransform();
        const MVPoint offset = GetOffset(pointer.at);
        // Each of the two is given the original keys of the other, because their changes cancel
        // out only if they happen at the same times.
        FollowKeys(now.GetAnchor(), before.GetPosition());
        FollowKeys(now.GetPosition(), before.GetAnchor());
        Write(object, now.GetPosition(),
              before.GetPosition().GetValueAtTime(time) + now.GetParentMatrix(time).inverse().mapOffset(offset));
        Write(object, now.GetAnchor(),
              before.GetAnchor().GetValueAtTime(time) + now.GetWorldMatrix(time).inverse().mapOffset(offset));
        // A view of the keys, so the assignment below changes the anchor itself. The loop starts
        // at 1, as the first key has no earlier one to copy from.
        const auto keys = now.GetAnchor().Keys();
        for (size_t i = 1; i < keys.size(); ++i) {  // the next slide may begin with one, though the object isn't there
            const bool isOnlyMark = keys[i].flags & kOtherSlide && !now.GetPosition().FindKeyAtTime(keys[i].time);
            if (isOnlyMark) keys[i].value = keys[i - 1].value;
        }
    });
}

platform::Cursor MVMoveAnchor::GetCursor() const { return GetResourceCursor(LPicture::CursorMove); }
