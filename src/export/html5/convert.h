// Decides what a browser draws by itself and what has to be rendered for it. Nothing is rendered yet, and the project
// stays as it is; it has to outlive the scene.
#pragma once

#include "export/html5/scene.h"
#include "export/html5/settings.h"

MVHtml5Scene ConvertCompositionForHtml5(const MVSourceComposition& composition, const MVHtml5ExportSettings& settings);

// A stretch of the exported composition, in milliseconds.
struct MVHtml5Interval {
    int64_t start = 0, end = 0;
    bool operator==(const MVHtml5Interval&) const = default;
};
// When something is seen that only a video of the whole canvas can show. In order, and apart from each other.
std::vector<MVHtml5Interval> CollectFullScreenIntervals(const MVSourceComposition& composition);
