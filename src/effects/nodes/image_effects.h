// Effects that need nothing but the image and the values of its time: one function for each. The table in
// video_nodes.cpp makes nodes of them, and says which pixels each one gets.
#pragma once

#include "corelib/base/color.h"
#include "corelib/base/result.h"
#include "effects/records/params.h"
#include "media/source.h"

struct LEffectFrame {
    LTaskContext& task;
    LImageBuffer& image;
    const MVEffectParams& params;
    int64_t time;

    double Value(std::string_view key = "") const;  // within its range; curves may leave it between two keys
    double Part(std::string_view key = "") const { return Value(key) / 100; }  // of a percentage
    bool IsOn(std::string_view key = "") const;
    int Setting(std::string_view key) const;  // that can't have keys
    LGuiColor Color(std::string_view red = "r", std::string_view green = "g", std::string_view blue = "b") const;
};

// Anything but Done: there is no image.
using LImageEffect = LResult(const LEffectFrame& frame);

// Colours, each pixel by itself
LImageEffect BlackWhiteEffect, SepiaEffect, NegativeEffect, NoiseEffect, ColorAdjustEffect, PosterizeEffect,
    ColorStretchEffect, SaturationEffect, HueEffect, TemperatureEffect, AutoLevelsEffect, GreenScreenEffect, TintEffect,
    TwoToneEffect, ColorCurvesEffect, ExposureEffect, OpacityEffect, FadeInEffect;

// What lies around a pixel counts
LImageEffect EdgesEffect, OilPaintingEffect, PixelateEffect, BlurSharpenEffect, TilesEffect, CartoonEffect,
    ShadowEffect, GlowEffect, NoiseReductionEffect;

// The edges of the image
LImageEffect BorderEffect, VignetteEffect, SpotlightEffect;

// Pixels move
LImageEffect WavesEffect, RippleEffect, MirrorEffect, FlipEffect, FishEyeEffect, View360Effect;

LImageEffect OldFilmEffect;
