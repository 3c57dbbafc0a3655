/*
 * Plays synthetic sounds through the chain that a clip builds for its trimming, speed, effects,
 * volume and fades, and measures what comes out. A clip is filled in first, then wrapped around a
 * sound with MakeClipSound, and the samples are read from the result. For the effects, two tones
 * are played at several speeds, and the measurements are converted to times of the source, so that
 * one set of limits serves every speed. The other tests use constant levels or noise, where the
 * gain can be read from single samples.
 */
#include "effects/sound/clip_chain.h"

#include <algorithm>
#include <cmath>

#include <gmock/gmock.h>

#include "corelib/base/geometry.h"
#include "effects/records/object_effects.h"
#include "model/effect_ids.h"
#include "tests/audio/sounds.h"

namespace {

constexpr int kRate = 44100;
// Normal, slowed down, sped up and reversed.
constexpr double kSpeeds[] = {1, 0.5, 2, -1};

// A stereo sound of 4 seconds, silent except for two tones in its second second.
constexpr int kLow = 200, kHigh = 4000;
// Times are in milliseconds: the tones last from 1000 to 2000, which leaves two seconds of silence
// to hear tails in.
constexpr int kLength = 4000, kToneEnd = 2000;

Samples TwoTones(double level) {
    Samples sound(2 * kRate * kLength / 1000);
    const Samples low = Tone(kLow, kRate, kRate, 2, level), high = Tone(kHigh, kRate, kRate, 2, level);
    // Samples of the two channels alternate, so the second second starts at index 2 * kRate.
    for (size_t i = 0; i < low.size(); i++) sound[2 * kRate + i] = low[i] + high[i];
    return sound;
}

// The sound of an object, heard from its in-point on.
struct Heard {
    static constexpr int kInPoint = 300;

    double speed;
    // These initializers use speed, so it has to be declared before them. At speed 2 the in-point
    // is 150 and the duration 1500, at 0.5 they are 600 and 6000. Both cover the same stretch of
    // the source.
    int inPoint = int(kInPoint / std::abs(speed)), duration = int(3000 / std::abs(speed));  // in the object's time
    Samples samples;

    Heard(const Samples& sound, MVClipProperties& clip, double speed) : speed(speed) {
        const auto length = int(std::lround(std::abs(speed) * duration));
        // A reversed clip counts its in-point from the end of the source. At speed -1 the range
        // starts at 4000 - 300 - 3000 = 700 and is heard from 3700 down to 700.
        const auto start = int(std::lround(speed > 0 ? inPoint * speed : kLength + inPoint * speed - length));
        clip.speed = speed;
        // The pitch follows the speed, which Level takes into account when it looks for a tone.
        clip.changesPitch = true;
        const LSoundSource source = MakeClipSound(MakeSound(sound, kRate, 2), start, start + length, clip);
        // The length covers the entire source at the new speed, not just the trimmed range: at
        // speed 2 it is 2 seconds, or 88200 frames. A few frames are allowed for rounding.
        EXPECT_NEAR(double(source->GetLength()), kLength / std::abs(speed) * kRate / 1000, 4);
        // Positions count in the object's time from its origin, so reading has to start at the
        // in-point.
        source->SetPosition(inPoint * kRate / 1000);
        samples = ReadSamples(source, duration * kRate / 1000);
    }

    // The samples between two times of the source, in forward order.
    Samples Between(double start, double end) const {
        // Turns a time of the source into an index of the samples read. At speed -1, time 1300 is
        // (1300 - 4000) / -1 = 2700 in the object, or 2400 after the in-point. Rounding before
        // doubling keeps the index on the left channel.
        const auto frameAt = [this](double time) {
            const double inObject = speed > 0 ? time / speed : (time - kLength) / speed;
            return 2 * std::lround((inObject - inPoint) * kRate / 1000);
        };
        // In a reversed clip the later time of the source is heard first, so the ends change
        // places to give a valid range.
        if (speed < 0) std::swap(start, end);
        return Samples(samples.begin() + frameAt(start), samples.begin() + frameAt(end));
    }

    double Level(double hertz, int channel = 0) const {
        // Measures well inside the tone, away from its start and end. At speed 2 the tone of 200
        // Hz is looked for at 400 Hz.
        return ToneLevel(Between(1300, 1900), hertz * std::abs(speed), kRate, 2, channel);
    }
    // Root mean square over both channels. Two tones of level 50000 together give about 50000,
    // which is the scale for the limits of the tails.
    double Loudness(double start, double end) const {
        double sum = 0;
        const Samples piece = Between(start, end);
        for (const int32_t sample : piece) sum += double(sample) * sample;
        return std::sqrt(sum / double(piece.size()));
    }
};

MVClipProperties ClipWith(int effectId, std::string_view text) {
    auto params = CreateEffectParams(effectId);
    // The texts hold pairs of names and values, in which %3D is an encoded equals sign.
    params->ParseText(text);
    MVClipProperties clip;
    // The texts of these effects lack the parameters that their objects add, so they are used directly.
    if (effectId == EffectEqualizer || effectId == EffectSurround) {
        clip.effects.push_back(std::move(params));
        return clip;
    }
    // Other effects are taken from an object's list, as in the editor.
    MVEffectList effects;
    effects.AppendChild(CloneEffectParams(effectId, params.get()));
    clip.effects = BuildAudioChain(effects);
    return clip;
}

double Low(const Heard& heard) { return heard.Level(kLow); }
double High(const Heard& heard) { return heard.Level(kHigh); }
// Three times the low tone is 600 Hz, which the source doesn't contain, so anything found there
// was added by the effect.
double Overtone(const Heard& heard) { return heard.Level(3 * kLow); }
double Left(const Heard& heard) { return heard.Level(kHigh, 0); }
double Right(const Heard& heard) { return heard.Level(kHigh, 1); }
// The tails are measured from 2 ms, 30 ms and 310 ms after the end of the tones, in the source's
// time.
double After5(const Heard& heard) { return heard.Loudness(kToneEnd + 2, kToneEnd + 5); }
double After50(const Heard& heard) { return heard.Loudness(kToneEnd + 30, kToneEnd + 50); }
double After400(const Heard& heard) { return heard.Loudness(kToneEnd + 310, kToneEnd + 400); }

// The level is the amplitude given to each of the two tones. Every measurement has to lie between
// its limits, which are included.
struct Case {
    int effectId;
    const char* text;
    double level;  // expected levels of the tones
    struct Measure {
        double (*measure)(const Heard&);
        double least, most;
    };
    std::vector<Measure> measures;
};

// Limits can be checked by hand: 12 dB is a factor of about 3.98, so 50000 becomes 199000, and the
// equalizer's -20 dB at the high tone leaves a tenth, 5000. Noise removal appears twice, with
// tones below its threshold that vanish and tones above it that pass.
const Case kCases[] = {
    {EffectAmplify, "amplify=value%3D200", 50000, {{Low, 195000, 202000}, {High, 195000, 202000}}},  // 12 dB
    {EffectNormalize, "PeakLevelPercent=value%3D50", 50000, {{Low, 129000, 134000}, {After5, 0, 100}}},
    {EffectChorus,
     "delay=value%3D60&depth=value%3D10&gain=value%3D100",
     50000,
     {{After50, 20000, 90000}, {After400, 0, 10}}},
    {EffectFlanger,
     "delay=value%3D10&depth=value%3D20&gain=value%3D100",
     50000,
     {{After5, 20000, 90000}, {After50, 0, 10}}},
    {EffectEcho, "gain=value%3D50&time=value%3D300", 50000, {{After50, 43000, 44500}, {After400, 18000, 22500}}},
    {EffectReverb, "decay=value%3D1000", 50000, {{After50, 20000, 80000}, {After400, 1000, 10000}}},
    {EffectHighPass, "frequency=value%3D2000", 50000, {{Low, 100, 1000}, {High, 45000, 51000}}},
    {EffectLowPass, "frequency=value%3D400", 50000, {{Low, 42000, 48000}, {High, 3000, 7000}}},
    {EffectDistortion, "degree=value%3D100&level=value%3D-20", 50000, {{Overtone, 500, 9000}, {Low, 3000, 12000}}},
    {EffectCompressor, "threshold=value%3D-30&ratio=value%3D6&limit=value%3D0", 5000, {{Low, 60000, 130000}}},
    {EffectNoiseRemoval, "level=value%3D-20", 3000, {{Low, 0, 30}, {High, 0, 30}}},
    {EffectNoiseRemoval, "level=value%3D-40", 50000, {{Low, 40000, 52000}, {High, 40000, 52000}}},
    {EffectPan, "value=-100", 50000, {{Left, 49000, 51000}, {Right, 0, 10}}},
    {EffectEqualizer,
     "nPoints=3&Point0X=100000&Point1X=1000000&Point2X=3000000&Point2Y=-20000",
     50000,
     {{Low, 49000, 51000}, {High, 4500, 5500}}},
    {EffectSurround,
     "nSpeaks=2&posx0=-1&posy0=0&posx1=1&posy1=0&nSource=2&bSelected0=1&iChannelAssign0=1",
     50000,
     {{Left, 0, 10}, {Right, 49000, 51000}}},
};

TEST(ClipChain, EachEffectIsHeardAtEachSpeed) {
    for (const Case& effect : kCases) {
        // The limits don't depend on the speed, so effects have to work on the sound in the
        // source's order. In a reversed clip the echo is then heard before the tone that caused
        // it.
        for (const double speed : kSpeeds) {
            SCOPED_TRACE(testing::Message() << GetEffectName(effect.effectId) << ", speed " << speed);
            MVClipProperties clip = ClipWith(effect.effectId, effect.text);
            const Heard heard(TwoTones(effect.level), clip, speed);
            for (const auto& [measure, least, most] : effect.measures)
                EXPECT_THAT(measure(heard), testing::AllOf(testing::Ge(least), testing::Le(most)));
        }
    }
}

TEST(ClipChain, ObjectsHaveEqualizersAndPlaces) {
    const auto heard = [](int effectId, std::string_view caption, double value) {
        MVEffectList effects;
        MVEffect& effect = effects.AppendChild(CloneEffectParams(effectId));
        // Parameters are found by their captions, so the values are set on what an object really
        // has, and BuildAudioChain converts them.
        for (const auto& parameter : effect.GetChildren())
            if (GetEffectParameterCaption(parameter->Id()) == caption)
                static_cast<MVNumberParameter&>(*parameter).constant = value;
        MVClipProperties clip;
        clip.effects = BuildAudioChain(effects);
        return Heard(TwoTones(50000), clip, 1);
    };
    const Heard unchanged = heard(EffectEqualizer, "", 0), quiet = heard(EffectEqualizer, "4000 Гц (db)", -20);
    EXPECT_NEAR(High(unchanged), 50000, 500);
    // The band takes 20 dB from the high tone, leaving a tenth of 50000, while the low tone keeps
    // its level.
    EXPECT_NEAR(High(quiet), 5000, 500);
    EXPECT_NEAR(Low(quiet), 50000, 500);

    const Heard usual = heard(EffectSurround, "", 0), right = heard(EffectSurround, "Положение (%)", 100);
    EXPECT_NEAR(Left(usual), 50000, 100);
    EXPECT_NEAR(Right(usual), 50000, 100);
    EXPECT_GT(Right(right), 1.5 * Left(right));
    const Heard near = heard(EffectSurround, "Удаление (%)", 20), far = heard(EffectSurround, "Удаление (%)", 300);
    // Compared with the usual distance, 20 is already a little softer, and 300 is less than half
    // as loud as that.
    EXPECT_LT(Left(near), 0.95 * Left(usual));
    EXPECT_LT(Left(far), 0.5 * Left(near));
}

// Volume, amplification and panning of the object change at 1500 ms of its own time.
TEST(ClipChain, KeysCountInTimeOfTheObject) {
    constexpr int kTime = 1500;
    // Holds one value up to kTime and another from the next millisecond on. It takes a reference
    // of any type, since volumes and effect fields are different keyed values.
    const auto keyed = [](auto& value, double before, double after) {
        value.SetKeyAtTime(before, kTime);
        value.SetKeyAtTime(after, kTime + 1);
        value.SetKeyAtTime(after, 1e9);  // after the end of the clip
    };
    MVKeyedValue<double> volume;
    // -48 dB leaves about 400 of 100000, which counts as silent within the tolerance of 1000.
    keyed(volume, 0, -48);
    MVClipProperties faded;
    faded.BuildVolumeEnvelope(volume);
    MVClipProperties amplified = ClipWith(EffectAmplify, "");
    // An amplification of 100 keeps the level and 0 silences it.
    keyed(amplified.effects[0]->fields[0], 100, 0);
    MVClipProperties panned = ClipWith(EffectPan, "");
    // Panning fully to the right silences the left channel, the one that is measured below.
    keyed(panned.effects[0]->fields[0], 0, 100);

    const Samples loud(2 * kRate * kLength / 1000, 100000);
    for (const double speed : kSpeeds) {
        SCOPED_TRACE(speed);
        for (MVClipProperties* clip : {&faded, &amplified, &panned}) {
            const Heard heard(loud, *clip, speed);
            // Both times belong to the object, so the speed enters only through the in-point: the
            // change is at frame 52920 at speed 1 and at 39690 at speed 0.5.
            const auto frame = int64_t(kTime - heard.inPoint) * kRate / 1000;
            const auto level = [&](int64_t at) { return heard.samples[2 * at]; };
            // 200 frames are about 4.5 ms, which leaves room for a gradual change around the key.
            EXPECT_NEAR(level(frame - 200), 100000, 1000);
            EXPECT_NEAR(level(frame + 200), 0, 1000);
        }
    }
}

TEST(ClipChain, VolumesOfTheChannels) {
    const auto heard = [](float left, float right, int channels, bool isMuted = false) {
        MVClipProperties clip;
        clip.leftVolume = left;
        clip.rightVolume = right;
        clip.isMuted = isMuted;
        return ReadSamples(MakeClipSound(MakeSound(Samples(1000 * channels, 100000), 1000, channels), 0, 1000, clip),
                           1);
    };
    using testing::ElementsAre;
    const auto near = [](double value) { return testing::AllOf(testing::Ge(value - 3), testing::Le(value + 3)); };
    EXPECT_THAT(heard(0, 0, 2), ElementsAre(100000, 100000));
    // 6 dB is a factor of about 1.995 up or down. A sound of one channel gets the mean of both
    // sides: (50119 + 199526) / 2 = 124822.
    EXPECT_THAT(heard(-6, 6, 2), ElementsAre(near(50119), near(199526)));
    EXPECT_THAT(heard(-6, 6, 1), ElementsAre(near(124822)));
    EXPECT_THAT(heard(-6, 6, 3), ElementsAre(near(199526), near(199526), near(199526)));
    EXPECT_THAT(heard(0, 0, 2, true), ElementsAre(0, 0));
}

TEST(ClipChain, PansASoundOfOneChannel) {
    MVClipProperties clip = ClipWith(EffectPan, "value=100");
    const LSoundSource panned = MakeClipSound(MakeSound(Samples(1000, 100000), 1000, 1), 0, 1000, clip);
    // One channel can't hold a position, so panning makes two of it, and the sound ends up
    // entirely in the right one.
    ASSERT_EQ(panned->GetChannels(), 2);
    EXPECT_THAT(ReadSamples(panned, 1), testing::ElementsAre(0, 100000));
}

TEST(ClipChain, FadesAreTheSameInBlocksAndAfterSeeks) {
    MVClipProperties clip = ClipWith(EffectEcho, "");
    // The two points at 200 make the level jump there instead of sliding.
    clip.fadePoints = {{.time = 100, .value = -1},
                       {.time = 200, .value = 0.5},
                       {.time = 200, .value = 0},
                       {.time = 350, .value = -0.25},
                       {.time = 500, .value = -0.5}};
    ExpectSteadySource([&] { return MakeClipSound(MakeSound(Noise(60000, 2), kRate, 2), 50, 1200, clip); });

    // After the last point the level stays the same.
    clip.effects.clear();
    const LSoundSource sound = MakeClipSound(MakeSound(Samples(kRate, 100000)), 50, 1000, clip);
    // This is 550 ms, past the last point at 500.
    sound->SetPosition(kRate * 11 / 20);
    EXPECT_NEAR(ReadSamples(sound, 10)[0], 6310, 2);  // -24 dB
    // 50 ms is halfway to the first point at 100, whose value is -1, and half of 100000 is left.
    sound->SetPosition(kRate / 20);
    EXPECT_NEAR(ReadSamples(sound, 1)[0], 50000, 5);  // in the middle of a fade-out
}

TEST(ClipChain, TakesAnySampleRate) {
    // Rates from one frame per second to the largest 32-bit integer have to survive the
    // conversions of delays and frequencies to frames. The sound itself isn't judged, only that
    // all the requested samples arrive.
    for (const int32_t rate : {1, 100, 1000000, 2147483647}) {
        for (const Case& effect : kCases) {
            MVClipProperties clip = ClipWith(effect.effectId, effect.text);
            clip.speed = -0.5;
            const LSoundSource sound = MakeClipSound(MakeSound(Noise(1000, 2), rate, 2), 0, 1000, clip);
            // The number of channels is asked from the result, since an effect may change it.
            EXPECT_EQ(ReadSamples(sound, 100).size(), 100 * sound->GetChannels());
        }
    }
}

TEST(ClipChain, AMissingFileStaysSilent) {
    const LSoundSource missing = MakeFailedSoundSource(LSoundStatus::CannotOpen);
    MVClipProperties clip = ClipWith(EffectReverb, "");
    clip.speed = -2;
    // The status has to pass through both the reversed speed and the effect, so that the reason
    // for the silence isn't lost.
    EXPECT_EQ(MakeClipSound(missing, 0, 1000, clip)->GetStatus(), LSoundStatus::CannotOpen);
}

}  // namespace
