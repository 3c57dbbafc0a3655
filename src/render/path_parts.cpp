/*
 * Splits a path at gaps between its figures, first into rows and then across each row, and keeps
 * the parts for later frames. Get looks for an entry and calls SplitPath if there is none;
 * SplitPath measures the figures in pixels and lets CutAtGaps group them. Get may run on several
 * threads, but BeginFrame takes no lock and must not overlap with it.
 */
#include "render/path_parts.h"

#include <algorithm>
#include <cmath>
#include <span>

namespace {

constexpr size_t kShortPath = 100, kLongPath = 500;  // elements

void AppendElements(platform::Path& path, std::span<const platform::Path::Element> elements) {
    for (size_t i = 0; i < elements.size(); ++i) {
        switch (elements[i].kind) {
            case 'M': path.moveTo(elements[i].p); break;
            case 'L': path.lineTo(elements[i].p); break;
            case 'C':
                path.curveTo(elements[i].p, elements[i + 1].p, elements[i + 2].p);
                // A curve takes three elements, and the two after the first are already used.
                i += 2;
                break;
            default: path.close();
        }
    }
}

struct Figure {
    size_t first, end;  // elements
    double left, top, right, bottom;
};

// Calls `take(figures)` for parts that never share a pixel, wherever the path is moved. A part has at least `least`
// elements, except for the last one.
template <class Take>
void CutAtGaps(std::span<Figure> figures, double Figure::*begin, double Figure::*end, size_t least, Take take) {
    std::ranges::sort(figures, {}, begin);
    size_t first = 0, elements = 0;
    double reach = -HUGE_VAL;
    for (size_t i = 0; i < figures.size(); ++i) {
        // With a gap of a whole pixel, no shift can bring both sides into one pixel. Ends at 10.5
        // and 11.4 would not be enough: moved by -0.45, both lie in pixel 10.
        if (elements >= least && figures[i].*begin >= reach + 1) {
            take(figures.subspan(first, i - first));
            first = i;
            elements = 0;
        }
        // An earlier figure may reach further than later ones: after 0 to 50 and 10 to 20, the
        // reach is still 50.
        reach = std::max(reach, figures[i].*end);
        elements += figures[i].end - figures[i].first;
    }
    if (!figures.empty()) take(figures.subspan(first));
}

std::vector<MVPathPart> SplitPath(const platform::Path& whole, const MVMatrix& place) {
    const std::span<const platform::Path::Element> elements = whole.elements();
    std::vector<Figure> figures;
    for (size_t i = 0; i < elements.size(); ++i) {
        if (elements[i].kind == 'Z') continue;
        const MVPoint p = place.map(elements[i].p);
        if (!std::isfinite(p.x + p.y)) return {};  // not a valid place
        // The path must begin with an 'M', since the next line needs a figure.
        if (elements[i].kind == 'M') figures.push_back({i, i, p.x, p.y, p.x, p.y});
        Figure& figure = figures.back();
        // Control points of curves count, too. A curve never leaves their hull, so the box may be
        // too large but not too small.
        figure.left = std::min(figure.left, p.x);
        figure.top = std::min(figure.top, p.y);
        figure.right = std::max(figure.right, p.x);
        figure.bottom = std::max(figure.bottom, p.y);
    }
    for (size_t i = 0; i < figures.size(); ++i) {
        // This has to be done before sorting, while neighbours in the list are still neighbours in
        // the path.
        figures[i].end = i + 1 < figures.size() ? figures[i + 1].first : elements.size();
    }

    std::vector<MVPathPart> parts;
    CutAtGaps(figures, &Figure::top, &Figure::bottom, 1, [&](std::span<Figure> row) {
        // Sorting a row by its left edges doesn't disturb the outer loop, which has already passed
        // these figures. If three words have 60 elements each, the first two become one part of
        // 120, and the third is the rest.
        CutAtGaps(row, &Figure::left, &Figure::right, kShortPath, [&](std::span<Figure> part) {
            platform::Path path;
            if (part.size() == figures.size()) {
                path = whole;
            } else {
                for (const Figure& f : part) AppendElements(path, elements.subspan(f.first, f.end - f.first));
            }
            path.prepare(place);
            parts.push_back({path, path.box()});
        });
    });
    return parts;
}

}  // namespace

bool MVPathParts::IsLong(const platform::Path& path) { return path.elements().size() > kLongPath; }

void MVPathParts::BeginFrame() {
    std::erase_if(entries_, [](const auto& entry) { return !entry.second.isUsed; });
    for (auto& [key, entry] : entries_) entry.isUsed = false;
}

MVPathParts::Parts MVPathParts::Get(const platform::Path& path, const MVMatrix& place) {
    // The key has no translation, so nothing may be kept for an infinite one.
    if (!std::isfinite(place.a + place.b + place.c + place.d + place.tx + place.ty))
        return std::make_shared<std::vector<MVPathPart>>();
    const Key key = {path.elements().data(), place.a, place.b, place.c, place.d};
    {
        const std::lock_guard guard(lock_);
        const auto found = entries_.find(key);
        if (found != entries_.end()) {
            found->second.isUsed = true;
            return found->second.parts;
        }
    }
    // The lock is free during the slow splitting. Two threads may then split the same path; the
    // later one replaces the entry, and the parts already given out stay valid through their
    // shared pointer.
    const auto parts = std::make_shared<const std::vector<MVPathPart>>(SplitPath(path, place));
    const std::lock_guard guard(lock_);
    entries_[key] = {path, parts};
    return parts;
}
