// Who brings the slides back into an earlier order finds the show as it was then: photos that are moved away and back,
// copies that are deleted, and lengths that are typed anew leave no trace. The session keeps the earlier shows until
// something else is edited.
#pragma once

#include <memory>
#include <vector>

#include "editor/edit.h"

struct MVSlideArrangement;

class MVSlideHistory {
public:
    // Call it before the show gets its new row. Returns the earlier one that had the same pages in the same order, or
    // null.
    std::shared_ptr<const MVSourceComposition> Follow(const MVSourceComposition& composition,
                                                      const MVSlideArrangement& show);

private:
    struct Page {
        size_t number = 0;  // it keeps that wherever it is moved, and so do its copies
        std::vector<double> lengths;
        bool operator==(const Page& other) const;
    };
    struct Show {
        std::shared_ptr<const MVSourceComposition> composition;
        std::vector<Page> pages;
    };

    void Begin(const MVSourceComposition& composition, const MVSlideArrangement& show);

    std::vector<Show> earlier_;
    std::vector<Page> pages_;  // of the current show
    size_t count_ = 0;         // of all pages that were ever there
};

// Gives the open composition its earlier objects, bookmarks and length. Pointers to its objects don't last.
void ReturnShow(MVEditorSession& session, MVEdit& edit, const MVSourceComposition& earlier);
