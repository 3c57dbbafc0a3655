#include "editor/slides/slide_parts.h"

#include <algorithm>
#include <functional>
#include <tuple>
#include <utility>

#include "editor/slides/slide_drawings.h"
#include "editor/slides/slide_fades.h"
#include "editor/slides/slide_flags.h"
#include "editor/slides/slide_keys.h"
#include "editor/slides/slide_pictures.h"
#include "model/io/object_io.h"
#include "model/time_math.h"

namespace {

MVSerial Get(const MVNumberParameter& value) { return GetNote(value.userData); }
void Set(MVNumberParameter& value, MVSerial serial) { SetNote(value.userData, serial); }

// Also after its parts have become one again
bool IsPart(const MVObject& object) { return Get(object.GetTransform().GetRotation()) == object.Serial(); }

void SetWhole(MVObject& part, MVSerial whole) {
    Set(part.GetTransform().GetRotation(), part.Serial());
    Set(part.GetTransform().GetOpacity(), whole);
}

std::string Write(const MVObject& object) {
    LChunkFile file;
    MVModelWriter writer{file};
    WriteObjectFields(writer, object);
    return file.Finish();
}

// True if nothing changes but its place and its look: each part gets these changes at its own ends.
bool HasOnlyLooks(MVObject& object) {
    std::vector<MVAnimationBase*> others = CollectParameters(object);
    for (const MVSlideLook& look : kSlideLooks) std::erase(others, FindLook(object, look.id));
    return !IsPlayed(object) && object.GetEffects().GetChildren().empty() &&
           std::ranges::none_of(others, &MVAnimationBase::HasKeys);
}

// Moves it to that time, together with what changes at its start and its end.
void Stretch(MVObject& part, int64_t start, int64_t end) {
    for (MVAnimationBase* const parameter : CollectParameters(part))
        parameter->MapKeyTimes(static_cast<double>(part.inPoint), 1);
    part.inPoint = 0;
    part.origin = start;
    SetEnd(part, end);
    for (MVAnimationBase* const parameter : CollectParameters(part)) {
        VisitParameter(*parameter, [](auto& value) {
            for (const MVKey& key : value.Keys()) value.UpdateKeyHandles(key);
        });
    }
}

// True if a slide without a photo begins only with one of its keys, and not also with the last one of a photo.
bool BeginsDrawnSlide(MVObject& part) {
    std::vector<double> own, others;
    VisitSlideKeys(static_cast<const MVSourceComposition&>(*part.Parent()),
                   [&](const MVObject& object, MVPropertyId, const MVKey& key, double time) {
                       if (&object != &part && IsPicture(object)) others.push_back(time);
                       if (key.flags & kBeginsAnySlide) (&object == &part ? own : others).push_back(time);
                   });
    return std::ranges::any_of(own, [&](double time) {
        return std::ranges::none_of(others, [=](double other) { return IsSame(other, time); });
    });
}

bool Rests(const MVPointParameter& anchor) {
    return std::ranges::all_of(anchor.Keys(), [&](const auto& key) { return key.value == anchor.Keys()[0].value; });
}

// What has keys only because slides begin with them. Of an anchor that rests, these may be several.
std::vector<MVAnimationBase*> ListMarks(MVObject& part) {
    std::vector<MVAnimationBase*> marks = FindSlideMarks(part);
    MVPointParameter& anchor = part.GetTransform().GetAnchor();
    if (anchor.Keys().size() > 1 && Rests(anchor)) marks.push_back(&anchor);
    return marks;
}

void ForgetSlideMarks(MVObject& part) {
    for (MVAnimationBase* const mark : ListMarks(part)) VisitParameter(*mark, [](auto& value) { value.DropKeys(0); });
}

// The same slides begin with the changed copy as with the part.
void TakeSlideMarks(MVObject& copy, MVObject& part) {
    ForgetSlideMarks(copy);
    const std::vector<MVAnimationBase*> marks = ListMarks(part);
    for (const MVSlideLook& look : kSlideLooks) {
        MVAnimationBase *const own = FindLook(part, look.id), *const changed = FindLook(copy, look.id);
        if (!changed || std::ranges::count(marks, own) == 0) continue;
        for (const MVKey& key : own->KeyList()) {
            const double time = std::max(key.time - static_cast<double>(part.inPoint), 0.0);
            changed->AddKeyAtTime(static_cast<double>(copy.inPoint) + time).flags = key.flags;
        }
    }
}

void VisitLookKeys(MVObject& object, const std::function<void(MVKey& key)>& action) {
    for (const MVSlideLook& look : kSlideLooks) {
        MVAnimationBase* const parameter = FindLook(object, look.id);
        if (!parameter) continue;
        for (MVKey& key : parameter->KeyList()) action(key);
    }
}

// True if it moves where it was divided: each part has the keys of the whole.
bool HasAllKeys(MVObject& part) {
    bool has = false;
    VisitLookKeys(part, [&](const MVKey& key) { has |= (key.flags & kOfOtherPart) != 0; });
    return has;
}

// Slides that begin with keys of the other part now begin with the same ones of this part.
void TakeDrawnMarks(MVObject& part, MVObject& other) {
    for (const MVSlideLook& look : kSlideLooks) {
        MVAnimationBase *const own = FindLook(part, look.id), *const others = FindLook(other, look.id);
        if (!own || !others) continue;
        for (const MVKey& mark : others->KeyList()) {
            for (MVKey& key : own->KeyList()) {
                if (IsSame(key.time, mark.time)) key.flags |= mark.flags & kBeginsDrawnPage;
            }
        }
    }
    // An anchor that rests only marks slides, and may do so at other times in each part.
    MVPointParameter &own = part.GetTransform().GetAnchor(), &others = other.GetTransform().GetAnchor();
    if (!Rests(own) || !Rests(others)) return;
    const auto start = static_cast<double>(other.inPoint), end = start + static_cast<double>(other.duration);
    const auto isThere = [=](const MVKey& key) { return key.time > start - 1 && key.time < end - 1; };
    for (size_t i = own.Keys().size(); i-- > 0;) {
        if (isThere(own.Keys()[i])) own.RemoveKey(own.Keys()[i]);
    }
    for (const MVKey& mark : others.Keys()) {
        if (isThere(mark)) own.AddKeyAtTime(mark.time).flags = mark.flags;
    }
}

// While it was divided, each part also kept marks of slides that were elsewhere. Now they would divide others.
void DropMarksOfOthers(MVObject& whole) {
    MVPointParameter& anchor = whole.GetTransform().GetAnchor();
    for (size_t i = Rests(anchor) ? anchor.Keys().size() : 0; i-- > 0;) {
        if (IsOfOtherPart(whole, anchor, anchor.Keys()[i])) anchor.RemoveKey(anchor.Keys()[i]);
    }
}

// True if both become the same when they are stretched over the time of both, whether they wait for fades or not. What
// has all keys only needs its times again.
bool AreSameWhole(const MVObject& part, const MVObject& other) {
    const std::unique_ptr<MVObject> copies[] = {CloneNode(part, MVCopy::Exact), CloneNode(other, MVCopy::Exact)};
    const int64_t start = std::min(part.GetStart(), other.GetStart()), end = std::max(part.GetEnd(), other.GetEnd());
    for (const auto& copy : copies) ForgetSlideMarks(*copy);
    const bool haveAllKeys = HasAllKeys(*copies[0]) && HasAllKeys(*copies[1]);
    for (const auto& copy : copies) {
        RememberWaitForFade(*copy, 0);
        SetNote(copy->GetTransform().GetScale().userData, 0);  // it may be a drawing of its own since then
        if (haveAllKeys) {                                     // slides may begin with those of one of them
            VisitLookKeys(*copy, [](MVKey& key) { key.flags &= ~uint64_t{kBeginsDrawnPage | kOfOtherPart}; });
            continue;
        }
        Stretch(*copy, start, end);
    }
    return AreEqual(*copies[0], *copies[1]);
}

// The opacity between its fades
double GetFullOpacity(const MVObject& part) {
    const MVNumberParameter& opacity = part.GetTransform().GetOpacity();
    const auto keys = opacity.Keys();
    return keys.empty() ? opacity.constant : std::ranges::max(keys, {}, &MVAnimationKey<double>::value).value;
}

// Of a logo that fades in and out, only the first and the last part do so.
bool AreSameButForFades(const MVObject& part, const MVObject& other) {
    const std::unique_ptr<MVObject> copies[] = {CloneNode(part, MVCopy::Exact), CloneNode(other, MVCopy::Exact)};
    for (const auto& copy : copies) {
        MVNumberParameter& opacity = copy->GetTransform().GetOpacity();
        opacity.constant = GetFullOpacity(*copy);
        opacity.RemoveKeys();
    }
    return AreSameWhole(*copies[0], *copies[1]);
}

// The changed copy comes and goes as the part did.
void KeepOwnFades(MVObject& copy, const MVObject& part) {
    MVNumberParameter& opacity = copy.GetTransform().GetOpacity();
    const double before = GetFullOpacity(part), now = GetFullOpacity(copy);
    const auto keys = part.GetTransform().GetOpacity().Keys();
    opacity.constant = now;
    opacity.ReplaceKeys({keys.begin(), keys.end()});
    opacity.MapKeyTimes(static_cast<double>(part.inPoint - copy.inPoint), 1);
    const auto adapt = [=](double value) { return IsNearZero(before) ? value : value / before * now; };
    if (opacity.HasKeys()) opacity.MapValues(adapt, adapt);
}

// True if something that is seen together with the second one, and in the same place, lies between them.
bool IsAnyBetween(const MVSourceComposition& composition, const MVObject& object, const MVObject& other) {
    const auto [first, last] = std::minmax({composition.IndexOfChild(object), composition.IndexOfChild(other)});
    const std::vector<MVObject*> objects = composition.ListObjects();
    return std::any_of(objects.begin() + static_cast<ptrdiff_t>(first) + 1,
                       objects.begin() + static_cast<ptrdiff_t>(last), [&](const MVObject* each) {
                           return !IsNeverSeen(*each) && GetSharedTime(GetTimeSpan(*each), GetTimeSpan(other)) > 0 &&
                                  Overlap(*each, other);
                       });
}

bool IsAttached(const MVObject& object) { return object.GetTransform().GetParentTransform() != nullptr; }

size_t CountParents(const MVObject& object) {
    size_t count = 0;
    const MVTransform* parent = object.GetTransform().GetParentTransform();
    for (; parent; parent = parent->GetParentTransform()) ++count;
    return count;
}

// What is attached to an object that goes now moves along with another one, at the same place.
void TakeFollowers(MVObject& object, MVObject& old) {
    const std::vector<MVTransform*> followers = old.GetTransform().GetChildTransforms();
    for (MVTransform* const follower : followers) follower->LinkParent(&object.GetTransform());
}

}  // namespace

bool AreEqual(const MVObject& part, const MVObject& next) {
    const std::unique_ptr<MVObject> copy = CloneNode(next, MVCopy::Exact);
    copy->SetSerial(part.Serial());
    if (IsPicture(*copy)) copy->GetSource()->SetSerial(part.GetSource()->Serial());  // each has its own one
    copy->MVObject::SetName(part.GetName());
    copy->selected = part.selected;
    const auto selectLike = [](const auto& children, const auto& others) {  // the user has clicked one of them
        for (size_t i = 0; i < std::min<size_t>(children.size(), others.size()); ++i)
            children[i].selected = others[i].selected;
    };
    selectLike(copy->GetEffects().Effects(), part.GetEffects().Effects());
    selectLike(copy->GetMasks().Masks(), part.GetMasks().Masks());
    copy->inPoint = part.inPoint;
    copy->origin = part.origin;
    copy->duration = part.duration;
    if (IsPart(part)) SetWhole(*copy, GetWhole(part));
    return Write(*copy) == Write(part);
}

MVSerial GetWhole(const MVObject& object) {
    const MVSerial whole = IsPart(object) ? Get(object.GetTransform().GetOpacity()) : 0;
    return whole ? whole : object.Serial();
}

void RememberParts(const std::vector<MVObject*>& parts) {
    const MVSerial whole = GetWhole(*parts[0]);
    for (MVObject* const part : parts) SetWhole(*part, whole);
}

void RememberWholes(const MVSourceComposition& original, const MVSourceComposition& copy) {
    const std::vector<MVObject*> objects = original.ListObjects(), copies = copy.ListObjects();
    for (size_t i = 0; i < objects.size(); ++i) SetWhole(*copies[i], GetWhole(*objects[i]));
}

void KeepWholes(const std::vector<MVObject*>& copies) {
    for (MVObject* const copy : copies) {
        if (const MVSerial whole = Get(copy->GetTransform().GetOpacity())) SetWhole(*copy, whole);
    }
}

void ForgetWhole(MVObject& copy) { Set(copy.GetTransform().GetOpacity(), 0); }

MVObject* FindWhole(const MVSourceComposition& composition, const MVObject& copy) {
    const MVSerial whole = Get(copy.GetTransform().GetOpacity());
    MVObject* longest = nullptr;
    for (MVObject& object : composition.Objects()) {
        if (whole && GetWhole(object) == whole && (!longest || object.duration > longest->duration)) longest = &object;
    }
    return longest;
}

bool JoinEnd(MVSourceComposition& composition, MVObject& photo, double fadeEnd) {
    if (!IsPicture(photo) || IsPlayed(photo)) return false;
    for (MVObject& end : composition.Objects()) {
        if (end.GetStart() != photo.GetEnd() || GetTimeSpan(end).end > fadeEnd + 1 || !ShowSameFile(end, photo) ||
            !AreEqual(photo, end))
            continue;
        photo.duration += end.duration;
        composition.DeleteObject(end);
        return true;
    }
    return false;
}

std::vector<MVSerial> ListEqualParts(const MVObject& part) {
    std::vector<MVSerial> equal;
    if (!IsPart(part)) return equal;
    for (MVObject& other : static_cast<const MVSourceComposition&>(*part.Parent()).Objects()) {
        const bool isOther = &other != &part && GetWhole(other) == GetWhole(part);
        if (isOther && !IsAttached(other) && AreSameButForFades(part, other)) equal.push_back(other.Serial());
    }
    return equal;
}

void ChangeOtherPart(MVObject& other, const MVObject& changed) {
    if (IsAttached(changed) || IsRewritten(changed, other) || AreSameButForFades(changed, other)) return;
    std::unique_ptr<MVObject> copy = CloneNode(changed);
    copy->SetSerial(other.Serial());
    copy->MVObject::SetName(other.GetName());
    copy->selected = other.selected;
    copy->flags = other.flags;
    copy->GetTransform().GetAnchor().userData = other.GetTransform().GetAnchor().userData;
    copy->GetTransform().GetScale().userData = other.GetTransform().GetScale().userData;
    SetWhole(*copy, GetWhole(other));
    if (HasAllKeys(other)) {
        VisitLookKeys(*copy, [](MVKey& key) { key.flags |= kOfOtherPart; });  // also new ones
        copy->origin = other.origin;
        copy->inPoint = other.inPoint;
        copy->duration = other.duration;
        TakeDrawnMarks(*copy, other);
    } else {
        Stretch(*copy, other.GetStart(), other.GetEnd());
        KeepOwnFades(*copy, other);
        TakeSlideMarks(*copy, other);
    }
    auto& composition = static_cast<MVSourceComposition&>(*other.Parent());
    TakeFollowers(*copy, other);
    const size_t place = composition.IndexOfChild(other);
    composition.TakeChild(other);
    composition.InsertChild(place, std::move(copy));
}

void JoinParts(MVSourceComposition& composition) {
    std::vector<MVObject*> parts = composition.ListObjects();
    // Parents come first: what is attached to their parts is only equal when these are one.
    std::ranges::sort(parts, {}, [](const MVObject* part) {
        return std::tuple(CountParents(*part), GetWhole(*part), part->GetStart());
    });
    for (size_t i = 1; i < parts.size(); ++i) {
        MVObject &first = *parts[i - 1], &next = *parts[i];
        if (GetWhole(first) != GetWhole(next) || first.GetEnd() != next.GetStart()) continue;
        // One may wait for its photo to fade in when that is elsewhere again. But what comes softly mustn't do so
        // twice.
        const bool waitsAgain = GetWaitForFade(first) != GetWaitForFade(next);
        const bool haveAllKeys = HasAllKeys(first) && HasAllKeys(next);
        if (BeginsDrawnSlide(next) && !haveAllKeys) continue;
        if (waitsAgain && !next.GetTransform().GetOpacity().HasKeys()) continue;
        const bool goesOn = first.origin == next.origin;
        const bool isCut = goesOn && (haveAllKeys ? AreSameWhole(first, next) : AreEqual(first, next));
        if (!isCut && (haveAllKeys || !HasOnlyLooks(first) || !AreSameWhole(first, next))) continue;
        // The older one has the name that the user knows. But a slide may begin with the first one.
        const bool isFirstOlder = first.Serial() < next.Serial(),
                   keepsFirst = isFirstOlder || !FindSlideMarks(first).empty();
        MVObject *const kept = keepsFirst ? &first : &next, *const other = keepsFirst ? &next : &first;
        // What lies between them while the other one is there, such as the next photo, has to stay on the same side.
        const bool takesPlaceOfOther = IsAnyBetween(composition, *kept, *other);
        if (takesPlaceOfOther && IsAnyBetween(composition, *other, *kept)) continue;
        if (takesPlaceOfOther) composition.MoveInOrder({kept}, *other, false);
        kept->MVObject::SetName((isFirstOlder ? first : next).GetName());
        RememberWaitForFade(*kept, GetWaitForFade(first));
        const int64_t start = first.GetStart(), end = next.GetEnd();
        if (isCut) {
            if (haveAllKeys) TakeDrawnMarks(*kept, *other);
            kept->inPoint = first.inPoint;
            SetTimeSpan(*kept, start, end);
        } else {
            if (!keepsFirst) ForgetSlideMarks(*kept);  // its slide begins with others, too
            Stretch(*kept, start, end);
        }
        TakeFollowers(*kept, *other);
        composition.DeleteObject(*other);
        parts[i] = kept;
        const auto isPartOfIt = [&](const MVObject& each) { return GetWhole(each) == GetWhole(*kept); };
        const bool isWhole = std::ranges::count_if(composition.Objects(), isPartOfIt) == 1;
        if (!isWhole) continue;
        DropMarksOfOthers(*kept);
        // It has all slides of its keys again.
        VisitLookKeys(*kept, [](MVKey& key) { key.flags &= ~uint64_t{kOfOtherPart}; });
    }
}
