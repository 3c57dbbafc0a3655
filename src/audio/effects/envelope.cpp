/*
 * Turns lists of timed points into gain curves and applies them to the samples. Volume uses one
 * curve for all channels, while panning builds one for each channel and lowers those on the side
 * it moves away from. The curves are complete after construction, and processing finds its place
 * in them from the start of the block.
 */
#include "audio/effects/envelope.h"

#include <cmath>

#include "audio/core/convert.h"
#include "audio/core/samples.h"
#include "corelib/base/geometry.h"

namespace {

// `gain` is a function that returns the gain of a point.
template <class Point, class Gain>
LGainCurve MakeCurve(std::vector<Point> points, int32_t sampleRate, Gain gain) {
    // Sorting comes first, because the front and back points are taken as the earliest and latest.
    SortEnvelopePoints(points);
    std::vector<LGainCurve::Point> curve;
    const auto frame = [&](const Point& point) { return MillisecondsToSamples(point.time, sampleRate); };
    // A second point at the same frame makes the gain jump there, so that the sound is unchanged
    // before the first point; the one after the loop does the same at the end.
    if (!points.empty()) curve.push_back({frame(points.front()), kUnityGain});
    for (const Point& point : points) curve.push_back({frame(point), gain(point)});
    if (!points.empty()) curve.push_back({frame(points.back()), kUnityGain});
    return LGainCurve(std::move(curve));
}

// The channels that panning to the other side makes quieter. Each entry applies to sounds with at least `channels`
// channels.
struct SideChannel {
    int channel, channels;
};
// Channels 2 and 3 are on both lists, so panning either way makes them quieter.
constexpr SideChannel kRightSide[] = {{1, 2}, {2, 3}, {3, 4}, {5, 6}, {7, 8}};
constexpr SideChannel kLeftSide[] = {{0, 2}, {2, 3}, {3, 4}, {4, 6}, {6, 8}};

int32_t PanGain(double pan, int channel, int channels) {
    const auto& side = pan > 0 ? kRightSide : kLeftSide;
    const bool isAffected = std::ranges::any_of(
        side, [&](const SideChannel& it) { return it.channel == channel && channels >= it.channels; });
    if (pan == 0 || !isAffected) return kUnityGain;
    const double faintest = std::pow(10, kEnvelopeSilence / 20);
    // At 0.5, an affected channel gets a gain of about 0.502. The line would end at 0.004 (-48
    // dB), so a full pan is set to 0 separately.
    const double gain = std::abs(pan) >= 1 ? 0 : 1 + (faintest - 1) * std::abs(pan);
    return int32_t(gain * kUnityGain);
}

}  // namespace

int32_t EnvelopeGain(double value) {
    if (std::isnan(value)) return kUnityGain;
    if (value <= -1) return 0;
    // Both factors are positive, so the sign of the value decides: 0.5 gives 6 dB and -0.5 gives
    // -24 dB.
    return DecibelsToGain(RoundDecibels(value * (value > 0 ? kEnvelopeLoudest : -kEnvelopeSilence)));
}

LSoundEnvelopeSource::LSoundEnvelopeSource(LSoundSource input, std::vector<LSoundEnvelopePoint> points)
    : LSoundProcessor(input),
      curve_(MakeCurve(std::move(points), input->GetSampleRate(),
                       [](const LSoundEnvelopePoint& point) { return EnvelopeGain(point.value); })) {
    // Only a curve that amplifies can exceed the input's peak. Panning needs no such step, as its
    // gains don't go above 1.
    if (curve_.Loudest() > kUnityGain) SetPeak(std::max(GetPeak(), kUnknownPeak));
}

void LSoundEnvelopeSource::Process(int32_t* samples, int64_t frames) {
    curve_.Apply(samples, frames, GetChannels(), BlockStart());
}

LSoundPanSource::LSoundPanSource(LSoundSource input, std::vector<LSoundPanningPoint> points)
    : LSoundProcessor(input->GetChannels() > 1 ? input : LSoundChannelsEffect(2).Apply(input)) {
    // Uses this source's channel count rather than the input's, because a mono input has become
    // stereo by now.
    for (int channel = 0; channel < GetChannels(); channel++) {
        const auto gain = [&](const LSoundPanningPoint& point) { return PanGain(point.pan, channel, GetChannels()); };
        curves_.push_back(MakeCurve(points, GetSampleRate(), gain));
    }
}

void LSoundPanSource::Process(int32_t* samples, int64_t frames) {
    for (int channel = 0; channel < GetChannels(); channel++)
        curves_[channel].ApplyToChannel(channel, samples, frames, GetChannels(), BlockStart());
}
