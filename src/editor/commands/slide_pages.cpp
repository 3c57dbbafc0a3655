#include "editor/commands/slide_pages.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "editor/commands/slide_fades.h"
#include "model/time_math.h"

namespace {

// Flags of a key of the anchor, beside those of MVKey
constexpr uint64_t kLostPhoto = uint64_t{1} << 42, kWasInFront = uint64_t{1} << 43;

// Something with which a page begins: a photo, or a title without one.
struct Scene {
    MVObject* object;
    double start, end;  // it may still be there when the next one begins
    bool hasLostPhoto = false;
};

// In the timeline, the bar of a photo may have got another start. Its slide still begins at its first key.
double GetSlideStart(const MVObject& photo) {
    const MVTimeSpan span = GetTimeSpan(photo);
    const auto keys = photo.GetTransform().GetPosition().Keys();
    const double first = keys.empty() ? span.start : static_cast<double>(photo.origin) + keys.front().time;
    return first < (span.start + span.end) / 2 ? std::max(first, span.start) : span.start;
}

// When the page begins whose photo the object has lost
std::optional<double> FindLostPhoto(const MVObject& object) {
    for (const auto& key : object.GetTransform().GetAnchor().Keys()) {
        if (key.flags & kLostPhoto) return static_cast<double>(object.origin) + key.time;
    }
    return std::nullopt;
}

// When the slide of a title begins
std::optional<double> FindSlideStart(const MVObject& title) {
    double first = HUGE_VAL;
    for (const MVPointParameter* look : {&title.GetTransform().GetPosition(), &title.GetTransform().GetAnchor()}) {
        if (look->HasKeys()) first = std::min(first, look->Keys().front().time);
    }
    if (first > static_cast<double>(title.inPoint) + 1) return std::nullopt;
    return static_cast<double>(title.origin) + first;
}

// False if photos are there for nearly all of that time, or one comes and goes.
bool IsWithoutPhoto(const MVTimeSpan& span, const std::vector<Scene>& photos) {
    double alone = 0, last = span.start;
    for (const Scene& photo : photos) {
        if (photo.start >= span.end) break;
        if (photo.start >= span.start && photo.end <= span.end) return false;
        if (photo.end <= last) continue;
        alone += std::max(photo.start - last, 0.0);
        last = photo.end;
    }
    return 4 * (alone + std::max(span.end - last, 0.0)) > span.GetLength();
}

// In order of time
std::vector<Scene> ListScenes(const MVSourceComposition& composition, const std::vector<MVSlide>& slides) {
    std::vector<Scene> photos, scenes;
    for (MVObject& object : composition.Objects()) {
        if (IsLargePicture(composition, object))
            photos.push_back({&object, GetSlideStart(object), GetTimeSpan(object).end});
    }
    const auto isEarlier = [](const Scene& a, const Scene& b) {
        return std::pair(a.start, a.end) < std::pair(b.start, b.end);
    };
    std::ranges::stable_sort(photos, isEarlier);
    // What is there together with several others is their background, or lies in front of them.
    const auto isBackground = [&](const Scene& photo) {
        int within = -1;  // without itself
        auto other = std::ranges::lower_bound(photos, photo.start, {}, &Scene::start);
        for (; other != photos.end() && other->start < photo.end; ++other) within += other->end <= photo.end;
        return within > 1;
    };
    for (const Scene& photo : photos) {
        if (!isBackground(photo)) scenes.push_back(photo);
    }
    const std::vector<Scene> withoutTitles = scenes;
    const bool hasPhotos =
        !withoutTitles.empty() || std::ranges::any_of(composition.Objects(), [](const MVObject& object) {
            return FindLostPhoto(object).has_value();
        });
    for (MVObject& object : composition.Objects()) {
        MVTimeSpan span = GetTimeSpan(object);
        span.end = std::min(span.end, static_cast<double>(composition.duration));
        const std::optional<double> lost = FindLostPhoto(object), start = lost ? lost : FindSlideStart(object);
        if (lost) {  // its page lasts until the next photo
            const auto next = std::ranges::upper_bound(withoutTitles, *lost + 1, {}, &Scene::start);
            span = {*lost, next == withoutTitles.end() ? static_cast<double>(composition.duration) : next->start};
        }
        const bool isTitle = start && (hasPhotos || object.flags & kHadPage) && !IsLargePicture(composition, object);
        if (isTitle && IsWithoutPhoto(span, withoutTitles))
            scenes.push_back({&object, *start, lost ? HUGE_VAL : span.end, lost.has_value()});
    }
    std::ranges::stable_sort(scenes, isEarlier);
    const double tolerance = GetSlideTolerance(composition);
    std::vector<Scene> row;
    for (const Scene& scene : scenes) {
        const auto slide = std::ranges::lower_bound(slides, scene.start - 1, {}, &MVSlide::start);
        const bool beginsSlide = slide != slides.end() && slide->start < scene.start + 1;
        const auto isWithin = [&](const Scene& last) {
            return scene.start < last.start + tolerance || (scene.end <= last.end && !last.hasLostPhoto);
        };
        if (beginsSlide && (row.empty() || !isWithin(row.back()))) row.push_back(scene);
    }
    return row;
}

// Which slides begin with more than a fade, and on which something that was drawn gets another pose: new slides repeat
// its whole state.
struct Marks {
    std::vector<bool> isPage, isPose;
};
Marks FindMarks(const MVSourceComposition& composition, const std::vector<MVSlide>& slides) {
    Marks marks{std::vector<bool>(slides.size()), std::vector<bool>(slides.size())};
    for (MVObject& object : composition.Objects()) {
        const bool isDrawn = !IsPicture(object) && !IsSound(object) && object.Type() != MVNodeType::TextObject;
        MVTransform& transform = object.GetTransform();
        for (const MVSlideLook& look : kSlideLooks) {
            const MVAnimationBase* const parameter = FindLook(object, look.id);
            if (!parameter || look.id == MVPropertyId::Opacity) continue;
            for (const double keyTime : parameter->CopyKeyTimes()) {
                const double time = static_cast<double>(object.origin) + keyTime;
                const auto found = std::ranges::lower_bound(slides, time - kTolerance, {}, &MVSlide::start);
                if (found == slides.end() || !IsSame(found->start, time)) continue;
                marks.isPage[found - slides.begin()] = true;
                if (isDrawn && look.id == MVPropertyId::Position && transform.GetScale().FindKeyAtTime(keyTime) &&
                    transform.GetRotation().FindKeyAtTime(keyTime))
                    marks.isPose[found - slides.begin()] = true;
            }
        }
    }
    return marks;
}

// True if something is seen that begins during that time.
bool BeginsAnything(const MVSourceComposition& composition, const MVTimeSpan& span) {
    return std::ranges::any_of(composition.Objects(), [&](const MVObject& object) {
        const double start = GetTimeSpan(object).start;
        return !IsSound(object) && start >= span.start && start < span.end;
    });
}

// `next` is null if the photo ends with its last page.
void FindFades(const MVSourceComposition& composition, const Scene& photo, const Scene* next, MVPage* first,
               MVPage* last) {
    first->seen = std::max(first->seen, GetSeenTime(*photo.object));
    if (first->fadeIn == 0 && FadesOverLast(*photo.object)) first->fadeIn = GetFadeIn(*photo.object);
    if (!next) {
        last->fadeOut = GetCutFadeOut(*photo.object);
        return;
    }
    const double both = photo.end - next->start;
    const bool isLaterInFront = IsLaterInFront(composition, *photo.object, *next->object);
    if (!isLaterInFront || HasFadedOut(*photo.object)) last->fadeOut = both;
    isLaterInFront ? last[1].fadeIn = both : last[1].seen = photo.end;
}

}  // namespace

bool IsLargePicture(const MVSourceComposition& composition, const MVObject& object) {
    if (!IsPicture(object)) return false;
    const MVQuad quad = object.GetQuadAtTime(static_cast<double>(object.inPoint));
    const MVPoint diagonal = quad.corners[2] - quad.corners[0];
    return std::hypot(diagonal.x, diagonal.y) > std::hypot(composition.GetAspect(), 1) / 2;
}

std::vector<MVPage> ListPages(const MVSourceComposition& composition, const std::vector<MVSlide>& slides, bool isPart) {
    const Marks marks = FindMarks(composition, slides);
    const double tolerance = GetSlideTolerance(composition);
    std::vector<Scene> scenes = ListScenes(composition, slides);
    if (scenes.size() == 1 && !isPart) scenes.clear();
    std::vector<MVPage> pages;
    std::vector<size_t> scenePages;  // the page with which each scene begins
    for (size_t i = 0; i < slides.size(); ++i) {
        const size_t next = scenePages.size();
        const bool beginsScene = next < scenes.size() && slides[i].start > scenes[next].start - 1;
        // Without a scene. The last frame of a photo may have a key.
        const double slack = std::min(tolerance, slides[i].GetLength() / 2);
        const bool isAlone = next == 0 || scenes[next - 1].end < slides[i].start + slack;
        const bool beginsPage =
            pages.empty() || scenes.empty() || beginsScene || marks.isPose[i] || (isAlone && marks.isPage[i]);
        if (beginsScene) scenePages.push_back(pages.size());
        if (beginsPage) pages.push_back({slides[i], {i, i}});
        pages.back().slides.last = i + 1;
        pages.back().end = slides[i].end;
    }
    for (size_t i = 0; i < scenePages.size(); ++i) {
        const Scene& scene = scenes[i];
        const bool goesOn = i + 1 < scenes.size() && scene.end > scenes[i + 1].start + tolerance;
        const double end = goesOn ? scenes[i + 1].start : scene.end;
        MVPage* const first = &pages[scenePages[i]];
        MVPage* last = first;
        while (last != &pages.back() && last[1].start < end - tolerance) ++last;
        first->hasLostPhoto = scene.hasLostPhoto;
        const bool isFilled = end > last->end - tolerance || !BeginsAnything(composition, {end, last->end});
        if (!isFilled || IsSound(*scene.object)) continue;
        for (MVPage* page = first; page <= last; ++page) {
            page->photo = scene.hasLostPhoto ? 0 : scene.object->Serial();
            page->goesOn = page != first;
        }
        if (scene.hasLostPhoto) continue;
        FindFades(composition, scene, goesOn ? &scenes[i + 1] : nullptr, first, last);
    }
    // The first photo had nothing yet over which it could fade in.
    const bool isUsual = std::ranges::any_of(pages, [](const MVPage& page) { return page.fadeIn > 0; });
    MVObject* const first = isUsual ? composition.FindObject(pages[0].photo) : nullptr;
    if (first) pages[0].fadeIn = GetFadeIn(*first);
    for (size_t i = 1; i < pages.size(); ++i) {  // it also fades in if it begins with one of these
        if (pages[i].goesOn) pages[i].fadeIn = pages[i - 1].fadeIn;
    }
    return pages;
}

size_t FindPageAtTime(const std::vector<MVPage>& pages, double milliseconds) {
    const auto start = [](const MVPage& page) { return std::floor(page.start); };
    const auto after = std::ranges::upper_bound(pages, milliseconds, {}, start);
    return after == pages.begin() ? 0 : static_cast<size_t>(after - pages.begin()) - 1;
}

std::vector<MVSlideRange> GroupSlides(const MVSourceComposition& composition, const std::vector<MVSlide>& slides) {
    std::vector<MVSlideRange> groups;
    for (const MVPage& page : ListPages(composition, slides)) groups.resize(page.slides.last, page.slides);
    return groups;
}

void RememberFades(const MVSourceComposition& composition, const std::vector<MVPage>& pages) {
    for (const MVPage& page : pages) {
        const bool isFirst = &page == &pages[0];
        MVObject* const photo = isFirst || page.fadeIn > 0 ? composition.FindObject(page.photo) : nullptr;
        if (photo) RememberFade(*photo, isFirst, page.fadeIn > 0);
    }
}

void MarkLostPhoto(MVObject& remaining, const MVPage& page, bool wasInFront) {
    const double time = page.start - static_cast<double>(remaining.origin);
    uint64_t& flags = remaining.GetTransform().GetAnchor().AddKeyAtTime(time).flags;
    flags = (flags & ~kWasInFront) | kLostPhoto | (wasInFront ? kWasInFront : 0);
}

bool ForgetLostPhoto(MVObject& remaining) {
    MVPointParameter& anchor = remaining.GetTransform().GetAnchor();
    const auto mark = std::ranges::find_if(anchor.Keys(), [](const MVKey& key) { return key.flags & kLostPhoto; });
    if (mark == anchor.Keys().end()) return false;
    const bool wasInFront = mark->flags & kWasInFront;
    anchor.RemoveKey(*mark);
    return wasInFront;
}
