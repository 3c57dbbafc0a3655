#include "svg/blurs.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

#include "imaging/kernels/box_blur.h"
#include "paint/path_data.h"
#include "svg/filters.h"
#include "svg/painter.h"

namespace {

constexpr double kReach = 3;           // of a blur, in sigmas
constexpr double kSharpestSigma = 30;  // in pixels; neighbours differ too little then for the eye to see them

double ReadNumber(const LXmlNode& step, std::string_view name, double otherwise = 0) {
    std::string_view text = GetXmlAttribute(step, name);
    double number = 0;
    return ScanPathNumber(text, number) ? number : otherwise;
}

bool Uses(const LXmlNode& step, std::string_view source) {
    return GetXmlAttribute(step, "in") == source || GetXmlAttribute(step, "in2") == source ||
           std::ranges::any_of(step.children,
                               [&](const LXmlNode& part) { return GetXmlAttribute(part, "in") == source; });
}

// A matrix that gives everything the same colour.
std::optional<LGuiColorAlpha> ReadMatrixColor(const LXmlNode& step) {
    std::array<double, 20> m = {};
    std::string_view text = GetXmlAttribute(step, "values");
    for (double& number : m) {
        if (!ScanPathNumber(text, number)) return {};
    }
    for (const size_t row : {0, 5, 10}) {
        if (m[row] != 0 || m[row + 1] != 0 || m[row + 2] != 0) return {};
    }
    if (m[18] > 1) return {};  // only makes the shape opaque
    const auto channel = [](double value) { return static_cast<uint8_t>(std::clamp(value, 0.0, 1.0) * 255 + 0.5); };
    return LGuiColorAlpha{channel(m[4]), channel(m[9]), channel(m[14]), channel(m[18])};
}

bool MakesOpaque(const LXmlNode& step) {
    std::string_view text = GetXmlAttribute(step, "values");
    double number = 0;
    for (int i = 0; i < 19; ++i) {
        if (!ScanPathNumber(text, number)) return false;
    }
    return number > 1;
}

}  // namespace

std::optional<LSvgBlur> ReadSvgBlur(const LSvgDefinitions& definitions, const LXmlNode& filter) {
    LSvgBlur blur;
    bool isShadow = false;
    for (const LXmlNode& step : filter.children) {
        const std::string& name = step.name;
        if (!name.starts_with("fe")) continue;
        const bool hasBegun = blur.sigma > 0 || blur.offset != platform::Point();
        if (!hasBegun && Uses(step, "SourceAlpha")) isShadow = true;
        if (name == "feGaussianBlur") {
            std::string_view text = GetXmlAttribute(step, "stdDeviation");
            double across = 0, down = 0;
            if (ScanPathNumber(text, across) && ScanPathNumber(text, down) && across != down) return {};
            if (!(blur.sigma > 0)) blur.sigma = across;
        } else if (name == "feOffset") {
            if (blur.offset == platform::Point()) blur.offset = {ReadNumber(step, "dx"), ReadNumber(step, "dy")};
        } else if (name == "feDropShadow") {
            return LSvgBlur{.sigma = ReadNumber(step, "stdDeviation", 2),
                            .offset = {ReadNumber(step, "dx", 2), ReadNumber(step, "dy", 2)},
                            .color = ReadSvgFlood(definitions, step),
                            .keepsShapes = true};
        } else if (name == "feFlood") {
            const LGuiColorAlpha color = ReadSvgFlood(definitions, step);
            if (color.alpha > 0) blur.color = color;
        } else if (name == "feColorMatrix") {
            const auto color = ReadMatrixColor(step);
            if (!color && (hasBegun || !MakesOpaque(step))) return {};
            if (color && !(hasBegun && blur.color)) blur.color = color;
        } else if (name == "feComponentTransfer") {
            const LXmlNode* part = step.FindChild("feFuncA");
            if (!part || !isShadow) return {};
            if (!blur.color) blur.color = LGuiColorAlpha{0, 0, 0};
            blur.color->alpha =
                static_cast<uint8_t>(blur.color->alpha * std::clamp(ReadNumber(*part, "slope", 1), 0.0, 1.0));
        } else if (name == "feMerge" || name == "feBlend" || name == "feComposite") {
            const std::string_view how = GetXmlAttribute(step, "operator");
            if (how == "arithmetic") return {};  // for example a shadow on the inside
            if (hasBegun && Uses(step, "SourceGraphic")) {
                if (!how.empty() && how != "over") return {};
                blur.keepsShapes = true;  // others may follow, but the first shadow is enough
                break;
            }
        } else {
            return {};
        }
    }
    if (!(blur.sigma > 0) && blur.offset == platform::Point()) return {};
    if (isShadow && !blur.color) blur.color = LGuiColorAlpha{0, 0, 0};
    return blur;
}

std::optional<LSvgShape> PaintSvgBlurred(LTaskContext& task, std::span<const LSvgShape> content, const LSvgBlur& blur,
                                         const platform::Affine& place, const platform::Rect& view) {
    const double sigma = blur.sigma * std::sqrt(std::abs(place.determinant())), reach = sigma * kReach;
    const platform::Point offset = place.map(blur.offset) - place.map({});
    platform::Bounds area = GetSvgBox(content);
    area = {area.left + offset.x - reach, area.top + offset.y - reach, area.right + offset.x + reach,
            area.bottom + offset.y + reach};
    const double sharpest = sigma > 0 ? kSharpestSigma / sigma : HUGE_VAL;
    const platform::Rect around = {view.x - reach, view.y - reach, view.w + 2 * reach, view.h + 2 * reach};
    auto canvas = MakeSvgCanvas(area, view.empty() ? view : around, sharpest);
    if (!canvas) return {};
    auto& [image, toPixels, frame] = *canvas;
    PaintSvgShapes(content, platform::Affine{1, 0, 0, 1, offset.x, offset.y} * toPixels, image);
    if (BoxBlur(task, image, sigma * toPixels.a) != LResult::Done) return {};
    image.Unpremultiply();
    if (blur.color) {
        for (int y = 0; y < image.GetHeight(); ++y) {
            uint8_t* p = image.Row<uint8_t>(y);
            for (int x = 0; x < image.GetWidth(); ++x, p += 4) {
                p[0] = blur.color->blue;
                p[1] = blur.color->green;
                p[2] = blur.color->red;
                p[3] = static_cast<uint8_t>(p[3] * blur.color->alpha / 255);
            }
        }
    }
    return MakeSvgImageShape(std::move(image), frame);
}
