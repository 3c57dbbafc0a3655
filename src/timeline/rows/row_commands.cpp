/*
 * Carries out what the user does to the lines of the timeline: clicks, button presses, renaming,
 * removing effects and selecting keys. The public functions find the object by the serial in the
 * line, most give up if it is gone, and then pass on to a helper for its kind of row. Changes that
 * can be undone go through an MVEdit, which has to be told of a change before the model is
 * altered; other selection changes end with a Notify. Objects, parts, keys and the edited property
 * are selected separately, so many functions here have to keep several of them in step.
 */
#include "timeline/rows/row_commands.h"

#include <algorithm>
#include <cmath>

#include "editor/commands/edit_commands.h"
#include "editor/commands/selection_commands.h"
#include "editor/edit.h"
#include "editor/slides/slide_objects.h"
#include "editor/write_value.h"
#include "timeline/keys/key_commands.h"
#include "timeline/rows/line_buttons.h"

namespace {

// Selection

void SelectRange(MVEditorSession& session, const MVObject& from, const MVObject& to, bool adds) {
    MVEdit edit(session, "Выбрать объекты");
    // Flips at each end of the range, so it doesn't matter which end comes first. With objects A
    // to D and a range from C to A, A switches it on, B is inside, C switches it off and D stays
    // out. This needs the objects to be visited in their order, once each.
    bool isInside = false;
    edit.ChangeSelection().SelectObjects([&](const MVObject& object) {
        const bool isEnd = &object == &from || &object == &to;
        const bool isInRange = isInside || isEnd;
        // With a single object as both ends, a flip would never be reversed and would select
        // everything after it.
        if (isEnd && &from != &to) isInside = !isInside;
        return isInRange || (adds && object.selected);
    });
}

void ClickObject(MVEditorSession& session, MVObject& object, const MVPointer& pointer) {
    MVSourceComposition& composition = *session.GetComposition();
    const bool adds = pointer.Has(LKey::Command), deselects = IsDeselectedByClick(composition, object, pointer);
    const std::vector<MVObject*> selected = composition.GetSelectedObjects();
    const MVObject* anchor = composition.FindObject(composition.lastClickedObject);
    // If the object clicked last is gone or was reset to 0, the range starts at the first selected
    // object. Without any, a Shift click acts like one without Shift.
    if (!anchor && !selected.empty()) anchor = selected.front();
    // Leaves `lastClickedObject` alone, so further Shift clicks extend from the same start.
    if (pointer.Has(LKey::Shift) && anchor) return SelectRange(session, *anchor, object, adds);

    // A Command click makes the object the next start of a range even if it deselects it; a plain
    // click that deselects resets the start.
    composition.lastClickedObject = adds || !deselects ? object.Serial() : 0;
    MVEdit edit(session, deselects ? "Отменить выбор объекта" : "Выбрать объект");
    edit.ChangeSelection().SelectObjects(
        [&](const MVObject& other) { return &other == &object ? !deselects : adds && other.selected; });
}

// Selects one effect or mask of a list.
template <class Parts>
void SelectOnly(Parts parts, const MVModelNode* only) {
    // With null, nothing matches and the whole list is deselected.
    for (auto& part : parts) part.selected = &part == only;
}

// Selects the effect or mask to which the property belongs. Returns the mode in which the property is edited.
MVSelectionMode SelectGroup(const MVSourceComposition& composition, MVObject& object, const MVTimelineLine& line,
                            bool opensText) {
    // The row of a property line is its owner, so for lines of effects and masks this is the part
    // to select.
    const MVModelNode* const group = FindRowNode(composition, line.row);
    if (line.row.kind == MVRowId::Effect) {
        SelectOnly(object.GetEffects().Effects(), group);
        return MVSelectionMode::Effects;
    }
    if (line.row.kind == MVRowId::Mask) {
        SelectOnly(object.GetMasks().Masks(), group);
        return MVSelectionMode::Masks;
    }
    // The paths of masks have been dealt with above, so this is the path of a shape.
    if (line.editor == MVPropertyEditor::Path) return MVSelectionMode::Vertices;
    const bool isText = line.editor == MVPropertyEditor::SourceText;
    return isText && opensText ? MVSelectionMode::Text : MVSelectionMode::Object;
}

void ClickProperty(MVEditorSession& session, MVObject& object, const MVTimelineLine& line, const MVPointer& pointer,
                   bool opensText) {
    MVSourceComposition& composition = *session.GetComposition();
    const MVAnimationBase* const parameter = FindParameter(&object, line);
    // A Command click on the property that is being edited closes it. Any other click makes it the
    // edited one.
    if (pointer.Has(LKey::Command) && composition.GetEditedProperty() == parameter) {
        composition.SetEditedProperty(nullptr);
    } else {
        // SelectGroup runs as an argument, so the flags of the parts are set before SelectPart is
        // called.
        composition.SelectPart(object, SelectGroup(composition, object, line, opensText), parameter);
    }
    session.Notify({MVChange::Selection, object.Serial()});
}

// The merge key that joins the changes of one click into one undo step.
constexpr const char* kMaskClick = "mask click";

// Deselects the vertices of the mask `only`, or of all masks if it is null.
void DeselectVertices(MVEditorSession& session, MVObject& object, const MVModelNode* only) {
    MVEdit edit(session, "Снять выделение вершины", kMaskClick);
    for (MVMask& mask : object.GetMasks().Masks()) {
        // Masks without selected vertices are passed over before the edit is told of a change, so
        // a click with nothing to deselect leaves the edit unused.
        if ((only && &mask != only) || !mask.GetVertexPath().HasSelectedVertices()) continue;
        edit.ChangeSelection();
        mask.GetVertexPath().SelectAllVertices(false);
    }
}

// Selects the effect or mask `only`. If it is null, selects all masks, or no effects.
template <class Parts>
void SelectParts(MVEditorSession& session, MVObject& object, MVSelectionMode mode, Parts parts, const MVModelNode* only,
                 MVEdit edit) {
    const auto isChosen = [&](const MVModelNode& part) {
        return only ? &part == only : mode == MVSelectionMode::Masks;
    };
    MVSourceComposition& composition = *session.GetComposition();
    // True if the click would change nothing: no keys are selected, the mode and object match, and
    // the parts have the flags they would get.
    const bool isSame = !composition.HasSelectedKeys() && composition.GetSelectionMode() == mode &&
                        composition.GetEditedObject() == &object &&
                        std::ranges::all_of(parts, [&](const auto& part) { return part.selected == isChosen(part); });
    // `edit` is opened by the caller, but it is told of a change only if there is one.
    if (!isSame) edit.ChangeSelection();
    composition.SelectPart(object, mode);
    for (auto& part : parts) part.selected = isChosen(part);
    // The edit reports nothing in this case, so the session is notified directly.
    if (isSame) session.Notify({MVChange::Selection});
}

void ClickGroup(MVEditorSession& session, MVObject& object, const MVRowId& row) {
    const bool isWhole = row.kind == MVRowId::Masks || row.kind == MVRowId::Effects;
    const MVModelNode* const only = isWhole ? nullptr : FindRowNode(*session.GetComposition(), row);
    // A null `only` stands for the whole group further on. Without this test, a click on a part
    // that is gone would select all masks or deselect all effects.
    if (!isWhole && !only) return;
    if (row.kind == MVRowId::Effects || row.kind == MVRowId::Effect) {
        return SelectParts(session, object, MVSelectionMode::Effects, object.GetEffects().Effects(), only,
                           MVEdit(session, isWhole ? "Выбрать эффекты" : "Выбрать эффект"));
    }
    // The two edits below share a merge key. Ending the merging before and after them keeps two
    // clicks in a row from becoming one undo step.
    session.EndMerging();
    DeselectVertices(session, object, only);
    SelectParts(session, object, MVSelectionMode::Masks, object.GetMasks().Masks(), only,
                MVEdit(session, isWhole ? "Выбрать маски" : "Выбрать маску", kMaskClick));
    session.EndMerging();
}

// Buttons

void ToggleFlag(MVEditorSession& session, MVObject& clicked, MVObject::Flags flag, const char* undoName) {
    MVEdit edit(session, undoName);
    MVSourceComposition& composition = edit.ChangeComposition();
    // The clicked object decides for the whole selection. If it is visible and others are hidden,
    // a press hides them all instead of flipping each one.
    const bool on = !clicked.Has(flag);
    // A button on an object that isn't selected changes that object alone. The list must be made
    // before ClearSelection below, or locking would lose the other objects.
    const std::vector<MVObject*> objects = clicked.selected ? composition.GetSelectedObjects() : std::vector{&clicked};
    const bool isInUse = clicked.selected || composition.GetEditedObject() == &clicked;
    // A locked object can't stay selected or edited, as clicks on its lines are ignored.
    if (flag == MVObject::Locked && on && isInUse) composition.ClearSelection();
    for (MVObject* object : objects) {
        object->flags = on ? object->flags | flag : object->flags & ~static_cast<uint32_t>(flag);
        // An object that can no longer be seen or heard must not stay solo, since IsButtonEnabled
        // would then block the button that ends it. The comparison relies on the order of the flag
        // values.
        if (flag <= MVObject::Muted && !IsActive(*object)) object->flags &= ~static_cast<uint32_t>(MVObject::Solo);
    }
}

void ToggleGroup(MVEditorSession& session, MVObject& object, MVRowId::Kind kind) {
    const auto toggle = [&](auto parts, const char* turnOn, const char* turnOff) {
        // With one of three parts enabled, the first press switches all off and the next one all
        // on.
        const bool on = std::ranges::none_of(parts, [](const auto& part) { return part.enabled; });
        MVEdit edit(session, on ? turnOn : turnOff);
        edit.Change(object);
        for (auto& part : parts) part.enabled = on;
    };
    // Rows other than the effects heading are treated as the masks heading, so the kind must be
    // one of these two.
    if (kind == MVRowId::Effects) {
        toggle(object.GetEffects().Effects(), "Включить видеоэффекты", "Отключить видеоэффекты");
    } else {
        toggle(object.GetMasks().Masks(), "Включить маски", "Отключить маски");
    }
}

// Shift and Command mean the same for bars and keys, unlike in ClickObject, where Shift selects a
// range.
bool AddsToSelection(const MVPointer& pointer) { return pointer.Has(LKey::Shift) || pointer.Has(LKey::Command); }

// Looks for any other selected key in the composition. It doesn't check whether `key` itself is
// selected.
bool IsSelectedAlone(const MVSourceComposition& composition, const MVKey& key) {
    return std::ranges::none_of(composition.Objects(), [&](MVObject& object) {
        return std::ranges::any_of(CollectSelectedParameters(object), [&](MVAnimationBase* parameter) {
            return std::ranges::any_of(
                parameter->KeyList(), [&](const MVKey& other) { return &other != &key && other.Has(MVKey::Selected); });
        });
    });
}

// The canvas shows the position keys of selected objects. The key at the current time is hidden by the object itself,
// so Delete then takes the object.
bool IsSelectedOnCanvas(const MVSourceComposition& composition, const MVObject& object, MVAnimationBase& parameter) {
    // Only a position with at least two keys forms a path.
    const bool isPath = &parameter == &object.GetTransform().GetPosition() && parameter.KeyList().size() > 1;
    if (!isPath || !object.selected || !composition.IsObjectVisible(object)) return false;
    // Null if there is no key in the current frame; then no key is left out below.
    const MVKey* const hidden = FindKeyInFrame(composition, object, parameter, composition.currentTime);
    return std::ranges::any_of(parameter.KeyList(),
                               [=](const MVKey& key) { return key.Has(MVKey::Selected) && &key != hidden; });
}

// The key whose mark is painted there, or null.
MVKey* FindKeyAt(MVObject* object, const MVTimelineLine& line, const MVTimeScale& scale, double x) {
    // The first line of a row has no parameter and so no keys.
    MVAnimationBase* const parameter = line.IsRow() ? nullptr : FindParameter(object, line);
    if (!parameter) return nullptr;
    constexpr double kSamePlace = 0.5;  // in points; where a look changes at once, two marks look like one
    MVKey* nearest = nullptr;
    double reach = (kKeyMarkWidth + 1) / 2;  // with the outline
    for (MVKey& key : parameter->KeyList()) {
        // Key times count from the origin of the object, not from the start of the composition.
        const double place = scale.ToX(static_cast<double>(object->origin) + key.time);
        const double distance = std::abs(place - x);
        // Of keys at the same place, the later one is painted on top.
        if (distance > reach + (nearest ? kSamePlace : 0) || place < kFirstKeyX) continue;
        // The reach shrinks to the nearest distance so far and never grows. After a key 2 points
        // away, a later one at 2.3 wins, being within 0.5; a third at 2.6 doesn't, because it is
        // still measured against 2.
        reach = std::min(reach, distance);
        nearest = &key;
    }
    return nearest;
}

}  // namespace

void ClickBesideName(MVEditorSession& session) {
    MVSourceComposition& composition = *session.GetComposition();
    if (composition.HasSelectedKeys()) {
        // The edit lasts for this one statement. Without selected keys there is none, and so no
        // undo step that changes nothing.
        MVEdit(session, "Удалить выделение ключа анимации").ChangeSelection().DeselectAllKeys();
    }
    composition.SetEditedProperty(nullptr);
    KeepSelected(session);
}

bool IsDeselectedByClick(const MVSourceComposition& composition, const MVObject& object, const MVPointer& pointer) {
    // A plain click deselects an object only if nothing else is selected. If others or parts of
    // objects are selected too, the click selects this object alone.
    const bool isAlone = composition.GetSelectedObjects().size() == 1 && !composition.HasSelectedParts();
    return object.selected && (pointer.Has(LKey::Command) || isAlone);
}

void ClickLine(MVEditorSession& session, const MVTimelineLine& line, const MVPointer& pointer, bool opensText) {
    MVObject* const object = session.FindObject(line.row.object);
    if (!object || object->Has(MVObject::Locked)) return;
    // Worked out before ShowSlideOf, for the state that the user clicked on. ClickObject works it
    // out again for itself.
    const bool deselects = line.IsRow() && IsDeselectedByClick(*session.GetComposition(), *object, pointer);
    // Clicks with a modifier key or those that deselect leave the current slide as it is.
    if (pointer.modifiers == 0 && !deselects) ShowSlideOf(session, *object);
    if (!line.IsRow()) return ClickProperty(session, *object, line, pointer, opensText);
    if (line.row.kind == MVRowId::Object || line.row.kind == MVRowId::Sound) {
        ClickObject(session, *object, pointer);
        // A film isn't deleted by a click on its sound.
        if (line.row.kind == MVRowId::Sound && object->Type() != MVNodeType::SoundObject) {
            session.GetComposition()->KeepObjects();
            session.Notify({MVChange::Selection});
        }
    } else {
        ClickGroup(session, *object, line.row);
    }
}

// Unlike ClickLine, this never deselects and looks at no modifier keys, so a repeated call gives
// the same selection.
void SelectForEdit(MVEditorSession& session, const MVTimelineLine& line) {
    MVObject* const object = session.FindObject(line.row.object);
    if (!object || object->Has(MVObject::Locked)) return;
    ShowSlideOf(session, *object);
    MVSourceComposition& composition = *session.GetComposition();
    composition.SetEditedProperty(FindParameter(object, line));
    // With `opensText` false, the line of the source text selects the object rather than entering
    // text mode.
    composition.SelectObject(*object, SelectGroup(composition, *object, line, false));
    composition.KeepObjects();
    session.Notify({MVChange::Selection, object->Serial()});
}

void DeselectHiddenParts(MVEditorSession& session, std::span<const MVTimelineLine> lines, bool areTracksCovered) {
    MVSourceComposition* const composition = session.GetComposition();
    if (!composition) return;
    // No property counts as shown in the curves while the storyboard is visible. With covered
    // tracks, this deselects the keys of every object that has none selected on the canvas.
    const MVModelNode* const inCurves = session.showsStoryboard ? nullptr : composition->GetEditedProperty();
    bool isChanged = false;
    for (MVObject& object : composition->Objects()) {
        const std::vector<MVAnimationBase*> selected = CollectSelectedParameters(object);
        const auto isOnCanvas = [&](MVAnimationBase* each) { return IsSelectedOnCanvas(*composition, object, *each); };
        // What was selected or pasted together is also moved together: a flight doesn't leave its rotation behind.
        if (std::ranges::any_of(selected, isOnCanvas)) continue;
        for (MVAnimationBase* parameter : selected) {
            // With covered tracks, just the edited property is still visible. Otherwise a property
            // is visible if it has a line, so folding a row deselects its keys.
            const bool isShown = areTracksCovered
                                     ? parameter == inCurves
                                     : std::ranges::count(lines, parameter->Serial(), &MVTimelineLine::parameter) > 0;
            if (isShown) continue;
            for (MVKey& key : parameter->KeyList()) key.Set(MVKey::Selected, false);
            isChanged = true;
        }
    }
    const MVModelNode* const effect = composition->GetEditedPart();
    const MVModelNode* const part = effect ? effect : composition->GetSelectedPart();
    const auto shows = [&](const MVTimelineLine& line) {
        // A first line shows the node of its row, and a property line shows its parameter. Thus a
        // part can be found by either kind.
        return line.IsRow() ? FindRowNode(*composition, line.row) == part : line.parameter == part->Serial();
    };
    // `part` must be tested first, as `shows` reads its serial. The comparison of modes relies on
    // their order in the enum.
    if (part && composition->GetSelectionMode() <= MVSelectionMode::Effects && std::ranges::none_of(lines, shows)) {
        composition->SetEditedObject(nullptr, MVSelectionMode::Object);
        composition->KeepObjects();
        isChanged = true;
    }
    if (isChanged) session.Notify({MVChange::Selection});
}

void RenameRow(MVEditorSession& session, const MVRowId& row, const std::string& name) {
    // Objects have their own command. Of the other rows only masks take a name; the rest are
    // ignored below.
    if (row.kind == MVRowId::Object) return RenameObject(session, row.object, name);
    MVModelNode* const node = session.GetComposition() ? FindRowNode(*session.GetComposition(), row) : nullptr;
    if (!node || row.kind != MVRowId::Mask) return;
    MVEdit edit(session, "Переименовать маску");
    edit.ChangeComposition(MVChange::Selection);  // the name doesn't change the image
    static_cast<MVMask&>(*node).name = name;
}

void RemoveEffects(MVEditorSession& session, const MVRowId& row) {
    const MVSourceComposition* const composition = session.GetComposition();
    const MVModelNode* const node = composition ? FindRowNode(*composition, row) : nullptr;
    if (!node) return;
    const bool isOne = row.kind == MVRowId::Effect;
    // The object exists, since FindRowNode has just found the node through it. For the heading of
    // the effects, null is passed in place of a single one.
    DeleteEffects(session, *composition->FindObject(row.object), isOne ? node : nullptr,
                  isOne ? "Удалить эффект" : "Удалить эффекты");
}

void PressLineButton(MVEditorSession& session, const MVTimelineLine& line, MVLineSpot button) {
    MVObject* const object = session.FindObject(line.row.object);
    const MVSourceComposition& composition = *session.GetComposition();
    // Callers needn't check the button themselves: a press on a missing or disabled one does
    // nothing.
    if (!object || !HasButton(composition, line, button) || !IsButtonEnabled(composition, line, button)) return;
    // Relies on the order of MVLineSpot, in which the spots for parts of an object start with
    // GroupToggle.
    if (button >= MVLineSpot::GroupToggle) KeepSelected(session);  // it belongs to a part of the object
    switch (button) {
        case MVLineSpot::VisibilityToggle:
            return ToggleFlag(session, *object, MVObject::Hidden, "Переключить видимость");
        case MVLineSpot::SoundToggle: return ToggleFlag(session, *object, MVObject::Muted, "Переключить звук");
        case MVLineSpot::SoloToggle: return ToggleFlag(session, *object, MVObject::Solo, "Переключить соло");
        case MVLineSpot::LockToggle: return ToggleFlag(session, *object, MVObject::Locked, "Переключить блокировку");
        case MVLineSpot::GroupToggle: return ToggleGroup(session, *object, line.row.kind);
        case MVLineSpot::PreviousKey:
        case MVLineSpot::NextKey: return GoToKey(session, line, button == MVLineSpot::NextKey);
        case MVLineSpot::ToggleKey: return ToggleKey(session, line);
        // Spots such as Fold or ParentButton have no action here.
        default: return;
    }
}

// A press on an object that is selected already changes nothing, so a press on one of several
// keeps them all. The result tells the caller whether the selection was changed.
bool SelectOnBarPress(MVEditorSession& session, MVObject& object, const MVPointer& pointer) {
    if (object.selected) return false;
    MVEdit edit(session, "Выбрать объект");
    edit.ChangeSelection().SelectObjects(
        [&](const MVObject& other) { return &other == &object || (AddsToSelection(pointer) && other.selected); });
    return true;
}

// Keys

void SelectKey(MVEditorSession& session, MVObject& object, const MVAnimationBase& parameter, MVKey& key,
               const MVPointer& pointer, bool isClicked) {
    MVSourceComposition& composition = *session.GetComposition();
    // A mere press on one of several selected keys keeps them together; a click without modifier
    // keys then reduces them to this one. A Shift or Command click on a selected key doesn't
    // deselect it.
    const bool leavesOthers = !isClicked || AddsToSelection(pointer) || IsSelectedAlone(composition, key);
    const bool isTyping = composition.GetSelectionMode() == MVSelectionMode::Text;  // Delete is then for letters
    // The key is selected as wanted, so only the edited property changes and no edit is needed.
    if (key.Has(MVKey::Selected) && leavesOthers && !isTyping) {
        composition.SetEditedProperty(&parameter);  // so that the curve editor shows it
        return session.Notify({MVChange::Selection});
    }
    MVEdit edit(session, "Выбрать ключ анимации");
    edit.ChangeSelection().DeselectAllVertices();
    composition.SetEditedProperty(&parameter);
    if (AddsToSelection(pointer)) {
        // Adding a key ends the editing of a single object, as the selected keys may now belong to
        // several.
        composition.SetEditedObject(nullptr, MVSelectionMode::Object);
        object.selected = true;
    } else {
        composition.SelectObject(object);
    }
    composition.KeepObjects();
    key.Set(MVKey::Selected);
}

bool SelectKeyAt(MVEditorSession& session, const MVTimelineLine& line, const MVTimeScale& scale, double x,
                 const MVPointer& pointer, bool isClicked) {
    MVObject* const object = session.FindObject(line.row.object);
    MVKey* const key = FindKeyAt(object, line, scale, x);
    // The parameter can't be null here, because the key was found in its list.
    if (key) SelectKey(session, *object, *FindParameter(object, line), *key, pointer, isClicked);
    return key != nullptr;
}

// Uses the same search as SelectKeyAt, so it is true exactly where a press would hit a key.
bool IsOnKey(const MVEditorSession& session, const MVTimelineLine& line, const MVTimeScale& scale, double x) {
    return FindKeyAt(session.FindObject(line.row.object), line, scale, x) != nullptr;
}

// `tops` must have an entry for each line, in the same order. The area replaces the selection
// instead of adding to it.
void SelectKeysIn(MVEditorSession& session, std::span<const MVTimelineLine> lines, std::span<const double> tops,
                  const MVTimeScale& scale, platform::Rect area) {
    MVSourceComposition& composition = *session.GetComposition();
    composition.ClearSelection();
    std::vector<const MVAnimationBase*> caught;
    MVObject* object = nullptr;
    for (size_t i = 0; i < lines.size(); ++i) {
        // Property lines have the height of one line, so this is their centre. A line is caught if
        // its centre is inside the area; the upper edge counts, the lower one doesn't.
        const double middle = tops[i] + kTimelineLineHeight / 2;
        if (lines[i].IsRow() || middle < area.y || middle >= area.bottom()) continue;
        // Lines of one object follow each other, so the lookup is repeated only when the object
        // changes.
        if (!object || object->Serial() != lines[i].row.object) object = composition.FindObject(lines[i].row.object);
        MVAnimationBase* const parameter = FindParameter(object, lines[i]);
        if (!parameter) continue;
        for (MVKey& key : parameter->KeyList()) {
            const double x = scale.ToX(static_cast<double>(object->origin) + key.time);
            if (x + kKeyMarkWidth / 2 < area.x || x - kKeyMarkWidth / 2 >= area.right()) continue;  // its mark counts
            // Keys to the left of the first place for marks are passed over, unless the area
            // itself starts left of 0.
            if (x < kFirstKeyX && area.x >= 0) continue;
            key.Set(MVKey::Selected);
            object->selected = true;
            // The keys of a property come one after another, so comparing with the last entry is
            // enough to list it once.
            if (caught.empty() || caught.back() != parameter) caught.push_back(parameter);
        }
    }
    composition.KeepObjects();
    composition.SetEditedProperty(caught.size() == 1 ? caught[0] : nullptr);  // so that the curve editor shows it
    session.Notify({MVChange::Selection});
}
