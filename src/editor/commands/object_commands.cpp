/*
 * Adds objects, masks and effects to the open composition, and removes, blends, turns or attaches
 * what is selected. ListObjectCommands ties command ids to handlers and to the conditions that
 * enable them; several handlers dereference the composition or the target object without a check
 * and so rely on these conditions. Changes are made inside an MVEdit, whose text names the step.
 * New objects go through AddObject, new effects through AppendEffect. Where the view has to show a
 * new mask or effect, the edit is ended first and only then is a request with the serials sent.
 */
#include "editor/commands/object_commands.h"

#include <algorithm>

#include "corelib/files/folder_tree.h"
#include "corelib/files/path.h"
#include "corelib/os/folders.h"
#include "corelib/settings/usage.h"
#include "corelib/text/format.h"
#include "editor/command_ids.h"
#include "editor/conditions.h"
#include "editor/edit.h"
#include "editor/messages.h"
#include "editor/slides/slide_objects.h"
#include "editor/write_value.h"
#include "effects/particles/sprites.h"
#include "effects/records/effect_types.h"
#include "effects/records/object_effects.h"
#include "imaging/files/image_file.h"
#include "model/source_object.h"
#include "model/text_object.h"

namespace {

void AddParentObject(MVEditorSession& session) {
    MVEdit edit(session, "Добавить родительский объект");
    // AddPoses has to work on the returned reference, as the pointer has already given up its
    // object to the composition.
    AddPoses(session, AddObject(session, edit, std::make_unique<MVObjectNull>("Родитель")));
}

void AddNestedComposition(MVEditorSession& session, int index) {
    const auto& all = session.GetProject().compositions;
    // A negative index turns into a huge size_t, so the single comparison below rejects it as well
    // as one past the end.
    const auto place = static_cast<size_t>(index);
    MVSourceComposition* const shown = place < all.size() ? all[place].get() : nullptr;
    // A composition that contains the current one is refused: nesting it would make the current
    // one contain itself.
    if (!shown || shown->ContainsComposition(*session.GetComposition())) return;
    MVEdit edit(session, "Добавить новый объект в композицию");
    AddObject(session, edit, std::make_unique<MVObjectComposition>(shown));
}

// Masks

void AddMask(MVEditorSession& session) {
    MVEdit edit(session, "Добавить маску");
    MVSourceComposition& composition = edit.ChangeComposition();
    // Not checked for null: HasVisibleTarget in the command table has to hold before this runs.
    MVObject& object = *session.GetTargetObject();
    edit.KeepOnSlide(object);
    MVMaskList& masks = object.GetMasks();
    // Declared outside the block because only the rectangle may outlive the guard, which has to be
    // gone before the masks change.
    MVRectangle area;
    {
        const MVFinishedText finished(object);  // the mask would otherwise hide it when it has come in
        area = object.GetBoundsAtTime(object.GetLocalTime(composition.currentTime));
    }
    // Leaves the new mask as the only selected one, so that a following Delete takes just that.
    for (MVMask& other : masks.Masks()) other.selected = false;
    MVMask& mask = masks.AppendChild(MVMask::CreateRectangular(area, masks.MakeDefaultMaskName()));
    mask.selected = true;
    composition.SelectObject(object, MVSelectionMode::Masks);
    // The serials are read while the references are at hand. The request identifies object and
    // mask by number and holds no pointer into the composition.
    const editor::ShowPartValues added{object.Serial(), mask.Serial()};
    edit.End();
    session.requests.Send(added);
}

void RemoveAllMasks(MVEditorSession& session) {
    MVEdit edit(session, "Удалить все маски");
    MVSourceComposition& composition = edit.ChangeComposition();
    // Read before SelectObjects and put back after it, so that removing masks doesn't change
    // whether the next Delete is meant for the objects.
    const bool keepsObjects = composition.KeepsObjects();
    // Listed before anything is removed, since afterwards these objects no longer have masks to be
    // found by. The same list then serves for the removal and the selection.
    std::vector<MVObject*> objects = ListObjectsWithMasks(session);
    edit.KeepOnSlide(objects);
    for (MVObject* object : objects) object->GetMasks().RemoveChildren();
    composition.SelectObjects([&](const MVObject& object) { return std::ranges::count(objects, &object) > 0; });
    composition.KeepObjects(keepsObjects);
}

// Effects

void AppendEffect(MVObject& object, int effectId) {
    // The new effect goes to the end of the list and is the only one left selected. ShowNewEffect
    // depends on that position.
    MVEffectList& effects = object.GetEffects();
    for (MVEffect& other : effects.Effects()) other.selected = false;
    effects.AppendChild(CloneEffectParams(effectId)).selected = true;
}

// Selects the object's effects and unfolds the new one. Ends the edit.
void ShowNewEffect(MVEditorSession& session, MVEdit& edit, MVObject& object) {
    session.GetComposition()->SelectObject(object, MVSelectionMode::Effects);
    // Takes the last child for the new effect, so AppendEffect must have run on this object just
    // before; the list can't be empty then.
    const editor::ShowPartValues added{object.Serial(), object.GetEffects().GetChildren().back()->Serial()};
    edit.End();
    session.requests.Send(added);
}

// Downloads the images of the particles; without them particles are plain squares.
void FetchSprites(MVEditorSession& session, int effectId) {
    const std::string_view sprites = effectId == EffectBalloons     ? GetBalloonSpriteList()
                                     : effectId == EffectSnowflakes ? GetSnowflakeSpriteList()
                                                                    : std::string_view();
    if (HasParticleSprites(sprites)) return;
    // The task captures only a view, so the text of the sprite list must outlive it. The result is
    // dropped on purpose: after a failed download the particles simply stay squares.
    session.requests.Send(editor::DoLongTask{
        "Скачивание эффектов", [sprites](LTaskContext& task) { (void)DownloadParticleSprites(task, sprites); }});
}

void AddEffect(MVEditorSession& session, int effectId) {
    FetchSprites(session, effectId);
    const bool isSound = IsAudioEffectId(effectId);
    const std::vector<MVObject*> objects = ListObjectsForEffect(session, isSound);
    // Leaves before the usage counter and the edit, so a command without effect is neither counted
    // nor undoable.
    if (objects.empty() || !IsKnownEffectId(effectId)) return;
    IncrementUsageCounter(GetEffectKeyName(effectId));
    // Counts the selected objects, not those that take the effect. Only with a single one does the
    // view turn to its new effect; with several, the objects stay selected.
    const bool isAlone = session.GetSelectedObjects().size() == 1;
    MVEdit edit(session, isSound ? "Добавить звуковой эффект" : "Добавить эффект");
    // Delete takes selected keys before effects, so keys left selected would be deleted in place
    // of the effect just added.
    edit.ChangeComposition().DeselectAllKeys();
    // A sound effect doesn't alter the picture, so nothing has to be held to the slide.
    if (!isSound) edit.KeepOnSlide(objects);
    for (MVObject* object : objects) AppendEffect(*object, effectId);
    // ShowNewEffect ends the edit itself, so nothing may be changed through it afterwards.
    if (isAlone) return ShowNewEffect(session, edit, *objects[0]);
    session.GetComposition()->KeepObjects();  // Delete isn't meant for them either
}
void AddVideoEffect(MVEditorSession& session, int index) {
    // The index counts from the first command of the range. If that command lies 1 above the base,
    // index 0 gives effect 1 and index 4 gives effect 5.
    AddEffect(session, kCmdFirstVideoEffect + index - kCmdVideoEffectBase);
}
void AddSoundEffect(MVEditorSession& session, int index) {
    AddEffect(session, kCmdFirstSoundEffect + index - kCmdSoundEffectBase);
}

// Creates a transparent image of the composition's size. Projects refer to its file, so it isn't temporary. Null if it
// can't be written.
std::unique_ptr<MVMediaSource> MakeTransparentImage(MVEditorSession& session, const std::string& name) {
    const LAspectRatio aspect = session.GetComposition()->aspect;
    // The aspect serves as a size to be fitted into 1280 by 720: 16:9 gives 1280x720, 4:3 gives
    // 960x720. The result also names the folder, so images of different proportions don't
    // overwrite each other.
    const LSize size = FitSizeKeepingAspect({aspect.width, aspect.height}, {1280, 720});
    const std::string folder =
        JoinPath(MakeAppDataSubfolder("Particles"), FormatString("%dx%d", size.width, size.height));
    const std::string path = JoinPath(folder, name, ".png");
    // Name and size determine the content, so an existing file is used again. A folder that
    // couldn't be created shows up as a failed save.
    if (!FileExists(path)) {
        LImageBuffer image(PixelBGRA32, size.width, size.height);
        image.Erase();
        CreateFolderTree(folder, 0700);
        if (!SaveImageFile(image, path)) return nullptr;
    }
    // Loaded right here and not by a DoLongTask request, because the caller needs the source at
    // once to create its object.
    LPlainTaskContext task;
    return session.GetMediaFiles().LoadFile(task, path);
}

// Adds balloons, snowflakes or snow, as an effect of a transparent image.
void AddParticles(MVEditorSession& session, int index) {
    // Relies on the effect ids following each other in the same order as the commands from
    // kCmdBalloons to kCmdSnow; index 0 is EffectBalloons.
    const int effectId = EffectBalloons + index;
    FetchSprites(session, effectId);
    // MakeTransparentImage reads the composition's aspect without a check.
    if (!session.GetComposition()) return;
    // Made before the edit begins, so a failure leaves the project unchanged and adds no undo
    // step.
    const auto image = MakeTransparentImage(session, GetEffectName(effectId));
    if (!image) {
        session.requests.Send(editor::ShowFailure{"Не удалось создать прозрачное изображение для эффекта"});
        return;
    }
    MVEdit edit(session, "Добавить эффект");
    MVObject& object = AddObject(session, edit, image->CreateObject());
    object.isSketch = true;  // no photo: others are seen through it
    MVTransform& transform = object.GetTransform();
    const double width = session.GetComposition()->GetAspect();
    // Image and composition have the same proportions, so one factor for both directions fills the
    // frame: at 16:9 the image is 1 by 0.5625 units, and 1.78 times that is 1.78 by 1.
    transform.GetScale().constant = {width, width};  // the image is one unit wide
    transform.GetPosition().SetKeyAtTime(transform.GetPosition().constant, 0);
    AppendEffect(object, effectId);
    ShowNewEffect(session, edit, object);
}

// Runs remove on the effect list of each selected object within one edit. Pass changesLook as true
// if the picture can change: KeepOnSlide is then called, and it has to come before the removal.
template <class Remove>
void ChangeEffects(MVEditorSession& session, const std::string& undoName, bool changesLook, Remove remove) {
    MVEdit edit(session, undoName);
    edit.ChangeComposition();
    const std::vector<MVObject*> objects = session.GetSelectedObjects();
    if (changesLook) edit.KeepOnSlide(objects);
    for (MVObject* object : objects) remove(object->GetEffects());
}

void RemoveAllEffects(MVEditorSession& session) {
    ChangeEffects(session, "Удалить все эффекты", true, [](MVEffectList& effects) { effects.RemoveChildren(); });
}
void RemoveVideoEffects(MVEditorSession& session) {
    ChangeEffects(session, "Удалить видеоэффекты", true, [](MVEffectList& effects) { effects.RemoveVideoEffects(); });
}
void RemoveSoundEffects(MVEditorSession& session) {
    ChangeEffects(session, "Удалить звуковые эффекты", false,
                  [](MVEffectList& effects) { effects.RemoveAudioEffects(); });
}

// Blending and turning

void SetBlending(MVEditorSession& session, int mode) {
    MVEdit edit(session, "Изменить режим смешивания");
    // The blend mode is written through the reference that Change returns, after KeepOnSlide. The
    // mode is the command's index as it stands, so the order of the blending commands must match
    // the mode values.
    MVObject& object = edit.Change(*session.GetTargetObject());
    edit.KeepOnSlide(object);
    object.blendMode = mode;
}

void RotateSelected(MVEditorSession& session, double degrees) {
    MVEdit edit(session, "Повернуть объект");
    MVSourceComposition& composition = *session.GetComposition();
    // With no keys selected, turning makes the objects themselves the thing worked on, so the next
    // Delete is for them again.
    if (!composition.HasSelectedKeys()) composition.KeepObjects(false);
    for (MVObject* object : ListMovedObjects(composition)) {
        MVNumberParameter& rotation = object->GetTransform().GetRotation();
        // This can move the current time, so the rotation is read only after it, at the local time
        // of this object. Reading earlier would add the degrees to the value of another moment.
        edit.GoToStartOfSlide(*object);
        StartWriting(edit, composition, *object, rotation);
        const double now = rotation.GetValueAtTime(object->GetLocalTime(composition.currentTime));
        // The turn is relative: an object at 30 degrees goes to 25 with -5 and to 35 with 5, and
        // each object keeps its own angle.
        WriteValueOfSeveral(edit, composition, *object, rotation, now + degrees);
    }
}

// The slides on which the object stays where it is while it gets another parent on the current one: those before that,
// and later ones, from the first on where it has another place.
std::vector<MVSlide> ListKeptPoses(const MVEditorSession& session, MVObject& object) {
    if (!session.showsStoryboard) return {};
    std::vector<MVSlide> slides = ListSlides(*session.GetComposition());
    const size_t shown = FindSlideAtTime(slides, static_cast<double>(session.GetComposition()->currentTime));
    if (slides.empty() || !HasPose(object, slides[shown].start)) return {};
    // A copy, because erase_if moves the elements. The current slide survives the erasure, as the
    // object was just found to have a pose there, so the search below finds it.
    const MVSlide current = slides[shown];
    std::erase_if(slides, [&](const MVSlide& slide) { return !HasPose(object, slide.start); });
    const auto getPlace = [&](const MVSlide& slide) {
        return object.GetTransform().GetPosition().GetValueAtTime(slide.start - static_cast<double>(object.origin));
    };
    const auto first = std::ranges::find(slides, current);
    const auto last =
        std::find_if(first, slides.end(), [&](const MVSlide& slide) { return getPlace(slide) != getPlace(current); });
    // Drops the current slide and those directly after it with the same position. With slides A,
    // B, C, D, B current and the object moving only at D, A and D remain. Slides after D stay even
    // if the object returns to its place; if it never moves, only A is left. Scale and rotation
    // aren't compared.
    slides.erase(first, last);
    return slides;
}

}  // namespace

// Takes ownership, inserts the object and selects it. Callers must go on with the returned
// reference.
MVObject& AddObject(MVEditorSession& session, MVEdit& edit, std::unique_ptr<MVObject> object) {
    MVSourceComposition& composition = edit.ChangeComposition();
    // A source without a length of its own, such as a still image, lasts as long as the
    // composition.
    object->duration = object->GetSourceDuration() > 0 ? object->GetSourceDuration() : composition.duration;
    if (object->Type() != MVNodeType::NullObject) PutOnSlide(session, {object.get()});
    // Recorded before the insertion, so the slides and pages are those without the new object.
    // Outside the storyboard it stays empty, which skips the marking below.
    const MVSlideArrangement show = session.showsStoryboard ? KeepSlides(composition) : MVSlideArrangement();
    const auto time = static_cast<double>(composition.currentTime);
    const MVObject* const front =
        IsNeverSeen(*object) ? nullptr : FindFrontOfPage(composition, show, FindPageAtTime(show.pages, time));
    // Taking the index of the page's front object pushes that one back by one. Objects that are
    // never seen, and those on a page without a front object, go to index 0.
    MVObject& added = composition.InsertChild(front ? composition.IndexOfChild(*front) : 0, std::move(object));
    composition.SelectObject(added);
    // The test for emptiness must come first, since without pages there is nothing to index.
    if (!show.pages.empty() && !show.pages[FindPageAtTime(show.pages, time)].ShowsPhoto()) {
        UnmarkSlides(composition);  // an empty slide had its mark on something else
        show.MarkSlides(composition);
    }
    return added;
}

// Rows with a lastId cover a range of ids, and their handlers get an index counted from the first.
// A handler that dereferences the target needs HasVisibleTarget here. AddNestedComposition is
// enabled by any open composition and checks the index and nesting itself.
std::vector<MVCommand> ListObjectCommands() {
    return {
        {.id = kCmdParentObject, .isEnabled = HasComposition, .run = AddParentObject, .texts = {"Родитель"}},
        {.id = kCmdFirstComposition,
         .lastId = kCmdLastComposition,
         .isEnabled = HasComposition,
         .run = AddNestedComposition},

        {.id = kCmdMaskButton, .isEnabled = HasVisibleTarget, .run = AddMask, .texts = {"Маска"}},
        {.id = kCmdNewMask, .isEnabled = HasVisibleTarget, .run = AddMask, .texts = {"Маска"}},
        {.id = kCmdRemoveMasks, .isEnabled = HasMasks, .run = RemoveAllMasks},

        {.id = kCmdFirstVideoEffect,
         .lastId = kCmdLastVideoEffect,
         .isEnabled = CanAddVideoEffect,
         .run = AddVideoEffect},
        {.id = kCmdFirstSoundEffect,
         .lastId = kCmdLastSoundEffect,
         .isEnabled = CanAddSoundEffect,
         .run = AddSoundEffect},
        {.id = kCmdBalloons, .lastId = kCmdSnow, .isEnabled = HasComposition, .run = AddParticles},
        {.id = kCmdRemoveAllEffects,
         .isEnabled =
             [](const MVEditorSession& session) { return HasVideoEffects(session) || HasSoundEffects(session); },
         .run = RemoveAllEffects},
        {.id = kCmdRemoveVideoEffects, .isEnabled = HasVideoEffects, .run = RemoveVideoEffects},
        {.id = kCmdRemoveSoundEffects, .isEnabled = HasSoundEffects, .run = RemoveSoundEffects},

        {.id = kCmdFirstBlending, .lastId = kCmdLastBlending, .isEnabled = HasVisibleTarget, .run = SetBlending},
        {.id = kCmdRotateLeft,
         .isEnabled = HasComposition,
         .run = [](MVEditorSession& session) { RotateSelected(session, -5); }},
        {.id = kCmdRotateRight,
         .isEnabled = HasComposition,
         .run = [](MVEditorSession& session) { RotateSelected(session, 5); }},
    };
}

// Gives the object another parent, or none if parent is null, without moving it on the current
// slide or on those from ListKeptPoses. A parent must be the transform of an object, because its
// owner is cast to MVObject.
void AttachObject(const MVEditorSession& session, MVEdit& edit, MVObject& object, MVTransform* parent) {
    const MVSourceComposition& composition = *session.GetComposition();
    if (parent) {
        const auto& carrier = static_cast<const MVObject&>(*parent->Parent());
        // True unless the parent's object lasts at least as long at both ends: one from 2 to 8 s
        // doesn't cover an object from 0 to 10 s.
        if (carrier.GetStart() > object.GetStart() || carrier.GetEnd() < object.GetEnd()) edit.KeepOnSlide(object);
    }
    MVTransform& transform = object.GetTransform();
    struct Pose {
        double time;
        MVPoint position, scale;
        double rotation;
    };
    std::vector<Pose> kept;
    // Has to run before the real SetParent, since both the choice of slides and the poses depend
    // on the old parent.
    for (const MVSlide& slide : ListKeptPoses(session, object)) {
        const double time = slide.start - static_cast<double>(object.origin);
        // Each slide gets a fresh copy attached at its own time, as the parent may stand elsewhere
        // there. An object at x = 5 needs 3 under a parent at 2, but 1 where the parent is at 4.
        const auto copy = CloneNode(object);
        MVTransform& attached = copy->GetTransform();
        attached.SetParent(parent, time);
        kept.push_back({time, attached.GetPosition().GetValueAtTime(time), attached.GetScale().GetValueAtTime(time),
                        attached.GetRotation().GetValueAtTime(time)});
    }
    transform.SetParent(parent, object.GetLocalTime(composition.currentTime));
    for (const Pose& pose : kept) {
        const auto keep = [&](auto& parameter, const auto& value) {
            // Corrects only keys that exist. A parameter without a key at this time gets none, so
            // attaching adds no animation.
            if (!parameter.FindKeyAtTime(pose.time)) return;
            parameter.UpdateKeyHandles(*parameter.SetValueAtTime(value, pose.time));
        };
        keep(transform.GetPosition(), pose.position);
        keep(transform.GetScale(), pose.scale);
        keep(transform.GetRotation(), pose.rotation);
    }
}

// Children of selected objects are left out because they follow their parent: moving both by 10
// would shift the child by 20. Locked objects are left out too.
std::vector<MVObject*> ListMovedObjects(const MVSourceComposition& composition) {
    std::vector<MVObject*> objects = composition.GetSelectedObjects();
    std::erase_if(objects, [&](const MVObject* object) {
        return object->Has(MVObject::Locked) || HasSelectedParent(composition, *object);
    });
    // While slides are shown, the first change goes to the start of the slide, or of an object that appears later.
    std::ranges::stable_sort(objects, {}, &MVObject::GetStart);
    return objects;
}

// Climbs the whole chain, so a selected grandparent counts even if the parent between isn't
// selected; the object's own selection doesn't. The chain of parents must have no loop, or the
// recursion might not end.
bool HasSelectedParent(const MVSourceComposition& composition, const MVObject& object) {
    const MVObject* const parent = composition.FindParentObject(object);
    return parent && (parent->selected || HasSelectedParent(composition, *parent));
}
