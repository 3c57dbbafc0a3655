/*
 * Brings a deleted slide back as an open place for another photo. The state from before the
 * deletion returns as a whole first, then an empty text object is laid over the page where the
 * deleted objects were seen, and at last these are deleted again. The text must be there before
 * that, since it holds the page open once the photo is gone.
 */
#include "editor/commands/slide_exchange.h"

#include <algorithm>

#include "editor/commands/composition_commands.h"
#include "editor/commands/slide_arrangement.h"
#include "editor/commands/slides.h"
#include "model/text_object.h"
#include "project/project_items.h"

namespace {

// On that slide. A photo that was deleted may have been seen while the next one faded in.
size_t FindPageOfDeleted(const std::vector<MVPage>& pages, const MVClosedSlide& closed) {
    // If page 2 was deleted while the next photo faded in, the time already lies on page 3. Its
    // photo isn't among the deleted ones, so the page before it is taken.
    const size_t shown = FindPageAtTime(pages, static_cast<double>(closed.before.currentTime));
    const bool isIt = std::ranges::count(closed.deleted, pages[shown].photo) > 0;
    return isIt || shown == 0 ? shown : shown - 1;
}

}  // namespace

MVSerial ReopenSlide(MVEditorSession& session, MVEdit& edit) {
    const MVNextSlide next = session.GetNextSlide();  // the edit forgets it
    if (!next.closed || !session.GetComposition() || !next.AreShown(*session.GetComposition())) return 0;
    const MVSourceComposition& before = next.closed->before;
    MVSourceComposition& composition = edit.ChangeComposition();
    SetCompositionDuration(session.GetProject(), composition, before.duration);
    session.ReturnObjects(before);
    edit.ChangeComposition(MVChange::Replaced);
    composition.bookmarks = before.bookmarks;
    const std::vector<MVPage> pages = ListPages(composition, ListSlides(composition));
    const MVPage& page = pages[FindPageOfDeleted(pages, *next.closed)];
    composition.currentTime = page.FindSeenTime(page.start);
    const MVObject* const photo = composition.FindObject(page.photo);
    MVObject& caption =
        composition.InsertChild(photo ? composition.IndexOfChild(*photo) : 0, std::make_unique<MVObjectText>());
    SetTimeSpan(caption, RoundToInteger(page.start), RoundToInteger(page.end));
    DeleteObjects(session, next.closed->deleted);
    session.KeepNextSlide({});
    return caption.Serial();
}
