// Where the slides of the storyboard stand: a page of them, side by side and as wide as each other, whatever their
// lengths. The slides and the times below them share one.
#pragma once

#include "editor/commands/slides.h"

struct MVSlideLayout {
    static constexpr double kGap = 10;

    double width = 0;  // of the page, in points
    int perPage = 5;
    int first = 0;  // slide on the page
    std::vector<MVSlide> slides;

    double GetPitch() const { return width / perPage; }
    double GetSlideWidth() const { return GetPitch() - kGap; }
    double GetSlideX(int slide) const { return (slide - first) * GetPitch() + kGap / 2; }
    int CountSlides() const { return static_cast<int>(slides.size()); }

    int FindSlideAt(double x) const;                 // the nearest one when none is there; -1: there are none
    int FindSlideAtTime(double milliseconds) const;  // likewise
    double ToX(double milliseconds) const;           // beyond the page for times that don't show
    double ToTime(double x) const;
    double FindNextStart(double milliseconds, bool forward) const;  // of a slide; or the end of all of them

    bool ScrollTo(int slide);  // only as far as needed. False: nothing has changed
};
