// Outlines of lines and curves. Callable from any thread.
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
    // Lengths of dashes and gaps in turn, in units of the path; 0 with a round cap makes a dot.
    std::vector<double> dash;
    double phase = 0;
};

class PreparedPath;

// Copies share their memory until one of them changes.
class Path {
public:
    void moveTo(Point p);
    void lineTo(Point p);
    void curveTo(Point c1, Point c2, Point to);
    void close();
    void clear();  // keeps the memory for the next outline
    void addRect(Rect r);
    void addEllipse(Rect r);
    void add(const Path& other, const Affine& place = {});

    bool empty() const;
    Rect box() const;  // includes the control points of curves
    bool contains(Point p, bool winding) const;
    Path stroked(const Stroke& stroke) const;  // the outline of the stroke; fill it with `winding`

    // For a path that is painted in many frames. Afterwards, it is painted quickly wherever it is moved, as long as its
    // size and direction stay the same.
    void prepare(const Affine& toPixels);

    struct Element {
        char kind;  // 'M': move, 'L': line, 'C': curve (three elements: two control points and the end), 'Z': close
        Point p;
    };
    std::span<const Element> elements() const& { return elements_ ? *elements_ : std::span<const Element>(); }
    const PreparedPath* prepared() const { return prepared_.get(); }  // for painters; null if it isn't
    std::vector<Element> elements() && { return elements_ ? *elements_ : std::vector<Element>(); }

private:
    std::vector<Element>& own();  // the elements, which no other path shares afterwards

    std::shared_ptr<std::vector<Element>> elements_;  // null if the path is empty
    std::shared_ptr<const PreparedPath> prepared_;
};

}  // namespace platform
