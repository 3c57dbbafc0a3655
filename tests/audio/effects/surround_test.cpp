/*
 * Checks how channels of a sound are spread over speakers. Each channel gets a place by its index:
 * a fixed point, a moving path or one assigned speaker. The output interleaves one channel per
 * speaker, in the order of the speaker list. Tests use constant or tiny sounds, so that the
 * expected gains can be read off the samples.
 */
#include "audio/effects/surround.h"

#include <cmath>
#include <limits>

#include <gmock/gmock.h>

#include "audio/effects/effects.h"
#include "tests/audio/sounds.h"

namespace {

using testing::ElementsAre;

const std::vector<LSpeaker> kPair = {{-1, 0}, {1, 0}};

Samples Heard(const std::vector<LSoundPlace>& places, const std::vector<LSpeaker>& speakers, const Samples& sound,
              int channels = 1, double distance = 0) {
    // The number of frames comes from the input's channels; the result has as many channels as
    // there are speakers.
    return ReadSamples(LSoundSurroundEffect(places, speakers, distance).Apply(MakeSound(sound, 44100, channels)),
                       std::ssize(sound) / channels);
}

TEST(Surround, NearerSpeakersAreLouder) {
    EXPECT_THAT(Heard({{0, 0}}, kPair, {100000}), ElementsAre(70710, 70710));
    // The distances are 1.5 and 0.5, so the gains are as 1 to 3. Their squares add up to 1: 1 /
    // sqrt(10) and 3 / sqrt(10).
    EXPECT_THAT(Heard({{0.5, 0}}, kPair, {100000}), ElementsAre(31622, 94868));
    EXPECT_THAT(Heard({{1, 0}}, kPair, {100000}), ElementsAre(0, testing::AnyOf(99999, 100000)));
    EXPECT_THAT(Heard({{0, 0}}, {{-1, 0}, {0, 0, 1, true}, {1, 0}}, {100000}), ElementsAre(70710, 0, 70710));
}

TEST(Surround, ChannelsKeepTheirPlacesAndAssignments) {
    const LSoundPlace third = {.speaker = 2}, nowhere = {.speaker = 9}, unheard = {.isHeard = false};
    const std::vector<LSpeaker> three(3);
    // The first channel goes to speaker 2 and the second to speaker 0, unchanged.
    EXPECT_THAT(Heard({third, {.speaker = 0}}, three, {1000, 10, 2000, 20}, 2), ElementsAre(10, 0, 1000, 20, 0, 2000));
    // The third place has no channel and is ignored.
    EXPECT_THAT(Heard({unheard, third, third}, three, {1000, 10}, 2), ElementsAre(0, 0, 10));
    // Speaker 9 doesn't exist, and the second channel has no place: both are silent.
    EXPECT_THAT(Heard({nowhere}, three, {1000, 10}, 2), ElementsAre(0, 0, 0));

    const LSoundSource input = MakeSound({1});
    // With nothing to place or no speakers, Apply returns the input itself, not a copy.
    EXPECT_EQ(LSoundSurroundEffect({unheard}, three).Apply(input), input);
    EXPECT_EQ(LSoundSurroundEffect({third}, {}).Apply(input), input);
}

TEST(Surround, MovesAlongItsPath) {
    // From left to right, then back at once.
    const LSoundPlace place = {.isMoving = true,
                               .xPath = {{0, 200}, {1000, 0}, {1000, 200}},
                               .yPath = {{0, 100}},
                               .duration = 1000,
                               .grid = 200};
    // On this grid 200 is the left edge, 100 the middle and 0 the right one. Frame 22050 is
    // halfway, and frame 44000 is at 998 ms, just before the jump back.
    const Samples samples = Heard({place}, kPair, Samples(44100, 100000));
    EXPECT_NEAR(samples[0], 100000, 1);
    EXPECT_NEAR(samples[44100], samples[44101], 300);
    EXPECT_GT(samples[2 * 44000 + 1], 99000);
}

TEST(Surround, TakesPlacesThatMakeNoSense) {
    constexpr double kInfinity = std::numeric_limits<double>::infinity();
    const LSoundPlace moving = {.isMoving = true, .xPath = {}, .yPath = {{5, 1}, {5, 2}}, .duration = -3, .grid = 1};
    for (const double weight : {0.0, -1.0, 1e308, kInfinity, std::nan("")}) {
        const std::vector<LSpeaker> speakers = {{1e308, -1e308, weight}, {std::nan(""), 0, weight}};
        // Two channels of 1000 can't add up to more than 2000 unless a gain exceeds 1.
        for (const int32_t sample : Heard({{kInfinity, 0}, moving}, speakers, {1000, 1000}, 2)) EXPECT_LE(sample, 2000);
    }
}

TEST(Surround, KeepsTheEchoesBeforeIt) {
    const LSoundSource echo = LSoundEchoEffect(50, 1).Apply(MakeSound(Samples(300, 1024), 44100, 2));
    const Samples samples =
        ReadSamples(LSoundSurroundEffect({{.speaker = 0}, {.speaker = 1}}, kPair).Apply(echo), 150, 10);
    EXPECT_EQ(samples[0], 1024);
    // Frame 50, when the echo has set in: 1024 + 512.
    EXPECT_EQ(samples[100], 1536);
    EXPECT_EQ(samples[101], 1536);
}

}  // namespace
