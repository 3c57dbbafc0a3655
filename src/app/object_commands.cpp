// Commands that add objects, and those that give the selected ones masks and the like.
#include "app/main_window.h"
#include "corelib/settings/usage.h"
#include "effects/records/effect_types.h"
#include "effects/records/object_effects.h"
#include "model/source_object.h"

// The first selected object goes before the edited one. The result is null without an active
// composition, and the commands below that use it directly rely on being run only when there is a
// target.
MVObject* MainDialog::GetTargetObject() const {
    const MVSourceComposition* const scene = project_.GetActiveComposition();
    if (!scene) return nullptr;
    const std::vector<MVObject*> selected = scene->GetSelectedObjects();
    return selected.empty() ? scene->GetEditedObject() : selected.front();
}

// In front of the others, and selected.
void MainDialog::AddObject(std::unique_ptr<MVObject> object) {
    // Needs an active composition. No undo step is recorded here, so callers have to do that
    // before the call.
    MVSourceComposition& scene = *project_.GetActiveComposition();
    object->duration = scene.duration;
    scene.SelectObject(scene.InsertChild(0, std::move(object)));
    ProjectChanged();
}

void MainDialog::AddParentObject() {
    RecordUndoStep("Добавить родительский объект");
    AddObject(std::make_unique<MVObjectNull>("Родитель"));
}

void MainDialog::AddNestedComposition(int index) {
    // A negative index becomes a huge number and fails the test of the size.
    const auto place = static_cast<size_t>(index);
    MVSourceComposition* const shown =
        place < project_.compositions.size() ? project_.compositions[place].get() : nullptr;
    // A composition must not end up inside itself. Refusing before the undo step is recorded
    // leaves no empty step behind.
    if (!shown || shown->ContainsComposition(*project_.GetActiveComposition())) return;
    RecordUndoStep("Добавить новые объект в композицию");
    AddObject(std::make_unique<MVObjectComposition>(shown));
}

void MainDialog::AddMask() {
    MVSourceComposition& scene = *project_.GetActiveComposition();
    RecordUndoStep("Добавить маску");
    MVObject& object = *GetTargetObject();
    MVMaskList& masks = object.GetMasks();
    // Bounds are asked for in the object's own time: at 90 in the composition, an object with its
    // origin at 30 is at 60.
    const MVRectangle area = object.GetBoundsAtTime(static_cast<double>(scene.currentTime - object.origin));
    // Leaves the new mask as the only selected one of this object.
    for (MVMask& other : masks.Masks()) other.selected = false;
    masks.AppendChild(MVMask::CreateRectangular(area, masks.MakeDefaultMaskName())).selected = true;
    scene.SelectObject(object, MVSelectionMode::Masks);
    ProjectChanged();
}

void MainDialog::RemoveAllMasks() {
    MVObject& object = *GetTargetObject();
    RecordUndoStep("Удалить все маски");
    object.GetMasks().RemoveChildren();
    // Selects the object itself, as there are no masks left to be selected.
    project_.GetActiveComposition()->SelectObject(object);
    ProjectChanged();
}

void MainDialog::SetBlending(int mode) {
    RecordUndoStep("Изменить режим смешивания");
    GetTargetObject()->blendMode = mode;
    ProjectChanged();
}

// Effects

void MainDialog::AddEffect(int effectId) {
    MVSourceComposition& scene = *project_.GetActiveComposition();
    const bool forSound = IsAudioEffectId(effectId);
    std::vector<MVObject*> objects = scene.GetSelectedObjects();
    // Sound effects go only to objects with sound, and video effects to all but pure sound
    // objects. In a mixed selection, the objects that don't fit are passed over.
    std::erase_if(objects, [=](const MVObject* object) {
        return forSound ? !object->HasSound() : object->Type() == MVNodeType::SoundObject;
    });
    if (objects.empty() || !IsKnownEffectId(effectId)) return;
    RecordUndoStep("Добавить эффект");
    for (MVObject* object : objects) {
        MVEffectList& effects = object->GetEffects();
        for (MVEffect& other : effects.Effects()) other.selected = false;
        // Each object gets its own clone, so later changes to the parameters of one don't reach
        // the others.
        effects.AppendChild(CloneEffectParams(effectId)).selected = true;
    }
    // With several objects, the selection stays as it is, so that a further effect can be added to
    // all of them.
    if (objects.size() == 1) scene.SelectObject(*objects[0], MVSelectionMode::Effects);
    IncrementUsageCounter(GetEffectKeyName(effectId));
    ProjectChanged();
}

// Records one undo step for the whole selection, then hands the effect list of each selected
// object to `remove`. The edited object isn't used as a substitute when nothing is selected.
template <class Remove>
void MainDialog::ChangeEffects(const std::string& undoName, Remove remove) {
    RecordUndoStep(undoName);
    for (MVObject* object : project_.GetActiveComposition()->GetSelectedObjects()) remove(object->GetEffects());
    ProjectChanged();
}

void MainDialog::RemoveAllEffects() {
    ChangeEffects("Удалить все эффекты", [](MVEffectList& effects) { effects.RemoveChildren(); });
}
void MainDialog::RemoveVideoEffects() {
    ChangeEffects("Удалить видеоэффекты", [](MVEffectList& effects) { effects.RemoveVideoEffects(); });
}
void MainDialog::RemoveSoundEffects() {
    ChangeEffects("Удалить звуковые эффекты", [](MVEffectList& effects) { effects.RemoveAudioEffects(); });
}

// Turning

// Objects whose parent turns, too, turn with it.
void MainDialog::RotateSelected(double degrees) {
    MVSourceComposition& scene = *project_.GetActiveComposition();
    RecordUndoStep("Повернуть объект");
    // Clears the old selection so that only the keys set below are selected afterwards.
    scene.DeselectAllKeys();
    for (MVObject* object : scene.GetSelectedObjects()) {
        const MVObject* const parent = scene.FindParentObject(*object);
        // Turning both by 90 degrees would turn the child by 180 in the picture.
        if (parent && parent->selected) continue;
        const auto time = static_cast<double>(scene.currentTime - object->origin);
        MVNumberParameter& rotation = object->GetTransform().GetRotation();
        // Adds to the value at the current time, so 30 turned by 90 becomes 120. The result is
        // null if no key was set, and then there is nothing to select.
        if (MVKey* key = rotation.SetValueAtTime(rotation.GetValueAtTime(time) + degrees, time)) {
            key->Set(MVKey::Selected);
        }
        // With several objects, the rotation of the last one turned remains noted here.
        scene.lastChangedParameter = rotation.Serial();
    }
    ProjectChanged();
}
