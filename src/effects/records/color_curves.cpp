/*
 * Converts four colour curves to and from a text of key=value pairs and copies them between
 * parameter records. The table kCurves ties a key prefix to a curve, and the copying, writing and
 * parsing loops all run over it, so the three stay in step. WriteText puts a count before the
 * points of a curve, and ParseText needs that count to know how many points to read.
 */
#include "effects/records/color_curves.h"

#include <algorithm>

#include "corelib/text/format.h"
#include "corelib/text/param_map.h"

namespace {

constexpr struct {
    const char* name;
    LColorCurve MVEffectParamsColorCurves::*curve;
} kCurves[] = {
    {"rgb", &MVEffectParamsColorCurves::master},
    {"red", &MVEffectParamsColorCurves::red},
    {"green", &MVEffectParamsColorCurves::green},
    {"blue", &MVEffectParamsColorCurves::blue},
};

}  // namespace

void MVEffectParamsColorCurves::CopySettingsToPart(MVEffectParams& after) const {
    auto& part = dynamic_cast<MVEffectParamsColorCurves&>(after);
    for (const auto& [name, curve] : kCurves) part.*curve = this->*curve;
}

void MVEffectParamsColorCurves::WriteText(std::string& text) const {
    text.clear();
    for (const auto& [name, curve] : kCurves) {
        const std::vector<LCurvePoint>& points = (this->*curve).points;
        // Just the first curve finds the text empty, so it alone goes without a leading separator:
        // "rgbcount=2&rgbx0=0&rgby0=0", later "&redcount=2".
        AppendFormat(text, text.empty() ? "%scount=%d" : "&%scount=%d", name, points.size());
        for (size_t i = 0; i < points.size(); ++i) {
            AppendFormat(text, "&%sx%d=%d&%sy%d=%d", name, i, points[i].x, name, i, points[i].y);
        }
    }
}

void MVEffectParamsColorCurves::ParseText(std::string_view text) {
    const LParamMap map(text);
    for (const auto& [name, curve] : kCurves) {
        std::vector<LCurvePoint>& points = (this->*curve).points;
        points.resize(map.GetCount(FormatString("%scount", name)));
        for (size_t i = 0; i < points.size(); ++i) {
            const auto read = [&](const char* key) {
                return std::clamp(map.GetInt(FormatString(key, name, i)), 0, 255);
            };
            points[i] = {read("%sx%d"), read("%sy%d")};
        }
        // A text may list points in any order. Points with equal x keep the order of the text.
        std::ranges::stable_sort(points, {}, &LCurvePoint::x);
    }
}
