// The new row of pages: when they begin, and how their photos fade into each other there. Objects and sounds find their
// places with it.
#pragma once

#include <algorithm>
#include <map>
#include <vector>

#include "editor/slides/slide_keys.h"

constexpr double kShortestOnPage = 1000;  // in milliseconds: what appears late on a page is there for as long

// `page` is the index of a new one. `home` and `source` are existing ones.
class MVSlideRow {
public:
    // `gap` is what FindGapBeyondEnd returns.
    MVSlideRow(const MVSourceComposition& composition, const MVSlideArrangement& show, double gap);

    const MVPage& GetSource(size_t page) const { return show_.pages[show_.row[page].source]; }
    // The first new page whose source is one of these, or else their number
    size_t FindPage(auto isSource) const {
        return static_cast<size_t>(std::ranges::find_if(show_.row, isSource, &MVNewPage::source) - show_.row.begin());
    }
    // The new page with which something begins that lasts through the show, and began with that page before
    size_t FindBeginning(size_t home) const;
    bool HasMoved(size_t home) const;                // alone, while the others are in order
    bool KeepsOrder() const { return keepsOrder_; }  // true if all pages are those of before

    // True if what was on the existing pages of `home` also began with the first of these new ones before.
    bool BeginsWith(const MVSlideRange& home, const MVSlideRange& pages) const {
        return show_.row[pages.first].source == home.first;
    }
    void AddSlides(MVPlacement& placement, const MVSlideRange& pages) const;
    // Behind a film that is played at another speed, slides begin between two frames. Elsewhere, what was put on a
    // frame there, such as a mask over a password, would come, and go, a frame too late.
    void KeepFrames(const MVObject& object, MVPlacement& placement) const;

    // Times

    double GetStart(size_t page) const { return starts_[page]; }  // for their number, the end of the last one
    double GetEnd() const { return show_.GetEnd(); }              // of the show
    double GetPagesEnd() const { return pagesEnd_; }              // of the existing ones
    // The new time of what was seen at that time on the source of the page. Around the page, distances stay.
    double MapTime(size_t page, double time) const;
    // What lies behind the last page, where only music may go on, or beyond the end of the show, stays there, instead
    // of covering new pages.
    MVTimeSpan StayBeyondEnd(const MVTimeSpan& span) const {
        const double way = span.start < show_.end ? std::min(starts_.back() - pagesEnd_, 0.0)
                                                  : GetEnd() - std::min(span.start, show_.end + gap_);
        return {span.start + way, span.end + way};
    }
    // On a frame. If a chapter is empty, the next one begins then, too.
    int64_t PlaceBookmark(double time, bool isOfEmptyChapter) const;

    // Photos

    MVObject* FindPhotoOf(size_t source) const;  // null for a title
    bool ShowSamePicture(size_t source, size_t next) const;
    double GetFadeOut(size_t page) const;          // how long its photo is still there after it
    bool HasFade(size_t page) const;               // usually; also if its photo was deleted
    bool IsThereAtOnce(size_t page) const;         // though it has a fade
    bool FadesOverSamePicture(size_t page) const;  // as a copy of the page before it: nobody sees that
    bool GetsDark(size_t page) const;              // at its end
    // True if something else is seen behind its title, apart from what lies over all slides: that isn't a gap, which
    // the title could fill.
    bool GoesOnBehindTitle(const MVPage& page) const;

private:
    void NoteStart(const MVObject& object, const MVPage& home);  // of what lies there, but isn't its photo
    // MapTime for the distance from the start of a slide that lasted until `end`. What appears in the middle of it
    // does so after the same time as before, together with its words. If there is no room for that, it comes only as
    // much earlier as it has to. If the page only gets longer or shorter `isForWords`, all on it keeps its time.
    double Stretch(size_t slide, double time, double end, double length, bool isForWords) const;

    struct Start {
        double time = 0;
        double own = 0;  // see GetOwnTime
    };
    const MVSourceComposition& composition_;
    const MVSlideArrangement& show_;
    const double gap_;
    std::vector<double> starts_;          // of the new pages, and the end
    double pagesEnd_ = show_.end;         // of the existing ones
    std::map<size_t, Start> lastStarts_;  // of what appears on existing slides, but for their photos
    bool keepsOrder_;
};
