#include "model/clipboard.h"

#include <algorithm>
#include <cmath>

#include "model/covered_keys.h"
#include "model/effect_catalogue.h"
#include "model/near_frames.h"
#include "model/shape_object.h"
#include "model/source_object.h"
#include "model/text_object.h"
#include "model/time_math.h"

namespace {

const MVAnimationBase* ParameterOf(const MVModelNode& part) {
    return IsParameter(part.Type()) ? static_cast<const MVAnimationBase*>(&part) : nullptr;
}

bool IsEffectOrMask(const MVModelNode& node) {
    return node.Type() == MVNodeType::Effect || node.Type() == MVNodeType::Mask;
}

// The effect or mask that is selected, or whose property was clicked last; null if there is none.
const MVModelNode* FindChosenPart(const MVSourceComposition& composition) {
    const MVModelNode* part = composition.GetEditedProperty();
    if (!part) part = composition.GetEditedPart();
    while (part && !IsEffectOrMask(*part)) part = part->Parent();
    return part;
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

// An object without the effect to which a property belongs gets it.
bool CanTake(MVObject& object, const MVModelNode& part) {
    return !ParameterOf(part) || object.FindById(part.Id()) || CreateEffectWith(part.Id());
}

// Prefers the effect or mask at that place of its list, since an object may have several of one kind.
MVModelNode* FindOrCreate(MVObject& object, MVPropertyId parameter, size_t place) {
    for (const MVModelNode* list :
         {static_cast<MVModelNode*>(&object.GetEffects()), static_cast<MVModelNode*>(&object.GetMasks())}) {
        if (place >= list->GetChildren().size()) continue;
        if (MVModelNode* found = list->GetChildren()[place]->FindById(parameter)) return found;
    }
    if (MVModelNode* found = object.FindById(parameter)) return found;
    auto effect = CreateEffectWith(parameter);
    return effect ? object.GetEffects().AppendChild(std::move(effect)).FindById(parameter) : nullptr;
}

// True if the object has an effect or mask of that kind; for copied lists, any of them.
bool HasPartLike(const MVObject& object, const MVModelNode& part) {
    const auto isLike = [&](const auto& each) {
        const bool isOfList = each->Parent()->Type() == part.Type();
        return isOfList || (each->Type() == part.Type() && each->Id() == part.Id());
    };
    return std::ranges::any_of(object.GetEffects().GetChildren(), isLike) ||
           std::ranges::any_of(object.GetMasks().GetChildren(), isLike);
}

// The selected objects, or the one whose fill was changed last: it isn't selected, so that handles don't hide it.
std::vector<MVObject*> ListTargets(const MVSourceComposition& composition) {
    std::vector<MVObject*> objects = composition.GetSelectedObjects();
    if (objects.empty() && composition.GetEditedObject()) objects.push_back(composition.GetEditedObject());
    return objects;
}

// Keys of copied effects and masks count from the visible start of their object, since clips of one file begin anywhere
// in it.
void MoveKeys(MVModelNode& part, int64_t by) {
    for (MVAnimationBase* parameter : CollectParameters(part)) parameter->MapKeyTimes(static_cast<double>(-by), 1);
}

void AppendCopies(MVModelNode& to, const MVModelNode& from) {
    for (const auto& child : from.GetChildren()) to.AppendChild(child->Clone());
}

// Returns the time of the first selected key, or of the first one if none is selected. Keys from before the start of
// the composition don't count, since nobody sees them.
double FindFirstTime(const MVAnimationBase& parameter) {
    const bool isWhole = !parameter.HasSelectedKeys();
    for (const MVKey& key : const_cast<MVAnimationBase&>(parameter).KeyList()) {
        if ((isWhole || key.Has(MVKey::Selected)) && RoundToInteger(key.time) >= 0) return key.time;
    }
    return HUGE_VAL;
}

// Where a look changes at once, two keys share a frame, and the first one holds the old look. Copied together, they
// don't bring that along to a frame on which `parameter` changes at once, too.
void LeaveLookBefore(const MVObject& object, MVAnimationBase& parameter, MVAnimationBase& copied, double frameRate) {
    const auto frameOf = [&](const MVKey& key) {
        return FrameAt(static_cast<double>(object.origin) + key.time, frameRate);
    };
    const MVKeyList keys = copied.KeyList();
    size_t first = 0;
    while (first < keys.size() && !keys[first].Has(MVKey::Selected)) ++first;
    if (first + 1 >= keys.size() || !keys[first + 1].Has(MVKey::Selected)) return;
    const int64_t frame = frameOf(keys[first]);
    const bool isTaken =
        std::ranges::any_of(parameter.KeyList(), [&](const MVKey& key) { return frameOf(key) == frame; });
    if (frameOf(keys[first + 1]) == frame && isTaken) keys[first].Set(MVKey::Selected, false);
}

// If a value loses all keys that can be seen, those behind the end go, too. They return together.
std::unique_ptr<MVAnimationBase> SelectUnseenKeys(const MVAnimationBase& cut, int64_t lastSeen) {
    auto all = CloneNode(cut);
    const auto end = static_cast<double>(lastSeen);
    for (MVKey& key : all->KeyList()) key.Set(MVKey::Selected, key.Has(MVKey::Selected) || key.time > end);
    return all;
}

// Pastes the keys so that the first one is at `now`, in the object's own time. `isOfOther`: they weren't copied here.
void PasteKeysInto(MVModelNode* target, const MVAnimationBase& copied, const MVObject& object, double now,
                   double firstKey, bool isOfOther) {
    if (!target || !IsParameter(target->Type())) return;
    auto& parameter = static_cast<MVAnimationBase&>(*target);
    const double frameRate = static_cast<const MVSourceComposition*>(object.Parent())->format.frameRate;
    const auto source = CloneNode(copied);
    if (parameter.HasKeys() && !source->HasKeys()) source->AddKeyAtTime(firstKey);
    const bool isWhole = !source->HasSelectedKeys();
    double latest = HUGE_VAL;
    const MVKeyList keys = source->KeyList();
    for (size_t i = keys.size(); i-- > 0;) {
        MVKey& key = keys[i];
        if (isWhole) key.Set(MVKey::Selected);
        // The frames aren't equally long in milliseconds.
        const double time = static_cast<double>(object.origin) + now + key.time - firstKey;
        key.time = std::min(object.GetLocalTime(TimeOnFrame(time, frameRate)), latest);
        // What holds a look until the frame of another key stays just before that.
        if (key.Has(MVKey::Selected)) latest = key.time - 1;
    }
    RemoveCoveredKeys(object, parameter, *source, frameRate);
    LeaveLookBefore(object, parameter, *source, frameRate);
    // Only now, as the outline turns into those of the keys that stay, and not into the one that it replaces.
    auto* const outline = isOfOther && parameter.HasKeys() ? As<MVVertexPath>(source.get()) : nullptr;
    if (outline && parameter.Type() == copied.Type()) outline->BeginLike(static_cast<MVVertexPath&>(parameter), now);
    parameter.PasteKeys(*source, source->HasKeys() ? 0 : now);
}

// Gives all keys of the property the copied value. False if one of both changes, or is an outline.
bool ReplaceLook(MVModelNode* target, const MVAnimationBase& copied) {
    if (!target || target->Type() != copied.Type() || As<MVVertexPath>(target)) return false;
    return VisitParameter(copied, [&]<class T>(const MVAnimatedValue<T>& from) {
        auto& value = static_cast<MVAnimatedValue<T>&>(*target);
        if (!value.HasKeys() || !value.Rests() || !from.Rests()) return false;
        for (auto& key : value.Keys()) key.value = from.GetValueAtTime(0);
        return true;
    });
}

bool IsMovement(MVPropertyId id) { return id >= MVPropertyId::Anchor && id <= MVPropertyId::Rotation; }

bool HasParentAmong(std::span<MVObject* const> objects, const MVObject& object) {
    return std::ranges::any_of(
        objects, [&](const MVObject* other) { return object.GetTransform().IsBelow(other->GetTransform()); });
}

// Delete takes a pasted effect or mask, like a new one, and not its object.
void SelectPasted(MVSourceComposition& composition, std::span<MVObject* const> objects, MVNodeType type) {
    const bool isMask = type == MVNodeType::Mask || type == MVNodeType::MaskList;
    const MVSelectionMode mode = isMask ? MVSelectionMode::Masks : MVSelectionMode::Effects;
    const MVSelectionMode before = composition.GetSelectionMode();
    const bool selects =
        (isMask || type == MVNodeType::Effect) && (before <= MVSelectionMode::Effects || before == mode);
    if (selects && objects.size() == 1) {
        composition.SelectObject(*objects[0], mode);
    } else {
        composition.KeepObjects();
    }
}

// True for a path of which no keys are selected. If it was cut, only its selected vertices were.
bool IsWholePath(const MVModelNode& part) {
    const auto* const path = As<MVVertexPath>(&part);
    return path && !path->HasSelectedKeys();
}

// What Delete takes from a shape or masks: vertices of their paths, or a whole one if it loses all of them. Without
// selected vertices, all selected masks.
std::vector<const MVModelNode*> ListPartsOfPaths(const MVSourceComposition& composition) {
    std::vector<const MVModelNode*> parts;
    const auto add = [&](const MVVertexPath& path, const MVModelNode& whole) {
        if (path.HasSelectedVertices()) parts.push_back(path.AreAllVerticesSelected() ? &whole : &path);
    };
    const MVObject* const object = composition.GetEditedObject();
    if (const MVObjectShape* const shape = composition.GetEditedShape()) {
        add(shape->GetVertexPath(), *shape);
    } else if (object && composition.GetSelectionMode() == MVSelectionMode::Masks) {
        std::vector<const MVModelNode*> selected;
        for (const MVMask& mask : object->GetMasks().Masks()) {
            if (!mask.selected) continue;
            add(mask.GetVertexPath(), mask);
            selected.push_back(&mask);
        }
        if (parts.empty() && !composition.HasSelectedKeys()) return selected;
    }
    return parts;
}

// Inserts the selected vertices of `before` again, while the others stay as they are now. Does nothing if the path has
// got or lost other vertices since then.
void ReturnVertices(MVVertexPath& path, MVVertexPath& before) {
    const auto cut = static_cast<size_t>(
        std::ranges::count_if(before.GetSelection(), [](char isSelected) { return isSelected != 0; }));
    if (path.GetVertexCount() + cut != before.GetVertexCount()) return;
    const auto insert = [&](MVVertices& vertices, MVVertices all) {
        auto next = vertices.begin();
        for (size_t i = 0; i < all.size() && next != vertices.end(); ++i) {
            if (!before.IsVertexSelected(i)) all[i] = *next++;
        }
        vertices = std::move(all);
    };
    if (!path.HasKeys()) insert(path.constant, before.GetValueAtTime(0));
    for (MVVertexPath::Key& key : path.Keys()) {
        const MVVertexPath::Key* const old = before.FindKey(key.id);
        insert(key.value, before.GetValueAtTime(key.time));
        insert(key.previous.value, old ? old->previous.value : MVVertices());
        insert(key.next.value, old ? old->next.value : MVVertices());
    }
    static_cast<MVPathLayout&>(path) = before;
    path.SetSelection(before.GetSelection());
}

// What a centered text says now stays in its place, and what keys let it say at other times is centered there, too.
void KeepAlignedEdge(MVObjectText& text, double time) {
    if (text.alignment == MVTextAlign::Left || text.alignedEdge) return;
    const MVTextDrawing& drawing = text.LayoutAtTime(time);
    if (!drawing.IsEmpty()) text.alignedEdge = GetAlignedEdge(drawing, text.alignment);
}

}  // namespace

void MVClipboard::Clear() {
    objects_.RemoveChildren();
    pasted_.clear();
    links_.clear();
    parts_.clear();
    wasCut_ = wereSeveral_ = wasMoved_ = false;
    lastSerial_ = LastObjectSerial();
}

std::string MVClipboard::GetCopyNoun(const MVSourceComposition* composition) const {
    if (!composition) return "";
    if (composition->HasSelectedKeys()) return "ключи анимации";
    const size_t selected = composition->GetSelectedObjects().size();
    if (selected > 1) return "объектов";
    if (composition->GetSelectedPart()) return "свойство";
    return selected ? "объект" : "элементы";
}

void MVClipboard::Copy(const MVSourceComposition* composition, const MVSourceComposition* slide) {
    if (composition) Take(*composition, composition->GetSelectedPart(), slide ? *slide : *composition);
}

void MVClipboard::CopyForCut(const MVSourceComposition* composition) {
    if (!composition) return;
    const std::vector<const MVModelNode*> parts = ListPartsOfPaths(*composition);
    parts.empty() ? Take(*composition, composition->GetEditedPart(), *composition) : Clear();
    for (const MVModelNode* part : parts) {
        if (part->Type() == MVNodeType::ShapeObject) {
            CopyObjects(*composition);
            continue;
        }
        CopyPart(*part);
        auto* const path = As<MVVertexPath>(parts_.back().node.get());
        if (!path) continue;
        // Vertices return to the keys that their path has, wherever the object is then.
        path->MapKeyTimes(static_cast<double>(composition->GetEditedObject()->origin), 1);
        for (MVKey& key : path->KeyList()) key.Set(MVKey::Selected, false);
    }
    if (!parts_.empty()) objects_.RemoveChildren();  // their object was not cut
    wasCut_ = true;
    const auto getDepth = [](const MVObject* object) {
        int depth = 0;
        for (const MVTransform* above = &object->GetTransform(); above; above = above->GetParentTransform()) ++depth;
        return depth;
    };
    std::vector<MVObject*> objects = composition->ListObjects();
    std::ranges::stable_sort(objects, {}, getDepth);  // parents are restored before their children
    for (const MVObject* object : objects) {
        const MVObject* const parent = composition->FindParentObject(*object);
        if (!parent || object->selected == parent->selected) continue;
        links_.push_back({object->Serial(), parent->Serial(), object->GetLocalTime(composition->currentTime),
                          object->origin - parent->origin});
    }
}

void MVClipboard::Take(const MVSourceComposition& composition, const MVModelNode* part,
                       const MVSourceComposition& objects) {
    Clear();
    const MVModelNode* const chosen = FindChosenPart(composition);
    chosenBefore_ = chosen ? chosen->Serial() : 0;
    CopyObjects(objects);
    if (composition.HasSelectedKeys()) {
        CopySelectedKeys(composition);
        wasMoved_ = !composition.KeepsObjects();
    } else if (part) {
        CopyPart(*part);
        if (!ParameterOf(*part)) return;
        VisitParameter(static_cast<MVAnimationBase&>(*parts_.back().node), [&](auto& value) {
            for (size_t i = value.Keys().size(); i-- > 1;) {
                if (value.Keys()[i].flags & keysOfOthers) value.RemoveKey(value.Keys()[i]);
            }
        });
    }
}

void MVClipboard::CopySelectedKeys(const MVSourceComposition& composition) {
    for (MVObject& object : composition.Objects()) {
        for (const MVAnimationBase* parameter : CollectSelectedParameters(object)) CopyPart(*parameter);
    }
}

void MVClipboard::CopyPart(const MVModelNode& part) {
    size_t place = SIZE_MAX;
    const MVModelNode* owner = &part;
    for (; !IsObject(owner->Type()); owner = owner->Parent()) {
        if (IsEffectOrMask(*owner)) place = owner->Parent()->IndexOfChild(*owner);
    }
    auto copy = part.Clone();
    const auto& object = static_cast<const MVObject&>(*owner);
    if (IsParameter(copy->Type())) {  // keys of several objects stay together, whenever these begin
        static_cast<MVAnimationBase&>(*copy).MapKeyTimes(static_cast<double>(-object.origin), 1);
    } else {
        MoveKeys(*copy, -object.inPoint);
    }
    const auto* const shape = As<MVObjectShape>(&object);
    const bool isFilled = !shape || shape->fillKind != MVObjectShape::None;
    parts_.push_back({std::move(copy), owner->Serial(), place, isFilled});
}

void MVClipboard::CopyObjects(const MVSourceComposition& composition) {
    const std::vector<MVObject*> selected = composition.GetSelectedObjects();
    std::vector<MVObject*> copies;
    for (const MVObject* object : selected) {
        copies.push_back(&objects_.AppendChild(CloneNode(*object)));
        copies.back()->SetSerial(object->Serial());
    }
    objects_.currentTime = composition.currentTime;
    objects_.duration = composition.duration;
    objects_.SetSerial(composition.Serial());
    LinkCopiedParents(selected, copies, objects_.currentTime);
    wereSeveral_ = selected.size() > 1;
}

// Keys of several objects return to these alone, and vertices to their path. Keys of a single object, and its other
// parts, can be pasted into any selected object.
bool MVClipboard::BelongsTo(const Part& part, const MVObject& object) const {
    const auto isElsewhere = [&](const Part& other) {
        return other.object != parts_[0].object || (wasCut_ && IsWholePath(*other.node));
    };
    return part.object == object.Serial() || std::ranges::none_of(parts_, isElsewhere);
}

bool MVClipboard::CanPasteProperties(const MVSourceComposition* composition) const {
    if (!composition || parts_.empty()) return false;
    // The key of a moved object isn't meant for what was left selected in another composition.
    if (wasMoved_ && !objects_.GetChildren().empty() && !IsFrom(*composition)) return false;
    const bool isThere = wasMoved_ && objects_.currentTime == composition->currentTime;
    return std::ranges::any_of(ListTargets(*composition), [&](const MVObject* object) {
        return std::ranges::any_of(parts_, [&](const Part& part) {
            const MVAnimationBase* const parameter = ParameterOf(*part.node);
            // An object gets its own effects, masks and keys a second time. For a whole property, and for the key of an
            // object that was just moved, this would do nothing.
            const bool returns = wasCut_ || !parameter || (parameter->HasSelectedKeys() && !isThere) ||
                                 FindPlace(part, *object) != part.place;
            return BelongsTo(part, *object) && (returns || part.object != object->Serial());
        });
    });
}

void MVClipboard::Paste(MVSourceComposition* composition) {
    if (!composition) return;
    CanPasteProperties(composition) ? PasteProperties(*composition) : PasteObjects(*composition);
}

void MVClipboard::PasteObjects(MVSourceComposition& composition) {
    MVSourceComposition copies(objects_, MVCopy::New);
    copies.currentTime = composition.currentTime;
    for (size_t i = 0; i < copies.GetChildren().size(); ++i) {
        const MVSerial copied = objects_.GetChildren()[i]->Serial();
        pasted_.try_emplace(copied, 1, copied).first->second.push_back(copies.GetChildren()[i]->Serial());
    }
    lastSerial_ = LastObjectSerial();
    for (const MVObject* object : copies.ListObjects()) {
        if (object->Type() != MVNodeType::CompositionObject) continue;
        const MVSourceComposition* shown = static_cast<const MVObjectComposition*>(object)->GetSource();
        // Undo may have taken the shown composition back.
        if (!shown || shown->ContainsComposition(composition)) copies.DeleteObject(*object);
    }
    const std::vector<MVObject*> pasted = copies.ListObjects();
    if (pasted.empty()) return;
    const int64_t start = (*std::ranges::min_element(pasted, {}, &MVObject::GetStart))->GetStart();
    if (start >= composition.duration) {  // behind the end of a shorter composition, nobody could see or drag them
        const double frameRate = composition.format.frameRate;
        const int64_t time = composition.currentTime < composition.duration ? composition.currentTime : 0;
        const int64_t now = TimeOfFrame(FrameSeenAt(time, frameRate), frameRate);
        for (MVObject* object : pasted) {
            object->origin += now - start;
            PutNearKeysOnFrames(*object, *object, frameRate);
        }
    }

    // Alone among objects that aren't solo, it would hide all of them. What was cut returns as it was.
    const bool returns = wasCut_ && IsFrom(composition);
    const auto isSolo = [](const MVObject& object) { return object.Has(MVObject::Solo); };
    if (!returns && std::ranges::none_of(composition.Objects(), isSolo)) {
        for (MVObject* object : pasted) object->flags &= ~static_cast<uint32_t>(MVObject::Solo);
    }

    events_.BeforeEdit("Вставить объекты");
    composition.ClearSelection();
    MVModelNode::Children objects;
    for (MVObject* object : pasted) {
        object->selected = true;
        objects.push_back(copies.TakeChild(*object));
    }
    composition.SpliceObjectList(std::move(objects));
    events_.ObjectsAdded(*pasted[0], static_cast<int>(pasted.size()));
    RestoreLinks(composition);
    events_.EditDone();
}

MVObject* MVClipboard::FindOriginal(const MVSourceComposition& composition, const MVObject& pasted) const {
    for (const auto& [original, copies] : pasted_) {
        const auto place = std::ranges::find(copies, pasted.Serial());
        for (auto earlier = copies.begin(); place != copies.end() && earlier != place; ++earlier) {
            if (MVObject* const object = composition.FindObject(*earlier)) return object;
        }
    }
    return nullptr;
}

const MVObject* MVClipboard::FindCopied(const MVObject& pasted) const {
    for (const auto& [original, copies] : pasted_) {
        const MVObject* const object = objects_.FindObject(original);
        if (object && std::ranges::count(copies, pasted.Serial()) > 0) return object;
    }
    return nullptr;
}

// What was cut gets its parent and its children again, if they are still there. If it comes to another slide, it
// doesn't: it would follow movements that nobody sees there.
void MVClipboard::RestoreLinks(const MVSourceComposition& composition) const {
    const auto find = [&](MVSerial serial) {
        const auto copied = pasted_.find(serial);
        return composition.FindObject(copied == pasted_.end() ? serial : copied->second.back());
    };
    for (const Link& link : links_) {
        MVObject *const child = find(link.child), *const parent = find(link.parent);
        if (!child || !parent || child->origin - parent->origin != link.lead) continue;
        const MVTransform* const now = child->GetTransform().GetParentTransform();
        if (now && !parent->GetTransform().IsBelow(*now)) continue;  // it has got another parent since then
        child->GetTransform().SetParent(&parent->GetTransform(), link.time);
    }
}

void MVClipboard::PasteProperties(MVSourceComposition& composition) {
    events_.BeforeEdit("Вставить свойства");
    double firstKey = HUGE_VAL;
    for (const Part& part : parts_) {
        const MVAnimationBase* const parameter = ParameterOf(*part.node);
        if (parameter) firstKey = std::min(firstKey, FindFirstTime(*parameter));
    }
    if (std::isinf(firstKey)) firstKey = 0;
    composition.DeselectAllKeys();  // the pasted ones are selected
    const std::vector<MVObject*> targets = ListTargets(composition);
    // A key that was clicked while several objects were selected isn't meant for the others.
    const bool returns = wereSeveral_ && std::ranges::count(targets, parts_[0].object, &MVObject::Serial) > 0;
    const bool areOfSeveral =
        std::ranges::any_of(parts_, [&](const Part& part) { return part.object != parts_[0].object; });
    const auto isMeantFor = [&](const MVObject& object, const Part& part) {
        // Pasted into all objects, an effect isn't doubled where it was copied, unless it was deleted there.
        if (part.object == object.Serial())
            return targets.size() == 1 || wasCut_ || ParameterOf(*part.node) || !HasPartLike(object, *part.node);
        // A click on a parent selects its children, too: they follow it, and don't get its movement once more.
        return !returns && !(IsMovement(part.node->Id()) && HasParentAmong(targets, object));
    };
    for (MVObject* object : targets) {
        // Of several clips that follow each other, those that aren't there now get a fade at their own starts. But keys
        // of several clips keep their distances.
        const bool isThere =
            areOfSeveral || targets.size() == 1 || composition.IsObjectThere(*object, composition.currentTime);
        const double now =
            isThere ? object->GetLocalTime(composition.currentTime) : static_cast<double>(object->inPoint);
        for (const Part& part : parts_) {
            if (!isMeantFor(*object, part) || !BelongsTo(part, *object) || !CanTake(*object, *part.node)) continue;
            const bool isOnOthers = events_.BeforePaste(*object, *part.node);
            // On other slides, nobody would see a key from before its start.
            PastePart(part, *object, isOnOthers ? static_cast<double>(object->inPoint) : now, firstKey, isOnOthers);
        }
    }
    SelectPasted(composition, targets, parts_[0].node->Type());
    events_.EditDone();
}

// A property of an effect or mask is pasted into the one of that kind that the user has chosen since it was copied.
size_t MVClipboard::FindPlace(const Part& part, const MVObject& object) const {
    const MVModelNode* const chosen = FindChosenPart(static_cast<const MVSourceComposition&>(*object.Parent()));
    const auto isSameKind = [&](const Part& other) { return other.node->Id() == part.node->Id(); };
    const bool fits = chosen && chosen->Serial() != chosenBefore_ && ParameterOf(*part.node) &&
                      chosen->FindById(part.node->Id()) && object.FindBySerial(chosen->Serial()) &&
                      std::ranges::count_if(parts_, isSameKind) == 1;
    return fits ? chosen->Parent()->IndexOfChild(*chosen) : part.place;
}

void MVClipboard::PastePart(const Part& part, MVObject& object, double now, double firstKey, bool isOnOthers) const {
    const MVModelNode& node = *part.node;
    if (const MVAnimationBase* parameter = ParameterOf(node)) {
        if (wasCut_ && IsWholePath(node)) {
            auto* const path = As<MVVertexPath>(FindOrCreate(object, node.Id(), part.place));
            if (path) ReturnVertices(*path, static_cast<MVVertexPath&>(*part.node));
            return;
        }
        const bool isOwn = part.object == object.Serial();  // it may have got another fill since then
        auto* const shape = isOwn ? nullptr : As<MVObjectShape>(&object);
        const auto getKind = [&](int32_t kind) { return part.isFilled ? kind : MVObjectShape::None; };
        if (shape && node.Id() == MVPropertyId::FillColor) shape->fillKind = getKind(MVObjectShape::Solid);
        if (shape && node.Id() == MVPropertyId::Gradient) shape->fillKind = getKind(MVObjectShape::Gradient);
        auto* const text = node.Id() == MVPropertyId::Text ? As<MVObjectText>(&object) : nullptr;
        const MVObject* const from = static_cast<const MVSourceComposition&>(*object.Parent()).FindObject(part.object);
        const auto* const other = text && !text->GetText().HasKeys() ? As<MVObjectText>(from) : nullptr;
        if (text && parameter->HasKeys()) KeepAlignedEdge(*text, now);
        if (other) text->font = other->font;  // the place of the letters depends on it
        const size_t place = FindPlace(part, object);
        const bool isOfOther = part.object != object.Serial() || place != part.place;
        MVModelNode* const target = FindOrCreate(object, node.Id(), place);
        const auto* const value = As<MVAnimationBase>(target);
        const bool hasLostAll = wasCut_ && !isOfOther && value && !value->HasKeys() && parameter->HasSelectedKeys();
        const auto all = hasLostAll ? SelectUnseenKeys(*parameter, std::max(GetDuration(), object.GetEnd())) : nullptr;
        if (all) parameter = all.get();
        if (!isOnOthers || !ReplaceLook(target, *parameter))
            PasteKeysInto(target, *parameter, object, now, firstKey, isOfOther);
        if (text) text->UpdateName();
        return;
    }
    auto copy = node.Clone();
    MoveKeys(*copy, object.inPoint);
    PutNearKeysOnFrames(*copy, object, static_cast<const MVSourceComposition*>(object.Parent())->format.frameRate);
    const auto insert = [&](auto& list, auto parts) {
        const size_t count = list.GetChildren().size();
        const bool returns = wasCut_ && part.object == object.Serial();
        const MVModelNode& pasted = list.InsertChild(returns ? std::min(part.place, count) : count, std::move(copy));
        const bool isFirst = &part == &parts_[0];  // masks that were cut together are selected together
        for (auto& each : (list.*parts)()) each.selected = &each == &pasted || (each.selected && !isFirst);
    };
    switch (node.Type()) {
        case MVNodeType::Effect: return insert(object.GetEffects(), &MVEffectList::Effects);
        case MVNodeType::Mask: return insert(object.GetMasks(), &MVMaskList::Masks);
        case MVNodeType::EffectList: return AppendCopies(object.GetEffects(), *copy);
        case MVNodeType::MaskList: {
            const size_t others = object.GetMasks().GetChildren().size();
            AppendCopies(object.GetMasks(), *copy);
            const auto masks = object.GetMasks().Masks();
            for (size_t i = 0; i < masks.size(); ++i) masks[i].selected = i >= others;
            return;
        }
        default: return;
    }
}

bool MVClipboard::HoldsLastCopy(const MVProject& project) const {
    const auto isGone = [&](const MVObject& object) {
        return std::ranges::none_of(project.compositions,
                                    [&](const auto& composition) { return composition->FindObject(object.Serial()); });
    };
    return wasCut_ && pasted_.empty() && std::ranges::any_of(objects_.Objects(), isGone);
}

int MVClipboard::CountItemsUsing(const MVSourceComposition& composition) const {
    return static_cast<int>(std::ranges::count(objects_.ListObjects(), &composition, &MVObject::GetSource));
}

void MVClipboard::RemoveItemsUsing(const MVSourceComposition& composition) {
    std::vector<MVObject*> objects = objects_.ListObjects();
    std::erase_if(objects, [&](const MVObject* object) { return object->GetSource() != &composition; });
    objects_.DeleteObjects({objects.begin(), objects.end()});
}

void MVClipboard::RestoreCompositionLinks(const MVProject& project) {
    // Undo has taken back serial numbers, too. New objects mustn't get those of what was copied or cut.
    SetLastObjectSerial(std::max(LastObjectSerial(), lastSerial_));
    project.RestoreCompositionLinks(objects_);
}
