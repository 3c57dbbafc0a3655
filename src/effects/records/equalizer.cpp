/*
 * Turns an equalizer's curve or sliders into a frequency response, into text, or into the fixed
 * gains of an object. The member display chooses the form: 0 stands for the points, other values
 * for the bands. Texts hold only the chosen form, and parsing leaves the other one as it was.
 */
#include "effects/records/equalizer.h"

#include <algorithm>
#include <cmath>

#include "corelib/text/format.h"
#include "corelib/text/param_map.h"

namespace {

constexpr int kUsualQuality = 5;

// Lists that are too long are ignored.
int LimitedCount(int count, int most) { return count >= 0 && count <= most ? count : 0; }

}  // namespace

std::vector<double> MVEffectParamsEqualizer::BuildResponse(int32_t sampleRate) const {
    return BuildEqualizerResponse(points, display == 0 ? std::span<const Band>() : bands, sampleRate);
}

void MVEffectParamsEqualizer::MoveCurveToGains() {
    constexpr int32_t kSampleRate = 44100;
    const std::vector<double> response = BuildResponse(kSampleRate);
    for (const auto& [frequency, key] : kEqualizerGains) {
        // The response spans 0 to half the sample rate. With 1024 values, 60 Hz is at 60 * 2 /
        // 44100 * 1024 = 2.8, so bin 2.
        const auto bin = static_cast<size_t>(frequency * 2 / kSampleRate * static_cast<float>(response.size()));
        MVEffectParamNumber& field = GetField(key);
        const auto& range = field.Type().range;
        // A response of 100 means unchanged: 200 adds about 6 dB, and 0 gives minus infinity,
        // which ends at the minimum.
        field.constant =
            std::clamp(field.constant + 20 * std::log10(response[bin] / 100), range.minimum, range.maximum);
    }
    // The gains now contain the curve, so leaving it here would apply it twice.
    points.clear();
    bands.clear();
}

void MVEffectParamsEqualizer::WriteText(std::string& text) const {
    text = FormatString("iPresetIndex=%d&iDisplayIndex=%d", preset, display);
    if (display == 0) {
        AppendFormat(text, "&nPoints=%d", points.size());
        for (size_t i = 0; i < points.size(); ++i) {
            const auto thousandths = [](float value) { return static_cast<int>(1000 * value); };
            AppendFormat(text, "&Point%dX=%d&Point%dY=%d", i, thousandths(points[i].frequency), i,
                         thousandths(points[i].gain));
        }
        return;
    }
    AppendFormat(text, "&nSliders=%d", bands.size());
    const std::vector<int> centres = GetDefaultEqualizerBands(static_cast<int>(bands.size()));
    for (size_t i = 0; i < bands.size(); ++i) {
        const auto write = [&](const char* format, int value, int usual) {
            // Usual values are left out, so ParseText must fill in the same ones.
            if (value != usual) AppendFormat(text, format, i, value);
        };
        write("&Depth%d=%d", bands[i].gain, 0);
        write("&fQ%d=%d", static_cast<int>(bands[i].quality), kUsualQuality);
        write("&Feq%d=%d", bands[i].frequency, centres[i]);
    }
}

void MVEffectParamsEqualizer::ParseText(std::string_view text) {
    const LParamMap map(text);
    const auto read = [&](const char* key, size_t i, int usual = 0) { return map.GetInt(FormatString(key, i), usual); };
    preset = map.GetInt("iPresetIndex");
    display = map.GetInt("iDisplayIndex");
    if (display == 0) {
        points.resize(LimitedCount(map.GetInt("nPoints"), kMostEqualizerPoints));
        for (size_t i = 0; i < points.size(); ++i) {
            points[i] = {read("Point%dX", i) / 1000.0f, read("Point%dY", i) / 1000.0f};
        }
        return;
    }
    // Without a count, the text stands for the greatest number of bands.
    bands.resize(LimitedCount(map.GetInt("nSliders", kMostEqualizerBands), kMostEqualizerBands));
    const std::vector<int> centres = GetDefaultEqualizerBands(static_cast<int>(bands.size()));
    for (size_t i = 0; i < bands.size(); ++i) {
        bands[i] = {read("Feq%d", i, centres[i]), read("Depth%d", i), read("fQ%d", i, kUsualQuality) + 0.0f};
    }
}
