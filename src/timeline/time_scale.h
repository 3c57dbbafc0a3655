// Which part of the time line shows, and where: one value for the ruler, the rows, the curves and the storyboard, so
// that a time stands at the same place in all of them.
//
//   MVTimeScale scale;
//   scale.width = 800;                        points of the track
//   scale.SetDuration(10'000, 30);            all of it shows
//   scale.ZoomAt(scale.ToX(2000), 1.5);
//   context.DrawLine(scale.ToX(key.time) ...);
#pragma once

#include <cstdint>

struct MVTimeScale {
    double width = 0;            // of the track, in points
    int64_t start = 0, end = 0;  // what shows, in milliseconds
    int64_t extent = 0;          // how far it can be scrolled: the duration, and room for the last key
    int64_t leastSpan = 1000;    // that zooming leaves: 30 frames

    int64_t GetSpan() const { return end - start; }
    double ToX(double time) const;   // beyond the track for times that don't show
    int64_t ToTime(double x) const;  // on no frame in particular; nor limited to what there is
    double GetMillisecondsPerPoint() const { return width > 0 ? static_cast<double>(GetSpan()) / width : 0; }

    // At the first composition everything shows. Afterwards what shows stays, as far as there is still something; at
    // the very end it stays at the end.
    void SetDuration(int64_t duration, double frameRate);

    // Each is false when nothing changes.
    bool Show(int64_t from, int64_t to);  // as near as possible: what lies outside is moved or cut
    bool ScrollBy(int64_t milliseconds);
    bool ScrollTo(int64_t time);   // only as far as needed for the time to show
    bool ZoomIn(int64_t towards);  // a step, towards the current time when that shows
    bool ZoomOut();
    bool ShowAll() { return Show(0, extent); }
    bool ZoomAt(double x, double factor);  // what lies there stays; above 1 it grows
    bool ZoomByWheel(double x, int delta);
    bool ScrollByWheel(int delta);

    bool operator==(const MVTimeScale&) const = default;

private:
    int64_t GetZoomStep() const;
};
