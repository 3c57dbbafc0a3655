/*
 * Turns a line style into a stroke of the platform. Dash lengths are first chosen in line widths
 * and then multiplied by the width, so a pattern keeps its look at any thickness.
 */
#include "paint/line_style.h"

#include <algorithm>

namespace {

constexpr size_t kMostDashes = 20;

// `capped` means that the ends of dashes get round or square caps. Dashed shows why the lengths
// differ: {2, 2} plus half a width at both ends looks as long as {3, 1} without caps.
std::vector<double> DashPattern(const LLineStyle& style, bool capped) {
    // A cap makes a dash longer by half a line width at both ends, so the caps alone make the dots.
    switch (style.dash) {
        case LLineStyle::Dashed: return capped ? std::vector<double>{2, 2} : std::vector<double>{3, 1};
        case LLineStyle::Dotted: return capped ? std::vector<double>{0, 2} : std::vector<double>{1, 1};
        case LLineStyle::DashDot: return capped ? std::vector<double>{2, 2, 0, 2} : std::vector<double>{3, 1, 1, 1};
        case LLineStyle::DashDotDot:
            return capped ? std::vector<double>{2, 2, 0, 2, 0, 2} : std::vector<double>{3, 1, 1, 1, 1, 1};
        case LLineStyle::Custom: {
            std::vector<double> lengths(
                style.customDash.begin(),
                style.customDash.begin() + static_cast<ptrdiff_t>(std::min(kMostDashes, style.customDash.size())));
            if (capped) {
                // Even entries are dashes and lose one width to the caps, odd ones are gaps and
                // gain it: {3, 1} becomes {2, 2}. A dash of 0.5 becomes 0 rather than negative.
                for (size_t i = 0; i < lengths.size(); ++i) lengths[i] = std::max(0.0, lengths[i] + (i % 2 ? 1 : -1));
            }
            return lengths;
        }
        case LLineStyle::Solid: break;
    }
    return {};
}

}  // namespace

platform::Stroke LLineStyle::ToStroke(double width) const {
    platform::Stroke stroke;
    stroke.width = width;
    stroke.miter = miterLimit;
    stroke.join = join == RoundJoin ? platform::Stroke::RoundJoin
                  : join == Bevel   ? platform::Stroke::Bevel
                                    : platform::Stroke::Miter;
    // roundDashes matters for dashed lines only; a solid line takes its caps from `cap`.
    stroke.cap = (dash != Solid && roundDashes) || cap == Round ? platform::Stroke::RoundCap
                 : cap == Square                                ? platform::Stroke::SquareCap
                                                                : platform::Stroke::Butt;
    const bool capped = stroke.cap != platform::Stroke::Butt;
    stroke.dash = DashPattern(*this, capped);
    for (double& length : stroke.dash) length *= width;
    // The lengths above are already scaled, but dashOffset is used as it is. With caps, the
    // built-in patterns move by half a width, which is how far a cap reaches beyond its dash.
    stroke.phase = dash == Solid    ? 0
                   : dash == Custom ? dashOffset
                   : capped         ? dashOffset - width / 2
                   : dash == Dotted ? width
                                    : dashOffset;
    return stroke;
}
