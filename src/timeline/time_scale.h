// The visible part of the time line. The ruler, the rows, the curves and the storyboard share one scale, so that a time
// has the same x in all of them.
//
//   MVTimeScale scale;
//   scale.width = 800;                        points of the track
//   scale.SetDuration(10'000, 30);            shows everything
//   scale.ZoomAt(scale.ToX(2000), 1.5);
//   context.DrawLine(scale.ToX(key.time) ...);
#pragma once

#include <cstdint>

struct MVTimeScale {
    double width = 0;            // of the track, in points
    int64_t start = 0, end = 0;  // the visible part, in milliseconds
    int64_t extent = 0;          // the limit for scrolling: the duration and some room for the last key
    int64_t leastSpan = 1000;    // the shortest visible part: 30 frames
    int64_t duration = 0;        // of the composition

    int64_t GetSpan() const { return end - start; }
    double ToX(double time) const;   // lies outside the track for times that aren't visible
    int64_t ToTime(double x) const;  // may lie between frames, and outside the composition
    double GetMillisecondsPerPoint() const { return width > 0 ? static_cast<double>(GetSpan()) / width : 0; }

    // The first call shows the whole composition. Later calls keep the visible part, as far as it still exists; if it
    // was at the end, it stays at the end.
    void SetDuration(int64_t newDuration, double frameRate);

    // These return false if nothing has changed.
    bool Show(int64_t from, int64_t to);  // a part that is too long or lies outside is cut or moved
    bool ScrollBy(int64_t milliseconds);
    // Shows the time, if it isn't visible, with what follows. A drag scrolls only as far as needed.
    bool ScrollTo(int64_t time, bool isDragged = false);
    bool ZoomIn(int64_t towards);  // zooms by one step, towards the given time if it is visible
    bool ZoomOut();
    bool ShowAll() { return Show(0, duration); }
    bool ZoomAt(double x, double factor);  // the time at x stays in place; a factor above 1 enlarges
    bool ZoomByWheel(double x, int delta);
    bool ScrollByWheel(int delta);

    bool operator==(const MVTimeScale&) const = default;

private:
    int64_t GetZoomStep() const;
};
