// The properties of an element in force while it is read. Its children begin with a copy: all of them are inherited,
// lengths of shapes included.
#pragma once

#include <array>
#include <memory>
#include <string_view>
#include <vector>

#include "corelib/base/color.h"
#include "paint/line_style.h"
#include "paint/path_builder.h"
#include "svg/definitions.h"
#include "svg/values.h"

struct LSvgStyle {
    enum Length { X, Y, Width, Height, Cx, Cy, R, Rx, Ry, X1, Y1, X2, Y2, StrokeWidth, LengthCount };

    struct Paint {
        bool on = false;
        LGuiColor color = {0, 0, 0};
        double opacity = 1;
        bool isCurrentColor = false;       // `color` follows that of the style
        const LXmlNode* server = nullptr;  // a gradient, which goes before the colour
    };

    platform::Affine transformation;
    platform::Size viewport;  // what percentages are counted of
    std::array<LSvgLength, LengthCount> lengths = {};

    std::string_view fontFamily = "Arial";  // as it stands in the file: often a list
    double fontSize = 16;
    int fontWeight = 400;
    bool italic = false, underline = false, lineThrough = false;
    enum Anchor { Start, Middle, End } anchor = Start;  // the part of a text that stands where the text is placed

    // Where "preserveAspectRatio" says nothing, images are stretched.
    enum Fit { Stretch, Meet, Slice } fit = Stretch;

    Paint fill = {.on = true}, stroke;
    LGuiColor color = {0, 0, 0};  // what "currentColor" means
    bool evenOdd = false;
    LLineStyle line = {.miterLimit = 4};
    std::vector<double> dashes;  // in user units

    const LXmlNode* clipElement = nullptr;     // what "clip-path" of this very element names
    std::shared_ptr<const LPathBuilder> clip;  // in the document's coordinates

    LSvgStyle();
    double Get(Length length) const;  // in user units
    double GetOpacity() const;        // with that of all around it; 0 when it is hidden
    void ApplyAttributes(const LSvgDefinitions& definitions, const LXmlNode& element);

private:
    double outerOpacity_ = 1, opacity_ = 1;
    bool isDisplayed_ = true, isVisible_ = true;

    void ApplyAttribute(const LSvgDefinitions& definitions, std::string_view name, std::string_view value);
};
