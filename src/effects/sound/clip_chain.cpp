/*
 * Builds the sound of a clip as a chain in which each step wraps the source before it.
 * MakeClipSound applies the audio effects in their order, then fades and volumes, and the speed
 * last. Up to that point everything runs in the time of the source, so ClipTime converts the times
 * of keys and fade points, which belong to the object. A Clip hands each effect function its
 * settings and the name of its input. The names grow with each effect, and stay empty if the sound
 * has none.
 */
#include "effects/sound/clip_chain.h"

#include <algorithm>
#include <cmath>

#include "audio/core/process.h"
#include "audio/core/samples.h"
#include "audio/effects/effects.h"
#include "audio/effects/envelope.h"
#include "audio/effects/normalize.h"
#include "audio/effects/speed.h"
#include "audio/effects/surround.h"
#include "corelib/base/geometry.h"
#include "corelib/text/format.h"
#include "effects/records/equalizer.h"
#include "effects/records/surround.h"
#include "model/effect_ids.h"
#include "model/time_math.h"

namespace {

// Effects keep seconds of sound in memory. With the sample rate of a damaged file they could fill it.
constexpr int32_t kHighestRate = 1'000'000;

constexpr double kReadAhead = 1000;      // milliseconds; more than effects look ahead
// Limits times before they become integers. Even at the highest rate, 1e11 milliseconds are 1e14
// samples, far within int64_t.
constexpr double kFarthestPoint = 1e11;  // milliseconds

// Converts times of the object to times of the source, in milliseconds.
class ClipTime {
public:
    // A backwards clip starts at the end of the source. With a source of 10000 ms and a speed of
    // -2, object time 1000 is source time 8000; with a speed of 2 it is 2000.
    ClipTime(const LSoundSource& source, double speed)
        : speed_(ValidSpeed(speed)),
          origin_(speed_ < 0 ? double(UnitsToMilliseconds(source->GetLength(), source->GetSampleRate())) : 0) {}

    int64_t InSource(double time) const {
        // Rounds down on both sides of 0, where a cast alone would turn -0.5 into 0. The limits
        // come before the cast, which is undefined for values that don't fit.
        return int64_t(std::clamp(std::floor(origin_ + time * speed_), -kFarthestPoint, kFarthestPoint));
    }
    bool IsBackwards() const { return speed_ < 0; }
    // The inverse of InSource without its rounding. It divides, so the speed must not be 0.
    double InObject(double sourceTime) const { return (sourceTime - origin_) / speed_; }

private:
    // The order matters: origin_ is initialized from speed_.
    double speed_, origin_;
};

// Holds references to variables of ApplyClipAudioEffects, so an effect function may use it during
// its call but must not keep it.
struct Clip {
    const MVEffectParams& params;
    const ClipTime& time;
    int64_t start, end;  // in the time of the source
    const std::shared_ptr<const LSoundParts>& normalized;
    const std::string& soundName;  // of the sound with the effects before this one; "" if it is unknown

    // Most effects use one value for the whole clip, and ignore keys.
    double Number(std::string_view key) const {
        const MVEffectParamNumber& field = params.GetField(key);
        const auto& [initial, minimum, maximum] = field.Type().range;
        // std::clamp would pass NaN on, and Integer would then cast it, which is undefined. The
        // initial value takes its place.
        return std::isnan(field.constant) ? initial : std::clamp(field.constant, minimum, maximum);
    }
    // Cuts the fraction off: 2.9 becomes 2.
    int Integer(std::string_view key) const { return int(Number(key)); }

    // The keys of a field as points of an envelope, which keeps its ends for effects that look further.
    template <class Point>
    std::vector<Point> Envelope(const MVEffectParamNumber& field, double scale, double offset) const {
        std::vector<Point> points;
        const auto add = [&](double at, double value) {
            points.push_back({time.InSource(at), value * scale + offset});
        };
        // These points lie at the ends of the clip and a second beyond them, with the values that
        // the field has there. They precede the keys in the list whatever their times, so the list
        // as a whole isn't sorted.
        for (const double at : {double(start) - kReadAhead, double(start), double(end), double(end) + kReadAhead})
            add(time.InObject(at), field.GetValueAtTime(time.InObject(at)));
        const size_t ends = points.size();
        // Keys outside the clip are included, since they shape the curve inside it.
        for (const auto& key : field.Keys()) add(key.time, key.value);
        // Keeps the order of keys at the same time.
        if (time.IsBackwards()) std::reverse(points.begin() + ends, points.end());
        return points;
    }
};

LSoundSource Amplify(const LSoundSource& source, const Clip& clip) {
    // The envelope gets the distance from 100 as a fraction: 150 becomes 0.5, 100 becomes 0, and 0
    // becomes -1.
    return MakeCounted<LSoundEnvelopeSource>(
        source, clip.Envelope<LSoundEnvelopePoint>(clip.params.GetField("amplify"), 0.01, -1));
}

LSoundSource Pan(const LSoundSource& source, const Clip& clip) {
    // Sounds with more than two channels pass unchanged. For the others the sign is turned and the
    // value scaled, so 50 becomes -0.5.
    if (source->GetChannels() > 2) return source;
    return MakeCounted<LSoundPanSource>(source, clip.Envelope<LSoundPanningPoint>(clip.params.GetField(""), -0.01, 0));
}

LSoundSource Chorus(const LSoundSource& source, const Clip& clip) {
    // The modulation is divided as a double to keep its fraction: 250 becomes 0.25, which Integer
    // would lose.
    return LSoundChorusEffect(clip.Integer("delay"), clip.Number("modulation") / 1000, clip.Integer("depth"),
                              clip.Integer("gain"))
        .Apply(source);
}

LSoundSource Flanger(const LSoundSource& source, const Clip& clip) {
    return LSoundFlangerEffect(clip.Integer("delay"), clip.Number("modulation") / 1000, clip.Integer("depth"),
                               clip.Integer("gain"))
        .Apply(source);
}

LSoundSource Compress(const LSoundSource& source, const Clip& clip) {
    // For the ratios 1:1, 1.5:1, 2:1, 3:1, 4:1 and 5:1, and for a limit.
    constexpr double kSlopes[] = {0, 1 / 3.0, 0.5, 2 / 3.0, 0.75, 0.8, 1};
    const int ratio = clip.Integer("ratio");
    // Each slope is 1 - 1 / ratio, so 4:1 gives 0.75, and a limit gives 1. The setting is an index
    // into the table, and one outside it gives 0, like 1:1.
    const double slope = ratio > 0 && ratio < std::ssize(kSlopes) ? kSlopes[ratio] : 0;
    return LSoundCompressorEffect(clip.Integer("threshold"), slope, 45, clip.Integer("limit"), 500).Apply(source);
}

LSoundSource Distort(const LSoundSource& source, const Clip& clip) {
    return LSoundDistortionEffect(clip.Number("degree"), clip.Integer("level")).Apply(source);
}

LSoundSource Echo(const LSoundSource& source, const Clip& clip) {
    return LSoundEchoEffect(clip.Integer("gain"), clip.Integer("time")).Apply(source);
}

LSoundSource HighPass(const LSoundSource& source, const Clip& clip) {
    return LSoundHighPassEffect(clip.Integer("frequency")).Apply(source);
}

LSoundSource LowPass(const LSoundSource& source, const Clip& clip) {
    return LSoundLowPassEffect(clip.Integer("frequency")).Apply(source);
}

LSoundSource Reverberate(const LSoundSource& source, const Clip& clip) {
    return LSoundReverbEffect(clip.Integer("decay"), clip.Integer("diffusion"), clip.Integer("wetgain"),
                              clip.Integer("drygain"))
        .Apply(source);
}

LSoundSource RemoveNoise(const LSoundSource& source, const Clip& clip) {
    return LSoundNoiseRemovalEffect(clip.Integer("level")).Apply(source);
}

LSoundSource Normalize(const LSoundSource& source, const Clip& clip) {
    if (clip.Integer("iGainPercent") == kGainByPeak) {
        // The parts may span more than this clip, so that clips normalized together share one
        // measurement. Without them, the range of this clip is the only part.
        const auto parts = clip.normalized
                               ? clip.normalized
                               : std::make_shared<LSoundParts>(std::vector{LSoundPart{clip.start, clip.end}});
        return NormalizeSound(source, parts, clip.Number("PeakLevelPercent"), clip.soundName);
    }
    // Both settings are percentages, and fractions are dropped before and after multiplying: a
    // level of 33 with a gain of 50 gives 16.5, thus 16. At exactly 100 no step is added to the
    // chain, and negative results count as 0.
    const double percent = std::trunc(clip.Integer("PeakLevelPercent") * std::trunc(clip.Number("iGainPercent")) / 100);
    return percent == 100 ? source : LSoundAmplifyEffect(std::max(percent, 0.0)).Apply(source);
}

LSoundSource Equalize(const LSoundSource& source, const Clip& clip) {
    // The cast relies on the id: parameters with EffectEqualizer must be objects of this class.
    const auto& settings = static_cast<const MVEffectParamsEqualizer&>(clip.params);
    std::vector<double> response = settings.BuildResponse(source->GetSampleRate());
    std::vector<LEqualizerPoint> gains;
    for (const auto& [frequency, field] : kEqualizerGains) gains.push_back({frequency, float(clip.Number(field))});
    const std::vector<double> more = BuildEqualizerResponse(gains, {}, source->GetSampleRate());
    // Combines the two responses point by point, the second as a percentage, so 50 there halves
    // the first. Both are built for the same sample rate, because the loop needs them to be
    // equally long.
    for (size_t i = 0; i < response.size(); i++) response[i] *= more[i] / 100;
    return LSoundEqualizerEffect(std::move(response)).Apply(source);
}

// Places the channels between two speakers, by default exactly at the speakers. At a distance they are quieter.
LSoundSource PlaceBetweenSpeakers(const LSoundSource& source, const Clip& clip) {
    if (source->GetChannels() > 2) return source;
    const double x = clip.Number("position") / 100, y = clip.Number("distance") / 100;
    // The speakers stand at -1 and 1, so a position of 0 and a width of 100 put two channels
    // exactly there. Greater widths count as 100. A single channel has no width, and both places
    // coincide.
    const double side = source->GetChannels() == 2 ? std::min(clip.Number("width") / 100, 1.0) : 0;
    const auto placed = LSoundSurroundEffect({{x - side, y}, {x + side, y}}, {{-1, 0}, {1, 0}}).Apply(source);
    // At a distance of 100, y is 1 and the sound is amplified to 100 / 2 = 50 percent.
    return y > 0 ? LSoundAmplifyEffect(100 / (1 + y)).Apply(placed) : placed;
}

// The settings may list more sources than the sound has channels. These were other files, whose sound isn't stored.
LSoundSource Surround(const LSoundSource& source, const Clip& clip) {
    const auto& settings = static_cast<const MVEffectParamsSurround&>(clip.params);
    if (settings.speakers.empty()) return PlaceBetweenSpeakers(source, clip);
    // Copies only the LSoundPlace part of each source; the effect gets no file names.
    const std::vector<LSoundPlace> places(settings.sources.begin(), settings.sources.end());
    return LSoundSurroundEffect(places, settings.speakers, settings.distance).Apply(source);
}

// Effects are looked up here by id. One without a row leaves the sound unchanged, though its
// settings still enter the name.
constexpr struct {
    int effectId;
    LSoundSource (*apply)(const LSoundSource&, const Clip&);
} kEffects[] = {
    {EffectAmplify, Amplify},    {EffectChorus, Chorus},       {EffectCompressor, Compress},
    {EffectDistortion, Distort}, {EffectEcho, Echo},           {EffectFlanger, Flanger},
    {EffectHighPass, HighPass},  {EffectReverb, Reverberate},  {EffectPan, Pan},
    {EffectEqualizer, Equalize}, {EffectLowPass, LowPass},     {EffectNoiseRemoval, RemoveNoise},
    {EffectSurround, Surround},  {EffectNormalize, Normalize},
};

// Applies the fade points, and the volumes of the channels.
class LSoundVolumeSource : public LSoundProcessor {
public:
    // FadeCurve runs before the members of this class are complete, so it may use only the clip
    // and the base class, which is ready by then.
    LSoundVolumeSource(const LSoundSource& input, const MVClipProperties& clip)
        : LSoundProcessor(input), isMuted_(clip.isMuted), fade_(FadeCurve(clip)) {
        const int32_t left = Gain(clip.leftVolume), right = Gain(clip.rightVolume);
        // Two channels with different volumes need a curve each. Otherwise one curve does: more
        // than two channels take the louder volume, one or two take the mean. Halving before
        // adding keeps the sum within int32_t.
        if (GetChannels() == 2 && left != right)
            channels_ = {ConstantGain(left), ConstantGain(right)};
        else
            channels_ = {ConstantGain(GetChannels() > 2 ? std::max(left, right) : left / 2 + right / 2)};
        // A gain above unity can lift samples over the peak known for the input, so that peak
        // can't simply be passed on.
        if (std::max({fade_.Loudest(), left, right}) > kUnityGain) SetPeak(std::max(GetPeak(), kUnknownPeak));
    }

private:
    static int32_t Gain(float decibels) {
        // 0 decibels give unity gain, 20 give ten times that and -20 a tenth. Extreme values are
        // limited before the power, and the product is computed in 64 bits before it is saturated.
        return SaturateSample(int64_t(std::pow(10.0F, std::clamp(decibels, -127.0F, 127.0F) / 20) * kUnityGain));
    }
    static LGainCurve ConstantGain(int32_t gain) { return LGainCurve({{0, gain}}); }

    LGainCurve FadeCurve(const MVClipProperties& clip) const {
        std::vector<LGainCurve::Point> points;
        const ClipTime time(input_, clip.speed);
        const auto add = [&](double at, int32_t gain) {
            points.push_back({MillisecondsToSamples(time.InSource(at), GetSampleRate()), gain});
        };
        // If the first point comes later than 0, the clip still begins at full gain. A single
        // point of 0 at 2000 ms thus has a start to fade from.
        if (!clip.fadePoints.empty() && clip.fadePoints[0].time > 0) add(0, kUnityGain);
        for (const MVClipFadePoint& point : clip.fadePoints) add(double(point.time), EnvelopeGain(point.value));
        // In a backwards clip later points lie earlier in the source, so reversing them makes
        // their positions ascend.
        if (time.IsBackwards()) std::ranges::reverse(points);
        return LGainCurve(std::move(points));
    }

    void Process(int32_t* samples, int64_t frames) override {
        if (isMuted_) {
            // Overwrites the samples instead of dropping them, so a muted clip keeps its length.
            std::fill_n(samples, frames * GetChannels(), 0);
            return;
        }
        // The fade depends on the position in the sound. The volume curves have a single point, so
        // for them any position does, and they get 0.
        fade_.Apply(samples, frames, GetChannels(), BlockStart());
        if (channels_.size() == 1) channels_[0].Apply(samples, frames, GetChannels(), 0);
        if (channels_.size() == 2)
            for (const int channel : {0, 1}) channels_[channel].ApplyToChannel(channel, samples, frames, 2, 0);
    }

    const bool isMuted_;
    const LGainCurve fade_;
    std::vector<LGainCurve> channels_;  // one curve for each of two channels, or one for all channels
};

void AppendEffect(std::string& to, const MVEffectParams& params) {
    // WriteText may clear the text it is given, so the settings go to a string of their own before
    // they are appended.
    std::string settings;
    params.WriteText(settings);
    AppendFormat(to, " %d %s", params.EffectId(), settings);
}

}  // namespace

std::string DescribeClipEffects(const MVClipProperties& clip) {
    std::string text;
    for (const auto& params : clip.effects) AppendEffect(text, *params);
    return text;
}

LSoundSource MakeClipSound(const LSoundSource& source, int64_t start, int64_t end, const MVClipProperties& clip) {
    // Returned as it is, so the caller still sees the state of the original source.
    if (!source->IsUsable()) return source;
    if (source->GetSampleRate() > kHighestRate) return MakeFailedSoundSource(LSoundStatus::Malformed);
    // The speed has to come last: fade points and keys have been converted to source times, which
    // would no longer fit a sound that is already stretched or reversed.
    return ApplyClipSpeed(ApplyClipVolume(ApplyClipAudioEffects(source, start, end, clip), clip), clip);
}

LSoundSource ApplyClipAudioEffects(const LSoundSource& source, int64_t start, int64_t end,
                                   const MVClipProperties& clip) {
    const ClipTime time(source, clip.speed);
    LSoundSource changed = source;
    // The speed is part of the name because it decides where keys fall in the source: the same
    // effects at another speed give another sound.
    std::string name = clip.soundName.empty() ? "" : FormatString("%s %g", clip.soundName, clip.speed);
    for (const auto& params : clip.effects) {
        const auto effect =
            std::ranges::find(kEffects, params->EffectId(), [](const auto& row) { return row.effectId; });
        if (effect != std::end(kEffects))
            changed = effect->apply(changed, {*params, time, start, end, clip.normalized, name});
        if (name.empty()) continue;
        // Appended after the effect was applied, because the effect gets the name of its input.
        // The next one then sees this effect in the name.
        AppendEffect(name, *params);
    }
    return changed;
}

std::string DescribeClipSound(int64_t start, int64_t end, const MVClipProperties& clip) {
    // Without a name for the source, the other settings can't tell two sounds apart, so the
    // description stays empty.
    if (clip.soundName.empty()) return {};
    std::string text =
        FormatString("%s %lld %lld %g%s", clip.soundName, start, end, clip.speed, DescribeClipEffects(clip));
    AppendFormat(text, " %g %g %d", clip.leftVolume, clip.rightVolume, clip.isMuted);
    if (clip.normalized) text += ' ' + clip.normalized->name;
    for (const MVClipFadePoint& point : clip.fadePoints) AppendFormat(text, " %lld %g", point.time, point.value);
    return text;
}

LSoundSource ApplyClipVolume(const LSoundSource& source, const MVClipProperties& clip) {
    return MakeCounted<LSoundVolumeSource>(source, clip);
}

LSoundSource ApplyClipSpeed(const LSoundSource& source, const MVClipProperties& clip) {
    const double speed = ValidSpeed(clip.speed);
    // A speed of -1 isn't the same as 1 and continues, since the sound must still be reversed.
    if (IsSame(speed, 1)) return source;
    if (!clip.changesPitch) return ApplySpeedChange(source, speed);
    // Here the direction is handled apart from the speed: -2 reverses the sound and then plays it
    // at 2. ApplySpeedChange gets the speed with its sign.
    return ApplyVarispeed(speed < 0 ? ReverseSound(source) : source, std::abs(speed));
}
