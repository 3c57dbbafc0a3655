// Effects that need only the image and the values of the settings at its time, as one function each. The table in
// video_nodes.cpp makes nodes of these functions, and says which kind of pixels each one gets.
#pragma once

#include "corelib/base/color.h"
#include "corelib/base/result.h"
#include "effects/nodes/effect_view.h"
#include "effects/records/params.h"

struct LEffectFrame {
    LTaskContext& task;
    LImageBuffer& image;
    const MVEffectParams& params;
    int64_t time;
    const MVEffectView& view;

    double Value(std::string_view key = "") const;  // within its range, which curves may leave between two keys
    double Part(std::string_view key = "") const { return Value(key) / 100; }  // for percentages: 0 to 1
    bool IsOn(std::string_view key = "") const;
    int Setting(std::string_view key) const;  // for fields without keys
    LGuiColor Color(std::string_view red = "r", std::string_view green = "g", std::string_view blue = "b") const;
};

// Results other than Done mean that there is no image.
using LImageEffect = LResult(const LEffectFrame& frame);

// These change the colour of each pixel by itself.
LImageEffect BlackWhiteEffect, SepiaEffect, NegativeEffect, NoiseEffect, ColorAdjustEffect, PosterizeEffect,
    ColorStretchEffect, SaturationEffect, HueEffect, TemperatureEffect, AutoLevelsEffect, GreenScreenEffect, TintEffect,
    TwoToneEffect, ColorCurvesEffect, ExposureEffect, OpacityEffect, FadeInEffect;

// In these, the pixels around each one count, too.
LImageEffect EdgesEffect, OilPaintingEffect, PixelateEffect, BlurSharpenEffect, TilesEffect, CartoonEffect,
    ShadowEffect, GlowEffect, NoiseReductionEffect;

// These cover the edges of the image.
LImageEffect BorderEffect, VignetteEffect, SpotlightEffect;

// These move pixels.
LImageEffect WavesEffect, RippleEffect, MirrorEffect, FlipEffect, FishEyeEffect, View360Effect;

LImageEffect OldFilmEffect;
