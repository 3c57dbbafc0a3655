// What was cut in the storyboard comes back from the state before the cut, with what has changed on the slides since
// then. So titles, words and music, which the cut has moved or shortened, are as they were. Where that state can't
// follow a change, PlacePasted has to find a place for the copies.
#pragma once

#include <map>
#include <optional>
#include <vector>

#include "editor/session.h"
#include "editor/slides/slide_history.h"
#include "editor/slides/slide_list.h"

struct MVCutPages {
    std::optional<size_t> slide;  // the index of the one that was taken with all that is on it
    bool isCopied = false;        // it is still there
    // True if slides of the storyboard may have been closed. In the timeline, what is pasted would cover the next ones.
    bool hadPhotos = false;
    // True if photos were cut with all that was seen only with them: pasting them is the same as moving their pages.
    // What belonged to other photos returns to these.
    bool areWhole = false;
    std::vector<MVTimeSpan> wordsLeft;  // pages on which only words remain, which will follow their photo
    // When all returns as it was: on pages on which something remains, on those after them unless they have lost
    // another photo, and on those that share something that was cut.
    std::vector<MVTimeSpan> returnTimes;
    // Of objects, or a copied slide: the show until then. A slide that was cut has its history; this is the show where
    // it was pasted last.
    std::shared_ptr<MVEarlierShow> before;
    std::shared_ptr<MVSlideHistory> history;  // of a slide, until then
    // Of a slide: its numbers in the histories since then. It can return to each composition from which it was cut.
    std::map<MVSerial, size_t> pages;
};

// True if small pictures are copied or cut without a photo: they come onto the current page, also if they had one of
// their own until they were made smaller.
bool HasOnlySmallPictures(const MVSourceComposition& composition, const std::vector<MVObject*>& objects);

// True if the photo of a page is cut with it: it is selected, and so is `content`, all that belongs to the page. A real
// photo is cut so even if something stays on its page, but a title then becomes a caption elsewhere.
bool IsCutWithPage(const MVObject* photo, const std::vector<MVObject*>& content);

// For the selected objects, which are about to be cut
MVCutPages FindCutPages(const MVSourceComposition& composition);

// Returns them to the current page. False, without any change, if they have to be pasted.
bool ReturnCut(MVEditorSession& session);
