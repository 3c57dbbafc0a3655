// The outlines of strokes. Working one out takes longer than painting it, and most objects keep theirs from frame to
// frame, wherever they move.
#pragma once

#include <map>
#include <mutex>

#include "paint/path_builder.h"
#include "render/object_render.h"

class MVStrokeCache {
public:
    void BeginFrame();  // what the last frame didn't use is forgotten

    // On any thread, but one at a time for each object. To be filled winding. `scale`: pixels to a unit of the path.
    // Valid until the next frame.
    const platform::Path& GetStroke(const MVObjectPlace& object, const LPathBuilder& path, const LLineStyle& style,
                                    double width, double scale);

private:
    struct Entry {
        std::vector<LPathBuilder::Element> path;
        double width = 0, scale = 0;
        platform::Path stroke;
        bool isUsed = true;
    };
    std::mutex lock_;  // of the map, not of its entries
    std::map<MVObjectPlace, Entry> entries_;
};
