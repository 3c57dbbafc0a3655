// Outlines of lines and curves. [any]
#pragma once

#include <memory>
#include <span>
#include <vector>

#include "platform/geometry.h"

namespace platform {

struct Stroke {
    enum Cap { Butt, SquareCap, RoundCap };
    enum Join { Miter, Bevel, RoundJoin };

    double width = 1;  // 0 draws nothing
    int cap = Butt, join = Miter;
    double miter = 10;
    std::vector<double> dash;  // in the path's units, on and off in turn; a dot is 0 with a round cap
    double phase = 0;
};

class ShortLines;

// Copies share their memory until one of them changes.
class Path {
public:
    void moveTo(Point p);
    void lineTo(Point p);
    void curveTo(Point c1, Point c2, Point to);
    void close();
    void clear();  // keeps its memory for the next outline
    void addRect(Rect r);
    void addEllipse(Rect r);
    void add(const Path& other, const Affine& place = {});

    bool empty() const;
    Rect box() const;  // control points included
    bool contains(Point p, bool winding) const;
    Path stroked(const Stroke& stroke) const;  // the stroke's own outline, to be filled winding

    // For a path that is painted in many frames: makes it quick to paint at this size, or down to half of it, wherever
    // it is moved or turned.
    void prepare(const Affine& toPixels);

    struct Element {
        char kind;  // 'M', 'L', 'C' (three in a row: two controls and the end), 'Z'
        Point p;
    };
    std::span<const Element> elements() const& { return elements_ ? *elements_ : std::span<const Element>(); }
    const ShortLines* lines() const { return lines_.get(); }  // for painters
    std::vector<Element> elements() && { return elements_ ? *elements_ : std::vector<Element>(); }

private:
    std::vector<Element>& own();  // this path's alone

    std::shared_ptr<std::vector<Element>> elements_;  // as they were given; null: none
    std::shared_ptr<const ShortLines> lines_;         // null: not prepared
};

}  // namespace platform
