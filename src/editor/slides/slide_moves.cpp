#include "editor/slides/slide_moves.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "editor/slides/slide_borders.h"
#include "editor/slides/slide_drawings.h"
#include "editor/slides/slide_fades.h"
#include "editor/slides/slide_keys.h"
#include "editor/slides/slide_music.h"
#include "editor/slides/slide_object_places.h"
#include "editor/slides/slide_own_lengths.h"
#include "editor/slides/slide_pictures.h"
#include "editor/slides/slide_row.h"
#include "editor/slides/slide_sound_places.h"
#include "editor/slides/slide_sounds.h"
#include "editor/slides/slide_squeezed_keys.h"
#include "editor/slides/slide_volume.h"
#include "model/time_math.h"

namespace {

using Parts = std::vector<MVObject*>;  // the object and its copies

Parts Divide(MVSourceComposition& composition, MVObject& object, size_t count) {
    Parts parts{&object};
    while (parts.size() < count) {
        MVObject& copy = composition.InsertChild(composition.IndexOfChild(object), CloneNode(object));
        // Not the text's own function, so that a text goes on naming itself after its letters.
        copy.MVObject::SetName(MakeCopyName(composition, object));
        parts.push_back(&copy);
    }
    return parts;
}

// If a parent was divided, what is attached to it follows the part on the same page.
void LinkParents(const MVDividedObjects& divided) {
    for (const auto& [original, parts] : divided) {
        for (MVObject* const part : parts) {
            const auto parents = divided.find(part->GetTransform().GetParentTransform());
            if (parents == divided.end()) continue;
            const auto getTogether = [part](const MVObject* parent) {
                return GetSharedTime(GetTimeSpan(*parent), GetTimeSpan(*part));
            };
            MVObject* const parent = *std::ranges::max_element(parents->second, {}, getTogether);
            part->GetTransform().LinkParent(&parent->GetTransform());
        }
    }
}

// A title that is attached to the object keeps the place that it has on the other slides.
void DeleteWithPage(MVSourceComposition& composition, MVObject& object, bool isOnFirst) {
    const int64_t now = std::exchange(composition.currentTime, isOnFirst ? object.GetEnd() : object.GetStart());
    composition.DeleteObject(object);
    composition.currentTime = now;
}

// What lies on a photo belongs to that.
bool IsDrawing(const MVSlideArrangement& show, const MVObject& object) {
    const MVSlideRange home = show.FindHome(object);
    if (IsSound(object) || home.Count() == 0) return false;
    return !show.IsSlideShow() || show.pages[home.first].isDrawn;
}

// True if it does so itself, or moves with a parent that does.
bool ChangesOnPage(MVObject& object, const MVSlideArrangement& show) {
    const MVSlideRange home = show.FindHome(object);
    if (home.Count() != 1) return false;
    for (MVTransform* each = &object.GetTransform(); each; each = each->GetParentTransform()) {
        if (ChangesWithin(static_cast<MVObject&>(*each->Parent()), show.pages[home.first])) return true;
    }
    return false;
}

// Lets the parts of one object know what they were, as they may meet again.
void RememberWhole(const MVSlideArrangement& show, const MVSlideMove& move, const Parts& parts, bool isDrawing) {
    const auto& [object, span, places, changes, _] = move;
    if (IsSound(*object)) return;
    const MVSlideRange home = show.FindHome(span);
    // With photos, a copied title is only the same drawing beside the original, and not behind other slides.
    const bool isTitle = isDrawing && show.IsSlideShow() && home.Count() == 1;
    const bool isCaption = !isDrawing && home.Count() == 1;  // it may have been copied from a title
    // The one behind the same slide as before goes on with what was drawn there.
    const auto followsSame = [&](const MVPlacement& place) {
        return place.pages.first > 0 && show.HasSameNext(place.pages.first - 1);
    };
    const auto own = static_cast<size_t>(std::ranges::find_if(places, followsSame) - places.begin()) % places.size();
    std::vector<size_t> rows(places.size());  // of places beside each other
    for (size_t i = 1; i < places.size(); ++i)
        rows[i] = rows[i - 1] + (places[i].pages.first > places[i - 1].pages.last);
    for (size_t i = 0; i < parts.size(); ++i) {
        const bool isElsewhere = isTitle && rows[i] != rows[own];
        if (((isCaption || changes) && i != own) || isElsewhere) SeparateDrawings({parts[i]});
    }
    // What lay over several photos, perhaps also over drawn slides beside them; also a part of it that is copied
    const bool wasOnPhotos = std::ranges::any_of(show.GetPages(home), &MVPage::ShowsPhoto);
    const bool wasPart = parts.size() > 1 && !ListEqualParts(*parts[0]).empty();
    const bool isWhole = home.Count() > 1 || wasPart;
    // On a drawn slide of which something else that moves there has made several
    const bool liesOver =
        home.Count() > 1 && std::ranges::none_of(show.GetPages(home).subspan(1), [&](const MVPage& page) {
            return CountStateKeys(*parts[0], page.start) > 0;
        });
    const bool areParts =
        !isDrawing || wasOnPhotos || liesOver || std::ranges::count(places, MVKeyMove::AsPart, &MVPlacement::keys) > 0;
    const bool isPhoto = places[0].isPhoto && IsPicture(*object);  // and no drawing with which a page begins
    if (isWhole && areParts && !isPhoto) RememberParts(parts);
}

// Words may begin earlier or later on their page than before, and remember why.
void MoveSoundTo(MVObject& sound, const MVSlideArrangement& show, const MVPlacement& place, bool follows) {
    const double before = GetTimeSpan(sound).start;
    const bool hasTitle = show.IsSlideShow() && !show.pages[0].HasPhoto();
    if (hasTitle && std::abs(before - show.begin) < show.tolerance) sound.flags |= kBeganWithTitle;
    const int64_t newStart = RoundToInteger(place.to.start), newEnd = RoundToInteger(place.to.end);
    if (place.pages.Count() == 0) {
        SetTimeSpan(sound, newStart, newEnd);
        RememberWaitForFade(sound, place.wait);
        return RememberWaitForWords(sound, show);
    }
    const MVNewPage& page = show.row[place.pages.first];
    const MVPage& source = show.pages[page.source];
    const double start = show.GetStart(place.pages.first), timeBefore = before - source.start;
    const double lead = GetLostLead(sound, source.start) - timeBefore;
    SetTimeSpan(sound, newStart, newEnd);
    const bool isLost = place.pages.first == 0 && lead > 0 && lead < GetTimeSpan(sound).GetLength();
    RememberLostLead(sound, isLost ? lead : 0);
    const double time = GetTimeSpan(sound).start - start;                // on its page
    sound.GetTransform().GetAnchor().MapKeyTimes(time - timeBefore, 1);  // a mark with which that begins stays there

    const uint32_t waitForWords = GetNote(sound.GetTransform().GetScale().userData);
    const bool hasWaited = GetWaitForFade(sound) > 0 || waitForWords > 0;
    const bool isForLength =
        page.pace == 1 && page.GetLength() < source.GetLength() - 1 && !hasWaited && timeBefore < page.typedEnd - 1;
    const double noted = GetOwnTime(sound, timeBefore);
    const double ownTime = !follows && (isForLength || noted > timeBefore) ? noted : 0;
    RememberWaitForFade(sound, place.wait);
    const double ownStart = before - waitForWords;
    RememberWaitForWords(sound, show, ownStart > source.seen + kBesideFade ? ownStart - source.start : 0);
    // If it couldn't begin earlier, as others were still heard, it may seem to be on the next page.
    const bool isLate = ownTime > 0 && 2 * time > page.GetLength();
    if (place.wait == 0 && (isLate || ownTime > std::max(time, 0.0) + 1)) RememberOwnTime(sound, time, ownTime);
}

// Each place gets a part of the object. Returns these.
Parts MoveObject(MVSourceComposition& composition, const MVSlideArrangement& show, const MVSlideMove& move,
                 MVSlideBorders& borders) {
    const auto& [object, span, places, _, follows] = move;
    const MVTimeSpan before = GetTimeSpan(*object);  // also what `span` lacks, beyond the pages
    const bool isDrawing = IsDrawing(show, *object);
    const bool liesOverPhoto = show.pages[0].photo && show.pages[0].photo != object->Serial();
    const bool isOnlyPhoto = IsPicture(*object) && std::max(places.size(), show.pages.size()) == 1 && !liesOverPhoto;
    if (isDrawing && !isOnlyPhoto) RememberDrawing(*object);
    const Parts parts = Divide(composition, *object, places.size());
    const MVSlideRange home = show.FindHome(*object);
    const double pageStart = home.Count() == 1 ? show.pages[home.first].start : HUGE_VAL;
    const double ownTime = before.start > pageStart ? GetOwnTime(*object, before.start - pageStart) : 0;
    RememberWhole(show, move, parts, isDrawing);
    for (size_t i = 0; i < parts.size(); ++i) {
        const bool isLast = places[i].pages.last == show.row.size();
        if (!isLast && !IsSound(*object)) parts[i]->flags &= ~kWasShortened;
        if (IsSound(*object)) {
            MoveSoundTo(*parts[i], show, places[i], follows);
        } else {
            const bool isOnPage = home.Count() == 1 && places[i].pages.Count() == 1;
            if (isOnPage) KeepKeyTimes(*parts[i]);
            PlaceObject(*parts[i], span, show, places[i]);
            if (isOnPage) ReturnKeyTimes(*parts[i], before.GetLength());
        }
        if (IsSound(*object) || parts.size() == 1) KeepFadeOut(composition, *parts[i], before, show.end);
        if (places[i].isPhoto && IsPicture(*object)) {
            if (!object->isSketch) RememberPhoto(*parts[i]);
        } else if (isOnlyPhoto && IsPhoto(composition, *object)) {  // it may be taken for a background
            RememberOwnLength(*parts[i], show.row[0]);
        } else if (!IsNeverSeen(*object)) {
            RememberWaitForFade(*parts[i], places[i].wait);
            const double time = GetTimeSpan(*parts[i]).start - show.GetStart(places[i].pages.first);
            const MVNewPage& page = show.row[places[i].pages.first];
            const bool isEarlier = ownTime > time + 1 && page.pace == 1 && before.start - pageStart < page.typedEnd - 1;
            if (places[i].wait == 0 && isEarlier) RememberOwnTime(*parts[i], time, ownTime);
            if (places[i].ownDuration > 0) RememberOwnDuration(*parts[i], places[i].ownDuration);
        }
        borders.Add(*parts[i], places[i], span);
    }
    return parts;
}

}  // namespace

std::vector<MVSlideMove> PlanMoves(const MVSourceComposition& composition, const MVSlideArrangement& show,
                                   const MVSlideRow& row, const std::vector<MVMusic>& allMusic) {
    std::vector<MVSlideMove> moves;
    const MVSoundPlaces sounds(composition, show, row, allMusic);
    const MVObjectPlaces objects(composition, show, row);
    for (const MVMusic& music : allMusic) {
        for (MVObject* const sound : music.sounds) {
            if (AreSongs(music)) sound->flags |= kIsSong;  // it may get as short as words
            const bool follows = sound->flags & kFollowsWords && sound != music.sounds[0];
            moves.push_back({sound, GetTimeSpan(*sound), sounds.Place(*sound, music), false, follows});
        }
    }
    const auto showsPhoto = [&](const MVNewPage& page) { return show.pages[page.source].ShowsPhoto(); };
    const bool hasFewLeft = show.row.size() == 1 || std::ranges::none_of(show.row, showsPhoto);
    const bool losesOthers = hasFewLeft && show.CountPages() > 1 && !show.isCopiedPage;
    const bool hasPhotos = std::ranges::any_of(show.pages, &MVPage::HasPhoto);
    for (MVObject& object : composition.Objects()) {
        if (IsSound(object)) continue;
        const MVSlideRange home = show.FindHome(object);
        // A large image behind several drawn slides stays their background, also on one of them.
        const bool isBackground = object.Type() == MVNodeType::ImageObject && IsLargePicture(composition, object) &&
                                  home.Count() > 1 && !show.IsSlideShow();
        if (isBackground && !(object.flags & kHasPoses)) object.flags |= kHasPoses | kIsPaper;
        const bool isOnAll = hasPhotos && show.IsForWholeShow(object);
        if (objects.IsDivided(object) && isOnAll) object.flags |= kWasOnAll;
        MVTimeSpan span = GetTimeSpan(object);
        // What lies over all of them also lasts behind the last one.
        if (home.Count() > 0) span.end = std::min(span.end, isOnAll ? show.end : show.GetTime(home).end);
        moves.push_back({&object, span, objects.Place(object), ChangesOnPage(object, show)});
        // On a single page, without photos, or among pages without it, nothing will tell it from what is only there.
        if (isOnAll && (losesOthers || objects.IsInterrupted(object))) object.flags |= kWasOnAll;
    }
    return moves;
}

MVDividedObjects MakeMoves(MVSourceComposition& composition, const MVSlideArrangement& show,
                           const std::vector<MVSlideMove>& moves, MVSlideBorders& borders) {
    MVDividedObjects divided;
    for (const MVSlideMove& move : moves) {
        if (move.places.empty()) {
            DeleteWithPage(composition, *move.object, show.FindHome(move.span).first == 0);
        } else {
            divided[&move.object->GetTransform()] = MoveObject(composition, show, move, borders);
        }
    }
    LinkParents(divided);
    return divided;
}
