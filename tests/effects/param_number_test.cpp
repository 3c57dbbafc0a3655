/*
 * Checks the keys of one effect field: reading values between them, and splitting, trimming,
 * reversing, shifting and scaling them. Expected keys are written out for short cases. Random
 * curves are then cut and turned, and the results are read at times mapped back to the uncut
 * curve, which must give the same value.
 */
#include "effects/records/param_number.h"

#include <random>

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::Pair;

namespace {

constexpr MVEffectField kPercent = {"", MVEffectField::Number, {0, -1000, 1000}};
constexpr MVEffectField kToggle = {"", MVEffectField::Toggle, {1, 0, 1}};

using Pairs = std::vector<std::pair<double, double>>;

MVEffectParamNumber WithKeys(const MVEffectField& type, const Pairs& keys) {
    MVEffectParamNumber number(type);
    for (const auto& [time, value] : keys) number.InsertKey(value, time);
    return number;
}

Pairs KeysOf(const MVEffectParamNumber& number) {
    Pairs keys;
    for (const auto& key : number.Keys()) keys.emplace_back(key.time, key.value);
    return keys;
}

}  // namespace

TEST(EffectParamNumber, TogglesChangeAtOnce) {
    const auto toggle = WithKeys(kToggle, {{10, 0}, {20, 1}, {20, 0}, {30, 1}});
    // Two keys share time 20: the first one, 1, holds at exactly 20 and the second, 0, right after
    // it.
    const Pairs cases = {{0, 0}, {10, 0}, {19.9, 0}, {20, 1}, {20.1, 0}, {30, 1}, {99, 1}};
    for (const auto& [time, value] : cases) EXPECT_EQ(toggle.GetValueAtTime(time), value) << time;
}

TEST(EffectParamNumber, CutsAndTurns) {
    auto number = WithKeys(kPercent, {{0, 0}, {1, 10}});
    MVEffectParamNumber after(kPercent);
    number.SplitKeys(after, 0.5);
    // The halves of a number are stretched to 0..1 again, while those of a toggle below keep their
    // times around the cut at 0.5.
    EXPECT_THAT(KeysOf(number), ElementsAre(Pair(0, 0), Pair(1, 5)));
    EXPECT_THAT(KeysOf(after), ElementsAre(Pair(0, 5), Pair(1, 10)));

    auto toggle = WithKeys(kToggle, {{0, 0}, {1, 1}});
    toggle.SplitKeys(after, 0.5);
    EXPECT_THAT(KeysOf(toggle), ElementsAre(Pair(0, 0), Pair(0.5, 0)));
    EXPECT_THAT(KeysOf(after), ElementsAre(Pair(0.5, 0), Pair(1, 1)));

    number = WithKeys(kPercent, {{0.25, 2}, {0.75, 8}});
    number.TrimKeys(true, 0.5);
    EXPECT_THAT(KeysOf(number), ElementsAre(Pair(0, 2), Pair(0.25, 2), Pair(0.5, 5)));

    toggle = WithKeys(kToggle, {{0.25, 1}, {0.75, 0}});
    toggle.ReverseKeys();
    // The 0 that held from 0.75 to the end now holds from the start, and 1 takes over at 1 - 0.75
    // = 0.25.
    EXPECT_THAT(KeysOf(toggle), ElementsAre(Pair(0, 0), Pair(0.25, 1)));
}

TEST(EffectParamNumber, CurvesKeepTheirShape) {
    std::mt19937 random(5);
    // Staying clear of 0 and 1 keeps the middle key apart from the outer ones, and keeps cut and 1
    // - cut from being zero in the divisions below.
    const auto part = [&] { return std::uniform_real_distribution(0.01, 0.99)(random); };
    for (int round = 0; round < 50; ++round) {
        auto whole = WithKeys(kPercent, {{0, 100 * part()}, {part(), 100 * part()}, {1, 100 * part()}});
        for (const auto& key : whole.Keys()) whole.SetKeyHandleMode(key, MVHandleMode::Automatic);
        const double cut = part();
        MVEffectParamNumber before = whole, after = whole, start = whole, end = whole, turned = whole;
        before.SplitKeys(after, cut);
        start.TrimKeys(true, cut);
        end.TrimKeys(false, cut);
        // Shifting comes before scaling, so a key at time t ends up at (t + 5) * 3, where the loop
        // looks for it.
        end.ShiftKeys(5);
        end.ScaleKeys(3);
        turned.ReverseKeys();
        for (double time = 0; time <= 1; time += 0.0625) {
            const double expected = whole.GetValueAtTime(time);
            const bool isBefore = time < cut;
            EXPECT_NEAR(isBefore ? before.GetValueAtTime(time / cut) : after.GetValueAtTime((time - cut) / (1 - cut)),
                        expected, 1e-6);
            EXPECT_NEAR(isBefore ? start.GetValueAtTime(time) : end.GetValueAtTime((time + 5) * 3), expected, 1e-6);
            EXPECT_NEAR(turned.GetValueAtTime(1 - time), expected, 1e-6);
        }
    }
}
