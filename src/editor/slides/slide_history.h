// Who brings the slides back into an earlier order finds the show as it was then: photos that are moved away and back,
// copies that are deleted, and lengths that are typed anew leave no trace. What was edited, added or deleted on the
// slides since then stays so. The session keeps the earlier shows of each composition until its pages are changed in
// the timeline, or photos or sounds are deleted alone, and undo comes back to those of its state.
#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "editor/slides/slide_earlier_show.h"

struct MVNewPage;
struct MVSlideArrangement;

class MVSlideHistory {
public:
    // Call it before the show gets its new row. Returns the earlier one that had the same pages in the same order, with
    // what was edited since then, or null.
    std::unique_ptr<MVSourceComposition> Follow(const MVSourceComposition& composition, const MVSlideArrangement& show);
    // Pages that get an earlier length again divide it into slides as they did then. Call it before Follow.
    void DivideAsBefore(MVSlideArrangement& show) const;
    std::optional<size_t> FindLastTaken() const;  // the page that the last change has taken away
    // The show as it was when that page was still there, with all that has changed since then. The page comes in front
    // of the one that is shown at that time now. Null if that doesn't fit.
    std::unique_ptr<MVSourceComposition> ReturnPage(const MVSourceComposition& current, size_t page, double time);
    bool IsEmpty() const { return earlier_.empty(); }
    void KeepEdited(const MVObject& object);
    void Keep(const MVShowEdits& edits);
    // Call it when media was added. All earlier shows get it, too.
    void Add(const MVSourceComposition& before, const MVSourceComposition& now, const MVAddedMedia& media);
    void KeepPlaces(const MVSourceComposition& current);
    void KeepTimes(const MVSlideArrangement& arranged);  // of the new row

private:
    struct Page {
        size_t number = 0;  // it keeps that wherever it is moved
        std::vector<double> lengths;
        std::shared_ptr<const MVNewPage> change;  // by which it got these lengths; null if it always had them
        bool hasTypedSlide = false;               // the user has chosen the length of one of its slides
        bool hasTypedEnd = false;                 // or an earlier end of the show
        MVTimeSpan time;                          // when it is shown
        bool operator==(const Page& other) const;
    };
    struct Show {
        MVEarlierShow show;
        std::vector<Page> pages;
    };

    void Begin(const MVSlideArrangement& show);
    std::vector<Page> NumberPages(const MVSlideArrangement& show);  // of its new row; others get new numbers
    // The last earlier one with these pages; or else with other lengths of them, or with some more. Null if there is
    // none, or if the current one is as near.
    const Show* FindShowLike(const std::vector<Page>& pages) const;
    // For pages that only get other lengths. If one was shorter meanwhile, the first show with the same order still has
    // all keys and captions at their times. Else null.
    const Show* FindShowWithLongerPage(const std::vector<Page>& pages) const;
    // How the page was divided into slides when it was as long as these together; `lengths` if it never was
    std::vector<double> DivideAsBefore(size_t page, const std::vector<double>& lengths) const;
    static std::vector<double> ListLengths(const MVSlideArrangement& show, size_t page);
    // New pages have come to that place. False if others have come or gone, too.
    static bool AddPages(std::vector<Page>& pages, const MVSlideArrangement& before, const MVSlideArrangement& now,
                         size_t place, const std::vector<size_t>& numbers);
    void Remember(const MVSourceComposition& composition, std::vector<Page> next);
    std::unique_ptr<MVSourceComposition> Return(const Show& show, const MVSourceComposition& current) const;
    // Gives a page of an earlier show the lengths of `page`. False if it has other slides.
    static bool SetLengths(MVNewPage& returned, const Page& page);
    // Gives an earlier show that has returned the row with these pages. False if it lacks one.
    static bool SetRow(MVSlideArrangement& returned, const Show& show, const std::vector<Page>& pages);

    std::vector<Show> earlier_;
    std::vector<Page> pages_;  // of the current show
};

// A show before its duration was typed, also several times. The next one is counted from it, so that nothing is lost on
// the way there.
struct MVUncutShow {
    std::unique_ptr<MVSourceComposition> composition;
    MVSlideHistory history;
};

// Gives the open composition its earlier objects, bookmarks and length. Pointers to its objects don't last.
void ReturnShow(MVEditorSession& session, MVEdit& edit, const MVSourceComposition& earlier);
void ReturnShow(MVEditorSession& session, const MVSourceComposition& earlier);  // within an edit, or a return of a cut
