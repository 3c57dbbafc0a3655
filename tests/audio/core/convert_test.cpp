/*
 * Checks the steps that fit a sound to an output: mixing channels, changing the rate and limiting
 * the level. Each effect wraps a source and hands on length, position and peak, and the peak tells
 * the limiter whether it has work to do. ConvertSoundSource replaces a source by one of the wanted
 * format and leaves it alone if it already fits. Expected values come from arithmetic, from tones
 * measured after the conversion, or from comparing different ways to read the same source.
 */
#include "audio/core/convert.h"

#include <cmath>
#include <limits>

#include <gtest/gtest.h>

#include "audio/core/limiter.h"
#include "audio/core/resample.h"
#include "audio/core/samples.h"
#include "tests/audio/sounds.h"

namespace {

TEST(SoundChannels, EachLayoutIsMixedByItsPlaces) {
    // Going from six channels to two, centre and surround count about 0.707, so 512 becomes 362
    // and 1024 becomes 724, and the fourth channel counts half. The left side is thus 100 + 10 +
    // 362 + 362. Mono from six or eight channels halves the front pair, but mono from two channels
    // is the plain sum. Sums that don't fit 32 bits stop at the largest value instead of wrapping
    // round.
    const struct {
        Samples frame;
        Samples mixed;
    } cases[] = {
        {{7}, {7, 7}},
        {{1000, 3000}, {4000}},
        {{100, 100, 512, 0, 0, 0}, {462}},
        {{100, 200, 512, 20, 512, 1024}, {100 + 10 + 724, 200 + 10 + 1086}},
        {{1, 2, 512, 512}, {1 + 362, 2 + 362}},
        {{1, 2, 3, 4, 512, 512, 0, 512}, {1, 2, 3, 4, 362, 724}},
        {{100, 200, 0, 0, 0, 0, 40, 60}, {120, 230}},
        {{100, 200, 512, 0, 0, 0, 40, 60}, {175 + 362}},
        {{1, 2, 3}, {1, 2}},
        {{1, 2}, {1, 2, 0, 0}},
        {{1, 2}, {1, 2, 0, 1, 2}},
        {{1, 2}, {1, 2, 0, 0, 1, 2}},
        {{1, 2}, {1, 2, 0, 0, 0, 1, 2}},
        {{1, 2}, {1, 2, 0, 0, 1, 2, 1, 2}},
        {{9}, {9, 9, 9, 9, 9, 9}},
        {{1, 2, 3, 4, 5}, {15}},
        {{2000000000, 2000000000}, {2147483647}},
    };
    for (const auto& [frame, mixed] : cases) {
        LSoundSource source = MakeSound(frame, 44100, int(frame.size()));
        source = LSoundChannelsEffect(int(mixed.size())).Apply(source);
        EXPECT_EQ(ReadSamples(source, 1), mixed) << frame.size() << " to " << mixed.size();
    }
}

TEST(SoundChannels, AMixOfLoudChannelsSaysThatItIsLoud) {
    // Both channels are at full scale. The sum is louder, and `peak` tells writers to limit it.
    const LSoundSource stereo = MakeCounted<MemorySound>(Samples(60000, kPeak16Bit), 44100, 2, kPeak16Bit);
    const LSoundSource mono = LSoundChannelsEffect(1).Apply(stereo);
    EXPECT_GE(mono->GetPeak(), 2 * kPeak16Bit);
    // The limiter returns a source unchanged if its peak claims to fit, so a mix that kept the
    // peak of its input would pass through too loud.
    EXPECT_LE(GetSamplePeak(ReadSamples(LSoundLimiterEffect().Apply(mono), 30000).data(), 30000, 1), kPeak16Bit);
    EXPECT_EQ(LSoundChannelsEffect(2).Apply(MakeSound({1}))->GetPeak(), kUnknownPeak);
}

TEST(ConvertSound, WhatFitsOrCantBeUsedStaysAsItIs) {
    const LSoundSource stereo = MakeSound({1, 2}, 48000, 2);
    LSoundSource source = stereo;
    ConvertSoundSource(48000, 2, source);
    // Compares the references: it is the same source, without a wrapper around it.
    EXPECT_TRUE(source == stereo);

    LSoundSource failed = MakeFailedSoundSource(LSoundStatus::CannotOpen);
    ConvertSoundSource(failed->GetSampleRate(), 2, failed);
    EXPECT_EQ(failed->GetStatus(), LSoundStatus::CannotOpen);
    // A change of rate replaces the failed source by silence, and the reason of the failure is
    // gone. Above, where the rate fitted, it was kept.
    ConvertSoundSource(48000, 2, failed);
    EXPECT_EQ(failed->GetStatus(), LSoundStatus::Silence);
}

TEST(Resample, FilterOfKnownRates) {
    // Phases and step are the output and input rates divided by their greatest common divisor. For
    // 44100 to 48000 that is 300, which gives 160 and 147. Index 31 is the middle of the 63 taps.
    const struct {
        int32_t in, out;
        int phases, step;
        int32_t centre;
    } cases[] = {{44100, 48000, 160, 147, 63898},
                 {48000, 44100, 147, 160, 57139},
                 {22050, 44100, 2, 1, 63898},
                 {44100, 22050, 1, 2, 29696}};
    for (const auto& [in, out, phases, step, centre] : cases) {
        const auto table = BuildResampleFilter(in, out, 63, false, false);
        EXPECT_EQ(table.phases, phases);
        EXPECT_EQ(table.step, step);
        EXPECT_EQ(table.taps[31], centre);
    }
    EXPECT_TRUE(BuildResampleFilter(44100, 48000, 14, false, false).IsEmpty());
    // Rates without a common divisor get an approximate ratio instead of a table of megabytes.
    const auto nearly = BuildResampleFilter(95999, 96001, 63, false, false);
    // 95999 and 96001 have no common divisor, so an exact table would need 96001 phases.
    EXPECT_LE(nearly.phases, 255);
    EXPECT_NEAR(double(nearly.step) / nearly.phases, 95999.0 / 96001, 0.0001);
}

TEST(Resample, ATonePassesAndWhatIsTooHighDoesNot) {
    for (const int32_t in : {192000, 96000, 48000, 44100, 11025})
        for (const int32_t out : {48000, 44100, 8000, 2000}) {
            const std::string what = std::to_string(in) + " to " + std::to_string(out);
            // Converts one second of a tone, so the result should have as many frames as the
            // output rate. The middle half is returned.
            const auto convert = [&](double hertz) {
                LSoundSource source = MakeSound(Tone(hertz, in, in), in);
                ConvertSoundSource(out, 1, source);
                EXPECT_NEAR(source->GetLength(), out, 1) << what;
                source->SetPosition(out / 4);  // away from the ends
                return ReadSamples(source, out / 2);
            };
            // The first tone lies well inside both rates. The second is above half the output rate
            // and would come back as a false lower tone if the filter let it through.
            const double pass = std::min(in, out) / 8.0, stop = out * 0.7;
            EXPECT_NEAR(20 * std::log10(ToneLevel(convert(pass), pass, out) / 200000), 0, 0.2) << what;
            // The input must be able to hold the tone: from 48000 to 44100 it would be 30870 Hz,
            // above the limit of 24000, and the check is left out.
            if (stop < in / 2.0) {
                const Samples rest = convert(stop);
                EXPECT_LT(GetSamplePeak(rest.data(), int64_t(rest.size()), 1), 200000 / 100) << what;
            }
        }
}

TEST(Resample, RatesThatNobodyExpects) {
    // Damaged files claim such rates. The sound keeps its length in time.
    for (const int32_t rate : {1, 99, 7919, std::numeric_limits<int32_t>::max()}) {
        LSoundSource source = MakeSound(Samples(1000, 5000), rate);
        ConvertSoundSource(44100, 1, source);
        const double expected = 1000.0 * 44100 / rate;
        // At rate 1 the thousand frames become 44100000, and at the largest rate less than one.
        // The relative part allows for an approximate ratio, the added 1 for rounding.
        EXPECT_NEAR(double(source->GetLength()), expected, expected * 0.0001 + 1) << rate;
        source->SetPosition(source->GetLength() / 2);
        EXPECT_NEAR(ReadSamples(source, 1)[0], rate < 44100 ? 5000 : 0, 250) << rate;
    }
}

TEST(Resample, PositionsFollowTheInput) {
    const LSoundSource second = MakeSound(Tone(100, 44100));
    const LSoundSource source = LSoundResampleEffect(48000).Apply(second);
    EXPECT_EQ(source->GetLength(), 48000);
    source->SetPosition(48000);
    EXPECT_EQ(source->GetPosition(), 48000);

    // A click keeps its time, even if the source had been read before.
    Samples click(44100);
    click[22050] = 400000;
    const LSoundSource started = MakeSound(click);
    started->SetPosition(11025);
    const LSoundSource later = LSoundResampleEffect(48000).Apply(started);
    // The new source takes over the position in time: 11025 of 44100 is a quarter of a second,
    // which is 12000 at 48000.
    EXPECT_EQ(later->GetPosition(), 12000);
    const Samples samples = ReadSamples(later, 24000);
    // The click at half a second is frame 24000 of the output. Reading began at 12000, so it is
    // found 12000 frames later, and the filter must not delay it.
    EXPECT_EQ(std::ranges::max_element(samples) - samples.begin(), 12000);
}

TEST(Limiter, LoudBlocksStayBelowTheLevelAndQuietOnesAsTheyAre) {
    Samples loud;
    for (int i = 0; i < 60; i++) {
        // Block lengths grow from 1000 to 3183 frames and the amplitude jumps between 100000 and
        // 1600000, so changes of level fall at many different places.
        const Samples block = Noise(1000 + 37 * i, 1, 100000 << (i * 7 % 5), i);
        loud.insert(loud.end(), block.begin(), block.end());
    }
    const LSoundSource limited = LSoundLimiterEffect().Apply(MakeSound(loud));
    const Samples samples = ReadSamples(limited, int64_t(loud.size()), 777);
    EXPECT_LE(GetSamplePeak(samples.data(), int64_t(samples.size()), 1), kPeak16Bit);
    // Silence would pass the check above too, so the result also has to come close to the allowed
    // level.
    EXPECT_GT(GetSamplePeak(samples.data(), int64_t(samples.size()), 1), kPeak16Bit * 0.9);

    const Samples quiet = Noise(20000, 2, kPeak16Bit);
    EXPECT_TRUE(ReadSamples(LSoundLimiterEffect().Apply(MakeSound(quiet, 44100, 2)), 20000) == quiet);

    const LSoundSource file = MakeCounted<MemorySound>(quiet, 44100, 2, kPeak16Bit);
    // With a known peak that fits, there is nothing to limit and the source itself is returned.
    EXPECT_TRUE(LSoundLimiterEffect().Apply(file) == file);
}

TEST(Limiter, TheGainIsDownWhenTheLoudBlockArrives) {
    // Three quiet blocks of 1260 frames are followed by three at twice the allowed level, which
    // need a gain of 0.5.
    Samples samples(1260 * 6, kPeak16Bit / 2);
    std::fill(samples.begin() + 1260 * 3, samples.end(), 2 * kPeak16Bit);
    const Samples limited = ReadSamples(LSoundLimiterEffect().Apply(MakeSound(samples)), 1260 * 4);
    EXPECT_EQ(limited[1259], kPeak16Bit / 2);
    // The gain is still 1 at the end of the first block, 0.875 here, and has reached 0.5 at frame
    // 3780, where the loud part starts. The limiter therefore has to look ahead.
    EXPECT_NEAR(limited[1260 * 2], kPeak16Bit / 2 * 0.875, 200);
    EXPECT_NEAR(limited[1260 * 3], kPeak16Bit, 200);
}

TEST(CoreSources, NeitherBlocksNorSeeksChangeTheSamples) {
    const std::function<LSoundSource(const LSoundSource&)> effects[] = {
        [](const LSoundSource& input) { return LSoundChannelsEffect(1).Apply(input); },
        [](const LSoundSource& input) { return LSoundResampleEffect(48000).Apply(input); },
        [](const LSoundSource& input) { return LSoundResampleEffect(8000).Apply(input); },
        [](const LSoundSource& input) { return LSoundResampleEffect(44103, true).Apply(input); },
        [](const LSoundSource& input) { return LSoundLimiterEffect(100000).Apply(input); },
    };
    // The input is made anew on each call, because a source keeps a position and a shared one
    // would carry it from one reading to the next.
    for (const auto& apply : effects) ExpectSteadySource([&] { return apply(MakeSound(Noise(60000, 2), 44100, 2)); });
}

}  // namespace
