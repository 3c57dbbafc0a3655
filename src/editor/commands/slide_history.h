// Who brings the slides back into an earlier order finds the show as it was then: photos that are moved away and back,
// copies that are deleted, and lengths that are typed anew leave no trace. The session keeps the earlier shows until
// more than the look of some objects is edited.
#pragma once

#include <array>
#include <map>
#include <memory>
#include <optional>
#include <vector>

#include "editor/edit.h"

struct MVSlideArrangement;

// A composition as it was before some change of its slides, until more than the look of objects is edited
class MVEarlierShow {
public:
    explicit MVEarlierShow(const MVSourceComposition& composition);

    MVSerial GetComposition() const { return composition_->Serial(); }
    void KeepEdited(const MVObject& object);  // before it changes
    // Call it before slides move: what was edited goes with them. False if the user has moved or cut some of that: this
    // show can't return any more.
    bool KeepPlaces(const MVSourceComposition& current);
    bool IsSameOn(size_t slide, const MVSourceComposition& current) const;  // nothing there was edited
    // With what was edited since then; null if that doesn't fit. `places` tells where the pages of then are now.
    std::unique_ptr<MVSourceComposition> Return(const MVSourceComposition& current,
                                                const std::vector<size_t>& places) const;

private:
    std::shared_ptr<const MVSourceComposition> composition_;
    using Times = std::array<double, 5>;
    static Times GetTimes(const MVObject& object);

    // Objects, and the times that they had before, unless slides have moved since then
    std::map<MVSerial, std::optional<Times>> edited_;
};

class MVSlideHistory {
public:
    // Call it before the show gets its new row. Returns the earlier one that had the same pages in the same order, with
    // what was edited since then, or null.
    std::unique_ptr<MVSourceComposition> Follow(const MVSourceComposition& composition, const MVSlideArrangement& show);
    // The show before the last change
    std::unique_ptr<MVSourceComposition> ReturnLast(const MVSourceComposition& current) const;
    void KeepEdited(const MVObject& object);
    void KeepPlaces(const MVSourceComposition& current);

private:
    struct Page {
        size_t number = 0;  // it keeps that wherever it is moved
        std::vector<double> lengths;
        bool operator==(const Page& other) const;
    };
    struct Show {
        MVEarlierShow show;
        std::vector<Page> pages;
    };

    void Begin(const MVSlideArrangement& show);
    std::unique_ptr<MVSourceComposition> Return(const Show& show, const MVSourceComposition& current) const;

    std::vector<Show> earlier_;
    std::vector<Page> pages_;  // of the current show
    size_t count_ = 0;         // of all pages that were ever there
};

// Gives the open composition its earlier objects, bookmarks and length. Pointers to its objects don't last.
void ReturnShow(MVEditorSession& session, MVEdit& edit, const MVSourceComposition& earlier);
void ReturnShow(MVEditorSession& session, const MVSourceComposition& earlier);  // within an edit, or a return of a cut
