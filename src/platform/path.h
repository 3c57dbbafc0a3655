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

class Path {
public:
    Path();
    Path(const Path&);
    Path(Path&&) noexcept;
    Path& operator=(Path) noexcept;
    ~Path();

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

    struct Element {
        char kind;  // 'M', 'L', 'C' (three in a row: two controls and the end), 'Z'
        Point p;
    };
    std::vector<Element> elements() const;

    struct Impl;
    const Impl& impl() const { return *impl_; }

private:
    std::unique_ptr<Impl> impl_;
};

}  // namespace platform
