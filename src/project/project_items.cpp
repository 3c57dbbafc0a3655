#include "project/project_items.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <utility>

#include "corelib/files/path.h"
#include "corelib/text/format.h"
#include "model/time_math.h"

namespace {

void UpdateSound(MVAudioSource& item, const MVAudioSource& file) {
    item.duration = file.duration;
    item.sampleRate = file.sampleRate;
    item.channels = file.channels;
    item.sampleCount = file.sampleCount;
}

// Allows a difference of a pixel, since one image may be the other in another resolution.
bool HaveSameProportions(LSize a, LSize b) {
    const int64_t difference = int64_t{a.width} * b.height - int64_t{b.width} * a.height;
    return std::abs(difference) <= std::max({a.width, a.height, b.width, b.height});
}

// Objects are as large as the pixels of their file. If only the resolution is new, they keep the size of `before`.
void KeepSize(MVProjectItem& item, LSize before) {
    const LSize now = item.format.GetSize();
    if (before != now && before.width > 0 && HaveSameProportions(before, now)) item.format.SetSize(before);
}

// For an object whose content has become `factor` times as small, and has moved: what was at `middle` is now at 0. The
// content, masks, what was erased, and objects attached to it stay in place.
void KeepContentInPlace(MVObject& object, double factor, MVPoint middle = {}) {
    const auto place = [=](MVPoint point) { return (point - middle) / factor; };
    const auto shrunk = [=](MVPoint way) { return way / factor; };
    const auto grown = [=](MVPoint scale) { return scale * factor; };
    MVTransform& transform = object.GetTransform();
    transform.GetScale().MapValues(grown, grown);
    transform.GetAnchor().MapValues(place, shrunk);
    for (MVTransform* child : transform.GetChildTransforms()) {
        child->GetPosition().MapValues(place, shrunk);
        child->GetScale().MapValues(shrunk, shrunk);
    }
    const MVPoint moved = place({});
    for (MVMask& mask : object.GetMasks().Masks()) {
        mask.GetVertexPath().Transform({.a = 1 / factor, .d = 1 / factor, .tx = moved.x, .ty = moved.y});
    }
    // The radii stay: only photos have such discs, and count them in pixels.
    for (MVObject::ErasedDisc& disc : object.erasedDiscs) disc.centre = place(disc.centre);
}

// For a photo or video that has another size in pixels now, in which the radii of what was erased are counted.
void KeepErasedSize(MVObject& object, LSize before) {
    const LSize now = object.GetSourceFormat().GetSize();
    if (before == now || before.width <= 0 || now.width <= 0) return;
    const double factor = GetImageSourceMatrix(before).a / GetImageSourceMatrix(now).a;
    for (MVObject::ErasedDisc& disc : object.erasedDiscs) disc.radius *= factor;
}

// True if a picture was turned, cropped, or extended to one side, as when an arm gets longer. Otherwise it may have
// another resolution. Two sizes get the same answer in both orders, so the former file gets its size back.
bool HavePixelsOfSameSize(LSize a, LSize b) {
    constexpr double kMostOfIt = 0.65;
    const bool isTurned = a.width == b.height && a.height == b.width;
    if (isTurned || a.width == b.width || a.height == b.height) return true;
    const double common = 1.0 * std::min(a.width, b.width) * std::min(a.height, b.height);
    return common > kMostOfIt * std::max(1.0 * a.width * a.height, 1.0 * b.width * b.height);
}

void UpdateMediaItem(MVMediaSource& item, const MVMediaSource& file) {
    if (auto* const video = As<MVVideoSource>(&item)) {
        const auto& sound = static_cast<const MVVideoSource&>(file).sound;
        if (sound && video->sound) {
            UpdateSound(*video->sound, *sound);
        } else {
            video->sound = sound ? CloneNode(*sound) : nullptr;
        }
    } else if (auto* const audio = As<MVAudioSource>(&item)) {
        UpdateSound(*audio, static_cast<const MVAudioSource&>(file));
    }
    item.duration = file.duration;
    const LSize before = item.format.GetSize();
    item.format = file.format;
    KeepSize(item, before);
}

// The keys are still placed for the object's last origin. Those of several objects that were at the same time stay
// together: they may begin a slide.
void PutKeysOnFrames(MVObject& object, int64_t lastOrigin, double lastRate, double frameRate) {
    for (MVAnimationBase* parameter : CollectParameters(object)) {
        std::vector<double> times = parameter->CopyKeyTimes();
        for (double& time : times) time += static_cast<double>(lastOrigin);
        double earliest = -HUGE_VAL;
        for (size_t i = 0; i < times.size(); ++i) {
            const double lead = GetLeadToChange(times, i, lastRate);
            const double time = KeyTimeOnFrame(times[i] + lead, frameRate) - lead - static_cast<double>(object.origin);
            MVKey& key = parameter->KeyList()[i];
            key.time = std::max(time, earliest);
            // None is lost if several are on a frame.
            if (i + 1 < times.size()) earliest = key.time + std::min(times[i + 1] - times[i], 1.0);
        }
    }
}

// Moves the source under the object. Its start and its keys stay at the same time of the composition.
void MoveSource(MVObject& object, int64_t by) {
    object.inPoint -= by;
    object.origin += by;
    for (MVAnimationBase* parameter : CollectParameters(object)) parameter->MapKeyTimes(static_cast<double>(by), 1);
}

// Played backwards, an object begins with the end of its source. When the source gets another length, the object still
// shows the same moments of it at the same times.
void KeepMoments(MVObject& object, int64_t fullDurationBefore) {
    if (object.speed < 0) MoveSource(object, fullDurationBefore - object.GetFullDuration());
}

// For a clip that is paused until its words end: where it stands still when its source has another length. That is
// where it was cut, or else the new end. 0 if the source is long enough now.
int64_t FindStill(const MVObject& paused, int64_t fullDurationBefore, int64_t fullDuration) {
    constexpr int64_t kLastFrame = 50;  // in milliseconds
    if (paused.stillFrom < fullDurationBefore - kLastFrame) return std::min(paused.stillFrom, fullDuration);
    return fullDuration < paused.inPoint + paused.duration ? fullDuration : 0;
}

// For an object whose source may have another length now
void FollowSource(MVObject& object, int64_t fullDurationBefore) {
    const int64_t fullDuration = object.GetFullDuration();
    if (fullDuration == fullDurationBefore) return;
    KeepMoments(object, fullDurationBefore);
    if (object.stillFrom > 0 && object.speed > 0)
        object.stillFrom = FindStill(object, fullDurationBefore, fullDuration);
}

// In the object's time: what it lost when the composition that it shows got shorter. 0 if the user has given the bar
// another end since, or has put something else there.
int64_t FindLostEnd(const MVObject& object, int64_t fullDuration) {
    const bool isForward = object.speed > 0;
    const int64_t end = isForward ? object.GetEnd() : object.GetStart();
    const int64_t rest = isForward ? fullDuration - object.inPoint - object.duration : object.inPoint;
    const auto isBeside = [=](const MVObject& other) {
        const bool isPicture = other.GetSource() && other.Type() != MVNodeType::SoundObject;
        return isPicture && (isForward ? other.GetStart() : other.GetEnd()) == end;
    };
    const auto& composition = static_cast<const MVSourceComposition&>(*object.Parent());
    // It has kept its time span, beyond the composition, when that got so short that nothing was left.
    if (object.lostEnd <= 0 || rest > 1 || std::ranges::any_of(composition.Objects(), isBeside)) return 0;
    return RoundToInteger(static_cast<double>(object.lostEnd) / std::abs(object.speed));
}

void SetLostEnd(MVObject& object, int64_t lost) {
    object.lostEnd = LimitTime(RoundToInteger(static_cast<double>(lost) * std::abs(object.speed)));
}

// Cuts off what lies outside a shorter composition. If nothing would be left, the object keeps its time span, in case
// the composition grows again.
void EndWithSource(MVObject& object, int64_t lostBefore) {
    const int64_t start = std::max<int64_t>(object.inPoint, 0), last = object.inPoint + object.duration,
                  end = std::min(last, object.GetFullDuration());
    if (start >= end) return;
    SetLostEnd(object, lostBefore + (object.speed > 0 ? last - end : start - object.inPoint));
    object.inPoint = start;
    object.duration = end - start;
}

// Shows what a longer composition has again.
void RegainEnd(MVObject& object, int64_t lost) {
    const bool isForward = object.speed > 0;
    const int64_t rest = isForward ? object.GetFullDuration() - object.inPoint - object.duration : object.inPoint;
    const int64_t regained = std::min(std::max<int64_t>(rest, 0), lost);
    object.duration += regained;
    if (!isForward) object.inPoint -= regained;
    SetLostEnd(object, lost - regained);
}

void SetLength(const MVProject& project, MVSourceComposition& composition, int64_t duration) {
    struct Shown {
        MVObject* object;
        int64_t fullDuration, lostEnd;
    };
    std::vector<Shown> shown;
    for (const auto& other : project.compositions) {
        for (MVObject& object : other->Objects()) {
            if (object.GetSource() != &composition) continue;
            shown.push_back({&object, object.GetFullDuration(), FindLostEnd(object, object.GetFullDuration())});
        }
    }
    const bool isShorter = duration < composition.duration;
    composition.duration = duration;
    composition.currentTime = std::min(composition.currentTime, duration);
    for (const auto& [object, before, lost] : shown) {
        const bool isPaused = object->stillFrom > 0 && object->speed > 0;
        FollowSource(*object, before);
        if (!isPaused) (isShorter ? EndWithSource : RegainEnd)(*object, lost);
    }
}

}  // namespace

std::string MakeDefaultCompositionName(const MVProject& project) {
    for (int number = 1;; ++number) {
        const std::string name = FormatString("Композиция %d", number);
        const bool isTaken =
            std::ranges::any_of(project.compositions, [&](const auto& other) { return other->name == name; });
        if (!isTaken) return name;
    }
}

MVSourceComposition& AddActiveComposition(MVProject& project, std::unique_ptr<MVSourceComposition> composition) {
    project.activeComposition = composition->Serial();
    return *project.compositions.emplace_back(std::move(composition));
}

std::vector<MVMediaSource*> CollectMediaItems(const MVProject& project) {
    std::vector<MVMediaSource*> items;
    for (const auto& composition : project.compositions) {
        for (const MVObject& object : composition->Objects()) {
            if (auto* media = dynamic_cast<MVMediaSource*>(object.GetSource())) items.push_back(media);
        }
    }
    return items;
}

std::vector<std::string> ListMissingMedia(const MVProject& project) {
    std::vector<std::string> missing;
    for (const MVMediaSource* item : CollectMediaItems(project)) {
        if (std::ranges::find(missing, item->path) == missing.end() && !FileExists(item->path)) {
            missing.push_back(item->path);
        }
    }
    return missing;
}

void SetMediaPath(MVMediaSource& item, const std::string& path) {
    if (item.Type() == MVNodeType::VideoItem) {
        if (const auto& sound = static_cast<MVVideoSource&>(item).sound) sound->path = path;
    }
    item.path = path;
}

void MapMediaPaths(MVProject& project, const std::function<std::string(const std::string& path)>& map) {
    for (MVMediaSource* item : CollectMediaItems(project)) SetMediaPath(*item, map(item->path));
    project.mediaBin.MapPaths(map);
}

int CountCompositionsUsingItem(const MVProject& project, const MVProjectItem& item) {
    return static_cast<int>(std::ranges::count_if(
        project.compositions, [&](const auto& composition) { return composition->UsesItem(item); }));
}

void RemoveItemFromProject(MVProject& project, const MVProjectItem& item) {
    const bool isComposition = item.Type() == MVNodeType::CompositionItem;  // other items are deleted with their object
    for (const auto& composition : project.compositions) {
        std::vector<MVObject*> objects = composition->ListObjects();
        std::erase_if(objects, [&](const MVObject* object) { return object->GetSource() != &item; });
        composition->DeleteObjects({objects.begin(), objects.end()});
    }
    if (!isComposition) return;
    if (project.GetActiveComposition() == &item) project.activeComposition = 0;
    std::erase_if(project.compositions, [&](const auto& composition) { return composition.get() == &item; });
}

void RenameComposition(MVProject& project, MVSourceComposition& composition, const std::string& name) {
    const std::string before = std::exchange(composition.name, name);
    for (const auto& other : project.compositions) {
        for (MVObject& object : other->Objects()) {
            if (object.GetSource() == &composition && object.GetName() == before) object.SetName(name);
        }
    }
}

void SetCompositionDuration(MVProject& project, MVSourceComposition& composition, int64_t duration) {
    if (project.FindComposition(composition.Serial()) != &composition) return;
    const bool isLonger = duration >= composition.duration;
    SetLength(project, composition, duration);
    if (isLonger) return;  // what still goes beyond the end may be seen when that moves again
    for (MVObject& object : composition.Objects()) {
        // Of what begins later, this length would end behind the new end: nobody would see that something was cut off.
        if (object.GetStart() <= 0) object.duration = std::min(object.duration, duration - object.GetStart());
    }
}

void SetCompositionAspect(MVProject& project, MVSourceComposition& composition, LAspectRatio aspect, double scale,
                          MVPoint moved) {
    const auto getHeight = [&] { return std::min(1 / composition.GetAspect(), 1.0); };  // in objects that show it
    const double before = getHeight() / scale;
    composition.aspect = aspect;
    const double factor = before / getHeight();
    for (const auto& other : project.compositions) {
        for (MVObject& object : other->Objects()) {
            if (object.GetSource() == &composition) KeepContentInPlace(object, factor, moved * -before);
        }
    }
}

void SetCompositionFrameRate(MVProject& project, MVSourceComposition& composition, double frameRate) {
    if (IsSame(frameRate, composition.format.frameRate)) return;
    const double lastRate = std::exchange(composition.format.frameRate, frameRate);
    const int64_t frame = std::max<int64_t>(static_cast<int64_t>(FrameLength(frameRate)), 1);
    const auto onFrame = [=](int64_t time) { return TimeOnFrame(static_cast<double>(time), frameRate); };
    // A clip from the start of its source moves to a frame with it, and so do the parts that were cut from it.
    std::map<int64_t, int64_t> origins;
    for (const MVObject& object : composition.Objects()) {
        if (object.GetSourceDuration() > 0 && object.inPoint == 0) origins[object.origin] = onFrame(object.origin);
    }
    for (MVObject& object : composition.Objects()) {
        const int64_t start = onFrame(object.GetStart()), end = onFrame(object.GetEnd());
        const bool isClip = object.GetSourceDuration() > 0;
        const int64_t sourceEnd = isClip ? object.GetFullDuration() : kFarthestTime;
        const bool reachesEnd = object.inPoint + object.duration >= sourceEnd;
        // Otherwise the source of a cut clip stays in place, so that its parts still continue each other.
        const int64_t source = origins.try_emplace(object.origin, object.origin).first->second;
        const int64_t inPoint =
            isClip && object.inPoint > 0 ? std::clamp<int64_t>(start - source, 0, sourceEnd - 1) : object.inPoint;
        object.duration += std::exchange(object.inPoint, inPoint) - inPoint;
        // A clip may end between two frames, where its source ends.
        if (!reachesEnd) object.duration = std::min(std::max(end - start, frame), sourceEnd - inPoint);
        const int64_t origin = std::exchange(object.origin, start - object.inPoint);
        PutKeysOnFrames(object, origin, lastRate, frameRate);
    }
    for (LTimeLineBookmark& bookmark : composition.bookmarks) bookmark.time = onFrame(bookmark.time);
    SetLength(project, composition, std::max(onFrame(composition.duration), frame));
    composition.currentTime = std::min(onFrame(composition.currentTime), composition.duration);
}

MVObject* ReplaceSourceKeepingProperties(MVSourceComposition& composition, MVObject& object, MVMediaSource& file) {
    const bool wasSound = object.Type() == MVNodeType::SoundObject;
    if (wasSound != (file.Type() == MVNodeType::AudioItem)) return nullptr;
    const int64_t fullDuration = object.GetFullDuration();
    std::unique_ptr<MVObject> replacement = file.CreateObject();
    const bool isNamedAfterFile = object.GetSource() && object.GetSource()->name == object.GetName();
    if (!isNamedAfterFile) replacement->SetName(object.GetName());
    replacement->inPoint = object.inPoint;
    replacement->origin = object.origin;
    replacement->duration = object.duration;
    replacement->speed = object.speed;
    if (replacement->GetSourceDuration() > 0 && object.stillFrom > 0)
        replacement->stillFrom = FindStill(object, fullDuration, replacement->GetFullDuration());
    if (!wasSound && object.GetSource()) KeepSize(*replacement->GetSource(), object.GetSource()->format.GetSize());
    replacement->blendMode = object.blendMode;
    replacement->flags = object.flags;
    replacement->selected = object.selected;
    replacement->erasedDiscs = std::move(object.erasedDiscs);
    KeepErasedSize(*replacement, object.GetSourceFormat().GetSize());
    replacement->eraserSize = object.eraserSize;

    // Moves the nodes themselves, since other objects and the selection refer to them. The last one goes first, so that
    // the others are still found in their places.
    const auto move = [&](MVModelNode& from, MVModelNode& to) {
        const size_t place = replacement->IndexOfChild(to);
        replacement->TakeChild(to);
        replacement->InsertChild(place, object.TakeChild(from));
    };
    move(object.GetEffects(), replacement->GetEffects());
    move(object.GetMasks(), replacement->GetMasks());
    move(object.GetVolume(), replacement->GetVolume());
    move(object.GetTransform(), replacement->GetTransform());

    // A photo may only be there until the film has been found again.
    const bool arePlayed = object.GetSourceDuration() > 0 && replacement->GetSourceDuration() > 0;
    if (arePlayed) KeepMoments(*replacement, fullDuration);
    if (replacement->inPoint < 0 || replacement->inPoint >= replacement->GetFullDuration()) {
        MoveSource(*replacement, replacement->inPoint);  // the new file is too short
    }
    // Played backwards, a clip stands still at its end if its file is too short. All of that was shown before, so that
    // a longer file has more to show. But if it was only the rest of a clip, the first part goes on showing that.
    const int64_t missing = replacement->inPoint + replacement->duration - replacement->GetFullDuration();
    const bool showedAll = replacement->speed < 0 && object.inPoint == 0;
    if (showedAll && missing > 0) MoveSource(*replacement, std::min(missing, replacement->inPoint));

    replacement->SetSerial(object.Serial());  // it stays selected, edited and unfolded
    const size_t place = composition.IndexOfChild(object);
    composition.TakeChild(object);
    MVObject& replaced = composition.InsertChild(place, std::move(replacement));
    return &replaced;
}

bool ReplaceMediaFile(MVProject& project, const std::string& path, MVMediaSource& file) {
    bool fits = true;
    for (const auto& composition : project.compositions) {
        for (MVObject* object : composition->ListObjects()) {
            const auto* const source = dynamic_cast<const MVMediaSource*>(object->GetSource());
            if (!source || source->path != path) continue;
            const bool isSketch = object->isSketch;
            MVObject* const replaced = ReplaceSourceKeepingProperties(*composition, *object, file);
            if (replaced) replaced->isSketch = isSketch;  // it is the same picture in another place
            fits &= replaced != nullptr;
        }
    }
    if (fits) project.mediaBin.MapPaths([&](const std::string& each) { return each == path ? file.path : each; });
    return fits;
}

void UpdateMediaFile(const MVProject& project, const MVMediaSource& file) {
    for (const auto& composition : project.compositions) {
        for (MVObject& object : composition->Objects()) {
            auto* const item = dynamic_cast<MVMediaSource*>(object.GetSource());
            if (!item || item->path != file.path || item->Type() != file.Type()) continue;
            const LSize before = item->format.GetSize();
            const int64_t length = object.GetFullDuration();
            UpdateMediaItem(*item, file);
            FollowSource(object, length);
            const LSize now = item->format.GetSize();
            if (item->Type() == MVNodeType::ImageItem && HavePixelsOfSameSize(before, now)) {
                KeepContentInPlace(object, GetImageSourceMatrix(before).a / GetImageSourceMatrix(now).a);
            } else {
                KeepErasedSize(object, before);
            }
        }
    }
}
