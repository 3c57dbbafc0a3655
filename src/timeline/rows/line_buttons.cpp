/*
 * Answers, for one spot on one timeline line, whether a button is there, whether it takes a press,
 * whether it looks switched on and which tool tip it shows. The functions look the object up again
 * by the serial in the line, so a line whose object is gone gives false or an empty tool tip.
 * HasButton has to be asked first: the other two checks return true by default, even for spots the
 * line doesn't have.
 */
#include "timeline/rows/line_buttons.h"

#include <algorithm>

#include "timeline/keys/key_commands.h"

namespace {

// The texts name what a press will do, so `whenOn` holds the wording for switching off. Spots
// without a state repeat one text in both.
struct ToolTip {
    MVLineSpot spot;
    const char *whenOn, *whenOff;
};
// GroupToggle is left out, because its text depends on the kind of row as well as on the spot.
constexpr ToolTip kToolTips[] = {
    {MVLineSpot::VisibilityToggle, "Скрыть объект", "Показать объект"},
    {MVLineSpot::SoundToggle, "Отключить объект", "Включить объект"},
    {MVLineSpot::SoloToggle, "Отключить соло", "Включить соло"},
    {MVLineSpot::LockToggle, "Разблокировать объект", "Заблокировать объект"},
    {MVLineSpot::ParentButton, "Щелкните или перетащите, чтобы назначить родителя.",
     "Щелкните или перетащите, чтобы назначить родителя."},
    {MVLineSpot::PreviousKey, "Предыдущий ключ (Shift+<)", "Предыдущий ключ (Shift+<)"},
    {MVLineSpot::ToggleKey, "Удалить ключ", "Новый ключ"},
    {MVLineSpot::NextKey, "Следующий ключ (Shift+>)", "Следующий ключ (Shift+>)"},
    {MVLineSpot::ProportionLock,
     "Нажмите, чтобы отключить ограниченные пропорции, тогда ширину и высоту можно масштабировать независимо",
     "Нажмите, чтобы включить ограниченные пропорции"},
};
constexpr ToolTip kEffectsToolTip{MVLineSpot::GroupToggle, "Отключить эффекты", "Включить эффекты"};
constexpr ToolTip kMasksToolTip{MVLineSpot::GroupToggle, "Отключить маски", "Включить маски"};

}  // namespace

// A film that is hidden but not muted still counts, through its sound. Solo plays no part here.
bool IsActive(const MVObject& object) {
    const bool isSeen = object.Type() != MVNodeType::SoundObject && !object.Has(MVObject::Hidden);
    return isSeen || (object.HasSound() && !object.Has(MVObject::Muted));
}

bool HasButton(const MVSourceComposition& composition, const MVTimelineLine& line, MVLineSpot button) {
    const MVObject* const object = composition.FindObject(line.row.object);
    // An empty rectangle means that the layout gives this line no such spot.
    if (!object || GetSpotRect(line, button).empty()) return false;
    switch (button) {
        case MVLineSpot::VisibilityToggle: return object->Type() != MVNodeType::SoundObject;
        case MVLineSpot::SoundToggle: return object->HasSound();
        case MVLineSpot::PreviousKey:
        case MVLineSpot::ToggleKey:
        case MVLineSpot::NextKey: {
            const MVAnimationBase* const parameter = FindParameter(object, line);
            return parameter && parameter->allowsKeys;
        }
        default: return true;
    }
}

// An object that is hidden because another one is solo can't be hidden, only shown.
bool IsButtonEnabled(const MVSourceComposition& composition, const MVTimelineLine& line, MVLineSpot button) {
    const MVObject* const object = composition.FindObject(line.row.object);
    if (!object) return false;
    switch (button) {
        // The Hidden flag is tested first, so an object that was hidden by its own button can be
        // shown again.
        case MVLineSpot::VisibilityToggle: return object->Has(MVObject::Hidden) || composition.IsObjectVisible(*object);
        case MVLineSpot::SoundToggle: return object->Has(MVObject::Muted) || composition.IsObjectAudible(*object);
        // ToggleFlag clears Solo when an object stops being active, so no object is left solo by
        // it with this button disabled.
        case MVLineSpot::SoloToggle: return IsActive(*object);
        case MVLineSpot::Fold: return !object->Has(MVObject::Locked);
        default: return true;
    }
}

// For visibility and sound, "on" means that the flag is clear; for solo and lock, that it is set.
bool IsButtonOn(const MVSourceComposition& composition, const MVTimelineLine& line, MVLineSpot button) {
    const MVObject* const object = composition.FindObject(line.row.object);
    if (!object) return false;
    switch (button) {
        case MVLineSpot::VisibilityToggle: return !object->Has(MVObject::Hidden);
        case MVLineSpot::SoundToggle: return !object->Has(MVObject::Muted);
        case MVLineSpot::SoloToggle: return object->Has(MVObject::Solo);
        case MVLineSpot::LockToggle: return object->Has(MVObject::Locked);
        case MVLineSpot::GroupToggle:
            // One enabled part is enough. ToggleGroup follows the same rule, so a press on a mixed
            // group switches it off.
            return line.row.kind == MVRowId::Effects
                       ? std::ranges::any_of(object->GetEffects().Effects(), &MVEffect::enabled)
                       : std::ranges::any_of(object->GetMasks().Masks(), &MVMask::enabled);
        case MVLineSpot::ProportionLock: return object->GetTransform().keepsProportions;
        case MVLineSpot::ToggleKey: {
            const MVAnimationBase* const parameter = FindParameter(object, line);
            return parameter && FindKeysAround(composition, *object, *parameter).isOnKey;
        }
        // Buttons without a state count as on, which makes GetSpotToolTip take their `whenOn`
        // text.
        default: return true;
    }
}

const char* GetSpotToolTip(const MVSourceComposition& composition, const MVTimelineLine& line, MVLineSpot spot) {
    if (!HasButton(composition, line, spot)) return "";
    if (line.editor == MVPropertyEditor::Scale && spot == MVLineSpot::FirstNumber) return "Масштабирование ширины";
    if (line.editor == MVPropertyEditor::Scale && spot == MVLineSpot::SecondNumber) return "Масштабирование высоты";
    const ToolTip* toolTip = std::ranges::find(kToolTips, spot, &ToolTip::spot);
    // The search above finds nothing for GroupToggle, so its entry has to be put in before the
    // test for the end of the table.
    if (spot == MVLineSpot::GroupToggle) {
        toolTip = line.row.kind == MVRowId::Effects ? &kEffectsToolTip : &kMasksToolTip;
    }
    if (toolTip == std::end(kToolTips)) return "";
    return IsButtonOn(composition, line, spot) ? toolTip->whenOn : toolTip->whenOff;
}
