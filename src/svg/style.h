// The properties that apply to an element. Its children start with a copy, so they inherit everything. The parser
// resets what they shouldn't inherit.
#pragma once

#include <array>
#include <cmath>
#include <memory>
#include <string_view>
#include <utility>
#include <vector>

#include "corelib/base/color.h"
#include "imaging/kernels/blend.h"
#include "paint/line_style.h"
#include "paint/path_builder.h"
#include "svg/definitions.h"
#include "svg/values.h"

struct LSvgStyle {
    enum Length { X, Y, Width, Height, Cx, Cy, R, Rx, Ry, X1, Y1, X2, Y2, StrokeWidth, LengthCount };

    struct Paint {
        bool on = false;
        LGuiColorAlpha color = {0, 0, 0};
        double opacity = 1;
        bool isCurrentColor = false;       // `color` is a copy of the style's `color`
        const LXmlNode* server = nullptr;  // a gradient or pattern, used in place of the colour; null: none
        bool hasOther = false;             // the colour counts if that shows nothing
    };

    platform::Affine transformation;
    platform::Size viewport;  // 100 % of its sides, for lengths in percent
    platform::Size sheet;     // the same of the whole drawing
    std::array<LSvgLength, LengthCount> lengths = {};

    std::string_view fontFamily = "Arial";  // as in the file, where it is often a list
    double fontSize = 16;
    int fontWeight = 400;
    bool italic = false, underline = false, overline = false, lineThrough = false;
    double letterSpacing = 0, wordSpacing = 0;
    double baselineShift = 0;                                                    // upwards, for the 2 of "m²"
    bool IsSpaced() const { return std::abs(letterSpacing) > 0.04 * fontSize; }  // smaller gaps are hardly seen
    enum Anchor { Start, Middle, End } anchor = Start;  // the part of a text that is at its position
    bool isRightToLeft = false, isVertical = false;
    enum LetterCase { AsWritten, Upper, Lower } letterCase = AsWritten;
    enum Baseline {
        Letters,
        Hanging,
        Top,
        Centre,
        SmallLetters,
        Bottom
    } baseline = Letters;  // the same for its height

    Paint fill = {.on = true}, stroke;
    Paint lineFill, lineStroke;                 // of the line that a marker belongs to, which may use them
    LGuiColorAlpha color = {0, 0, 0};           // the value of "currentColor"
    bool evenOdd = false, clipEvenOdd = false;  // the rule for areas, and for those of clip paths
    LBlendMode blend = LBlendMode::Normal;      // of this element; not inherited
    bool isIsolated = false;                    // true if shapes inside are only blended with each other; the same
    bool isStrokeBehind = false;                // behind the fill
    enum { Behind, Between, InFront } markerPlace = InFront;  // of fill and stroke
    LLineStyle line = {.miterLimit = 4};
    bool keepsLineWidth = false;  // it isn't scaled; not inherited
    std::vector<double> dashes;   // in user units
    double dashOffset = 0;

    enum Marker { FirstCorner, OtherCorners, LastCorner, MarkerCount };
    std::array<const LXmlNode*, MarkerCount> markers = {};  // null: none
    bool HasMarkers() const { return markers != decltype(markers)(); }

    const LXmlNode* filter = nullptr;                     // of this element; not inherited
    const LXmlNode *clipPath = nullptr, *mask = nullptr;  // the same
    std::string_view clipShape;                           // in place of `clipPath`: "circle(50%)"; the same
    std::shared_ptr<const LPathBuilder> clip;             // in the document's coordinates

    LSvgStyle();
    double Get(Length length) const;                // in user units
    double AlongDiagonal(LSvgLength length) const;  // the same for what has no direction
    void ResetArea(LSvgLength side);                // sets "x" and "y" to 0, and "width" and "height" to `side`
    void ResetLengths();                            // all but the width of lines
    void ResetOpacity();                            // also shows what is hidden
    bool IsDisplayed() const { return isDisplayed_ && outerOpacity_ > 0; }
    bool IsVisible() const { return IsDisplayed() && isVisible_; }
    double GetOpacity() const;  // multiplied by that of all parents; 0 if it is hidden
    void Fade(double opacity) { opacity_ *= opacity; }
    bool HasOwnOpacity() const { return opacity_ > 0 && opacity_ < 1; }
    double TakeOpacity() { return std::exchange(opacity_, 1); }  // without that of its parents
    LLineStyle MakeLine(double width, double dashUnit = 1) const;
    void ApplyAttributes(const LSvgDefinitions& definitions, const LXmlNode& element);

private:
    double outerOpacity_ = 1, opacity_ = 1;
    double outerBaselineShift_ = 0;
    bool isDisplayed_ = true, isVisible_ = true;

    void SetPaint(const LSvgDefinitions& definitions, std::string_view value, Paint& paint) const;
    // These return false for other properties.
    bool ApplyTextProperty(std::string_view name, std::string_view value);
    bool ApplyLineProperty(std::string_view name, std::string_view value);
    void ApplyAttribute(const LSvgDefinitions& definitions, std::string_view name, std::string_view value);
};
