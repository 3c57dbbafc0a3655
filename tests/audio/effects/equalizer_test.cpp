/*
 * Checks how points or bands become a response, and what that response does to sound. A response
 * has 2049 gains in percent of amplitude, for bins 0 to 2048 of a 4096-point transform, so 100
 * leaves a frequency as it is. The later tests hand responses to LSoundEqualizerEffect and compare
 * its output with the input or with a convolution summed directly.
 */
#include "audio/effects/equalizer.h"

#include <cmath>
#include <numbers>
#include <random>

#include <gmock/gmock.h>

#include "tests/audio/sounds.h"

namespace {

using testing::Each;
using testing::ElementsAre;

constexpr int kRate = 44100;

std::vector<double> Response(std::vector<LEqualizerPoint> points, std::vector<LEqualizerBand> bands = {},
                             int32_t sampleRate = kRate) {
    return BuildEqualizerResponse(points, bands, sampleRate);
}

double GainAt(const std::vector<double>& response, double hertz) {  // in dB
    // The bin is rounded down and fits kRate only: 1000 Hz falls into bin 92, which stands for
    // 990.5 Hz.
    return 20 * std::log10(response[size_t(hertz / kRate * 4096)] / 100);
}

TEST(Equalizer, ResponseFollowsPointsOrBands) {
    // One point holds for the whole range: 6 dB is 100 * 10^(6 / 20) = 199.526.
    EXPECT_THAT(Response({{1000, 6}}), Each(testing::DoubleNear(199.526, 0.001)));
    EXPECT_THAT(Response({}), Each(100));

    const auto line = Response({{100, 0}, {1000, -20}, {5000, 0}});
    EXPECT_NEAR(GainAt(line, 50), 0, 0.01);
    EXPECT_NEAR(GainAt(line, 1000), -20, 0.5);
    EXPECT_NEAR(line[size_t(550.0 / kRate * 4096)], 55, 1.5);  // halfway in amplitude
    EXPECT_NEAR(GainAt(line, 9000), 0, 0.01);

    const auto bells = Response({{1000, 6}}, {{500, 0, 5}, {2000, 12, 2}, {9000, -6, 5}});
    // With three bands the point at 1000 Hz no longer counts, or 2000 Hz would get 18 dB.
    EXPECT_NEAR(GainAt(bells, 2000), 12, 0.1);
    EXPECT_NEAR(GainAt(bells, 2500), 6, 0.1);  // the bell is 1000 Hz wide
    EXPECT_NEAR(GainAt(bells, 9000), -6, 0.1);
    EXPECT_NEAR(GainAt(Response({{1000, 6}}, {{500, 0, 5}, {2000, 12, 2}}), 9000), 6,
                0.01);  // ignored, since there are too few bands

    EXPECT_THAT(GetDefaultEqualizerBands(10), ElementsAre(30, 60, 120, 240, 480, 960, 1920, 3840, 7680, 15360));
}

TEST(Equalizer, TakesPointsAndBandsThatMakeNoSense) {
    const auto expectNumbers = [](const std::vector<double>& response) {
        EXPECT_EQ(response.size(), 2049);
        // NaN fails here too, since it isn't >= 0.
        EXPECT_THAT(response, Each(testing::AllOf(testing::Ge(0), testing::Lt(1e10))));
        const Samples noise = Noise(20000);
        ReadSamples(LSoundEqualizerEffect(response).Apply(MakeSound(noise)), 20000);
    };
    for (const int32_t rate : {0, 1, 8000, 2147483647}) {
        expectNumbers(Response({{1e6, 2e6}, {-2e6, -2e6}, {2e6, 1}, {2e6, 2}, {0, 0}}, {}, rate));
        expectNumbers(Response({}, {{0, 2147483647, 0}, {-2147483647, -2147483647, -1}, {2147483647, 9, 2e9}}, rate));
        // The points share one frequency, which leaves no distance to interpolate over.
        expectNumbers(Response(std::vector<LEqualizerPoint>(1000, {100, 1}), std::vector<LEqualizerBand>(1000), rate));
    }
}

TEST(Equalizer, FlatChangesNothing) {
    const Samples noise = Noise(30000, 2, 1 << 19);
    const LSoundSource source =
        LSoundEqualizerEffect(Response({{10, 0}, {20000, 0}})).Apply(MakeSound(noise, kRate, 2));
    EXPECT_EQ(ReadSamples(source, 30000), noise);
    // Positions count frames, so frame 5000 of this stereo sound begins at sample 10000.
    source->SetPosition(5000);
    EXPECT_EQ(ReadSamples(source, 10000), Samples(noise.begin() + 10000, noise.begin() + 30000));
}

TEST(Equalizer, IsTheConvolutionWithItsResponse) {
    std::vector<double> response(2049);
    std::mt19937 random(5);
    for (double& gain : response) gain = std::uniform_real_distribution(0.0, 300.0)(random);
    std::vector<double> taps(4095);
    for (int i = 0; i < 4095; i++) {
        for (int bin = 0; bin < 4096; bin++) {
            // Mirrored gains make the taps real and symmetrical. Bin 2048 takes the gain of bin
            // 2047, so response[2048] plays no part.
            const double gain = response[std::min(std::min(bin, 4096 - bin), 2047)] / 100;
            taps[i] += gain * std::cos(2 * std::numbers::pi * (bin * (i - 2047) % 4096) / 4096) / 4096;
        }
    }
    const Samples noise = Noise(15000);
    const Samples samples = ReadSamples(LSoundEqualizerEffect(response).Apply(MakeSound(noise)), 15000);
    for (int frame = 0; frame < 15000; frame += 487) {
        double sum = 0;
        for (int i = 0; i < 4095; i++) {
            // Tap 2047 is the middle one and meets noise[frame]: the effect must not delay the
            // sound.
            const int from = frame + 2047 - i;
            if (from >= 0 && from < 15000) sum += taps[i] * noise[from];
        }
        // Rounding to whole samples may cost 0.5.
        EXPECT_NEAR(samples[frame], sum, 0.51) << frame;
    }
}

}  // namespace
