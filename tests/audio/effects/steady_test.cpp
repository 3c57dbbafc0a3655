// For every source and effect: block sizes and seeking must not change the sound.
#include <gtest/gtest.h>

#include "audio/core/convert.h"
#include "audio/effects/effects.h"
#include "audio/effects/envelope.h"
#include "audio/effects/equalizer.h"
#include "audio/effects/speed.h"
#include "audio/effects/surround.h"
#include "tests/audio/sounds.h"

namespace {

// One way to wrap a source. The pointer takes plain functions such as ReverseSound and lambdas
// that capture nothing, so every setting has to stand inside the lambda.
struct Case {
    const char* name;
    LSoundSource (*apply)(const LSoundSource&);
    bool goesOn = false;  // true if a seek isn't heard, so that the parts of a clip that was cut fit together
};

// The last one has the flag that keeps a speaker out of the mix of placed sounds in
// surround_test.cpp.
const std::vector<LSpeaker> kSpeakers = {{-1, 1}, {1, 1}, {0, 1, 1, true}};

const Case kCases[] = {
    {"amplify", [](const LSoundSource& input) { return LSoundAmplifyEffect(150).Apply(input); }},
    {"envelope",
     [](const LSoundSource& input) -> LSoundSource {
         // Two points share the position 200, so the value jumps there. A block that ends near the
         // jump must not move it.
         return MakeCounted<LSoundEnvelopeSource>(
             input, std::vector<LSoundEnvelopePoint>{{50, 0.5}, {200, -1}, {200, 0}, {450, -0.2}});
     }},
    {"pan",
     [](const LSoundSource& input) -> LSoundSource {
         return MakeCounted<LSoundPanSource>(input, std::vector<LSoundPanningPoint>{{0, -1}, {300, 1}, {700, 0.2}});
     }},
    {"echo", [](const LSoundSource& input) { return LSoundEchoEffect(60, 77).Apply(input); }},
    {"reverb", [](const LSoundSource& input) { return LSoundReverbEffect(1000, 50).Apply(input); }},
    {"chorus", [](const LSoundSource& input) { return LSoundChorusEffect(30, 1.5, 20, 80).Apply(input); }, true},
    {"flanger", [](const LSoundSource& input) { return LSoundFlangerEffect(5, 3, 70, 100).Apply(input); }, true},
    {"compressor", [](const LSoundSource& input) { return LSoundCompressorEffect(-20, 1, 45, 0).Apply(input); }, true},
    {"distortion", [](const LSoundSource& input) { return LSoundDistortionEffect(50, -6, 70).Apply(input); }},
    {"low pass", [](const LSoundSource& input) { return LSoundLowPassEffect(900).Apply(input); }, true},
    {"high pass", [](const LSoundSource& input) { return LSoundHighPassEffect(900).Apply(input); }, true},
    {"noise removal", [](const LSoundSource& input) { return LSoundNoiseRemovalEffect(-6).Apply(input); }, true},
    {"equalizer",
     [](const LSoundSource& input) {
         // The response depends on the sample rate, so it's built here for the input at hand and
         // not once for the table.
         const std::vector<LEqualizerPoint> points = {{100, 6}, {1000, -12}, {9000, 3}};
         return LSoundEqualizerEffect(BuildEqualizerResponse(points, {}, input->GetSampleRate())).Apply(input);
     }},
    {"surround",
     [](const LSoundSource& input) {
         // The path ends after 99 ms, about frame 4366 of the 25000 used below, so playing and
         // seeking also go beyond its end. There are two places for one to three channels: one too
         // many, just enough, or one too few.
         const LSoundPlace moving = {.isMoving = true, .xPath = {{0, 0}, {99, 100}}, .duration = 99, .grid = 100};
         return LSoundSurroundEffect({moving, {0.2, 0.3}}, kSpeakers, 0.1).Apply(input);
     }},
    {"backwards", ReverseSound},
    {"echo backwards", [](const LSoundSource& input) { return ReverseSound(LSoundEchoEffect(50, 30).Apply(input)); }},
    {"time stretch", [](const LSoundSource& input) { return StretchTime(input, 1.3); }},
    {"grain stretch", [](const LSoundSource& input) { return StretchGrains(input, 9.7); }},
    {"varispeed", [](const LSoundSource& input) { return ApplyVarispeed(input, 1.7); }},
};

TEST(SoundEffects, NeitherBlocksNorSeeksChangeTheSamples) {
    for (const Case& effect : kCases) {
        for (const int channels : {1, 2, 3}) {
            SCOPED_TRACE(testing::Message() << effect.name << ", " << channels << " channels");
            // Passes a function and not a source, so the check can build a fresh one with no state
            // from earlier reads.
            ExpectSteadySource([&] { return effect.apply(MakeSound(Noise(25000, channels), 44100, channels)); });
        }
    }
}

TEST(SoundEffects, SomeGoOnAfterASeek) {
    // 66205 / 220.5 is 300.25 periods. An effect that took the sound before the seek for silence
    // would meet the largest possible jump here.
    constexpr int64_t kStart = 66'205;  // a peak of the tone
    Samples sound = Tone(200, 2 * 44100);
    // The loudness rises by a tenth every 4000 samples and starts again after 40000. It's 60% at
    // kStart and 70% from sample 68000 on, within the part compared, so an effect that follows the
    // level must know it at both.
    for (size_t i = 0; i < sound.size(); ++i) sound[i] = sound[i] / 10 * static_cast<int>(i / 4000 % 10);
    for (const Case& effect : kCases) {
        if (!effect.goesOn) continue;
        const LSoundSource whole = effect.apply(MakeSound(sound, 44100, 1)),
                           part = effect.apply(MakeSound(sound, 44100, 1));
        // One source plays up to kStart and gathers its state on the way; the other one jumps
        // there. Their next 4000 samples must nearly agree.
        ReadSamples(whole, kStart);
        part->SetPosition(kStart);
        const Samples expected = ReadSamples(whole, 4000), heard = ReadSamples(part, 4000);
        int32_t difference = 0;
        for (size_t i = 0; i < heard.size(); ++i) difference = std::max(difference, std::abs(heard[i] - expected[i]));
        EXPECT_LT(difference, 100) << effect.name;
    }
}

TEST(SoundEffects, AnUnusableInputIsSilent) {
    for (const Case& effect : kCases) {
        SCOPED_TRACE(effect.name);
        const LSoundSource source = effect.apply(MakeFailedSoundSource(LSoundStatus::Malformed));
        EXPECT_FALSE(source->IsUsable());
        // Reading still gives the full count, filled with zeros. The channels are asked of the
        // result, since surround may give another number than its input has.
        EXPECT_EQ(ReadSamples(source, 9000), Samples(9000 * source->GetChannels()));
    }
}

}  // namespace
