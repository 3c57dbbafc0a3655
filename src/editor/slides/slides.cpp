#include "editor/slides/slides.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <set>
#include <utility>

#include "editor/commands/composition_commands.h"
#include "editor/commands/object_speed.h"
#include "editor/edit.h"
#include "editor/slides/slide_arrangement.h"
#include "editor/slides/slide_clipboard.h"
#include "editor/slides/slide_contents.h"
#include "editor/slides/slide_cut.h"
#include "editor/slides/slide_division.h"
#include "editor/slides/slide_exchange.h"
#include "editor/slides/slide_fades.h"
#include "editor/slides/slide_flags.h"
#include "editor/slides/slide_hidden.h"
#include "editor/slides/slide_history.h"
#include "editor/slides/slide_keys.h"
#include "editor/slides/slide_lowered_music.h"
#include "editor/slides/slide_music.h"
#include "editor/slides/slide_objects.h"
#include "editor/slides/slide_parts.h"
#include "editor/slides/slide_pictures.h"
#include "editor/slides/slide_songs.h"
#include "editor/slides/slide_sounds.h"
#include "editor/slides/slide_volume.h"
#include "model/time_math.h"
#include "project/project_items.h"

namespace {

constexpr double kFirstLength = 1000;  // in milliseconds
constexpr char kUndoName[] = "Добавить ключ анимации", kDurationChanged[] = "Изменить длительность объекта";

// Makes slides of its images and videos, or else a single one. More keys than that would let scenes float to their new
// places when they are moved later. Images are only there while no other one hides them.
void MarkFilm(MVEdit&& edit, MVSourceComposition& composition) {
    std::vector<MVObject*> seen = composition.ListObjects();
    std::erase_if(seen, [](const MVObject* object) { return IsSound(*object); });
    for (MVObject* const object : seen) {
        if (object->Type() != MVNodeType::ImageObject) continue;
        const MVTimeSpan uncovered = FindUncoveredTime(composition, *object);
        edit.Change(*object).inPoint = RoundToInteger(uncovered.start) - object->origin;
        object->duration = RoundToInteger(uncovered.GetLength());
    }
    for (MVObject* const object : seen) {
        if (!IsPicture(*object)) continue;
        edit.Change(*object).GetTransform().GetPosition().AddKeyAtTime(static_cast<double>(object->inPoint));
    }
    if (composition.duration == kNewDuration)  // nobody has chosen it
        SetCompositionDuration(edit.ChangeProject(), composition, GetLastEnd(composition));
    const auto getOrder = [](const MVObject* object) { return std::pair(object->GetStart(), !IsPicture(*object)); };
    MVObject& first = **std::ranges::min_element(seen, {}, getOrder);
    if (IsPicture(first)) return;  // a caption on it needs no mark
    edit.Change(first).GetTransform().GetAnchor().AddKeyAtTime(static_cast<double>(-first.origin));
}

auto At(std::vector<MVNewPage>& row, size_t index) { return row.begin() + static_cast<ptrdiff_t>(index); }

// In the timeline, the beginning of the first film may have been cut. The show begins with it now, and not with white.
// But if photos were put behind a title, that stays, also if it is seen over all of them.
void CloseStart(MVSourceComposition& composition, MVSlideArrangement& show) {
    const double begin = show.begin;
    if (begin < show.tolerance || !show.pages[0].ShowsPhoto()) return;
    const bool isCut =
        static_cast<double>(composition.FindObject(show.pages[0].photo)->inPoint) > begin - show.tolerance;
    const auto isEarlier = [=](const MVObject& object) { return GetTimeSpan(object).start < begin - 1; };
    const auto isSeen = [&](const MVObject& object) {
        if (IsSound(object)) return isEarlier(object) && !(object.flags & kIsSong);
        return isEarlier(object) && !IsNeverSeen(object) && !(isCut && show.IsForWholeShow(object));
    };
    if (std::ranges::any_of(composition.Objects(), isSeen)) return;
    const int64_t way = RoundToInteger(begin);
    int64_t songEnd = kFarthestTime;  // of the one that goes on beginning with the show; others follow it
    for (const MVObject& object : composition.Objects()) {
        if (object.flags & kIsSong && isEarlier(object)) songEnd = std::min(songEnd, object.GetEnd());
    }
    for (MVObject& object : composition.Objects()) {
        const MVTimeSpan span = GetTimeSpan(object);
        const bool follows = object.flags & kIsSong && object.GetStart() >= songEnd;
        const int64_t end = object.GetEnd() - way;
        if (!isEarlier(object) && !follows) {
            object.origin -= way;
        } else if (!IsSound(object)) {
            LastUntil(object, end, show);  // its fades stay at its ends
        } else if (span.end > show.end - show.tolerance && end > object.GetStart()) {
            SetTimeSpan(object, object.GetStart(), end);
            KeepFadeOut(composition, object, span, show.end);
        }
    }
    AdaptFadeIn(*composition.FindObject(show.pages[0].photo), true);  // and not with a fade over what was cut
    for (LTimeLineBookmark& bookmark : composition.bookmarks) bookmark.time = std::max<int64_t>(bookmark.time - way, 0);
    for (MVSlide& slide : show.slides) slide = {slide.start - begin, slide.end - begin};
    for (MVPage& page : show.pages) {
        page.start -= begin;
        page.end -= begin;
        page.seen -= begin;
    }
    show.end -= std::exchange(show.begin, 0);
}

void ReturnWithSelection(const MVSourceComposition& earlier, MVEditorSession& session, MVEdit& edit) {
    std::set<MVSerial> selected;
    for (const MVObject* const object : session.GetSelectedObjects()) selected.insert(object->Serial());
    ReturnShow(session, edit, earlier);
    session.GetComposition()->SelectObjects([&](const MVObject& object) { return selected.contains(object.Serial()); });
}

// The new row is that of an earlier show, with the lengths that its pages had then.
void ReturnTo(const MVSourceComposition& earlier, MVEditorSession& session, MVEdit& edit, MVSlideArrangement& show) {
    ReturnWithSelection(earlier, session, edit);
    const MVSlideArrangement now = KeepSlides(*session.GetComposition());
    for (size_t i = 0; i < show.row.size(); ++i) show.row[i].lengths = now.row[i].lengths;
    show.begin = now.begin;
}

// Gives the show its new row: that of an earlier one, if possible, or else by `arrange`.
void ChangeRow(MVEditorSession& session, MVSlideArrangement& show, const char* undoName,
               const std::function<void(MVEdit& edit)>& arrange) {
    const auto history = session.CopySlideHistory();
    const auto earlier = history->Follow(*session.GetComposition(), show);
    const std::shared_ptr<const MVCutPages> cut = session.GetEditedCut();
    {
        MVEdit edit(session, undoName);
        earlier ? ReturnTo(*earlier, session, edit, show) : arrange(edit);
    }
    history->KeepTimes(show);
    session.KeepSlideHistory(history);
    if (!earlier || !cut || !cut->slide || cut->isCopied) return;
    *cut->before = MVEarlierShow(MVSourceComposition());  // it no longer tells where the slide was pasted
    session.KeepEditedCut(cut);
}

// Afterwards, that page of the new arrangement is shown.
LResult Apply(LTaskContext& task, MVEditorSession& session, MVSlideArrangement& show, size_t page, double time = 0) {
    if (task.ShouldStop()) return LResult::Cancelled;  // not later, when only some objects have moved
    if (session.GetComposition()->GetChildren().empty()) return LResult::Failed;
    session.GetPlayback().Stop();
    // A copied slide that only moves can still be pasted as it is now.
    const std::optional<size_t> copied = FindCopiedSlide(session);
    const size_t source = copied ? show.FindPageWith(*copied) : show.pages.size();
    const auto same = std::ranges::find_if(show.row, [&](const MVNewPage& each) {
        return each.source == source && each.lengths == show.Keep(source).lengths;
    });
    const std::optional<size_t> kept =
        same != show.row.end() ? std::optional(static_cast<size_t>(same - show.row.begin())) : std::nullopt;
    ChangeRow(session, show, kUndoName, [&](MVEdit& edit) {
        MVProject& project = edit.ChangeProject();
        if (!show.row.empty()) CloseStart(*session.GetComposition(), show);
        ArrangeObjects(project, *session.GetComposition(), show);
        JoinParts(*session.GetComposition());
    });
    const std::vector<MVPage> pages = kept ? KeepSlides(*session.GetComposition()).pages : std::vector<MVPage>();
    if (kept && *kept < pages.size()) KeepCopiedSlide(session, pages[*kept].slides.first);
    session.SetCurrentTime(FindSeenTime(*session.GetComposition(), show.GetStart(page) + time));
    return LResult::Done;
}

MVSlideArrangement KeepSlides(const MVEditorSession& session) {
    return session.GetComposition() ? KeepSlides(*session.GetComposition()) : MVSlideArrangement();
}

// Users who begin with a photo will put others in place of its copies. But it can also be the background of a drawing
// that moves from one slide to the next.
void CopyOnlyPhoto(const MVSourceComposition& composition, MVSlideArrangement& show) {
    if (show.pages.size() != 1) return;
    MVSlideArrangement part = KeepSlides(composition, true);
    const auto isCopied = [&](const MVObject& object) {  // whatever was typed over it
        return object.isSketch || IsLargePicture(composition, object);
    };
    const auto hasPose = [](MVObject& object) {
        const bool isDrawn = !IsPicture(object) && object.Type() != MVNodeType::TextObject;
        return isDrawn && object.GetTransform().GetScale().HasKeys();
    };
    if (std::ranges::none_of(composition.Objects(), isCopied)) return;
    if (std::ranges::any_of(composition.Objects(), hasPose)) return;
    show = std::move(part);
    show.copiesPhoto = true;
}

LResult CopySlide(LTaskContext& task, MVEditorSession& session, size_t slide, std::optional<size_t> next,
                  bool isSilent) {
    MVSlideArrangement show = KeepSlides(session);
    if (slide >= show.slides.size()) return LResult::Failed;
    CopyOnlyPhoto(*session.GetComposition(), show);
    const size_t page = show.FindPageWith(slide);
    const size_t place = show.FindPlaceFor(page, next ? show.FindPageWith(*next) : page + 1);
    show.hasAllKeys = place == show.pages.size();
    const auto copy = show.row.insert(At(show.row, place), show.Keep(page));
    copy->isSilent = isSilent;
    return Apply(task, session, show, place);
}

// The pages whose length follows the object: those of a photo, or the one that something else fills. None if no slides
// are shown, if it is only their background, or if figures are there that have other poses on other slides.
MVSlideRange FindOwnPages(const MVEditorSession& session, const MVObject& object, const MVSlideArrangement& show) {
    const MVSlideRange home = show.FindHome(object);
    if (!session.showsStoryboard || IsSound(object) || home.Count() == 0) return {};
    const MVPage& page = show.pages[home.first];
    if (page.photo) return page.photo == object.Serial() ? home : MVSlideRange();
    const MVSourceComposition& composition = *session.GetComposition();
    if (HasLargePicture(composition, page) && !IsLargePicture(composition, object)) return {};  // lies over a photo
    const auto isFigure = [&](const MVObject& other) {
        return &other != &object && !IsPicture(other) && other.flags & kHasPoses &&
               show.FindHome(other).Has(home.first);
    };
    const bool fillsPage = home.Count() == 1 && IsThereFor(object, page, show.tolerance);
    return fillsPage && std::ranges::none_of(composition.Objects(), isFigure) ? home : MVSlideRange();
}

// The page without a photo that changes its length with the object, from `before` to `duration`: a longer one would
// cover the next page otherwise, but it only gets shorter if nothing else is there. If copied slides share the object,
// that is the current one. None if no slides are shown, or if the object still ends before the page, or did so over a
// film, which can't wait.
std::optional<size_t> FindDrawnPage(const MVEditorSession& session, const MVObject& object, int64_t before,
                                    int64_t duration, const MVSlideArrangement& show) {
    const MVSlideRange home = show.FindHome(object);
    const bool isShared = before < object.duration;
    if (!session.showsStoryboard || IsSound(object) || home.Count() == 0) return {};
    if (!isShared && (home.Count() > 1 || (show.pages.size() > 1 && show.IsForWholeShow(object)))) return {};
    const MVSourceComposition& composition = *session.GetComposition();
    const auto now = static_cast<double>(composition.currentTime);
    const size_t page = isShared ? FindPageAtTime(show.pages, now) : home.first;
    const double end = GetTimeSpan(object).end, newEnd = end + static_cast<double>(duration - before);
    const bool lastsToItsEnd = end > show.pages[page].end - show.tolerance;
    const auto isFilmThere = [&](const MVObject& other) {  // it would end before a longer show
        return other.Type() == MVNodeType::VideoObject && IsLargePicture(composition, other) &&
               GetSharedTime(GetTimeSpan(other), show.pages[page]) > 0;
    };
    const bool reachesNext =
        newEnd > show.pages[page].end + show.tolerance && std::ranges::none_of(composition.Objects(), isFilmThere);
    if (!(lastsToItsEnd || reachesNext) || show.pages[page].ShowsPhoto()) return {};
    const bool isAlone = !isShared && std::ranges::none_of(composition.Objects(), [&](const MVObject& other) {
        return &other != &object && !IsNeverSeen(other) && show.FindHome(other).Has(page);
    });
    return duration > before || isAlone ? std::optional(page) : std::nullopt;
}

// After words got longer or shorter by `way`: those `next` to them wait until they end, and so do slides. The music is
// lower for as long.
void LetOthersWait(const MVEditorSession& session, MVEdit& edit, const MVObject& words,
                   const std::vector<MVObject*>& next, int64_t way, const MVSlideArrangement& before,
                   const MVLoweredMusic& lowered) {
    LetWordsWait(edit.ChangeProject(), *session.GetComposition(), words, next, way);
    StopWaiting(edit.ChangeProject(), *session.GetComposition(), before);
    if (lowered.LastsLonger()) return;
    const MVSlideArrangement now = KeepSlides(*session.GetComposition());
    if (now.row.size() == before.row.size() && !now.row.empty()) lowered.Follow(*session.GetComposition(), {}, now);
}

// While slides keep their lengths
void SetDurationAlone(MVEditorSession& session, MVObject& object, int64_t duration, const MVSlideArrangement& show) {
    MVEdit edit(session, kDurationChanged);
    edit.GoToStartOfSlide(object);
    const auto time = static_cast<double>(session.GetComposition()->currentTime);
    const bool isOnAll = session.showsStoryboard && !IsSound(object) && show.IsForWholeShow(object);
    edit.Change(object);
    if (session.showsStoryboard && IsSound(object)) MarkLongerVoice(*session.GetComposition(), object, duration, show);
    const bool areWords = session.showsStoryboard && object.flags & kIsWords;
    const std::vector<MVObject*> next =
        areWords ? ListWordsBehind(*session.GetComposition(), object, show) : std::vector<MVObject*>();
    const MVLoweredMusic lowered(*session.GetComposition(), show, ListMusic(*session.GetComposition(), show));
    const int64_t way = duration - object.duration;
    object.duration = duration;
    if (areWords) LetOthersWait(session, edit, object, next, way, show, lowered);
    if (!isOnAll) return;
    // A new title is there on all slides. It stays on the one for which it was typed. Poses stay on their slides.
    const int64_t start = RoundToInteger(show.pages[FindPageAtTime(show.pages, time)].start);
    const bool hasPoses = !show.IsSlideShow() && HasSlideKeys(object);
    if (GetTimeSpan(object).end <= time) (hasPoses ? object.inPoint : object.origin) += start - object.GetStart();
    if (!show.IsSlideShow()) show.MarkSlides(*session.GetComposition());
}

// Other slides, on which the object isn't, still begin with its marks.
void ChangeSpeedBesideMarks(MVObject& object, double speed, bool hasSlides) {
    MVPointParameter& anchor = object.GetTransform().GetAnchor();
    std::vector<std::pair<double, uint64_t>> marks;  // their times, and flags
    for (size_t i = anchor.Keys().size(); i-- > 0;) {
        if (!IsMarkOfOther(anchor.Keys()[i])) continue;
        marks.emplace_back(static_cast<double>(object.origin) + anchor.Keys()[i].time, anchor.Keys()[i].flags);
        anchor.RemoveKey(anchor.Keys()[i]);
    }
    ChangeSpeedInPlace(object, speed, hasSlides);
    for (const auto& [time, flags] : marks)
        anchor.AddKeyAtTime(time - static_cast<double>(object.origin)).flags = flags;
}

// In the timeline, nothing else changes. A film that has stood still until its words end still does so.
void ChangeSpeedAlone(MVObject& object, double speed) {
    const int64_t end = object.GetEnd();
    const bool isPaused = object.stillFrom > 0;
    object.duration = object.GetPlayedDuration();
    object.stillFrom = 0;
    ChangeSpeedBesideMarks(object, speed, false);
    if (!isPaused || object.GetEnd() >= end) return;
    object.stillFrom = object.inPoint + object.duration;
    object.duration = end - object.GetStart();
}

// True if the object blurs or magnifies a part of a film that already has this speed: it moves with that since then.
bool HasFilmWithSpeed(const MVSourceComposition& composition, const MVObject& part, double speed) {
    return std::ranges::any_of(composition.Objects(), [&](const MVObject& film) {
        return film.Type() == MVNodeType::VideoObject && film.speed == speed && film.Type() == part.Type() &&
               &film != &part && ShowSameFile(film, part) && IsMostlyWithin(GetTimeSpan(part), GetTimeSpan(film));
    });
}

// In the timeline, a photo may have got so long that it covers the next one, without a fade. If its page gets another
// length, the photo ends with it. False if it already does, or fades.
bool UncoverNext(const MVSourceComposition& composition, MVSlideArrangement& show, size_t page) {
    const size_t next = show.GetPagesLike(page).last;
    const MVObject* const photo = composition.FindObject(show.pages[page].photo);
    MVObject* const nextPhoto = next < show.CountPages() ? composition.FindObject(show.pages[next].photo) : nullptr;
    if (!photo || !nextPhoto || show.GetFadeAfter(next - 1) == 0) return false;
    const bool comesIn = show.pages[next].fadeIn > 0 && !show.pages[next].standsStill;  // pushed in, for example
    if (HasFadedOut(*photo) || GetFadeIn(*nextPhoto) > 0 || comesIn) return false;
    show.pages[next - 1].fadeOut = show.pages[next].fadeIn = 0;
    return true;
}

// When a slide begins, from the start of a page that has become `length` long, as its clip is played more slowly. What
// fades in or out then does so for as long as before, unless that gets too short.
double SlowDown(const MVSourceComposition& composition, const MVPage& page, double time, const MVNewPage& slower,
                double length) {
    const auto slowDown = [&](double other) { return std::min(slower.SlowDown(other - page.start), length); };
    for (MVObject& object : composition.Objects()) {
        const MVTimeSpan span = GetTimeSpan(object);
        const double in = GetFadeIn(object), out = HasFadedOut(object) ? GetFadeOut(object) : 0;
        const double start = slowDown(span.start), end = slowDown(span.end);
        const double pace = std::min((end - start) * 3 / 4 / std::max(in + out, 1.0), 1.0);  // if there is no time
        if (in > 0 && IsSame(time, span.start + in)) return start + in * pace;
        if (out > 0 && IsSame(time, span.end - out)) return end - out * pace;
    }
    return slowDown(time);
}

// A clip that is played at another speed is still zoomed, and explained, with the same pictures.
void KeepPictures(const MVSourceComposition& composition, MVSlideArrangement& show, const MVSlideRange& pages,
                  const MVObject& clip, double pace) {
    for (size_t i = pages.first; i < pages.last; ++i) {
        const MVPage& source = show.pages[i];
        MVNewPage& page = show.row[i];
        page.pace = pace;
        if (clip.stillFrom > 0)
            page.played = GetTimeSpan(clip).start + static_cast<double>(clip.GetPlayedDuration()) - source.start;
        const double end = page.GetLength();
        double start = 0;  // of each slide
        for (size_t slide = 0; slide + 1 < page.lengths.size(); ++slide) {
            const double next = SlowDown(composition, source, show.slides[source.slides.first + slide].end, page, end);
            const auto rest = static_cast<double>(page.lengths.size() - slide - 1);
            page.lengths[slide] = std::max(std::min(next, end - rest) - start, 1.0);
            start += page.lengths[slide];
        }
        page.lengths.back() = std::max(end - start, 1.0);
    }
}

// After the end of its clip, a slide would be empty. If there already is a gap, the last slide of the clip closes it.
double GetLongestSlide(const MVSourceComposition& composition, const MVSlideArrangement& show, size_t page,
                       size_t slide, double length) {
    const MVObject* const photo = composition.FindObject(show.pages[page].photo);
    if (!photo) return static_cast<double>(kFarthestTime);
    const MVSlideRange all = show.GetPagesLike(page);
    const double others = show.GetStart(all.last) - show.GetStart(all.first) - length;
    const double fade = show.GetFadeAfter(all.last - 1);  // the next photo comes in over its last moments
    double rest = static_cast<double>(GetLongestDuration(*photo)) - others - fade;
    for (const MVObject& words : composition.Objects()) {  // the last film stands still until they end
        if (all.last == show.CountPages() && words.flags & kIsWords && show.FindHome(words).last == all.last)
            rest = std::max(rest, GetTimeSpan(words).end - show.pages[all.first].start - others);
    }
    const bool closesGap = slide + 1 == show.pages[all.last - 1].slides.last && rest >= 1;
    return closesGap ? rest : std::max(rest, length);
}

// True if one thing is seen on all of the page, such as a photo, and what else is there stays until the end. Several
// scenes would get out of time with the sound.
bool CanChangeLength(const MVSourceComposition& composition, const MVSlideArrangement& show, size_t page) {
    if (show.pages[page].photo) return true;
    std::vector<MVObject*> seen = composition.ListObjects();
    std::erase_if(seen, [&](const MVObject* object) {
        return IsNeverSeen(*object) || !show.FindHome(*object).Has(page) || show.IsForWholeShow(*object);
    });
    const auto fillsPage = [&](const MVObject* object) {
        return IsThereFor(*object, show.pages[page], show.tolerance);
    };
    const auto staysToEnd = [&](const MVObject* object) {
        return GetTimeSpan(*object).end > show.pages[page].end - show.tolerance;
    };
    return show.empty == 0 && std::ranges::any_of(seen, fillsPage) && std::ranges::all_of(seen, staysToEnd);
}

// True if objects that end then have keys there: these end a way, for example a zoom, and begin no slide.
bool HasOnlyEndsAt(const MVSourceComposition& composition, double time) {
    bool hasEnds = false, hasStarts = false;
    VisitSlideKeys(composition, [&](const MVObject& object, MVPropertyId, const MVKey& key, double keyTime) {
        if (!IsSame(keyTime, time)) return;
        const bool ends = std::abs(GetTimeSpan(object).end - time) < 1 && !(key.flags & kBeginsAnySlide);
        (ends ? hasEnds : hasStarts) = true;
    });
    return hasEnds && !hasStarts;
}

// What lies behind the end of a show that was made shorter: from the first slide there to the last one
struct Rest {
    int64_t start = kFarthestTime, end = 0;
};
Rest FindRest(MVSourceComposition& composition) {
    const int64_t showEnd = std::exchange(composition.duration, kFarthestTime);
    Rest rest;
    for (const MVSlide& slide : ListSlides(composition)) {
        const int64_t start = RoundToInteger(slide.start);
        if (start >= showEnd && !HasOnlyEndsAt(composition, slide.start))
            rest = {std::min(rest.start, start), start + 1000};
    }
    composition.duration = showEnd;
    for (const MVObject& object : composition.Objects()) {
        const bool isBehindEnd = !IsSound(object) && object.GetStart() >= showEnd;
        if (isBehindEnd) rest.start = std::min(rest.start, object.GetStart());
        if (isBehindEnd || (IsPhoto(composition, object) && object.GetEnd() > showEnd))
            rest.end = std::max(rest.end, object.GetEnd());
    }
    return rest;
}

// Lets the last page last until that time. False if it is too short for that, or shows several scenes.
bool SetLastLength(const MVSourceComposition& composition, MVSlideArrangement& show, int64_t end) {
    const double length = show.pages.empty() ? 0 : static_cast<double>(end) - show.pages.back().start;
    if (length < show.tolerance || !CanChangeLength(composition, show, show.pages.size() - 1)) return false;
    show.row.back().SetLength(length);
    show.empty = 0;
    show.typedDuration = static_cast<double>(end);
    show.hasTypedEnd = end < composition.duration;
    return true;
}

// What lasts until the end of the show, whenever that is: its last music, and all that lies over the whole show. If it
// `getsLonger` after it was shortened, the music that was cut off then does so, too, and nothing else.
std::vector<MVObject*> ListLasting(const MVSourceComposition& composition, const MVSlideArrangement& show,
                                   bool getsLonger) {
    const auto wasCutOff = [&](const MVObject& object) {  // and not by the user since then
        return getsLonger && object.flags & kWasShortened && GetTimeSpan(object).end > show.end - show.tolerance;
    };
    std::vector<MVObject*> lasting;
    for (MVObject& object : composition.Objects()) {
        if (IsSound(object) && wasCutOff(object)) lasting.push_back(&object);
    }
    const bool hasMusic = !lasting.empty();
    for (const MVMusic& music : ListMusic(composition, show)) {
        const double rest = static_cast<double>(music.GetEnd()) - show.end;
        const bool reachesEnd = rest > -show.tolerance && (!getsLonger || rest < show.tolerance);
        if (!hasMusic && !music.isWords && reachesEnd) lasting.push_back(music.sounds.back());
    }
    for (MVObject& object : composition.Objects()) {
        const bool isBehindEnd = object.GetStart() >= composition.duration;
        const bool isForAll = wasCutOff(object) || show.IsForWholeShow(object);
        if (!IsSound(object) && !isBehindEnd && isForAll) lasting.push_back(&object);
    }
    return lasting;
}

// Photos that are added or pasted next take the place of the page that was there.
void KeepPlaceOfDeleted(MVEditorSession& session, const MVSlideArrangement& show, size_t newPage,
                        std::shared_ptr<const MVDeletedPhoto> deleted) {
    if (show.row.empty()) return;
    const bool wasLast = newPage == show.row.size();
    const double start = show.GetStart(newPage - wasLast), end = wasLast ? HUGE_VAL : show.GetStart(newPage + 1);
    const MVSerial composition = session.GetComposition()->Serial();
    session.KeepNextSlide({{composition, start, end}, !wasLast, std::move(deleted)});
    if (wasLast) session.KeepSlideBeforePasted({composition, start, show.GetEnd()});
}

// Shows the same slide as at that time before, or if it is closed, the next one.
void StayOnSlide(MVEditorSession& session, const MVSlideArrangement& show, int64_t time,
                 std::shared_ptr<const MVDeletedPhoto> deleted) {
    MVSourceComposition& composition = *session.GetComposition();
    const size_t page = FindPageAtTime(show.pages, static_cast<double>(time));
    const auto next = std::ranges::lower_bound(show.row, page, {}, &MVNewPage::source);
    const auto newPage = static_cast<size_t>(next - show.row.begin());
    const double start = show.GetStart(newPage);
    if (next == show.row.end() || next->source != page) {
        composition.currentTime = FindSeenTime(composition, start);
        KeepPlaceOfDeleted(session, show, newPage, std::move(deleted));
    } else {
        // While it fades in, the photo before it may have been deleted.
        const bool isNext = page > 0 && std::ranges::count(show.row, page - 1, &MVNewPage::source) == 0;
        if (isNext && static_cast<double>(time) < show.pages[page].seen)
            KeepPlaceOfDeleted(session, show, newPage, std::move(deleted));
        else if (deleted)
            session.KeepNextSlide(
                {{composition.Serial(), start, show.GetStart(newPage + 1)}, false, std::move(deleted)});
        const int64_t now = time + RoundToInteger(start - show.pages[page].start);
        // It may have been behind the only photo. Where others are left, new ones go on coming to the end.
        composition.currentTime = std::min(now, composition.duration - (show.row.size() == 1));
    }
}

// What also lies on other slides is deleted on the current one alone.
MVSlideArrangement DivideDeleted(MVEditorSession& session, const std::vector<MVSerial>& objects) {
    MVSourceComposition& composition = *session.GetComposition();
    std::vector<MVObject*> deleted = composition.ListObjects();
    std::erase_if(deleted, [&](const MVObject* each) { return std::ranges::count(objects, each->Serial()) == 0; });
    MVSlideArrangement show = DivideShared(composition, deleted, MVSlideUse::Delete);
    if (!show.divided.empty()) {
        const std::vector<MVObject*> before = composition.ListObjects();
        ArrangeObjects(session.GetProject(), composition, show);
        for (MVObject& part : composition.Objects()) {  // they move as before until then
            const bool endsHere = std::abs(GetTimeSpan(part).end - show.pages[show.ownPage].start) < 1;
            if (endsHere && std::ranges::count(before, &part) == 0) DropWayOut(part, false);
        }
    }
    // Without photos, all slides stay. Their background is none, also if it is no longer on all of them.
    return show.IsSlideShow() ? KeepSlides(composition) : show;
}

}  // namespace

LResult AddSlide(LTaskContext& task, MVEditorSession& session) {
    MVSlideArrangement show = KeepSlides(session);
    if (!show.slides.empty()) {
        const LResult result = CopySlide(task, session, show.slides.size() - 1, {}, true);
        if (result != LResult::Done) return result;
        const MVPage last = KeepSlides(session).pages.back();
        session.KeepNewSlide({session.GetComposition()->Serial(), last.start, last.end});
        return result;
    }
    MVSourceComposition* const composition = session.GetComposition();
    if (!composition) return LResult::Failed;
    const double end = FindStillEnd(*composition);
    if (end == 0) {
        session.GetPlayback().Stop();
        MarkFilm(MVEdit(session, kUndoName), *composition);
        session.SetCurrentTime(0);
        return LResult::Done;
    }
    show.slides = {{0, end}};
    show.pages = {{show.slides[0], {0, 1}}};
    show.row = {{0, {GetFirstSlideLength(*composition, kFirstLength)}}};
    show.hasAllKeys = true;
    return Apply(task, session, show, 0);
}

LResult DuplicateSlide(LTaskContext& task, MVEditorSession& session, size_t slide, std::optional<size_t> next) {
    return CopySlide(task, session, slide, next, false);
}

LResult DeleteSlide(LTaskContext& task, MVEditorSession& session, size_t slide) {
    MVSlideArrangement show = KeepSlides(session);
    if (slide >= show.slides.size()) return LResult::Failed;
    const size_t page = show.FindPageWith(slide);
    const auto deleted = KeepSlideBeforeDelete(*session.GetComposition(), show, page);
    show.row.erase(At(show.row, page));
    const LResult result = Apply(task, session, show, std::min(page, std::max<size_t>(show.row.size(), 1) - 1));
    if (result != LResult::Done) return result;
    if (deleted) std::erase_if(deleted->others, [&](MVSerial each) { return session.FindObject(each) != nullptr; });
    KeepPlaceOfDeleted(session, show, page, deleted);
    return result;
}

std::optional<size_t> FindPlaceOfDeleted(const MVEditorSession& session) {
    const MVNextSlide& next = session.GetNextSlide();
    const MVSourceComposition* const composition = session.GetComposition();
    if (!composition || !next.isBehind || !next.AreShown(*composition)) return {};
    return FindSlideAtTime(ListSlides(*composition), next.start);
}

LResult MoveSlide(LTaskContext& task, MVEditorSession& session, size_t from, size_t to) {
    MVSlideArrangement show = KeepSlides(session);
    if (std::max(from, to) >= show.slides.size() || from == to) return LResult::Failed;
    const size_t page = show.FindPageWith(from), target = show.FindPageWith(to);
    if (page == target) return LResult::Done;
    show.row.erase(At(show.row, page));
    show.row.insert(At(show.row, target), show.Keep(page));
    return Apply(task, session, show, target, show.slides[from].start - show.pages[page].start);
}

LResult SetSlideLength(LTaskContext& task, MVEditorSession& session, size_t slide, double milliseconds) {
    MVSlideArrangement show = KeepSlides(session);
    if (slide >= show.slides.size() || !(milliseconds >= 1)) return LResult::Failed;
    const size_t page = show.FindPageWith(slide);
    double& length = show.row[page].lengths[slide - show.pages[page].slides.first];
    const bool isLast = slide + 1 == show.slides.size();
    if (isLast) length += std::exchange(show.empty, 0) + show.onlyWords;  // it is shown with that
    show.hasTypedEnd = isLast && milliseconds < length;
    const double longest = GetLongestSlide(*session.GetComposition(), show, page, slide, length);
    const double others = show.row[page].GetLength() - length;  // a fade may end between two milliseconds
    const double newLength = std::min(std::round(milliseconds + others) - others, longest);
    if (!UncoverNext(*session.GetComposition(), show, page) && IsSame(length, newLength)) return LResult::Done;
    length = newLength;
    show.row[page].typedEnd = show.slides[slide].end - show.pages[page].start;
    const LResult result = Apply(task, session, show, page);
    const double way = show.GetStart(page) - show.pages[page].start;  // a film may get shorter for a longer fade
    if (result == LResult::Done) session.SetCurrentTime(RoundToInteger(show.slides[slide].start + way));
    return result;
}

void SetShowDuration(MVProject& project, MVSourceComposition& composition, int64_t milliseconds) {
    const int64_t before = composition.duration;
    const Rest rest = FindRest(composition);
    if (rest.end > before && rest.end < milliseconds) {  // what was cut off earlier comes back first
        SetShowDuration(project, composition, rest.end);
        if (composition.duration == rest.end) SetShowDuration(project, composition, milliseconds);
        return;
    }
    MVSlideArrangement show = KeepSlides(composition);
    if (rest.end == 0 && SetLastLength(composition, show, milliseconds))
        return ArrangeObjects(project, composition, show);
    std::vector<MVObject*> lasting = ListLasting(composition, show, milliseconds > before);
    DropOldFades(composition);
    const MVClosingFade closingFade(composition, ListMusic(composition, show));
    std::vector<std::pair<MVObject*, MVTimeSpan>> spans;  // objects keep their lengths, also beyond the end
    for (MVObject& object : composition.Objects()) spans.emplace_back(&object, GetTimeSpan(object));
    SetCompositionDuration(project, composition, milliseconds);
    for (const auto& [object, span] : spans) object->duration = RoundToInteger(span.GetLength());
    // Figures that move on there get objects of their own on hidden slides, which have their ends.
    const std::vector<MVSerial> moving =
        milliseconds < before ? ListMovingToHidden(composition) : std::vector<MVSerial>();
    std::erase_if(lasting, [&](const MVObject* object) { return std::ranges::count(moving, object->Serial()) > 0; });
    for (MVObject* const object : lasting) {
        // What is cut off doesn't tell whether it was there for all of the show.
        const bool isForAll = IsSound(*object) || rest.end == 0 || object->flags & kWasShortened;
        const int64_t end = isForAll ? milliseconds : std::max(std::min(rest.start, milliseconds), object->GetEnd());
        const bool wasCut = milliseconds > before && object->GetEnd() == before;
        if (object->GetStart() < milliseconds && (isForAll || wasCut)) LastUntil(*object, end, show);
        // Until all that was cut off has come back
        const bool isShortened = milliseconds < before || (object->flags & kWasShortened && milliseconds < rest.end);
        object->flags &= ~kWasShortened;
        if (isForAll && isShortened) object->flags |= kWasShortened;
    }
    if (!moving.empty()) LeaveHiddenSlides(composition, moving);
    for (const auto& [object, span] : spans) {
        if (IsSound(*object)) KeepFadeOut(composition, *object, span, show.end);
    }
    closingFade.Follow(composition);
}

void ChangeShowDuration(MVEditorSession& session, int64_t milliseconds, const char* undoName) {
    const MVSourceComposition& current = *session.GetComposition();
    if (current.duration == milliseconds) return;
    std::shared_ptr<const MVUncutShow> uncut = session.GetUncutShow();
    const bool wasTyped = uncut && uncut->composition->Serial() == current.Serial();
    if (!wasTyped)
        uncut = std::make_shared<const MVUncutShow>(CloneNode(current, MVCopy::Exact), *session.CopySlideHistory());
    MVSourceComposition& before = *uncut->composition;
    const auto history = std::make_shared<MVSlideHistory>(uncut->history);
    MVSlideArrangement show = KeepSlides(before);
    const bool returns = milliseconds == before.duration;
    const bool changesLast = !returns && FindRest(before).end == 0 && SetLastLength(before, show, milliseconds);
    const auto earlier = changesLast ? history->Follow(before, show) : nullptr;
    {
        MVEdit edit(session, undoName);
        MVProject& project = edit.ChangeProject();
        if (earlier) {
            ReturnTo(*earlier, session, edit, show);
        } else {
            if (wasTyped) ReturnWithSelection(before, session, edit);
            if (changesLast) ArrangeObjects(project, *session.GetComposition(), show);
            if (!changesLast && !returns) SetShowDuration(project, *session.GetComposition(), milliseconds);
        }
    }
    if (changesLast) history->KeepTimes(show);
    if (changesLast || returns) session.KeepSlideHistory(history);
    session.KeepUncutShow(uncut);
}

void SetObjectSpeed(MVEditorSession& session, MVSerial serial, double speed) {
    MVObject* const object = session.FindObject(serial);
    if (!object || IsNearZero(speed)) return;
    MVEdit edit(session, "Изменить скорость объекта");
    if (!session.showsStoryboard) return ChangeSpeedAlone(edit.Change(*object), speed);
    edit.GoToStartOfSlide(*object);  // it may be shorter afterwards
    edit.KeepOnSlide(*object);
    MVSlideArrangement show = KeepSlides(session);
    // Only the slides of a clip get another length then. What else moves does so faster, or more slowly, on the same
    // slide, but for its poses: each would begin a slide earlier, or later.
    const bool isClip = IsPlayed(*object);
    const bool hasPoses = !isClip && object->flags & kHasPoses;
    const MVSlideRange pages = isClip ? FindOwnPages(session, *object, show) : MVSlideRange();
    const bool hasPages = pages.Count() > 0, isSameWay = speed * object->speed > 0;
    const double length = static_cast<double>(object->GetPlayedDuration()) * std::abs(object->speed / speed);
    if (hasPages) {
        // What appears while it stands still keeps its time.
        const double still = isSameWay && object->stillFrom > 0 ? static_cast<double>(object->duration) : 0;
        FitPages(*session.GetComposition(), show, pages, *object, std::max(length, still));
        if (isSameWay) KeepPictures(*session.GetComposition(), show, pages, *object, object->speed / speed);
    }
    const int64_t start = object->GetStart(), end = object->GetEnd();
    const MVSlideRange home = show.FindHome(*object);
    edit.Change(*object);
    if (IsSound(*object)) MarkLongerVoice(*session.GetComposition(), *object, RoundToInteger(length), show);
    const std::vector<MVObject*> nextWords = ListWordsBehind(*session.GetComposition(), *object, show);
    const MVLoweredMusic lowered(*session.GetComposition(), show, ListMusic(*session.GetComposition(), show));
    object->duration = object->GetPlayedDuration();
    if (!hasPages || !isSameWay) object->stillFrom = 0;
    const bool followsFilm = HasFilmWithSpeed(*session.GetComposition(), *object, speed);
    ChangeSpeedBesideMarks(*object, speed, hasPages || hasPoses || followsFilm);
    if (object->flags & kIsWords) {
        LetOthersWait(session, edit, *object, nextWords, object->GetEnd() - end, show, lowered);
    } else if (hasPages) {
        object->origin = start - object->inPoint;
        object->duration = end - start;  // its slide gets as much longer
        ArrangeObjects(edit.ChangeProject(), *session.GetComposition(), show);
    } else if (!IsSound(*object) && home.Count() > 0 && home.last <= show.GetPagesLike(home.first).last) {
        // What lies on a photo still ends with it.
        const int64_t pageEnd = RoundToInteger(show.GetTime(show.GetPagesLike(home.first)).end);
        const bool endedWithIt = static_cast<double>(pageEnd - end) < show.tolerance;
        SetTimeSpan(*object, start, endedWithIt ? std::max(end, pageEnd) : std::min(object->GetEnd(), pageEnd));
    }
}

int64_t GetObjectDuration(const MVEditorSession& session, MVObject& object) {
    if (!session.showsStoryboard) return object.duration;
    const MVSlideArrangement show = DivideShared(*session.GetComposition(), {&object}, MVSlideUse::Change);
    if (show.divided.empty() || FindOwnPages(session, object, show).Count() > 0) return object.GetPlayedDuration();
    return RoundToInteger(GetSharedTime(GetTimeSpan(object), show.pages[show.ownPage]));
}

void SetObjectDuration(MVEditorSession& session, MVSerial serial, int64_t duration) {
    MVObject* const object = session.FindObject(serial);
    const int64_t before = object ? GetObjectDuration(session, *object) : duration;
    if (duration == before) return;
    MVSlideArrangement show = KeepSlides(session);
    const auto arrange = [&](MVEdit& edit) { ArrangeObjects(edit.ChangeProject(), *session.GetComposition(), show); };
    if (const std::optional<size_t> drawn = FindDrawnPage(session, *object, before, duration, show)) {
        MVNewPage& page = show.row[*drawn];
        const double end = show.pages[*drawn].end, rest = end - GetTimeSpan(*object).end;
        const bool endedBefore = rest > show.tolerance;
        page.SetLength(page.GetLength() + static_cast<double>(duration - before) - (endedBefore ? rest : 0));
        return ChangeRow(session, show, kDurationChanged, [&](MVEdit& edit) {
            if (endedBefore) SetEnd(edit.Change(*object), RoundToInteger(end));
            arrange(edit);
        });
    }
    if (before < object->GetPlayedDuration()) {  // copied slides share it
        MVEdit edit(session, kDurationChanged);
        edit.KeepOnSlide(*object);
        edit.Change(*object).duration = std::min(duration, before);
        return;
    }
    // Texts and shapes may be shorter than the image on their slide.
    const MVSlideRange pages = IsPicture(*object) ? FindOwnPages(session, *object, show) : MVSlideRange();
    if (pages.Count() == 0) return SetDurationAlone(session, *object, duration, show);
    FitPages(*session.GetComposition(), show, pages, *object, static_cast<double>(duration));
    // The words about a film that is cut go on.
    show.hasTypedEnd = pages.last == show.CountPages() && !IsPlayed(*object) &&
                       static_cast<double>(duration) < show.GetTime(pages).GetLength();
    session.CopySlideHistory()->DivideAsBefore(show);
    ChangeRow(session, show, kDurationChanged, [&](MVEdit& edit) {
        edit.Change(*object).stillFrom = 0;
        arrange(edit);
    });
}

void FitPages(const MVSourceComposition& composition, MVSlideArrangement& show, const MVSlideRange& pages,
              const MVObject& object, double length) {
    const double before = show.GetStart(pages.last) - show.GetStart(pages.first);
    const bool isCut = UncoverNext(composition, show, pages.first);
    // Photos may last until the end, each below the next one.
    const double longer = std::max(static_cast<double>(object.duration) - before, 0.0);
    const double fade = isCut ? 0 : std::min(longer, show.GetFadeAfter(pages.last - 1));
    double rest = std::max(std::round(length) - fade, std::ceil(length / 2));  // it may be shorter than the fade
    const double pace = rest / before;
    for (size_t i = pages.first; i < pages.last; ++i) {
        const double own = i + 1 < pages.last ? std::round(show.row[i].GetLength() * pace) : rest;
        show.row[i].SetLength(std::max(own, 1.0));
        rest -= own;
    }
}

void DeleteObjects(MVEditorSession& session, const std::vector<MVSerial>& objects, const char* undoName) {
    MVEdit edit(session, undoName);
    edit.ChangeComposition();
    DeleteObjects(session, objects);
}

void DeleteObjects(MVEditorSession& session, const std::vector<MVSerial>& objects) {
    MVSourceComposition& composition = *session.GetComposition();
    const auto deleted = session.showsStoryboard ? KeepPhotoBeforeDelete(composition, objects) : nullptr;
    MVSlideArrangement show;
    if (session.showsStoryboard) {
        show = DivideDeleted(session, objects);
    } else {  // slides that were drawn are still there when the storyboard is opened again
        show = KeepSlides(composition);
        RememberCaptions(composition, objects, show);
        if (std::ranges::none_of(show.pages, &MVPage::isDrawn)) show.row.clear();
    }
    const bool hasPhotos = show.IsSlideShow() || (show.pages.size() == 1 && show.pages[0].HasPhoto());
    const bool changesPages =
        session.showsStoryboard && hasPhotos && ClosePages(composition, {objects.begin(), objects.end()}, show);
    const auto deleteAll = [&](bool sounds) {
        std::vector<const MVObject*> found;
        for (const MVSerial serial : objects) {
            const MVObject* const object = composition.FindObject(serial);
            const bool isNext = object && IsSound(*object) == sounds && std::ranges::count(found, object) == 0;
            if (isNext) found.push_back(object);
        }
        composition.DeleteObjects(found);
    };
    deleteAll(false);
    if (changesPages) {
        const int64_t time = composition.currentTime;
        ArrangeObjects(session.GetProject(), composition, show);
        JoinParts(composition);
        StayOnSlide(session, show, time, deleted);
    } else {
        show.MarkSlides(composition);
    }
    if (session.showsStoryboard) CloseSilence(composition, objects);
    deleteAll(true);  // a song that followed another one would be taken for words, and vanish with their photo
    if (session.showsStoryboard && !changesPages) StopWaiting(session.GetProject(), composition, show);
    if (changesPages) show.MarkSlides(composition);  // they may have been the last thing on a slide
    // Photos may only have had slides because a title had keys.
    const std::vector<MVSlide> left(show.pages.begin(), show.pages.end());
    if (session.showsStoryboard && !changesPages && ListSlides(composition).empty()) MarkSlides(composition, left);
}
