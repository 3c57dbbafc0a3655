#pragma once

#include "effects/records/params.h"

// Lifts and lowers frequencies: along a curve through points, or by sliders for bands.
class MVEffectParamsEqualizer : public MVEffectParams {
public:
    using MVEffectParams::MVEffectParams;
    std::unique_ptr<MVEffectParams> Clone() const override { return std::make_unique<MVEffectParamsEqualizer>(*this); }

    struct Point {
        float frequency, gain;  // Hz, dB
    };
    struct Band {
        int frequency, gain;  // its centre
        float quality;        // the higher, the narrower
    };
    std::vector<Point> points = {{10, 0}, {20000, 0}};  // by frequency; without any, nothing changes
    std::vector<Band> bands;
    int preset = 0;
    int display = 0;  // what the editor shows, and what counts: 0 the curve, otherwise the bands

    void WriteText(std::string& text) const override;
    void ParseText(std::string_view text) override;
};

// The centres of that many bands, which together reach from 20 Hz to 20,480 Hz.
std::vector<int> GetDefaultEqualizerBands(int count);
