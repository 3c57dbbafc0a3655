#include "editor/slides/slide_clipboard.h"

#include <algorithm>

#include "editor/commands/selection_commands.h"
#include "editor/slides/slide_arrangement.h"
#include "editor/slides/slide_contents.h"
#include "editor/slides/slide_cut.h"
#include "editor/slides/slide_lowered_music.h"
#include "editor/slides/slide_parts.h"
#include "editor/slides/slide_pictures.h"
#include "editor/slides/slides.h"
#include "model/time_math.h"

namespace {

// In the timeline, something may have begun before the first slide.
void CutTo(MVObject& object, const MVTimeSpan& page) {
    const int64_t end = std::min(object.GetEnd(), RoundToInteger(page.end));
    object.inPoint += std::max<int64_t>(RoundToInteger(page.start) - object.GetStart(), 0);
    object.duration = end - object.GetStart();
}

// On their page, only headings and logos stay parts of what lies over others, too.
void ForgetWholes(MVSourceComposition& composition, const MVSlideArrangement& show, size_t page) {
    for (MVObject& object : composition.Objects()) {
        const auto isPart = [&](const MVObject& other) { return GetWhole(other) == GetWhole(object); };
        const bool isOfHeading =  // here, or in the film from which it was pasted
            show.FindHome(object).Count() > 1 || GetWhole(object) != object.Serial() ||
            std::ranges::count_if(composition.Objects(), isPart) > 1;
        const bool isLogo = show.IsSlideShow() && show.IsForWholeShow(object);
        const bool isDrawing = !show.pages[page].HasPhoto() && !isLogo;  // then it leads to the next slide
        if (isDrawing || !isOfHeading) ForgetWhole(object);
    }
}

// Leaves the sounds of a page alone, as its words: a speech from another page may go on there.
void KeepOnlyWords(MVSourceComposition& composition, const std::vector<MVObject*>& content) {
    for (MVObject* const object : composition.ListObjects()) {
        if (!IsSound(*object)) continue;
        const bool isHere = std::ranges::count(content, object) > 0;
        isHere ? void(object->flags |= kIsWords) : composition.DeleteObject(*object);
    }
}

// The composition with nothing but the page on which the slide is, at its time. All of it is selected, and so is a mark
// for the page itself, which may be empty. Music isn't on any slide.
std::unique_ptr<MVSourceComposition> ClonePage(const MVSourceComposition& composition, size_t slide) {
    auto clone = std::make_unique<MVSourceComposition>(composition, MVCopy::Exact);
    RememberWholes(composition, *clone);
    MVSlideArrangement show = KeepSlides(*clone);
    const size_t index = show.FindPageWith(slide);
    const double start = show.pages[index].start;
    ForgetWholes(*clone, show, index);
    const std::vector<MVObject*> content = ListContents(*clone, show)[show.GetPagesLike(index).first];
    auto lower = MVLoweredMusic(*clone, show, ListMusic(*clone, show)).ListFor(show.GetTime(show.GetPagesLike(index)));
    const auto words = std::ranges::find_if(content, [](const MVObject* each) { return IsSound(*each); });
    const int64_t wordsStart = words == content.end() ? 0 : (*words)->GetStart();
    KeepOnlyWords(*clone, content);
    show.row = {show.row[index]};
    show.isCopiedPage = true;
    MVProject none;
    ArrangeObjects(none, *clone, show);
    const MVTimeSpan all{show.begin, show.GetStart(1)};
    for (MVObject* const object : clone->ListObjects()) {
        // The last words may begin behind the end of a clip.
        if (!IsSound(*object) && GetSharedTime(GetTimeSpan(*object), all) < 1) clone->DeleteObject(*object);
    }
    clone->ClearSelection();
    for (MVObject& object : clone->Objects()) {
        object.flags &= ~kWasOnAll;
        const bool hadPage = std::ranges::count(show.pages, object.Serial(), &MVPage::photo) > 0;  // not lay over one
        if (hadPage && IsPhoto(*clone, object)) object.flags |= kHadPage;
        if (!IsSound(object)) CutTo(object, all);
        object.origin += RoundToInteger(start - show.begin);
        object.selected = true;
    }
    MVObject& mark = clone->AppendChild(std::make_unique<MVObjectNull>(""));
    SetTimeSpan(mark, RoundToInteger(start), RoundToInteger(start + all.GetLength()));
    mark.GetTransform().GetAnchor().AddKeyAtTime(0);
    mark.flags |= kIsSlide;
    // Words that have waited for a fade no longer do.
    const int64_t way = words == content.end() ? 0 : (*words)->GetStart() - wordsStart;
    for (MVKey& key : lower) key.time += static_cast<double>(way - mark.origin);
    mark.GetVolume().ReplaceKeys(std::move(lower));
    mark.selected = true;
    return clone;
}

bool HasSlide(const MVEditorSession& session, size_t slide) {
    return session.GetComposition() && slide < ListSlides(*session.GetComposition()).size();
}

// The commands are for the slide. What was selected on it may also be on others.
void SelectNothing(MVEditorSession& session) {
    session.GetComposition()->ClearSelection();
    KeepSelected(session);
}

// Where a slide that was cut and pasted can return to, unless it has changed since then
std::map<MVSerial, size_t> ListHomes(const MVEditorSession& session, size_t slide) {
    const std::shared_ptr<const MVCutPages>& last = session.GetEditedCut();
    if (!last || !last->slide || last->isCopied) return {};
    const MVSourceComposition& composition = *session.GetComposition();
    const std::optional<size_t> pasted = last->before->FindShownSlide(composition);
    const MVSlideArrangement show = KeepSlides(composition);
    const bool isSame = pasted && show.FindPageWith(*pasted) == show.FindPageWith(slide);
    return isSame ? last->pages : std::map<MVSerial, size_t>();
}

void KeepTaken(MVEditorSession& session, const MVCutPages& taken) {
    session.ForgetCut();  // also what undo could bring back
    session.KeepCut(std::make_shared<MVCutPages>(taken));
}

}  // namespace

void CopyWholeSlide(MVEditorSession& session, size_t slide) {
    if (!HasSlide(session, slide)) return;
    session.GetClipboard().Copy(ClonePage(*session.GetComposition(), slide).get());
    KeepCopiedSlide(session, slide);
}

void KeepCopiedSlide(MVEditorSession& session, size_t slide) {
    const auto before = std::make_shared<MVEarlierShow>(*session.GetComposition());
    KeepTaken(session, {.slide = slide, .isCopied = true, .before = before});
}

std::optional<size_t> FindCopiedSlide(const MVEditorSession& session) {
    const std::shared_ptr<const MVCutPages> copied = session.GetCut() ? session.GetCut() : session.GetEditedCut();
    if (!copied || !copied->isCopied) return {};
    if (session.GetCut()) return copied->slide;
    return copied->before->FindSameSlide(*copied->slide, *session.GetComposition());
}

LResult CutWholeSlide(LTaskContext& task, MVEditorSession& session, size_t slide) {
    if (!HasSlide(session, slide)) return LResult::Failed;
    const MVSourceComposition& composition = *session.GetComposition();
    const auto clone = ClonePage(composition, slide);
    const auto history = session.CopySlideHistory();
    history->KeepPlaces(composition);
    std::map<MVSerial, size_t> pages = ListHomes(session, slide);
    const std::vector<MVSlideRange> groups = GroupSlides(ListPages(composition, ListSlides(composition)));
    const bool isLast = groups[slide].last == groups.size();
    if (const LResult result = DeleteSlide(task, session, slide); result != LResult::Done) return result;
    const bool wasOnly = ListSlides(composition).empty();  // everything is still there
    for (MVObject* const object : clone->ListObjects()) {  // a speech goes on with the next slide
        if (!wasOnly && IsSound(*object) && composition.FindObject(object->Serial())) object->flags |= kStayed;
    }
    session.GetClipboard().Copy(clone.get());
    if (const std::optional<size_t> page = session.CopySlideHistory()->FindLastTaken())
        pages[composition.Serial()] = *page;
    KeepTaken(session, {.slide = slide,
                        .hadPhotos = true,
                        .areWhole = true,
                        .before = std::make_shared<MVEarlierShow>(MVSourceComposition()),  // not pasted yet
                        .history = history,
                        .pages = std::move(pages)});
    SelectNothing(session);
    if (isLast) session.SetCurrentTime(composition.duration);  // so that it returns to the end
    return LResult::Done;
}

void KeepPastedSlide(MVEditorSession& session) {
    const std::shared_ptr<const MVCutPages>& cut = session.GetEditedCut();
    if (cut && cut->slide && !cut->isCopied) *cut->before = MVEarlierShow(*session.GetComposition());
}

bool RepeatCopiedSlide(MVEditorSession& session) {
    const std::optional<size_t> slide = FindCopiedSlide(session);
    if (!slide || !session.showsStoryboard) return false;
    const MVSourceComposition& composition = *session.GetComposition();
    const MVSlideArrangement before = KeepSlides(composition);
    const MVShownSlides& last = session.GetSlideBeforePasted();
    const double time = last.AreShown(composition) ? last.end + 1 : static_cast<double>(composition.currentTime);
    const bool isAtEnd = time > before.end || IsBehindLastPage(composition, before.pages, time);
    const size_t next = isAtEnd ? before.slides.size() : FindSlideAtTime(before.slides, time);
    LPlainTaskContext task;
    if (DuplicateSlide(task, session, *slide, next) != LResult::Done) return false;
    SelectNothing(session);
    // What moves over all photos may divide them in other places now.
    const std::vector<MVPage> pages = KeepSlides(composition).pages;
    const size_t shift = next <= *slide ? pages.size() - before.pages.size() : 0;
    KeepCopiedSlide(session, pages[before.FindPageWith(*slide) + shift].slides.first);
    return true;
}
