/*
 * Carries out the editing commands for the selection: clipboard, deleting, selecting, stacking,
 * renaming and leaving an edit mode. ListEditCommands turns the basic ones into rows for the
 * command table. Delete and Cut share RemoveSelected, which tries the parts of an object first and
 * whole objects last. The KeepsObjects and KeepsParts flags of the composition hold back a Delete
 * that wasn't meant for them. Where an edit uses KeepOnSlide, that call precedes the one that
 * announces the change. In the storyboard, several commands work by slides instead of on the whole
 * composition.
 */
#include "editor/commands/edit_commands.h"

#include <algorithm>
#include <functional>

#include "corelib/text/format.h"
#include "corelib/text/strings.h"
#include "editor/command_ids.h"
#include "editor/commands/selection_commands.h"
#include "editor/conditions.h"
#include "editor/edit.h"
#include "editor/messages.h"
#include "editor/slides/slide_clipboard.h"
#include "editor/slides/slide_copy.h"
#include "editor/slides/slide_cut.h"
#include "editor/slides/slide_flags.h"
#include "editor/slides/slide_lowered_music.h"
#include "editor/slides/slides.h"
#include "model/shape_object.h"
#include "model/text_object.h"
#include "project/project_items.h"

namespace {

// Returns null if the path of no shape is being edited.
MVVertexPath* FindEditedPath(const MVSourceComposition& composition) {
    MVObjectShape* const shape = composition.GetEditedShape();
    return shape ? &shape->GetVertexPath() : nullptr;
}

// Null unless the masks of an object are being edited; merely selecting an object isn't enough.
MVMaskList* FindEditedMasks(const MVSourceComposition& composition) {
    MVObject* const object = composition.GetEditedObject();
    return object && composition.GetSelectionMode() == MVSelectionMode::Masks ? &object->GetMasks() : nullptr;
}

struct StackCommand {
    int id;
    LKey key;
    const char* undoName;
    void (MVSourceComposition::*move)();
};
// Menu commands and keys both go through these rows. ListEditCommands keeps references to them, so
// the table has to outlive the commands.
constexpr StackCommand kStackCommands[] = {
    {kCmdMoveForward, LKey::PageUp, "Переместить вперед", &MVSourceComposition::MoveSelectedForward},
    {kCmdMoveBackward, LKey::PageDown, "Переместить назад", &MVSourceComposition::MoveSelectedBackward},
    {kCmdBringToFront, LKey::Shift | LKey::PageUp, "На передний план", &MVSourceComposition::BringSelectedToFront},
    {kCmdSendToBack, LKey::Shift | LKey::PageDown, "На задний план", &MVSourceComposition::SendSelectedToBack},
};

// Those that are on the current slide, in their order
std::vector<MVObject*> ListOnSlide(const MVSourceComposition& composition) {
    std::vector<MVObject*> objects = composition.ListObjects();
    const std::vector<MVSlide> slides = ListSlides(composition);
    if (slides.empty()) return objects;
    const MVSlide slide = slides[FindSlideAtTime(slides, static_cast<double>(composition.currentTime))];
    // An object that shares less than 1 ms with the slide merely touches it, and doesn't count.
    std::erase_if(objects, [&](const MVObject* each) { return GetSharedTime(GetTimeSpan(*each), slide) < 1; });
    return objects;
}

// Calls `move` until the objects have another place among those on the current slide. What is only on other slides,
// such as the copies there, is passed at once.
void MoveOnSlide(const MVEditorSession& session, const std::vector<MVObject*>& objects,
                 const std::function<void(MVSourceComposition& composition)>& move) {
    MVSourceComposition& composition = *session.GetComposition();
    const std::vector<MVObject*> onSlide = ListOnSlide(composition);
    const auto isOnSlide = [&](const MVObject* object) { return std::ranges::count(onSlide, object) > 0; };
    const bool hasSlide = session.showsStoryboard && std::ranges::any_of(objects, isOnSlide);
    // The number of children bounds the steps, so that the loop ends even if the order on the
    // slide doesn't change.
    for (size_t left = composition.GetChildren().size(); left > 0; --left) {
        const std::vector<MVObject*> before = composition.ListObjects();
        move(composition);
        // Ends after one step outside the storyboard, at the end of the stack, or once the order
        // on the slide differs. With the list A, x, y, B, and x and y on other slides, A takes
        // three steps towards the end: past x and y the slide still lists A, B, and after the
        // third step it lists B, A.
        if (!hasSlide || composition.ListObjects() == before || ListOnSlide(composition) != onSlide) return;
    }
}

void MoveSelectedInStack(MVEditorSession& session, const StackCommand& command) {
    MVEdit edit(session, command.undoName);
    const std::vector<MVObject*> selected = session.GetSelectedObjects();
    edit.KeepOnSlide(selected);
    edit.ChangeComposition();
    MoveOnSlide(session, selected, command.move);
}

// Clipboard

// True, too, after a change of a fill, which selects only its new key.
bool HasObjectsOrKeys(const MVEditorSession& session) {
    MVObject* const target = session.GetTargetObject();
    return target && (target->selected || !CollectSelectedParameters(*target).empty());
}

// False if the last click was on something that can't be deleted, such as a value, or if what was clicked is gone.
bool CanDelete(const MVEditorSession& session) {
    if (!HasObjectsOrKeys(session)) return false;
    const MVSourceComposition& composition = *session.GetComposition();
    // Once the objects are kept, something smaller has to be the target: selected keys, an edited
    // part that isn't kept itself, or the vertices of the edited object.
    return !composition.KeepsObjects() || composition.HasSelectedKeys() ||
           (!composition.KeepsParts() && composition.GetEditedPart()) ||
           (composition.GetEditedObject() && composition.HasSelectedVertices());
}

const char* ExplainDelete(const MVEditorSession& session) {
    // An empty reason makes the command table fall back to its general hints.
    if (!HasSelection(session)) {
        return session.showsStoryboard ? "Чтобы удалить слайд, сначала щелкните его" : "";
    }
    const MVSourceComposition& composition = *session.GetComposition();
    const bool isOpen = FindEditedPath(composition) || FindEditedMasks(composition);  // clicks only select vertices
    return isOpen ? "Нажмите Esc, чтобы выбрать весь объект" : "Щелкните то, что нужно удалить";
}

void TakeToClipboard(MVEditorSession& session, bool isCut) {
    const MVSourceComposition* const composition = session.GetComposition();
    const auto clone = !composition              ? nullptr
                       : session.showsStoryboard ? CloneForCopying(*composition, isCut)
                                                 : CloneFromTimeline(*composition);
    session.GetClipboard().keysOfOthers = session.showsStoryboard ? kLeadsOn : 0;  // the timeline shows all keys
    isCut ? session.GetClipboard().CopyForCut(clone.get()) : session.GetClipboard().Copy(composition, clone.get());
    // An earlier cut is given up with each new copy, or Paste could return that one instead. Cut
    // therefore stores its own record after this call.
    session.ForgetCut();
    if (!composition) return;
    const MVSlideArrangement show = KeepSlides(*composition);
    session.KeepCopiedMusic(std::make_shared<MVLoweredMusic>(*composition, show, ListMusic(*composition, show)));
}
void Copy(MVEditorSession& session) { TakeToClipboard(session, false); }
void Paste(MVEditorSession& session) {
    // These come first and report whether they have done the whole paste; the clipboard is the
    // fallback.
    if (RepeatCopiedSlide(session) || ReturnCut(session)) return;
    session.GetClipboard().Paste(session.GetComposition());
    KeepPastedSlide(session);
}
bool CanPaste(const MVEditorSession& session) { return HasComposition(session) && !session.GetClipboard().IsEmpty(); }

// Selecting

bool CanSelectMore(const MVEditorSession& session) {
    const MVSourceComposition* const composition = session.GetComposition();
    if (!composition) return false;
    // The order of the tests matches SelectAll, so that the command is enabled for the same target
    // that it will change.
    if (const MVVertexPath* shape = FindEditedPath(*composition)) return !shape->AreAllVerticesSelected();
    if (const MVMaskList* masks = FindEditedMasks(*composition)) return !masks->AreAllVerticesSelected();
    const auto isUnselected = [](const MVObject& object) { return !object.selected && !object.Has(MVObject::Locked); };
    // With a single object, all its slides can still be chosen, and not only the current one.
    const bool isForSlide =
        session.showsStoryboard && !(composition->selectionDetails & MVSourceComposition::AllChosen);
    // Or only a part of an object, such as a new effect, may be selected.
    return std::ranges::any_of(composition->Objects(), isUnselected) || composition->HasSelectedParts() ||
           (isForSlide && !composition->GetSelectedObjects().empty());
}

void SelectAll(MVEditorSession& session) {
    MVSourceComposition& composition = *session.GetComposition();
    if (MVVertexPath* shape = FindEditedPath(composition)) {
        MVEdit edit(session, "Выбрать все вершины формы");
        edit.ChangeSelection();
        shape->SelectAllVertices(true);
    } else if (MVMaskList* masks = FindEditedMasks(composition)) {
        MVEdit edit(session, "Выбрать все вершины маски");
        edit.ChangeSelection();
        masks->SelectAllVertices();
    } else {
        MVEdit edit(session, "Выбрать все объекты");
        MVSourceComposition& composition = edit.ChangeSelection();
        composition.SelectObjects([](const MVObject&) { return true; });
        // Records that the choice covers all slides of the objects, which also keeps CanSelectMore
        // from offering the command for them again.
        composition.selectionDetails |= MVSourceComposition::AllChosen;
    }
}

// Deletion. These return false if there is nothing to delete.

bool RemoveSelectedKeys(MVEditorSession& session) {
    if (!session.GetComposition() || !session.GetComposition()->HasSelectedKeys()) return false;
    MVEdit edit(session, "Удалить ключи анимации");
    DeleteSelectedKeys(edit.ChangeComposition());
    return true;
}

// Deletes the selected vertices, and returns the index of the vertex before them.
size_t DeleteVertices(MVVertexPath& path) {
    // At least one vertex has to be selected, as both callers check. With vertices 2 and 3
    // selected the result is 1, and with vertex 0 selected it is 0. The index is computed before
    // the deletion, which changes the list that `first` points into.
    const auto first = std::ranges::find_if(path.GetSelection(), [](char isSelected) { return isSelected; });
    const size_t index = static_cast<size_t>(first - path.GetSelection().begin());
    path.DeleteSelectedVertices();
    return index > 0 ? index - 1 : 0;
}

// Deletes the shape if no vertices remain.
bool RemoveVertices(MVEditorSession& session) {
    const MVSourceComposition* const composition = session.GetComposition();
    MVVertexPath* const path = composition ? FindEditedPath(*composition) : nullptr;
    if (!path || !path->HasSelectedVertices()) return false;
    if (path->AreAllVerticesSelected()) {
        // Leaves at once afterwards, since the object that owns `path` may be gone. DeleteObjects
        // gets a serial instead of a pointer, and is called before this function opens an edit.
        DeleteObjects(session, {composition->GetEditedObject()->Serial()}, "Удалить объект с холста");
        return true;
    }
    MVEdit edit(session, "Удалить вершины");
    edit.KeepOnSlide(*composition->GetEditedObject());  // all keys of a path have the same vertices
    edit.Change(*composition->GetEditedObject());
    // Selecting the vertex before the gap lets repeated Delete go on along the path.
    path->SelectVertex(DeleteVertices(*path));
    return true;
}

// Selects the object itself again. Another Delete still isn't meant for it.
void EndMaskEditing(MVSourceComposition& composition) {
    composition.SelectObject(*composition.GetEditedObject());
    composition.KeepObjects();
}

bool RemoveMaskVertices(MVEditorSession& session) {
    const MVSourceComposition* const edited = session.GetComposition();
    MVMaskList* const found = edited ? FindEditedMasks(*edited) : nullptr;
    if (!found) return false;
    MVMaskList& masks = *found;
    const auto hasSelected = [](const MVMask& mask) {
        // Vertices of a mask that isn't selected are left alone, even if they are marked.
        return mask.selected && mask.GetVertexPath().HasSelectedVertices();
    };
    if (std::ranges::none_of(masks.Masks(), hasSelected)) return false;
    MVEdit edit(session, "Удалить выбранные вершины маски");
    edit.KeepOnSlide(*edited->GetEditedObject());
    edit.ChangeComposition();
    // Collected first, because taking an emptied mask out of the list would disturb a loop over
    // it.
    std::vector<MVMask*> changed;
    for (MVMask& mask : masks.Masks()) {
        if (hasSelected(mask)) changed.push_back(&mask);
    }
    // The previous vertex is selected, so that pressing Delete again deletes the next one.
    MVVertexPath* last = nullptr;
    size_t previous = 0;
    for (MVMask* mask : changed) {
        MVVertexPath& path = mask->GetVertexPath();
        const size_t before = DeleteVertices(path);
        if (path.GetVertexCount() == 0) {
            // A mask without vertices goes as a whole, and `last` stays with the last one that
            // survives. If two masks change and the second is emptied, the first gets the selected
            // vertex.
            masks.TakeChild(*mask);
        } else {
            last = &path;
            previous = before;
        }
    }
    if (last) last->SelectVertex(previous);
    // Without masks there is nothing left to edit in this mode.
    if (masks.GetChildren().empty()) EndMaskEditing(*session.GetComposition());
    return true;
}

bool RemoveMasks(MVEditorSession& session) {
    MVSourceComposition* const composition = session.GetComposition();
    MVMaskList* const masks = composition ? FindEditedMasks(*composition) : nullptr;
    if (!masks) return false;
    MVEdit edit(session, "Удалить маски");
    edit.KeepOnSlide(*composition->GetEditedObject());
    edit.ChangeComposition();
    masks->DeleteSelectedMasks();
    // The mode ends even if unselected masks remain.
    EndMaskEditing(*composition);
    return true;
}

bool RemoveEffects(MVEditorSession& session) {
    const MVSourceComposition* const composition = session.GetComposition();
    MVObject* const object = composition ? composition->GetEditedObject() : nullptr;
    if (!object || composition->GetSelectionMode() != MVSelectionMode::Effects) return false;
    const auto all = object->GetEffects().Effects();
    if (all.empty()) return false;
    // Takes the first selected effect, or all effects if none is selected.
    const auto selected = std::ranges::find_if(all, &MVEffect::selected);
    const bool takesAll = selected == all.end();
    DeleteEffects(session, *object, takesAll ? nullptr : &*selected, takesAll ? "Удалить эффекты" : "Убрать эффект");
    return true;
}

constexpr char kDeleteObjects[] = "Удалить объекты";

// Vertices come first, since moving a vertex also selects the key that belongs to it.
bool RemoveSelectedParts(MVEditorSession& session) {
    // The first function that deletes something ends the chain. KeepsParts stands in the middle as
    // a stop: it yields true, so the caller treats the command as done, and masks, effects and
    // objects stay. RemoveSelected has already checked that there is a composition.
    return RemoveVertices(session) || RemoveMaskVertices(session) || RemoveSelectedKeys(session) ||
           session.GetComposition()->KeepsParts() || RemoveMasks(session) || RemoveEffects(session);
}

void Cut(MVEditorSession& session) {
    // What the removal destroys has to be recorded before it: the clipboard copy, the pages, the
    // serials and the old duration. Afterwards that record is what Paste can use to put things
    // back.
    TakeToClipboard(session, true);
    const MVSourceComposition* const composition = session.GetComposition();
    if (!composition) return;
    // On a slide, what is cut elsewhere will be pasted here.
    const auto isHere = [&](const MVObject* object) {
        return composition->IsObjectThere(*object, composition->currentTime);
    };
    // Asked before the removal. If something that is visible now gets cut, the span from `now` to
    // `now + 1` is added below as a place to return to.
    const bool returns = std::ranges::any_of(composition->GetSelectedObjects(), isHere);
    MVCutPages pages = session.showsStoryboard ? FindCutPages(*composition) : MVCutPages();
    if (session.showsStoryboard) pages.before = std::make_shared<MVEarlierShow>(*composition);
    std::vector<MVSerial> cut;
    // Serials instead of pointers, since the objects may no longer exist when `isGone` looks for
    // them.
    for (const MVObject* const object : composition->GetSelectedObjects()) cut.push_back(object->Serial());
    const int64_t duration = composition->duration;
    const bool isSmall = HasOnlySmallPictures(*composition, composition->GetSelectedObjects());
    RemoveSelected(session);
    const auto now = static_cast<double>(composition->currentTime);
    // A logo that was alone on its slide is meant for the one that is shown now.
    if (returns && !(isSmall && composition->duration < duration)) pages.returnTimes.push_back({now, now + 1});
    const auto isGone = [&](MVSerial object) { return !composition->FindObject(object); };
    // If the cut took just keys or parts, the objects still exist, and no record is kept.
    if (std::ranges::any_of(cut, isGone)) session.KeepCut(std::make_shared<MVCutPages>(std::move(pages)));
}

bool IsTextEdited(const MVEditorSession& session) {
    const MVSourceComposition* const composition = session.GetComposition();
    return composition && composition->GetSelectionMode() == MVSelectionMode::Text;
}

// While a text is edited, the command applies to what is typed.
MVCommand ForTypedTextToo(MVCommand command) {
    // Wraps both functions of the row. `isEnabled` is called without a test, so the row must have
    // one. The wrapped command gets index 0, which suits single commands but not ranges.
    command.isEnabled = [isEnabled = std::move(command.isEnabled)](const MVEditorSession& session) {
        return IsTextEdited(session) || isEnabled(session);
    };
    command.run = [id = command.id, run = std::move(command.run)](MVEditorSession& session) {
        IsTextEdited(session) ? void(session.requests.Send(editor::EditTypedText{id})) : run(session, 0);
    };
    return command;
}

}  // namespace

void RemoveSelected(MVEditorSession& session) {
    const MVSourceComposition* const composition = session.GetComposition();
    // KeepsObjects is asked last, because it protects whole objects, and not the keys or other
    // parts that were selected in them.
    if (!composition || RemoveSelectedParts(session) || composition->KeepsObjects()) return;
    DeleteSelectedObjects(session, kDeleteObjects);
}

bool HoldsNothing(const MVObject& object) {
    // A single vertex draws no line, so a shape needs two to count.
    if (const auto* shape = As<MVObjectShape>(&object)) return shape->GetVertexPath().GetVertexCount() < 2;
    const auto* const text = As<MVObjectText>(&object);
    // A text with keys isn't empty even if its constant is, since a key can hold other words.
    // Objects that are neither shapes nor texts give false.
    return text && !text->GetText().HasKeys() && TrimWhitespace(text->GetText().constant.GetText()).empty();
}

void DeleteEmptied(MVEditorSession& session, MVObject& object) {
    MVSourceComposition& composition = *session.GetComposition();
    // Deletes directly, without opening an edit here, so the caller has to have one open, as
    // EndEditMode does.
    if (!session.showsStoryboard || !HasSlideKeys(object)) return composition.DeleteObject(object);
    composition.selectionDetails |= MVSourceComposition::AllChosen;  // it is empty on all slides that it is on
    DeleteObjects(session, {object.Serial()});
    // The flag is meant just for this call. Left on, it would tell CanSelectMore that all slides
    // are still chosen.
    composition.selectionDetails &= ~MVSourceComposition::AllChosen;
}

void DeleteEffects(MVEditorSession& session, MVObject& object, const MVModelNode* only, const char* undoName) {
    MVEffectList& effects = object.GetEffects();
    // Audio effects don't show in the picture, so KeepOnSlide is needed only if one of those
    // deleted is another kind.
    const bool isSeen = std::ranges::any_of(effects.Effects(), [=](const MVEffect& each) {
        return (!only || &each == only) && !IsAudioEffectId(each.effectId);
    });
    MVEdit edit(session, undoName);
    if (isSeen) edit.KeepOnSlide(object);
    edit.ChangeComposition();
    if (!only) return effects.RemoveChildren();
    const size_t place = effects.IndexOfChild(*only);
    effects.TakeChild(*only);
    const auto rest = effects.Effects();
    // Selects the effect that moved into the gap, or else the last one. Of three effects, deleting
    // index 1 selects index 1 of the rest, and deleting index 2 selects min(2, 1) = 1. Another
    // Delete then takes that one, and not all, as RemoveEffects does when none is selected.
    if (!rest.empty()) rest[std::min(place, rest.size() - 1)].selected = true;
}

void DeleteSelectedObjects(MVEditorSession& session, const char* undoName) {
    std::vector<MVSerial> objects;
    for (const MVObject* object : session.GetSelectedObjects()) {
        // Locked objects stay, and if nothing else is selected, nothing is deleted at all.
        if (!object->Has(MVObject::Locked)) objects.push_back(object->Serial());
    }
    if (!objects.empty()) DeleteObjects(session, objects, undoName);
}

void EndEditMode(MVEditorSession& session) {
    MVSourceComposition* const composition = session.GetComposition();
    MVObject* const edited = composition ? composition->GetEditedObject() : nullptr;
    if (!edited || composition->GetSelectionMode() == MVSelectionMode::Object) return;
    MVVertexPath* const path = FindEditedPath(*composition);
    MVEdit edit(session, path ? "Завершить редактирование фигуры" : "Завершить редактирование");
    // After undo has led back into the editing, what was drawn or typed can still be redone.
    if ((path || As<MVObjectText>(edited)) && HoldsNothing(*edited)) {
        edit.ChangeSelection(MVChange::Structure);
        return DeleteEmptied(session, *edited);
    }
    if (path && !session.GetUndoSteps().CanRedo()) edit.Change(*edited);
    const bool isOpen = path || FindEditedMasks(*composition) || IsTextEdited(session);
    // Both flags are worked out before SelectObject, which ends the mode that they depend on.
    const bool keepsObject = !isOpen && composition->KeepsParts();  // Escape was for a value that was typed
    edit.ChangeSelection().SelectObject(*edited);
    if (keepsObject) composition->KeepObjects();
}

void LeaveEditMode(MVEditorSession& session) {
    // Read first, since EndEditMode may select the whole object in place of its parts. KeepObjects
    // then makes RemoveSelected spare that object, which the user hadn't picked as a whole.
    const bool hadParts = session.GetComposition() && session.GetComposition()->HasSelectedParts();
    EndEditMode(session);
    if (hadParts) session.GetComposition()->KeepObjects();
}

void RenameObject(MVEditorSession& session, MVSerial serial, const std::string& name) {
    MVObject* const object = session.GetProject().FindObject(serial);
    // An unchanged name opens no edit.
    if (!object || name == object->GetName()) return;
    MVEdit edit(session, "Переименовать объект");
    // The name doesn't change the image. Another Backspace would still be meant for it, and not for what is selected.
    edit.ChangeComposition(MVChange::Selection);
    KeepSelected(session);
    object->SetName(name);
}

void MoveObjectInStack(MVEditorSession& session, MVSerial serial, bool up, bool withinSiblings) {
    MVObject* const object = session.FindObject(serial);
    if (!object) return;
    MVEdit edit(session, up ? "Переместить объект вверх" : "Переместить объект вниз");
    edit.KeepOnSlide(*object);
    edit.ChangeComposition();
    // Has to bear repeated calls, which go on until the object has passed another one on the
    // current slide.
    MoveOnSlide(session, {object}, [=](MVSourceComposition& composition) {
        if (withinSiblings) {
            up ? composition.MoveObjectForward(*object, true) : composition.MoveObjectBackward(*object, true);
        } else {
            up ? composition.MoveObjectUp(*object) : composition.MoveObjectDown(*object);
        }
    });
}

void ChangeCompositionDuration(MVEditorSession& session, MVSerial composition, int64_t duration) {
    MVSourceComposition* const changed = session.GetProject().FindComposition(composition);
    if (!changed) return;
    constexpr char kUndoName[] = "Изменить продолжительность композиции";
    // The storyboard has its own way to change the composition that it shows. It gets the undo
    // name, and no edit is opened here.
    if (session.showsStoryboard && changed == session.GetComposition())
        return ChangeShowDuration(session, duration, kUndoName);
    MVEdit edit(session, kUndoName);
    SetCompositionDuration(edit.ChangeProject(), *changed, duration);
}

bool ChangeStackingOrder(MVEditorSession& session, LKey key, bool isRepeat) {
    // The key has to match including Shift, so PageUp and Shift+PageUp find different rows.
    const auto* const found = std::ranges::find(kStackCommands, key, &StackCommand::key);
    if (found == std::end(kStackCommands) || !HasSelection(session)) return false;
    // A held key moves the objects once; its repeats are swallowed, as the result is still true.
    if (!isRepeat) session.commands.Run(session, found->id);
    return true;
}

std::string GetCopyCaption(const MVEditorSession& session) {
    // The general caption is used where the selected objects may not be the target: with nothing
    // selected, while a text is typed, or when a slide may be meant.
    if (!HasSelection(session) || IsTextEdited(session)) return "Копировать";
    if (session.showsStoryboard && session.GetComposition()->KeepsParts()) return "Копировать";  // may be for a slide
    return FormatString("Копировать выбранный %s в буфер обмена",
                        session.GetClipboard().GetCopyNoun(session.GetComposition()));
}

std::string GetPasteCaption(const MVEditorSession& session) {
    if (!CanPaste(session) || IsTextEdited(session)) return "Вставить";
    return FormatString("Вставить %s из буфера обмена",
                        session.GetClipboard().CanPasteProperties(session.GetComposition()) ? "свойства" : "объектов");
}

std::vector<MVCommand> ListEditCommands() {
    std::vector<MVCommand> commands = {
        {.id = kCmdUndo,
         .isEnabled = [](const MVEditorSession& session) { return session.GetUndoSteps().CanUndo(); },
         .run = &MVEditorSession::Undo,
         .texts = {.nothingThere = "Отменять нечего"}},
        {.id = kCmdRedo,
         .isEnabled = [](const MVEditorSession& session) { return session.GetUndoSteps().CanRedo(); },
         .run = &MVEditorSession::Redo,
         .texts = {.nothingThere = "Повторять нечего"}},
        {.id = kCmdCut,
         .isEnabled = CanDelete,
         .run = Cut,
         .texts = {.nothingThere = "Вырезать нечего"},
         .explain = ExplainDelete},
        {.id = kCmdCopy, .isEnabled = HasObjectsOrKeys, .run = Copy, .texts = {.nothingThere = "Копировать нечего"}},
        {.id = kCmdPaste, .isEnabled = CanPaste, .run = Paste, .texts = {.nothingThere = "Вставлять нечего"}},
        {.id = kCmdSelectAll,
         .isEnabled = CanSelectMore,
         .run = SelectAll,
         .texts = {"Выбрать все", "Выбирать нечего", "Все объекты уже выбраны"}},
        {.id = kCmdDelete,
         .isEnabled = CanDelete,
         .run = RemoveSelected,
         .texts = {"Удалить", "Удалять нечего"},
         .explain = ExplainDelete},
        {.id = kCmdSelectTool,
         .isEnabled = HasComposition,
         .run = EndEditMode,
         .isChecked = [](const MVEditorSession& session) { return session.GetTool() == MVTool::Select; },
         .texts = {"Выбрать"}},
        {.id = kCmdFinishShape,
         .run =
             [](MVEditorSession& session) {
                 // Without isEnabled the command counts as enabled, so the test for an edited
                 // shape is made here.
                 if (session.GetComposition() && session.GetComposition()->GetEditedShape()) EndEditMode(session);
             }},
    };
    for (MVCommand& command : commands) {
        // Undo, Redo, Cut, Copy and Paste have consecutive ids, 2013 to 2017, so the range covers
        // these five. Renumbering them would change which commands reach a typed text.
        const bool isForTexts = (command.id >= kCmdUndo && command.id <= kCmdPaste) || command.id == kCmdSelectAll ||
                                command.id == kCmdDelete;
        if (isForTexts) command = ForTypedTextToo(std::move(command));
    }
    for (const StackCommand& command : kStackCommands) {
        // Captures a reference to a row of the static table, not to a local, so it stays valid
        // after the return.
        commands.push_back({.id = command.id, .isEnabled = HasSelection, .run = [&command](MVEditorSession& session) {
                                MoveSelectedInStack(session, command);
                            }});
    }
    return commands;
}
