/*
 * Fills the volume, fades, effects and speed of a clip from two sources. BuildVolumeEnvelope
 * converts the volume of an object, and ReadClipProperties reads a text whose lists are stored as
 * a count and numbered keys. Both bring fade points to the same scale from -1 to 1.
 */
#include "effects/records/clip_properties.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "audio/effects/envelope.h"
#include "corelib/text/format.h"
#include "corelib/text/param_map.h"
#include "model/effect_ids.h"
#include "model/time_math.h"

namespace {

// Each side of 0 dB has its own divisor. With a loudest volume of 12 dB, 6 dB becomes 0.5, and
// anything above 12 stays at 1.
double FadeValue(double volume) {
    if (volume <= kEnvelopeSilence) return -1;
    return std::min(volume / (volume < 0 ? -kEnvelopeSilence : kEnvelopeLoudest), 1.0);
}

// Ranges of effect numbers that older programs used. If such an effect no longer exists, users aren't told.
constexpr struct {
    int first, last;
} kKnownNumbers[] = {{std::numeric_limits<int>::min(), kVideoEffectNumbers - 1}, {400, 400}, {500, EffectNormalize}};

bool IsKnownNumber(int effectId) {
    return std::ranges::any_of(kKnownNumbers,
                               [=](const auto& range) { return effectId >= range.first && effectId <= range.last; });
}

double FadeValue(const LParamMap& map, int i) {
    const std::string left = FormatString("volleft%d", i);
    if (!map.Has(left)) return map.GetNumber(FormatString("volume%d", i));
    // The levels are signed bytes, so a stored 255 means -1. Levels of 127 and 0 average to 0.5.
    const auto level = [&](const std::string& key) { return static_cast<int8_t>(map.GetInt(key)); };
    return (level(left) + level(FormatString("volright%d", i))) * 0.5 / 127;
}

}  // namespace

void MVClipProperties::BuildVolumeEnvelope(const MVKeyedValue<double>& volume) {
    fadePoints.clear();
    // With keys the constant volume is 0 dB, so that the volume isn't applied twice.
    leftVolume = rightVolume = volume.HasKeys() ? 0 : static_cast<float>(volume.constant);
    if (!volume.HasKeys()) return;
    // Stands for all keys at or before 0, which the loop leaves out. Keys at -500 and 2000 give
    // points at 0 and 2000.
    fadePoints.push_back({.time = 0, .value = FadeValue(volume.GetValueAtTime(0))});
    for (const auto& key : volume.Keys()) {
        if (!(key.time > 0)) continue;
        fadePoints.push_back({.time = LimitTime(RoundToInteger(std::trunc(key.time))), .value = FadeValue(key.value)});
    }
}

MVClipProperties ReadClipProperties(std::string_view text, bool* skipped) {
    MVClipProperties clip;
    const LParamMap map(text);
    if (skipped) *skipped = false;
    for (int i = 0; i < map.GetCount("size"); ++i) {
        int id = map.GetInt(FormatString("type%d", i));
        const std::string data = map.GetString(FormatString("data%d", i));
        // Only the number counts here: an effect in a known range is dropped silently if it can't
        // be created.
        if (skipped && !IsKnownNumber(id)) *skipped = true;
        if (id == EffectCrop && LParamMap(data).GetBool("zoom")) id = EffectZoom;
        if (auto effect = CreateEffectParams(id)) {
            effect->ParseText(data);
            clip.effects.push_back(std::move(effect));
        }
    }
    for (int i = 0; i < map.GetCount("fadepoints"); ++i) {
        clip.fadePoints.push_back(
            {map.GetInt(FormatString("fadetype%d", i)), map.GetInt(FormatString("pos%d", i)), FadeValue(map, i)});
    }
    // Points at the same time keep the order of the text.
    std::ranges::stable_sort(clip.fadePoints, {}, &MVClipFadePoint::time);

    // The fraction takes precedence over the percentage: 150 alone gives 1.5, and neither gives 1.
    clip.speed = map.GetNumber("speedchangef", map.GetInt("speedchange", 100) / 100.0);
    clip.changesPitch = map.GetBool("audiopitchchange");
    clip.leftVolume = static_cast<float>(map.GetInt("voll") / 1000.0);
    clip.rightVolume = static_cast<float>(map.GetInt("volr") / 1000.0);
    clip.isMuted = map.GetBool("mute");
    return clip;
}
