/*
 * Turns a composition into a scene that a web page can show. Converter walks the objects of the
 * composition and of those nested in it, and decides for each whether the page draws it or whether
 * it is rendered to a picture or video. Time spans that no page can reproduce are collected first
 * and become full-screen videos on top. A View carries the time offset, visible span and scale
 * down through the nesting. Objects are changed only as clones, so the project stays as it is, but
 * the scene keeps pointers to its compositions.
 */
#include "export/html5/convert.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <set>

#include "corelib/text/format.h"
#include "corelib/text/strings.h"
#include "effects/records/effect_types.h"
#include "model/reversed_keys.h"
#include "model/shape_object.h"
#include "model/source_object.h"
#include "model/text_object.h"
#include "model/time_math.h"
#include "render/object_effects.h"

namespace {

constexpr double kFullFeather = 2048;  // pixels at a pixel scale of 1
// Baselines are measured in hundredths of the object's unit, and this factor converts them.
constexpr double kTextUnit = 0.01;
constexpr size_t kMostCompositions = 1000;  // the number may double with each level of a damaged project
constexpr char kUsualFont[] = "Arial";

// EqualNoCase does the comparison, so a font called "Arial" or "ARIAL" matches the entry "arial".
constexpr const char* kWebSafeFonts[] = {
    "arial",     "arial black", "comic sans ms", "courier",         "courier new",  "georgia",
    "helvetica", "impact",      "palatino",      "times new roman", "trebuchet ms", "verdana",
};

bool IsWebSafe(const std::string& font) {
    return std::ranges::any_of(kWebSafeFonts, [&](const char* safe) { return EqualNoCase(font, safe); });
}

// Families such as "Inter Black" have only one weight.
bool IsHeavy(const std::string& family) {
    const std::string name = MakeLowerCase(family);
    return name.ends_with("bold") || name.ends_with("black") || name.ends_with("heavy");
}

// Returns the text for the usual font. Letters from a heavy family become bold.
MVString ReplaceFonts(const MVString& string, LFontDescription font) {
    MVString result;
    const auto setBold = [&] { result.AddCommand(LTextFormat::Bold, font.bold || IsHeavy(font.face)); };
    // The first letters may have no command before them, so the weight of the initial font has to
    // be written out.
    setBold();
    for (LTextFormatIterator at(string, 0, string.GetText().size()); at.InRange(); at.Advance()) {
        while (const LTextFormatCommand* const command = at.Next()) {
            const auto [position, format, value] = *command;
            if (format == LTextFormat::Font) font.face = string.GetFontName(static_cast<size_t>(value));
            if (format == LTextFormat::Bold) font.bold = value;
            if (format == LTextFormat::Font || format == LTextFormat::Bold) {
                // Either command can change the weight: switching bold off inside a heavy family
                // must still leave the letters bold.
                setBold();
            } else {
                result.AddCommand(format, value);
            }
        }
        result.AppendText(at.Character());
    }
    return result;
}

// The first baseline stays where it is, and the anchor at the same part of the text's width.
void UseUsualFont(MVObjectText& text) {
    const MVRectangle before = text.GetExtent();
    const double baseline = GetFirstBaseline(text.GetText().GetValueAtTime(0), text.font);
    text.GetText().constant = ReplaceFonts(text.GetText().constant, text.font);
    for (auto& key : text.GetText().Keys()) key.value = ReplaceFonts(key.value, text.font);
    // This has to follow both replacements, since ReplaceFonts reads the old family to find out
    // whether the letters were heavy.
    text.font.face = kUsualFont;
    const MVRectangle after = text.GetExtent();
    const double anchor = text.GetTransform().GetAnchor().GetValueAtTime(0).x;
    const double part = before.width() > 0 ? (anchor - before.left) / before.width() : 0;
    const double lower = GetFirstBaseline(text.GetText().GetValueAtTime(0), text.font) - baseline;
    text.OffsetAnchorAndMasks({after.left + part * after.width() - anchor, kTextUnit * lower});
}

// The page can apply these three effects itself, even while their values change. Other effects on
// pictures have to be part of a rendered file, or they are rejected.
bool IsDrawnByPage(const MVEffect& effect) {
    return effect.effectId == EffectBlackWhite || effect.effectId == EffectSepia || effect.effectId == EffectNegative;
}

// True if pages can't apply the effect.
bool NeedsRendering(const MVEffect& effect) {
    return effect.enabled && !IsDrawnByPage(effect) && !IsAudioEffectId(effect.effectId);
}

// The index of the first effect that changes over time although the page applies it.
size_t FindLiveEffect(const MVEffectList& effects) {
    const auto list = effects.Effects();
    const auto isLive = [](const MVEffect& effect) {
        return effect.enabled && IsDrawnByPage(effect) && HasKeysBelow(effect);
    };
    return static_cast<size_t>(std::ranges::find_if(list, isLive) - list.begin());
}

// True if the page would apply a live effect to an image that already has later ones.
bool ChangesOrder(const MVEffectList& effects) {
    return std::ranges::any_of(effects.Effects() | std::views::drop(FindLiveEffect(effects)), NeedsRendering);
}

template <class Test>
void RemoveEffects(MVEffectList& effects, Test test) {
    // Counts down, because taking out a child moves those behind it, which have been tested
    // already.
    for (size_t i = effects.GetChildren().size(); i-- > 0;) {
        const MVEffect& effect = effects.Effects()[static_cast<ptrdiff_t>(i)];
        if (test(effect)) effects.TakeChild(effect);
    }
}

// Resets the object's transform and parent, except for its opacity.
void RemoveTransform(MVObject& object) {
    MVTransform& transform = object.GetTransform();
    const MVKeyedValue<double> opacity = transform.GetOpacity();
    transform.LinkParent(nullptr);
    transform.CopyChildren(MVTransform(), MVCopy::New);
    // The cast assigns just the value and its keys, and leaves the rest of the parameter alone.
    static_cast<MVKeyedValue<double>&>(transform.GetOpacity()) = opacity;
}

// True if the object's own content changes over time, not only its transform, opacity, masks and effects.
bool IsContentAnimated(const MVObject& object) {
    if (object.Type() == MVNodeType::VideoObject) return true;
    const auto copy = CloneNode(object, MVCopy::Exact);
    RemoveTransform(*copy);
    copy->GetMasks().RemoveChildren();
    copy->GetEffects().RemoveChildren();
    return !LooksAlwaysTheSame(*copy);
}

// True if an object that has to be rendered needs a video instead of an image.
bool NeedsVideoForHtml5(const MVObject& object) {
    return IsContentAnimated(object) || std::ranges::any_of(object.GetEffects().Effects(), [](const MVEffect& effect) {
               return NeedsRendering(effect) &&
                      (HasKeysBelow(effect) || HasEffectTrait(effect.effectId, MVEffectType::ChangesByItself));
           });
}

// Calls the action for the object's transform and for those above it, with their own times at the object's time.
template <class Action>
void ForEachTransform(const MVObject& object, double time, Action action) {
    for (const MVTransform* t = &object.GetTransform(); t; t = t->GetParentTransform()) {
        // The action comes before the step upwards, because the transform itself converts the time
        // to that of its parent. Called with a time of 0, an action receives the reading of each
        // transform's clock when the object's clock is at 0, and can subtract it from key times.
        action(*t, time);
        time = t->GetParentTime(time);
    }
}

// True if the object is turned, mirrored or distorted at any time.
bool IsTurned(const MVObject& object) {
    constexpr double kUnevenness = 0.01;
    const auto isEven = [](MVPoint scale) { return scale.x > 0 && std::abs(scale.y / scale.x - 1) < kUnevenness; };
    bool isTurned = false;
    ForEachTransform(object, 0, [&](const MVTransform& transform, double) {
        const MVNumberParameter& rotation = transform.GetRotation();
        const MVPointParameter& scale = transform.GetScale();
        isTurned |= rotation.HasKeys() || !IsNearZero(rotation.constant);
        isTurned |= !(scale.HasKeys() ? std::ranges::all_of(scale.Keys(), isEven, &MVPointParameter::Key::value)
                                      : isEven(scale.constant));
    });
    return isTurned;
}

// Snow falls down the canvas, however its object is turned.
bool DependsOnPlace(const MVObject& object, const MVEffect& effect) {
    // These effects depend on the place only while the object is turned. Effects with the trait do
    // so in any case.
    const bool isFalling =
        effect.effectId == EffectBalloons || effect.effectId == EffectSnowflakes || effect.effectId == EffectSnow;
    return effect.enabled &&
           (HasEffectTrait(effect.effectId, MVEffectType::DependsOnPlace) || (isFalling && IsTurned(object)));
}

// True if the whole canvas has to be rendered with the object: it blends with what is behind it,
// or has an effect that depends on its place while the effect or the transform is animated. If
// both stand still, ShowFile can render the object at its place instead.
bool NeedsFullScreenForHtml5(const MVObject& object) {
    return object.blendMode != 0 || std::ranges::any_of(object.GetEffects().Effects(), [&](const MVEffect& effect) {
               return DependsOnPlace(object, effect) && (HasKeysBelow(effect) || object.GetTransform().IsAnimated());
           });
}

// Slides set equal keys, which would keep an object from being saved as a picture.
void DropKeysAtRest(MVObject& object) {
    for (MVAnimationBase* const parameter : CollectParameters(object)) {
        VisitParameter(*parameter, [](auto& value) {
            const auto keys = value.Keys();
            // The key has to be taken by reference, since its address tells which one is last and
            // where the next one is.
            const auto rests = [&](const auto& key) {
                const double next = &key == &keys.back() ? key.time : (&key)[1].time;
                return key.value == keys.front().value && value.GetValueAtTime((key.time + next) / 2) == key.value;
            };
            if (keys.size() > 1 && std::ranges::all_of(keys, rests)) value.DropKeys(keys.front().time);
        });
    }
}

// Returns a copy of the object's composition with times adapted to the object's speed, or null if the speed is normal.
std::unique_ptr<MVSourceComposition> CloneAtSpeed(const MVObjectComposition& object) {
    if (IsSame(object.speed, 1)) return nullptr;
    auto scaled = CloneNode(*object.GetSource(), MVCopy::Exact);
    scaled->ScaleSpeed(object.speed);
    scaled->duration = object.GetFullDuration();
    const double shown = FrameLength(static_cast<const MVSourceComposition*>(object.Parent())->format.frameRate);
    const double own = FrameLength(scaled->format.frameRate) / std::abs(object.speed);
    for (MVObject& inner : scaled->Objects()) {
        // Played backwards, the keys are moved by one frame, the shorter one of the two
        // compositions. With equal frame rates and a speed of -2, a frame of the inner composition
        // takes half as long, so its length counts.
        if (object.speed < 0) LeadKeys(inner, std::min(shown, own));
    }
    return scaled;
}

// Clips may end within a frame, but the next ones begin with a frame. Browsers draw at any time, also between them.
int64_t GetShownEnd(const MVObject& object) {
    const auto& composition = *static_cast<const MVSourceComposition*>(object.Parent());
    const double frameRate = composition.format.frameRate;
    // Ends are exclusive, so the last moment of the object is one before its end.
    const int64_t end = object.GetEnd(), frame = FrameSeenAt(end - 1, frameRate);
    if (composition.IsObjectVisible(object) && composition.IsObjectThere(object, end - 1) &&
        std::ranges::count(composition.GetVisibleObjectsAt(end - 1), &object) == 0) {
        return TimeOfFrame(frame, frameRate);  // the next one is seen instead
    }
    const int64_t next = TimeOfFrame(frame + 1, frameRate);
    // The last frame of the composition is filled too if the object ends shortly before the
    // composition does.
    const bool isLast = end < composition.duration && composition.duration <= next;
    const bool isCut = isLast || std::ranges::any_of(composition.Objects(), [=](const MVObject& other) {
                           return end < other.GetStart() && other.GetStart() <= next;
                       });
    return isCut ? next : end;
}

// In the object's time: at which picture it stands still. None if it isn't paused.
std::optional<int64_t> FindStill(const MVObject& object) {
    const bool isPaused = object.stillFrom > 0 && object.stillFrom < object.inPoint + object.duration;
    return isPaused ? std::optional(object.stillFrom - 1) : std::nullopt;
}

// The exported composition, or a nested composition together with the object that shows it.
struct View {
    int64_t offset = 0;          // added to its times to get times of the exported composition
    int64_t start = 0, end = 0;  // the visible time span, in the exported composition's time
    double pixelsPerUnit = 1;
    MVMatrix toPage;        // converts its units to pixels of the page, at rest
    bool isSilent = false;  // its sound is exported with the object that shows it
    MVHtml5Composition* target = nullptr;
    int64_t still = kFarthestTime;  // if it is paused, the time of the exported composition at which it stands still

    // Returns when the object is seen, cut to the visible span. The result may be empty, which
    // callers test with start >= end. With a span from 0 to 5000 and a pause at 2000, an object
    // from 1000 to 3000 is seen until 5000, because it is in the picture that stays. One that
    // starts at 2500 never appears.
    MVHtml5Interval Show(const MVObject& object) const {
        const MVHtml5Interval own{offset + object.GetStart(), offset + GetShownEnd(object)};
        if (own.start > still) return {};
        return {std::max(start, own.start), own.end > still ? end : std::min(end, own.end)};
    }
    // `seen` is when the nested composition is shown.
    View Enter(const MVObject& nested, const MVHtml5Interval& seen) const {
        // Everything not set here is inherited, including an outer pause. The scale, the matrix
        // and the silence still have to be adapted by ShowComposition, and the target by
        // ConvertComposition.
        View inner = *this;
        inner.offset += nested.origin;
        inner.start = seen.start;
        inner.end = seen.end;
        const std::optional<int64_t> ownStill = FindStill(nested);
        // The earlier pause wins, since a composition that stands still also stops what is inside.
        if (ownStill) inner.still = std::min(still, inner.offset + *ownStill);
        return inner;
    }
};

void CollectIntervalsWithin(const MVSourceComposition& composition, const View& view,
                            std::vector<MVHtml5Interval>& intervals, size_t& compositions) {
    // The counter is shared by the whole recursion, so it limits the total number of visits and
    // not the depth.
    if (++compositions > kMostCompositions) return;
    for (const MVObject* object : composition.GetVisibleObjects()) {
        const MVHtml5Interval seen = view.Show(*object);
        if (seen.start >= seen.end) continue;
        if (NeedsFullScreenForHtml5(*object)) {
            // Nested objects needn't be searched then, because the whole span is rendered anyway.
            intervals.push_back(seen);
        } else if (const auto* const nested = As<MVObjectComposition>(object); nested && nested->GetSource()) {
            const auto scaled = CloneAtSpeed(*nested);
            CollectIntervalsWithin(scaled ? *scaled : *nested->GetSource(), view.Enter(*object, seen), intervals,
                                   compositions);
        }
    }
}

// The largest scale of the object in its composition, at any time.
double GetLargestScale(const MVObject& object) {
    std::vector<double> times = {0};
    ForEachTransform(object, 0, [&](const MVTransform& transform, double start) {
        // Converts the key to the object's time. If the parent's clock shows 500 when the object's
        // shows 0, a key at 700 is reached at 200.
        for (const double time : transform.GetScale().CopyKeyTimes()) times.push_back(time - start);
    });
    double largest = 0;
    for (const double time : times) {
        MVPoint scale = {1, 1};
        ForEachTransform(object, time, [&](const MVTransform& transform, double now) {
            const MVPoint own = transform.GetScale().GetValueAtTime(now);
            scale = {scale.x * own.x, scale.y * own.y};
        });
        largest = std::max({largest, std::abs(scale.x), std::abs(scale.y)});
    }
    return largest;
}

// The times of all keys that move, scale or turn the object.
std::vector<double> ListTransformTimes(const MVObject& object) {
    std::vector<double> times;
    ForEachTransform(object, 0, [&](const MVTransform& transform, double start) {
        // Opacity is left out, as it doesn't affect the place.
        for (const MVAnimationBase* const value : std::initializer_list<const MVAnimationBase*>{
                 &transform.GetAnchor(), &transform.GetPosition(), &transform.GetScale(), &transform.GetRotation()}) {
            for (const double time : value->CopyKeyTimes()) times.push_back(time - start);
        }
    });
    return times;
}

// Leads from the object's units to the page while it rests longest. What never does so counts as in its middle.
MVMatrix FindPlaceAtRest(const MVObject& object, const View& view, const MVHtml5Interval& seen) {
    const auto toOwnTime = [&](int64_t time) { return static_cast<double>(time - view.offset - object.origin); };
    const double start = toOwnTime(seen.start), end = toOwnTime(seen.end);
    const auto at = [&](double time) { return object.GetTransform().GetWorldMatrix(time); };
    std::vector<double> times = ListTransformTimes(object);
    // Keys outside the visible span end up on its borders, where they make pieces of length 0 that
    // are never chosen.
    for (double& time : times) time = std::clamp(time, start, end);
    times.insert(times.end(), {start, end});
    std::ranges::sort(times);
    MVMatrix place = at((start + end) / 2);
    double longest = 0;
    for (size_t i = 1; i < times.size(); ++i) {
        const double length = times[i] - times[i - 1];
        if (length <= longest || at(times[i - 1]) != at(times[i])) continue;
        longest = length;
        place = at(times[i]);
    }
    // The object's matrix comes first and the way to the page second.
    return place * view.toPage;
}

// The times of keys on which the size of a mask's feather depends, and some between them, since values may be eased.
std::vector<double> ListSizeTimes(const MVObject& object, const MVAnimationBase& parameter) {
    std::vector<double> times = ListTransformTimes(object);
    const auto add = [&](const MVAnimationBase& other) {
        for (const double time : other.CopyKeyTimes()) times.push_back(time);
    };
    add(parameter);
    if (const auto* const shape = As<MVObjectShape>(&object)) {
        // The path and the stroke width change the bounds of a shape, and the feather is relative
        // to those.
        add(shape->GetVertexPath());
        add(shape->GetStrokeWidth());
    }
    AddTimesBetween(times);
    return times;
}

// Converts feather and expansion, which are relative to the object's size, to pixels of the canvas.
void ConvertMaskFeathersToPixels(MVObject& object, double pixelsPerUnit) {
    const MVTransform& transform = object.GetTransform();
    for (MVMask& mask : object.GetMasks().Masks()) {
        const auto convert = [&](MVNumberParameter& parameter, auto toPixels) {
            const auto at = [&](double time) {
                const MVMatrix matrix =
                    transform.GetWorldMatrix(time) * MVMatrix{.a = pixelsPerUnit, .d = pixelsPerUnit};
                const double most = parameter.range.maximum > 0 ? parameter.range.maximum : 100;
                return toPixels(parameter.GetValueAtTime(time) / most * kFullFeather *
                                GetEffectView(GetEffectBounds(object, time), matrix).pixelScale);
            };
            MVKeyedValue<double> pixels(at(0));
            // Even a constant value needs keys, since its size in pixels changes when the object
            // is scaled. Zero stays zero at any size.
            if (parameter.HasKeys() || !IsNearZero(parameter.constant)) {
                for (const double time : ListSizeTimes(object, parameter)) pixels.SetKeyAtTime(at(time), time);
            }
            // Assigned at the end, because `at` reads the old values of the same parameter until
            // then.
            static_cast<MVKeyedValue<double>&>(parameter) = pixels;
        };
        // The formula gives 1 for a sigma of 0, so that case is separate, and a mask without
        // feather keeps its sharp edge. A sigma of 2 becomes about 4.12.
        convert(mask.GetFeather(), [](double sigma) { return sigma > 0 ? std::sqrt(4 * sigma * sigma + 1) : 0.0; });
        convert(mask.GetExpansion(), [](double pixels) { return pixels; });
    }
}

// Good for one conversion, because Convert moves the scene out. Views and parents_ hold pointers
// to converted compositions while more are added, so scene_.compositions must not move its
// elements when it grows. The settings are held by reference and have to outlive the converter.
class Converter {
public:
    explicit Converter(const MVHtml5ExportSettings& settings) : settings_(settings) {}

    MVHtml5Scene Convert(const MVSourceComposition& composition);

private:
    int ConvertComposition(const MVSourceComposition& composition, View view);
    void ConvertObject(const MVObject& object, const View& view, const MVHtml5Interval& seen, bool isAudible);
    MVHtml5Object::File ChooseFile(const MVObject& object) const;
    bool NeedsRasterForHtml5(const MVObject& object) const;
    bool IsUnsafeWebFont(const MVObjectText& text) const;
    void RejectEffects(MVObject& object);
    void DrawByPage(MVObject& object);
    void ShowComposition(MVHtml5Object& result, const MVObjectComposition& object, const View& view,
                         const MVHtml5Interval& seen);
    void ShowFile(MVHtml5Object& result, const View& view, const MVHtml5Interval& seen) const;

    void AddSound(const MVObject& object, const View& view, const MVHtml5Interval& heard);
    void AddFullScreenVideos(MVHtml5Composition& target);
    int FindOrAddParent(const MVTransform& child, int64_t origin, MVHtml5Composition& target);

    // The first id is above that of any object before it, which leaves 0 free to mean "no parent".
    MVHtml5Object MakeObject(MVNodeType type) { return {.id = ++scene_.lastId, .type = type}; }
    // Needs the exported composition at index 0, so it can be called only after ConvertComposition
    // has added it.
    int64_t FindFrame(int64_t time) const {  // the start of the exported composition's frame
        const double frameRate = scene_.compositions[0].source->format.frameRate;
        return TimeOfFrame(FrameSeenAt(time, frameRate), frameRate);
    }
    // Keyed by serial number and not by address, since clones are passed too. The same object can
    // still be reported with different messages.
    void Report(const MVObject& object, const std::string& message, bool isSkipped = false) {
        // Objects are converted each time that their composition is shown, but reported only once.
        if (!reported_.emplace(object.Serial(), message).second) return;
        scene_.problems.push_back({object.GetName(), object.Type(), isSkipped, message});
    }

    const MVHtml5ExportSettings& settings_;
    MVHtml5Scene scene_;
    std::set<std::pair<MVSerial, std::string>> reported_;
    // Sorted and merged, in the time of the exported composition. It stays empty if no videos are
    // saved, and then nothing counts as covered.
    std::vector<MVHtml5Interval> fullScreen_;
    // The time is part of the key because children with different origins may need the same parent
    // at different times.
    std::map<std::tuple<const MVHtml5Composition*, const MVTransform*, int64_t>, int> parents_;  // the ids of parents
};

MVHtml5Scene Converter::Convert(const MVSourceComposition& composition) {
    // Has to come first, since ConvertComposition leaves out objects that these spans cover.
    if (settings_.saveVideo) fullScreen_ = CollectFullScreenIntervals(composition);
    // The composition is one unit high and as wide as its aspect, and has to fit into the canvas.
    // With an aspect of 16:9, a canvas of 1920 x 1080 gives 1080 pixels per unit, and one of 1000
    // x 1000 gives 562.5. The origin is in the middle.
    const double pixels = std::min(settings_.canvas.width / composition.GetAspect(), 1.0 * settings_.canvas.height);
    const MVMatrix toPage = {
        .a = pixels, .d = pixels, .tx = settings_.canvas.width / 2.0, .ty = settings_.canvas.height / 2.0};
    ConvertComposition(composition, {.end = composition.duration, .pixelsPerUnit = pixels, .toPage = toPage});
    MVHtml5Composition& exported = scene_.compositions[0];
    exported.hasBackgroundImage = composition.background == MVSourceComposition::Image && composition.backgroundImage;
    // Added after the objects have been put in order, so the videos are in front of all of them.
    AddFullScreenVideos(exported);
    return std::move(scene_);
}

// Returns the index of the converted composition, or -1 if there are too many.
int Converter::ConvertComposition(const MVSourceComposition& composition, View view) {
    const size_t index = scene_.compositions.size();
    if (index >= kMostCompositions) return -1;
    view.target =
        &scene_.compositions.emplace_back(MVHtml5Composition{.source = &composition, .duration = composition.duration});
    for (const MVObject& object : composition.Objects()) {
        const MVHtml5Interval seen = view.Show(object);
        if (seen.start >= seen.end) continue;
        const bool isAudible = !view.isSilent && object.HasSound() && composition.IsObjectAudible(object);
        const bool isVisible = composition.IsObjectVisible(object) && object.Type() != MVNodeType::NullObject &&
                               object.Type() != MVNodeType::SoundObject;
        // Only an object that is covered for all of its visible time is left out. One interval has
        // to contain it, which suffices because touching intervals have been merged.
        const bool isCovered = std::ranges::any_of(fullScreen_, [&](const MVHtml5Interval& interval) {
            return interval.start <= seen.start && seen.end <= interval.end;
        });
        if (object.Type() == MVNodeType::VideoObject && !settings_.saveVideo) {
            if (isVisible || isAudible) Report(object, "Видео экспорт отключен", true);
        } else if (isVisible && !isCovered) {
            ConvertObject(object, view, seen, isAudible);
        } else if (isAudible) {
            // Objects that are hidden or covered can still be heard.
            AddSound(object, view, seen);
        }
    }
    std::ranges::reverse(view.target->objects);  // from the back to the front
    return static_cast<int>(index);
}

// Chooses between a rendered file, a nested composition and drawing by the page, and adds one
// object to the target. The sound becomes a separate object made from the original, so it doesn't
// depend on that choice.
void Converter::ConvertObject(const MVObject& object, const View& view, const MVHtml5Interval& seen, bool isAudible) {
    // Written as a negation so that a scale that isn't a number is skipped too.
    if (!(GetLargestScale(object) > 0)) {  // the object is never visible
        if (isAudible) AddSound(object, view, seen);
        return;
    }
    if (object.blendMode != 0) Report(object, "Режим смешивания не поддерживается HTML5 и был проигнорирован");

    MVHtml5Object result = MakeObject(object.Type());
    result.object = CloneNode(object, MVCopy::Exact);
    // Done before the file is chosen, as keys without effect would otherwise ask for a video.
    DropKeysAtRest(*result.object);
    result.start = object.origin;
    result.inPoint = object.inPoint;
    result.duration = GetShownEnd(object) - object.GetStart();
    result.parent = FindOrAddParent(object.GetTransform(), object.origin, *view.target);
    result.file = ChooseFile(*result.object);
    if (result.file == MVHtml5Object::Video && !settings_.saveVideo) {
        // Without videos, whatever asks for one is removed and the choice is made again. A text
        // whose letters were animated may then be drawn by the page or become a picture. If the
        // content itself still changes, the page has to draw it.
        RejectEffects(*result.object);
        result.file = ChooseFile(*result.object);
        if (result.file == MVHtml5Object::Video) result.file = MVHtml5Object::None;
    }

    if (result.file != MVHtml5Object::None) {
        const bool isVideo = result.file == MVHtml5Object::Video;
        // If the object appears at 130 within a frame that starts at 120, its video starts at 120
        // and is entered at 10. Pictures have no frames to match and start when they are seen.
        result.inPoint = isVideo ? seen.start - FindFrame(seen.start) : 0;  // so that the video has the film's frames
        result.start = seen.start - result.inPoint - view.offset;
        result.duration = seen.end - seen.start;
        result.offset = view.offset;
        ShowFile(result, view, seen);
        if (isAudible) AddSound(object, view, seen);
    } else if (const auto* const nested = As<MVObjectComposition>(&object)) {
        ShowComposition(result, *nested, view, seen);
        if (isAudible) AddSound(object, view, seen);
        // There were too many compositions. The sound added before is kept.
        if (result.composition < 0) return;
    } else {
        DrawByPage(*result.object);
    }
    RemoveEffects(result.object->GetEffects(), [](const MVEffect& effect) { return !IsDrawnByPage(effect); });
    for (MVMask& mask : result.object->GetMasks().Masks()) mask.GetVertexPath().ConvertFlatLayout();
    // Comes after ShowFile, which decides whether the masks stay with the page or go into the
    // file.
    ConvertMaskFeathersToPixels(*result.object, view.pixelsPerUnit);
    view.target->objects.push_back(std::move(result));
}

// None means that the page draws the object itself. A changed order of effects asks for a video
// only if videos are saved; otherwise a picture is used and the order is given up.
MVHtml5Object::File Converter::ChooseFile(const MVObject& object) const {
    if (!NeedsRasterForHtml5(object)) return MVHtml5Object::None;
    const bool isVideo = NeedsVideoForHtml5(object) || (settings_.saveVideo && ChangesOrder(object.GetEffects()));
    return isVideo ? MVHtml5Object::Video : MVHtml5Object::Picture;
}

// An effect that needs rendering decides for every type. After that, nested compositions are left
// to the page, even with erased areas, while images and videos always need a file.
bool Converter::NeedsRasterForHtml5(const MVObject& object) const {
    if (std::ranges::any_of(object.GetEffects().Effects(), NeedsRendering)) return true;
    switch (object.Type()) {
        case MVNodeType::ImageObject:
        case MVNodeType::VideoObject: return true;
        case MVNodeType::CompositionObject: return false;
        case MVNodeType::TextObject: {
            const auto& text = static_cast<const MVObjectText&>(object);
            if (text.animationMode != MVTextAnimation::None || IsUnsafeWebFont(text)) return true;
            break;
        }
        default: break;
    }
    return !object.erasedDiscs.empty();
}

// Asks for the fonts that the text really uses, at each key if it has any, so one foreign letter
// is enough. False if such fonts needn't be turned into pictures.
bool Converter::IsUnsafeWebFont(const MVObjectText& text) const {
    if (!settings_.cacheUnsafeFonts) return false;
    const auto isUnsafe = [&](const MVString& string) {
        return std::ranges::any_of(ListTextRuns(string, text.font),
                                   [](const MVTextRun& run) { return !IsWebSafe(run.font.Native().spec().family); });
    };
    const MVTextParameter& strings = text.GetText();
    return strings.HasKeys() ? std::ranges::any_of(strings.Keys(), [&](const auto& key) { return isUnsafe(key.value); })
                             : isUnsafe(strings.constant);
}

void Converter::RejectEffects(MVObject& object) {
    auto* const text = As<MVObjectText>(&object);
    if (text && text->animationMode != MVTextAnimation::None) {
        Report(object, "Анимация символов не поддерживается HTML5 и была отклонена.");
        text->animationMode = MVTextAnimation::None;
    }
    // Only reports, because removing effects here would disturb the list being walked through.
    // They are removed together afterwards.
    for (const MVEffect& effect : object.GetEffects().Effects()) {
        if (!NeedsRendering(effect)) continue;
        const char* const name = effect.effectId == EffectColorAdjust ? "Яркость" : GetEffectName(effect.effectId);
        Report(object, FormatString("Эффект %s не поддерживается HTML5 и был отклонен.", name));
    }
    RemoveEffects(object.GetEffects(), NeedsRendering);
}

// Removes everything from a shape or text that browsers can't draw.
void Converter::DrawByPage(MVObject& object) {
    if (!object.erasedDiscs.empty()) {
        Report(object, "Стертые области меняющегося объекта не поддерживаются HTML5 и показаны снова.");
    }
    if (auto* const shape = As<MVObjectShape>(&object)) shape->GetVertexPath().ConvertFlatLayout();
    auto* const text = As<MVObjectText>(&object);
    if (!text) return;
    // Such a text would normally be a picture. It gets here when it changes over time and no video
    // may be saved.
    if (IsUnsafeWebFont(*text)) {
        Report(
            object,
            "Текстовый объект имеет анимированные параметры и не может быть кэширован как изображение. Шрифт изменен "
            "на 'Arial', чтобы убедиться, что он поддерживается HTML5.");
        UseUsualFont(*text);
    }
}

void Converter::ShowComposition(MVHtml5Object& result, const MVObjectComposition& object, const View& view,
                                const MVHtml5Interval& seen) {
    const MVSourceComposition* composition = object.GetSource();
    if (!composition) return;
    // The scene keeps a pointer to the composition it shows, so the scaled copy has to be owned by
    // the scene as well.
    if (auto scaled = CloneAtSpeed(object)) composition = scene_.scaled.emplace_back(std::move(scaled)).get();
    View inner = view.Enter(object, seen);
    // Makes the longer side of the nested composition one unit long. An aspect of 2 gives 0.5, so
    // 2 x 1 becomes 1 x 0.5, while upright compositions keep their height of 1.
    const double scale = 1 / std::max(1.0, composition->GetAspect());
    // The largest scale is included so that files inside are rendered with enough pixels for the
    // moment when the object is biggest.
    inner.pixelsPerUnit *= GetLargestScale(object) * scale;
    inner.toPage = MVMatrix{.a = scale, .d = scale} * FindPlaceAtRest(object, view, seen);
    inner.isSilent = true;
    // The moment in the nested composition's own time at which it comes into view.
    result.inPoint = seen.start - inner.offset;
    result.duration = seen.end - seen.start;
    result.still = FindStill(object);
    result.composition = ConvertComposition(*composition, inner);
}

// The page applies the transform and the opacity. Everything else is in the file, except for changes over time if it is
// an image.
void Converter::ShowFile(MVHtml5Object& result, const View& view, const MVHtml5Interval& seen) const {
    auto content = CloneNode(*result.object, MVCopy::Exact);
    content->blendMode = 0;
    content->flags = 0;
    const bool isPicture = result.file == MVHtml5Object::Picture;
    // The page applies the first live effect, and those of its own that follow.
    MVEffectList &baked = content->GetEffects(), &live = result.object->GetEffects();
    // For a video everything goes into the file. For a picture with a rendered effect, a live
    // sepia and a negative, the first goes into the file and the page applies the other two.
    const size_t count = baked.GetChildren().size(), firstLive = isPicture ? FindLiveEffect(baked) : count;
    // Both lists start out equal, and each step takes the effect from one of them. Going backwards
    // keeps the indices valid in both.
    for (size_t i = count; i-- > 0;) {
        MVEffectList& other =
            i >= firstLive && IsDrawnByPage(baked.Effects()[static_cast<ptrdiff_t>(i)]) ? baked : live;
        other.TakeChild(*other.GetChildren()[i]);
    }
    // A picture can't contain masks that move, so the page applies them.
    const bool hasLiveMasks = isPicture && result.object->GetMasks().HasAnimation();
    (hasLiveMasks ? *content : *result.object).GetMasks().RemoveChildren();
    // The effect needs the object's real place on the canvas, so the object is rendered there with
    // its transform. That works only while neither the transform nor the masks change.
    const bool isPlaced =
        !hasLiveMasks && !content->GetTransform().IsAnimated() &&
        std::ranges::any_of(baked.Effects(), [&](const MVEffect& effect) { return DependsOnPlace(*content, effect); });
    RemoveTransform(isPlaced ? *result.object : *content);
    // The movement of the parents is already part of the file.
    if (isPlaced) result.parent = 0;

    result.type = isPicture ? MVNodeType::ImageObject : MVNodeType::VideoObject;
    result.pixelsPerUnit = view.pixelsPerUnit * (isPlaced ? 1 : GetLargestScale(*result.object));
    // Read after RemoveTransform, so that an object rendered at its place isn't moved a second
    // time.
    result.toPage = FindPlaceAtRest(*result.object, view, seen);
    result.content = std::make_unique<MVSourceComposition>("", view.target->source->aspect, kFarthestTime,
                                                           scene_.compositions[0].source->format.frameRate);
    result.content->background = MVSourceComposition::None;
    // The opacity stays with result.object, so the file is rendered at full opacity.
    static_cast<MVKeyedValue<double>&>(content->GetTransform().GetOpacity()) = MVKeyedValue<double>(1);
    result.content->AppendChild(std::move(content));
}

// The span comes in the exported composition's time and is converted to that of the target. If the
// sound is heard from 500 and the object's origin is 300, it is entered at 200.
void Converter::AddSound(const MVObject& object, const View& view, const MVHtml5Interval& heard) {
    MVHtml5Object result = MakeObject(MVNodeType::SoundObject);
    result.file = MVHtml5Object::Sound;
    result.start = heard.start - view.offset;
    result.duration = heard.end - heard.start;
    result.sound = CloneNode(object, MVCopy::Exact);
    result.sound->inPoint = result.start - object.origin;
    result.sound->duration = result.duration;
    view.target->objects.push_back(std::move(result));
}

void Converter::AddFullScreenVideos(MVHtml5Composition& target) {
    for (const MVHtml5Interval& interval : fullScreen_) {
        MVHtml5Object result = MakeObject(MVNodeType::VideoObject);
        // An empty object with a plain transform takes the place of the content, as the video
        // already shows the complete canvas.
        result.object = std::make_unique<MVObjectNull>("");
        RemoveTransform(*result.object);
        result.file = MVHtml5Object::FullScreenVideo;
        result.start = interval.start;
        result.duration = interval.end - interval.start;
        target.objects.push_back(std::move(result));
    }
}

// Parents become separate null objects, since they also move their children while they are invisible. `origin`: that of
// the child.
int Converter::FindOrAddParent(const MVTransform& child, int64_t origin, MVHtml5Composition& target) {
    const MVTransform* const transform = child.GetParentTransform();
    if (!transform) return 0;
    origin -= child.GetParentLead();
    // A new entry starts with 0, which tells it from those already made. The reference stays valid
    // during the recursion, since std::map doesn't move its entries.
    int& id = parents_[{&target, transform, origin}];
    if (id != 0) return id;
    MVHtml5Object result = MakeObject(MVNodeType::NullObject);
    id = result.id;
    result.object = std::make_unique<MVObjectNull>("");
    result.object->origin = origin;
    result.object->GetTransform().CopyChildren(*transform, MVCopy::Exact);
    // Lasts as long as the composition, because children may need its movement at any time.
    result.duration = target.duration;
    result.parent = FindOrAddParent(*transform, origin, target);
    target.objects.push_back(std::move(result));
    return id;
}

}  // namespace

// The scene points to `composition` as its source, so the composition has to stay alive and
// unchanged while the scene is used. The settings are needed only during the call.
MVHtml5Scene ConvertCompositionForHtml5(const MVSourceComposition& composition, const MVHtml5ExportSettings& settings) {
    return Converter(settings).Convert(composition);
}

// Returns sorted intervals that neither overlap nor touch, in the composition's time.
std::vector<MVHtml5Interval> CollectFullScreenIntervals(const MVSourceComposition& composition) {
    std::vector<MVHtml5Interval> all, merged;
    size_t compositions = 0;
    CollectIntervalsWithin(composition, {.end = composition.duration}, all, compositions);
    const double frameRate = composition.format.frameRate;
    for (MVHtml5Interval& interval : all) {  // they begin and end with a frame
        interval.start = TimeOfFrame(FrameSeenAt(interval.start, frameRate), frameRate);
        // With frames of 40, an interval from 130 to 210 grows to 120 and 240. The end is
        // exclusive, hence the 1 taken off before the frame is looked up.
        const int64_t end = TimeOfFrame(FrameSeenAt(interval.end - 1, frameRate) + 1, frameRate);
        interval.end = std::min(std::max(interval.end, end), composition.duration);
    }
    // Merging in one pass needs them in the order of their starts.
    std::ranges::sort(all, {}, &MVHtml5Interval::start);
    for (const MVHtml5Interval& interval : all) {
        // Touching intervals are joined too: 0 to 100 and 100 to 200 become one video.
        if (merged.empty() || interval.start > merged.back().end) {
            merged.push_back(interval);
        } else {
            // The later one may lie entirely within the earlier one, whose end must not shrink
            // then.
            merged.back().end = std::max(merged.back().end, interval.end);
        }
    }
    return merged;
}
