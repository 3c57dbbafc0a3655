// The effects, with their numbers in projects and settings. Their names and parameters are in the table of
// effects/records/effect_types.cpp. New video effects take numbers from 85 to 123, a new sound effect takes 1015.
#pragma once

#include <cstdint>

enum MVEffectId : int32_t {
    EffectNone = 0,

    EffectBlackWhite = 1,
    EffectSepia = 2,
    EffectNegative = 3,
    EffectOldFilm = 4,
    EffectNoise = 5,
    EffectColorAdjust = 6,
    EffectEdges = 7,
    EffectPosterize = 8,
    EffectOilPainting = 9,
    EffectWaves = 10,
    EffectRipple = 11,
    EffectColorStretch = 14,
    EffectPixelate = 15,
    EffectBlurSharpen = 16,
    EffectCrop = 17,
    EffectVideoSpeed = 20,
    EffectSaturation = 24,
    EffectHue = 25,
    EffectTemperature = 26,
    EffectOpacity = 28,
    EffectAutoLevels = 29,
    EffectMotion = 30,
    EffectGreenScreen = 31,
    EffectTint = 32,
    EffectRotate = 33,
    EffectScale = 34,
    EffectPosition = 35,
    EffectMirror = 36,
    EffectTwoTone = 37,
    EffectBorder = 38,
    EffectVignette = 39,
    EffectTiles = 40,
    EffectCartoon = 41,
    EffectColorCurves = 42,
    EffectExposure = 43,
    EffectShadow = 45,
    EffectZoom = 46,
    EffectFishEye = 47,
    EffectGlow = 50,
    EffectView360 = 64,
    EffectFadeIn = 65,
    EffectCrossfade = 67,
    EffectSpotlight = 68,
    EffectFlip = 69,
    EffectNoiseReduction = 72,
    EffectBalloons = 82,
    EffectSnowflakes = 83,
    EffectSnow = 84,

    EffectAmplify = 1001,
    EffectChorus = 1002,
    EffectCompressor = 1003,
    EffectDistortion = 1004,
    EffectEcho = 1005,
    EffectFlanger = 1006,
    EffectHighPass = 1007,
    EffectReverb = 1008,
    EffectPan = 1009,
    EffectEqualizer = 1010,
    EffectLowPass = 1011,
    EffectNoiseRemoval = 1012,
    EffectSurround = 1013,
    EffectNormalize = 1014,
};

constexpr int32_t kVideoEffectNumbers = 124;  // the numbers of all video effects are below

constexpr bool IsAudioEffectId(int32_t effectId) { return effectId >= 1000 && effectId <= 1015; }

// These effects move without keys.
constexpr bool IsParticleEffectId(int32_t effectId) { return effectId >= EffectBalloons && effectId <= EffectSnow; }
