// The positions of slides in the storyboard. All slides have the same width, whatever their lengths, and are shown page
// by page. The slides and the strip of times above them share one layout.
#pragma once

#include "editor/slides/slide_list.h"

struct MVSlideLayout {
    static constexpr double kGap = 10;

    double width = 0;  // of a page, in points
    int perPage = 5;
    int first = 0;  // index of the first slide on the page
    std::vector<MVSlide> slides;
    std::vector<int64_t> times;  // to which a click on each slide leads: when its photo has faded in

    double GetPitch() const { return width / perPage; }
    double GetSlideWidth() const { return GetPitch() - kGap; }
    double GetSlideX(int slide) const { return (slide - first) * GetPitch() + kGap / 2; }
    int CountSlides() const { return static_cast<int>(slides.size()); }

    int FindSlideAt(double x) const;  // the nearest slide if there is none at x; -1 if there are no slides
    int FindGapAt(double x) const;    // the slide behind the nearest gap between two; their number for the last gap
    int FindSlideAtTime(double milliseconds) const;  // the nearest slide, or -1
    double ToX(double milliseconds) const;           // lies outside the page for times that aren't visible
    double ToTime(double x) const;                   // that of the nearest slide; 0 if there are no slides
    // The next or previous one of `times`; beyond these, the end of the last slide, or the start of the first one.
    int64_t FindNextTime(int64_t time, bool forward) const;

    bool ScrollTo(int slide);  // scrolls only as far as needed; false if nothing has changed
};
