#include "editor/commands/slides.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <map>
#include <span>
#include <utility>

#include "editor/edit.h"
#include "model/time_math.h"
#include "project/project_items.h"

namespace {

constexpr double kFirstLength = 1000;  // in milliseconds
constexpr char kUndoName[] = "Добавить ключ анимации";

// A slide of the new arrangement. `source` is the index of the existing slide that it repeats.
struct NewSlide {
    size_t source;
    double length;
};

struct Arrangement {
    std::vector<MVSlide> before;
    std::vector<MVSlideRange> groups;  // see GroupSlides
    std::vector<MVOverlap> overlaps;   // see ListOverlaps
    std::vector<NewSlide> after;
    double tolerance = 0;      // see GetSlideTolerance
    MVSlideRange copied;       // those of `before` that are there twice
    bool hasAllKeys = false;   // adds keys even for properties without any; needed if there were no slides
    bool isSlideShow = false;  // of images or videos

    double GetBegin() const { return before.front().start; }
    double GetEnd() const { return GetStart(after.size()); }
    double GetStart(size_t slide) const {  // of a new slide
        double time = GetBegin();
        for (size_t i = 0; i < slide; ++i) time += after[i].length;
        return time;
    }
    // How long the picture before a new slide goes on behind the picture of that slide.
    double GetOverlap(size_t slide) const {
        if (slide >= after.size()) return 0;
        const auto found = std::ranges::find_if(overlaps, [&](const MVOverlap& overlap) {
            return overlap.inFront && std::abs(overlap.start - before[after[slide].source].start) < 1;
        });
        return found == overlaps.end() ? 0 : found->end - found->start;
    }
    MVTimeSpan GetSpan(const MVObject& object) const { return GetOwnSpan(object, overlaps, tolerance); }
    bool KeepsOrder() const {
        return std::ranges::is_sorted(after, std::ranges::less_equal(), &NewSlide::source) &&
               after.size() == before.size();
    }
    double GetPictureLength(size_t slide) const {  // of a new slide, together with others of the same picture
        double length = 0;
        for (const NewSlide& each : after) {
            if (groups[after[slide].source].Has(each.source)) length += each.length;
        }
        return length;
    }
};

// An object, or a copy of it, on slides that follow each other in the new arrangement.
struct Piece {
    MVTimeSpan from, to;  // what is shown of the object, and when
    std::vector<NewSlide> slides;
    double begin;         // of these slides, in the new arrangement
    bool isKept = false;  // true if they were together before, with the same lengths: the object needs no new keys
    double overlap = 0;   // how long it is still visible on the next slide
};

struct Move {
    MVSerial object;
    MVTimeSpan span;
    std::vector<Piece> pieces;  // empty if the slides of the object are deleted
};

// The longest time that the object can be shown or played. If its file was replaced by a shorter clip, it already lasts
// longer, and shows the last frame.
int64_t GetLongest(const MVObject& object) {
    const bool isPlayed = object.Type() == MVNodeType::VideoObject || IsSound(object);
    const int64_t rest = object.GetFullDuration() - object.inPoint;
    return isPlayed ? std::max({rest, object.duration, int64_t{1}}) : kFarthestTime;
}

// What lies beyond the end of the composition stays there, instead of covering new slides.
MVTimeSpan StayBeyondEnd(const MVTimeSpan& span, const Arrangement& slides) {
    const double way = slides.GetEnd() - slides.before.back().end;
    return {span.start + way, span.end + way};
}

// A title for the whole show may appear somewhat later than the first picture, or disappear before the last one does.
// What is visible on less than half of these is a caption, which stays with its pictures.
bool IsOnAll(const MVTimeSpan& span, const MVSlideRange& range, const Arrangement& slides) {
    const std::vector<MVSlideRange>& groups = slides.groups;
    if (range.Count() == groups.size() && groups.size() == 1) return true;
    const auto getMiddle = [&](const MVSlideRange& group) {
        return (slides.before[group.first].start + slides.before[group.last - 1].end) / 2;
    };
    return span.start < getMiddle(groups.front()) && span.end > getMiddle(groups.back());
}

// How long the object goes on after its last slide, on the new slide `next`.
double GetOverlap(const MVObject& object, const MVSlideRange& range, const Arrangement& slides, size_t next) {
    if (next == slides.after.size()) return 0;
    const double end = slides.GetSpan(object).end, before = GetTimeSpan(object).end - end;
    const auto isCovered = [&](const MVOverlap& overlap) {
        return !overlap.inFront && std::abs(overlap.start - end) < 1;
    };
    if (std::ranges::any_of(slides.overlaps, isCovered)) return before;
    const bool fillsSlides = IsPicture(object) && slides.groups[range.first] == range &&
                             std::abs(slides.before[range.last - 1].end - end) < slides.tolerance;
    const double overlap = slides.GetOverlap(next);
    return fillsSlides ? overlap : std::min(overlap, before);
}

// An object moves with the slides on which it is visible. If they are no longer neighbours, each part gets a copy of
// it. What is visible on all slides lasts for all of them again, and keeps its distance from both ends.
std::vector<Piece> PlaceObject(const MVObject& object, const Arrangement& slides) {
    const double tolerance = slides.tolerance;
    const std::vector<MVSlide>& before = slides.before;
    const MVTimeSpan span = slides.GetSpan(object);
    MVSlideRange range = FindSlides(before, span, tolerance);
    if (range.Count() == 0) {
        const bool isBeyondEnd = span.start >= before.back().start;
        return {{span, isBeyondEnd ? StayBeyondEnd(span, slides) : span, {}, slides.GetBegin(), true}};
    }
    const MVSlideRange& copied = slides.copied;
    // A clip has nothing more to show after its end.
    const bool isClip = object.GetSourceDuration() > 0;
    const bool isOver = isClip && object.inPoint + object.duration >= object.GetFullDuration();
    const bool isOnAll = IsOnAll(span, range, slides);
    if (isOnAll) range = {0, before.size()};
    const bool isCopied = range.first >= copied.first && range.last <= copied.last && (!isOnAll || isOver);

    std::vector<Piece> pieces;
    double time = slides.GetBegin();
    bool goesOn = false;  // true if the object is on the slide before, too, until its end
    for (const NewSlide& slide : slides.after) {
        const double begin = std::exchange(time, time + slide.length);
        const bool wasOn = std::exchange(goesOn, range.Has(slide.source));
        if (!goesOn) continue;
        const MVSlide& source = before[slide.source];
        const bool isNext = wasOn && pieces.back().slides.back().source + 1 == slide.source;
        const bool continues = wasOn && !(isCopied && slide.source == range.first) &&
                               (isOnAll || (span.start - source.start < tolerance && (isNext || !isClip)));
        const double pace = slide.length / source.GetLength();
        const MVTimeSpan from{std::max(span.start, source.start),
                              source.end - span.end < tolerance ? source.end : span.end};
        const MVTimeSpan to{begin + (from.start - source.start) * pace, begin + (from.end - source.start) * pace};
        if (!continues) pieces.push_back({from, to, {}, begin, before.size() > 1});
        Piece& piece = pieces.back();
        piece.isKept &= IsSame(pace, 1) && (!continues || isNext);
        piece.from.end = from.end;
        piece.to.end = to.end;
        piece.slides.push_back(slide);
        const auto next = static_cast<size_t>(&slide - slides.after.data()) + 1;
        piece.overlap = slide.source + 1 == range.last ? GetOverlap(object, range, slides, next) : 0;
        goesOn = isOnAll || IsSame(from.end, source.end);
    }
    if (pieces.empty()) return pieces;
    MVTimeSpan &from = pieces[0].from, &to = pieces[0].to;
    if (isOnAll && pieces.size() == 1) {
        const auto limit = [&](double distance, size_t slide) {
            return std::clamp(distance, 0.0, std::max(slides.GetPictureLength(slide) - tolerance, 0.0));
        };
        const double lead = limit(span.start - before.front().start, 0);
        const double rest = limit(before.back().end - span.end, slides.after.size() - 1);
        to = {slides.GetBegin() + lead, slides.GetEnd() - rest};
        from.start = isClip ? span.start : before[slides.after.front().source].start + lead;
    }
    const double lead = span.start - GetTimeSpan(object).start;  // on the slide of the picture before it
    for (Piece& piece : pieces) {
        if (piece.slides.front().source != range.first || piece.begin - lead < slides.GetBegin()) continue;
        piece.from.start -= lead;
        piece.to.start -= lead;
    }
    // The first slide may begin later than the composition.
    const bool isEarly = span.start < slides.GetBegin() && pieces[0].begin <= slides.GetBegin();
    if (isEarly) from.start = to.start = span.start;
    return pieces;
}

// True if the sound belongs to the slide at which it begins, and false for music. Words may last longer than their
// picture, but not through the next one.
bool IsOfSlide(const MVTimeSpan& sound, const Arrangement& slides, size_t home) {
    const std::vector<MVSlide>& before = slides.before;
    const MVSlideRange& picture = slides.groups[home];
    const double end = before.back().end;
    if (home == 0 && sound.end > end - slides.tolerance) return false;
    const bool isLast = picture.last == before.size();
    if (isLast || before[picture.last - 1].end - sound.start >= 0.75 * (sound.end - sound.start)) return true;
    // What begins with the film may be music.
    return home > 0 && sound.end < before[slides.groups[picture.last].last - 1].end - slides.tolerance;
}

// A sound stays with the slide at which it begins, at its full length. Music that begins with the film stays in place.
std::vector<Piece> PlaceSound(const MVObject& object, const Arrangement& slides) {
    const double tolerance = slides.tolerance;
    const std::vector<MVSlide>& before = slides.before;
    const MVTimeSpan span = GetTimeSpan(object);
    const double length = span.end - span.start, end = before.back().end;
    const Piece all{span, span.start < end ? span : StayBeyondEnd(span, slides), slides.after, slides.GetBegin(),
                    before.size() > 1};
    const auto next = std::ranges::upper_bound(before, span.start + tolerance, {}, &MVSlide::start);
    if (span.start >= end) return {all};

    const bool isEarly = next == before.begin();
    const auto home = isEarly ? 0 : static_cast<size_t>(next - before.begin()) - 1;
    const bool isShort = !isEarly && IsOfSlide(span, slides, home), reachesEnd = span.end > end - tolerance;
    const auto place = [&](double start) {
        Piece piece = all;
        piece.to = {start, !isShort && reachesEnd ? slides.GetEnd() : start + length};
        return piece;
    };
    if (home == 0 && !isShort) {
        Piece piece = place(span.start);
        piece.to.end = std::min(piece.to.end, slides.GetEnd());
        return {piece};
    }
    std::vector<Piece> pieces;
    double time = slides.GetBegin();
    for (const NewSlide& slide : slides.after) {
        const double begin = std::exchange(time, time + slide.length);
        if (slide.source != home || (!isShort && !pieces.empty())) continue;
        const double lead = std::max(span.start - before[home].start, 0.0);
        Piece& piece = pieces.emplace_back(place(begin + lead * slide.length / before[home].GetLength()));
        piece.slides = {slide};
        piece.begin = begin;
    }
    if (pieces.empty() && !isShort) pieces.push_back(place(before[home].start));  // it begins with the next slide
    return pieces;
}

template <class T>
void Arrange(MVAnimatedValue<T>& value, const Arrangement& slides, const Piece& piece, bool isNeeded) {
    using Key = MVAnimationKey<T>;
    const MVKeyedValue<T> old = value;
    const bool isKeyed = !piece.isKept && (old.HasKeys() || isNeeded);
    if (!old.HasKeys() && !isKeyed) return;
    std::vector<Key> keys;
    double pace = 1;  // of the slide before: how much longer it becomes, together with its handles
    const auto copyKey = [&](double from, double to, double nextPace, bool isNeeded) {
        const double lastPace = std::exchange(pace, nextPace);
        const auto found = std::ranges::find_if(old.Keys(), [=](const Key& key) { return IsSame(key.time, from); });
        if (found == old.Keys().end() && !isNeeded) return;
        Key key;
        if (found != old.Keys().end()) {
            key = *found;
            key.previous.time *= lastPace;
            key.next.time *= nextPace;
        } else {
            key.value = old.GetValueAtTime(from);
            key.flags = old.userData & MVKey::Automatic;
        }
        key.time = to;
        key.Set(MVKey::Selected, false);
        keys.push_back(std::move(key));
    };
    const auto hasKeys = [&](double from, double to) {
        return std::ranges::any_of(old.Keys(), [=](const Key& key) { return key.time >= from && key.time < to; });
    };
    constexpr double kEver = 2.0 * kFarthestTime;

    for (const Key& key : old.Keys()) {
        if (key.time < 0 && piece.begin <= slides.GetBegin()) keys.push_back(key);
    }
    double time = piece.begin;
    for (const NewSlide& slide : piece.slides) {
        const MVSlide& source = slides.before[slide.source];
        const bool isFirst = slides.groups[slide.source].first == slide.source;
        copyKey(source.start, time, slide.length / source.GetLength(),
                (isKeyed && isFirst) || (time <= piece.begin && hasKeys(-kEver, source.start)));
        time += slide.length;
    }
    // Keys after the last slide move along with it. After another slide, one is enough to end the way to the next key.
    const size_t last = piece.slides.empty() ? 0 : piece.slides.back().source;
    const double end = slides.before[last].end;
    if (last + 1 < slides.before.size()) {
        copyKey(end, time, 1, hasKeys(end, kEver));
        for (const Key& key : old.Keys()) {
            if (key.time > end && key.time <= end + piece.overlap) keys.emplace_back(key).time += time - end;
        }
    } else if (!piece.slides.empty()) {
        for (const Key& key : old.Keys()) {
            if (key.time < end) continue;
            keys.push_back(key);
            keys.back().time += time - end;
            keys.back().previous.time *= std::exchange(pace, 1);
        }
    }

    if (keys.empty() && old.HasKeys()) value.DropKeys(piece.from.start);
    if (keys.empty()) return;
    value.ReplaceKeys(std::move(keys));
    for (const Key& key : value.Keys()) value.UpdateKeyHandles(key);
}

// Something that lasts for several pictures, such as a title, fades in where it appears, and out where it disappears.
// False if it also changes in between, or if there is no time for that.
bool KeepFades(MVAnimationBase& look, int64_t origin, const MVTimeSpan& span, const Arrangement& slides,
               const Piece& piece) {
    const MVSlideRange &first = slides.groups[FindSlideAtTime(slides.before, span.start)],
                       &last = slides.groups[FindSlideAtTime(slides.before, span.end - 1)];
    const double firstEnd = slides.before[first.last - 1].end, lastStart = slides.before[last.first].start;
    double in = 0, out = 0;  // the lengths of the fades
    bool isWithinPicture = false;
    for (const MVKey& key : look.KeyList()) {
        const double time = static_cast<double>(origin) + key.time;
        if (time >= firstEnd && time <= lastStart) return false;  // a look of its own on some slide
        const size_t slide = FindSlideAtTime(slides.before, time);
        isWithinPicture |= slide != slides.groups[slide].first;
        time < firstEnd ? in = std::max(in, time - span.start) : out = std::max(out, span.end - time);
    }
    if (firstEnd > lastStart || !isWithinPicture || in + out > piece.to.end - piece.to.start) return false;
    for (MVKey& key : look.KeyList()) {
        const bool isIn = static_cast<double>(origin) + key.time < firstEnd;
        key.time += isIn ? piece.from.start - span.start : piece.from.start - piece.to.start + piece.to.end - span.end;
    }
    return true;
}

// Letters, masks and effects don't make slides, but may change from one slide to the next, or in the middle of one.
template <class T>
void ArrangeOther(MVAnimatedValue<T>& value, const Arrangement& slides, const Piece& piece) {
    using Key = MVAnimationKey<T>;
    MVKeyedValue<T> old = value;
    std::vector<Key> keys;
    const auto addKey = [&](double from, double to) {
        Key& key = keys.emplace_back();
        key.value = old.GetValueAtTime(from);
        key.flags = old.userData & MVKey::Automatic;
        key.time = to;
    };
    double time = piece.begin;
    const MVSlide* last = nullptr;
    for (const NewSlide& slide : piece.slides) {
        const MVSlide& source = slides.before[slide.source];
        const bool goesOn = last && last + 1 == &source;
        if (last && !goesOn) addKey(last->end - 1, time - 1);
        if (!goesOn && !old.FindKeyAtTime(source.start)) addKey(source.start, time);
        const double pace = std::min(slide.length / source.GetLength(), 1.0);
        for (const Key& key : old.Keys()) {
            if (key.time < source.start - kTolerance || key.time >= source.end - kTolerance) continue;
            Key& moved = keys.emplace_back(key);
            moved.time = time + (key.time - source.start) * pace;
            moved.previous.time *= pace;
            moved.next.time *= pace;
        }
        time += slide.length;
        last = &source;
    }
    std::ranges::stable_sort(keys, {}, &Key::time);
    value.ReplaceKeys(std::move(keys));
    for (const Key& key : value.Keys()) value.UpdateKeyHandles(key);
}

void SetTimeSpan(MVObject& object, int64_t start, int64_t end) {
    object.origin = start - object.inPoint;
    object.duration = std::clamp<int64_t>(end - start, 1, GetLongest(object));
}

// Music ends with the show. If it fades out there, the fade moves along.
void KeepFadeOut(MVObject& music, double lengthBefore) {
    constexpr double kAtEnd = 1000;  // in milliseconds; the longest silence after a fade
    const double end = static_cast<double>(music.inPoint) + lengthBefore;
    const double shift = static_cast<double>(music.duration) - lengthBefore;
    const auto old = music.GetVolume().Keys();
    std::vector<MVAnimationKey<double>> keys(old.begin(), old.end());
    if (shift == 0 || keys.empty() || std::abs(keys.back().time - end) > kAtEnd) return;
    auto fade = keys.end() - 1;
    while (fade != keys.begin() && fade[-1].value > fade->value) --fade;
    if (fade == keys.end() - 1) return;
    for (auto key = fade; key != keys.end(); ++key) key->time += shift;
    const double start = fade->time;
    keys.erase(std::find_if(keys.begin(), fade, [=](const MVKey& key) { return key.time >= start; }), fade);
    music.GetVolume().ReplaceKeys(std::move(keys));
}

// `span`: when the object was there before.
void Place(MVObject& object, const MVTimeSpan& span, const Arrangement& slides, const Piece& piece) {
    if (piece.slides.empty() && piece.isKept) {  // on none of the slides
        return SetTimeSpan(object, RoundToInteger(piece.to.start), RoundToInteger(piece.to.end));
    }
    const int64_t inPoint = RoundToInteger(piece.from.start) - object.origin;
    const int64_t origin = RoundToInteger(piece.to.start) - inPoint;
    const auto arrange = [&](MVAnimationBase& parameter, const auto& action) {
        parameter.MapKeyTimes(static_cast<double>(-object.origin), 1);
        VisitParameter(parameter, action);
        parameter.MapKeyTimes(static_cast<double>(origin), 1);
    };
    // What is animated may get another pose on each slide. The title of a slide show stays in one place: with keys, it
    // would float there after it was moved on a single slide.
    const bool isTitle = slides.isSlideShow && (IsPicture(object) || object.Type() == MVNodeType::TextObject);
    const bool isMusic = IsSound(object) && piece.slides.size() > 1;  // it belongs to none of the slides
    std::vector<MVAnimationBase*> others = CollectParameters(object);
    for (const MVSlideLook& look : kSlideLooks) {
        MVAnimationBase* const parameter = FindLook(object, look.id);
        if (!parameter || isMusic) continue;
        std::erase(others, parameter);
        if (!slides.KeepsOrder() && KeepFades(*parameter, object.origin, span, slides, piece)) continue;
        const bool isNeeded = !isTitle && (look.isState || slides.hasAllKeys);
        arrange(*parameter, [&](auto& value) { Arrange(value, slides, piece, isNeeded); });
    }
    // On a single slide, and with the source of a clip, they stay at the same times of the object.
    if (piece.slides.size() > 1 && !piece.isKept && !object.GetSourceDuration()) {
        for (MVAnimationBase* parameter : others) {
            if (parameter->HasKeys()) arrange(*parameter, [&](auto& value) { ArrangeOther(value, slides, piece); });
        }
    }
    object.inPoint = inPoint;
    SetTimeSpan(object, RoundToInteger(piece.to.start), RoundToInteger(piece.to.end + piece.overlap));
    if (IsSound(object)) KeepFadeOut(object, piece.from.end - piece.from.start);
}

// The objects on their new slides. If a parent was divided, what is attached to it follows the part on the same slide.
class Parts {
public:
    void Add(const MVObject& original, MVObject& part) { partsOf_[&original.GetTransform()].push_back(&part); }
    void LinkParents() {
        for (const auto& [original, parts] : partsOf_) {
            for (MVObject* const part : parts) {
                const auto parents = partsOf_.find(part->GetTransform().GetParentTransform());
                if (parents == partsOf_.end()) continue;
                const auto getSharedTime = [part](const MVObject* parent) {
                    return std::min(parent->GetEnd(), part->GetEnd()) - std::max(parent->GetStart(), part->GetStart());
                };
                MVObject* const parent = *std::ranges::max_element(parents->second, {}, getSharedTime);
                part->GetTransform().LinkParent(&parent->GetTransform());
            }
        }
    }

private:
    std::map<const MVTransform*, std::vector<MVObject*>> partsOf_;
};

// Otherwise a picture that covers the one before it, for example by fading in, would appear late. It takes along its
// captions.
void KeepInFront(MVSourceComposition& composition, const std::vector<MVOverlap>& overlaps) {
    std::vector<MVObject*> pictures;
    for (const MVOverlap& overlap : overlaps) {
        if (MVObject* const picture = composition.FindObject(overlap.inFront)) pictures.push_back(picture);
    }
    std::ranges::sort(pictures, {}, &MVObject::GetStart);
    for (MVObject* const picture : pictures) {
        const std::vector<MVObject*> objects = composition.ListObjects();
        const auto isBefore = [&](const MVObject* object) {
            return IsPicture(*object) && object->GetStart() < picture->GetStart() &&
                   object->GetEnd() > picture->GetStart() && object->GetEnd() < picture->GetEnd();
        };
        const auto last = std::ranges::find_if(objects, isBefore), end = std::ranges::find(objects, picture) + 1;
        MVModelNode::Children moved;
        for (auto object = last; object < end; ++object) {
            const bool isWithin =
                (*object)->GetStart() >= picture->GetStart() && (*object)->GetEnd() <= picture->GetEnd();
            if (isWithin && !IsSound(**object)) moved.push_back(composition.TakeChild(**object));
        }
        if (!moved.empty()) composition.SpliceObjectList(std::move(moved), *last);
    }
}

using ChangeFirst = std::function<void(MVEdit& edit)>;  // called before the objects are moved

LResult Apply(LTaskContext& task, MVEditorSession& session, const Arrangement& slides, MVEdit&& edit,
              const ChangeFirst& changeFirst = {}) {
    if (task.ShouldStop()) return LResult::Cancelled;  // not later, when only some objects have moved
    MVSourceComposition* const composition = session.GetComposition();
    if (!composition || composition->GetChildren().empty()) return LResult::Failed;
    session.GetPlayback().Stop();
    std::vector<Move> moves;
    for (const MVObject& object : composition->Objects()) {
        Move& move = moves.emplace_back(Move{object.Serial(), slides.GetSpan(object), {}});
        if (slides.after.empty()) {  // without slides, the objects stay
            move.pieces = {{GetTimeSpan(object), GetTimeSpan(object), {}, slides.GetBegin()}};
        } else {
            move.pieces = IsSound(object) ? PlaceSound(object, slides) : PlaceObject(object, slides);
        }
    }

    if (changeFirst) changeFirst(edit);
    const auto duration = static_cast<int64_t>(slides.GetEnd());
    if (duration > 0) SetCompositionDuration(edit.ChangeProject(), *composition, duration);
    Parts parts;
    for (const Move& move : moves) {
        MVObject* const object = composition->FindObject(move.object);
        if (!object) continue;
        edit.Change(*object);
        if (move.pieces.empty()) {
            edit.ChangeComposition().DeleteObject(*object);
            continue;
        }
        for (size_t i = 1; i < move.pieces.size(); ++i) {
            MVObject& copy =
                edit.ChangeComposition().InsertChild(composition->IndexOfChild(*object), CloneNode(*object));
            // Not the text's own function, so that a text goes on naming itself after its letters.
            copy.MVObject::SetName(composition->MakeUniqueObjectName(object->GetName()));
            Place(copy, move.span, slides, move.pieces[i]);
            parts.Add(*object, copy);
        }
        Place(*object, move.span, slides, move.pieces[0]);
        parts.Add(*object, *object);
    }
    parts.LinkParents();
    KeepInFront(*composition, slides.overlaps);
    return LResult::Done;
}

// Afterwards that new slide is shown.
LResult ApplyAndShow(LTaskContext& task, MVEditorSession& session, const Arrangement& slides, size_t shown) {
    const LResult result = Apply(task, session, slides, MVEdit(session, kUndoName));
    if (result == LResult::Done) session.SetCurrentTime(static_cast<int64_t>(slides.GetStart(shown)));
    return result;
}

auto At(std::vector<NewSlide>& slides, size_t index) { return slides.begin() + static_cast<ptrdiff_t>(index); }

Arrangement KeepAll(const MVSourceComposition& composition) {
    Arrangement slides;
    slides.before = ListSlides(composition);
    slides.groups = GroupSlides(composition, slides.before);
    slides.overlaps = ListOverlaps(composition, slides.before);
    slides.tolerance = GetSlideTolerance(composition);
    for (size_t i = 0; i < slides.before.size(); ++i) slides.after.push_back({i, slides.before[i].GetLength()});
    slides.isSlideShow = std::ranges::any_of(composition.Objects(), [&](const MVObject& object) {
        const MVSlideRange own = FindFilledSlides(slides.before, slides.GetSpan(object), slides.tolerance);
        return IsPicture(object) && own.Count() > 0 && own.Count() < slides.before.size();
    });
    return slides;
}
Arrangement KeepAll(const MVEditorSession& session) {
    return session.GetComposition() ? KeepAll(*session.GetComposition()) : Arrangement();
}

// The slides whose lengths follow the object; an empty range if no slides are shown, or if it is only their background.
MVSlideRange FindOwnSlides(const MVEditorSession& session, const MVObject& object, const Arrangement& slides) {
    if (!session.showsStoryboard) return {};
    const MVSlideRange own = FindFilledSlides(slides.before, slides.GetSpan(object), slides.tolerance);
    const bool isGroup = own.Count() > 1 && slides.groups[own.first] == own;
    return own.Count() == 1 || isGroup ? own : MVSlideRange();
}

// The longest slide takes the difference, so that fades keep their lengths, unless too little would remain of it.
void SetLength(std::span<NewSlide> slides, double length) {
    NewSlide& longest = *std::ranges::max_element(slides, {}, &NewSlide::length);
    double before = 0;
    for (const NewSlide& slide : slides) before += slide.length;
    const double rest = longest.length + length - before;
    if (rest >= longest.length / 4) {
        longest.length = rest;
    } else {
        for (NewSlide& slide : slides) slide.length = std::max(std::round(slide.length * length / before), 1.0);
    }
}

// After the end of its clip, a slide would be empty.
double GetLongestSlide(const MVSourceComposition& composition, const Arrangement& slides, size_t slide) {
    double longest = 0;
    for (const MVObject& object : composition.Objects()) {
        const MVSlideRange filled = FindFilledSlides(slides.before, slides.GetSpan(object), slides.tolerance);
        if (!IsPicture(object) || filled != slides.groups[slide]) continue;
        longest = std::max(longest, static_cast<double>(GetLongest(object)));
    }
    const double others = slides.GetPictureLength(slide) - slides.before[slide].GetLength();
    return longest > 0 ? longest - others : static_cast<double>(kFarthestTime);
}

// A caption or words whose slides would no longer begin anywhere, because they had no keys.
struct Orphan {
    MVSerial object;
    double slideStart;
};

// Removes the slides whose images or videos are about to be deleted, unless a caption or words remain there.
std::vector<Orphan> RemoveSlidesOf(const std::vector<MVSerial>& deleted, const MVSourceComposition& composition,
                                   Arrangement& slides) {
    const auto isDeleted = [&](const MVObject& object) { return std::ranges::count(deleted, object.Serial()) > 0; };
    std::vector<Orphan> orphans;
    for (const MVObject& picture : composition.Objects()) {
        const MVSlideRange own = FindFilledSlides(slides.before, slides.GetSpan(picture), slides.tolerance);
        if (!IsPicture(picture) || !isDeleted(picture) || own.Count() == 0 || slides.groups[own.first] != own) continue;
        const MVObject* heir = nullptr;
        for (const MVObject& object : composition.Objects()) {
            const MVTimeSpan span = slides.GetSpan(object);
            const MVSlideRange range = FindSlides(slides.before, span, slides.tolerance);
            const bool isThere = own.Has(range.first) &&
                                 (IsSound(object) ? IsOfSlide(span, slides, range.first) : range.last <= own.last);
            if (isThere && !isDeleted(object)) heir = &object;
        }
        if (!heir) std::erase_if(slides.after, [&](const NewSlide& slide) { return own.Has(slide.source); });
        if (heir) orphans.push_back({heir->Serial(), slides.before[own.first].start});
    }
    return orphans;
}

// The object keeps its start. Keys that make slides stay where they are: those of its look if it has slides of its own,
// else single ones at its start, which animate nothing.
void ChangeSpeedInPlace(MVObject& object, double speed, bool hasSlides) {
    const int64_t start = object.GetStart(), inPoint = object.inPoint;
    std::vector<MVAnimationBase*> look;
    for (const MVSlideLook& each : kSlideLooks) {
        if (MVAnimationBase* const parameter = FindLook(object, each.id)) look.push_back(parameter);
    }
    std::vector<std::pair<MVAnimationBase*, std::unique_ptr<MVAnimationBase>>> kept;
    for (MVAnimationBase* parameter : look) {
        const MVKeyList keys = parameter->KeyList();
        const bool isMark = keys.size() == 1 && IsSame(keys[0].time, static_cast<double>(inPoint));
        if (hasSlides || isMark) kept.emplace_back(parameter, CloneNode(*parameter));
    }
    object.ChangeSpeed(speed);
    object.origin = start - object.inPoint;
    for (const auto& [parameter, before] : kept) {
        before->MapKeyTimes(static_cast<double>(inPoint - object.inPoint), 1);
        VisitParameter(*parameter, [&](auto& value) {
            using Value = std::remove_reference_t<decltype(value)>;
            static_cast<Value::Keyed&>(value) = static_cast<const Value&>(*before);
        });
    }
    const auto first = static_cast<double>(object.inPoint);  // rounded, unlike the keys
    for (MVAnimationBase* parameter : look) {
        for (const MVKey& key : parameter->KeyList()) {
            if (std::abs(key.time - first) >= 1) continue;
            parameter->RetimeKey(key, first);
            break;
        }
    }
}

// False for small images and videos, which are in front of slides.
bool IsLargePicture(const MVSourceComposition& composition, const MVObject& object) {
    const MVQuad quad = object.GetQuadAtTime(static_cast<double>(object.inPoint));
    const MVPoint diagonal = quad.corners[2] - quad.corners[0];
    return IsPicture(object) && std::hypot(diagonal.x, diagonal.y) > std::hypot(composition.GetAspect(), 1) / 2;
}

// True for images and videos that have slides of their own.
bool IsSlide(const MVSourceComposition& composition, MVObject& object) {
    const bool beginsSlide = object.GetTransform().GetPosition().FindKeyAtTime(static_cast<double>(object.inPoint));
    return beginsSlide && IsLargePicture(composition, object);
}

// `slides` are those of the other objects.
void MoveToSlide(MVSourceComposition& composition, const std::vector<MVObject*>& objects,
                 const std::vector<MVSlide>& slides, const std::vector<MVSlideRange>& groups) {
    if (objects.empty() || slides.empty()) return;
    const auto findSlide = [&](double time) {
        if (time < std::floor(slides[0].start)) return MVTimeSpan{0, slides[0].start};
        const MVSlideRange& group = groups[FindSlideAtTime(slides, time)];
        return MVTimeSpan{slides[group.first].start, slides[group.last - 1].end};
    };
    const double tolerance = GetSlideTolerance(composition);
    MVTimeSpan to = findSlide(static_cast<double>(composition.currentTime));
    const auto isSlide = [&](MVObject* object) { return IsSlide(composition, *object); };
    const bool hasSlide = std::ranges::any_of(objects, isSlide);
    for (const MVObject& other : composition.Objects()) {  // a picture that was there may have left its time empty
        if (!hasSlide || other.selected || !IsPicture(other)) continue;
        const MVTimeSpan span = GetTimeSpan(other);
        if (other.GetEnd() <= composition.currentTime) to.start = std::max(to.start, span.end);
        if (other.GetStart() > composition.currentTime) to.end = std::min(to.end, span.start);
    }
    const auto isThere = [&](const MVObject* object) {
        const MVTimeSpan span = GetTimeSpan(*object);
        return span.start < to.end - tolerance && span.end > to.start + tolerance;
    };
    if (!hasSlide && std::ranges::any_of(objects, isThere)) return;
    const double first = GetTimeSpan(**std::ranges::min_element(objects, {}, &MVObject::GetStart)).start;
    const MVTimeSpan from = findSlide(first + tolerance);
    for (MVObject* object : objects) {
        const MVTimeSpan span = GetTimeSpan(*object);
        const double start = to.start + std::min(span.start - from.start, (to.end - to.start) / 2);
        const double end = start + span.end - span.start;
        const bool isOnOne = span.end < from.end + tolerance && !IsSound(*object);
        if (isSlide(object)) {  // fills the empty slide
            SetTimeSpan(*object, RoundToInteger(to.start), RoundToInteger(to.end));
        } else {
            SetTimeSpan(*object, RoundToInteger(start), RoundToInteger(isOnOne ? std::min(end, to.end) : end));
        }
    }
}

// After a cut the source goes on. If the object ended between two frames, one more picture would be seen.
void EndOnFrame(MVObject& object, double frameRate) {
    const int64_t end = TimeOnFrame(static_cast<double>(object.GetEnd()), frameRate);
    const bool isThere = end > object.GetStart() && end <= object.origin + object.GetFullDuration();
    if (isThere) object.duration = end - object.GetStart();
}

}  // namespace

LResult AddSlide(LTaskContext& task, MVEditorSession& session) {
    Arrangement slides = KeepAll(session);
    if (!slides.before.empty()) return DuplicateSlide(task, session, slides.before.size() - 1);
    if (!session.GetComposition()) return LResult::Failed;
    slides.before = {{0, static_cast<double>(std::max<int64_t>(session.GetComposition()->duration, 1))}};
    slides.groups = {{0, 1}};
    slides.after = {{0, kFirstLength}};
    slides.hasAllKeys = true;
    return ApplyAndShow(task, session, slides, 0);
}

LResult DuplicateSlide(LTaskContext& task, MVEditorSession& session, size_t slide) {
    Arrangement slides = KeepAll(session);
    if (slide >= slides.before.size()) return LResult::Failed;
    slides.hasAllKeys = slide + 1 == slides.before.size();
    slides.copied = slides.groups[slide];
    const auto& [first, last] = slides.copied;
    const std::vector<NewSlide> copies(At(slides.after, first), At(slides.after, last));
    slides.after.insert(At(slides.after, last), copies.begin(), copies.end());
    return ApplyAndShow(task, session, slides, last);
}

LResult DeleteSlide(LTaskContext& task, MVEditorSession& session, size_t slide) {
    Arrangement slides = KeepAll(session);
    if (slide >= slides.before.size()) return LResult::Failed;
    const MVSlideRange deleted = slides.groups[slide];
    slides.after.erase(At(slides.after, deleted.first), At(slides.after, deleted.last));
    return ApplyAndShow(task, session, slides,
                        std::min(deleted.first, slides.after.empty() ? 0 : slides.after.size() - 1));
}

LResult MoveSlide(LTaskContext& task, MVEditorSession& session, size_t from, size_t to) {
    Arrangement slides = KeepAll(session);
    if (std::max(from, to) >= slides.before.size() || from == to) return LResult::Failed;
    const MVSlideRange moved = slides.groups[from], target = slides.groups[to];
    if (moved.Has(to)) return LResult::Done;
    const auto first = At(slides.after, moved.first), last = At(slides.after, moved.last);
    if (from < to) {
        std::rotate(first, last, At(slides.after, std::max(target.last, moved.last)));
    } else {
        std::rotate(At(slides.after, std::min(target.first, moved.first)), first, last);
    }
    const auto shown = std::ranges::find(slides.after, from, &NewSlide::source);
    return ApplyAndShow(task, session, slides, static_cast<size_t>(shown - slides.after.begin()));
}

LResult SetSlideLength(LTaskContext& task, MVEditorSession& session, size_t slide, double milliseconds) {
    Arrangement slides = KeepAll(session);
    if (slide >= slides.before.size() || !(milliseconds >= 1)) return LResult::Failed;
    const double longest = GetLongestSlide(*session.GetComposition(), slides, slide);
    const double length = std::min(std::round(milliseconds), longest);
    if (IsSame(slides.after[slide].length, length)) return LResult::Done;
    slides.after[slide].length = length;
    return ApplyAndShow(task, session, slides, slide);
}

void SetObjectSpeed(MVEditorSession& session, MVSerial serial, double speed) {
    constexpr char undoName[] = "Изменить скорость объекта";
    MVObject* const object = session.FindObject(serial);
    if (!object || IsNearZero(speed)) return;
    Arrangement slides = KeepAll(session);
    const MVSlideRange own = FindOwnSlides(session, *object, slides);
    if (own.Count() == 0) {
        MVEdit edit(session, undoName);
        ChangeSpeedInPlace(edit.Change(*object), speed, false);
        EndOnFrame(*object, session.GetComposition()->format.frameRate);
        return;
    }

    const double overlap = static_cast<double>(object->duration) - slides.GetSpan(*object).GetLength();
    const double length = slides.before[own.last - 1].end - slides.before[own.first].start + overlap;
    SetLength(std::span(slides.after).subspan(own.first, own.Count()),
              std::max(std::round(length * std::abs(object->speed / speed)) - overlap, 1.0));
    LPlainTaskContext task;
    (void)Apply(task, session, slides, MVEdit(session, undoName),
                [&](MVEdit& edit) { ChangeSpeedInPlace(edit.Change(*object), speed, true); });
}

void SetObjectDuration(MVEditorSession& session, MVSerial serial, int64_t duration) {
    constexpr char undoName[] = "Изменить длительность объекта";
    MVObject* const object = session.FindObject(serial);
    if (!object || duration == object->duration) return;
    // Texts and shapes may be shorter than the image on their slide.
    Arrangement slides = KeepAll(session);
    const MVSlideRange own = IsPicture(*object) ? FindOwnSlides(session, *object, slides) : MVSlideRange();
    if (own.Count() == 0) {
        MVEdit(session, undoName).Change(*object).duration = duration;
        return;
    }
    const double overlap = static_cast<double>(object->duration) - slides.GetSpan(*object).GetLength();
    SetLength(std::span(slides.after).subspan(own.first, own.Count()),
              std::max(static_cast<double>(duration) - overlap, 1.0));
    LPlainTaskContext task;
    (void)Apply(task, session, slides, MVEdit(session, undoName));
}

void DeleteObjects(MVEditorSession& session, const std::vector<MVSerial>& objects, const char* undoName) {
    Arrangement slides;
    std::vector<Orphan> orphans;
    if (session.showsStoryboard) {
        slides = KeepAll(session);
        orphans = RemoveSlidesOf(objects, *session.GetComposition(), slides);
    }
    const auto deleteThem = [&](MVEdit& edit) {
        MVSourceComposition& composition = edit.ChangeComposition();
        for (const MVSerial serial : objects) composition.DeleteObject(*composition.FindObject(serial));
        for (const auto& [serial, slideStart] : orphans) {
            MVObject& object = *composition.FindObject(serial);
            object.GetTransform().GetPosition().AddKeyAtTime(slideStart - static_cast<double>(object.origin));
        }
    };
    if (slides.after.size() == slides.before.size()) {
        MVEdit edit(session, undoName);
        return deleteThem(edit);
    }
    LPlainTaskContext task;
    (void)Apply(task, session, slides, MVEdit(session, undoName), deleteThem);
}

void PutOnSlide(const MVSourceComposition& composition, MVObject& object) {
    const std::vector<MVSlide> slides = ListSlides(composition);
    if (slides.empty()) return;
    const std::vector<MVSlideRange> groups = GroupSlides(composition, slides);
    const MVSlideRange& group = groups[FindSlideAtTime(slides, static_cast<double>(composition.currentTime))];
    const int64_t start = RoundToInteger(slides[group.first].start), end = RoundToInteger(slides[group.last - 1].end);
    SetTimeSpan(object, start, std::min(start + object.duration, end));
}

size_t PlaceOnSlides(MVProject& project, MVSourceComposition& composition,
                     std::span<const std::unique_ptr<MVObject>> added) {
    const int64_t before = composition.duration;
    const Arrangement slides = KeepAll(composition);
    const double tolerance = slides.tolerance;
    const auto lastsForAll = [&](const MVObject& object) {
        const MVTimeSpan span = slides.GetSpan(object);
        if (span.start < tolerance && span.end > static_cast<double>(before) - tolerance) return true;
        if (IsSound(object) || slides.before.empty()) return false;
        return IsOnAll(span, FindSlides(slides.before, span, tolerance), slides);
    };
    // With a single picture, nothing tells a title or a background from what belongs to the picture.
    const bool isShow = std::ranges::any_of(composition.Objects(), [&](const MVObject& object) {
        return IsLargePicture(composition, object) && !lastsForAll(object);
    });
    std::vector<MVObject*> lasting, beyondEnd;
    MVObject* shown = nullptr;
    size_t place = 0;
    for (MVObject& object : composition.Objects()) {
        if ((isShow || IsSound(object)) && lastsForAll(object)) {
            lasting.push_back(&object);
            if (!IsSound(object) && !shown) place = composition.IndexOfChild(object) + 1;
        } else if (object.GetStart() >= before) {
            beyondEnd.push_back(&object);
        } else if (!IsSound(object)) {
            shown = &object;
            if (object.GetEnd() > before) object.duration = std::max<int64_t>(before - object.GetStart(), 1);
        }
    }
    // The existing content becomes the first slide.
    if (shown && slides.before.empty()) {
        shown->GetTransform().GetPosition().AddKeyAtTime(static_cast<double>(shown->inPoint));
    }

    int64_t end = shown ? before : 0;
    for (const auto& object : added) {
        if (IsSound(*object)) {
            lasting.push_back(object.get());
            continue;
        }
        object->origin = std::exchange(end, end + object->duration) - object->inPoint;
        MVTransform& transform = object->GetTransform();
        const bool isCopy = transform.GetPosition().HasKeys();  // it has its place in the frame
        transform.GetPosition().AddKeyAtTime(static_cast<double>(object->inPoint));
        const MVRectangle bounds = object->GetBoundsAtTime(0);
        if (isCopy || bounds.empty()) continue;
        const double scale = std::min(composition.GetAspect() / bounds.width(), 1 / bounds.height());
        transform.GetScale().constant = {scale, scale};
    }
    if (end > 0) SetCompositionDuration(project, composition, end);
    for (MVObject* const object : beyondEnd) object->origin += composition.duration - before;  // it stays there
    for (MVObject* const object : lasting) {
        const MVTimeSpan span = GetTimeSpan(*object);
        const int64_t rest = IsSound(*object) ? 0 : std::max<int64_t>(before - object->GetEnd(), 0);
        SetTimeSpan(*object, object->GetStart(), composition.duration - rest);
        if (IsSound(*object)) KeepFadeOut(*object, span.end - span.start);
        for (const MVSlideLook& look : kSlideLooks) {
            MVAnimationBase* const parameter = FindLook(*object, look.id);
            if (!parameter || slides.before.empty()) continue;
            KeepFades(*parameter, object->origin, span, slides, {.from = span, .to = GetTimeSpan(*object)});
        }
    }
    return place;
}

void PlacePasted(MVEditorSession& session, MVEdit& edit) {
    MVSourceComposition& composition = edit.ChangeComposition();
    const std::vector<MVObject*> pasted = composition.GetSelectedObjects();
    std::vector<std::unique_ptr<MVObject>> taken;  // so that their keys don't make slides yet
    for (const MVObject* object : pasted) {
        taken.emplace_back(static_cast<MVObject*>(composition.TakeChild(*object).release()));
    }
    const auto isSlide = [&](const auto& object) { return IsSlide(composition, *object); };
    const std::vector<MVSlide> slides = ListSlides(composition);
    const bool isOnEmptySlide = !slides.empty() && std::ranges::none_of(composition.Objects(), [&](MVObject& object) {
        return composition.IsObjectThere(object, composition.currentTime) && isSlide(&object);
    });
    if (std::ranges::none_of(taken, isSlide) || isOnEmptySlide) {
        const std::vector<MVSlideRange> groups = GroupSlides(composition, slides);
        for (size_t i = 0; i < taken.size(); ++i) composition.InsertChild(i, std::move(taken[i]));
        return MoveToSlide(composition, pasted, slides, groups);
    }

    const size_t count = taken.size() - std::ranges::stable_partition(taken, isSlide).size();
    std::ranges::stable_sort(taken.begin(), taken.begin() + count, {}, &MVObject::GetStart);
    std::vector<int64_t> starts;
    for (const auto& object : taken) starts.push_back(object->GetStart());
    const int64_t now = composition.currentTime, end = composition.duration;
    const size_t place = PlaceOnSlides(edit.ChangeProject(), composition, std::span(taken).first(count));
    for (size_t i = count; i < taken.size(); ++i) {  // stays with the slide with which it was copied
        const auto slide = std::upper_bound(starts.begin() + 1, starts.begin() + count, starts[i]) - starts.begin() - 1;
        taken[i]->origin += taken[slide]->GetStart() - starts[slide];
    }
    for (size_t i = 0; i < taken.size(); ++i) {
        composition.InsertChild(i < count ? place : i - count, std::move(taken[i]));
    }

    Arrangement all = KeepAll(session);
    const auto isNew = [&](const MVSlide& slide) { return slide.start >= static_cast<double>(end); };
    const auto first = std::ranges::find_if(all.before, isNew) - all.before.begin();
    const size_t target = now < end ? all.groups[FindSlideAtTime(all.before, static_cast<double>(now))].first : first;
    std::rotate(At(all.after, target), At(all.after, first), all.after.end());
    LPlainTaskContext task;
    (void)Apply(task, session, all, std::move(edit));
    composition.currentTime = static_cast<int64_t>(all.GetStart(target));
}
