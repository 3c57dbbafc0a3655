#include "model/clipboard.h"

#include <algorithm>
#include <limits>

#include "model/effect_catalogue.h"
#include "model/source_object.h"

namespace {

const MVAnimationBase* ParameterOf(const MVModelNode& property) {
    // The keys of gradients aren't copied.
    const bool isKeyed = IsParameter(property.Type()) && property.Type() != MVNodeType::Gradient;
    return isKeyed ? static_cast<const MVAnimationBase*>(&property) : nullptr;
}

// Creates the effect to which the parameter belongs, with default values.
std::unique_ptr<MVEffect> CreateEffectWith(MVPropertyId parameter) {
    const MVEffectCatalogue* catalogue = GetEffectCatalogue();
    for (int id = 0; catalogue && id < kVideoEffectNumbers; ++id) {
        auto effect = catalogue->CreateEffect(id);
        if (effect && effect->FindById(parameter)) return effect;
    }
    return nullptr;
}

MVModelNode* FindOrCreate(MVObject& object, MVPropertyId parameter) {
    if (MVModelNode* found = object.FindById(parameter)) return found;
    auto effect = CreateEffectWith(parameter);
    return effect ? object.GetEffects().AppendChild(std::move(effect)).FindById(parameter) : nullptr;
}

void AppendCopies(MVModelNode& to, const MVModelNode& from) {
    for (const auto& child : from.GetChildren()) to.AppendChild(child->Clone());
}

// Pastes the keys so that the first one is at `now`, in the object's own time.
bool PasteKeysInto(const MVAnimationBase& parameter, MVObject& object, double now, double firstKey) {
    MVModelNode* target = FindOrCreate(object, parameter.Id());
    if (!target || !IsParameter(target->Type())) return false;
    const auto source = CloneNode(parameter);
    if (!source->HasSelectedKeys()) {  // no selected keys: all were copied
        for (MVKey& key : source->KeyList()) key.Set(MVKey::Selected);
    }
    static_cast<MVAnimationBase*>(target)->PasteKeys(*source, source->HasKeys() ? now - firstKey : now);
    return true;
}

// False if the object has no such property.
bool PasteProperty(const MVModelNode& property, MVObject& object, double now, double firstKey) {
    if (const MVAnimationBase* parameter = ParameterOf(property)) {
        return PasteKeysInto(*parameter, object, now, firstKey);
    }
    switch (property.Type()) {
        case MVNodeType::Effect: object.GetEffects().AppendChild(property.Clone()); return true;
        case MVNodeType::Mask: object.GetMasks().AppendChild(property.Clone()); return true;
        case MVNodeType::EffectList: AppendCopies(object.GetEffects(), property); return true;
        case MVNodeType::MaskList: AppendCopies(object.GetMasks(), property); return true;
        default: return false;
    }
}

}  // namespace

void MVClipboard::Clear() {
    objects_.RemoveChildren();
    properties_.clear();
}

std::string MVClipboard::GetCopyNoun(const MVSourceComposition* composition) const {
    if (!composition) return "";
    const size_t selected = composition->GetSelectedObjects().size();
    if (selected > 1) return "объектов";
    if (composition->HasSelectedKeys()) return "ключи анимации";
    if (composition->GetSelectedProperty()) return "свойство";
    return selected ? "объект" : "элементы";
}

void MVClipboard::Copy(const MVSourceComposition* composition) {
    if (!composition) return;
    Clear();
    const std::vector<MVObject*> selected = composition->GetSelectedObjects();
    if (selected.size() == 1) {
        copiedObject_ = selected[0]->Serial();
        if (composition->HasSelectedKeys()) {
            for (const MVAnimationBase* parameter : CollectSelectedParameters(*selected[0])) {
                properties_.push_back(parameter->Clone());
            }
        } else if (const MVModelNode* property = composition->GetSelectedProperty()) {
            properties_.push_back(property->Clone());
        }
    }
    std::vector<MVObject*> copies;
    for (const MVObject* object : selected) copies.push_back(&objects_.AppendChild(CloneNode(*object)));
    objects_.currentTime = composition->currentTime;
    LinkCopiedParents(selected, copies, objects_.currentTime);
}

bool MVClipboard::CanPasteProperties(const MVSourceComposition* composition) const {
    if (!composition || objects_.Objects().size() != 1 || properties_.empty()) return false;
    const std::vector<MVObject*> selected = composition->GetSelectedObjects();
    if (selected.empty()) return false;
    return selected[0]->Serial() != copiedObject_ || std::ranges::any_of(properties_, [](const auto& property) {
               const MVAnimationBase* parameter = ParameterOf(*property);
               return parameter && parameter->HasSelectedKeys();
           });
}

void MVClipboard::Paste(MVSourceComposition* composition) {
    if (!composition) return;
    CanPasteProperties(composition) ? PasteProperties(*composition) : PasteObjects(*composition);
}

void MVClipboard::PasteObjects(MVSourceComposition& composition) {
    MVSourceComposition copies(objects_, MVCopy::New);
    copies.currentTime = composition.currentTime;
    for (const MVObject* object : copies.ListObjects()) {
        if (object->Type() != MVNodeType::CompositionObject) continue;
        const MVSourceComposition* shown = static_cast<const MVObjectComposition*>(object)->GetSource();
        if (shown && shown->ContainsComposition(composition)) copies.DeleteObject(*object);
    }
    const std::vector<MVObject*> pasted = copies.ListObjects();
    if (pasted.empty()) return;

    events_.BeforeEdit("Вставить объекты");
    composition.ClearSelection();
    MVModelNode::Children objects;
    for (MVObject* object : pasted) {
        object->selected = true;
        objects.push_back(copies.TakeChild(*object));
    }
    composition.SpliceObjectList(std::move(objects));
    events_.ObjectsAdded(*pasted[0], static_cast<int>(pasted.size()));
}

void MVClipboard::PasteProperties(MVSourceComposition& composition) {
    events_.BeforeEdit("Вставить свойства");
    double firstKey = std::numeric_limits<double>::max();
    for (const auto& property : properties_) {
        const MVAnimationBase* parameter = ParameterOf(*property);
        if (parameter && parameter->HasKeys()) firstKey = std::min(firstKey, parameter->CopyKeyTimes()[0]);
    }
    for (MVObject* object : composition.GetSelectedObjects()) {
        const auto now = object->GetLocalTime(composition.currentTime);
        for (const auto& property : properties_) {
            if (PasteProperty(*property, *object, now, firstKey)) events_.ObjectChanged(*object);
        }
    }
    events_.EditDone();
}

int MVClipboard::CountItemsUsing(const MVSourceComposition& composition) const {
    return static_cast<int>(std::ranges::count(objects_.ListObjects(), &composition, &MVObject::GetSource));
}

void MVClipboard::RemoveItemsUsing(const MVSourceComposition& composition) {
    for (const MVObject* object : objects_.ListObjects()) {
        if (object->GetSource() == &composition) objects_.DeleteObject(*object);
    }
}

void MVClipboard::RestoreCompositionLinks(const MVProject& project) {
    for (MVObject& object : objects_.Objects()) {
        if (object.Type() != MVNodeType::CompositionObject) continue;
        auto& shown = static_cast<MVObjectComposition&>(object);
        // If it is missing, the serial number is kept: redo may bring the composition back.
        if (MVSourceComposition* source = project.FindComposition(shown.GetSourceSerial())) shown.SetSource(source);
    }
}
