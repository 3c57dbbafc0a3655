#include "editor/commands/slides.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <optional>
#include <utility>

#include "editor/edit.h"
#include "model/time_math.h"
#include "project/project_items.h"

namespace {

constexpr double kFirstLength = 1000;  // in milliseconds
constexpr char kUndoName[] = "Добавить ключ анимации";

struct Look {
    MVPropertyId id;
    bool isState;  // if true, each slide has a key for it, so that changes on one slide don't affect others
};
constexpr Look kLooks[] = {
    {MVPropertyId::Position, true},     {MVPropertyId::Anchor, false},   {MVPropertyId::Scale, true},
    {MVPropertyId::Rotation, true},     {MVPropertyId::Opacity, false},  {MVPropertyId::VertexPath, true},
    {MVPropertyId::FillColor, false},   {MVPropertyId::Gradient, false}, {MVPropertyId::StrokeColor, false},
    {MVPropertyId::StrokeWidth, false},
};

MVAnimationBase* FindParameter(MVObject& object, MVPropertyId id) { return As<MVAnimationBase>(object.FindById(id)); }

// A slide of the new arrangement. `source` is the index of the existing slide that it repeats.
struct NewSlide {
    size_t source;
    double length;
};

struct Arrangement {
    std::vector<MVSlide> before;
    std::vector<NewSlide> after;
    bool hasAllKeys = false;  // adds keys even for properties without any; needed if there were no slides

    double GetBegin() const { return before.empty() ? 0 : before.front().start; }
    double GetEnd() const {
        double end = GetBegin();
        for (const NewSlide& slide : after) end += slide.length;
        return end;
    }
};

template <class T>
void Arrange(MVAnimatedValue<T>& value, const Arrangement& slides, bool isState) {
    using Key = MVAnimationKey<T>;
    const MVKeyedValue<T> old = value;
    std::vector<Key> keys;
    double time = slides.GetBegin();
    for (const Key& key : old.Keys()) {
        if (key.time < 0) keys.push_back(key);
    }
    for (const NewSlide& slide : slides.after) {
        const double from = slides.before.empty() ? 0 : slides.before[slide.source].start;
        const auto found = std::ranges::find_if(old.Keys(), [=](const Key& key) { return IsSame(key.time, from); });
        if (!old.HasKeys() && !isState && !slides.hasAllKeys) break;
        Key key;
        if (found != old.Keys().end()) {
            key = *found;
        } else {
            key.value = old.GetValueAtTime(from);
            key.flags = old.userData & MVKey::Automatic;
        }
        key.time = time;
        key.Set(MVKey::Selected, false);
        keys.push_back(std::move(key));
        time += slide.length;
    }
    // Keys after the last slide move along with it.
    const double end = slides.before.empty() ? 0 : slides.before.back().end;
    const bool keepsEnd = !slides.after.empty() && slides.after.back().source + 1 == slides.before.size();
    for (const Key& key : old.Keys()) {
        if (slides.before.empty() || key.time < end || !keepsEnd) continue;
        keys.push_back(key);
        keys.back().time += time - end;
    }

    if (keys.empty() && old.HasKeys()) value.DropKeys(slides.GetBegin());
    if (keys.empty()) return;
    value.ReplaceKeys(std::move(keys));
    for (const Key& key : value.Keys()) value.UpdateKeyHandles(key);
}

bool IsSound(const MVObject& object) { return object.Type() == MVNodeType::SoundObject; }

int64_t GetLongest(const MVObject& object) {  // the longest time that the object can be shown or played
    const bool isPlayed = object.Type() == MVNodeType::VideoObject || IsSound(object);
    return isPlayed ? std::max<int64_t>(object.GetFullDuration() - object.inPoint, 1) : kFarthestTime;
}

// When an object is visible, in composition time.
struct Span {
    int64_t start, end;
};

struct Move {
    MVSerial object;
    bool isOnOneSlide;
    std::vector<Span> spans;  // one for each copy of the object's only slide; empty if the slide is deleted
};

// Objects move with the slides on which they are visible. Objects that are visible on all slides stay in place, and so
// do sounds that play during several slides. An object that reaches into a slide by no more than a frame isn't on it.
Move PlanMove(const MVObject& object, const Arrangement& slides, double frameRate) {
    const std::vector<MVSlide>& before = slides.before;
    const auto start = static_cast<double>(object.GetStart()), end = static_cast<double>(object.GetEnd());
    const double frame = FrameLength(frameRate) + 1;  // times are rounded to milliseconds
    const auto isOn = [=](const MVSlide& slide) {
        const double shared = std::min(end, slide.end) - std::max(start, slide.start);
        return start < slide.end && end > slide.start &&
               shared >= std::min({frame, (end - start) / 2, slide.GetLength() / 2});
    };
    const auto first = std::ranges::find_if(before, isOn), last = std::find_if_not(first, before.end(), isOn);
    const auto count = static_cast<size_t>(last - first);
    const bool isBelow = IsSound(object) && count > 1;
    Move move{object.Serial(), count == 1 && before.size() > 1, {}};
    if (count == before.size() || isBelow) {
        move.spans = {{object.GetStart(), RoundToInteger(slides.GetEnd())}};
        return move;
    }
    if (count == 0) {
        move.spans = {{object.GetStart(), object.GetEnd()}};
        return move;
    }
    const double lead = std::max(start - first->start, 0.0);
    const double rest = last[-1].end - end >= frame ? last[-1].end - end : 0;
    double time = slides.GetBegin();
    for (const NewSlide& slide : slides.after) {
        const double from = std::exchange(time, time + slide.length);
        const MVSlide& source = before[slide.source];
        if (!isOn(source)) continue;
        const Span span{RoundToInteger(from + (source == *first ? lead : 0)),
                        RoundToInteger(time - (source == last[-1] ? rest : 0))};
        if (move.spans.empty() || move.isOnOneSlide) {
            move.spans.push_back(span);
        } else {
            move.spans[0] = {std::min(move.spans[0].start, span.start), std::max(move.spans[0].end, span.end)};
        }
    }
    return move;
}

void SetSpan(MVObject& object, const Span& span) {
    object.origin = span.start - object.inPoint;
    object.duration = std::clamp<int64_t>(span.end - span.start, 1, GetLongest(object));
}

void ArrangeKeys(MVObject& object, const Arrangement& slides, int64_t newOrigin) {
    for (const Look& look : kLooks) {
        MVAnimationBase* const parameter = FindParameter(object, look.id);
        if (!parameter) continue;
        parameter->MapKeyTimes(static_cast<double>(-object.origin), 1);
        VisitParameter(*parameter, [&](auto& value) { Arrange(value, slides, look.isState); });
        parameter->MapKeyTimes(static_cast<double>(newOrigin), 1);
    }
}

using ChangeFirst = std::function<void(MVEdit& edit)>;  // called before the objects are moved

LResult Apply(LTaskContext& task, MVEditorSession& session, const Arrangement& slides, const char* undoName = kUndoName,
              const ChangeFirst& changeFirst = {}) {
    MVSourceComposition* const composition = session.GetComposition();
    if (!composition || composition->GetChildren().empty()) return LResult::Failed;
    session.GetPlayback().Stop();
    std::vector<Move> moves;
    for (const MVObject& object : composition->Objects()) {
        moves.push_back(PlanMove(object, slides, composition->format.frameRate));
    }
    const MVSerial serial = composition->Serial();

    MVEdit edit(session, undoName);
    if (changeFirst) changeFirst(edit);
    const auto duration = static_cast<int64_t>(slides.GetEnd());
    if (duration > 0) SetCompositionDuration(edit.ChangeProject(), *composition, duration);
    for (const Move& move : moves) {
        if (task.ShouldStop()) return LResult::Cancelled;
        MVSourceComposition* const current = session.GetComposition();
        MVObject* const object = current && current->Serial() == serial ? current->FindObject(move.object) : nullptr;
        if (!object) continue;
        edit.Change(*object);
        if (move.spans.empty()) {
            edit.ChangeComposition().DeleteObject(*object);
            continue;
        }
        if (!move.isOnOneSlide) ArrangeKeys(*object, slides, move.spans[0].start - object->inPoint);
        for (size_t i = 1; i < move.spans.size(); ++i) {
            MVObject& copy = edit.ChangeComposition().InsertChild(current->IndexOfChild(*object), CloneNode(*object));
            copy.SetName(current->MakeUniqueObjectName(object->GetName()));
            SetSpan(copy, move.spans[i]);
        }
        if (duration > 0) SetSpan(*object, move.spans[0]);
    }
    return LResult::Done;
}

Arrangement KeepAll(const MVEditorSession& session) {
    Arrangement slides;
    if (session.GetComposition()) slides.before = ListSlides(*session.GetComposition());
    for (size_t i = 0; i < slides.before.size(); ++i) slides.after.push_back({i, slides.before[i].GetLength()});
    return slides;
}

// Returns nothing if the object is visible on several slides, or only during part of one, or if no slides are shown.
std::optional<size_t> FindSlideFilledBy(const MVEditorSession& session, const MVObject& object,
                                        const std::vector<MVSlide>& slides) {
    const auto found = std::ranges::find(slides, static_cast<double>(object.GetStart()), &MVSlide::start);
    if (!session.showsStoryboard || found == slides.end()) return std::nullopt;
    const double gap = found->end - static_cast<double>(object.GetEnd());
    const bool isFilled = gap >= 0 && gap < FrameLength(session.GetComposition()->format.frameRate);
    return isFilled ? std::optional(static_cast<size_t>(found - slides.begin())) : std::nullopt;
}

// The object keeps its start, and so do the keys at its start, which make the slide.
void ChangeSpeedInPlace(MVObject& object, double speed) {
    const int64_t start = object.GetStart();
    std::vector<MVKeyReference> first;
    for (const Look& look : kLooks) {
        MVAnimationBase* const parameter = FindParameter(object, look.id);
        if (!parameter) continue;
        for (const MVKey& key : parameter->KeyList()) {
            if (IsSame(key.time, static_cast<double>(object.inPoint))) first.push_back({parameter, key.id});
        }
    }
    object.ChangeSpeed(speed);
    object.origin = start - object.inPoint;
    for (const auto& [parameter, key] : first) {
        parameter->RetimeKey(*parameter->FindKey(key), static_cast<double>(object.inPoint));
    }
}

}  // namespace

std::vector<MVSlide> ListSlides(const MVSourceComposition& composition) {
    const auto end = static_cast<double>(composition.duration);
    std::vector<double> times;
    for (MVObject& object : composition.Objects()) {
        for (const Look& look : kLooks) {
            const MVAnimationBase* const parameter = FindParameter(object, look.id);
            if (!parameter) continue;
            for (const double keyTime : parameter->CopyKeyTimes()) {
                const double time = static_cast<double>(object.origin) + keyTime;
                if (time >= 0 && time < end) times.push_back(time);
            }
        }
    }
    std::ranges::sort(times);
    times.erase(std::unique(times.begin(), times.end(), IsSame), times.end());
    std::vector<MVSlide> slides;
    for (size_t i = 0; i < times.size(); ++i) {
        slides.push_back({times[i], i + 1 < times.size() ? times[i + 1] : end});
    }
    return slides;
}

LResult AddSlide(LTaskContext& task, MVEditorSession& session) {
    Arrangement slides = KeepAll(session);
    if (!slides.before.empty()) return DuplicateSlide(task, session, slides.before.size() - 1);
    slides.after = {{0, kFirstLength}};
    slides.hasAllKeys = true;
    return Apply(task, session, slides);
}

LResult DuplicateSlide(LTaskContext& task, MVEditorSession& session, size_t slide) {
    Arrangement slides = KeepAll(session);
    if (slide >= slides.before.size()) return LResult::Failed;
    const auto place = slides.after.begin() + static_cast<ptrdiff_t>(slide);
    slides.hasAllKeys = slide + 1 == slides.before.size();
    slides.after.insert(place + 1, NewSlide(*place));
    return Apply(task, session, slides);
}

LResult DeleteSlide(LTaskContext& task, MVEditorSession& session, size_t slide) {
    Arrangement slides = KeepAll(session);
    if (slide >= slides.before.size()) return LResult::Failed;
    slides.after.erase(slides.after.begin() + static_cast<ptrdiff_t>(slide));
    return Apply(task, session, slides);
}

LResult MoveSlide(LTaskContext& task, MVEditorSession& session, size_t from, size_t to) {
    Arrangement slides = KeepAll(session);
    if (std::max(from, to) >= slides.before.size() || from == to) return LResult::Failed;
    const NewSlide moved = slides.after[from];
    slides.after.erase(slides.after.begin() + static_cast<ptrdiff_t>(from));
    slides.after.insert(slides.after.begin() + static_cast<ptrdiff_t>(to), moved);
    return Apply(task, session, slides);
}

LResult SetSlideLength(LTaskContext& task, MVEditorSession& session, size_t slide, double milliseconds) {
    Arrangement slides = KeepAll(session);
    if (slide >= slides.before.size() || !(milliseconds >= 1)) return LResult::Failed;
    const auto length = static_cast<double>(std::min(RoundToInteger(milliseconds), kFarthestTime));
    if (IsSame(slides.after[slide].length, length)) return LResult::Done;
    slides.after[slide].length = length;
    return Apply(task, session, slides);
}

void SetObjectSpeed(MVEditorSession& session, MVSerial serial, double speed) {
    constexpr char undoName[] = "Изменить скорость объекта";
    MVObject* const object = session.FindObject(serial);
    if (!object || IsNearZero(speed)) return;
    Arrangement slides = KeepAll(session);
    const auto slide = FindSlideFilledBy(session, *object, slides.before);
    if (!slide) return ChangeSpeedInPlace(MVEdit(session, undoName).Change(*object), speed);

    double& length = slides.after[*slide].length;
    length = std::max(std::round(length * std::abs(object->speed / speed)), 1.0);
    LPlainTaskContext task;
    (void)Apply(task, session, slides, undoName,
                [&](MVEdit& edit) { ChangeSpeedInPlace(edit.Change(*object), speed); });
}

void SetObjectDuration(MVEditorSession& session, MVSerial serial, int64_t duration) {
    constexpr char undoName[] = "Изменить длительность объекта";
    MVObject* const object = session.FindObject(serial);
    if (!object || duration == object->duration) return;
    // Texts and shapes may be shorter than the image on their slide.
    const bool isMedia = object->Type() == MVNodeType::ImageObject || object->Type() == MVNodeType::VideoObject;
    Arrangement slides = KeepAll(session);
    const auto slide = isMedia ? FindSlideFilledBy(session, *object, slides.before) : std::nullopt;
    if (!slide) {
        MVEdit(session, undoName).Change(*object).duration = duration;
        return;
    }
    slides.after[*slide].length = static_cast<double>(duration);
    LPlainTaskContext task;
    (void)Apply(task, session, slides, undoName);
}

void PlaceOnSlides(MVProject& project, MVSourceComposition& composition,
                   std::span<const std::unique_ptr<MVObject>> added) {
    std::vector<MVObject*> sounds, last;  // the objects that last until the end of the composition
    MVObject* shown = nullptr;
    for (MVObject& object : composition.Objects()) {
        if (object.GetEnd() >= composition.duration) (IsSound(object) ? sounds : last).push_back(&object);
        if (!IsSound(object)) shown = &object;
    }
    // The existing content becomes the first slide.
    if (shown && ListSlides(composition).empty()) {
        shown->GetTransform().GetPosition().AddKeyAtTime(static_cast<double>(shown->inPoint));
    }

    int64_t end = shown ? composition.duration : 0;
    for (const auto& object : added) {
        if (IsSound(*object)) {
            sounds.push_back(object.get());
            continue;
        }
        for (MVObject* const before : last) SetSpan(*before, {before->GetStart(), end});
        last = {object.get()};
        object->origin = std::exchange(end, end + object->duration);
        MVTransform& transform = object->GetTransform();
        transform.GetPosition().AddKeyAtTime(0);
        const MVRectangle bounds = object->GetBoundsAtTime(0);
        if (bounds.empty()) continue;
        const double scale = std::min(composition.GetAspect() / bounds.width(), 1 / bounds.height());
        transform.GetScale().constant = {scale, scale};
    }
    if (end > 0) SetCompositionDuration(project, composition, end);
    for (MVObject* const sound : sounds) SetSpan(*sound, {sound->GetStart(), composition.duration});
}
