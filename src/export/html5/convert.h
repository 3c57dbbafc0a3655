// Converts a composition for a web page: decides which objects the browser draws itself, and which have to be rendered
// to files. Nothing is rendered yet, and the project isn't changed. It must outlive the result.
#pragma once

#include "export/html5/scene.h"
#include "export/html5/settings.h"

MVHtml5Scene ConvertCompositionForHtml5(const MVSourceComposition& composition, const MVHtml5ExportSettings& settings);

// A time span of the exported composition, in milliseconds.
struct MVHtml5Interval {
    int64_t start = 0, end = 0;
    bool operator==(const MVHtml5Interval&) const = default;
};
// Returns the times at which the page can only show a video of the whole canvas, in order and without overlaps.
std::vector<MVHtml5Interval> CollectFullScreenIntervals(const MVSourceComposition& composition);
