// The program's class for paths: shapes, masks, text outlines and imported drawings are built with it, and painters use
// it to fill, stroke and clip. y increases downwards. A path must be used by only one thread at a time.
#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "paint/font.h"
#include "paint/line_style.h"
#include "platform/geometry.h"
#include "platform/path.h"

class LPathBuilder {
public:
    bool winding = false;  // the fill rule: true for non-zero winding, false for even-odd

    bool IsEmpty() const { return elements_.empty(); }
    bool IsFigureOpen() const { return figureOpen_; }

    // Operations with a start point draw a line to it if a figure is open, and begin a new figure there otherwise.
    void MoveTo(platform::Point p);  // begins a new figure; the current one stays open
    void LineTo(platform::Point p);
    void AddLine(platform::Point from, platform::Point to);
    void AddLines(std::span<const platform::Point> points);
    void AddBezier(platform::Point start, platform::Point control1, platform::Point control2, platform::Point end);
    // A start point, then groups of two control points and an end point.
    void AddPolyline(std::span<const platform::Point> points);
    void AddQuadratic(platform::Point start, platform::Point control, platform::Point end);
    void QuadTo(platform::Point control, platform::Point end);  // does nothing without a previous point
    void CurveTo(platform::Point control1, platform::Point control2, platform::Point end);
    void Close();

    // Adds a part of the ellipse that fills the rectangle, turned by `rotation`. All angles are in degrees, clockwise.
    void AddArc(double x, double y, double width, double height, double start, double sweep, double rotation = 0);
    // The same, with the parameter of the ellipse in radians, as SVG describes arcs.
    void AddEllipseArc(platform::Point centre, double rx, double ry, double rotation, double from, double turn);
    void AddEllipse(double x, double y, double width, double height);
    void AddRect(double x, double y, double width, double height);
    enum Corners : unsigned { TopLeft = 1, TopRight = 2, BottomLeft = 4, BottomRight = 8, AllCorners = 15 };
    void AddRoundRect(double x, double y, double width, double height, double radius, unsigned corners = AllCorners);

    // Adds the outlines of text, including underlines. `anchor` is the top left of the text block. `align` is used as
    // in platform::TextBox, relative to the widest line.
    void AddText(std::string_view text, const LGuiFont& font, int align, platform::Point anchor);

    // With `join`, the current figure continues with the other path.
    void Append(const LPathBuilder& other, bool join = false);
    void Append(const platform::Path& other);

    void Translate(double dx, double dy);
    void Scale(double sx, double sy);
    void Transform(const platform::Affine& matrix);

    platform::Bounds GetPointBounds() const;  // of all points and control points; zeros for an empty path
    platform::Bounds GetBounds() const;       // of the curve itself
    // Includes one extra unit on the right and at the bottom.
    platform::Bounds GetStrokeBounds(const LLineStyle* style, double width) const;
    bool HitTestStroke(const LLineStyle* style, platform::Point p, double width) const;
    bool HitTestFill(platform::Point p) const;

    struct Element {
        enum Kind : uint8_t { Move, Line, Curve, Close } kind;
        platform::Point control1, control2;  // only for curves
        platform::Point end;                 // unused for Close
        bool operator==(const Element&) const = default;
    };
    const std::vector<Element>& Elements() const { return elements_; }
    const platform::Path& GetPath() const;  // cached until the path changes

private:
    void StartAt(platform::Point p);
    void Add(const Element& element);

    std::vector<Element> elements_;
    bool figureOpen_ = false;
    mutable platform::Path path_;
    mutable bool pathValid_ = true;
};
