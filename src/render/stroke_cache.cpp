/*
 * Keeps the outline of a stroke for each object and makes it anew only when its path, its width or
 * a large change of scale calls for it. BeginFrame must run between frames, while no GetStroke is
 * running: it drops entries unused since its last call, then clears the marks.
 */
#include "render/stroke_cache.h"

namespace {

// A stroke is good for sizes up to these parts of the one that it was made for.
constexpr double kSmallest = 0.4, kLargest = 1.5;

platform::Path MakeStroke(const LPathBuilder& path, const LLineStyle& style, double width, double scale) {
    platform::Path pixels, stroke;
    pixels.add(path.GetPath(), {scale, 0, 0, scale, 0, 0});
    const auto& elements = path.Elements();
    // Ends that meet are joined, or both would be seen.
    if (elements.back().kind != LPathBuilder::Element::Close && elements.back().end == elements.front().end) {
        pixels.close();
    }
    // Stroked in pixels, then scaled back: at scale 4, a width of 2 is stroked as 8.
    stroke.add(pixels.stroked(style.ToStroke(width * scale)), {1 / scale, 0, 0, 1 / scale, 0, 0});
    stroke.prepare({scale, 0, 0, scale, 0, 0});
    return stroke;
}

}  // namespace

void MVStrokeCache::BeginFrame() {
    std::erase_if(entries_, [](const auto& entry) { return !entry.second.isUsed; });
    for (auto& [object, entry] : entries_) entry.isUsed = false;
}

const platform::Path& MVStrokeCache::GetStroke(const MVObjectPlace& object, const LPathBuilder& path,
                                               const LLineStyle& style, double width, double scale) {
    Entry& entry = [&]() -> Entry& {
        const std::lock_guard guard(lock_);
        return entries_[object];
    }();
    entry.isUsed = true;
    // A stroke made at scale 2 serves from 0.8 to 3. A new entry has scale 0, so no positive scale
    // fits.
    const bool fits = scale >= entry.scale * kSmallest && scale <= entry.scale * kLargest;
    if (!fits || entry.width != width || entry.path != path.Elements()) {
        entry.stroke = MakeStroke(path, style, width, scale);
        entry.path = path.Elements();
        entry.width = width;
        entry.scale = scale;
    }
    return entry.stroke;
}
