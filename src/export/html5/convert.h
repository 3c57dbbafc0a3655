// Decides what the browser draws itself and what has to be rendered. Nothing is rendered yet, and the project isn't
// changed. It must outlive the scene.
#pragma once

#include "export/html5/scene.h"
#include "export/html5/settings.h"

MVHtml5Scene ConvertCompositionForHtml5(const MVSourceComposition& composition, const MVHtml5ExportSettings& settings);

// A stretch of the exported composition, in milliseconds.
struct MVHtml5Interval {
    int64_t start = 0, end = 0;
    bool operator==(const MVHtml5Interval&) const = default;
};
// The times at which only a video of the whole canvas can show the scene. In order, and without overlaps.
std::vector<MVHtml5Interval> CollectFullScreenIntervals(const MVSourceComposition& composition);
