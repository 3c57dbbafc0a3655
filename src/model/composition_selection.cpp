// Selection in a composition: objects, the edited part of one, keys and vertices.
#include <algorithm>

#include "corelib/settings/variants.h"
#include "model/composition.h"
#include "model/shape_object.h"
#include "model/text_object.h"

namespace {

// Visits the path of each shape and the paths of the masks of every object, whatever its type.
template <class Action>
void ForEachVertexPath(const MVSourceComposition& composition, Action action) {
    for (MVObject& object : composition.Objects()) {
        if (object.Type() == MVNodeType::ShapeObject) action(static_cast<MVObjectShape&>(object).GetVertexPath());
        for (MVMask& mask : object.GetMasks().Masks()) action(mask.GetVertexPath());
    }
}

// The first selected effect, or the whole list if none is selected. Null only if there are no
// effects.
MVModelNode* SelectedEffect(MVEffectList& effects) {
    for (MVEffect& effect : effects.Effects()) {
        if (effect.selected) return &effect;
    }
    return effects.GetChildren().empty() ? nullptr : &effects;
}

MVModelNode* SelectedMask(MVMaskList& masks) {
    const auto all = masks.Masks();
    const auto first = std::ranges::find_if(all, &MVMask::selected);
    // Must come before the next test, which would also be true for an empty list. Unlike with
    // effects, no selected mask means no part at all.
    if (first == all.end()) return nullptr;
    if (std::ranges::all_of(all, &MVMask::selected)) return &masks;
    return &*first;
}

// True if Delete takes an effect or mask.
bool HasPartMode(MVSelectionMode mode) { return mode == MVSelectionMode::Effects || mode == MVSelectionMode::Masks; }

}  // namespace

std::vector<MVObject*> MVSourceComposition::GetSelectedObjects() const {
    std::vector<MVObject*> selected;
    // The result runs from the front to the back, which the functions that change the order rely
    // on.
    for (MVObject& object : Objects()) {
        if (object.selected) selected.push_back(&object);
    }
    return selected;
}

void MVSourceComposition::SetEditedObject(const MVObject* object, MVSelectionMode mode) {
    // What is being left must be found and finished first: GetEditedShape and GetEditedObject read
    // the very fields that are overwritten below.
    MVObjectShape* const before = GetEditedShape();
    // Staying on the same shape in the same mode doesn't finish it, so its selected vertices
    // remain.
    if (before && (before != object || mode != MVSelectionMode::Vertices)) FinishPath(*before);
    MVObject* const masked = selectionMode_ == MVSelectionMode::Masks ? GetEditedObject() : nullptr;
    if (masked && (masked != object || mode != MVSelectionMode::Masks)) masked->GetMasks().DeselectAllVertices();
    editedObject_ = object ? object->Serial() : 0;
    selectionMode_ = mode;
    // Now the newly edited shape. If it is the same as before, the earlier answer about its anchor
    // is kept, since editing the path may have moved its middle away from the anchor. For another
    // shape it is found out anew.
    const MVObjectShape* const shape = GetEditedShape();
    const bool anchorFollows =
        shape && (shape == before ? selectionDetails & AnchorFollows : shape->IsAnchorCentred(0));
    // Also drops all other details, so callers that want PartSelected or AllKept must set them
    // after this call.
    selectionDetails = anchorFollows ? AnchorFollows : 0;
}

void MVSourceComposition::FinishPath(MVObjectShape& shape) const {
    shape.GetVertexPath().SelectAllVertices(false);
    // What turns or grows over time does so around its anchor.
    const bool turnsOrGrows = shape.GetTransform().GetRotation().HasKeys() || shape.GetTransform().GetScale().HasKeys();
    // Reads the flag of the shape that is being left, so it must run before SetEditedObject resets
    // the details. With keys for rotation or scale, a moved anchor would change the whole
    // animation.
    if (selectionDetails & AnchorFollows && !turnsOrGrows) shape.CentreAnchor(0);
}

void MVSourceComposition::SelectObject(MVObject& object, MVSelectionMode mode) {
    DeselectAllKeys();
    for (MVObject& other : Objects()) other.selected = false;
    // With Fill, the object becomes the edited one, but none is selected.
    object.selected = mode != MVSelectionMode::Fill;
    // In object mode nothing is edited, so GetEditedObject returns null although an object is
    // selected.
    SetEditedObject(mode == MVSelectionMode::Object ? nullptr : &object, mode);

    if (object.FindBySerial(editedProperty_)) return;  // the caller has already chosen a property
    // Without a choice by the caller, the curve editor gets the text or path that is being edited.
    // In other modes the former property stays, even if it belongs to another object.
    if (mode == MVSelectionMode::Text && object.Type() == MVNodeType::TextObject) {
        SetEditedProperty(&static_cast<MVObjectText&>(object).GetText());
    } else if (mode == MVSelectionMode::Vertices && object.Type() == MVNodeType::ShapeObject) {
        SetEditedProperty(&static_cast<MVObjectShape&>(object).GetVertexPath());
    }
}

void MVSourceComposition::SelectObjects(const std::function<bool(const MVObject&)>& isChosen) {
    DeselectAllKeys();
    SetEditedObject(nullptr, MVSelectionMode::Object);
    // The flag of every object is written, so no earlier selection survives. `isChosen` isn't
    // asked about locked ones.
    for (MVObject& object : Objects()) object.selected = !object.Has(MVObject::Locked) && isChosen(object);
}

void MVSourceComposition::SelectPart(MVObject& object, MVSelectionMode mode, const MVModelNode* property) {
    // Must come before SelectObject, which keeps a property of this object but may otherwise
    // choose the text or path.
    SetEditedProperty(property);
    SelectObject(object, mode);
    // Must come after SelectObject, because that resets the details through SetEditedObject.
    selectionDetails |= property ? PartSelected | AllKept : PartSelected;  // the effect of a value isn't meant
}

void MVSourceComposition::KeepObjects(bool keep) {
    if (!keep) DeselectAllKeys();
    // An effect or mask would otherwise still be what Delete takes. Text and vertex modes go on.
    if (!keep && HasPartMode(selectionMode_)) SetEditedObject(nullptr, MVSelectionMode::Object);
    // Ending it also clears PartSelected, as KeepsObjects would stay true otherwise. Keeping only
    // adds its flag and leaves the rest.
    selectionDetails = keep ? selectionDetails | AllKept : selectionDetails & ~(AllKept | PartSelected);
}

bool MVSourceComposition::KeepsObjects() const {
    return selectionDetails & (PartSelected | AllKept) || HasPartMode(selectionMode_);
}

MVObjectShape* MVSourceComposition::GetEditedShape() const {
    return selectionMode_ == MVSelectionMode::Vertices ? As<MVObjectShape>(GetEditedObject()) : nullptr;
}

MVModelNode* MVSourceComposition::GetEditedProperty() const {
    // The property is held by its serial, not by a pointer. If it has been deleted, the search
    // finds nothing and returns null.
    if (!editedProperty_) return nullptr;
    if (MVObject* object = GetEditedObject()) {  // usually one of its properties, so look there first
        if (MVModelNode* property = object->FindBySerial(editedProperty_)) return property;
    }
    // Needed whenever the property isn't in the edited object, for example in object mode, where
    // there is none.
    for (MVObject& object : Objects()) {
        if (MVModelNode* property = object.FindBySerial(editedProperty_)) return property;
    }
    return nullptr;
}

MVModelNode* MVSourceComposition::GetEditedPart() const {
    MVObject* const object = GetEditedObject();
    if (!object) return nullptr;
    if (selectionMode_ == MVSelectionMode::Effects) return SelectedEffect(object->GetEffects());
    if (selectionMode_ == MVSelectionMode::Masks) return SelectedMask(object->GetMasks());
    return nullptr;
}

MVModelNode* MVSourceComposition::GetSelectedPart() const {
    // Any later call of SetEditedObject clears this flag, which is how a new selection ends that
    // of the part.
    if (!(selectionDetails & PartSelected)) return nullptr;
    MVModelNode* const property = GetEditedProperty();
    // A clicked property is more exact than the effect or mask that contains it, so it comes
    // first.
    return property ? property : GetEditedPart();
}

void MVSourceComposition::ClearSelection() {
    SetEditedProperty(nullptr);
    // Choosing nothing also deselects the keys and ends the editing of a text, path or mask.
    SelectObjects([](const MVObject&) { return false; });
}

bool MVSourceComposition::HasSelectedKeys() const {
    return std::ranges::any_of(Objects(), [](MVObject& object) { return !CollectSelectedParameters(object).empty(); });
}

bool MVSourceComposition::DeselectAllKeys() {
    bool found = false;
    for (MVObject& object : Objects()) {
        for (MVAnimationBase* parameter : CollectParameters(object)) {
            for (MVKey& key : parameter->KeyList()) {
                // The flag is read before it is cleared. There is no early exit, since every key
                // must be visited.
                found |= key.Has(MVKey::Selected);
                key.Set(MVKey::Selected, false);
            }
        }
    }
    return found;
}

bool MVSourceComposition::DeleteSelectedKeys() {
    bool found = false;
    for (MVObject& object : Objects()) {
        // Keys are in the object's own time, so the current time is converted for each object.
        const double time = object.GetLocalTime(currentTime);
        for (MVAnimationBase* parameter : CollectParameters(object)) {
            if (!parameter->HasSelectedKeys()) continue;
            VisitParameter(*parameter, [&](auto& typed) {
                // If no key remains, what is seen now stays: the first or last key may hide the object.
                auto value = typed.GetValueAtTime(time);
                // The value is read before this, while the deleted keys still shape the curve. If
                // other keys remain, they alone decide and the constant isn't touched.
                found |= typed.RemoveSelectedKeys();
                if (!typed.HasKeys()) typed.constant = std::move(value);
            });
        }
    }
    // Pressing Delete again then doesn't take the object whose keys have just gone.
    if (found) KeepObjects();
    return found;
}

bool MVSourceComposition::HasSelectedVertices() const {
    bool found = false;
    ForEachVertexPath(*this, [&](const MVVertexPath& path) { found |= path.HasSelectedVertices(); });
    return found;
}

void MVSourceComposition::DeselectAllVertices() {
    ForEachVertexPath(*this, [](MVVertexPath& path) { path.SelectAllVertices(false); });
}

std::string BuildCanvasSelectionHint(const MVSourceComposition& composition, const MVObject& object) {
    const bool isDoubleClick = IsVariantOn("Doubleclicktoedittext");
    std::string hint = "Удерживайте Ctrl, чтобы повернуть выбранный объект или изменить точку привязки.";
    // Masks come first: a text or shape that has some gets the hint about masks, not the one about
    // its own content.
    if (!object.GetMasks().GetChildren().empty()) {
        hint += isDoubleClick ? "\nДважды щелкните выбранный объект для редактирования маски."
                              : "\nЩелкните выбранный объект для редактирования маски.";
    } else if (composition.GetSelectionMode() == MVSelectionMode::Masks) {
        // Without any mask yet, mask mode shows just the first sentence, even for a text or shape.
        return hint;
    } else if (object.Type() == MVNodeType::TextObject) {
        hint += isDoubleClick ? "\nДважды щелкните выделенный объект, чтобы отредактировать текст."
                              : "\nЩелкните выбранный объект для редактирования текста.";
    } else if (object.Type() == MVNodeType::ShapeObject) {
        hint += isDoubleClick ? "\nДважды щелкните выбранный объект для редактирования вершин фигуры."
                              : "\nЩелкните выбранный объект для редактирования вершин фигуры.";
    }
    return hint;
}
