#pragma once

#include "audio/effects/equalizer.h"
#include "effects/records/params.h"

// What an object can set.
constexpr struct {
    float frequency;  // Hz
    const char* field;
} kEqualizerGains[] = {{60, "gain60"}, {250, "gain250"}, {1000, "gain1000"}, {4000, "gain4000"}, {12000, "gain12000"}};

// Lifts and lowers frequencies: along a curve through points, or by sliders for bands. The gains that objects have are
// its fields; they add to these, and aren't in the text.
class MVEffectParamsEqualizer : public MVEffectParams {
public:
    using MVEffectParams::MVEffectParams;
    std::unique_ptr<MVEffectParams> Clone() const override { return std::make_unique<MVEffectParamsEqualizer>(*this); }

    using Point = LEqualizerPoint;
    using Band = LEqualizerBand;
    std::vector<Point> points = {{10, 0}, {20000, 0}};  // by frequency; without any, nothing changes
    std::vector<Band> bands;
    int preset = 0;
    int display = 0;  // what the editor shows, and what counts: 0 the curve, otherwise the bands

    std::vector<double> BuildResponse(int32_t sampleRate) const;  // of curve or bands, as of BuildEqualizerResponse
    void MoveCurveToGains();  // as near as they come to it: objects have nothing else

    void WriteText(std::string& text) const override;
    void ParseText(std::string_view text) override;
};
