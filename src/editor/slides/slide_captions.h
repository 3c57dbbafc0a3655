// What lies on the pages of a show, and how it shares their time with others.
#pragma once

#include <map>
#include <set>
#include <vector>

#include "editor/slides/slide_row.h"

class MVCaptions {
public:
    MVCaptions(const MVSourceComposition& composition, const MVSlideArrangement& show, const MVSlideRow& row);

    // True for an existing page with a clip, and if captions follow each other there.
    bool KeepTimes(size_t source) const;
    // `page` is a new one. True if there are captions that don't wait until its photo has faded in, and would lie on
    // `last` if that did.
    bool HasEarly(size_t page, const MVObject& last) const;
    bool HasPartOn(size_t page, const MVObject& object) const;  // of a logo or heading: itself, or another part of it

    // Of existing pages
    std::map<size_t, std::vector<MVTimeSpan>> times;  // see GetOwnSpan
    // Those that are there before the photo has faded in, also if they go on from the page before
    std::multimap<size_t, const MVObject*> early;
    std::set<size_t> waiting;  // pages with captions that only wait for it elsewhere

private:
    void Note(const MVObject& caption, const MVSlideRange& pages);  // on which it is

    const MVSourceComposition& composition_;
    const MVSlideArrangement& show_;
    const MVSlideRow& row_;
};

// When it was there before its page got too short for that. What ends with the page has no end of its own.
MVTimeSpan GetOwnSpan(const MVObject& caption, const MVPage& page, double tolerance);
