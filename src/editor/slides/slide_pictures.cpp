/*
 * Measures pictures by the box around their corners, and decides from this which ones are photos,
 * which cover the frame, and what is seen of those that lie over each other. Coordinates have
 * their origin in the middle of the frame, which is 1 high and as wide as its aspect. Boxes are
 * taken at times local to the object, while spans and `seen` are times of the composition. A note
 * with the object's serial lets a photo count as one even when it is small; IsPhoto accepts either
 * that or its size.
 */
#include "editor/slides/slide_pictures.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

#include "editor/slides/slide_fades.h"
#include "editor/slides/slide_flags.h"
#include "effects/records/effect_types.h"
#include "model/shape_object.h"
#include "model/source_object.h"

namespace {

// The part within the frame: a photo that is zoomed reaches beyond that.
MVRectangle FindSeenBox(const MVSourceComposition& composition, const MVObject& object,
                        std::optional<int64_t> time = {}) {
    // With an aspect of 1.6, the frame reaches from -0.8 to 0.8. For an object that is wholly
    // outside, left ends up beyond right, so the width is negative.
    const MVRectangle box = FindBox(object, time.value_or(object.inPoint + object.duration / 2));
    const double right = composition.GetAspect() / 2;
    return {std::max(box.left, -right), std::max(box.top, -0.5), std::min(box.right, right), std::min(box.bottom, 0.5)};
}

bool FillsFrame(const MVSourceComposition& composition, const MVObject& object) {
    constexpr double kMargin = 0.04;  // drawn by eye
    // With an aspect of 1.6, the box has to reach beyond 0.76 at the sides, and beyond 0.46 at top
    // and bottom. The in point counts, not the middle of its time.
    const double right = composition.GetAspect() / 2 - kMargin, bottom = 0.5 - kMargin;
    const MVRectangle box = FindBox(object, object.inPoint);
    return box.left < -right && box.top < -bottom && box.right > right && box.bottom > bottom;
}

bool HasMask(const MVObject& photo) {
    return std::ranges::any_of(photo.GetMasks().Masks(), [](const MVMask& mask) { return mask.enabled; });
}

}  // namespace

MVRectangle FindBox(const MVObject& object, int64_t time) {
    // Starts inside out, so that the first corner sets all four sides. For a turned picture, the
    // box is larger than the picture.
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
    // Boxes that only touch don't overlap. Equal ones are compared first because a box without
    // width or height, such as that of a straight line, would fail the strict comparisons even
    // with itself.
    return a == b || (a.left < b.right && b.left < a.right && a.top < b.bottom && b.top < a.bottom);
}

bool MayLieBelowText(const MVObject& object) {
    // A shape without a fill passes at any size; a filled one, or a nested composition, must reach
    // from top to bottom.
    const auto* const shape = As<MVObjectShape>(&object);
    if (shape && shape->fillKind == MVObjectShape::None) return true;
    const MVRectangle box = FindBox(object);
    return (shape || object.Type() == MVNodeType::CompositionObject) && box.top <= -0.5 && box.bottom >= 0.5;
}

bool HasTransparentParts(const MVObject& photo) {
    // The format decides, not the pixels: an image with an alpha channel counts even if it is
    // opaque everywhere.
    return photo.Has(MVObject::Hidden) || (IsPicture(photo) && HasAlpha(photo.GetSourceFormat().GetType()));
}

bool HidesOthers(const MVObject& photo, double seen) {
    const auto showsOthers = [](const MVEffect& effect) {
        return effect.enabled && HasEffectTrait(effect.effectId, MVEffectType::AddsTransparency);
    };
    // `seen` is a time of the composition, and opacity has its keys in local time, hence the
    // origin. Alpha in the image isn't looked at here; IsHiddenBy asks for that separately.
    const double opacity = photo.GetTransform().GetOpacity().GetValueAtTime(seen - static_cast<double>(photo.origin));
    return opacity > 0.99 && photo.blendMode == 0 && photo.erasedDiscs.empty() && !HasMask(photo) &&
           std::ranges::none_of(photo.GetEffects().Effects(), showsOthers);
}

bool IsSeenBehind(const MVSourceComposition& composition, const MVObject& last, const MVObject& photo) {
    const MVRectangle box = FindSeenBox(composition, photo), behind = FindSeenBox(composition, last);
    // A twentieth of the photo behind is the margin for what counts as seen.
    const double x = behind.width() / 20, y = behind.height() / 20;
    const double middle = behind.middle().x;
    if (box.left > middle - x || box.right < middle + x) return true;  // beside it, or on one half of it
    const bool atSides = box.left > behind.left + x || box.right < behind.right - x;
    const bool aboveOrBelow = box.top > behind.top + y || box.bottom < behind.bottom - y;
    constexpr double kSmall = 0.9;
    const bool isSmall = behind.width() < kSmall * composition.GetAspect() && behind.height() < kSmall;
    // Behind a photo that fills a frame of 1.6 by 1, one from -0.3 to 0.3 at full height leaves
    // just the sides free, which isn't enough. If it is only 0.6 high as well, the other is seen
    // all around it. Behind a small photo, either is enough.
    return isSmall ? atSides || aboveOrBelow : atSides && aboveOrBelow;
}

bool IsHiddenBy(const MVSourceComposition& composition, const MVObject& photo, const MVObject& next, double seen) {
    constexpr double kMargin = 0.02;
    // Both boxes are cut to the frame, so a photo that is zoomed beyond it can still be hidden by
    // one that just fills it.
    const MVRectangle behind = FindSeenBox(composition, photo);
    const MVRectangle box = FindSeenBox(composition, next, next.GetLocalTime(seen));
    return box.left < behind.left + kMargin && box.right > behind.right - kMargin && box.top < behind.top + kMargin &&
           box.bottom > behind.bottom - kMargin && !HasTransparentParts(next) && HidesOthers(next, seen);
}

MVTimeSpan FindUncoveredTime(const MVSourceComposition& composition, const MVObject& photo) {
    MVTimeSpan seen = GetTimeSpan(photo), last;
    // Repeats until a round changes nothing, since one cut may make way for another. If the photo
    // lasts from 0 to 100, one in front that hides it from 30 to 60 does nothing at first. After
    // another has hidden it from 0 to 40, the next round moves the start on to 60. Each cut
    // shortens the span, so this comes to an end.
    while (std::exchange(last, seen) != seen) {
        for (MVObject& other : composition.Objects()) {
            if (&other == &photo) break;  // the next ones lie behind it
            // Hiding begins when the other photo has faded in, not at its start.
            const MVTimeSpan hidden{GetSeenTime(other), GetTimeSpan(other).end};
            // One that hides the middle, or leaves no more than kBesideFade, cuts neither end. So
            // the span doesn't become empty.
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

bool IsLargePicture(const MVSourceComposition& composition, const MVObject& object) {
    if (!IsPicture(object) || object.isSketch) return false;  // sketches are transparent
    const auto isLarge = [&](double time) {
        const MVQuad quad = object.GetQuadAtTime(time);
        const MVPoint diagonal = quad.corners[2] - quad.corners[0];
        // More than half of the frame's diagonal: with an aspect of 1.6, that is about 0.94. A
        // square of 0.6 has 0.85 and is small, one of 0.7 has 0.99 and is large.
        return std::hypot(diagonal.x, diagonal.y) > std::hypot(composition.GetAspect(), 1) / 2;
    };
    const auto start = static_cast<double>(object.inPoint), end = start + static_cast<double>(object.duration);
    // A picture that starts small may be zoomed later, so its size is also taken at keys of scale
    // and masks between start and end.
    const auto getsLarge = [&](const auto& value) {
        return std::ranges::any_of(
            value.Keys(), [&](const MVKey& key) { return key.time > start && key.time < end && isLarge(key.time); });
    };
    return isLarge(start) || getsLarge(object.GetTransform().GetScale()) ||
           std::ranges::any_of(object.GetMasks().Masks(),
                               [&](const MVMask& mask) { return getsLarge(mask.GetVertexPath()); });
}

bool HasLargePicture(const MVSourceComposition& composition, const MVTimeSpan& span) {
    return std::ranges::any_of(composition.Objects(), [&](const MVObject& object) {
        // Spans that only touch share no time, so a photo that ends where the span begins doesn't
        // count.
        return IsLargePicture(composition, object) && GetSharedTime(GetTimeSpan(object), span) > 0;
    });
}

bool CoversFrame(const MVSourceComposition& composition, const MVObject& object) {
    const auto* const shape = As<MVObjectShape>(&object);
    return shape && shape->fillKind != MVObjectShape::None && FillsFrame(composition, object);
}

bool HidesPhotos(const MVSourceComposition& composition, const MVObject& object) {
    const auto* const nested = As<MVObjectComposition>(&object);
    const MVSourceComposition* const scene = nested ? nested->GetSource() : nullptr;
    if (!scene) return CoversFrame(composition, object);
    // The nested composition must fill this frame, but its objects are measured against its own,
    // which may have another aspect.
    return FillsFrame(composition, object) && std::ranges::any_of(scene->Objects(), [=](const MVObject& each) {
               return CoversFrame(*scene, each) || (IsLargePicture(*scene, each) && !HasTransparentParts(each));
           });
}

// The note is the object's own serial. If it gets into an object with another serial,
// RemembersPhoto is false there, which is why RememberPhotos writes it anew for copies.
void RememberPhoto(MVObject& object) { SetNote(object.GetTransform().GetPosition().userData, object.Serial()); }

bool RemembersPhoto(const MVObject& object) {
    return GetNote(object.GetTransform().GetPosition().userData) == object.Serial();
}

void RememberPhotos(const MVSourceComposition& original, const MVSourceComposition& copy) {
    const std::vector<MVObject*> objects = original.ListObjects(), copies = copy.ListObjects();
    // Pairs them by position, so the copy must list the same objects in the same order.
    for (size_t i = 0; i < objects.size(); ++i) {
        if (RemembersPhoto(*objects[i])) RememberPhoto(*copies[i]);
    }
}

bool LayOnPhoto(const MVObject& caption) { return !IsPicture(caption) && RemembersPhoto(caption); }

bool IsPhoto(const MVSourceComposition& composition, const MVObject& object) {
    // This flag outweighs both the note and the size.
    if (!IsPicture(object) || object.flags & kHasPoses) return false;
    return RemembersPhoto(object) || IsLargePicture(composition, object);
}

bool IsPhotoBeside(const MVObject& photo, const MVObject& object) {
    if (!IsPicture(object) || object.isSketch || object.flags & kHasPoses) return false;
    const MVRectangle box = FindBox(object), other = FindBox(photo);
    // Half of one side is enough: beside a photo of 0.8 by 0.6, one of 0.3 by 0.35 counts, since
    // twice its height is 0.7.
    return 2 * box.width() > other.width() || 2 * box.height() > other.height();  // else it may be a logo, or a badge
}

std::vector<MVObject*> ListBeside(const MVSourceComposition& composition, const MVObject& photo) {
    std::vector<MVObject*> others = composition.ListObjects();
    std::erase_if(others, [&](const MVObject* each) {
        // Starts may differ by 1 at most. If `photo` isn't a picture, nothing is left in the list.
        const bool beginsThen = std::abs(each->GetStart() - photo.GetStart()) <= 1;
        return each == &photo || !beginsThen || !IsPicture(photo) || !IsPhotoBeside(photo, *each);
    });
    return others;
}
