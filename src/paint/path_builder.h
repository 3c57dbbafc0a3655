// The one path of the program: shapes, masks, text outlines and drawings from files are built with it; painters fill,
// stroke and clip with it. y grows downwards. A path belongs to one thread at a time.
#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "paint/font.h"
#include "paint/line_style.h"
#include "platform/geometry.h"
#include "platform/path.h"

using LPathPoint = platform::Point;

struct LPathBounds {
    double left = 0, top = 0, right = 0, bottom = 0;
    double Width() const { return right - left; }
    double Height() const { return bottom - top; }
    bool operator==(const LPathBounds&) const = default;
};

class LPathBuilder {
public:
    bool winding = false;  // fill rule: non-zero winding, else even-odd

    bool IsEmpty() const { return elements_.empty(); }
    bool IsFigureOpen() const { return figureOpen_; }

    // An operation that names its start draws a line to it when a figure is open; else it starts one there.
    void MoveTo(LPathPoint p);  // starts a new figure, the open one stays open-ended
    void LineTo(LPathPoint p);
    void AddLine(LPathPoint from, LPathPoint to);
    void AddLines(std::span<const LPathPoint> points);
    void AddBezier(LPathPoint start, LPathPoint control1, LPathPoint control2, LPathPoint end);
    void AddPolyline(std::span<const LPathPoint> points);  // a start, then triples of two controls and an end
    void AddQuadratic(LPathPoint start, LPathPoint control, LPathPoint end);
    void QuadTo(LPathPoint control, LPathPoint end);  // nothing without a previous point
    void CurveTo(LPathPoint control1, LPathPoint control2, LPathPoint end);
    void Close();

    // Part of the ellipse that fills the rectangle, turned by `rotation`. Degrees, clockwise on the screen.
    void AddArc(double x, double y, double width, double height, double start, double sweep, double rotation = 0);
    // The same by the ellipse's own parameter, in radians; what drawings in files speak of.
    void AddEllipseArc(LPathPoint centre, double rx, double ry, double rotation, double from, double turn);
    void AddEllipse(double x, double y, double width, double height);
    void AddRect(double x, double y, double width, double height);
    enum Corners : unsigned { TopLeft = 1, TopRight = 2, BottomLeft = 4, BottomRight = 8, AllCorners = 15 };
    void AddRoundRect(double x, double y, double width, double height, double radius, unsigned corners = AllCorners);

    // Lines of text as geometry, decorations included. The anchor is the top left of the block; align as in
    // platform::TextBox, within the widest line.
    void AddText(std::string_view text, const LGuiFont& font, int align, LPathPoint anchor);

    // With `join` the other path goes on with the current figure instead of starting its own.
    void Append(const LPathBuilder& other, bool join = false);
    void Append(const platform::Path& other);

    void Translate(double dx, double dy);
    void Scale(double sx, double sy);
    void Transform(const platform::Affine& matrix);

    LPathBounds GetPointBounds() const;  // of all points, controls included; zeros for an empty path
    LPathBounds GetBounds() const;       // of the curve itself
    LPathBounds GetStrokeBounds(const LLineStyle* style, double width) const;  // one more to the right and below
    bool HitTestStroke(const LLineStyle* style, LPathPoint p, double width) const;
    bool HitTestFill(LPathPoint p) const;

    struct Element {
        enum Kind : uint8_t { Move, Line, Curve, Close } kind;
        LPathPoint control1, control2;  // of a curve
        LPathPoint end;                 // none for Close
        bool operator==(const Element&) const = default;
    };
    const std::vector<Element>& Elements() const { return elements_; }
    const platform::Path& GetPath() const;  // built once a change

private:
    void StartAt(LPathPoint p);
    void Add(const Element& element);

    std::vector<Element> elements_;
    bool figureOpen_ = false;
    mutable platform::Path path_;
    mutable bool pathValid_ = true;
};
