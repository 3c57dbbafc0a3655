#pragma once

#include "audio/effects/equalizer.h"
#include "effects/records/params.h"

// The gains that users can set for an object.
constexpr struct {
    float frequency;  // Hz
    const char* field;
} kEqualizerGains[] = {{60, "gain60"}, {250, "gain250"}, {1000, "gain1000"}, {4000, "gain4000"}, {12000, "gain12000"}};

// Makes frequencies louder or quieter: along a curve through points, or by sliders for bands. The gains of objects are
// its fields. They are added to the curve or the sliders, and aren't part of the text.
class MVEffectParamsEqualizer : public MVEffectParams {
public:
    using MVEffectParams::MVEffectParams;
    std::unique_ptr<MVEffectParams> Clone() const override { return std::make_unique<MVEffectParamsEqualizer>(*this); }

    using Point = LEqualizerPoint;
    using Band = LEqualizerBand;
    std::vector<Point> points = {{10, 0}, {20000, 0}};  // sorted by frequency; without points nothing changes
    std::vector<Band> bands;
    int preset = 0;
    int display = 0;  // 0: the curve is shown and applied, otherwise the bands

    std::vector<double> BuildResponse(int32_t sampleRate) const;  // see the function BuildEqualizerResponse
    void MoveCurveToGains();  // as closely as possible, since objects have only gains

    void WriteText(std::string& text) const override;
    void ParseText(std::string_view text) override;
};
