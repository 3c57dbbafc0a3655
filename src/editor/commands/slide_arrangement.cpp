#include "editor/commands/slide_arrangement.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <ranges>
#include <utility>

#include "model/time_math.h"
#include "project/project_items.h"

namespace {

// An object, or a copy of it, on slides that follow each other in the new arrangement.
struct Piece {
    MVTimeSpan from, to;  // what is shown of the object, and when
    std::vector<MVNewSlide> slides;
    double begin;         // of these slides, in the new arrangement
    bool isKept = false;  // true if they were together before, with the same lengths: the object needs no new keys
    double overlap = 0;   // how long it is still visible on the next slide
};

struct Move {
    MVSerial object;
    MVTimeSpan span;
    std::vector<Piece> pieces;  // empty if the slides of the object are deleted
};

// What lies beyond the end of the composition stays there, instead of covering new slides.
MVTimeSpan StayBeyondEnd(const MVTimeSpan& span, const MVSlideArrangement& slides) {
    const double way = slides.GetEnd() - slides.before.back().end;
    return {span.start + way, span.end + way};
}

// How long the object goes on after its last slide, on the new slide `next`.
double GetOverlap(const MVObject& object, const MVSlideRange& range, const MVSlideArrangement& slides, size_t next) {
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
std::vector<Piece> PlaceObject(const MVObject& object, const MVSlideArrangement& slides) {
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
    const bool isOnAll = IsOnAllSlides(span, slides);
    if (isOnAll) range = {0, before.size()};
    const bool isCopied = range.first >= copied.first && range.last <= copied.last && (!isOnAll || isOver);

    std::vector<Piece> pieces;
    double time = slides.GetBegin();
    bool goesOn = false;  // true if the object is on the slide before, too, until its end
    for (const MVNewSlide& slide : slides.after) {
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

// A sound stays with the slide at which it begins, at its full length. Music that begins with the film stays in place.
std::vector<Piece> PlaceSound(const MVObject& object, const MVMusic& music, const MVSlideArrangement& slides) {
    const double tolerance = slides.tolerance;
    const std::vector<MVSlide>& before = slides.before;
    const MVTimeSpan span = GetTimeSpan(object);
    const double length = span.end - span.start, end = before.back().end, musicStart = music.GetStart();
    const Piece all{span, musicStart < end ? span : StayBeyondEnd(span, slides), slides.after, slides.GetBegin(),
                    before.size() > 1};
    const auto next = std::ranges::upper_bound(before, musicStart + tolerance, {}, &MVSlide::start);
    if (musicStart >= end) return {all};

    const bool isEarly = next == before.begin();
    const auto home = isEarly ? 0 : static_cast<size_t>(next - before.begin()) - 1;
    const bool isShort = !isEarly && music.isWords;
    const auto place = [&](double newStart) {
        Piece piece = all;
        const double start = newStart + span.start - musicStart;
        const bool isLast = &object == music.last && !isShort && start < slides.GetEnd();
        const bool endsWithShow =
            isLast && (span.end > end - tolerance || (home == 0 && start + length > slides.GetEnd()));
        piece.to = {start, endsWithShow ? slides.GetEnd() : start + length};
        return piece;
    };
    if (home == 0 && !isShort) return {place(musicStart)};
    std::vector<Piece> pieces;
    double time = slides.GetBegin();
    for (const MVNewSlide& slide : slides.after) {
        const double begin = std::exchange(time, time + slide.length);
        if (slide.source != home || (!isShort && !pieces.empty())) continue;
        const double lead = std::max(musicStart - before[home].start, 0.0);
        Piece& piece = pieces.emplace_back(place(begin + lead * slide.length / before[home].GetLength()));
        piece.slides = {slide};
        piece.begin = begin;
    }
    if (pieces.empty() && !isShort) pieces.push_back(place(before[home].start));  // it begins with the next slide
    return pieces;
}

template <class T>
void Arrange(MVAnimatedValue<T>& value, const MVSlideArrangement& slides, const Piece& piece, bool isNeeded) {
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
    for (const MVNewSlide& slide : piece.slides) {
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
bool KeepFades(MVAnimationBase& look, int64_t origin, const MVTimeSpan& span, const MVSlideArrangement& slides,
               const MVTimeSpan& from, const MVTimeSpan& to) {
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
    if (firstEnd > lastStart || !isWithinPicture || in + out > to.end - to.start) return false;
    for (MVKey& key : look.KeyList()) {
        const bool isIn = static_cast<double>(origin) + key.time < firstEnd;
        key.time += isIn ? from.start - span.start : from.start - to.start + to.end - span.end;
    }
    return true;
}

// Letters, masks and effects don't make slides, but may change from one slide to the next, or in the middle of one.
template <class T>
void ArrangeOther(MVAnimatedValue<T>& value, const MVSlideArrangement& slides, const Piece& piece) {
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
    for (const MVNewSlide& slide : piece.slides) {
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
void Place(MVObject& object, const MVTimeSpan& span, const MVSlideArrangement& slides, const Piece& piece) {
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
    const bool hasOnePose = !IsPicture(object) && piece.slides.size() == 1 && slides.after.size() > 1;
    const bool isMusic = IsSound(object) && piece.slides.size() > 1;  // it belongs to none of the slides
    std::vector<MVAnimationBase*> others = CollectParameters(object);
    for (const MVSlideLook& look : kSlideLooks) {
        MVAnimationBase* const parameter = FindLook(object, look.id);
        if (!parameter || isMusic) continue;
        std::erase(others, parameter);
        if (!slides.KeepsOrder() && KeepFades(*parameter, object.origin, span, slides, piece.from, piece.to)) continue;
        const bool isNeeded = !isTitle && !hasOnePose && (look.isState || slides.hasAllKeys);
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

}  // namespace

double MVSlideArrangement::GetStart(size_t slide) const {
    double time = GetBegin();
    for (size_t i = 0; i < slide; ++i) time += after[i].length;
    return time;
}

double MVSlideArrangement::GetOverlap(size_t slide) const {
    if (slide >= after.size()) return 0;
    const auto found = std::ranges::find_if(overlaps, [&](const MVOverlap& overlap) {
        return overlap.inFront && std::abs(overlap.start - before[after[slide].source].start) < 1;
    });
    if (found == overlaps.end()) return 0;
    // If the new one fades in for a longer time than before, the old one is needed behind it until then.
    const MVSlide& source = before[after[slide].source];
    const bool isOnWhole = found->end > source.end - tolerance;
    return found->end - found->start + (isOnWhole ? after[slide].length - source.GetLength() : 0);
}

double MVSlideArrangement::GetPictureLength(size_t slide) const {
    double length = 0;
    for (const MVNewSlide& each : after) {
        if (groups[after[slide].source].Has(each.source)) length += each.length;
    }
    return length;
}

bool MVSlideArrangement::KeepsOrder() const {
    return std::ranges::is_sorted(after, std::ranges::less_equal(), &MVNewSlide::source) &&
           after.size() == before.size();
}

MVSlideArrangement KeepSlides(const MVSourceComposition& composition) {
    MVSlideArrangement slides;
    slides.before = ListSlides(composition);
    slides.groups = GroupSlides(composition, slides.before);
    slides.overlaps = ListOverlaps(composition, slides.before);
    slides.tolerance = GetSlideTolerance(composition);
    for (size_t i = 0; i < slides.before.size(); ++i) slides.after.push_back({i, slides.before[i].GetLength()});
    slides.isSlideShow = std::ranges::any_of(composition.Objects(), [&](const MVObject& object) {
        const MVSlideRange own = FindFilledSlides(slides.before, slides.GetSpan(object), slides.tolerance);
        return IsPicture(object) && own.Count() > 0 && own.Count() < slides.before.size();
    });
    for (const MVObject& object : composition.Objects()) {
        if (object.GetStart() <= 0) AddFade(object, slides);  // the photo that it covered may be gone
        if (IsSound(object)) slides.sounds.push_back(&object);
    }
    std::ranges::stable_sort(slides.sounds, {}, &MVObject::GetStart);
    return slides;
}

void AddFade(const MVObject& photo, MVSlideArrangement& slides) {
    const MVNumberParameter& opacity = photo.GetTransform().GetOpacity();
    const auto first = static_cast<double>(photo.inPoint), start = static_cast<double>(photo.GetStart());
    const auto isThere = [&](const MVOverlap& overlap) { return std::abs(overlap.start - start) < 1; };
    const bool isUsual = std::ranges::any_of(slides.overlaps, &MVOverlap::inFront);
    if (!IsPicture(photo) || !isUsual || std::ranges::any_of(slides.overlaps, isThere)) return;
    const auto end = std::ranges::upper_bound(opacity.Keys(), first, {}, &MVKey::time);
    if (opacity.GetValueAtTime(first) > 0 || end == opacity.Keys().end()) return;
    slides.overlaps.push_back({start, start + end->time - first, photo.Serial()});
}

LResult ArrangeSlides(LTaskContext& task, MVEditorSession& session, const MVSlideArrangement& slides, MVEdit&& edit,
                      const MVChangeFirst& changeFirst) {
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
            move.pieces =
                IsSound(object) ? PlaceSound(object, FindMusic(object, slides), slides) : PlaceObject(object, slides);
        }
    }

    if (changeFirst) changeFirst(edit);
    const int64_t duration = RoundToInteger(slides.GetEnd());
    if (duration > 0) SetCompositionDuration(edit.ChangeProject(), *composition, duration);
    Parts parts;
    for (const Move& move : moves) {
        MVObject* const object = composition->FindObject(move.object);
        if (!object) continue;
        edit.Change(*object);
        if (move.pieces.empty()) {
            // A title that was attached to it keeps the place that it has on the other slides.
            const bool isFirst = move.span.start < slides.GetBegin() + slides.tolerance;
            const int64_t now =
                std::exchange(composition->currentTime, isFirst ? object->GetEnd() : object->GetStart());
            edit.ChangeComposition().DeleteObject(*object);
            composition->currentTime = now;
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

int64_t GetLongestDuration(const MVObject& object) {
    const bool isPlayed = object.Type() == MVNodeType::VideoObject || IsSound(object);
    const int64_t rest = object.GetFullDuration() - object.inPoint;
    return isPlayed ? std::max({rest, object.duration, int64_t{1}}) : kFarthestTime;
}

void SetTimeSpan(MVObject& object, int64_t start, int64_t end) {
    object.origin = start - object.inPoint;
    object.duration = std::clamp<int64_t>(end - start, 1, GetLongestDuration(object));
}

void SetDurationOfPictures(MVProject& project, MVSourceComposition& composition, int64_t duration) {
    std::vector<std::pair<MVObject*, int64_t>> sounds;
    for (MVObject& object : composition.Objects()) {
        if (IsSound(object)) sounds.emplace_back(&object, object.duration);
    }
    SetCompositionDuration(project, composition, duration);
    for (const auto& [sound, length] : sounds) sound->duration = length;
}

bool IsOnAllSlides(const MVTimeSpan& span, const MVSlideArrangement& slides) {
    const std::vector<MVSlideRange>& groups = slides.groups;
    if (groups.size() == 1) return 2 * span.GetLength() > slides.before.back().end - slides.before.front().start;
    const auto getMiddle = [&](const MVSlideRange& group) {
        return (slides.before[group.first].start + slides.before[group.last - 1].end) / 2;
    };
    return span.start < getMiddle(groups.front()) && span.end > getMiddle(groups.back());
}

namespace {

// Words may last longer than their picture, but not through the next one.
bool AreWords(const MVTimeSpan& sound, const MVSlideArrangement& slides) {
    const std::vector<MVSlide>& before = slides.before;
    const size_t home = FindSlideAtTime(before, sound.start + slides.tolerance);
    const MVSlideRange& picture = slides.groups[home];
    const double end = before.back().end;
    if (home == 0 && sound.end > end - slides.tolerance) return false;
    const bool isLast = picture.last == before.size();
    if (isLast || before[picture.last - 1].end - sound.start >= 0.75 * (sound.end - sound.start)) return true;
    // With only two pictures, what begins with the film may be music.
    const MVSlideRange& next = slides.groups[picture.last];
    const bool mayBeWords = home > 0 || next.last < before.size();
    return mayBeWords && sound.end < before[next.last - 1].end - slides.tolerance;
}

}  // namespace

MVMusic FindMusic(const MVObject& sound, const MVSlideArrangement& slides) {
    constexpr int64_t kLongestPause = 1000;  // in milliseconds, between two songs
    if (slides.before.empty()) return {&sound, &sound, false};
    const double end = slides.before.back().end - slides.tolerance;
    const auto isLong = [&](const MVObject& object) {
        const MVTimeSpan span = GetTimeSpan(object);
        const bool isMostlyUnheard = 2 * (end - span.start) < span.GetLength();
        const bool isCutOff = object.duration < GetLongestDuration(object);
        const auto waitsForIt = [&](const MVObject* next) { return next->GetStart() == object.GetEnd(); };
        const bool goesOn = isMostlyUnheard || isCutOff || std::ranges::any_of(slides.sounds, waitsForIt);
        return (span.end > end && goesOn) || !AreWords(span, slides);
    };
    const auto getPath = [](const MVObject& object) { return static_cast<MVAudioSource*>(object.GetSource())->path; };
    const auto follows = [&](const MVObject& next, const MVObject& last) {
        const bool isCut =
            next.origin == last.origin && next.GetStart() >= last.GetEnd() && getPath(next) == getPath(last);
        if (isCut) return isLong(next) || isLong(last);
        const bool isThen = next.GetStart() > last.GetStart() + last.duration / 2 &&
                            next.GetStart() <= last.GetEnd() + kLongestPause &&
                            static_cast<double>(next.GetEnd()) > std::min(static_cast<double>(last.GetEnd()), end);
        return isThen && isLong(next) && isLong(last);
    };
    MVMusic music{&sound, &sound, AreWords(GetTimeSpan(sound), slides)};
    for (const MVObject* next : slides.sounds) {
        if (follows(*next, *music.last)) music.last = next;
    }
    for (const MVObject* last : std::views::reverse(slides.sounds)) {
        if (follows(*music.first, *last)) music.first = last;
    }
    music.isWords &= music.first == music.last;
    return music;
}

void LastUntil(MVObject& object, int64_t end, const MVSlideArrangement& slides) {
    const MVTimeSpan span = GetTimeSpan(object);
    SetTimeSpan(object, object.GetStart(), end);
    if (IsSound(object)) KeepFadeOut(object, span.GetLength());
    for (const MVSlideLook& look : kSlideLooks) {
        MVAnimationBase* const parameter = FindLook(object, look.id);
        if (!parameter || slides.before.empty()) continue;
        KeepFades(*parameter, object.origin, span, slides, span, GetTimeSpan(object));
    }
}
