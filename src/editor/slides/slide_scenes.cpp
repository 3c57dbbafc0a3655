#include "editor/slides/slide_scenes.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <ranges>
#include <span>

#include "editor/slides/slide_fades.h"
#include "editor/slides/slide_flags.h"
#include "editor/slides/slide_pictures.h"

namespace {

bool IsEarlier(const MVScene& a, const MVScene& b) {  // what has lost its photo comes before titles that begin with it
    return std::tuple(a.start, !a.hasLostPhoto, a.end) < std::tuple(b.start, !b.hasLostPhoto, b.end);
}

// True if photos are there only for a moment: they fade, or the ends of the title were set by eye.
bool IsWithoutPhoto(const MVTimeSpan& span, const std::vector<MVScene>& photos) {
    double shared = 0, withFades = 0;
    for (const MVScene& photo : photos) {
        if (photo.start >= span.end) break;
        withFades += std::max(GetSharedTime(span, photo), 0.0);
        const double both = std::max(GetSharedTime(span, photo.alone), 0.0);
        const bool beginsThere = photo.start > span.start - kBesideFade;
        if (beginsThere && 4 * both > photo.GetLength()) return false;
        shared += both;
    }
    return 3 * shared < span.GetLength() && 4 * withFades < 3 * span.GetLength();
}

double GetSharedTime(const MVScene& photo, const std::vector<MVScene>& others) {
    double shared = 0;
    for (const MVScene& other : others)
        shared += std::max(GetSharedTime(photo.alone, other.alone), 0.0);  // without fades
    return shared;
}

// True if several others are there during most of its time: it lies behind them, or in front. A film is rather seen
// between what was inserted into it.
bool IsBackground(const MVScene& photo, const std::vector<MVScene>& all) {
    int count = 0;
    double covered = 0, last = -HUGE_VAL;  // the middle of the last one: what comes before is seen beside it
    auto other = std::ranges::lower_bound(all, photo.start, {}, &MVScene::start);
    for (; other != all.end() && other->start < photo.end; ++other) {
        if (other->object == photo.object || other->end > photo.end || other->start < last) continue;
        last = (other->start + other->end) / 2;
        ++count;
        covered += other->GetLength();
    }
    return count > 1 && 2 * covered > photo.GetLength();
}

// True for a frame around photos, smoke over one, its magnified detail, or a drawn title, for example: there mostly is
// an opaque photo behind it, or all of one. Others may only have transparent corners. `photos` begins with what is in
// front.
bool IsFrame(const MVScene& picture, const std::vector<MVScene>& photos) {
    const auto isOpaque = [](const MVScene& photo) {
        return !HasTransparentParts(*photo.object) && HidesOthers(*photo.object, photo.alone.start);
    };
    if (isOpaque(picture)) return false;
    double shared = 0;
    for (const MVScene& behind : photos | std::views::reverse) {
        if (behind.object == picture.object) break;
        const bool hasOwnTime = isOpaque(behind) || behind.start > picture.start + kBesideFade;
        if (hasOwnTime && IsMostlyWithin(behind.alone, picture.alone)) return true;  // also between long titles
        if (isOpaque(behind)) shared += std::max(GetSharedTime(picture.alone, behind.alone), 0.0);  // without fades
    }
    return 2 * shared > picture.alone.GetLength();
}

// True if photos come and go in front of it, and it is never seen alone, or still beside the last one.
bool LiesBehindOthers(const MVSourceComposition& composition, const MVScene& photo, std::span<const MVScene> inFront) {
    bool isSeenBeside = false, isHiddenAtEnd = false;
    for (const MVScene& other : inFront) {
        if (other.start < photo.start - kBesideFade || other.start > photo.end - kBesideFade) continue;
        const bool goes = other.end < photo.end - kBesideFade;
        if (goes && other.start < photo.start + kBesideFade) return true;
        if (goes ? isSeenBeside : isHiddenAtEnd) continue;
        const bool isHidden = IsHiddenBy(composition, *photo.object, *other.object, other.alone.start);
        isSeenBeside |= goes && !isHidden;
        isHiddenAtEnd |= !goes && isHidden;
    }
    return isSeenBeside && !isHiddenAtEnd;
}

// In the timeline, photos may last until the end, each below those that follow it. They end where these cover them for
// good. `photos` begins with what is in front.
void EndBelowOthers(const MVSourceComposition& composition, std::vector<MVScene>& photos) {
    for (size_t i = photos.size(); i-- > 1;) {  // while those in front still have their own ends
        MVScene& photo = photos[i];
        if (IsPlayed(*photo.object)) continue;
        if (LiesBehindOthers(composition, photo, std::span(photos).first(i))) continue;
        const auto coversEnd = [&](const MVScene& other) {  // there may be a gap of some frames behind it
            return other.start > photo.start && other.alone.start < photo.end - kBesideFade &&
                   other.end > photo.end - kBesideFade && !IsSeenBehind(composition, *photo.object, *other.object) &&
                   HidesOthers(*other.object, other.alone.start);
        };
        for (size_t next = i; next-- > 0;) {
            if (!coversEnd(photos[next])) continue;
            photo.end = photos[next].alone.start;
            photo.goesOn |= !IsHiddenBy(composition, *photo.object, *photos[next].object, photos[next].alone.start);
            next = i;  // what ends there may cover it before
        }
    }
}

// When the masks have opened through which it comes in, in the composition's time
double GetOpenTime(const MVObject& photo) {
    double last = 0;
    for (const MVMask& mask : photo.GetMasks().Masks()) {
        for (const auto& child : mask.GetChildren()) {
            const std::vector<double> times = static_cast<const MVAnimationBase&>(*child).CopyKeyTimes();
            if (times.size() > 1) last = std::max(last, times.back());
        }
    }
    return static_cast<double>(photo.origin) + last;
}

// In order of time
std::vector<MVScene> ListPhotos(const MVSourceComposition& composition) {
    std::vector<MVScene> all, small, photos;
    for (MVObject& object : composition.Objects()) {
        if (!IsPhoto(composition, object)) continue;
        MVScene photo{{GetSlideStart(object), GetTimeSpan(object).end}, &object, true};
        photo.alone = {GetSeenTime(object) + GetEntrance(object), photo.end - GetFadeOut(object)};
        const double open = GetOpenTime(object);
        if (open < photo.alone.end) photo.alone.start = std::max(photo.alone.start, open);
        (IsLargePicture(composition, object) ? all : small).push_back(photo);
    }
    const std::vector<MVScene> large = all;
    std::erase_if(all, [&](const MVScene& photo) { return IsFrame(photo, large); });
    EndBelowOthers(composition, all);
    // In the timeline, the user may have put them onto others, or made a collage of them.
    std::ranges::stable_sort(small, IsEarlier);
    for (const MVScene& photo : small) {
        if (2 * GetSharedTime(photo, all) <= photo.GetLength()) all.push_back(photo);
    }
    std::ranges::reverse(all);  // a sketch in front of a photo has no page
    std::ranges::stable_sort(all, IsEarlier);
    std::ranges::remove_copy_if(all, std::back_inserter(photos),
                                [&](const MVScene& photo) { return IsBackground(photo, all); });
    return photos;
}

// True for a logo over all captions whose photos were deleted in the timeline, for example.
bool LiesOverCaption(const MVSourceComposition& composition, const MVObject& object) {
    return std::ranges::any_of(composition.Objects(), [&](const MVObject& caption) {
        const MVTimeSpan span = GetTimeSpan(caption);
        return LayOnPhoto(caption) && 2 * GetSharedTime(span, GetTimeSpan(object)) > span.GetLength();
    });
}

// What has slides of its own between the photos, and what is left on pages that have lost theirs
std::vector<MVScene> ListTitles(const MVSourceComposition& composition, const std::vector<MVScene>& photos) {
    const auto end = static_cast<double>(composition.duration);
    const auto needsPage = [](const MVObject& object) {
        return FindLostPhoto(object) || object.isSketch || LayOnPhoto(object);
    };
    const bool hasPhotos = !photos.empty() || std::ranges::any_of(composition.Objects(), needsPage);
    std::vector<MVScene> titles;
    for (MVObject& object : composition.Objects()) {
        const bool isLarge = IsPhoto(composition, object) || IsLargePicture(composition, object);
        if (isLarge || !(hasPhotos || object.flags & kHadPage)) continue;
        if (photos.empty() && !needsPage(object) && LiesOverCaption(composition, object)) continue;
        const MVTimeSpan span = GetTimeSpan(object);
        if (const MVKey* const mark = FindLostPhoto(object)) {  // its page lasts until the next photo
            const double start = static_cast<double>(object.origin) + mark->time;
            const auto next = std::ranges::upper_bound(photos, start + 1, {}, &MVScene::start);
            const MVTimeSpan page{start, next == photos.end() ? end : next->start};
            if (IsWithoutPhoto(page, photos)) titles.push_back({page, &object, false, true});
        } else if (!IsNeverSeen(object)) {
            const double last = std::min(span.end, end), seen = std::min(GetSeenTime(object), (span.start + last) / 2);
            if (IsWithoutPhoto({seen, last}, photos)) titles.push_back({{GetSlideStart(object), last}, &object});
        }
    }
    // What has come in over a photo, and goes on over the next page, which has lost its own, begins no page there.
    const auto goesOn = [&](const MVScene& title) {
        const auto isOnPhoto = [&](const MVScene& photo) {
            return photo.start < title.start - kBesideFade && photo.end > title.start + kBesideFade;
        };
        const auto follows = [&](const MVScene& page) {
            return page.hasLostPhoto && page.start > title.start + kBesideFade && page.start < title.end;
        };
        return !title.hasLostPhoto && std::ranges::any_of(photos, isOnPhoto) && std::ranges::any_of(titles, follows);
    };
    std::vector<MVScene> own;
    std::ranges::remove_copy_if(titles, std::back_inserter(own), goesOn);
    return own;
}

// In the timeline, a photo may have got an earlier start than its slide, so that the one before it fades out over that.
// Then its page begins with this fade.
void BeginUnderFades(std::vector<MVScene>& photos) {
    for (size_t i = 1; i < photos.size(); ++i) {
        const MVScene& last = photos[i - 1];
        MVScene& next = photos[i];
        const double fade = last.end - GetFadeOut(*last.object), start = GetTimeSpan(*next.object).start;
        const bool isOverStart = std::abs(start - fade) < kBesideFade && std::abs(last.end - next.start) < kBesideFade;
        if (isOverStart && fade > last.start && fade < last.end - kBesideFade) next.start = fade;
    }
}

// True if the scene needs no page of its own, as it lies within the last one. `scenes` are all of them, in order.
bool IsWithin(const MVSourceComposition& composition, const MVScene& scene, const MVScene& last,
              const std::vector<MVScene>& scenes) {
    const double tolerance = GetSlideTolerance(composition), duration = static_cast<double>(composition.duration);
    if (scene.start < last.start + tolerance) return true;
    // What is left on a page without its photo may disappear before that ends.
    if (scene.end > (last.hasLostPhoto ? std::min(last.end, GetTimeSpan(*last.object).end) : last.end)) return false;
    // A photo still has a slide, unless the longer one is seen beside it, or again later.
    if (!scene.isPhoto || (last.isPhoto && IsSeenBehind(composition, *last.object, *scene.object))) return true;
    double end = scene.end;  // together with what follows it at once
    for (const MVScene& next : scenes) {
        if (next.start > scene.start && next.start < end + tolerance) end = std::max(end, next.end);
    }
    return std::min(last.end, duration) >= end + tolerance;
}

}  // namespace

const MVKey* FindLostPhoto(const MVObject& object) {
    const auto keys = object.GetTransform().GetAnchor().Keys();
    const auto mark = std::ranges::find_if(keys, [](const MVKey& key) { return key.flags & kLostPhoto; });
    return mark == keys.end() ? nullptr : &*mark;
}

double GetSlideStart(const MVObject& object) {
    const MVTransform& transform = object.GetTransform();
    const MVPointParameter& marked =
        transform.GetPosition().HasKeys() ? transform.GetPosition() : transform.GetAnchor();
    const MVTimeSpan span{std::max(GetTimeSpan(object).start, 0.0), GetTimeSpan(object).end};
    const auto own = std::ranges::find_if_not(marked.Keys(), IsMarkOfOther);
    // If it moves from its first key on, that tells when it moves, and not when its slide begins.
    const auto keys = transform.GetPosition().Keys();
    const bool moves = !(object.flags & kHasPoses) && keys.size() > 1 && keys[0].value != keys[1].value;
    const bool isMarked = own != marked.Keys().end() && !moves;
    double first = isMarked ? static_cast<double>(object.origin) + own->time : span.start;
    const auto fade = transform.GetOpacity().Keys();
    if (IsPicture(object) && !fade.empty()) first = std::min(first, static_cast<double>(object.origin) + fade[0].time);
    const double earliest = IsPicture(object) || (isMarked && own->flags & kOfOtherPart) ? span.start : 0;
    return first < (span.start + span.end) / 2 ? std::max(first, earliest) : span.start;
}

std::vector<MVScene> ListScenes(const MVSourceComposition& composition, const std::vector<MVSlide>& slides) {
    std::vector<MVScene> scenes = ListPhotos(composition);
    BeginUnderFades(scenes);
    std::ranges::copy(ListTitles(composition, scenes), std::back_inserter(scenes));
    std::ranges::stable_sort(scenes, IsEarlier);
    const double tolerance = GetSlideTolerance(composition), duration = static_cast<double>(composition.duration);
    const auto isImage = [](const MVScene& scene) {
        return scene.isPhoto && scene.object->Type() == MVNodeType::ImageObject;
    };
    const auto isTitle = [](const MVScene& scene) { return !scene.isPhoto && !scene.hasLostPhoto; };
    std::vector<MVScene> row;
    for (const MVScene& scene : scenes) {
        const auto slide = std::ranges::lower_bound(slides, scene.start - 1, {}, &MVSlide::start);
        if (slide == slides.end() || !scene.BeginsWith(*slide)) continue;
        if (row.empty() || !IsWithin(composition, scene, row.back(), scenes)) {
            row.push_back(scene);
        } else if (isImage(row.back()) && isImage(scene) && !IsMostlyWithin(scene, row.back())) {
            row.back() = scene;  // in the timeline, the other one was only laid over its start
        } else if (isTitle(row.back()) && isTitle(scene) && scene.start < row.back().start + tolerance) {
            // What is there for longer, but no sketch beside something else
            const double end = std::max(row.back().end, scene.end);
            if (!scene.object->isSketch) row.back() = scene;
            row.back().end = end;
        }
    }
    // Users who fade the last photo out may leave more time behind it.
    MVScene* const last = row.empty() || row.back().hasLostPhoto ? nullptr : &row.back();
    const double seen = last ? GetLastSeenTime(*last->object) : 0;
    if (last && last->end - seen < duration - last->end) last->end = seen;
    return row;
}

std::vector<std::pair<const MVObject*, MVTimeSpan>> ListPhotoTimes(const MVSourceComposition& composition) {
    std::vector<std::pair<const MVObject*, MVTimeSpan>> times;
    for (const MVScene& photo : ListPhotos(composition)) times.emplace_back(photo.object, photo);
    return times;
}

std::vector<double> FindStartsOfTitles(const MVSourceComposition& composition) {
    std::vector<MVScene> titles = ListTitles(composition, ListPhotos(composition));
    std::ranges::stable_sort(titles, IsEarlier);
    std::vector<double> starts;
    double end = -HUGE_VAL;
    for (const MVScene& title : titles) {  // of those that are there together, only the first
        if (title.start >= end) starts.push_back(title.start);
        if (!IsNeverSeen(*title.object)) end = std::max(end, GetTimeSpan(*title.object).end);
    }
    return starts;
}
