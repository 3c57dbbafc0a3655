#include "editor/commands/slide_pages.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <optional>
#include <ranges>
#include <span>

#include "editor/commands/slide_fades.h"
#include "effects/records/effect_types.h"
#include "model/shape_object.h"
#include "model/source_object.h"
#include "model/time_math.h"

namespace {

// Something with which a page begins: a photo, or a title without one. It may still be there when the next one begins.
struct Scene : MVTimeSpan {
    MVObject* object;
    bool isPhoto = false;
    bool hasLostPhoto = false;
    MVTimeSpan alone = {};  // when a photo neither comes nor goes
    bool goesOn = false;    // beside photos that cover most of it, or while they come in
};
bool IsEarlier(const Scene& a, const Scene& b) {  // what has lost its photo comes before titles that begin with it
    return std::tuple(a.start, !a.hasLostPhoto, a.end) < std::tuple(b.start, !b.hasLostPhoto, b.end);
}
bool BeginsWith(const Scene& scene, const MVSlide& slide) {  // their times are rounded
    return slide.start >= scene.start - 1 && slide.start < scene.start + 1;
}

// The key at which the page begins whose photo the object has lost; null if there is none
const MVKey* FindLostPhoto(const MVObject& object) {
    const auto keys = object.GetTransform().GetAnchor().Keys();
    const auto mark = std::ranges::find_if(keys, [](const MVKey& key) { return key.flags & kLostPhoto; });
    return mark == keys.end() ? nullptr : &*mark;
}

// True if photos are there only for a moment: they fade, or the ends of the title were set by eye.
bool IsWithoutPhoto(const MVTimeSpan& span, const std::vector<Scene>& photos) {
    double shared = 0, withFades = 0;
    for (const Scene& photo : photos) {
        if (photo.start >= span.end) break;
        withFades += std::max(GetSharedTime(span, photo), 0.0);
        const double both = std::max(GetSharedTime(span, photo.alone), 0.0);
        if (4 * both > photo.GetLength()) return false;
        shared += both;
    }
    return 3 * shared < span.GetLength() && 4 * withFades < 3 * span.GetLength();
}

// True if it has rested until then, and moves while the slide lasts, and perhaps while the next photo fades in.
bool LeavesOn(MVObject& object, const MVSlide& slide) {
    if (GetTimeSpan(object).end < slide.end - 1) return false;
    const auto leaves = [start = slide.start - static_cast<double>(object.origin)](const auto& value) {
        const auto keys = value.Keys();
        const size_t last = keys.size() - 1;
        return keys.size() > 1 && std::abs(keys[last - 1].time - start) < 1 &&
               !(keys[last].value == keys[last - 1].value) &&
               (last == 1 || keys[last - 2].value == keys[last - 1].value);
    };
    return std::ranges::any_of(kSlideLooks, [&](const MVSlideLook& look) {
        MVAnimationBase* const parameter = FindLook(object, look.id);
        return parameter && VisitParameter(*parameter, leaves);
    });
}

// In or out
bool DoesAnythingFade(const MVSourceComposition& composition, const MVTimeSpan& slide) {
    const double least = std::min(kBesideFade, slide.GetLength() / 2);
    return std::ranges::any_of(composition.Objects(), [&](MVObject& object) {
        const MVTimeSpan span = GetTimeSpan(object);
        return GetSharedTime({span.start, GetSeenTime(object)}, slide) > least ||
               GetSharedTime({span.end - GetFadeOut(object), span.end}, slide) > least || LeavesOn(object, slide);
    });
}

double GetSharedTime(const Scene& photo, const std::vector<Scene>& others) {
    double shared = 0;
    for (const Scene& other : others)
        shared += std::max(GetSharedTime(photo.alone, other.alone), 0.0);  // without fades
    return shared;
}

// The part within the frame: a photo that is zoomed reaches beyond that.
MVRectangle FindSeenBox(const MVSourceComposition& composition, const MVObject& object,
                        std::optional<int64_t> time = {}) {
    const MVRectangle box = FindBox(object, time.value_or(object.inPoint + object.duration / 2));
    const double right = composition.GetAspect() / 2;
    return {std::max(box.left, -right), std::max(box.top, -0.5), std::min(box.right, right), std::min(box.bottom, 0.5)};
}

// True if the photo behind this one is seen, too: a part of a smaller one, or more than the sides of one that is only
// wider.
bool IsSeenBehind(const MVSourceComposition& composition, const MVObject& last, const MVObject& photo) {
    const MVRectangle box = FindSeenBox(composition, photo), behind = FindSeenBox(composition, last);
    const double x = behind.width() / 20, y = behind.height() / 20;
    const double middle = behind.middle().x;
    if (box.left > middle - x || box.right < middle + x) return true;  // beside it, or on one half of it
    const bool atSides = box.left > behind.left + x || box.right < behind.right - x;
    const bool aboveOrBelow = box.top > behind.top + y || box.bottom < behind.bottom - y;
    constexpr double kSmall = 0.9;
    const bool isSmall = behind.width() < kSmall * composition.GetAspect() && behind.height() < kSmall;
    return isSmall ? atSides || aboveOrBelow : atSides && aboveOrBelow;
}

// True if several others are there during most of its time: it lies behind them, or in front. A film is rather seen
// between what was inserted into it.
bool IsBackground(const Scene& photo, const std::vector<Scene>& all) {
    int count = 0;
    double covered = 0, last = -HUGE_VAL;  // the middle of the last one: what comes before is seen beside it
    auto other = std::ranges::lower_bound(all, photo.start, {}, &Scene::start);
    for (; other != all.end() && other->start < photo.end; ++other) {
        if (other->object == photo.object || other->end > photo.end || other->start < last) continue;
        last = (other->start + other->end) / 2;
        ++count;
        covered += other->GetLength();
    }
    return count > 1 && 2 * covered > photo.GetLength();
}

bool FillsFrame(const MVSourceComposition& composition, const MVObject& object) {
    constexpr double kMargin = 0.04;  // drawn by eye
    const double right = composition.GetAspect() / 2 - kMargin, bottom = 0.5 - kMargin;
    const MVRectangle box = FindBox(object, object.inPoint);
    return box.left < -right && box.top < -bottom && box.right > right && box.bottom > bottom;
}

// Those behind it are also seen while its eye is closed.
bool HasTransparentParts(const MVObject& photo) {
    return photo.Has(MVObject::Hidden) || (IsPicture(photo) && HasAlpha(photo.GetSourceFormat().GetType()));
}

bool HasMask(const MVObject& photo) {
    return std::ranges::any_of(photo.GetMasks().Masks(), [](const MVMask& mask) { return mask.enabled; });
}

// False for a double exposure, for example
bool HidesOthers(const MVObject& photo, double seen) {
    const auto showsOthers = [](const MVEffect& effect) {
        return effect.enabled && HasEffectTrait(effect.effectId, MVEffectType::AddsTransparency);
    };
    const double opacity = photo.GetTransform().GetOpacity().GetValueAtTime(seen - static_cast<double>(photo.origin));
    return opacity > 0.99 && photo.blendMode == 0 && photo.erasedDiscs.empty() && !HasMask(photo) &&
           std::ranges::none_of(photo.GetEffects().Effects(), showsOthers);
}

// True for a frame around photos, smoke over one, its magnified detail, or a drawn title, for example: there mostly is
// an opaque photo behind it, or all of one. Others may only have transparent corners. `photos` begins with what is in
// front.
bool IsFrame(const Scene& picture, const std::vector<Scene>& photos) {
    const auto isOpaque = [](const Scene& photo) {
        return !HasTransparentParts(*photo.object) && HidesOthers(*photo.object, photo.alone.start);
    };
    if (isOpaque(picture)) return false;
    double shared = 0;
    for (const Scene& behind : photos | std::views::reverse) {
        if (behind.object == picture.object) break;
        const bool hasOwnTime = isOpaque(behind) || behind.start > picture.start + kBesideFade;
        if (hasOwnTime && IsMostlyWithin(behind.alone, picture.alone)) return true;  // also between long titles
        if (isOpaque(behind)) shared += std::max(GetSharedTime(picture.alone, behind.alone), 0.0);  // without fades
    }
    return 2 * shared > picture.alone.GetLength();
}

// True if the next photo hides all of this one as soon as it has faded in.
bool IsHiddenBy(const MVSourceComposition& composition, const MVObject& photo, const MVObject& next, double seen) {
    constexpr double kMargin = 0.02;
    const MVRectangle behind = FindSeenBox(composition, photo);
    const MVRectangle box = FindSeenBox(composition, next, next.GetLocalTime(seen));
    return box.left < behind.left + kMargin && box.right > behind.right - kMargin && box.top < behind.top + kMargin &&
           box.bottom > behind.bottom - kMargin && !HasTransparentParts(next) && HidesOthers(next, seen);
}

// True if photos come and go in front of it, and it is never seen alone, or still beside the last one.
bool LiesBehindOthers(const MVSourceComposition& composition, const Scene& photo, std::span<const Scene> inFront) {
    bool isSeenBeside = false, isHiddenAtEnd = false;
    for (const Scene& other : inFront) {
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
void EndBelowOthers(const MVSourceComposition& composition, std::vector<Scene>& photos) {
    for (size_t i = photos.size(); i-- > 1;) {  // while those in front still have their own ends
        Scene& photo = photos[i];
        if (photo.object->GetSourceDuration() > 0) continue;
        if (LiesBehindOthers(composition, photo, std::span(photos).first(i))) continue;
        const auto coversEnd = [&](const Scene& other) {  // there may be a gap of some frames behind it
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
std::vector<Scene> ListPhotos(const MVSourceComposition& composition) {
    std::vector<Scene> all, small, photos;
    for (MVObject& object : composition.Objects()) {
        if (!IsPhoto(composition, object)) continue;
        Scene photo{{GetSlideStart(object), GetTimeSpan(object).end}, &object, true};
        photo.alone = {GetSeenTime(object) + GetEntrance(object), photo.end - GetFadeOut(object)};
        const double open = GetOpenTime(object);
        if (open < photo.alone.end) photo.alone.start = std::max(photo.alone.start, open);
        (IsLargePicture(composition, object) ? all : small).push_back(photo);
    }
    const std::vector<Scene> large = all;
    std::erase_if(all, [&](const Scene& photo) { return IsFrame(photo, large); });
    EndBelowOthers(composition, all);
    // In the timeline, the user may have put them onto others, or made a collage of them.
    std::ranges::stable_sort(small, IsEarlier);
    for (const Scene& photo : small) {
        if (2 * GetSharedTime(photo, all) <= photo.GetLength()) all.push_back(photo);
    }
    std::ranges::reverse(all);  // a sketch in front of a photo has no page
    std::ranges::stable_sort(all, IsEarlier);
    std::ranges::remove_copy_if(all, std::back_inserter(photos),
                                [&](const Scene& photo) { return IsBackground(photo, all); });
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
std::vector<Scene> ListTitles(const MVSourceComposition& composition, const std::vector<Scene>& photos) {
    const auto end = static_cast<double>(composition.duration);
    const auto needsPage = [](const MVObject& object) {
        return FindLostPhoto(object) || object.isSketch || LayOnPhoto(object);
    };
    const bool hasPhotos = !photos.empty() || std::ranges::any_of(composition.Objects(), needsPage);
    std::vector<Scene> titles;
    for (MVObject& object : composition.Objects()) {
        const bool isLarge = IsPhoto(composition, object) || IsLargePicture(composition, object);
        if (isLarge || !(hasPhotos || object.flags & kHadPage)) continue;
        if (photos.empty() && !needsPage(object) && LiesOverCaption(composition, object)) continue;
        const MVTimeSpan span = GetTimeSpan(object);
        if (const MVKey* const mark = FindLostPhoto(object)) {  // its page lasts until the next photo
            const double start = static_cast<double>(object.origin) + mark->time;
            const auto next = std::ranges::upper_bound(photos, start + 1, {}, &Scene::start);
            const MVTimeSpan page{start, next == photos.end() ? end : next->start};
            if (IsWithoutPhoto(page, photos)) titles.push_back({page, &object, false, true});
        } else if (!IsNeverSeen(object)) {
            const double last = std::min(span.end, end), seen = std::min(GetSeenTime(object), (span.start + last) / 2);
            if (IsWithoutPhoto({seen, last}, photos)) titles.push_back({{GetSlideStart(object), last}, &object});
        }
    }
    return titles;
}

// In the timeline, a photo may have got an earlier start than its slide, so that the one before it fades out over that.
// Then its page begins with this fade.
void BeginUnderFades(std::vector<Scene>& photos) {
    for (size_t i = 1; i < photos.size(); ++i) {
        const Scene& last = photos[i - 1];
        Scene& next = photos[i];
        const double fade = last.end - GetFadeOut(*last.object), start = GetTimeSpan(*next.object).start;
        const bool isOverStart = std::abs(start - fade) < kBesideFade && std::abs(last.end - next.start) < kBesideFade;
        if (isOverStart && fade > last.start && fade < last.end - kBesideFade) next.start = fade;
    }
}

// True if the scene needs no page of its own, as it lies within the last one. `scenes` are all of them, in order.
bool IsWithin(const MVSourceComposition& composition, const Scene& scene, const Scene& last,
              const std::vector<Scene>& scenes) {
    const double tolerance = GetSlideTolerance(composition), duration = static_cast<double>(composition.duration);
    if (scene.start < last.start + tolerance) return true;
    // What is left on a page without its photo may disappear before that ends.
    if (scene.end > (last.hasLostPhoto ? std::min(last.end, GetTimeSpan(*last.object).end) : last.end)) return false;
    // A photo still has a slide, unless the longer one is seen beside it, or again later.
    if (!scene.isPhoto || (last.isPhoto && IsSeenBehind(composition, *last.object, *scene.object))) return true;
    double end = scene.end;  // together with what follows it at once
    for (const Scene& next : scenes) {
        if (next.start > scene.start && next.start < end + tolerance) end = std::max(end, next.end);
    }
    return std::min(last.end, duration) >= end + tolerance;
}

// In order of time
std::vector<Scene> ListScenes(const MVSourceComposition& composition, const std::vector<MVSlide>& slides) {
    std::vector<Scene> scenes = ListPhotos(composition);
    BeginUnderFades(scenes);
    std::ranges::copy(ListTitles(composition, scenes), std::back_inserter(scenes));
    std::ranges::stable_sort(scenes, IsEarlier);
    const double tolerance = GetSlideTolerance(composition), duration = static_cast<double>(composition.duration);
    const auto isImage = [](const Scene& scene) {
        return scene.isPhoto && scene.object->Type() == MVNodeType::ImageObject;
    };
    const auto isTitle = [](const Scene& scene) { return !scene.isPhoto && !scene.hasLostPhoto; };
    std::vector<Scene> row;
    for (const Scene& scene : scenes) {
        const auto slide = std::ranges::lower_bound(slides, scene.start - 1, {}, &MVSlide::start);
        if (slide == slides.end() || !BeginsWith(scene, *slide)) continue;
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
    Scene* const last = row.empty() || row.back().hasLostPhoto ? nullptr : &row.back();
    const double seen = last ? GetLastSeenTime(*last->object) : 0;
    if (last && last->end - seen < duration - last->end) last->end = seen;
    return row;
}

// Which slides begin with more than a fade, on which something that was drawn or typed gets another pose, and which
// were made without a photo
struct Marks {
    std::vector<bool> isPage, isPose, isDrawn;
    std::vector<MVTimeSpan> changing;  // when there is what changes there, but neither comes nor goes
};
Marks FindMarks(const MVSourceComposition& composition, const std::vector<MVSlide>& slides) {
    const std::vector<bool> none(slides.size());
    Marks marks{none, none, none, std::vector<MVTimeSpan>(slides.size(), {HUGE_VAL, -HUGE_VAL})};
    VisitSlideKeys(composition, [&](MVObject& object, MVPropertyId look, const MVKey& key, double time) {
        const auto found = std::ranges::lower_bound(slides, time - kTolerance, {}, &MVSlide::start);
        if (found == slides.end() || !IsSame(found->start, time)) return;
        const auto slide = static_cast<size_t>(found - slides.begin());
        if (key.flags & kBeginsDrawnPage) marks.isDrawn[slide] = true;
        const MVTimeSpan span = GetTimeSpan(object);
        const bool mayBegin = object.flags & kHasPoses || look == MVPropertyId::Anchor;
        const bool isWithin = !mayBegin && time > span.start + 1 && time < span.end - 1;
        // A logo over several slides may fade on one of them.
        const MVTimeSpan own = look == MVPropertyId::Opacity ? MVTimeSpan{time, time + 1} : span;
        MVTimeSpan& changing = marks.changing[slide];
        changing = isWithin ? MVTimeSpan{std::min(changing.start, own.start), std::max(changing.end, own.end)}
                            : MVTimeSpan{-HUGE_VAL, HUGE_VAL};
        const bool isAtEnd = IsPicture(object) && time > span.end - 1 && !(key.flags & kBeginsAnySlide);
        if (look == MVPropertyId::Opacity || isAtEnd) return;
        marks.isPage[slide] = true;
        // Photos may zoom, and what lies on them may fly in and grow. That isn't another slide.
        const bool isCopied = object.flags & kHasPoses;
        if (isCopied ? HasPose(object, time) : !IsPicture(object) && CountStateKeys(object, time) == 3)
            marks.isPose[slide] = true;
    });
    return marks;
}

// True if something that has come since the start of the scene is still seen after that time.
bool ShowsMore(const MVSourceComposition& composition, const Scene& scene, double time) {
    const double tolerance = GetSlideTolerance(composition);
    return std::ranges::any_of(composition.Objects(), [&](const MVObject& object) {
        const MVTimeSpan span = GetTimeSpan(object);
        const bool isInShow = object.GetStart() < composition.duration;
        return !IsNeverSeen(object) && isInShow && span.start > scene.start - tolerance && span.end > time + tolerance;
    });
}

// True if anything is seen before and after that time.
bool GoesOn(const MVSourceComposition& composition, double time) {
    const double tolerance = GetSlideTolerance(composition);
    return std::ranges::any_of(composition.Objects(), [&](const MVObject& object) {
        const MVTimeSpan span = GetTimeSpan(object);
        return !IsNeverSeen(object) && span.start < time - tolerance && span.end > time + tolerance;
    });
}

// True if only what came with the last of these pages changes then: it was animated in the timeline after that page
// was drawn.
bool IsPartOfDrawnPage(const MVTimeSpan& changing, const std::vector<MVPage>& pages, double tolerance) {
    return !pages.empty() && pages.back().isDrawn && changing.GetLength() > 0 &&
           changing.start > pages.back().start - tolerance;
}

// Divides the slides into pages. For each scene, `firstPages` gets the one with which it begins.
std::vector<MVPage> DivideSlides(const MVSourceComposition& composition, const std::vector<MVSlide>& slides,
                                 const std::vector<Scene>& scenes, std::vector<size_t>& firstPages) {
    const Marks marks = FindMarks(composition, slides);
    const bool haveParts = std::ranges::count(marks.isDrawn, true) > 1 || HasDrawnSlides(composition);
    std::vector<MVPage> pages;
    for (size_t i = 0; i < slides.size(); ++i) {
        const double start = slides[i].start;
        const size_t next = firstPages.size();
        const Scene* const last = next > 0 ? &scenes[next - 1] : nullptr;
        const bool beginsScene = next < scenes.size() && BeginsWith(scenes[next], slides[i]);
        // Without a scene. The last frame of a photo may have a key.
        const double slack = std::min(GetSlideTolerance(composition), slides[i].GetLength() / 2);
        // So is a slide behind all that is left of the last photo: it may show what lies over all slides.
        const bool isWhite =
            last && last->hasLostPhoto && next == scenes.size() && !ShowsMore(composition, *last, start);
        // A title is one page, whatever moves there, but a drawn film has a page for each slide.
        constexpr double kLongestTitle = 20'000;  // in milliseconds
        const bool isFilm = last && !last->isPhoto && !last->hasLostPhoto && last->GetLength() > kLongestTitle;
        const bool isAlone = !last || last->end < start + slack || isWhite || isFilm;
        const bool isBehindPhoto = last && !last->hasLostPhoto && std::abs(start - last->end) < 1;
        // A photo that fades out may end over a drawn page, which goes on. The time behind the last photo is a page.
        const bool goesOn = isBehindPhoto && pages.back().isDrawn && GoesOn(composition, start);
        const bool isBehind = isBehindPhoto && next == scenes.size();
        const bool isPart = haveParts && IsPartOfDrawnPage(marks.changing[i], pages, GetSlideTolerance(composition));
        const bool isDrawn = !isPart && (scenes.empty() || (isAlone && marks.isPage[i]));
        const bool beginsPage =
            pages.empty() || beginsScene || marks.isDrawn[i] || marks.isPose[i] || (!goesOn && (isBehind || isDrawn));
        if (beginsScene) firstPages.push_back(pages.size());
        if (beginsPage) {
            pages.push_back({slides[i], {i, i}});
            pages.back().isDrawn = marks.isDrawn[i];
        }
        pages.back().slides.last = i + 1;
        pages.back().end = slides[i].end;
    }
    return pages;
}

// How much of a clip's end is only seen while the next photo or title comes in over it, or while it fades out itself
double FindLentEnd(const Scene& clip, const Scene& next) {
    if (clip.object->GetSourceDuration() == 0) return 0;
    const double seen = GetSeenTime(*next.object) + GetEntrance(*next.object, clip.end - next.start);
    const bool goesOn = clip.end >= seen + kBesideFade && !HasFadedOut(*clip.object);  // behind the next photo
    const auto end = static_cast<double>(clip.object->origin + clip.object->GetFullDuration());
    return goesOn ? 0 : std::max(std::min(end, clip.end) - next.start, 0.0);
}

// `next` is null if the photo ends with its last page.
void FindFades(const MVSourceComposition& composition, const Scene& photo, const Scene* next, MVPage* first,
               MVPage* last) {
    first->seen = std::max(first->seen, GetSeenTime(*photo.object) + GetEntrance(*photo.object));
    if (first->fadeIn == 0 && FadesOverLast(*photo.object)) first->fadeIn = GetFadeIn(*photo.object);
    if (first->fadeIn == 0) first->fadeIn = GetEntrance(*photo.object);
    if (!next) {
        const bool isCutByEnd = last->end > static_cast<double>(composition.duration) - 1;  // the rest is no fade
        last->fadeOut = std::max(isCutByEnd ? 0 : photo.end - last->end, GetCutFadeOut(*photo.object));
        return;
    }
    // A title may reach over the next photo for less than its fade.
    const double fadeIn = photo.isPhoto || !next->isPhoto ? 0 : GetFadeIn(*next->object);
    const double both = std::max(photo.end - next->start, fadeIn);
    // Where both change, the later one may only do so together with the other one for now, and through white elsewhere.
    const bool isThroughWhite = FadesOverNext(*photo.object) && FadesAlone(*next->object);
    const bool isLaterInFront = IsLaterInFront(composition, *photo.object, *next->object) && !isThroughWhite;
    MVPage& nextPage = last[1];
    if (!isLaterInFront || HasFadedOut(*photo.object)) last->fadeOut = both;
    if (isLaterInFront) {
        nextPage.fadeIn = both;
        nextPage.seen = next->start + GetEntrance(*next->object, both);
    } else {
        nextPage.seen = photo.end;
    }
    last->lentEnd = FindLentEnd(photo, *next);
    nextPage.standsStill = !ComesIn(*next->object, both);
}

// Gives the scene's photo to its pages, the first ones of `pages`. `next` is null for the last scene.
void SetPhoto(const MVSourceComposition& composition, const Scene& scene, const Scene* next, std::span<MVPage> pages) {
    const double tolerance = GetSlideTolerance(composition);
    if (next && scene.end <= next->start + tolerance) next = nullptr;
    const double end = next ? next->start : scene.end;
    MVPage *const first = &pages.front(), *last = first;
    const bool isTitle = !scene.hasLostPhoto && !scene.isPhoto;
    // What comes after a page that has lost its photo may be a page of its own. So is a drawn slide, though a photo may
    // fade out over it.
    const auto isOn = [&](const MVPage& page) {
        return page.start < end - (page.isDrawn ? page.GetLength() / 2 : tolerance);
    };
    while (!scene.hasLostPhoto && last != &pages.back() && isOn(last[1])) ++last;
    for (MVPage* page = first; page <= last; ++page) {
        page->isDrawn &= isTitle && !scene.object->isSketch;
        if (page->isDrawn) continue;  // titles come and go there
        page->hasLostPhoto = scene.hasLostPhoto;
        if (scene.hasLostPhoto) page->lostPhoto = FindLostPhoto(*scene.object)->flags >> kMarkShift & kPhotoMark;
        page->photo = scene.hasLostPhoto ? 0 : scene.object->Serial();
        page->goesOn = page != first && !isTitle;
        page->isTitle = isTitle;
    }
    last->rest = std::max(last->end - end, 0.0);
    const bool isNextTitle = next && !next->hasLostPhoto && !next->isPhoto;
    if (!scene.hasLostPhoto && !(isTitle && isNextTitle)) FindFades(composition, scene, next, first, last);
}

// In the timeline, the show may have got much longer than its last drawing. A logo that was added there may last as
// long.
double FindEmptyRest(const MVSourceComposition& composition, const MVTimeSpan& page) {
    constexpr double kShortestRest = 10'000;  // in milliseconds; what is there may also be shorter than its slide
    constexpr double kEmptyPage = 5000;       // nothing tells how long a white page was
    const double earliest = page.start + GetSlideTolerance(composition);
    const bool isForSong = LastsForSong(composition);
    double seen = page.start, drawn = page.start;
    for (const MVObject& object : composition.Objects()) {
        const MVTimeSpan span = GetTimeSpan(object);
        if (IsNeverSeen(object) || GetSharedTime(span, page) <= 0) continue;
        const double end = std::min(span.end, page.end);
        seen = std::max(seen, end);
        const bool isDrawn = !IsPicture(object) && object.flags & kHasPoses;
        if (isDrawn || span.start >= page.start) drawn = std::max(drawn, end);
    }
    if (drawn > earliest) seen = drawn;
    if (seen <= earliest && !isForSong) return 0;  // a white slide is as long as the one of which it was a copy
    if (seen <= earliest) seen = page.start + kEmptyPage;
    const double rest = page.end - seen;
    return rest >= (isForSong ? 0 : kShortestRest) ? rest : 0;
}

// True for the only photo if it is there on all slides.
bool HasBackground(const MVSourceComposition& composition, const std::vector<Scene>& scenes,
                   const std::vector<MVSlide>& slides) {
    const double tolerance = GetSlideTolerance(composition);
    return scenes.size() == 1 && !scenes[0].hasLostPhoto && !RemembersPhoto(*scenes[0].object) &&
           !(scenes[0].object->GetSourceDuration() > 0 && HasOnlyFades(composition)) &&
           scenes[0].start < slides.front().start + tolerance && scenes[0].end > slides.back().start + tolerance;
}

}  // namespace

MVRectangle FindBox(const MVObject& object, int64_t time) {
    MVRectangle box{HUGE_VAL, HUGE_VAL, -HUGE_VAL, -HUGE_VAL};
    for (const MVPoint corner : object.GetQuadAtTime(static_cast<double>(time)).corners) {
        box = {std::min(box.left, corner.x), std::min(box.top, corner.y), std::max(box.right, corner.x),
               std::max(box.bottom, corner.y)};
    }
    return box;
}

MVRectangle FindBox(const MVObject& object) { return FindBox(object, object.inPoint + object.duration / 2); }

bool Overlap(const MVObject& object, const MVObject& other) {
    const MVRectangle a = FindBox(object), b = FindBox(other);
    return a == b || (a.left < b.right && b.left < a.right && a.top < b.bottom && b.top < a.bottom);
}

bool MayLieBelowText(const MVObject& object) {
    const auto* const shape = As<MVObjectShape>(&object);
    if (shape && shape->fillKind == MVObjectShape::None) return true;
    const MVRectangle box = FindBox(object);
    return (shape || object.Type() == MVNodeType::CompositionObject) && box.top <= -0.5 && box.bottom >= 0.5;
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

bool RemembersPhoto(const MVObject& object) {
    return GetNote(object.GetTransform().GetPosition().userData) == object.Serial();
}
bool LayOnPhoto(const MVObject& caption) { return !IsPicture(caption) && RemembersPhoto(caption); }

bool IsLargePicture(const MVSourceComposition& composition, const MVObject& object) {
    if (!IsPicture(object) || object.isSketch) return false;  // sketches are transparent
    const auto isLarge = [&](double time) {
        const MVQuad quad = object.GetQuadAtTime(time);
        const MVPoint diagonal = quad.corners[2] - quad.corners[0];
        return std::hypot(diagonal.x, diagonal.y) > std::hypot(composition.GetAspect(), 1) / 2;
    };
    const auto start = static_cast<double>(object.inPoint), end = start + static_cast<double>(object.duration);
    const auto getsLarge = [&](const auto& value) {
        return std::ranges::any_of(
            value.Keys(), [&](const MVKey& key) { return key.time > start && key.time < end && isLarge(key.time); });
    };
    return isLarge(start) || getsLarge(object.GetTransform().GetScale()) ||
           std::ranges::any_of(object.GetMasks().Masks(),
                               [&](const MVMask& mask) { return getsLarge(mask.GetVertexPath()); });
}

bool CoversFrame(const MVSourceComposition& composition, const MVObject& object) {
    const auto* const shape = As<MVObjectShape>(&object);
    return shape && shape->fillKind != MVObjectShape::None && FillsFrame(composition, object);
}

bool HidesPhotos(const MVSourceComposition& composition, const MVObject& object) {
    const auto* const nested = As<MVObjectComposition>(&object);
    const MVSourceComposition* const scene = nested ? nested->GetSource() : nullptr;
    if (!scene) return CoversFrame(composition, object);
    return FillsFrame(composition, object) && std::ranges::any_of(scene->Objects(), [=](const MVObject& each) {
               return CoversFrame(*scene, each) || (IsLargePicture(*scene, each) && !HasTransparentParts(each));
           });
}

bool IsPhoto(const MVSourceComposition& composition, const MVObject& object) {
    if (!IsPicture(object) || object.flags & kHasPoses) return false;
    return RemembersPhoto(object) || IsLargePicture(composition, object);
}

bool HasLargePicture(const MVSourceComposition& composition, const MVTimeSpan& span) {
    return std::ranges::any_of(composition.Objects(), [&](const MVObject& object) {
        return IsLargePicture(composition, object) && GetSharedTime(GetTimeSpan(object), span) > 0;
    });
}

bool HasOwnPose(MVObject& object, const MVPage& page) {
    if (!HasPose(object, page.start)) return false;
    if (object.flags & kHasPoses) return true;
    const MVKey* const mark = FindLostPhoto(object);  // a title may have been deleted there before
    if (mark && IsSame(mark->time + static_cast<double>(object.origin), page.start)) return true;
    const auto keys = object.GetTransform().GetPosition().Keys();
    const auto isMoved = [&](const auto& key) { return key.value != keys.front().value; };
    return std::ranges::any_of(keys, isMoved);
}

bool HasDrawnSlides(const MVSourceComposition& composition) {
    return std::ranges::any_of(composition.Objects(),
                               [](const MVObject& object) { return !IsPicture(object) && object.flags & kHasPoses; });
}

std::vector<std::pair<const MVObject*, MVTimeSpan>> ListPhotoTimes(const MVSourceComposition& composition) {
    std::vector<std::pair<const MVObject*, MVTimeSpan>> times;
    for (const Scene& photo : ListPhotos(composition)) times.emplace_back(photo.object, photo);
    return times;
}

MVTimeSpan FindUncoveredTime(const MVSourceComposition& composition, const MVObject& photo) {
    MVTimeSpan seen = GetTimeSpan(photo), last;
    while (std::exchange(last, seen) != seen) {
        for (MVObject& other : composition.Objects()) {
            if (&other == &photo) break;  // the next ones lie behind it
            const MVTimeSpan hidden{GetSeenTime(other), GetTimeSpan(other).end};
            const bool hidesStart = hidden.start <= seen.start && hidden.end < seen.end - kBesideFade;
            const bool hidesEnd = hidden.end >= seen.end && hidden.start > seen.start + kBesideFade;
            if (!hidesStart && !hidesEnd) continue;
            if (!IsLargePicture(composition, other) || !IsHiddenBy(composition, photo, other, hidden.start)) continue;
            if (hidesStart) seen.start = std::max(seen.start, hidden.end);
            if (hidesEnd) seen.end = std::min(seen.end, hidden.start);
        }
    }
    return seen;
}

std::vector<double> FindStartsOfTitles(const MVSourceComposition& composition) {
    std::vector<Scene> titles = ListTitles(composition, ListPhotos(composition));
    std::ranges::stable_sort(titles, IsEarlier);
    std::vector<double> starts;
    double end = -HUGE_VAL;
    for (const Scene& title : titles) {  // of those that are there together, only the first
        if (title.start >= end) starts.push_back(title.start);
        if (!IsNeverSeen(*title.object)) end = std::max(end, GetTimeSpan(*title.object).end);
    }
    return starts;
}

// A photo may be shown in parts, such as its details. The last one gets longer or shorter, unless it is only there for
// a moment: words for others stay with these. A clip always goes on, or stands still, at its end. What fades in or out
// does so for as long as before.
void SetMainSlide(const MVSourceComposition& composition, const std::vector<MVSlide>& slides, MVPage& page) {
    MVObject* const photo = composition.FindObject(page.photo);
    const bool isClip = photo && photo->GetSourceDuration() > 0;
    const auto beginsPart = [&](size_t slide) {
        return !photo || (!isClip && CountStateKeys(*photo, slides[slide].start) > 0);
    };
    std::vector<MVSlideRange> parts;  // since it has faded in
    for (size_t i = page.slides.first; i < page.slides.last; ++i) {
        if (slides[i].start <= page.seen - kBesideFade) continue;
        if (parts.empty() || beginsPart(i)) parts.push_back({i, i});
        parts.back().last = i + 1;
    }
    const auto getLength = [&](const MVSlideRange& part) {
        return slides[part.last - 1].end - slides[part.first].start;
    };
    MVSlideRange own;  // the part that gets longer
    double length = 0, least = 0;
    for (const MVSlideRange& part : parts) {
        if (2 * getLength(part) < length) continue;
        own = part;
        least = std::exchange(length, getLength(part)) / 2;
    }
    if (own.Count() == 0) return;
    size_t main = own.last - 1;
    while (main > own.first && DoesAnythingFade(composition, slides[main])) --main;
    page.main = main - page.slides.first;
    if (least > 0) page.shortestMain = std::max(least - (getLength(own) - slides[main].GetLength()), 1.0);
}

std::vector<MVPage> ListPages(const MVSourceComposition& composition, const std::vector<MVSlide>& slides, bool isPart) {
    std::vector<Scene> scenes = ListScenes(composition, slides);
    if (!isPart && HasBackground(composition, scenes, slides)) scenes.clear();
    std::vector<size_t> firstPages;
    std::vector<MVPage> pages = DivideSlides(composition, slides, scenes, firstPages);
    for (size_t i = 0; i < firstPages.size(); ++i) {
        const Scene* const next = i + 1 < firstPages.size() ? &scenes[i + 1] : nullptr;
        const size_t first = firstPages[i];
        Scene scene = scenes[i];
        if (next && scene.goesOn) scene.end = std::max(scene.end, GetTimeSpan(*scene.object).end);
        SetPhoto(composition, scene, next, std::span(pages).subspan(first));
        if (first == 0 || !scenes[i].isPhoto) continue;
        MVPage& page = pages[first];
        const MVPage& before = pages[first - 1];
        page.cut = std::clamp<double>(scenes[i].object->inPoint, 0, before.rest);
    }
    if (!pages.empty() && !pages.back().photo) pages.back().rest = FindEmptyRest(composition, pages.back());
    // The first photo had nothing yet over which it could fade in.
    const bool isUsual = std::ranges::any_of(pages, [](const MVPage& page) { return page.fadeIn > 0; });
    MVObject* const first = isUsual ? composition.FindObject(pages[0].photo) : nullptr;
    if (first && !FadesAlone(*first)) pages[0].fadeIn = std::max(GetFadeIn(*first), GetEntrance(*first));
    for (MVPage& page : pages) SetMainSlide(composition, slides, page);
    return pages;
}

size_t FindPageAtTime(const std::vector<MVPage>& pages, double milliseconds) {
    const auto start = [](const MVPage& page) { return std::floor(page.start); };
    const auto after = std::ranges::upper_bound(pages, milliseconds, {}, start);
    return after == pages.begin() ? 0 : static_cast<size_t>(after - pages.begin()) - 1;
}

MVTimeSpan FindPart(const MVSourceComposition& composition, const std::vector<MVSlide>& slides, const MVPage& page,
                    double milliseconds) {
    constexpr double kShortestPart = 4000;  // in milliseconds
    MVObject* const photo = page.ShowsPhoto() ? composition.FindObject(page.photo) : nullptr;
    if (!photo) return page;
    std::vector<MVTimeSpan> parts;  // each begins where the photo gets another place or size, and not where it fades
    size_t poses = 0;               // it may keep its size on some of them
    for (const MVSlide& slide : std::span(slides).subspan(page.slides.first, page.slides.Count())) {
        const size_t keys = CountStateKeys(*photo, slide.start);
        if (parts.empty() || keys > 0) parts.push_back(slide);
        parts.back().end = slide.end;
        poses += keys > 1;
    }
    const auto isPart = [](const MVTimeSpan& part) { return part.GetLength() >= kShortestPart; };
    if (poses < 2 || !std::ranges::all_of(parts, isPart)) return page;
    return parts[FindSlideAtTime(parts, milliseconds)];
}

bool IsBehindLastPage(const MVSourceComposition& composition, const std::vector<MVPage>& pages, double milliseconds) {
    const auto end = static_cast<double>(composition.duration);
    return milliseconds > (pages.empty() ? end : pages.back().end - pages.back().rest) - 1;  // the sum of lengths
}

std::vector<MVSlideRange> GroupSlides(const std::vector<MVPage>& pages) {
    std::vector<MVSlideRange> groups;
    for (const MVPage& page : pages) groups.resize(page.slides.last, page.slides);
    return groups;
}

bool IsPhotoBeside(const MVObject& photo, const MVObject& object) {
    if (!IsPicture(object) || object.isSketch || object.flags & kHasPoses) return false;
    const MVRectangle box = FindBox(object), other = FindBox(photo);
    return 2 * box.width() > other.width() || 2 * box.height() > other.height();  // else it may be a logo, or a badge
}

std::vector<MVObject*> ListBeside(const MVSourceComposition& composition, const MVObject& photo) {
    std::vector<MVObject*> others = composition.ListObjects();
    std::erase_if(others, [&](const MVObject* each) {
        const bool beginsThen = std::abs(each->GetStart() - photo.GetStart()) <= 1;
        return each == &photo || !beginsThen || !IsPicture(photo) || !IsPhotoBeside(photo, *each);
    });
    return others;
}

bool IsBeforePhoto(const MVSourceComposition& composition, const MVPage& page, const MVObject& caption) {
    MVObject* const photo = composition.FindObject(page.photo);
    double fade = photo ? std::max(GetFadeIn(*photo), GetEntrance(*photo)) : 0;
    if (fade == 0 && !page.standsStill) fade = page.fadeIn;  // a mask that opens, for example
    const double slack = std::max(std::min(kBesideFade, fade / 2), GetSlideTolerance(composition));  // set by eye
    return GetTimeSpan(caption).start < page.start + fade - slack && GetWaitForFade(caption) == 0;
}

void RememberPages(const MVSourceComposition& composition, const std::vector<MVPage>& pages) {
    for (const MVPage& page : pages) {
        const bool isFirst = &page == &pages[0];
        MVObject* const photo = composition.FindObject(page.photo);
        MVObject* const last = isFirst || page.goesOn ? nullptr : composition.FindObject((&page)[-1].photo);
        // Where both change, either of them may only do so for now, together with the other one.
        if (last && page.fadeIn == 0) RememberFadeOut(*last, (&page)[-1].fadeOut > 0 && HasFadedOut(*last));
        if (!photo) continue;
        if (IsPicture(*photo)) SetSlideKeys(*photo, page.start, page.seen, GetSlideTolerance(composition));
        const bool fadesAlone = isFirst || page.fadeIn == 0;  // the latter behind a hard cut, or white
        RememberFade(*photo, fadesAlone, page.fadeIn);
        for (MVObject* const other : ListBeside(composition, *photo)) RememberFade(*other, fadesAlone, page.fadeIn);
        if (last && page.fadeIn > 0 && GetEntrance(*photo) > 0) RememberWayOut(*last, page.start);
    }
}

void RememberPhoto(MVObject& object) { SetNote(object.GetTransform().GetPosition().userData, object.Serial()); }

void RememberPhotos(const MVSourceComposition& original, const MVSourceComposition& copy) {
    const std::vector<MVObject*> objects = original.ListObjects(), copies = copy.ListObjects();
    for (size_t i = 0; i < objects.size(); ++i) {
        if (RemembersPhoto(*objects[i])) RememberPhoto(*copies[i]);
    }
}

void RememberDrawnPages(const MVSourceComposition& composition, const std::vector<double>& starts) {
    const bool hasPictures = std::ranges::any_of(composition.Objects(), IsPicture);
    VisitSlideKeys(composition, [&](MVObject& object, MVPropertyId look, MVKey& key, double time) {
        const auto found = std::ranges::lower_bound(starts, time - 0.5);  // they may lie between two milliseconds
        // A drawing that fades begins no page of its own when photos are there.
        const bool isFade = hasPictures && look == MVPropertyId::Opacity && !IsPicture(object);
        // A zoom ends with its photo. What marks an empty slide behind that is a key of the anchor.
        const bool isEnd = IsPicture(object) && look != MVPropertyId::Anchor && IsSame(GetTimeSpan(object).end, time);
        const bool isFirst = !isFade && !isEnd && found != starts.end() && *found < time + 0.5;
        key.flags = isFirst ? key.flags | kBeginsDrawnPage : key.flags & ~uint64_t{kBeginsDrawnPage};
    });
}

void MarkLostPhoto(MVObject& remaining, const MVPage& page, bool wasInFront) {
    const double time = page.start - static_cast<double>(remaining.origin);
    MVPointParameter& anchor = remaining.GetTransform().GetAnchor();
    const MVKey* const before = anchor.FindKeyAtTime(time);
    if (before && before->flags & kLostPhoto) return;
    ForgetLostPhoto(remaining);  // that of a later page, which is now part of this one
    const uint64_t photo = page.photo ? GetPhotoMark(page.photo) : page.lostPhoto;
    uint64_t& flags = anchor.AddKeyAtTime(time).flags;
    flags = (flags & ~kWasInFront) | kLostPhoto | (wasInFront ? kWasInFront : 0) | photo << kMarkShift;
}

bool HasLostPhoto(const MVSourceComposition& composition, int64_t time) {
    const std::vector<MVPage> pages = ListPages(composition, ListSlides(composition));
    return time < composition.duration && !pages.empty() &&
           pages[FindPageAtTime(pages, static_cast<double>(time))].hasLostPhoto;
}

bool ForgetLostPhoto(MVObject& remaining, bool isNew) {
    MVPointParameter& anchor = remaining.GetTransform().GetAnchor();
    const MVKey* const mark = FindLostPhoto(remaining);
    if (!mark) return isNew;
    const bool wasInFront = mark->flags & kWasInFront;
    anchor.RemoveKey(*mark);
    return wasInFront;
}
