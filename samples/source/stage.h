// What the sample projects are made with: a layer, a fill or a movement in one line, so that a scene reads like its own
// description. New layers lie in front of the older ones and are seen from the start to the end.
//
// A composition is 1 high, its centre is the origin, y runs down. Times are milliseconds, colours 0xRRGGBB.
#pragma once

#include <cmath>
#include <string>
#include <vector>

#include "imaging/kernels/blend.h"
#include "model/project.h"
#include "model/shape_object.h"
#include "model/source_object.h"
#include "model/text_object.h"

MVSourceComposition& AddScene(MVProject& project, std::string name, int64_t duration, LAspectRatio aspect = {16, 9});

// Outlines

constexpr double kPi = 3.14159265358979323846;
inline MVPoint OnCircle(double degrees, double radius) {  // 0 is up, then clockwise
    return {std::sin(degrees * kPi / 180) * radius, -std::cos(degrees * kPi / 180) * radius};
}

MVVertices Polygon(const std::vector<MVPoint>& corners);
MVVertices Curve(const std::vector<MVPoint>& points, bool closed = false);  // smooth, through all of them
MVVertices Moved(MVVertices outline, MVPoint by);
MVVertices RoundedRectangle(double width, double height, double radius);  // around the origin
MVVertices Arc(double radius, double fromDegrees, double toDegrees);      // around the origin, not closed

// Layers. A shape turns and grows around its place, and a text has its middle there.

MVObjectShape& AddShape(MVSourceComposition& scene, std::string name, MVPoint place, const MVVertices& outline);
MVObjectShape& AddEllipse(MVSourceComposition& scene, std::string name, MVPoint place, double radiusX, double radiusY);
MVObjectShape& AddLine(MVSourceComposition& scene, std::string name, MVPoint place, const MVVertices& line,
                       double width, uint32_t color);
MVObjectText& AddText(MVSourceComposition& scene, std::string text, MVPoint place, const LFontDescription& font,
                      uint32_t color);
void AlignLeft(MVObjectText& text);  // its place becomes the left end
MVObjectNull& AddNull(MVSourceComposition& scene, std::string name, MVPoint place);
// As large as the composition around it, when both have the same shape.
MVObjectComposition& AddComposition(MVSourceComposition& scene, MVSourceComposition& shown, std::string name = {});

// How they look

MVColor Rgb(uint32_t color);
void Fill(MVObjectShape& shape, uint32_t color);
// Evenly spaced colours from one point of its box to another: (0, 0) is its left top corner, (1, 1) its right bottom
// one.
void FillLinear(MVObjectShape& shape, const std::vector<uint32_t>& colors, MVPoint from, MVPoint to);
void FillBackground(MVSourceComposition& scene, const std::vector<uint32_t>& colors);  // from the top to the bottom
void Blur(MVObject& object, double amount);                                            // 0 to 100, for its size
void Blend(MVObject& object, LBlendMode mode);

// How they move

struct Ease {
    double x1, y1, x2, y2;  // the control points of a curve from (0, 0) to (1, 1): time and way
};
constexpr Ease kEven = {0, 0, 1, 1};
constexpr Ease kSmooth = {0.45, 0, 0.55, 1};   // slow at both ends
constexpr Ease kArrive = {0.16, 0.9, 0.3, 1};  // fast, then gently to rest
constexpr Ease kLeave = {0.6, 0, 0.8, 0.2};    // the other way round
constexpr Ease kSpring = {0.3, 1.5, 0.55, 1};  // a little too far, and back

//   Animate(transform.GetScale(), 0, {0, 0}).To(600, {1, 1}, kSpring).To(5000, {1.1, 1.1});
template <class T>
class Animate {
public:
    Animate(MVKeyedValue<T>& value, double time, std::type_identity_t<T> start) : value_(value) {
        value_.SetKeyAtTime(std::move(start), time);
    }
    Animate& To(double time, std::type_identity_t<T> end, Ease ease = kSmooth) {
        value_.SetKeyAtTime(std::move(end), time);
        auto& from = value_.Keys()[value_.Keys().size() - 2];
        auto& to = value_.Keys().back();
        if (ease.x1 == ease.y1 && ease.x2 == ease.y2) return *this;
        const double span = to.time - from.time;
        const T way = to.value - from.value;
        from.next = {ease.x1 * span, way * ease.y1};
        to.previous = {(ease.x2 - 1) * span, way * (ease.y2 - 1)};
        return *this;
    }
    Animate& Stay(double time) { return To(time, value_.Keys().back().value, kEven); }

private:
    MVKeyedValue<T>& value_;
};

void StartAt(MVObject& object, int64_t time);  // it comes later; its own keys count from there
// The usual ways to come in, from the start of the layer on.
void FadeIn(MVObject& object, double milliseconds, double opacity = 1);
void SlideIn(MVObject& object, MVPoint from, double milliseconds);  // from there to its place
void PopIn(MVObject& object, double milliseconds);
void WipeIn(MVObject& object, double milliseconds);  // from the left, behind a soft edge
